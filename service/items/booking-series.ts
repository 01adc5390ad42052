import { isRepeated, type Occurrence, RepeatRule } from '../../src/model/repeat-rule.ts';
import type { Database } from '../database.ts';
import { startOfLocalDay } from '../local-times.ts';
import type { BookingRow } from './lists.ts';

/** One time of a repeating booking; times in seconds. */
export interface OccurrenceTime {
  /** 0: the booking itself. */
  index: number;
  fromDate: number;
  toDate: number;
}

const WEEK = 7 * 24 * 60 * 60;

type Series = Pick<BookingRow, 'fromDate' | 'toDate' | 'interval' | 'interval_end' | 'timezone'>;

function ruleOf({ fromDate, toDate, interval, interval_end, timezone }: Series): RepeatRule {
  return RepeatRule.of({
    fromDate: new Date(fromDate * 1000),
    toDate: new Date(toDate * 1000),
    interval,
    interval_end: interval_end === null ? undefined : new Date(interval_end * 1000),
    timezone,
  });
}

/** The time of a booking that starts then; none when it's gone. */
export function findOccurrence(booking: BookingRow, fromDate: number): OccurrenceTime | undefined {
  const time = findNearestOccurrence(booking, fromDate);
  return time.fromDate === fromDate ? time : undefined;
}

/**
 * The series that a time belongs to. It may have been cut since a form was opened, as when somebody leaves who shared it:
 * then it goes on as a later booking.
 */
export function findSeries(db: Database, named: BookingRow, fromDate: number | undefined): BookingRow {
  if (fromDate === undefined || !isRepeated(named.interval) || findOccurrence(named, fromDate)) return named;
  const sql = `SELECT * FROM bookings WHERE itemCode = ? AND userCode = ? AND bookingType = ? AND interval = ?
    AND shareCode > ?`;
  const { itemCode, userCode, bookingType, interval, shareCode } = named;
  const later = db.all<BookingRow>(sql, itemCode, userCode, bookingType, interval, shareCode);
  return later.find((series) => findOccurrence(series, fromDate)) ?? named;
}

/** The time of a booking that starts nearest to a given one: what older clients change no longer says when it was. */
export function findNearestOccurrence(booking: BookingRow, fromDate: number): OccurrenceTime {
  let nearest: OccurrenceTime = { index: 0, fromDate: booking.fromDate, toDate: booking.toDate };
  if (!isRepeated(booking.interval)) return nearest;
  for (const occurrence of ruleOf(booking).since((fromDate - WEEK) * 1000)) {
    const time = toTime(occurrence);
    if (Math.abs(time.fromDate - fromDate) < Math.abs(nearest.fromDate - fromDate)) nearest = time;
    if (time.fromDate > fromDate) break;
  }
  return nearest;
}

/** The time of a booking that has started last; none when it hasn't started. */
export function startedOccurrence(booking: BookingRow, now: number): OccurrenceTime | undefined {
  if (booking.fromDate > now) return undefined;
  let last: OccurrenceTime = { index: 0, fromDate: booking.fromDate, toDate: booking.toDate };
  if (!isRepeated(booking.interval)) return last;
  for (const occurrence of ruleOf(booking).since((now - 2 * WEEK) * 1000)) {
    if (occurrence.from > now * 1000) break;
    last = toTime(occurrence);
  }
  return last;
}

/** All times of a booking that have started by now. */
export function begunOccurrences(booking: BookingRow, now: number): OccurrenceTime[] {
  const { fromDate, toDate, interval } = booking;
  if (fromDate > now) return [];
  if (!isRepeated(interval)) return [{ index: 0, fromDate, toDate }];
  return ruleOf(booking)
    .during({ from: fromDate * 1000, to: (now + 1) * 1000 })
    .map(toTime);
}

/** The first time that starts later than a given one; none when the series is over. */
export function nextOccurrence(booking: BookingRow, after: number): OccurrenceTime | undefined {
  if (!isRepeated(booking.interval)) return undefined;
  for (const occurrence of ruleOf(booking).since(after * 1000)) {
    if (occurrence.from > after * 1000) return toTime(occurrence);
  }
  return undefined;
}

/** Leaves the times before this one: nothing when it's the first. */
export function endSeriesBefore(db: Database, { shareCode, timezone }: BookingRow, time: OccurrenceTime): void {
  if (time.index === 0) {
    db.run('DELETE FROM bookings WHERE shareCode = ?', shareCode);
    return;
  }
  const end = startOfLocalDay(time.fromDate, timezone);
  db.run('UPDATE bookings SET interval_end = ? WHERE shareCode = ?', end, shareCode);
}

/** Takes one time out of a series: what comes after it goes on as a booking of its own. */
export function cutFromSeries(db: Database, booking: BookingRow, time: OccurrenceTime): void {
  const next = nextOccurrence(booking, time.fromDate);
  endSeriesBefore(db, booking, time);
  if (next) addRest(db, booking, next);
}

/** From one time on, a series goes on as a booking of its own: as the one that is handed over. */
export function continueSeries(db: Database, booking: BookingRow, next: OccurrenceTime): void {
  endSeriesBefore(db, booking, next);
  addRest(db, booking, next);
}

function addRest(db: Database, booking: BookingRow, { fromDate, toDate }: OccurrenceTime): void {
  const { shareCode: _, ...rest } = booking;
  const closesAt = booking.closesAt === null && booking.closeTime === null ? null : toDate;
  db.insert('bookings', { ...rest, fromDate, toDate, closeTime: null, closesAt });
}

function toTime({ index, from, to }: Occurrence): OccurrenceTime {
  return { index, fromDate: from / 1000, toDate: to / 1000 };
}
