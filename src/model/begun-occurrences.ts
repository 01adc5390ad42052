import type { BookedTime } from './booked-hours.ts';
import type { ModelShares } from './booking.ts';
import { type Occurrence, RepeatRule } from './repeat-rule.ts';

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

/** A record's own time (index 0), or that of an occurrence of its series. */
type ListedTime = BookedTime & Occurrence;

/**
 * All bookings of a store as they were loaded, with the occurrences that were over by then. There may be thousands of
 * those: their times are found when somebody asks for sums, their records when somebody wants to see them.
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
    this.knownRecords ??= this.times.map((time) => (time.index > 0 ? time.record.getOccurrence(time) : time.record));
    return this.knownRecords;
  }

  /** When a booking is over, or one of a series begins: from then on another load would give other bookings or sums. */
  get nextChange(): number {
    this.knownChange ??= this.findNextChange();
    return this.knownChange;
  }

  private findNextChange(): number {
    let next = Number.POSITIVE_INFINITY;
    for (const record of this.listed) {
      const { fromDate, toDate } = record.data;
      for (const time of record.isInterval() ? [Number(fromDate), Number(toDate)] : [Number(toDate)]) {
        if (time > this.loadTime && time < next) next = time;
      }
    }
    return next;
  }

  private findTimes(): ListedTime[] {
    const past = this.listed.flatMap((record) => (record.data.isGhost ? [] : getPastTimes(record, this.loadTime)));
    const times = this.listed.map((record) => {
      const { fromDate, toDate } = record.data;
      return { record, index: 0, from: Number(fromDate), to: Number(toDate) };
    });
    if (past.length === 0) return times;
    return [...times, ...past].sort(
      (first, second) => first.to - second.to || second.record.data.bookingType - first.record.data.bookingType,
    );
  }
}

function hasBegun(record: ModelShares, time: number): boolean {
  return record.isInterval() && Number(record.data.fromDate) <= time;
}

/** The times of a series' later occurrences that were over at a time. */
function getPastTimes(record: ModelShares, time: number): ListedTime[] {
  const past: ListedTime[] = [];
  if (!hasBegun(record, time)) return past;
  for (const { index, from, to } of RepeatRule.of(record.data).since(Number.NEGATIVE_INFINITY)) {
    if (to >= time) break;
    if (index > 0) past.push({ record, index, from, to });
  }
  return past;
}
