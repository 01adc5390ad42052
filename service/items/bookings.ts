import { AND_LATER, ONLY_THIS } from '../../src/core/protocol.ts';
import { BLOCKED, BOOKED } from '../../src/model/booking.ts';
import { Refused } from '../calls.ts';
import { ADDED, bookingCard, type CardStatus, CHANGED, DELETED, FINISHED } from '../chat/cards.ts';
import { postEvent } from '../chat/post.ts';
import { type Database, seconds } from '../database.ts';
import { noteAdded } from '../events.ts';
import { type LocalClock, readLocalTime, startOfLocalDay } from '../local-times.ts';
import { findConflict, isInUse } from './availability.ts';
import { leaveLaterTimes, withPresentPeople } from './booking-people.ts';
import { type BookingForm, clockFor, readPeriod } from './booking-period.ts';
import {
  cutFromSeries,
  endSeriesBefore,
  findNearestOccurrence,
  findOccurrence,
  findSeries,
  type OccurrenceTime,
  startedOccurrence,
} from './booking-series.ts';
import { isChanged, readChangedFields, readChoice, readSharers, readText, withStored } from './input.ts';
import { type Membership, noteChange, receiversOf, refuseLocked } from './item.ts';
import type { BookingRow } from './lists.ts';
import { type ItemSettings, priceOf } from './settings.ts';
import { watchSums } from './settlement.ts';

/** Books the item, and answers the booking's code. */
export function addBooking(db: Database, membership: Membership, form: BookingForm, clock: LocalClock): number {
  const { item, settings, member } = membership;
  if (!settings.hasBookings) throw new Refused();
  const time = seconds();
  const booking = {
    itemCode: item.itemCode,
    userCode: member.userCode,
    bookingType: readChoice(form.bookingType ?? BOOKED, [BOOKED, BLOCKED]),
    ...readPeriod(membership, form, clockFor(membership, clock)),
    ...readSharing(db, membership, form),
    closeTime: null,
    createTime: time,
  };
  if (booking.bookingType === BLOCKED && !membership.isAdmin) throw new Refused();
  if (booking.bookingType === BOOKED && !settings.isBookOnBookingNotClosedAllowed && isInUse(db, item.itemCode)) {
    throw new Refused();
  }
  return reportBooking(db, membership, ADDED, undefined, () => {
    if (booking.bookingType === BOOKED) noteAdded(db, 'bookings', booking.userCode);
    return insertBooking(db, settings, booking);
  });
}

type NewBooking = Omit<BookingRow, 'shareCode' | 'closesAt' | 'modifyTime'>;

function insertBooking(db: Database, settings: ItemSettings, booking: NewBooking): number {
  refuseConflict(db, settings, booking);
  const row = { ...booking, closesAt: closingTime(settings, booking), modifyTime: seconds() };
  const shareCode = db.insert('bookings', row);
  leaveLaterTimes(db, { ...row, shareCode });
  return shareCode;
}

/** Changes a booking; of a series one time and all that follow, when the form shows one of them. */
export function changeBooking(
  db: Database,
  membership: Membership,
  code: number,
  form: BookingForm,
  clock: LocalClock,
): number {
  const named = getBooking(db, membership, code);
  if (named.userCode !== membership.member.userCode) throw new Refused();
  const ownClock = clockFor(membership, clock, named.timezone);
  const booking = form.changeMode ? findSeries(db, named, readLocalTime(form.formerDate, ownClock)) : named;
  const { shareCode } = booking;
  const time = findChangedTime(booking, form, ownClock);
  const former = { ...booking, ...ownTimes(booking, time) };
  const hasOwnTimes = readChangedFields(form)?.every((name) => !TIMES.includes(String(name))) ?? false;
  const period = hasOwnTimes ? ownPeriod(former) : readPeriod(membership, form, ownClock, former);
  const stored = { info: booking.info, split: JSON.parse(booking.split) };
  const sharing = readSharing(db, membership, withStored(form, stored), booking);
  // A booking that is moved ahead again is open again.
  const closeTime = period.toDate > seconds() && !hasOwnTimes ? null : former.closeTime;
  const changed = withPresentPeople(db, { ...booking, ...period, ...sharing, closeTime });
  if (!isChanged(former, changed)) return shareCode;
  refuseLocked(membership);
  refuseBegun(time, membership);

  return reportBooking(db, membership, CHANGED, former, () => {
    if (time.index > 0) {
      endSeriesBefore(db, booking, time);
      const { shareCode: _, closesAt: __, modifyTime: ___, ...rest } = changed;
      return insertBooking(db, membership.settings, { ...rest, createTime: seconds() });
    }
    if (!hasOwnTimes) refuseConflict(db, membership.settings, changed, shareCode);
    updateBooking(db, membership.settings, changed);
    return shareCode;
  });
}

function updateBooking(db: Database, settings: ItemSettings, booking: BookingRow): void {
  const { shareCode, fromDate, toDate, interval, interval_end, timezone, split, splitReceiver, info } = booking;
  const closesAt = closingTime(settings, booking);
  db.run(
    `UPDATE bookings SET fromDate = ?, toDate = ?, interval = ?, interval_end = ?, timezone = ?, split = ?,
      splitReceiver = ?, info = ?, closeTime = ?, closesAt = ?, modifyTime = ? WHERE shareCode = ?`,
    ...[fromDate, toDate, interval, interval_end, timezone, split, splitReceiver, info],
    ...[booking.closeTime, closesAt, seconds(), shareCode],
  );
  leaveLaterTimes(db, { ...booking, closesAt });
}

/** When a booking is and how it repeats is changed as a whole. */
const TIMES = ['fromDate', 'toDate', 'interval', 'interval_end'];

const ownPeriod = ({ fromDate, toDate, interval, interval_end, timezone }: BookingRow) => {
  return { fromDate, toDate, interval, interval_end, timezone };
};

/** The time that the form was opened for: the booking itself or, of a series, also a later one. */
function findChangedTime(booking: BookingRow, form: BookingForm, clock: LocalClock): OccurrenceTime {
  if (!form.changeMode) return { ...booking, index: 0 };
  const former = readLocalTime(form.formerDate, clock);
  const wanted = readLocalTime(form.fromDate, clock) ?? booking.fromDate;
  const time = former === undefined ? findNearestOccurrence(booking, wanted) : findOccurrence(booking, former);
  if (!time) throw new Refused();
  return time;
}

/** A series is closed once. Each later time has counted since its own end. */
function ownTimes({ closeTime }: BookingRow, { index, fromDate, toDate }: OccurrenceTime) {
  const isOver = closeTime !== null && toDate <= seconds();
  return { fromDate, toDate, closeTime: index === 0 ? closeTime : isOver ? toDate : null };
}

/** Deletes a booking. One that is gone already stays as it is, and so does a series without the time that is meant. */
export function removeBooking(
  db: Database,
  membership: Membership,
  shareCode: number,
  form: BookingForm,
  clock: LocalClock,
): void {
  if (!hasBooking(db, membership.item.itemCode, shareCode)) return;
  const named = getBooking(db, membership, shareCode);
  if (named.userCode !== membership.member.userCode && !membership.isAdmin) throw new Refused();
  const mode = Number(form.deleteMode ?? 0);
  const fromDate = readLocalTime(form.fromDate, clockFor(membership, clock, named.timezone));
  const isOne = (mode === AND_LATER || mode === ONLY_THIS) && fromDate !== undefined;
  const booking = isOne ? findSeries(db, named, fromDate) : named;
  const time = isOne ? findOccurrence(booking, fromDate) : { ...booking, index: 0 };
  if (!time) return;
  refuseBegun(time, membership);
  const removed = { ...booking, fromDate: time.fromDate, toDate: time.toDate };
  reportBooking(db, membership, DELETED, undefined, () => {
    if (mode === ONLY_THIS) cutFromSeries(db, booking, time);
    else endSeriesBefore(db, booking, time);
    return removed;
  });
}

/** Ends the use of the item: now or, when it's over already, when it was. Of a series it's the time that is running. */
export function endBooking(db: Database, membership: Membership, shareCode: number): number {
  const booking = getBooking(db, membership, shareCode);
  const { member, isAdmin, settings } = membership;
  if (booking.bookingType !== BOOKED || (booking.userCode !== member.userCode && !isAdmin)) throw new Refused();
  const now = thisMinute();
  const time = startedOccurrence(booking, now);
  if (!time) throw new Refused();
  // Asked for a second time, since the first answer was lost.
  if (booking.interval ? time.toDate <= now : booking.closeTime !== null) return shareCode;

  // Whole days are used to their end.
  const end = settings.isBooking24h ? startOfLocalDay(now, booking.timezone, 1) : now;
  const used = { toDate: Math.min(time.toDate, end), closeTime: seconds(), closesAt: null, modifyTime: seconds() };
  return reportBooking(db, membership, FINISHED, undefined, () => {
    if (!booking.interval) {
      const sql = 'UPDATE bookings SET toDate = ?, closeTime = ?, closesAt = NULL, modifyTime = ? WHERE shareCode = ?';
      db.run(sql, used.toDate, used.closeTime, used.modifyTime, shareCode);
      return shareCode;
    }
    cutFromSeries(db, booking, time);
    const { shareCode: _, ...single } = { ...booking, ...used };
    return db.insert('bookings', { ...single, fromDate: time.fromDate, interval: 0, interval_end: null });
  });
}

/** Bookings begin and end with a minute. */
export function thisMinute(): number {
  return Math.floor(seconds() / 60) * 60;
}

/** Whether finished bookings close by themselves has changed. */
export function updateClosing(db: Database, itemCode: number, settings: ItemSettings): void {
  const sql = `UPDATE bookings SET closesAt = iif(?, max(toDate, ?), NULL)
    WHERE itemCode = ? AND bookingType = ? AND closeTime IS NULL`;
  db.run(sql, settings.isBookingAutoClose, seconds(), itemCode, BOOKED);
}

/** Closes what is over, in items where that happens by itself. */
export function closeFinishedBookings(db: Database): void {
  const over = db.all<BookingRow>('SELECT * FROM bookings WHERE closesAt <= ? ORDER BY closesAt', seconds());
  for (const { shareCode, itemCode, userCode, closesAt, costsPer } of over) {
    db.change((rev) => {
      // Only what costs something is worth a message.
      const changes = costsPer > 0 ? watchSums(db, itemCode) : undefined;
      db.run('UPDATE bookings SET closeTime = closesAt, closesAt = NULL WHERE shareCode = ?', shareCode);
      noteChange(db, itemCode, rev, 'shares');
      const booking = db.get<BookingRow>('SELECT * FROM bookings WHERE shareCode = ?', shareCode)!;
      if (!changes) return;
      const { balance, hours } = changes();
      postEvent(db, itemCode, userCode, bookingCard({ status: FINISHED, balance }, hours, booking), closesAt!);
    });
  }
}

export function hasBooking(db: Database, itemCode: number, shareCode: number): boolean {
  return db.get('SELECT 1 FROM bookings WHERE shareCode = ? AND itemCode = ?', shareCode, itemCode) !== undefined;
}

function getBooking(db: Database, { item }: Membership, shareCode: number): BookingRow {
  const sql = 'SELECT * FROM bookings WHERE shareCode = ? AND itemCode = ? AND bookingType < 99';
  const booking = db.get<BookingRow>(sql, shareCode, item.itemCode);
  if (!booking) throw new Refused();
  return booking;
}

/** Where members are hidden from each other, nobody can change what he has used already. */
function refuseBegun({ fromDate }: OccurrenceTime, { isAnonymized }: Membership): void {
  if (isAnonymized && fromDate < seconds()) throw new Refused();
}

function refuseConflict(
  db: Database,
  settings: ItemSettings,
  booking: Parameters<typeof findConflict>[1],
  ownCode?: number,
): void {
  const shareCode = findConflict(db, booking, settings.isBooking24h === 1, ownCode);
  if (shareCode !== undefined) throw new Refused({ conflicts: { shareCode } });
}

/** Who shares the booking, and what it costs them: the price is that of the day on which it was made. */
function readSharing(db: Database, { item, settings, member }: Membership, form: BookingForm, before?: BookingRow) {
  const stored = before ? JSON.parse(before.split) : [];
  const own = (): number[] => (stored.length > 0 ? stored : [member.userCode]);
  const isBlocked = (before?.bookingType ?? Number(form.bookingType)) === BLOCKED;
  return {
    info: readText(form.info, 256),
    split: JSON.stringify(isBlocked ? [] : readSharers(db, item.itemCode, form.split, stored, own)),
    splitReceiver: before?.splitReceiver ?? JSON.stringify(isBlocked ? [] : receiversOf(item, settings)),
    costsPer: before?.costsPer ?? (isBlocked ? 0 : priceOf(settings, 'valuePricePerHour')),
  };
}

/**
 * When a booking closes by itself. It counts from then on, so that isn't before now: what everybody was quits of already
 * would never be paid.
 */
function closingTime(settings: ItemSettings, booking: Pick<BookingRow, 'bookingType' | 'toDate' | 'closeTime'>) {
  const closes = settings.isBookingAutoClose && booking.bookingType === BOOKED && booking.closeTime === null;
  return closes ? Math.max(booking.toDate, seconds()) : null;
}

/** Makes a change and lets the members hear of it. `write` answers the booking's code, or the booking when it's gone. */
export function reportBooking(
  db: Database,
  { item: { itemCode }, member }: Membership,
  status: CardStatus,
  former: BookingRow | undefined,
  write: () => number | BookingRow,
): number {
  return db.change((rev) => {
    const changes = watchSums(db, itemCode);
    const written = write();
    noteChange(db, itemCode, rev, 'shares');
    const sql = 'SELECT * FROM bookings WHERE shareCode = ?';
    const booking = typeof written === 'number' ? db.get<BookingRow>(sql, written)! : written;
    const forUser = booking.userCode === member.userCode ? undefined : booking.userCode;
    const { balance, hours } = changes();
    postEvent(db, itemCode, member.userCode, bookingCard({ status, balance, forUser }, hours, booking, former));
    return booking.shareCode;
  });
}
