import { now } from '../base/clock.ts';
import { type Code, sameCode } from '../base/code.ts';
import { sortBy } from '../base/collection.ts';
import { deviceZone } from '../core/time-zones.ts';
import { AllBookings, getLatestOccurrences, ORDER } from './begun-occurrences.ts';
import { type BookedHours, sumBookedHours } from './booked-hours.ts';
import { BLOCKED, ModelShares } from './booking.ts';
import { type Availability, findConflicts } from './booking-conflicts.ts';
import { BookingTimeline, isOrdinary, type Placed } from './booking-timeline.ts';
import { ItemStore, type ItemStoreConfig } from './item-store.ts';
import { isRepeated } from './repeat-rule.ts';

export type BookingFilter = (record: ModelShares) => boolean;

/**
 * An item's bookings. Beside each repeating booking that has begun stand records for its later occurrences up to
 * now, and for the next one; they are as old as the last load.
 */
export class ItemStoreBooking extends ItemStore<ModelShares> {
  /** Whole days are booked: each of them is the same day for everybody. */
  hasWholeDays = false;
  /** The zone that this device had when the bookings were loaded. */
  private zone = '';
  private all = new AllBookings([], 0);
  private lastTimeline?: BookingTimeline;

  constructor(config: ItemStoreConfig = {}) {
    super(ModelShares, ORDER, config);
    if (config.data) this.updateData(config.data);
  }

  override updateData(rows: readonly object[]): void {
    const records = rows.map((row) => (row instanceof ModelShares ? row : new ModelShares(row)));
    if (this.hasWholeDays) {
      // Asked for once: it takes a while.
      this.zone = deviceZone();
      for (const record of records) record.showWholeDays(this.zone);
    }
    super.updateData(records);
  }

  protected override complete(records: readonly ModelShares[]): readonly ModelShares[] {
    const time = now();
    const ghosts = records.flatMap((record) => getLatestOccurrences(record, time));
    const listed = ghosts.length > 0 ? sortBy([...records, ...ghosts], this.sorters) : records;
    this.all = new AllBookings(listed, time);
    this.lastTimeline = undefined;
    return listed;
  }

  override get items(): readonly ModelShares[] {
    return this.all.records;
  }

  /** When time changes what the store holds and sums up. */
  get nextChange(): number {
    return this.all.nextChange;
  }

  /** Whether it has done so since the last load, or the device has come to another zone, where days begin earlier or later. */
  isOutdated(): boolean {
    return this.nextChange <= now() || (this.hasWholeDays && this.zone !== deviceZone());
  }

  private get timeline(): BookingTimeline {
    this.lastTimeline ??= new BookingTimeline(this.records);
    return this.lastTimeline;
  }

  /**
   * The bookings that start between two dates, occurrences one by one; when there are none, whether any comes later.
   * Without a first date it's the one that runs at the second.
   */
  getEntriesBetween(from: Date | undefined, to: Date, filter: BookingFilter = () => true): ModelShares[] | boolean {
    return from ? this.getEntriesFrom(from, to, filter) : this.getEntryAt(to, filter);
  }

  private getEntriesFrom(from: Date, to: Date, filter: BookingFilter): ModelShares[] | boolean {
    const found: Placed[] = [];
    let hasLater = false;
    for (const { record, place } of this.timeline.series) {
      if (!filter(record)) continue;
      const entries = record.getEntryBetween(from, to);
      if (Array.isArray(entries)) found.push(...entries.map((entry) => ({ record: entry, place })));
      else hasLater ||= entries === true;
    }
    for (const { record, place, from: start } of this.timeline.startingFrom(from.getTime())) {
      const isLater = start >= to.getTime();
      if (isLater && (hasLater || found.length > 0)) break;
      if (!filter(record)) continue;
      if (isLater) hasLater = true;
      else found.push({ record: record.copy(), place });
    }
    return found.length > 0 ? inOrderOfStart(found) : hasLater;
  }

  private getEntryAt(to: Date, filter: BookingFilter): ModelShares[] | boolean {
    const time = to.getTime();
    const series = this.timeline.series.filter(({ record }) => filter(record));
    const singles = [...this.timeline.around({ from: time, to: time })].filter(({ record }) => filter(record));
    for (const { record } of [...series, ...singles].sort((first, second) => first.place - second.place)) {
      const entry = record.getEntryBetween(undefined, to);
      if (typeof entry === 'object') return [entry].flat();
    }
    return series.length > 0;
  }

  /** What stands in the way of a wanted period, and what it leaves free. A booking that is changed isn't in its own way. */
  checkAvailability(
    interval: Code,
    fromDate: Date,
    toDate: Date,
    interval_end?: Date | null,
    ignoredCode?: Code,
    expand = false,
  ): Availability {
    const wanted = { interval, fromDate, toDate, interval_end: interval_end ?? undefined };
    return findConflicts(this.timeline, wanted, ignoredCode, expand);
  }

  /**
   * What stands in the way of a changed booking. A series that was cut, because a time was deleted or something has
   * changed, goes on as further bookings, which move along unless it repeats in another way now.
   */
  findInTheWay(changed: ModelShares, opened: ModelShares): ModelShares[] {
    const { interval, fromDate, toDate, interval_end, shareCode } = changed.data;
    const { blocked } = this.checkAvailability(interval, fromDate as Date, toDate as Date, interval_end, shareCode);
    const series = this.getBooking(shareCode)?.data;
    const differences = changed.getDifferences(opened);
    if (!series || differences.includes('interval') || differences.includes('interval_end')) return blocked;
    const after = Number(opened.data.fromDate);
    return blocked.filter(({ data }) => {
      const other = this.getBooking(data.shareCode)?.data;
      const isPart = other?.seriesCode === series.seriesCode && other.interval === series.interval;
      return !isPart || !isRepeated(series.interval) || Number(other.fromDate) <= after;
    });
  }

  /** The booking that runs now or comes next, of one member or of anybody. */
  getFirstBooking(userCode?: Code | null, withoutBlocked = false): ModelShares | undefined {
    const time = now();
    for (let place = this.timeline.firstNotOver(time); place < this.records.length; place++) {
      const record = this.records[place] as ModelShares;
      if (withoutBlocked && record.data.bookingType === BLOCKED) continue;
      if (!isOf(record, userCode)) continue;
      if (record.isRunning() || Number(record.data.fromDate) > time) return record;
    }
    return undefined;
  }

  /** Ordinary bookings that are over, of one member or of everybody. */
  getFinishedBookings(onlyUnclosed = false, userCode?: Code | null): ModelShares[] {
    const { timeline } = this;
    const candidates = onlyUnclosed ? timeline.unclosed : this.records.slice(0, timeline.firstNotOver(now()));
    return candidates.filter(
      (record) => isOrdinary(record) && Number(record.data.toDate) < now() && isOf(record, userCode),
    );
  }

  getBookingsPerPersonAsObject(): BookedHours {
    const { all } = this;
    return sumBookedHours(all.times, (times) => all.recordsOf(times));
  }

  /** Of a series it's the stored booking. */
  getBooking(shareCode: Code): ModelShares | undefined {
    return this.getBy('shareCode', shareCode);
  }

  /** Of a series it's the time that runs at a date or comes next; when it's over by then, the last one. */
  getBookingAt(shareCode: Code, date: Date): ModelShares | undefined {
    const booking = this.getBooking(shareCode);
    if (!booking?.isInterval()) return booking;
    const time = booking.getNextInterval(date);
    return time || this.items.findLast(({ data }) => sameCode(data.shareCode, shareCode));
  }

  getGhostParent(shareCode: Code): ModelShares | false {
    return this.getBooking(shareCode)?.copy() ?? false;
  }

  /** Blocked times that aren't over. */
  getBlockedBookings(): ModelShares[] {
    return this.records.filter(({ data }) => data.bookingType === BLOCKED && Number(data.toDate) > now());
  }

  /** What costs are summed up from, without a record for each time of a series. It's parted where balance periods end. */
  getSummedBookings(resets: readonly number[]): ModelShares[] {
    return this.all.summedUp([...resets].sort((first, second) => first - second));
  }

  getAllBookings(withBlocked = false): ModelShares[] {
    return withBlocked ? [...this.items] : this.items.filter(({ data }) => data.bookingType !== BLOCKED);
  }
}

function isOf(record: ModelShares, userCode: Code | null | undefined): boolean {
  return !userCode || sameCode(record.data.userCode, userCode);
}

function inOrderOfStart(entries: Placed[]): ModelShares[] {
  const start = ({ record }: Placed): number => Number(record.data.fromDate);
  return entries
    .sort((first, second) => start(first) - start(second) || first.place - second.place)
    .map(({ record }) => record);
}
