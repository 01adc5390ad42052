/*
 * Shows the rows of the shared calendar store for one item and turns taps into bookings. With
 * `blockBooking` the same screen has other texts, two filter buttons on top and starts with the
 * blocked times alone. The add button is made in `initComponent`, because the list built later in
 * `initComponentContent` offers it when empty. Changed bookings and the minute ticker both end in
 * `refreshList`, which makes the store read its rows anew.
 */
import '../components/member-filter.css';
import type { Button } from '../base/button.ts';
import { HOUR } from '../base/clock.ts';
import { Container } from '../base/container.ts';
import { dispatch } from '../base/registry.ts';
import { registerView } from '../base/views.ts';
import { ItemIcon } from '../components/item-icon.ts';
import { getTomorrow, startOfDay } from '../core/dates.ts';
import { getDemoConfig } from '../core/hints.ts';
import { text, textMarkup } from '../core/texts.ts';
import { getImageUrl } from '../core/urls.ts';
import { sendEventTracking } from '../core/usage.ts';
import { BLOCKED, type ModelShares } from '../model/booking.ts';
import { createBarButton } from '../toolkit/bar-button.ts';
import { List } from '../toolkit/list.ts';
import { ListPagingPlugin } from '../toolkit/list-paging.ts';
import { BookingScreen } from './booking-screen.ts';
import { drawCalendarRow } from './calendar-row.ts';
import { calendarStore } from './calendar-store.ts';
import { isFreeTime } from './free-time.ts';

declare module '../base/views.ts' {
  interface Views {
    panelShare: PanelShare;
  }
}

/** An item's calendar from now on: who uses it when, and when it is free. Administrators also block times here. */
export class PanelShare extends BookingScreen {
  override layout = 'fit' as const;
  declare list: List<ModelShares>;
  declare viewConfig: BookingScreen['viewConfig'] & { blockBooking?: boolean; title?: string };
  private addButton!: Button;
  private choices?: Record<'blocked' | 'all', ItemIcon>;

  protected override initComponent(): void {
    super.initComponent();
    const { blockBooking } = this.viewConfig;
    const label = text(blockBooking ? 'add.booking.blocked' : 'add.booking');
    this.addButton = createBarButton('buttonPlus.png', label, () => this.onAddAction());
    this.addTitleBar(text(blockBooking ? 'item.bookings.bockedBookings' : 'bookings'), this.addButton);
    sendEventTracking({ page: 'shares' });
  }

  override initComponentContent(): void {
    // The store is shared between screens, so it is bound to this item before the list gets it.
    // Binding also drops the filter, the page and the raised limit that an earlier screen left
    // behind.
    calendarStore.initStore(this.getItem().itemCode);
    // While these options are put together, `createChoices` runs and fills `choices`, which
    // `onSelectBlock` below needs to mark a button.
    this.list = List.create<List<ModelShares>>({
      store: calendarStore,
      grouped: true,
      cls: 'ux-list ux-standard-list',
      emptyText: text(this.viewConfig.blockBooking ? 'item.booking.noBlocked' : 'item.booking.noBookings'),
      emptyAction: this.addButton,
      deferEmptyText: false,
      itemTpl: drawCalendarRow,
      topElementFixed: this.viewConfig.blockBooking ? this.createChoices() : [],
      plugins: [new ListPagingPlugin({ loadMoreText: text('list.nextInterval', [calendarStore.limitExtension]) })],
    });
    this.list.addListener('itemtap', (_list, index) => this.onItemtapAction(index));
    this.add(this.list);
    if (this.viewConfig.blockBooking) this.onSelectBlock();
    super.initComponentContent();
  }

  private createChoices(): Container {
    const create = (label: string, image: string, clickFunction: () => void): ItemIcon =>
      ItemIcon.create({
        cls: 'memberChoice',
        text: text(label),
        image: getImageUrl(image),
        size: { width: 88, height: 76 },
        clickFunction,
      });
    // The keys are the names that `markChoice` compares with, so both have to change together.
    this.choices = {
      blocked: create('item.bookings.bockedBookings.short', 'button_block.png', () => this.onSelectBlock()),
      all: create('all', 'buttonModuleBooking.png', () => this.onSelectAll()),
    };
    return Container.create({ cls: 'memberFilter', items: Object.values(this.choices) });
  }

  override onViewActivated(): void {
    super.onViewActivated();
    // The hints explain ordinary booking, so they are left out where times are blocked. The second
    // one points at the add button.
    if (this.viewConfig.blockBooking || getDemoConfig('viewItemShares')) return;
    const hint = (number: number) => ({
      title: { text: textMarkup(`app.demo.viewShares${number}.title`) },
      text: textMarkup(`app.demo.viewShares${number}.msg`),
    });
    dispatch({
      controller: 'controllerInstructions',
      action: 'showMessages',
      defaults: { highlight: 'mask', ui: 'confirm' },
      messages: [hint(1), { ...hint(2), showByEl: this.addButton }],
    });
  }

  // ---------------------------------------------------------------------------------------------- what is listed

  refreshList(): void {
    // The listener for changed bookings is set up in `initComponent`, before the list exists, so a
    // change can arrive too early. The store keeps its filter and limit here: somebody who has
    // loaded more rows doesn't fall back to the first 26.
    if (this.list && !this.isGone) calendarStore.updateData();
  }

  protected override onBookingsChanged(): void {
    this.refreshList();
  }

  /**
   * Rows depend on the clock even if nobody books: the first free time begins with the current
   * minute, and a booking turns into one that runs.
   */
  override onMinutesTicker(): void {
    this.refreshList();
  }

  onSelectBlock(): void {
    this.markChoice('blocked');
    // Free times drop out as well. The store also uses this filter to find out whether anything
    // more is to come, so the offer to load more fits what is shown.
    calendarStore.changeFilter(({ data }) => data.bookingType === BLOCKED);
  }

  onSelectAll(): void {
    this.markChoice('all');
    calendarStore.clearFilter();
  }

  private markChoice(choice: 'blocked' | 'all'): void {
    // Without `blockBooking` there are no buttons, and nothing is marked.
    for (const [name, icon] of Object.entries(this.choices ?? {})) {
      icon.el.classList.toggle('selected', name === choice);
      icon.el.ariaPressed = String(name === choice);
    }
  }

  // ---------------------------------------------------------------------------------------------------------- taps

  private onAddAction(): void {
    if (!this.canBook()) return;
    const { blockBooking, title } = this.viewConfig;
    const { itemCode } = this.getItem();
    const onAfterBooking = this.getHistory();
    dispatch({
      controller: 'controllerCalendarForm',
      action: 'showNewDateTimePicker',
      itemCode,
      title,
      blockBooking,
      onAfterBooking,
    });
  }

  private onItemtapAction(index: number): void {
    const booking = calendarStore.getAt(index)?.copy();
    // Only a free time needs the right to book. A booking opens even for a user who can't book
    // now, and `openBooking` decides whether he may change it.
    if (!booking || (isFreeTime(booking.data) && !this.canBook())) return;
    this.setActiveElement(index, '', this.list.scroller);
    // The last free row has no end and is cut to a first offer. A free time between two bookings
    // is passed on at its full length.
    this.openBooking(booking.data.toDate ? booking : this.limit(booking));
  }

  /** Of a time without an end, the first hour or the first day is offered. */
  private limit(free: ModelShares): ModelShares {
    // From a free time that starts on the 15th at 12:00, this offers 12:00 to 13:00, or for whole
    // days the 15th 00:00 to the 16th 00:00.
    const fromDate = free.data.fromDate as Date;
    const isBooking24h = this.getItem().isOn('isBooking24h');
    if (isBooking24h) return free.copy({ fromDate: startOfDay(fromDate), toDate: getTomorrow(fromDate) });
    return free.copy({ toDate: new Date(fromDate.getTime() + HOUR) });
  }
}

registerView('panelShare', PanelShare);
