/*
 * Registers a screen that searches the service for people by name and opens the profile of the one
 * who is tapped. The search field hands its text to `searchChanged`, which sends it along with the
 * user's position; the answer goes into a shared store, from which the list draws its rows. A
 * counter sorts out answers that a later search has overtaken. A tap on a row fetches the profile
 * first, and the next view opens once it has come.
 */
import { type Markup, markup } from '../base/markup.ts';
import type { ViewConfig } from '../base/panel-lifecycle.ts';
import { dispatch } from '../base/registry.ts';
import { openView, registerView } from '../base/views.ts';
import { refreshMyPosition } from '../components/map/my-position.ts';
import { drawPersonPicture } from '../components/member-row.ts';
import { App } from '../core/app.ts';
import type { SearchAnswer } from '../core/protocol.ts';
import { text } from '../core/texts.ts';
import { sendEventTracking } from '../core/usage.ts';
import type { ModelSearchedUsers } from '../model/list-records.ts';
import { stores } from '../model/list-stores.ts';
import { User } from '../model/user.ts';
import { createBackButton } from '../toolkit/bar-button.ts';
import { List } from '../toolkit/list.ts';
import { ListPagingPlugin } from '../toolkit/list-paging.ts';
import { Panel } from '../toolkit/panel.ts';
import { Toolbar } from '../toolkit/title-toolbar.ts';
import { type ProfileData, readProfile } from './user-profile.ts';

/**
 * Adds the name to the views known to the type checker. It has to match the name given to
 * `registerView` below.
 */
declare module '../base/views.ts' {
  interface Views {
    panelSearchUsers: PanelSearchUsers;
  }
}

const PAGE_SIZE = 25;

/** Finds people on the service by their names. The results stay for the next time. */
export class PanelSearchUsers extends Panel {
  override layout = 'fit' as const;
  override listHighLightEvent = 'show' as const;
  declare viewConfig: ViewConfig & { textTitle?: string; textSubTitle?: string };
  declare list: List<ModelSearchedUsers>;
  /**
   * Shared and not created here, so a new screen starts with the rows and the text of the last
   * one.
   */
  private readonly store = stores.searchedUsers;
  /** Of several searches, only the answer to the latest counts. */
  private searchCount = 0;

  protected override initComponent(): void {
    super.initComponent();
    // Started before anybody can search, so that a position may be there by the first search.
    // `searchChanged` does without one if not.
    refreshMyPosition();
    const { textTitle = '', textSubTitle = text('search.users') } = this.viewConfig;
    const left = [createBackButton(() => this.onBackAction())];
    this.addDocked(Toolbar.create({ left, titleTop: textTitle, titleBottom: textSubTitle }));
    sendEventTracking({ page: 'search', info: 'user' });
  }

  override initComponentContent(): void {
    this.list = List.create<List<ModelSearchedUsers>>({
      store: this.store,
      cls: 'ux-list ux-standard-list ux-standard-list-small',
      disableSelection: true,
      hasSearchField: true,
      searchFieldConfig: {
        searchBarFixed: true,
        hasSearchButton: true,
        value: this.store.activeSearchValue ?? '',
        onInputFunction: (searched) => this.searchChanged(searched),
      },
      plugins: [new ListPagingPlugin({ showItems: PAGE_SIZE })],
      emptyText: text('no.users.found'),
      itemTpl: drawPerson,
    });
    this.list.addListener('itemtap', (_list, index) => this.onItemSelected(index));
    this.add(this.list);
    super.initComponentContent();
  }

  /** An empty field leaves what was found last. */
  private searchChanged(searched: string): void {
    // Counted even for an empty field, so that clearing it also voids a search under way: 'noor'
    // is sent as 1, clearing makes it 2, and the answer to 1 is dropped.
    const count = ++this.searchCount;
    this.store.activeSearchValue = searched;
    if (!searched) return;
    // Without a position both parameters are sent as empty strings. `??` and not `||` keeps a
    // coordinate of 0, as on the equator.
    const { myPosition } = App.config;
    dispatch({
      controller: 'controllerApp',
      action: 'send',
      url: 'search',
      params: { mode: 'user', s: searched, pLat: myPosition?.lat ?? '', pLng: myPosition?.lng ?? '' },
      wait: { target: this.body, text: text('searching') },
      callbackFunction: ({ success, object }) => {
        if (this.isDestroyed || count !== this.searchCount) return;
        if (!success) {
          // The same text can be tried again.
          this.list.search?.forget();
          return;
        }
        const { searchResults, hasMore } = object as NonNullable<SearchAnswer['object']>;
        // Whoever had scrolled down in the old results sees the new ones from their beginning.
        this.list.scroller.scrollTo({ y: 0 });
        // Set before the rows are loaded, so that whatever reacts to the loading already finds the
        // new value.
        this.store.hasMore = hasMore;
        this.store.loadRecords(searchResults);
      },
    });
  }

  private onItemSelected(index: number): void {
    // There may be no record at the index, and then nothing is asked for.
    const userCode = this.store.getAt(index)?.data.userCode;
    if (!userCode) return;
    dispatch({
      controller: 'controllerApp',
      action: 'send',
      url: 'userProfile',
      params: { userCode },
      callbackFunction: ({ success, object }) => {
        // The profile may come after the user has gone elsewhere; it mustn't open over what he
        // looks at by then.
        if (this.isLeft || !success || !object) return;
        openView('panelSearchUserProfile', readProfile(object as ProfileData), { history: false });
      },
    });
  }
}

/**
 * The `User` is made just for this row, to get from it the picture that belongs to the code, the
 * name and the picture given.
 */
function drawPerson({ userCode, name, picture, info }: ModelSearchedUsers['data']): Markup {
  return markup`<div class="ux-standard-list-item-wrapper">
    ${drawPersonPicture(new User(userCode, name, picture).getPicture())}
    <div class="ux-standard-list-content">
      <div class="ux-standard-list-line"><div class="ux-standard-list-title">${name}</div></div>
      ${info && markup`<div class="ux-standard-list-line"><div class="ux-standard-list-text">${info}</div></div>`}
    </div><div class="option_narrow"></div></div>`;
}

registerView('panelSearchUsers', PanelSearchUsers);
