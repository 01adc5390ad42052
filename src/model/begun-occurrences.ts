import { MINUTE } from '../base/clock.ts';
import { sortBy } from '../base/collection.ts';
import type { BookedTime } from './booked-hours.ts';
import { BALANCE_RECORD, type ModelShares } from './booking.ts';
import { RepeatRule, type Run } from './repeat-rule.ts';
import { carryOver, clockOf } from './wall-clock.ts';

/** Among bookings that end together a balance record comes first, then blocked time. */
export const ORDER = [{ property: 'toDate' }, { property: 'bookingType', direction: 'DESC' }] as const;

/** Records for the later occurrences of a series that had begun at a time and weren't over, and for the next one. */
export function getLatestOccurrences(series: ModelShares, time: number): ModelShares[] {
  const latest: ModelShares[] = [];
  if (!hasBegun(series, time)) return latest;
  for (const occurrence of RepeatRule.of(series.data).since(time - 1)) {
    if (occurrence.index > 0) latest.push(series.getOccurrence(occurrence));
    if (occurrence.from > time) break;
  }
  return latest;
}

/** A record's own time (index 0), or those of several occurrences of its series. */
type ListedTime = BookedTime & Run & { place: number };

/**
 * All bookings of a store as they were loaded, with the occurrences that were over by then. There may be thousands of
 * those: they are counted for sums, and their records are made when somebody wants to see them.
 */
export class AllBookings {
  private knownTimes?: readonly ListedTime[];
  private knownRecords?: readonly ModelShares[];
  private knownChange?: number;

  constructor(
    /** In store order, with the latest occurrences of each series. */
    private readonly listed: readonly ModelShares[],
    private readonly loadTime: number,
  ) {}

  get times(): readonly ListedTime[] {
    this.knownTimes ??= this.findTimes();
    return this.knownTimes;
  }

  get records(): readonly ModelShares[] {
    this.knownRecords ??= this.recordsOf(this.times);
    return this.knownRecords;
  }

  /** The bookings behind some of the times, in store order. */
  recordsOf(times: readonly BookedTime[]): ModelShares[] {
    // Of those that end together the listed ones go first.
    const inPlace = sortBy(times as readonly ListedTime[], [{ property: 'place' }]);
    const records = inPlace.flatMap(({ record, index, count }) => {
      if (index === 0) return record;
      const rule = RepeatRule.of(record.data);
      return Array.from({ length: count }, (_, place) => record.getOccurrence(rule.at(index + place)));
    });
    return sortBy(records, ORDER);
  }

  /** When a booking is over, or one of a series begins: from then on another load would give other bookings or sums. */
  get nextChange(): number {
    this.knownChange ??= this.findNextChange();
    return this.knownChange;
  }

  private findNextChange(): number {
    let next = Number.POSITIVE_INFINITY;
    for (const record of this.listed) {
      const { fromDate, toDate, closeTime } = record.data;
      const times = record.isInterval() ? [fromDate, toDate] : [toDate, closeTime];
      for (const time of times.map(Number)) {
        if (time > this.loadTime && time < next) next = time;
      }
    }
    return next;
  }

  /** For sums: the past times of a series stand as one booking, and as several when they are parted at some times. */
  summedUp(parts: readonly number[]): ModelShares[] {
    const past = this.countPast(parts).filter(({ record }) => record.data.costsPer > 0);
    return [
      ...this.listed,
      ...past.map(({ record, index, to, length }) => record.getOccurrence({ index, from: to - length, to, length })),
    ];
  }

  private countPast(parts: readonly number[]): (Run & { record: ModelShares })[] {
    return this.listed.flatMap((record) => {
      if (record.data.isGhost || !hasBegun(record, this.loadTime)) return [];
      const { dayZone } = record.data;
      const shown = dayZone ? parts.map((part) => carryOver(part, clockOf(dayZone), clockOf())) : parts;
      const runs = RepeatRule.of(record.data).countUntil(this.loadTime, shown);
      return runs.map((run) => ({ ...run, to: record.getRealTime(new Date(run.to)), record }));
    });
  }

  private findTimes(): ListedTime[] {
    const times = this.listed.map((record, place) => {
      const [from, to] = [record.data.fromDate, record.data.toDate].map((date) => record.getRealTime(date)) as [
        number,
        number,
      ];
      return { record, place, index: 0, from, to: countsFrom(record, to), count: 1, length: record.getLength() };
    });
    const resets = times.filter(({ record }) => record.data.bookingType === BALANCE_RECORD).map(({ to }) => to);
    const past = this.countPast(resets).map((run) => ({ ...run, place: times.length }));
    return [...times, ...past].sort(
      (first, second) =>
        first.to - second.to ||
        endedAt(first) - endedAt(second) ||
        second.record.data.bookingType - first.record.data.bookingType,
    );
  }
}

/** Whole days are booked to midnight. Who has ended their use before pays for them from then on, and has had them. */
function countsFrom({ data: { closeTime, isGhost } }: ModelShares, end: number): number {
  return closeTime && !isGhost ? Math.min(end, Math.floor(Number(closeTime) / MINUTE) * MINUTE) : end;
}

/**
 * Times are full minutes. Within one, a use that was ended before everybody was quits belongs to what was settled. What
 * nobody has ended, and the later times of a series, come last.
 */
function endedAt({ record: { data }, index }: ListedTime): number {
  const date = data.bookingType === BALANCE_RECORD ? data.createTime : data.closeTime;
  return date && index === 0 && !data.isGhost ? Number(date) : Number.MAX_VALUE;
}

function hasBegun(record: ModelShares, time: number): boolean {
  return record.isInterval() && Number(record.data.fromDate) <= time;
}
