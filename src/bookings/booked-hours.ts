/*
 * Draws the screen with an item's bookings: upcoming calendar entries in a header, and below them
 * a grouped list of usage rows. Opened with `dataPerPerson`, it shows one closed period under an
 * archive header instead. `refreshList` takes the sums from the item, gives the store its total
 * and then loads the rows; a change of bookings repeats all of that, the minutes ticker redraws
 * the header alone. A tap on an archive row opens the same class again under its second view name,
 * a tap on a user's row the details.
 */
import './booked-hours.css';
import type { Button } from '../base/button.ts';
import { HOUR } from '../base/clock.ts';
import { Component } from '../base/component.ts';
import { Container } from '../base/container.ts';
import { makeTappable } from '../base/gestures.ts';
import { markup } from '../base/markup.ts';
import { type GroupHeading, Store } from '../base/store.ts';
import { openView, registerView } from '../base/views.ts';
import { explainParts } from '../components/part-hints.ts';
import { createArchiveHeader } from '../components/record-headers.ts';
import { createUsageRows, drawUsageRow, UsageModel } from '../components/usage-rows.ts';
import { writeAmount } from '../core/numbers.ts';
import { countText, text } from '../core/texts.ts';
import { getImageUrl } from '../core/urls.ts';
import { sendEventTracking } from '../core/usage.ts';
import type { BookedHours } from '../model/booked-hours.ts';
import type { ModelShares } from '../model/booking.ts';
import { createBarButton } from '../toolkit/bar-button.ts';
import { List } from '../toolkit/list.ts';
import { BookingScreen } from './booking-screen.ts';
import { type CalendarRow, drawCalendarRow } from './calendar-row.ts';
import { calendarStore } from './calendar-store.ts';
import { isFreeTime } from './free-time.ts';

/**
 * Merged into the shared view map, so that the two names used with `registerView` and `openView`
 * below are known to the type checker.
 */
declare module '../base/views.ts' {
  interface Views {
    panelItemBookings: ViewItemBookings;
    panelItemBookingsSub: ViewItemBookings;
  }
}

type Period = ReturnType<BookedHours['getNewest']>;

/**
 * Binds the row model to this file's period type, which the store needs as a class and not only as
 * a type.
 */
class BookingsModel extends UsageModel<Period> {}

/** Who has used an item for how long. */
class StoreBookings extends Store<BookingsModel> {
  override model = BookingsModel;
  /** The hours of everybody, as they are written. */
  groupString = '';

  /**
   * The first match wins: an archive row is sorted out before the user flags are read, and a user
   * who is both deleted and invited goes under the deleted heading.
   */
  override getGroupString({ data }: BookingsModel): GroupHeading {
    if (data.kind === 'archive') return text('archived');
    if (data.userDeleted) return text('item.booking.header.deleted');
    if (data.userInvited) return text('item.booking.header.inactive');
    return markup`${text('item.booking.total.bookingTime')} <span class="groupTotal">${this.groupString}</span>`;
  }
}

/** What comes next on an item's calendar, and how long each member has used it: now, or in a closed period. */
export class ViewItemBookings extends BookingScreen {
  override layout = 'fit' as const;
  declare list: List<BookingsModel>;
  declare viewConfig: BookingScreen['viewConfig'] & {
    /**
     * Its presence alone decides whether the view shows a closed period or the current one.
     */
    dataPerPerson?: Period;
    fromPeriod?: Date;
    toPeriod?: Date;
  };
  /**
   * One store for each view, because `groupString` holds the total of just the period which that
   * view shows.
   */
  private readonly store = StoreBookings.create();
  private addButton!: Button;
  /**
   * Stays undefined for a closed period, which is how `refreshHeader` knows that there is nothing
   * to draw.
   */
  private header?: Container;

  protected override initComponent(): void {
    super.initComponent();
    this.addButton = createBarButton('buttonPlus.png', text('add.booking'), () => this.addBooking());
    this.addTitleBar(text('item.edit.bookings'), this.addButton);
    sendEventTracking({ page: 'itemBookings' });
  }

  override initComponentContent(): void {
    const { dataPerPerson } = this.viewConfig;
    // Must exist before the list is created, as the list takes it as its top element.
    if (!dataPerPerson) this.header = Container.create({ cls: 'nextBookings ux-standard-list' });
    this.list = List.create<List<BookingsModel>>({
      store: this.store,
      grouped: true,
      cls: 'ux-list ux-standard-list recordOverview',
      itemTpl: (row) => drawUsageRow(row, writeHours, countBookings),
      topElement: this.header ?? createArchiveHeader(this.viewConfig),
    });
    this.list.addListener('itemtap', (_list, index) => this.onItemtapAction(index));
    this.add(this.list);
    this.refreshList();
    super.initComponentContent();
  }

  // ------------------------------------------------------------------------------------------------- what it shows

  refreshList(): void {
    // `list` is only declared and gets its value in `initComponentContent`, so a call that comes
    // earlier has to end here.
    if (this.isGone || !this.list) return;
    const item = this.getItem();
    const sums = item.getBookingsPerPersonAsObject();
    const closed = sums.renewClosed(this.viewConfig.dataPerPerson, this.viewConfig.fromPeriod);
    // Set before the records are loaded, since `getGroupString` writes it into the heading; the
    // other order could show the former total.
    this.store.groupString = writeHours((closed ?? sums.getNewest()).totalAllUsers);
    this.refreshHeader();
    this.store.loadRecords(createUsageRows(item, sums, closed));
  }

  protected override onBookingsChanged(): void {
    this.refreshList();
  }

  /**
   * As time passes, another entry may become the first one, while the sums in the list are left
   * for `onBookingsChanged`.
   */
  override onMinutesTicker(): void {
    if (!this.isGone) this.refreshHeader();
  }

  refreshHeader(): void {
    if (!this.header) return;
    this.header.removeAll();
    const rows = this.getFirstBookings().map((booking) => {
      // A new object, so that the two display fields don't end up in the data of the calendar
      // store's record.
      const row = { ...booking.data, info: '', forceFullDate: true };
      return this.createHeaderRow(row, () => this.openFirstBooking(booking));
    });
    const link = { fromText: text('item.booking.future.bookings'), fromImage: getImageUrl('Button_1_small.png') };
    // The link is added even when there are no rows, so the way to the future bookings stays.
    this.header.add(
      ...rows,
      this.createHeaderRow(link, () => this.showFutureShares(), 'actionLink'),
    );
  }

  private createHeaderRow(data: CalendarRow, open: () => void, cls = ''): Component {
    const row = Component.create({ cls: `x-list-item ${cls}`, html: drawCalendarRow(data) });
    makeTappable(row.el);
    row.listen(row.el, 'singletap', (event) => {
      // The header lies inside the list, so the tap is stopped before it can go on to the list's
      // own handling.
      event.stopEvent();
      open();
    });
    return row;
  }

  /** The booking that runs or comes next, and the first free time; or the free time now, and what comes then. */
  private getFirstBookings(): ModelShares[] {
    // The calendar store is shared by its importers, so it's set to this item each time before its
    // records are read.
    calendarStore.initStore(this.getItem().itemCode);
    const [first, ...others] = calendarStore.records;
    if (!first) return [];
    // With booked, booked, free, the first and the third entry are shown; with free, booked,
    // booked, the first two.
    const second = isFreeTime(first.data) ? others[0] : others.find(({ data }) => isFreeTime(data));
    return second ? [first, second] : [first];
  }

  // ---------------------------------------------------------------------------------------------------------- taps

  private onItemtapAction(index: number): void {
    const row = this.store.getAt(index)?.data;
    if (!row) return;
    this.setActiveElement(index, '', this.list.scroller);
    const itemObject = this.getItem();
    // The closed period travels in the view's configuration, and `dataPerPerson` makes the opened
    // view an archive.
    if (row.kind === 'archive') {
      const { period: dataPerPerson, from: fromPeriod, to: toPeriod } = row;
      openView('panelItemBookingsSub', { itemObject, dataPerPerson, fromPeriod, toPeriod });
    } else if (row.userCode !== undefined) {
      // Rows without a `userCode` are only marked as active and open nothing.
      const data = { userCode: row.userCode };
      openView('panelItemBookingsDetails', { itemObject, data, fromPeriod: this.viewConfig.fromPeriod });
    }
  }

  private openFirstBooking(booking: ModelShares): void {
    // A free time is an offer to book, so it does nothing for whoever can't book; a real booking
    // opens regardless.
    if (isFreeTime(booking.data) && !this.canBook()) return;
    this.viewConfig.activeElement = undefined;
    const { fromDate, toDate } = booking.data;
    // Free time may have no end. It then gets one hour: a start at 10:00 gives an end at 11:00.
    this.openBooking(booking.copy({ toDate: toDate ?? new Date(Number(fromDate) + HOUR) }));
  }

  private showFutureShares(): void {
    this.viewConfig.activeElement = undefined;
    openView('panelShare', { itemObject: this.getItem() });
  }

  // ---------------------------------------------------------------------------------------------------------- hints

  override onViewActivated(): void {
    super.onViewActivated();
    const bookings = 'app.demo.viewShares1.title';
    explainParts(this, [
      [bookings, 'app.demo.viewShares1.msg'],
      [bookings, 'item.booking.info', '.calListItemFree'],
      [bookings, 'item.booking.future.info', '.actionLink'],
      [bookings, 'item.booking.myBookings.info', '.activeItem'],
      ['archived', 'item.archived.info', '.archivedItem'],
      ['app.demo.viewShares2.title', 'app.demo.viewShares2.msg', this.addButton],
    ]);
  }
}

/**
 * Used for the rows and for the total in the heading, so that both are written alike.
 */
function writeHours(hours: number): string {
  return text('date.hour.short', [writeAmount(hours)]);
}

function countBookings({ bookings: { length } }: Period): string {
  return countText(length, 'booking.count.single', 'booking.count.multi');
}

// Runs on import, so the module has to be loaded before either name is opened.
registerView('panelItemBookings', ViewItemBookings);
registerView('panelItemBookingsSub', ViewItemBookings);
