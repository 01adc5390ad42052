import { DAY, MINUTE, now } from '../base/clock.ts';
import type { Code } from '../base/code.ts';
import { type Markup, markup } from '../base/markup.ts';
import { lookup } from '../base/registry.ts';
import { getTomorrow, getWholeDays, isToday, isTomorrow, startOfDay, writeDayHeading } from '../core/dates.ts';
import { writeDaysUntil } from '../core/lengths.ts';
import { text } from '../core/texts.ts';
import { ModelShares } from '../model/booking.ts';
import type { ItemStoreBooking } from '../model/booking-store.ts';
import type { Item } from '../model/item.ts';
import { PagedStore } from '../model/paged-store.ts';
import { shareStore } from '../model/shared-stores.ts';
import type { CalendarRow } from './calendar-row.ts';
import { FREE } from './free-time.ts';

const FIRST_LIMIT = 26;
/** Less than this before the next booking isn't worth a row. */
const SHORTEST_GAP = 180_000;

/** An item's bookings from now on, one row each, and rows for the free times between them. */
export class CalendarStore extends PagedStore<ModelShares, Item> {
  override model = ModelShares;
  override sorters = [{ property: 'fromDate' }];
  /** So many bookings are collected at least, and more with every further step. */
  limit = FIRST_LIMIT;
  limitExtension = 25;
  private bookingStore?: ItemStoreBooking;
  /** Up to where the bookings are collected, and what the last days held: bookings, or whether any come later. */
  private collectedTo = 0;
  private lastDays: ModelShares[] | boolean = false;

  override initStore(itemCode?: Code): void {
    if (itemCode === undefined) return;
    this.itemObject = lookup('TreeStore').getItem(itemCode);
    this.bookingStore = this.itemObject?.shares.store;
    this.activePage = 1;
    this.limit = FIRST_LIMIT;
    this.clearFilter(true, false);
    this.updateData();
  }

  /** Reads all rows anew: time has passed, or somebody has booked. */
  override updateData(): void {
    if (!this.bookingStore) return;
    const time = new Date(now());
    const isBooking24h = this.itemObject?.isOn('isBooking24h') ?? false;
    const entries = this.collectEntries(this.bookingStore, time);
    // Free time is an offer: it begins with a full minute or today, and there is none while the user can't book.
    const freeFrom = isBooking24h
      ? findFreeDay(this.bookingStore, time)
      : new Date(Math.floor(now() / MINUTE) * MINUTE);
    const rows = this.itemObject?.mayBook() ? [...entries, ...this.createFreeRows(entries, freeFrom)] : entries;
    for (const { data } of rows) (data as CalendarRow).isBooking24h = isBooking24h;
    this.pageSize = rows.length;
    this.addAllRaw(rows);
    this.initSorter();
    this.loadRecords(this.getNextPage(true));
  }

  /** The booking that runs, then those of whole days until there are enough. */
  private collectEntries(store: ItemStoreBooking, time: Date): ModelShares[] {
    const running = store.getEntriesBetween(undefined, time);
    const entries = Array.isArray(running) ? running.slice(0, 1) : [];
    let from = time;
    this.collectedTo = Date.UTC(time.getFullYear(), time.getMonth(), time.getDate(), time.getHours());
    this.lastDays = false;
    while (entries.length < this.limit) {
      this.collectedTo += DAY;
      const to = new Date(this.collectedTo);
      this.lastDays = store.getEntriesBetween(from, to);
      if (this.lastDays === false) break;
      if (Array.isArray(this.lastDays)) entries.push(...this.lastDays);
      from = to;
    }
    return entries;
  }

  private createFreeRows(entries: readonly ModelShares[], time: Date): ModelShares[] {
    const rows: ModelShares[] = [];
    const inOrder = [...entries].sort((first, second) => Number(first.data.fromDate) - Number(second.data.fromDate));
    let freeFrom = time;
    inOrder.forEach(({ data }, index) => {
      const period: [from: Date, to: Date] = [data.fromDate as Date, data.toDate as Date];
      // What was booked by the hour before takes up its days.
      const [from, to] = this.itemObject?.isOn('isBooking24h') ? getWholeDays(...period) : period;
      const gap = Number(from) - Number(freeFrom);
      if (gap > 0 && (index > 0 || gap > SHORTEST_GAP)) rows.push(createFreeRow(freeFrom, from));
      if (to > freeFrom) freeFrom = to;
    });
    if (!this.getHasMore()) rows.push(createFreeRow(freeFrom));
    return rows;
  }

  override nextPage(): void {
    this.activePage++;
    this.limit += this.limitExtension;
    this.updateData();
  }

  /** Whether anything that the filter lets through comes after the collected days. */
  override getHasMore(): boolean {
    if (!Array.isArray(this.lastDays) || !this.bookingStore) return false;
    const end = new Date(this.collectedTo);
    return this.bookingStore.getEntriesBetween(end, end, this.filters[0]) !== false;
  }

  /** The day of a row, and how far off it is. */
  override getGroupString({ data }: ModelShares): Markup {
    const day = data.fromDate as Date;
    return markup`${writeDayHeading(day)} <small>${writeDistance(day)}</small>`;
  }
}

/** Today, unless it was booked by the hour and that is over. */
function findFreeDay(store: ItemStoreBooking, time: Date): Date {
  const { blocked } = store.checkAvailability(0, startOfDay(time), time);
  return blocked.length > 0 ? getTomorrow(time) : startOfDay(time);
}

function createFreeRow(fromDate: Date, toDate?: Date): ModelShares {
  return new ModelShares({ userCode: FREE, fromDate, toDate, id: fromDate });
}

function writeDistance(day: Date): string {
  if (isToday(day)) return text('today');
  if (isTomorrow(day)) return text('tomorrow');
  return writeDaysUntil(day);
}

/** The one that all screens share: whoever shows it binds it to his item first. */
export const calendarStore = shareStore(new CalendarStore());
