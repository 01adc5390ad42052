import { AND_LATER, ONLY_THIS } from '../../src/core/protocol.ts';
import { MOST_LETTERS } from '../../src/core/text-lengths.ts';
import { BLOCKED, BOOKED } from '../../src/model/booking.ts';
import { Refused } from '../calls.ts';
import { ADDED, bookingCard, type CardStatus, CHANGED, DELETED, FINISHED } from '../chat/cards.ts';
import { postEvent } from '../chat/post.ts';
import { type Database, seconds } from '../database.ts';
import { noteAdded } from '../events.ts';
import { type LocalClock, readLocalTime, startOfLocalDay } from '../local-times.ts';
import { findConflict, isInUse } from './availability.ts';
import { withPresentPeople } from './booking-people.ts';
import { type BookingForm, clockFor, readPeriod } from './booking-period.ts';
import {
  continueSeries,
  cutFromSeries,
  endSeriesBefore,
  findNearestOccurrence,
  type OccurrenceTime,
  startedOccurrence,
  startingAt,
} from './booking-series.ts';
import { closingOf, followSettings, priceAtEnd } from './booking-terms.ts';
import { isChanged, readChoice, readJson, readNumber, readSharers, readText, withStored } from './input.ts';
import { type Membership, noteChange, receiversOf, refuseLocked } from './item.ts';
import type { BookingRow } from './lists.ts';
import {
  asOne,
  changeParts,
  findBegunPart,
  findLaterParts,
  findTime,
  fromStart,
  isInStep,
  listSeries,
  type SeriesTime,
} from './series-parts.ts';
import { priceOf } from './settings.ts';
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
    seriesCode: null,
    createTime: time,
    modifyTime: time,
  };
  if (booking.bookingType === BLOCKED && !membership.isAdmin) throw new Refused();
  if (booking.bookingType === BOOKED && !settings.isBookOnBookingNotClosedAllowed && isInUse(db, item.itemCode)) {
    throw new Refused();
  }
  return reportBooking(db, membership, ADDED, undefined, () => {
    if (booking.bookingType === BOOKED) noteAdded(db, 'bookings', booking.userCode);
    refuseConflict(db, membership, booking);
    const row = { ...booking, ...closingOf(membership, booking) };
    const shareCode = db.insert('bookings', row);
    followSettings(db, membership, { ...row, shareCode });
    return shareCode;
  });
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
  const { booking, time } = findChanged(db, named, form, ownClock);
  const { shareCode } = booking;
  const former = time.index === 0 ? booking : startingAt(booking, time);
  const period = readPeriod(membership, form, ownClock, former);
  const parts = findLaterParts(db, booking, time.fromDate);
  const later = isRepeatedAlike(period, booking, parts) ? parts : [];
  if (later.length > 0) period.interval_end = booking.interval_end;
  const sharing = readSharing(db, membership, withStored(form, { ...booking }), booking);
  const changed = withPresentPeople(db, { ...former, ...period, ...sharing });
  if (!isChanged(former, changed)) return shareCode;
  refuseLocked(membership);
  refuseBegun(time, membership);

  return reportBooking(db, membership, CHANGED, asOne([former, ...later]), () => {
    const firstCode = time.index === 0 ? shareCode : continueSeries(db, changed, time);
    const written = changeParts(former, { ...changed, shareCode: firstCode }, later);
    writeParts(db, membership, [former, ...later], written);
    return asOne(written);
  });
}

/**
 * Who says anew how long a series repeats means only the part that his form shows. When the form was open before the
 * series was cut, it says when all of it ends.
 */
function isRepeatedAlike(
  { interval, interval_end }: Pick<BookingRow, 'interval' | 'interval_end'>,
  booking: BookingRow,
  later: readonly BookingRow[],
): boolean {
  return (
    interval === booking.interval && [booking, ...later.slice(-1)].some((part) => part.interval_end === interval_end)
  );
}

function writeParts(
  db: Database,
  membership: Membership,
  former: readonly BookingRow[],
  changed: readonly BookingRow[],
): void {
  const parts = changed.map((part, place) => ({ ...part, ...closingOf(membership, part, former[place]) }));
  for (const part of parts) writeBooking(db, part);
  // Not before all have moved: none is in another's way.
  const areMoved = isChanged(former[0]!, ownPeriod(parts[0]!));
  if (areMoved) for (const part of parts) refuseConflict(db, membership, part, part.shareCode);
  for (const part of parts) followSettings(db, membership, part);
}

function writeBooking(db: Database, { shareCode, ...booking }: BookingRow): void {
  db.update('bookings', { shareCode }, { ...booking, modifyTime: seconds() });
}

const ownPeriod = ({ fromDate, toDate, interval, interval_end, timezone }: BookingRow) => {
  return { fromDate, toDate, interval, interval_end, timezone };
};

/** The time that the form was opened for: the booking itself or, of a series, also a later one. */
function findChanged(db: Database, named: BookingRow, form: BookingForm, clock: LocalClock): SeriesTime {
  if (!form.changeMode) return fromStart(named);
  const former = readLocalTime(form.formerDate, clock);
  if (former === undefined) {
    const wanted = readLocalTime(form.fromDate, clock) ?? named.fromDate;
    return { booking: named, time: findNearestOccurrence(named, wanted) };
  }
  const found = findTime(listSeries(db, named), former);
  if (!found) throw new Refused();
  return found;
}

/** Deletes a booking, or times of a series. What is gone already stays as it is. */
export function removeBooking(
  db: Database,
  membership: Membership,
  shareCode: number,
  form: BookingForm,
  clock: LocalClock,
): void {
  const mode = Number(form.deleteMode ?? 0);
  const found = findRemoved(db, membership, shareCode, form, clock);
  if (!found) return;
  const { booking, time } = found;
  if (booking.userCode !== membership.member.userCode && !membership.isAdmin) throw new Refused();
  refuseBegun(time, membership);
  const later = mode === AND_LATER ? findLaterParts(db, booking, time.fromDate) : [];
  const removed = { ...booking, fromDate: time.fromDate, toDate: time.toDate };
  reportBooking(db, membership, DELETED, undefined, () => {
    if (mode === ONLY_THIS) {
      cutFromSeries(db, booking, time);
      return { ...removed, interval: 0, interval_end: null };
    }
    endSeriesBefore(db, booking, time);
    for (const part of later) endSeriesBefore(db, part, { ...part, index: 0 });
    return asOne([removed, ...later]);
  });
}

/** What a deletion begins with; nothing when that is gone. */
function findRemoved(
  db: Database,
  membership: Membership,
  shareCode: number,
  form: BookingForm,
  clock: LocalClock,
): SeriesTime | undefined {
  const { itemCode } = membership.item;
  const named = hasBooking(db, itemCode, shareCode) ? getBooking(db, membership, shareCode) : undefined;
  if (!form.deleteMode) return named && fromStart(named);
  const parts = listSeries(db, named ?? { itemCode, shareCode, seriesCode: readNumber(form.seriesCode ?? shareCode) });
  const fromDate = readLocalTime(form.fromDate, clockFor(membership, clock, parts[0]?.timezone));
  if (fromDate === undefined) throw new Refused();
  const found = findTime(parts, fromDate);
  if (found) return found;
  if (wasUsed(db, itemCode, fromDate)) throw new Refused();
  for (const part of parts) {
    if (part.interval_end !== null && part.interval_end <= fromDate) continue;
    // It was deleted, unless the series has other hours there by now: then it may have moved to them.
    if (!isInStep(part, Number(form.interval), fromDate)) throw new Refused();
    if (part.fromDate > fromDate) return Number(form.deleteMode) === AND_LATER ? fromStart(part) : undefined;
  }
  return undefined;
}

/** Whoever ends a time of a series makes it a booking of its own. */
function wasUsed(db: Database, itemCode: number, fromDate: number): boolean {
  const sql = `SELECT 1 FROM bookings
    WHERE itemCode = ? AND bookingType = ? AND fromDate = ? AND interval = 0 AND closeTime IS NOT NULL`;
  return db.get(sql, itemCode, BOOKED, fromDate) !== undefined;
}

/** Ends the use of the item: now or, when it's over already, when it was. Of a series it's the time that is running. */
export function endBooking(db: Database, membership: Membership, shareCode: number): number {
  const now = thisMinute();
  const booking = findBegunPart(db, getBooking(db, membership, shareCode), now);
  const { member, isAdmin, settings } = membership;
  if (booking.bookingType !== BOOKED || (booking.userCode !== member.userCode && !isAdmin)) throw new Refused();
  const time = startedOccurrence(booking, now);
  if (!time && !booking.interval) throw new Refused();
  // Asked for a second time, since the first answer was lost.
  if (!time || hasEnded(booking, time, now)) return shareCode;

  // Whole days are used to their end.
  const end = settings.isBooking24h ? startOfLocalDay(now, booking.timezone, 1) : now;
  const closing = { closeTime: seconds(), closesAt: null, modifyTime: seconds() };
  const used = { toDate: Math.min(time.toDate, end), costsPer: priceAtEnd(booking, settings), ...closing };
  const write = () => {
    if (!booking.interval) {
      writeBooking(db, { ...booking, ...used });
      return shareCode;
    }
    cutFromSeries(db, booking, time);
    const { shareCode: _, ...single } = { ...booking, ...used };
    const own = { fromDate: time.fromDate, interval: 0, interval_end: null, seriesCode: null, createTime: seconds() };
    return db.insert('bookings', { ...single, ...own });
  };
  return reportBooking(db, membership, FINISHED, undefined, write, time.toDate <= now ? booking : undefined);
}

/** Whether a member has begun what he has booked, and can still end it. */
export function isOwnUse(db: Database, membership: Membership, shareCode: number): boolean {
  const { item, member } = membership;
  if (!hasBooking(db, item.itemCode, shareCode)) return false;
  const now = thisMinute();
  const booking = findBegunPart(db, getBooking(db, membership, shareCode), now);
  const time = startedOccurrence(booking, now);
  return booking.userCode === member.userCode && time !== undefined && !hasEnded(booking, time, now);
}

/** Nobody can end the past times of a series. */
function hasEnded({ interval, closeTime }: BookingRow, { toDate }: OccurrenceTime, now: number): boolean {
  return interval ? toDate <= now : closeTime !== null;
}

/** Bookings begin and end with a minute. */
export function thisMinute(): number {
  return Math.floor(seconds() / 60) * 60;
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
  { settings }: Membership,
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
    info: readText(form.info, MOST_LETTERS.recordInfo),
    split: JSON.stringify(isBlocked ? [] : readSharers(db, item.itemCode, readJson(form.split), stored, own)),
    splitReceiver: before?.splitReceiver ?? JSON.stringify(isBlocked ? [] : receiversOf(item, settings)),
    costsPer: before?.costsPer ?? (isBlocked ? 0 : priceOf(settings, 'valuePricePerHour')),
  };
}

/**
 * Makes a change and lets the members hear of it. `write` answers the booking's code, or the booking when it's gone.
 * `over` is one that is ended after its time.
 */
export function reportBooking(
  db: Database,
  { item: { itemCode }, member }: Membership,
  status: CardStatus,
  former: BookingRow | undefined,
  write: () => number | BookingRow,
  over?: BookingRow,
): number {
  return db.change((rev) => {
    const changes = watchSums(db, itemCode, over);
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
