import { BOOKED } from '../../src/model/booking.ts';
import { type Database, seconds } from '../database.ts';
import { changeLaterTimes } from './booking-series.ts';
import { getItem, noteChange, presentOf, receiversOf, settingsOf } from './item.ts';
import type { BookingRow } from './lists.ts';

type SharedTime = Pick<BookingRow, 'itemCode' | 'userCode' | 'fromDate' | 'split' | 'splitReceiver'>;

/** Somebody has left: he neither pays nor earns anything for what others have booked for later. */
export function leaveLaterBookings(db: Database, itemCode: number, userCode: number): void {
  const sql = `SELECT * FROM bookings WHERE itemCode = ? AND bookingType = ? AND (fromDate > ? OR interval <> 0)
    AND ? IN (SELECT value FROM json_each(split) UNION ALL SELECT value FROM json_each(splitReceiver))`;
  const bookings = db.all<BookingRow>(sql, itemCode, BOOKED, seconds(), userCode);
  if (bookings.length === 0) return;
  db.change((rev) => {
    for (const booking of bookings) changeLaterTimes(db, booking, (later) => withPresentPeople(db, later));
    noteChange(db, itemCode, rev, 'shares');
  });
}

/**
 * What is still to begin is shared without those who have left. Is nobody else there, whoever has booked bears it, and
 * the money is for who gets it today.
 */
export function withPresentPeople<Time extends SharedTime>(db: Database, time: Time): Time {
  if (time.fromDate <= seconds()) return time;
  const leaveOut = (list: string, others: () => number[]): string =>
    JSON.stringify(presentOf(db, time.itemCode, JSON.parse(list), others));
  const receivers = (): number[] => {
    const item = getItem(db, time.itemCode)!;
    return receiversOf(item, settingsOf(item));
  };
  return {
    ...time,
    split: leaveOut(time.split, () => [time.userCode]),
    splitReceiver: leaveOut(time.splitReceiver, receivers),
  };
}
