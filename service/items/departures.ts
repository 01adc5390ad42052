import { BOOKED } from '../../src/model/booking.ts';
import { DELETED } from '../chat/cards.ts';
import type { Database } from '../database.ts';
import { endSeriesBefore, nextOccurrence } from './booking-series.ts';
import { endBooking, reportBooking, thisMinute } from './bookings.ts';
import { getMember, isFull, type MemberRow, type Membership, memberItem, noteChange } from './item.ts';
import type { BookingRow } from './lists.ts';
import { getTrip, keepTrip } from './trips.ts';

/**
 * A member is about to leave: what he is using ends now, as if he had said so himself, and what he has booked for later
 * is free again. Whoever was only invited has nothing to end.
 */
export function endUses(db: Database, itemCode: number, userCode: number): void {
  const member = getMember(db, itemCode, userCode);
  if (!member || !isFull(member)) return;
  const trip = getTrip(db, itemCode);
  if (trip?.userCode === userCode) keepTrip(db, trip);
  const open = listOpen(db, member);
  if (open.length === 0) return;
  const membership = memberItem(db, itemCode, member);
  db.change((rev) => {
    const now = thisMinute();
    for (const { fromDate, shareCode } of open) if (fromDate <= now) endBooking(db, membership, shareCode);
    // What follows a time that has ended is a booking of its own now.
    for (const booking of listOpen(db, member)) freeLaterTimes(db, membership, booking, now);
    noteChange(db, itemCode, rev, 'shares');
  });
}

/** A series is closed once and goes on. */
function listOpen(db: Database, { itemCode, userCode }: MemberRow): BookingRow[] {
  const sql = `SELECT * FROM bookings WHERE itemCode = ? AND userCode = ? AND bookingType = ?
    AND (closeTime IS NULL OR interval <> 0)`;
  return db.all<BookingRow>(sql, itemCode, userCode, BOOKED);
}

/** Those who would have come along read that it's off. */
function freeLaterTimes(db: Database, membership: Membership, booking: BookingRow, now: number): void {
  const next = booking.fromDate > now ? { ...booking, index: 0 } : nextOccurrence(booking, now);
  if (!next) return;
  const free = (): BookingRow => {
    endSeriesBefore(db, booking, next);
    return { ...booking, fromDate: next.fromDate, toDate: next.toDate };
  };
  const isShared = (JSON.parse(booking.split) as number[]).some((code) => code !== booking.userCode);
  if (isShared) reportBooking(db, membership, DELETED, undefined, free);
  else free();
}
