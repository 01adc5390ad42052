/*
 * Lists the user groups of the TreeStore with a search field, and leads on to adding, opening or
 * removing one. The first drawing, a new search text and the store's two group events all end in
 * refreshList, which works out the rows anew and puts them into stores.UserGroups. The search text
 * is kept in viewConfig, so a redraw after a store event keeps the search. A tap goes back from
 * the row to the group in the TreeStore, which is then removed or handed to controllerUserGroups
 * for its form.
 */
import './user-groups.css';
import type { Button } from '../base/button.ts';
import { isShown } from '../base/dom.ts';
import { type Markup, markup } from '../base/markup.ts';
import type { ViewConfig } from '../base/panel-lifecycle.ts';
import { dispatch, lookup } from '../base/registry.ts';
import { registerView } from '../base/views.ts';
import { InlineInfo } from '../components/inline-info.ts';
import { SearchHelper } from '../core/search-helper.ts';
import { text } from '../core/texts.ts';
import { sendEventTracking } from '../core/usage.ts';
import { stores } from '../model/list-stores.ts';
import { countParts, type UserGroupData, type UserGroupModel } from '../model/user-group.ts';
import { createBackButton, createBarButton } from '../toolkit/bar-button.ts';
import { List } from '../toolkit/list.ts';
import { ListPagingPlugin } from '../toolkit/list-paging.ts';
import { Panel } from '../toolkit/panel.ts';
import { Toolbar } from '../toolkit/title-toolbar.ts';

declare module '../base/views.ts' {
  interface Views {
    panelUserGroups: PanelUserGroups;
  }
}

const PAGE_SIZE = 25;
const TYPING_TIME = 500;

/** The groups of an organisation. A search finds them by the people and items in them. */
export class PanelUserGroups extends Panel {
  override layout = 'fit' as const;
  override listHighLightEvent = 'show' as const;
  declare viewConfig: ViewConfig & { searchValue?: string };
  declare list: List<UserGroupModel>;
  private addButton!: Button;

  protected override initComponent(): void {
    super.initComponent();
    // Made before the content, because initComponentContent hands this same button to the list as
    // its emptyAction.
    this.addButton = createBarButton('buttonPlus.png', text('usergroup.add.title'), () => this.onAddAction());
    this.addDocked(
      Toolbar.create({
        left: [createBackButton(() => this.onBackAction())],
        right: [this.addButton],
        titleBottom: text('usergroup.title'),
      }),
    );
    // These events can arrive before the list is built; refreshList then returns without doing
    // anything.
    for (const event of ['AppStoreUserGroupRemoved', 'AppStoreUserGroupsChanged'] as const) {
      this.listenTo(lookup('TreeStore'), event, () => this.refreshList());
    }
    // Listening on the document catches the keys wherever the focus is, also while another screen
    // covers this one. That is why onKeyDown asks whether the list is shown.
    this.listen(document, 'keydown', (event) => this.onKeyDown(event));
    sendEventTracking({ page: 'items' });
  }

  override initComponentContent(): void {
    const { tabletMode } = lookup('viewport');
    this.list = List.create<List<UserGroupModel>>({
      store: stores.UserGroups,
      cls: 'ux-list ux-standard-list',
      deferEmptyText: false,
      emptyAction: this.addButton,
      disableSelection: true,
      hasSearchField: true,
      searchFieldConfig: {
        fireOnChange: true,
        searchDelayOnInput: TYPING_TIME,
        fixedOnFocus: true,
        hideSearchBar: !tabletMode,
        value: this.viewConfig.searchValue,
        onInputFunction: (searched) => this.search(searched),
      },
      plugins: [new ListPagingPlugin({ autoPaging: true, showItems: PAGE_SIZE })],
      itemTpl: drawGroup,
      codeOf: ({ userGroupCode }) => userGroupCode,
    });
    this.list.addListener('itemtap', (_list, index, _row, _event, button) => this.onItemTapAction(index, button));
    // Has to come after the assignment above, since refreshList gives up while this.list is unset.
    this.refreshList();
    this.add(this.list);
    super.initComponentContent();
  }

  // --------------------------------------------------------------------------------------------------- the groups

  private refreshList(): void {
    if (this.isGone || !this.list) return;
    const { searchValue } = this.viewConfig;
    const groups = lookup('TreeStore').getUserGroups();
    if (searchValue) {
      const searchInstance = new SearchHelper({ searchText: searchValue });
      // What the searches return is joined into one array, so a group whose search returns an
      // empty array gets no row.
      this.showRows(
        groups.flatMap((group) => group.search({ searchInstance, search: 'text' })),
        searchValue,
      );
    } else {
      // The rows are made by copy and carry the swipe configuration; onItemTapAction therefore
      // fetches the group itself by its code.
      this.showRows(groups.map((group) => group.copy({ swipeConfig: group.getSwipeConfig() })));
    }
  }

  /**
   * Without a search the title stands in the text for an empty list; with one, the searched words
   * do. The text is set before the rows, so it already fits when an empty result is drawn.
   */
  private showRows(rows: UserGroupModel[], searched = text('usergroup.title')): void {
    this.list.emptyText = text('search.resultText.empty', [searched]);
    stores.UserGroups.initData(undefined, rows, this.viewConfig.activeElement);
  }

  private search(searched: string): void {
    // An emptied field gives '', which is stored as undefined, and refreshList then shows all
    // groups again.
    this.viewConfig.searchValue = searched || undefined;
    this.refreshList();
  }

  /** The browser's own search would only find the rows that are drawn. */
  private onKeyDown(event: KeyboardEvent): void {
    // With Shift or Caps Lock the key arrives as 'F', hence the lower case.
    const isSearch = (event.ctrlKey || event.metaKey) && event.key.toLowerCase() === 'f';
    if (!isSearch || !this.list || !isShown(this.list.el)) return;
    // Comes after the checks, so the browser keeps its own search whenever this list isn't the one
    // on screen.
    event.preventDefault();
    this.list.showFullScreen();
  }

  // --------------------------------------------------------------------------------------------------------- taps

  private onItemTapAction(index: number, button?: string): void {
    const code = this.list.store.getAt(index)?.data.userGroupCode;
    // The group may have left the TreeStore since the row was drawn; the tap then does nothing.
    const group = code && lookup('TreeStore').getUserGroup(code);
    if (!group) return;
    if (button === 'delete') {
      group.remove();
      return;
    }
    this.openForm(group);
  }

  private onAddAction(): void {
    this.openForm();
  }

  private openForm(activeItem?: UserGroupModel): void {
    this.setActiveElement(activeItem?.data.userGroupCode ?? null, '', this.list?.scroller);
    // A new group adds no such mark. When there is no active element, the mark goes into a
    // throwaway object instead of failing.
    if (activeItem) Object.assign(this.viewConfig.activeElement ?? {}, { byId: 'userGroupCode' });
    // newForm opens its view with history: false, so the way back to this list has to be noted
    // here, before the form opens.
    lookup('StoreViewHistory').add(this.getHistory());
    dispatch({ controller: 'controllerUserGroups', action: 'newForm', activeItem });
  }
}

/**
 * A group without a description gets no second line, because the empty value is used in place of
 * the markup.
 */
function drawGroup(group: UserGroupData): Markup {
  const { name, description } = group;
  const counts = countParts(group);
  const people = InlineInfo.getMarkup({ type: 'people', value: counts.people, background: 'green' });
  const things = InlineInfo.getMarkup({ type: 'items', value: counts.items, background: 'orange' });
  return markup`<div class="ux-standard-list-item-wrapper"><div class="ux-standard-list-content">
      <div class="ux-standard-list-line"><div class="ux-standard-list-title">${name}</div>
        <div class="userGroupCounts">${people}${things}</div></div>
      ${description && markup`<div class="ux-standard-list-line"><div class="ux-standard-list-text">${description}</div></div>`}
    </div><div class="ux-list-button ux-list-button-swipeIndicator"></div><div class="option_narrow"></div></div>`;
}

registerView('panelUserGroups', PanelUserGroups);
