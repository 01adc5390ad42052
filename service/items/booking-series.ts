import { isRepeated, type Occurrence, RepeatRule } from '../../src/model/repeat-rule.ts';
import { DAY, type Database, seconds } from '../database.ts';
import { startOfLocalDay } from '../local-times.ts';
import { isChanged } from './input.ts';
import type { BookingRow } from './lists.ts';

/** One time of a repeating booking; times in seconds. */
export interface OccurrenceTime {
  /** 0: the booking itself. */
  index: number;
  fromDate: number;
  toDate: number;
}

const WEEK = 7 * DAY;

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

/**
 * Takes one time out of a series: what comes after it goes on as a booking of its own. Without its first time it's the
 * same booking: other devices know it by its code.
 */
export function cutFromSeries(db: Database, booking: BookingRow, time: OccurrenceTime): void {
  const next = nextOccurrence(booking, time.fromDate);
  if (!next) {
    endSeriesBefore(db, booking, time);
    return;
  }
  const rest = startingAt(booking, next);
  if (time.index > 0) {
    keepHours(db, booking, { ...rest, shareCode: continueSeries(db, rest, time) });
    return;
  }
  const { fromDate, toDate, closeTime, closesAt, shareCode } = rest;
  const sql = 'UPDATE bookings SET fromDate = ?, toDate = ?, closeTime = ?, closesAt = ? WHERE shareCode = ?';
  db.run(sql, fromDate, toDate, closeTime, closesAt, shareCode);
  keepHours(db, booking, rest);
}

/** From one time on, a series goes on as a booking of its own, `part`. Answers its code. */
export function continueSeries(db: Database, part: BookingRow, time: OccurrenceTime): number {
  endSeriesBefore(db, part, time);
  return insertPart(db, part);
}

function insertPart(db: Database, { shareCode: _, ...part }: BookingRow): number {
  return db.insert('bookings', part);
}

/** A part that begins in an hour that its clock skips that day ends with it. What follows keeps to the series' hours. */
function keepHours(db: Database, series: BookingRow, part: BookingRow): void {
  const due = nextOccurrence(series, part.fromDate);
  const own = nextOccurrence(part, part.fromDate);
  if (!due || (own?.fromDate === due.fromDate && own.toDate === due.toDate)) return;
  continueSeries(db, startingAt(part, due), due);
}

/**
 * A series from one of its times on. Where it closes by itself, a time that is over has closed at its own end, or when it
 * was entered after that.
 */
export function startingAt(booking: BookingRow, { fromDate, toDate }: OccurrenceTime): BookingRow {
  const closes = booking.closesAt !== null || booking.closeTime !== null;
  const isOver = toDate <= seconds();
  const closeTime = closes && isOver ? Math.max(toDate, booking.createTime) : null;
  const seriesCode = booking.seriesCode ?? booking.shareCode;
  return { ...booking, seriesCode, fromDate, toDate, closeTime, closesAt: closes && !isOver ? toDate : null };
}

/**
 * What has begun stays as it was. What is still to begin becomes what `change` makes of it: of a series that has begun, a
 * booking of its own.
 */
export function changeLaterTimes(db: Database, booking: BookingRow, change: (later: BookingRow) => BookingRow): void {
  const now = seconds();
  const next = booking.fromDate > now ? { ...booking, index: 0 } : nextOccurrence(booking, now);
  if (!next) return;
  const later = next.index > 0 ? startingAt(booking, next) : booking;
  const changed = change(later);
  if (!isChanged(later, changed)) return;
  if (next.index > 0) {
    keepHours(db, booking, { ...changed, shareCode: continueSeries(db, changed, next) });
    return;
  }
  const { shareCode, ...row } = changed;
  db.update('bookings', { shareCode }, row);
}

function toTime({ index, from, to }: Occurrence): OccurrenceTime {
  return { index, fromDate: from / 1000, toDate: to / 1000 };
}
