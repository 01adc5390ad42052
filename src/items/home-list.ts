import './home-list.css';
import type { Button } from '../base/button.ts';
import { now } from '../base/clock.ts';
import type { Code } from '../base/code.ts';
import { type Markup, markup } from '../base/markup.ts';
import { lookup, registered } from '../base/registry.ts';
import { openView, registerView } from '../base/views.ts';
import { setActiveItemCode } from '../core/active-item.ts';
import { App } from '../core/app.ts';
import { getSimpleTime } from '../core/dates.ts';
import { text } from '../core/texts.ts';
import { sendEventTracking } from '../core/usage.ts';
import type { MessagesListModel } from '../model/list-records.ts';
import { stores } from '../model/list-stores.ts';
import { createBarButton } from '../toolkit/bar-button.ts';
import { List } from '../toolkit/list.ts';
import { ListPagingPlugin } from '../toolkit/list-paging.ts';
import { Panel } from '../toolkit/panel.ts';
import { Toolbar } from '../toolkit/title-toolbar.ts';
import { showHomeHints } from './home-hints.ts';
import { createHomeRows, type ItemRow, type TitleRow } from './home-rows.ts';
import { deleteItem } from './item-operations.ts';
import { getMessage } from './preview-line.ts';
import { canCreateItems } from './rights.ts';

declare module '../base/views.ts' {
  interface Views {
    panelItems: PanelItems;
  }
}

const ROWS_PER_PAGE = 25;
/** A reminder of unclosed bookings comes at most every five minutes. */
const REMINDER_PAUSE = 300_000;
/** The user's items with what happened in them last: the first screen and the way to everything else. */
export class PanelItems extends Panel {
  declare viewConfig: Panel['viewConfig'] & { newUser?: boolean };
  override hasMenuToolbar = true;
  override localConfigID = 'panelItems';
  override layout = 'fit' as const;
  override listHighLightEvent = 'show' as const;
  isBooking24h = false;
  declare list: List<MessagesListModel>;
  private addButton?: Button;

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
    if (event.key === 'PageUp') this.list.scrollView.pageUp();
    else if (event.key === 'PageDown') this.list.scrollView.pageDown();
  }

  override initComponentContent(): void {
    stores.MessagesList.removeAll(true);
    this.list = List.create<List<MessagesListModel>>({
      store: stores.MessagesList,
      cls: 'ux-list ux-standard-list homeList',
      emptyText: markup`<div class="emptyTextInList">${text('app.messages.empty.list')}</div>`,
      deferEmptyText: false,
      selectedItemCls: 'selected',
      plugins: [new ListPagingPlugin({ autoPaging: true, showItems: ROWS_PER_PAGE })],
      itemTpl: (data) => drawRow(data as unknown as ItemRow | TitleRow),
    });
    this.list.addListener('itemtap', (_list, index, _row, _event, name) => this.onItemTapAction(index, name));
    this.add(this.list);
    this.refreshList();
    super.initComponentContent();
  }

  refreshList(): void {
    if (!this.isGone && this.list) this.showItems();
  }

  override onMinutesTicker(): void {
    this.refreshList();
  }

  showItems(): void {
    const { rows, isBooking24h } = createHomeRows(lookup('TreeStore').getItems());
    this.isBooking24h = isBooking24h;
    stores.MessagesList.refill(rows, this.viewConfig.activeElement);
  }

  // ------------------------------------------------------------------------------------------------- taps

  private onItemTapAction(index: number, name?: string): void {
    const data = this.list.store.getAt(index)?.data as unknown as ItemRow | undefined;
    if (!data) return;
    this.setActiveElement(data.itemCode, '', this.list.scroller);
    Object.assign(this.viewConfig.activeElement ?? {}, { byId: 'itemCode' });
    if (name !== undefined) {
      this.handleSwipeButton(name, data.itemCode);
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
      lookup('homeDateFilter').onFilterDate();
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
    this.setActiveElement(null, '', this.list.scroller);
    lookup('controllerItemForm').showSuggestions({
      viewConfig: { hasBackButton: true, title: { bottom: text('app.newItemForm1.title') } },
      history: this.getHistory(),
    });
  }

  // ------------------------------------------------------------------------------------------- reminder, hints

  override onViewActivated(): void {
    setActiveItemCode();
    super.onViewActivated();
    if (!this.triggerPendingCloseBooking()) showHomeHints(this.list, this.addButton, this.viewConfig.newUser);
  }

  /** Asks at most for one of the user's own bookings that are over and not closed. */
  triggerPendingCloseBooking(): boolean {
    const options = registered('itemOptions');
    const last = Number(this.getLocalConfig()?.pendingBookingLastShowTime ?? 0);
    if (!options || now() - last < REMINDER_PAUSE) return false;
    const isAsked = lookup('TreeStore')
      .getItems()
      .some((item) => !item.isOn('isBookingAutoClose') && options.showOpenToCloseBookings(item));
    if (isAsked) this.setLocalConfig('pendingBookingLastShowTime', now());
    return isAsked;
  }
}

function drawRow(row: ItemRow | TitleRow): Markup {
  if ('isTitleEl' in row) {
    return markup`<div class="ux-standard-list-buttons">${row.itemButtons.map(
      ({ name, label }) =>
        markup`<button type="button" class="ux-list-button kv-button" name="${name}">${label}</button>`,
    )}</div>`;
  }
  const { name, picture, badges, createTime, isTracking, isUnavailable } = row;
  const hasButtons = row.swipeConfig.length > 0;
  return markup`<div class="ux-standard-list-item-wrapper ${badges > 0 && 'hasBadges'}">
    <div class="ux-standard-list-picture ${!picture && 'noPicture'}">${
      picture
        ? markup`<img src="${picture}" alt="" loading="lazy">`
        : markup`<span class="homeLetter">${[...name][0]}</span>`
    }${isUnavailable && markup`<div class="statusIndicator"></div>`}</div>
    <div class="ux-standard-list-content">
      <div class="ux-standard-list-line">${isTracking && markup`<span class="trackingMark"></span>`}
        <div class="ux-standard-list-title ${isUnavailable && 'unavailable'}">${name}</div>
        <div class="ux-standard-list-time">${createTime && getSimpleTime(createTime)}</div>
      </div>
      <div class="ux-standard-list-line"><div class="ux-standard-list-text">${getMessage(row)}</div>${
        badges > 0 && markup`<div class="newsIndicator">${badges}</div>`
      }</div>
    </div>${hasButtons && markup`<div class="ux-list-button ux-list-button-swipeIndicator"></div>`}<div class="option_narrow"></div></div>`;
}

registerView('panelItems', PanelItems);
