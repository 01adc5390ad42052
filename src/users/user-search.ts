/*
 * Lists the people known to the user, with a search field, and opens the profile of the one
 * tapped. The rows come from listKnownPeople, once when the content is built and again whenever
 * the TreeStore reports changed users or items. The search text is kept in viewConfig, so a list
 * built later from the same configuration starts with it.
 */
import type { ViewConfig } from '../base/panel-lifecycle.ts';
import { dispatch, lookup } from '../base/registry.ts';
import { registerView } from '../base/views.ts';
import { getDemoConfig } from '../core/hints.ts';
import { text } from '../core/texts.ts';
import { sendEventTracking } from '../core/usage.ts';
import type { User } from '../model/user.ts';
import { Panel } from '../toolkit/panel.ts';
import { Toolbar } from '../toolkit/title-toolbar.ts';
import { showProfile } from './open-person.ts';
import { listKnownPeople } from './people.ts';
import { PersonList } from './person-list.ts';

declare module '../base/views.ts' {
  interface Views {
    panelViewServerUser: ViewServerUser;
  }
}

interface SearchConfig extends ViewConfig {
  /** The second line of a person. */
  getListInfo?: (screen: unknown, user: User) => string;
  /** What was searched for when the screen was left. */
  searched?: string;
}

/** Everybody whom the user has met here; a tap opens the profile. */
export class ViewServerUser extends Panel {
  override hasMenuToolbar = true;
  override layout = 'fit' as const;
  override listHighLightEvent = 'show' as const;
  override viewConfig: SearchConfig = {};
  declare list: PersonList;

  protected override initComponent(): void {
    super.initComponent();
    this.addDocked(Toolbar.create({ titleBottom: text('search.users') }));
    const tree = lookup('TreeStore');
    // Both events may come before the list is there; refreshList returns in that case.
    this.listenTo(tree, 'AppStoreUserChanged', () => this.refreshList());
    this.listenTo(tree, 'AppStoreItemsChanged', () => this.refreshList());
    sendEventTracking({ page: 'search', info: 'user' });
  }

  override initComponentContent(): void {
    this.list = PersonList.create({
      leadsOn: () => true,
      searched: this.viewConfig.searched ?? '',
      // Just notes the text for the next time the content is built; the rows aren't loaded anew
      // here.
      onSearch: (searched) => {
        this.viewConfig.searched = searched;
      },
    });
    this.list.addListener('itemtap', (_list, index) => this.onItemtapAction(index));
    this.add(this.list);
    this.refreshList();
    super.initComponentContent();
  }

  refreshList(): void {
    const { getListInfo } = this.viewConfig;
    if (this.isGone || !this.list) return;
    // The caller's function also wants the screen, while listKnownPeople passes the user alone,
    // hence the wrapper. Without such a function undefined is passed on.
    this.list.load(listKnownPeople([], getListInfo && ((user) => getListInfo(this, user))));
  }

  private onItemtapAction(index: number): void {
    const userCode = this.list.store.getAt(index)?.data.userCode;
    // A row without a code has no profile to open.
    if (!userCode) return;
    this.setActiveElement(index, '', this.list.scroller);
    showProfile(userCode, this.getHistory());
  }

  override onViewActivated(): void {
    super.onViewActivated();
    // Asked at each activation, so the hint is shown again until this setting is truthy.
    if (getDemoConfig('viewServerUser')) return;
    dispatch({
      controller: 'controllerInstructions',
      action: 'showMessages',
      defaults: { highlight: 'mask', ui: 'confirm' },
      messages: {
        title: { text: text('app.demo.viewServerUser.title') },
        text: text('app.demo.viewServerUser1.msg'),
      },
    });
  }
}

registerView('panelViewServerUser', ViewServerUser);
