import { USE_FIELDS } from '../../src/model/booking.ts';
import { isRepeated } from '../../src/model/repeat-rule.ts';
import { clockOf } from '../../src/model/wall-clock.ts';
import { DAY, type Database } from '../database.ts';
import { startOfLocalDay } from '../local-times.ts';
import { findOccurrence } from './booking-series.ts';
import type { BookingRow } from './lists.ts';

/**
 * A series that was cut, because a time was deleted or later ones have changed, stands as several bookings. Who changes or
 * deletes "all later" means all of them.
 */

/**
 * The series that a time belongs to. It may have been cut since a form was opened, as when somebody leaves who shared it:
 * then it goes on as a later booking.
 */
export function findSeries(db: Database, named: BookingRow, fromDate: number | undefined): BookingRow {
  if (fromDate === undefined || findOccurrence(named, fromDate)) return named;
  return listParts(db, named, named.fromDate).find((series) => findOccurrence(series, fromDate)) ?? named;
}

/**
 * The bookings as which a series goes on after a time, in their order: it was cut where a time was deleted or something
 * has changed. They begin when it would come, too, had it no end.
 */
export function findLaterParts(db: Database, series: BookingRow, after: number): BookingRow[] {
  const endless = { ...series, interval_end: null };
  return listParts(db, series, after).filter(({ fromDate }) => findOccurrence(endless, fromDate));
}

/** What is left of a series whose booking is gone. */
export function findFirstPart(db: Database, itemCode: number, seriesCode: number): BookingRow | undefined {
  const sql = 'SELECT * FROM bookings WHERE itemCode = ? AND seriesCode = ? ORDER BY fromDate LIMIT 1';
  return db.get<BookingRow>(sql, itemCode, seriesCode);
}

/** Where a series goes on after a time that is gone. Without its first time it's the same booking. */
export function findNextPart(db: Database, named: BookingRow, after: number): BookingRow | undefined {
  return named.fromDate > after ? named : findLaterParts(db, named, after)[0];
}

/** Not by the end of a part: the series may go on after a gap, or at another time of the day. */
export function isEndless(db: Database, series: BookingRow): boolean {
  if (!isRepeated(series.interval)) return false;
  return [series, ...listParts(db, series, series.fromDate)].some((part) => part.interval_end === null);
}

/** What has come of the same series later on. */
function listParts(db: Database, { shareCode, seriesCode, interval }: BookingRow, after: number): BookingRow[] {
  if (!isRepeated(interval)) return [];
  const sql = `SELECT * FROM bookings WHERE coalesce(seriesCode, shareCode) = ? AND shareCode <> ? AND interval = ?
    AND fromDate > ? ORDER BY fromDate`;
  return db.all<BookingRow>(sql, seriesCode ?? shareCode, shareCode, interval, after);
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
