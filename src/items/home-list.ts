import './home-list.css';
import type { Button } from '../base/button.ts';
import { now } from '../base/clock.ts';
import type { Code } from '../base/code.ts';
import type { ViewConfig } from '../base/panel-lifecycle.ts';
import { lookup, registered } from '../base/registry.ts';
import { openView, prepareView, registerView } from '../base/views.ts';
import { setActiveItemCode } from '../core/active-item.ts';
import { App } from '../core/app.ts';
import { text } from '../core/texts.ts';
import { sendEventTracking } from '../core/usage.ts';
import type { MessagesListModel } from '../model/list-records.ts';
import { type RowsToCome, stores } from '../model/list-stores.ts';
import { createBarButton } from '../toolkit/bar-button.ts';
import { List } from '../toolkit/list.ts';
import { ListPagingPlugin } from '../toolkit/list-paging.ts';
import { Panel } from '../toolkit/panel.ts';
import { Toolbar } from '../toolkit/title-toolbar.ts';
import { type FilterConfig, FreeItems } from './free-items.ts';
import { showHomeHints } from './home-hints.ts';
import { drawHomeRow, type HomeRow } from './home-row.ts';
import { createHomeRows, type ItemRow } from './home-rows.ts';
import { openFound, searchEverything } from './home-search.ts';
import { deleteItem } from './item-operations.ts';
import type { FoundRow } from './item-search.ts';
import { canCreateItems } from './rights.ts';

declare module '../base/views.ts' {
  interface Views {
    panelItems: PanelItems;
  }
}

/** The text in the search field is what the user is looking for, or a period in words. */
type HomeConfig = ViewConfig & FilterConfig & { newUser?: boolean };

const ROWS_PER_PAGE = 25;
/** Milliseconds without a key before the search runs. */
const TYPING_PAUSE = 500;
/** Milliseconds */
const FRAME = 16;
const FILTER_CLS = 'ux-input-search-filter';
/** A reminder of unclosed bookings comes at most every five minutes. */
const REMINDER_PAUSE = 300_000;

/** The user's items with what happened in them last: the first screen and the way to everything else. */
export class PanelItems extends Panel {
  declare viewConfig: HomeConfig;
  override hasMenuToolbar = true;
  override localConfigID = 'panelItems';
  override layout = 'fit' as const;
  override listHighLightEvent = 'show' as const;
  declare list: List<MessagesListModel>;
  private addButton?: Button;
  private freeItems!: FreeItems;
  private stopReceiving = (): void => {};

  protected override initComponent(): void {
    super.initComponent();
    setActiveItemCode();
    if (canCreateItems()) {
      this.addButton = createBarButton('buttonPlus.png', text('item.edit.newItem'), () => this.onAddItemAction());
    }
    this.addDocked(Toolbar.create({ titleBottom: text('my.items'), right: this.addButton ? [this.addButton] : [] }));
    this.listenToChanges();
    sendEventTracking({ page: 'items' });
  }

  private listenToChanges(): void {
    const tree = lookup('TreeStore');
    const refresh = (): void => this.refreshList();
    for (const event of [
      'AppStoreItemsChanged',
      'AppStoreItemRemoved',
      // Who wants to join counts as news.
      'AppStoreItemUserChanged',
      'AppStoreItemUserRemoved',
      'AppStoreBadgesChanged',
      'AppStoreMessagesChanged',
      'AppStoreMessageSent',
    ] as const) {
      this.listenTo(tree, event, refresh);
    }
    this.listenTo(App, 'AppTrackingRunning', refresh);
    this.listenTo(App, 'AppTrackingStopped', refresh);
    this.listen(document, 'keydown', (event) => this.onKey(event));
  }

  private onKey(event: KeyboardEvent): void {
    // The list has moved already, or another screen lies over it.
    if (event.defaultPrevented || this.el.inert) return;
    const { key, ctrlKey, metaKey } = event;
    if (key === 'PageUp') this.list.scrollView.pageUp();
    else if (key === 'PageDown') this.list.scrollView.pageDown();
    else if (key.toLowerCase() === 'f' && (ctrlKey || metaKey) && !this.viewConfig.filterDate) {
      event.preventDefault();
      this.list.showFullScreen();
    }
  }

  override initComponentContent(): void {
    const { searchValue, filterDate } = this.viewConfig;
    stores.MessagesList.removeAll(true);
    this.list = List.create<List<MessagesListModel>>({
      store: stores.MessagesList,
      cls: 'ux-list ux-standard-list homeList',
      deferEmptyText: false,
      selectedItemCls: 'selected',
      simpleSelect: true,
      grouped: searchValue !== undefined,
      hasSearchField: true,
      searchFieldConfig: {
        cls: filterDate ? FILTER_CLS : '',
        value: searchValue,
        enabled: !filterDate,
        fixedOnFocus: true,
        fireOnChange: true,
        searchDelayOnInput: TYPING_PAUSE,
        hideSearchBar: !lookup('viewport').tabletMode,
        onInputFunction: (searched) => this.searchItems(searched),
        onCancel: () => this.onCancelSearch(),
        onSearchFieldBeforeTap: () => this.onBeforeSearch(),
      },
      plugins: [new ListPagingPlugin({ autoPaging: true, showItems: ROWS_PER_PAGE })],
      itemTpl: (data) => drawHomeRow(data as unknown as HomeRow),
      codeOf: (data) => (data as unknown as FoundRow).key ?? data.itemCode,
    });
    // First the row shows the tap.
    this.list.addListener('select', (_model, record) => this.later(FRAME, () => this.prepareItem(record)));
    this.list.addListener('itemtap', (_list, index, _row, _event, name) => this.onItemTapAction(index, name));
    this.freeItems = new FreeItems(this);
    this.add(this.list);
    this.refreshList();
    super.initComponentContent();
  }

  refreshList(): void {
    if (this.isGone || !this.list) return;
    const { searchValue, filterDate } = this.viewConfig;
    this.freeItems.setVisible(filterDate !== undefined);
    // Whoever comes back without a booking finds what he has chosen.
    this.list.clearSelectionOnDeactivate = !filterDate;
    if (filterDate) this.freeItems.keepChoice(() => this.showRows(this.freeItems.find(filterDate), searchValue));
    else if (searchValue === undefined) this.showItems();
    else this.showRows(searchEverything(searchValue.trim()), searchValue);
  }

  override onMinutesTicker(): void {
    this.refreshList();
  }

  showItems(): void {
    this.showRows(createHomeRows(lookup('TreeStore').getItems()));
  }

  /** With what they were found by, the rows stand below headings. */
  private showRows(rows: readonly object[] | RowsToCome, searched?: string): void {
    const isSearch = searched !== undefined;
    this.list.emptyText = text(isSearch ? 'search.resultText.empty' : 'app.messages.empty.list', [searched]);
    this.list.setGrouped(isSearch);
    // A long result isn't made up to a row that may be gone by now.
    stores.MessagesList.refill(rows, isSearch ? undefined : this.viewConfig.activeElement);
  }

  // ------------------------------------------------------------------------------------------------- search

  /** Shows what the user is looking for, or with an empty text all items again. */
  searchItems(searched: string): void {
    this.viewConfig.searchValue = searched.trim() ? searched : undefined;
    this.showAnew();
  }

  /** Other rows than before begin with their first page. */
  private showAnew(): void {
    stores.MessagesList.removeAll(true);
    this.refreshList();
  }

  private onCancelSearch(): void {
    if (!this.viewConfig.filterDate) return;
    this.viewConfig.filterDate = undefined;
    this.list.searchField?.el.classList.remove(FILTER_CLS);
    this.searchItems('');
  }

  /** Where the period stands, another one is chosen. */
  private onBeforeSearch(): boolean {
    if (!this.viewConfig.filterDate) return true;
    this.onFilterDate();
    return false;
  }

  /** Asks for a period; with an item, next to what is booked there. */
  onFilterDate(itemCode?: Code): void {
    this.freeItems.choosePeriod(itemCode);
  }

  /** Shows which items are free in a period. */
  filterDate({ fromDate: from, toDate: to }: { fromDate: Date; toDate: Date }): void {
    const { list, viewConfig } = this;
    const searchValue = this.freeItems.writePeriod(from, to);
    Object.assign(viewConfig, { filterDate: { from, to }, searchValue });
    list.showFullScreen(false, false, false);
    list.searchField?.setEnabled(false);
    list.searchField?.el.classList.add(FILTER_CLS);
    list.setSearchFieldValue(searchValue);
    this.showAnew();
    list.scroller.scrollTo({ y: 0 });
  }

  // ------------------------------------------------------------------------------------------------- taps

  /** A tap counts a moment later, and the item's panel is made until then. */
  private prepareItem({ data }: MessagesListModel): void {
    const row = data as unknown as ItemRow | FoundRow;
    const itemObject = lookup('TreeStore').getItem(row.itemCode);
    if (itemObject && (!('key' in row) || row.group.id === 'item')) prepareView('panelItem', { itemObject });
  }

  private onItemTapAction(index: number, name?: string): void {
    const data = this.list.store.getAt(index)?.data as unknown as ItemRow | FoundRow | undefined;
    if (!data) return;
    const found = 'key' in data ? data : undefined;
    // The tap has chosen it.
    if (found?.group.id === 'available') return;
    this.setActiveElement(found?.key ?? data.itemCode, '', this.list.scroller);
    Object.assign(this.viewConfig.activeElement ?? {}, { byId: found ? 'key' : 'itemCode' });
    if (name !== undefined) {
      this.handleSwipeButton(name, data.itemCode);
      return;
    }
    if (found?.group.id === 'notAvailable') {
      this.onFilterDate(data.itemCode);
      return;
    }
    if (found && found.group.id !== 'item') {
      openFound(found, this.getHistory());
      return;
    }
    const itemObject = lookup('TreeStore').getItem(data.itemCode);
    if (!itemObject) return;
    openView('panelItem', { itemObject });
  }

  handleSwipeButton(name: string, itemCode: Code): void {
    if (name === 'newItem') {
      this.onAddItemAction();
      return;
    }
    if (name === 'filterBooking') {
      this.onFilterDate();
      return;
    }
    const item = lookup('TreeStore').getItem(itemCode);
    if (!item) return;
    const refresh = (success: boolean): void => {
      if (success && !this.isDestroyed) this.refreshList();
    };
    if (name === 'delete') deleteItem(item, refresh);
    else if (name === 'tracking') lookup('itemOptions').initializeTracking(item, { callback: refresh });
    else if (name === 'endbook' || name === 'endMovement') {
      lookup('itemOptions').showItemOptions({ item, mode: name, callback: refresh });
    } else if (name === 'book') {
      const onAfterBooking = { view: 'panelItems' };
      lookup('controllerCalendarForm').showNewDateTimePicker({
        itemCode,
        onAfterBooking,
        warnOnBack: true,
      });
    } else if (name === 'cost') {
      const history = lookup('StoreViewHistory');
      history.add(this.getHistory());
      history.add({ view: 'panelItem', config: { viewConfig: { itemObject: item } } });
      history.add({ view: 'panelItemCosts', config: { viewConfig: { itemObject: item } } });
      lookup('controllerCosts').newForm({ item });
      setActiveItemCode(itemCode);
    }
  }

  onAddItemAction(): void {
    this.setActiveElement(null, '', this.list?.scroller);
    lookup('controllerItemForm').showSuggestions({
      viewConfig: { hasBackButton: true, title: { bottom: text('app.newItemForm1.title') } },
      history: this.getHistory(),
    });
  }

  // ------------------------------------------------------------------------------------------- reminder, hints

  override onViewActivated(): void {
    super.onViewActivated();
    this.receiveSoon();
  }

  /** The menu and a swipe lead back, too. */
  override onForeGround(): void {
    this.receiveSoon();
  }

  private receiveSoon(): void {
    this.stopReceiving();
    // What has led here, such as the loss of an item, is told first.
    this.stopReceiving = this.later(0, () => this.receive());
  }

  private receive(): void {
    // Another screen has come, or comes at once: a link leads on from here.
    const isCovered = !lookup('viewport').appContainer.hidden;
    if (this.isLeft || isCovered || lookup('controllerViews').isSwitching) return;
    setActiveItemCode();
    if (!this.triggerPendingCloseBooking()) showHomeHints(this.list, this.addButton, this.viewConfig.newUser);
  }

  /** Asks at most for one of the user's own bookings that are over and not closed. */
  triggerPendingCloseBooking(): boolean {
    const options = registered('itemOptions');
    const last = Number(this.getLocalConfig()?.pendingBookingLastShowTime ?? 0);
    if (!options || now() - last < REMINDER_PAUSE) return false;
    const isAsked = lookup('TreeStore')
      .getItems()
      .some((item) => options.showOpenToCloseBookings(item));
    if (isAsked) this.setLocalConfig('pendingBookingLastShowTime', now());
    return isAsked;
  }
}

registerView('panelItems', PanelItems);
