/*
 * Draws the grouped list of top-level entries and carries out the choice of one. The store is
 * filled with fresh records from the entry table, at first and again on each of the tree events
 * listened to, and the mark is then set anew from the viewport's active item and active code. A
 * choice becomes a request, waits for the screen's code, and only then changes the active code,
 * the history and the screen. The listeners live from initMenu until destroyMenu, after which the
 * menu can be built again.
 */
import './menu.css';
import { Container } from '../base/container.ts';
import { markup } from '../base/markup.ts';
import { dispatch, lookup } from '../base/registry.ts';
import { Store } from '../base/store.ts';
import { drawNewsCount } from '../components/news-count.ts';
import { setActiveItemCode } from '../core/active-item.ts';
import { alert } from '../core/alert.ts';
import { App } from '../core/app.ts';
import { removeFocus } from '../core/focus.ts';
import { text } from '../core/texts.ts';
import { List } from '../toolkit/list.ts';
import { createEntries, getDirectBadges, getItemBadges, getRequest, leadsTo, MENU, MenuModel } from './menu-entries.ts';
import { MenuToolbar } from './menu-toolbar.ts';

/**
 * Functions, so that a heading follows the language at the time it is drawn. A group that is
 * missing here gets an empty heading.
 */
const HEADINGS: Record<string, () => string> = {
  settings: () => text('settings'),
  search: () => text('search'),
  profile: () => text('profile'),
  debug: () => 'Debug',
};

class MenuStore extends Store<MenuModel> {
  override model = MenuModel;
  override sorters = [{ property: 'sorter' }];

  override getGroupString({ data }: MenuModel): string {
    return HEADINGS[data.group]?.() ?? '';
  }
}

/** The column of entries beside the screens, and the way to the top-level screens for everybody. */
export class Menu {
  menuInitialized = false;
  private store = MenuStore.create();
  private panel?: Container;
  private list?: List<MenuModel>;
  private releases: (() => void)[] = [];

  /** Whether an entry leads to this screen. */
  leadsTo(viewName: string): boolean {
    return leadsTo(viewName);
  }

  /**
   * A second call builds nothing and adds no listeners; it only loads the entries again.
   */
  initMenu(parent: Container, withBadges: boolean): void {
    if (this.menuInitialized) {
      this.refreshMenuList(false);
      return;
    }
    this.refreshMenuList(withBadges);
    this.list = this.createList();
    this.panel = Container.create({ cls: 'menuPanel', layout: 'fit', items: [this.list] });
    this.panel.el.setAttribute('role', 'navigation');
    this.panel.owner = parent;
    this.panel.render(parent.el, parent.el.firstElementChild);
    const tree = lookup('TreeStore');
    const refresh = (): void => this.refreshMenuList(true);
    for (const event of [
      'AppStoreBadgesChanged',
      'AppStoreItemRemoved',
      'AppStoreItemUserChanged',
      'AppStoreItemUserRemoved',
      'AppStoreMyUserChanged',
    ] as const) {
      this.releases.push(tree.addListener(event, refresh));
    }
    this.menuInitialized = true;
    // The refresh above ran before there was a list, so its mark had nowhere to go and is set
    // here.
    this.markActive();
  }

  /** Whether its entries can be chosen, by whatever means. */
  setUsable(isUsable: boolean): void {
    if (this.panel) this.panel.el.inert = !isUsable;
  }

  private createList(): List<MenuModel> {
    const list = List.create<List<MenuModel>>({
      store: this.store,
      cls: 'ux-list menuList',
      grouped: true,
      pinHeaders: false,
      deferEmptyText: false,
      singleSelect: true,
      selectedItemCls: 'selected',
      pressedCls: 'selected',
      codeOf: ({ code }) => code,
      itemTpl: ({ picRef, userPic, cls, name, newsIndicator }) => markup`
        <span class="renderPicture ${cls}">${
          userPic ? markup`<img src="${picRef}" alt="">` : markup`<span class="menuIcon" data-mask="${picRef}"></span>`
        }</span><span class="name ellipsis_container">${name}</span>${
          newsIndicator > 0 &&
          markup`<span class="x-field-clear-container option_narrow_container">${drawNewsCount(newsIndicator)}</span>`
        }`,
    });
    // An index without a record counts as the items entry.
    const codeAt = (index: number): number => this.store.getAt(index)?.data.code ?? MENU.items;
    list.scroller.addListener('scrollstart', () => removeFocus());
    list.addListener('beforeitemtap', (_list, index) => lookup('viewport').handleUnsavedChanges(codeAt(index)));
    list.addListener('itemtap', (_list, index) => this.onItemtap(codeAt(index)));
    return list;
  }

  /**
   * The mark is set again because the records are new ones. The toolbar of the active screen
   * doesn't read the store, so its two counts are handed over separately; any other kind of app
   * bar is left alone.
   */
  refreshMenuList(withBadges: boolean): void {
    this.store.loadRecords(createEntries(withBadges));
    this.markActive();
    if (!withBadges) return;
    const { appBar } = (lookup('viewport').getActiveItem() ?? {}) as { appBar?: unknown };
    if (!(appBar instanceof MenuToolbar)) return;
    appBar.setBadges(MENU.items, getItemBadges());
    appBar.setBadges(MENU.messages, getDirectBadges());
  }

  /** Goes to a top-level screen. Nothing changes before its code is here. */
  onItemtap(code: number, force = false): void {
    const viewport = lookup('viewport');
    const request = getRequest(code);
    // Logout has no screen and so no request. The tapped row loses its mark again, as the user may
    // still say no.
    if (!request) {
      this.clearSelection();
      askForLogout();
      return;
    }
    this.clearSelection();
    // The view alone doesn't tell whether the entry is already open: the e-mail notices (5) and
    // push notices (6) share panelNotification. Going from 5 to 6 finds the same id but another
    // code, and so goes on to show the screen with its new mode.
    if (!force && viewport.getActiveItem()?.id === request.view && viewport.activeCode === code) {
      viewport.appContainerDeactivate({}, true);
      return;
    }
    const views = lookup('controllerViews');
    views.whenLoaded(request.view, () => {
      // Set before the screen is shown, since a MenuToolbar reads the active code while it is
      // being built.
      viewport.activeCode = code;
      lookup('StoreViewHistory').clearHistory();
      setActiveItemCode();
      views.showView(request);
      this.clearSelection();
      viewport.appContainerDeactivate({}, true);
    });
  }

  /** The entry of the screen that is shown stays marked. */
  clearSelection(): void {
    this.list?.getSelectionModel().deselectAll();
    this.markActive();
  }

  /**
   * Inside the app container the active code alone decides, whatever view is shown. Otherwise the
   * entry must also lead to the shown view: for panelNotification with code 6 both notice entries
   * match and the second is taken; with code 1 neither fits, and the first match in the store is
   * marked. If nothing matches, the selection stays as it is.
   */
  private markActive(): void {
    const viewport = lookup('viewport');
    const view = viewport.getActiveItem()?.id;
    // Details lie over any screen: a notice leads to an item from wherever the user is.
    const isInside = !viewport.appContainer.hidden;
    const entries = this.store.records.filter(({ data }) => data.view !== '' && data.view === view);
    const record =
      (isInside ? this.store.records : entries).find(({ data }) => data.code === viewport.activeCode) ?? entries[0];
    if (record) this.list?.getSelectionModel().select(record);
  }

  /**
   * The listeners go first, so that no tree event refreshes a menu that is being taken down. The
   * store stays and is filled again by the next initMenu.
   */
  destroyMenu(): void {
    for (const release of this.releases) release();
    this.releases = [];
    this.panel?.destroy();
    this.panel = undefined;
    this.list = undefined;
    this.menuInitialized = false;
  }
}

export function askForLogout(): void {
  const question = text('app.menu.logout.alert.text');
  const isRecording = App.config.itemTracking.isTrackingActive;
  alert({
    title: text('logout'),
    msg: isRecording ? `${question} ${text('logout.recording')}` : question,
    returnFunction: {
      fn: (answer) => {
        // Any answer but "yes" leaves everything as it was.
        if (answer === 'yes') dispatch({ controller: 'controllerApp', action: 'logout' });
      },
    },
  });
}
