import { USE_FIELDS } from '../../src/model/booking.ts';
import { isRepeated } from '../../src/model/repeat-rule.ts';
import { clockOf } from '../../src/model/wall-clock.ts';
import { DAY, type Database } from '../database.ts';
import { startOfLocalDay } from '../local-times.ts';
import { findOccurrence, type OccurrenceTime } from './booking-series.ts';
import type { BookingRow } from './lists.ts';

/**
 * A series that was cut, because a time was deleted or later ones have changed, stands as several bookings. Who changes or
 * deletes "all later" means all of them.
 */

/** All bookings as which a series stands, in their order. Those that repeat in another way by now are among them. */
export function listSeries(
  db: Database,
  { itemCode, shareCode, seriesCode }: Pick<BookingRow, 'itemCode' | 'shareCode' | 'seriesCode'>,
): BookingRow[] {
  const sql = `SELECT * FROM bookings WHERE itemCode = ? AND coalesce(seriesCode, shareCode) = ? AND bookingType < 99
    ORDER BY fromDate`;
  return db.all<BookingRow>(sql, itemCode, seriesCode ?? shareCode);
}

/** One time of a series, and the part that has it. */
export interface SeriesTime {
  booking: BookingRow;
  time: OccurrenceTime;
}

export function fromStart(booking: BookingRow): SeriesTime {
  return { booking, time: { ...booking, index: 0 } };
}

/** A series may have been cut since a form was opened, as when somebody leaves who shared it. */
export function findTime(parts: readonly BookingRow[], fromDate: number): SeriesTime | undefined {
  for (const booking of parts) {
    const time = findOccurrence(booking, fromDate);
    if (time) return { booking, time };
  }
  return undefined;
}

/** Whether a part repeats as its series did at a time: where the later one of them begins, the other would come, too. */
export function isInStep(part: BookingRow, interval: number, fromDate: number): boolean {
  if (part.interval !== interval) return false;
  const first = Math.min(part.fromDate, fromDate);
  const endless = { ...part, fromDate: first, toDate: first, interval_end: null };
  return findOccurrence(endless, Math.max(part.fromDate, fromDate)) !== undefined;
}

/**
 * The bookings as which a series goes on after a time, in their order: it was cut where a time was deleted or something
 * has changed. What has other hours by now isn't among them.
 */
export function findLaterParts(db: Database, series: BookingRow, after: number): BookingRow[] {
  return listSeries(db, series).filter((part) => {
    return part.fromDate > after && isInStep(part, series.interval, series.fromDate);
  });
}

/** Not by the end of a part: the series may go on after a gap, or at another time of the day. */
export function isEndless(db: Database, { interval, fromDate, ...series }: BookingRow): boolean {
  if (!isRepeated(interval)) return false;
  const parts = listSeries(db, series).filter((part) => part.interval === interval && part.fromDate >= fromDate);
  return parts.some((part) => part.interval_end === null);
}

/** The part that has begun last: whoever ends it may still know the series by its former code. */
export function findBegunPart(db: Database, series: BookingRow, now: number): BookingRow {
  return findLaterParts(db, series, series.fromDate).findLast(({ fromDate }) => fromDate <= now) ?? series;
}

/** What the members read of several parts: the first one, as if it went on until all have ended. */
export function asOne(parts: readonly BookingRow[]): BookingRow {
  const ends = parts.map(({ interval_end }) => interval_end ?? Number.POSITIVE_INFINITY);
  const end = Math.max(...ends);
  return { ...parts[0]!, interval_end: Number.isFinite(end) ? end : null };
}

/**
 * What a change of one time means for the parts in which its series goes on: they move by as much on the clock, with the
 * gaps between them, and take over what else was changed. Answers all of them, the changed one first.
 */
export function changeParts(former: BookingRow, changed: BookingRow, later: readonly BookingRow[]): BookingRow[] {
  const clock = clockOf(changed.timezone);
  const read = ({ fromDate, toDate }: BookingRow) => {
    const { from, to } = clock.readSpan(fromDate * 1000, toDate * 1000);
    return { from, length: to - from, day: Math.floor(from / 1000 / DAY) };
  };
  const was = read(former);
  const is = read(changed);
  const news = USE_FIELDS.filter((name) => changed[name] !== former[name]);
  const changeAlike = (part: BookingRow): BookingRow => {
    const own = read(part);
    const from = own.from + is.from - was.from;
    const length = own.length === was.length ? is.length : own.length;
    return {
      ...part,
      fromDate: clock.instantOf(from) / 1000,
      toDate: clock.instantOf(from + length) / 1000,
      ...Object.fromEntries(news.map((name) => [name, changed[name]])),
    };
  };
  const parts = [changed, ...later.map(changeAlike)];
  return parts.map((part, place) => {
    // Where a part ends there is a gap; the last one ends where its user has said.
    if (place === later.length || part.interval_end === null) return part;
    return { ...part, interval_end: startOfLocalDay(part.interval_end, part.timezone, is.day - was.day) };
  });
}
