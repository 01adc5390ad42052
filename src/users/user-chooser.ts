/*
 * Runs the screens on which people, items and groups are looked at, picked or marked; the
 * configuration of the screen decides which. The constructor sets up store, title bar and
 * listeners, `createLists` adds the list, and the two view methods then start what needs a visible
 * screen. Rows come together in `refreshList`, which changes in the tree, answers of the service
 * and a second chooser all lead to. Marks are kept in `choice`, apart from the rows, and put back
 * after the list has been filled or filtered. A search shows local matches first, then adds what
 * the service finds.
 */
import '../toolkit/select-box.css';
import { slideLeft, slideRight } from '../base/animation.ts';
import type { Button } from '../base/button.ts';
import { CardPanel } from '../base/cards.ts';
import type { Component } from '../base/component.ts';
import { DelayedTask } from '../base/delayed-task.ts';
import { isShown } from '../base/dom.ts';
import { markup } from '../base/markup.ts';
import type { PanelLifecycle } from '../base/panel-lifecycle.ts';
import { dispatch, lookup } from '../base/registry.ts';
import { spinnerMarkup } from '../base/spinner.ts';
import { openView } from '../base/views.ts';
import { MarkAll } from '../components/mark-all.ts';
import { App } from '../core/app.ts';
import { getDemoConfig } from '../core/hints.ts';
import type { InstructionMessage } from '../core/instruction-message.ts';
import { logError, logInfo } from '../core/log.ts';
import type { SearchAnswer } from '../core/protocol.ts';
import { isTenantAdmin, MandantConfig } from '../core/tenant.ts';
import { text } from '../core/texts.ts';
import { sendEventTracking } from '../core/usage.ts';
import type { Item } from '../model/item.ts';
import { ServerUserStore, stores } from '../model/list-stores.ts';
import type { Params } from '../net/request.ts';
import { showProfile } from '../shell/open-profile.ts';
import type { HistoryEntry } from '../shell/view-request.ts';
import { createBackButton, createBarButton, createCloseButton } from '../toolkit/bar-button.ts';
import { type Title, Toolbar } from '../toolkit/title-toolbar.ts';
import { Choice } from './choice.ts';
import { type Chooser, readCodeList, type UserChooserConfig } from './chooser-config.ts';
import { listRows } from './chooser-rows.ts';
import { ContactsButton } from './contacts-button.ts';
import { listMembers } from './member-list.ts';
import { PersonList, type PersonRecord } from './person-list.ts';
import { tellRefused } from './refused-people.ts';
import { FormSharing } from './share-links.ts';
import { TypedAddress } from './typed-address.ts';

type ChooserScreen = PanelLifecycle & { viewConfig: UserChooserConfig };

const TIMEOUT = 600_000;
/** Lets the list say that a search is under way. */
const SEARCH_DELAY = 50;

/**
 * People to look at, to pick or to mark: those in the device's contacts, those whom the user shares items with, those
 * whom the service finds; and with them items and groups. `UserChooserConfig` says what it is for. It fills a screen,
 * a sheet or a window.
 */
export class UserChooser implements Chooser {
  readonly store: ServerUserStore;
  /**
   * Where this is false, a tap on a person goes to `onPersonTap` of the configuration instead of
   * opening the profile.
   */
  readonly leaveView: boolean;
  list!: PersonList;
  /** Only where several are marked. */
  readonly choice?: Choice;
  private readonly listContainer = CardPanel.create();
  /** The members of an item or a group, over the list. */
  private itemUserList?: PersonList;
  private readonly toolbar: Toolbar;
  private readonly menuButton: Button;
  private readonly syncButton: ContactsButton;
  private readonly refreshing = new DelayedTask();
  /** Of several searches, only the answer to the latest counts. */
  private searchCount = 0;
  /** Another chooser opens over this one at once, and has the same hints. */
  private isCovered = false;

  constructor(
    private readonly screen: ChooserScreen,
    /** The screen lies over another one. */
    private readonly isOverlay: boolean,
  ) {
    const { source, selectable, store } = this.viewConfig;
    this.leaveView = !source || Boolean(selectable);
    // A given store comes first. An overlay otherwise gets a fresh one, so that it doesn't disturb
    // the list beneath, while a full screen uses the shared one and finds its rows and searched
    // text again.
    this.store = store ?? (isOverlay ? ServerUserStore.create() : stores.ServerUser);
    // Both buttons have to exist before `createToolbar`, which places them in the bar and sets
    // whether the first is visible.
    this.menuButton = createBackButton(() => this.onBackAction());
    this.syncButton = ContactsButton.create({ onContacts: () => this.refreshList() });
    this.toolbar = this.createToolbar();
    screen.addDocked(this.toolbar);
    // Has to come before `createLists`, which goes by it to decide whether rows can be marked.
    if (selectable) this.choice = new Choice(screen);
    screen.listen(document, 'keydown', (event) => this.onKeyDown(event));
    screen.own(() => this.refreshing.cancel());
    this.followTree();
    sendEventTracking({ page: 'search', info: 'user' });
  }

  get viewConfig(): UserChooserConfig {
    // Read from the screen each time, as values such as `autoAdd` and `force` change while the
    // chooser is in use.
    return this.screen.viewConfig;
  }

  setWaiting(on: boolean): void {
    // Answers may come after the screen has been destroyed, and there is nothing left to release
    // then.
    if (!this.screen.isDestroyed) this.screen.setWaiting(on);
  }

  getHistory(): HistoryEntry {
    return this.screen.getHistory();
  }

  // ------------------------------------------------------------------------------------------------- the title bar

  private createToolbar(): Toolbar {
    const { hasBackButton, actionConfig = {} } = this.viewConfig;
    // Hidden rather than left out, because `showMembers` needs the button even where the screen
    // itself has no way back.
    this.menuButton.setVisible(Boolean(hasBackButton), false);
    const { top, bottom } = this.getTitle();
    const right: Component[] = [this.syncButton];
    if (actionConfig.remove) {
      const label = actionConfig.remove.title?.bottom ?? text('usergroup.remove.user');
      right.push(createBarButton('buttonMinus.png', label, () => this.openOther('delete')));
    }
    if (actionConfig.add) {
      const label = actionConfig.add.title?.bottom ?? text('item.user.add.title');
      right.push(createBarButton('buttonPlus.png', label, () => this.openOther('add')));
    }
    const close = this.isOverlay ? [createCloseButton(() => this.screen.hide(), text('cancel'))] : [];
    return Toolbar.create({ titleTop: top, titleBottom: bottom, left: [...close, this.menuButton], right });
  }

  private getTitle(): Title {
    const { title, selectable } = this.viewConfig;
    return title ?? { bottom: text(selectable ? 'item.user.add.title' : 'search.users') };
  }

  private onBackAction(): void {
    // The members lie over the main list, so the first step back closes them and the next one
    // leaves the screen.
    if (this.itemUserList) this.closeMembers();
    else this.screen.onBackAction();
  }

  /** A second chooser adds others to what is listed here, or removes some. */
  private openOther(action: 'add' | 'delete'): void {
    const { actionConfig = {} } = this.viewConfig;
    const viewConfig = action === 'add' ? actionConfig.add : actionConfig.remove;
    if (!viewConfig) return;
    // Writes into the configuration that was handed in, so opening it again starts from these
    // values.
    viewConfig.action = action;
    // Keeps 'items' where it was set, and makes the others choosers of people to mark.
    viewConfig.selectable ||= true;
    // The second chooser works on the same target as this one. When it is done, its callback
    // brings this list up to date.
    viewConfig.actionConfig = { defaults: actionConfig.defaults, callback: () => this.refreshList() };
    openView(lookup('viewport').tabletMode ? 'panelPopupServerUser' : 'panelSheetServerUser', viewConfig);
  }

  // ------------------------------------------------------------------------------------------------------ the lists

  /** Builds what is below the title bar. */
  createLists(): void {
    const { force, grouped = true, skip = {} } = this.viewConfig;
    // Starts without the rows of an earlier visit, which a shared store may still hold.
    if (force) this.store.removeAll();
    // Created before the list, as it is one of its top elements, but it can follow the list only
    // once that exists.
    const markAll = this.createMarkAll();
    this.list = this.createList({
      grouped,
      // The last one stands at the top.
      topElement: this.createTopElements(markAll).reverse(),
      onSearch: skip.serverSearch ? undefined : (searched) => this.onSearch(searched),
      emptyText: skip.serverSearch
        ? text(skip.users === true ? 'no.items.found' : 'no.users.found')
        : this.getWelcome(),
    });
    this.list.addListener('itemtap', (_list, index, _row, _event, button) => this.onItemtapAction(index, button));
    this.listContainer.add(this.list);
    this.listContainer.setActiveItem(this.list);
    this.screen.add(this.listContainer);
    // Needs `this.list`, without which it would return at once.
    this.refreshList();
    this.choice?.follow(this.list, markAll);
    markAll?.follow(this.list);
  }

  private createList(config: Partial<PersonList>): PersonList {
    // One condition decides about marking as a whole: with a `choice` several rows can be selected
    // by simple taps, without it selection is off.
    const hasMarks = this.choice !== undefined;
    return PersonList.create({
      store: this.store,
      multiSelect: hasMarks,
      simpleSelect: hasMarks,
      disableSelection: !hasMarks,
      clearSelectionOnDeactivate: false,
      ...config,
    });
  }

  /** What stands in an empty list before anybody has searched. Above the others, there is the field for an address. */
  private getWelcome(): string {
    return this.choice ? '' : text('app.demo.viewServerUser1.msg');
  }

  private createMarkAll(): MarkAll | undefined {
    const { selectable, action } = this.viewConfig;
    // Items can be marked all at once whatever the action is, people only when they are to be
    // removed. With `selectable: true` and 'add' there is no such row.
    if (selectable !== 'items' && (!selectable || action !== 'delete')) return undefined;
    return MarkAll.create({ kind: selectable === 'items' ? 'items' : 'people' });
  }

  /** Where an organisation keeps to itself, only its administrators bring in others. */
  private createTopElements(markAll?: MarkAll): Component[] {
    const { choice } = this;
    const { action, skip = {}, whatsAppInviation } = this.viewConfig;
    // Collected as seen from the top: the address, the link, then the row that marks all.
    // `createLists` turns the order round for the list.
    const elements: Component[] = [];
    const mayInvite = !MandantConfig.getConfigValue('isIsolated') || isTenantAdmin();
    if (choice && action === 'add' && !skip.email && mayInvite) {
      choice.email = TypedAddress.create({ onAddress: (row) => choice.setAddress(row) });
      elements.push(choice.email);
      if (whatsAppInviation) elements.push(createLinkRow(whatsAppInviation));
    }
    if (markAll) elements.push(markAll);
    return elements;
  }

  refreshList(): void {
    // Can be called by the tree or a late answer before there is a list or after the user has
    // left.
    if (this.screen.isLeft || !this.list) return;
    this.toolbar.setTitle(this.getTitle());
    this.list.load(listRows(this));
    // The new rows are filtered by the text still searched for, and the marks come last, when it
    // is settled which rows are shown.
    this.store.filterList();
    this.choice?.reselectSelected();
  }

  private followTree(): void {
    const tree = lookup('TreeStore');
    // Changes come in bursts.
    const refresh = (): void => void this.refreshing.delay(0, () => this.refreshList());
    for (const event of [
      'AppStoreUserChanged',
      'AppStoreItemsChanged',
      'AppStoreItemUserChanged',
      'AppStoreItemUserRemoved',
      'AppStoreUserGroupRemoved',
      'AppStoreUserGroupsChanged',
    ] as const) {
      this.screen.listenTo(tree, event, refresh);
    }
  }

  // ------------------------------------------------------------------------------------------------ the life cycle

  onViewReady(): void {
    const { source, force, autoAdd } = this.viewConfig;
    // Contacts are read without a tap only for a forced start with no source of its own, and not
    // where an organisation is isolated.
    if (force && !source && !MandantConfig.getConfigValue('isIsolated')) this.syncButton.start();
    // Whoever comes back finds what he had searched for.
    if (this.store.searched && !this.viewConfig.skip?.serverSearch) this.search(this.store.searched);
    if (!autoAdd) return;
    // Not again on the way back.
    this.viewConfig.autoAdd = false;
    // Set before the other chooser opens, so that `onViewActivated` leaves out the hints here.
    this.isCovered = true;
    this.openOther('add');
  }

  onViewActivated(): void {
    // A new user knows nobody yet: the address is the only way on.
    if (this.store.getCount() === 0) this.choice?.email?.focus();
    if (!this.isCovered && !getDemoConfig('viewServerUser')) this.showHints();
    // Counts for one activation: on the way back from the other chooser, the hints may be shown.
    this.isCovered = false;
    // A full screen is forced once; if its lists are built again from the same configuration, the
    // store keeps its rows.
    if (!this.isOverlay) this.viewConfig.force = undefined;
  }

  private showHints(): void {
    const createHint = (number: 1 | 2): InstructionMessage => ({
      title: { text: text(`app.demo.viewServerUser${number === 2 ? 2 : ''}.title`) },
      text: text(`app.demo.viewServerUser${number}.msg`),
    });
    const messages = [createHint(1)];
    // The second hint points at the contacts button and makes no sense where that is hidden.
    if (!this.syncButton.hidden) messages.push({ ...createHint(2), showByEl: this.syncButton });
    const defaults = { highlight: 'mask', ui: 'confirm' } as const;
    dispatch({ controller: 'controllerInstructions', action: 'showMessages', defaults, messages });
  }

  /** The browser's own search would only find the rows that are drawn. */
  private onKeyDown(event: KeyboardEvent): void {
    // Ctrl+F, or Cmd+F on a Mac. In lower case it also matches 'F', as with Caps Lock.
    const isSearch = (event.ctrlKey || event.metaKey) && event.key.toLowerCase() === 'f';
    if (!isSearch || !this.list || !isShown(this.list.el)) return;
    event.preventDefault();
    this.list.searchField?.focus();
  }

  // ------------------------------------------------------------------------------------------------------ searching

  private onSearch(searched: string): void {
    // Hides all rows, so that the text for an empty list, here the spinner, comes into view. The
    // search itself follows after the delay and brings the rows back.
    this.showState(markup`<div class="emptyTextInList">${spinnerMarkup(true)} ${text('searching')}</div>`, true);
    this.screen.later(SEARCH_DELAY, () => this.search(searched));
  }

  private showState(emptyText: PersonList['emptyText'], hidesAll = false): void {
    // Set before filtering, so that a list left empty by the filter shows the new text and not the
    // last one.
    this.list.emptyText = emptyText;
    this.store.filterList(hidesAll);
    this.choice?.reselectSelected();
  }

  /** Finds the people listed here and, where others may stand among them, asks the service for these. */
  search(searched: string): void {
    // Counted before the ways part, so that an emptied field overtakes a request too: 'noor' is 1,
    // clearing makes it 2, and the answer to 1 no longer matches.
    const count = ++this.searchCount;
    const { skip = {} } = this.viewConfig;
    this.store.searched = searched;
    if (skip.serverSearch) {
      this.store.filterList();
      this.choice?.reselectSelected();
      return;
    }
    if (!searched) {
      this.showState(this.getWelcome());
      return;
    }
    // Matches already known here appear at once, while the service is still being asked.
    this.store.filterList();
    const { myPosition } = App.config;
    const params: Params = { mode: 'user', s: searched };
    if (myPosition) Object.assign(params, { pLat: myPosition.lat, pLng: myPosition.lng });
    // A list of codes goes along, so that the service leaves these people out: 12 is sent as
    // '["12"]'. The value `true` names nobody and isn't sent.
    if (skip.users && skip.users !== true) params.ignore = JSON.stringify([...readCodeList(skip.users)]);
    dispatch({
      controller: 'controllerApp',
      action: 'send',
      url: 'search',
      params,
      callbackFunction: ({ success, object }) => {
        if (this.screen.isDestroyed || count !== this.searchCount) return;
        if (!success) {
          // The same text can be tried again.
          this.list.search?.forget();
          this.showState(text('unanswered.msg'));
          return;
        }
        const { searchResults, hasMore } = object as NonNullable<SearchAnswer['object']>;
        // Kept in the store before `refreshList` builds the rows anew, this time with 'no users
        // found' for a list that stays empty.
        Object.assign(this.store, { found: searchResults, hasMore });
        this.list.emptyText = text('no.users.found');
        this.refreshList();
      },
    });
  }

  // ----------------------------------------------------------------------------------------------------------- taps

  private onItemtapAction(index: number, button?: string): void {
    const record = this.store.getAt(index);
    if (!record) return;
    // The first case that fits wins. A button counts before its row; a selectable row is left to
    // the selection of the list; picking comes before opening an item or group, so where one is to
    // be picked, its members aren't shown.
    const { onSelectUser, onPersonTap } = this.viewConfig;
    const { data } = record;
    if (button) this.onButtonTap(button, record);
    else if (data.selectable) return;
    else if (onSelectUser) this.pick(record);
    else if (data.itemCode || data.userGroupCode) this.showMembers(record);
    else if (!this.leaveView) onPersonTap?.(record, this);
    else this.openProfile(record, index);
  }

  private onButtonTap(name: string, record: PersonRecord): void {
    const { swipe } = this.viewConfig;
    // A handler from the configuration comes before the deletion built in here, even for a button
    // named 'delete'. Other names do nothing.
    if (swipe?.handle.includes(name)) swipe.handler(name, record, this);
    else if (name === 'delete') this.onDeleteAction(record);
  }

  private pick({ data }: PersonRecord): void {
    // Hiding comes before the callback, so a second quick tap finds the screen hidden and picks
    // nobody.
    if (this.screen.hidden) return;
    this.screen.hide();
    this.viewConfig.onSelectUser?.(data);
  }

  /**
   * Callers that know the index pass it on. For others it is found by the identity of the data, so
   * it has to be the object in the store and not a copy.
   */
  openProfile({ data }: PersonRecord, index = this.store.records.findIndex((record) => record.data === data)): void {
    this.screen.setActiveElement(index, '', this.list.scroller);
    // A contact without an account has no code to look up, so all his data goes along.
    showProfile(data.isNonAppUser ? data : data.userCode, this.getHistory());
  }

  private showMembers(record: PersonRecord): void {
    const { choice } = this;
    const markAll = choice && MarkAll.create({ kind: this.viewConfig.selectable === 'items' ? 'items' : 'people' });
    // A store of its own, so the rows of the main list stay as they are beneath. It starts with
    // the text searched for there.
    const list = this.createList({
      store: ServerUserStore.create({ searched: this.store.searched }),
      grouped: false,
      topElement: markAll ? [markAll] : [],
      emptyText: text('no.data.title'),
      // Searching here works on the main list: its field takes over the text, and its store is
      // filtered or filled. The members shown stay the same.
      onSearch: (searched) => {
        this.list.setSearchFieldValue(searched);
        this.search(searched);
      },
    });
    list.load(listMembers(this, record.data));
    choice?.follow(list, markAll);
    markAll?.follow(list);
    this.itemUserList = list;
    this.listContainer.setActiveItem(list, slideLeft);
    // Visible whatever the configuration says, as it is the way back to the main list.
    this.menuButton.setVisible(true, false);
  }

  private closeMembers(): void {
    const list = this.itemUserList;
    // Forgotten at once, though the list is destroyed only after it has slid out. A second tap on
    // the way back then goes to the screen instead of closing the same list twice.
    this.itemUserList = undefined;
    this.listContainer.setActiveItem(this.list, { ...slideRight, after: () => list?.destroy() });
    this.menuButton.setVisible(Boolean(this.viewConfig.hasBackButton), false);
  }

  onDeleteAction({ data }: PersonRecord): void {
    logInfo('Delete selected user');
    const { defaults } = this.viewConfig.actionConfig ?? {};
    // Settled before the screen is set to wait, so a record without a code leaves it usable.
    const params = getDeleted(data);
    if (!params) {
      logError(`No valid model passed to detele fn. Model: ${JSON.stringify(data)}`);
      return;
    }
    this.setWaiting(true);
    // The target names the address: 'userGroup' leads to 'userGroupData'. The default parameters
    // say from which group or item, and would win over others of the same name.
    lookup('TreeStore').synchronize({
      url: `${defaults?.target}Data`,
      params: { action: 'delete', ...params, ...defaults?.params },
      timeout: TIMEOUT,
      callbackFunction: (answer) => {
        // Comes before the check for a destroyed screen, so the user learns of a refusal even
        // after he has left.
        tellRefused(this.getTitle().bottom ?? '', answer);
        if (this.screen.isDestroyed) return;
        this.setWaiting(false);
        if (answer.success) this.refreshList();
      },
    });
  }
}

/** Whoever gets the link can ask to join. */
function createLinkRow(itemObject: Item): FormSharing {
  return FormSharing.create({
    viewConfig: {
      itemObject,
      hasPreview: false,
      filterMedia: { Link: { label: text('invite.link') } },
      linkText: 'invite.link.input.item',
      once: true,
      targetURL: 'app',
    },
  });
}

/** Whoever declines a request doesn't remove somebody whom another administrator has let in meanwhile. */
function getDeleted({ userCode, userGroupCode, itemCode, hasAsked }: PersonRecord['data']): Params | undefined {
  // A row may carry several codes, so their order decides: group, item, person. A group is sent as
  // it is, the others as a list in JSON: '12' becomes '["12"]'. Without a code there is nothing to
  // delete.
  if (userGroupCode) return { group: userGroupCode };
  if (itemCode) return { items: JSON.stringify([itemCode]) };
  return userCode ? { users: JSON.stringify([userCode]), onlyRequest: hasAsked } : undefined;
}
