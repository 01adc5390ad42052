import { BOOKED, type ModelShares } from './booking.ts';
import type { Span } from './repeat-rule.ts';

/** A booking and its place in the store. */
export interface Placed {
  record: ModelShares;
  place: number;
}

export interface Single extends Placed, Span {
  /** The latest end among this booking and those that start before it. */
  latestEnd: number;
}

/**
 * A look at a store's bookings by their times, so that a question about a few days doesn't go through all years.
 * Occurrences that the store holds are left out where their series answers for them.
 */
export class BookingTimeline {
  /** Bookings that don't repeat, in the order of their starts. */
  readonly singles: readonly Single[];
  readonly series: readonly Placed[];
  /** Ordinary bookings, in store order, whose use nobody has ended. */
  readonly unclosed: readonly ModelShares[];

  constructor(readonly records: readonly ModelShares[]) {
    const singles: Single[] = [];
    const series: Placed[] = [];
    records.forEach((record, place) => {
      const { fromDate, toDate, isGhost } = record.data;
      if (isGhost) return;
      if (record.isInterval()) series.push({ record, place });
      else singles.push({ record, place, from: Number(fromDate), to: Number(toDate), latestEnd: 0 });
    });
    this.series = series;
    this.singles = inOrderOfStart(singles);
    this.unclosed = records.filter((record) => isOrdinary(record) && !record.isClosed());
  }

  /** The place of the first record, in store order, that ends at a time or later. */
  firstNotOver(time: number): number {
    return firstPlace(this.records, ({ data }) => Number(data.toDate) >= time);
  }

  /** Bookings that start at a time or later, the first one first. */
  *startingFrom(time: number): Generator<Single> {
    for (let place = firstPlace(this.singles, ({ from }) => from >= time); place < this.singles.length; place++) {
      yield this.singles[place] as Single;
    }
  }

  /** Bookings that start before the end of a span and end at its start or later. */
  *around({ from, to }: Span): Generator<Single> {
    for (let place = firstPlace(this.singles, (single) => single.from >= to) - 1; place >= 0; place--) {
      const single = this.singles[place] as Single;
      if (single.latestEnd < from) return;
      if (single.to >= from) yield single;
    }
  }
}

/** An ordinary booking that doesn't repeat. */
export function isOrdinary(record: ModelShares): boolean {
  return record.data.bookingType === BOOKED && !record.isInterval();
}

function inOrderOfStart(singles: Single[]): Single[] {
  singles.sort((first, second) => first.from - second.from || first.place - second.place);
  let latestEnd = Number.NEGATIVE_INFINITY;
  for (const single of singles) {
    latestEnd = Math.max(latestEnd, single.to);
    single.latestEnd = latestEnd;
  }
  return singles;
}

/** The place of the first entry that passes, in a list in which all entries behind a passing one pass, too. */
function firstPlace<T>(list: readonly T[], passes: (entry: T) => boolean): number {
  let first = 0;
  let end = list.length;
  while (first < end) {
    const middle = (first + end) >> 1;
    if (passes(list[middle] as T)) end = middle;
    else first = middle + 1;
  }
  return first;
}
