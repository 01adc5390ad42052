import { now } from '../base/clock.ts';
import { type Code, sameCode } from '../base/code.ts';
import { sortBy } from '../base/collection.ts';
import { type BookedHours, type BookedTime, sumBookedHours } from './booked-hours.ts';
import { BLOCKED, ModelShares } from './booking.ts';
import { type Availability, findConflicts } from './booking-conflicts.ts';
import { BookingTimeline, isOrdinary, type Placed } from './booking-timeline.ts';
import { ItemStore, type ItemStoreConfig } from './item-store.ts';
import { type Occurrence, RepeatRule } from './repeat-rule.ts';

/** Among bookings that end together a balance record comes first, then blocked time. */
const ORDER = [{ property: 'toDate' }, { property: 'bookingType', direction: 'DESC' }] as const;

export type BookingFilter = (record: ModelShares) => boolean;

/** A booking's own time, or that of an occurrence which has no record yet. */
interface StoredTime extends BookedTime {
  occurrence?: Occurrence;
}

/**
 * An item's bookings. Beside each repeating booking that has begun stand records for its later occurrences up to
 * now, and for the next one; they are as old as the last load.
 */
export class ItemStoreBooking extends ItemStore<ModelShares> {
  private loadTime = 0;
  private lastTimeline?: BookingTimeline;
  private lastTimes?: readonly StoredTime[];
  private withPast?: readonly ModelShares[];

  constructor(config: ItemStoreConfig = {}) {
    super(ModelShares, ORDER, config);
    if (config.data) this.updateData(config.data);
  }

  /** Occurrences that are over get their records when somebody asks for all bookings: there may be thousands. */
  protected override complete(records: readonly ModelShares[]): readonly ModelShares[] {
    this.loadTime = now();
    this.lastTimeline = undefined;
    this.lastTimes = undefined;
    this.withPast = undefined;
    const ghosts = records
      .filter((record) => this.hasBegun(record))
      .flatMap((series) => getLatestOccurrences(series, this.loadTime));
    return ghosts.length > 0 ? sortBy([...records, ...ghosts], this.sorters) : records;
  }

  private hasBegun(record: ModelShares): boolean {
    return record.isInterval() && Number(record.data.fromDate) <= this.loadTime;
  }

  override get items(): readonly ModelShares[] {
    this.withPast ??= this.times.map(({ record, occurrence }) =>
      occurrence ? record.getOccurrence(occurrence) : record,
    );
    return this.withPast;
  }

  /** The times of all bookings, past occurrences included, in the order of `items`. */
  private get times(): readonly StoredTime[] {
    this.lastTimes ??= this.findTimes();
    return this.lastTimes;
  }

  private findTimes(): StoredTime[] {
    const times: StoredTime[] = this.records.map((record) => {
      const { fromDate, toDate } = record.data;
      return { record, from: Number(fromDate), to: Number(toDate) };
    });
    const past = this.rawData
      .filter((record) => this.hasBegun(record))
      .flatMap((series) => getPastTimes(series, this.loadTime));
    if (past.length === 0) return times;
    return [...times, ...past].sort(
      (first, second) => first.to - second.to || second.record.data.bookingType - first.record.data.bookingType,
    );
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
      const { interval_end } = record.data;
      if ((interval_end && interval_end < from) || !filter(record)) continue;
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
    return sumBookedHours(this.times, (place) => this.items[place] as ModelShares);
  }

  /** Of a series it's the stored booking. */
  getBooking(shareCode: Code): ModelShares | undefined {
    return this.getBy('shareCode', shareCode);
  }

  getGhostParent(shareCode: Code): ModelShares | false {
    return this.getBooking(shareCode)?.copy() ?? false;
  }

  /** Blocked times that aren't over. */
  getBlockedBookings(): ModelShares[] {
    return this.records.filter(({ data }) => data.bookingType === BLOCKED && Number(data.toDate) > now());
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

/** Later occurrences of a series that were over at a time. */
function getPastTimes(record: ModelShares, time: number): StoredTime[] {
  const past: StoredTime[] = [];
  for (const occurrence of RepeatRule.of(record.data).since(Number.NEGATIVE_INFINITY)) {
    if (occurrence.to >= time) break;
    if (occurrence.index > 0) past.push({ record, occurrence, from: occurrence.from, to: occurrence.to });
  }
  return past;
}

/** Records for the later occurrences of a series that had begun at a time and weren't over, and for the next one. */
function getLatestOccurrences(series: ModelShares, time: number): ModelShares[] {
  const latest: ModelShares[] = [];
  for (const occurrence of RepeatRule.of(series.data).since(time - 1)) {
    if (occurrence.index > 0) latest.push(series.getOccurrence(occurrence));
    if (occurrence.from > time) break;
  }
  return latest;
}
