import { ModelShares } from '../../src/model/booking.ts';
import { findConflicts } from '../../src/model/booking-conflicts.ts';
import { ItemStoreBooking } from '../../src/model/booking-store.ts';
import { BookingTimeline } from '../../src/model/booking-timeline.ts';
import { isRepeated } from '../../src/model/repeat-rule.ts';
import { clockOf } from '../../src/model/wall-clock.ts';
import { DAY, type Database } from '../database.ts';
import type { BookingRow } from './lists.ts';

type WantedTime = Pick<BookingRow, 'itemCode' | 'fromDate' | 'toDate' | 'interval' | 'interval_end' | 'timezone'>;

/**
 * The first booking in the way of a wanted time, or of one of its repetitions. A whole day is the same day for
 * everybody, wherever it was booked.
 */
export function findConflict(db: Database, wanted: WantedTime, hasWholeDays: boolean, ownCode = 0): number | undefined {
  // Singles that are over, and for a single wish also those that come later, can't be in the way.
  const margin = hasWholeDays ? 2 * DAY : 0;
  const until = isRepeated(wanted.interval) ? Number.MAX_SAFE_INTEGER : wanted.toDate + margin;
  const sql = `SELECT * FROM bookings WHERE itemCode = ? AND shareCode <> ? AND bookingType < 99
    AND (interval <> 0 OR toDate > ? AND fromDate < ?)`;
  const rows = db.all<BookingRow>(sql, wanted.itemCode, ownCode, wanted.fromDate - margin, until);
  const toDays = <T extends WantedTime>(time: T): T => (hasWholeDays ? asShown(time) : time);
  const timeline = new BookingTimeline(rows.map((row) => toRecord(toDays(row))));
  const { blocked } = findConflicts(timeline, toTimes(toDays(wanted)));
  return blocked[0]?.data.shareCode;
}

/** As the clock showed it where it was booked, and as if all clocks showed the same. */
function asShown<T extends WantedTime>(time: T): T {
  const read = (date: number): number => clockOf(time.timezone).readDay(date * 1000) / 1000;
  const { fromDate, toDate, interval_end: end } = time;
  const shown = { fromDate: read(fromDate), toDate: read(toDate), interval_end: end === null ? null : read(end) };
  return { ...time, ...shown, timezone: 'UTC' };
}

/** Whether somebody has the item, or is going to, or hasn't said yet that he has finished. */
export function isInUse(db: Database, itemCode: number): boolean {
  const sql = 'SELECT * FROM bookings WHERE itemCode = ? AND bookingType = 0 AND (closeTime IS NULL OR interval <> 0)';
  const store = new ItemStoreBooking({ data: db.all<BookingRow>(sql, itemCode).map(toRecord) });
  return store.getFinishedBookings(true).length > 0 || store.getFirstBooking() !== undefined;
}

function toRecord(row: BookingRow): ModelShares {
  const { shareCode, userCode, bookingType, closeTime } = row;
  return new ModelShares({ shareCode, userCode, bookingType, closeTime: closeTime ?? undefined, ...toTimes(row) });
}

function toTimes({ fromDate, toDate, interval, interval_end, timezone }: WantedTime) {
  return {
    fromDate: new Date(fromDate * 1000),
    toDate: new Date(toDate * 1000),
    interval,
    interval_end: interval_end === null ? undefined : new Date(interval_end * 1000),
    timezone,
  };
}
