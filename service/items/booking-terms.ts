import { BOOKED } from '../../src/model/booking.ts';
import { isRepeated } from '../../src/model/repeat-rule.ts';
import { bookingCard, FINISHED } from '../chat/cards.ts';
import { postEvent } from '../chat/post.ts';
import { type Database, seconds } from '../database.ts';
import { withPresentPeople } from './booking-people.ts';
import { changeLaterTimes } from './booking-series.ts';
import { getItem, getMember, type ItemRow, type Membership, noteChange, receiversOf, settingsOf } from './item.ts';
import type { BookingRow } from './lists.ts';
import { isEndless } from './series-parts.ts';
import { type ItemSettings, priceOf } from './settings.ts';
import { watchSums } from './settlement.ts';

/** What the item's settings mean for a booking: whether it counts by itself once it's over, its price and who gets that. */

/** Who books, in an item with these settings. */
type Booker = Pick<Membership, 'settings' | 'isAdmin'>;

/** Whether he can use the item, and cancel. */
function canBook({ settings, isAdmin }: Booker): boolean {
  return settings.hasBookings === 1 && (settings.isLocked === 0 || isAdmin);
}

/**
 * When a booking closes by itself. What doesn't close costs nothing: nobody pays for what he can neither use nor cancel.
 * It counts from then on, so that isn't before now: what everybody was quits of already would never be paid.
 */
function closesBy({ bookingType, toDate }: Pick<BookingRow, 'bookingType' | 'toDate'>, booker: Booker): number | null {
  const closes = bookingType === BOOKED && booker.settings.isBookingAutoClose === 1 && canBook(booker);
  return closes ? Math.max(toDate, seconds()) : null;
}

/** When a booking that is new or changed has closed or will do so. One that is moved ahead of now is open again. */
export function closingOf(
  booker: Booker,
  booking: Pick<BookingRow, 'bookingType' | 'fromDate' | 'toDate'>,
  former?: BookingRow,
): Pick<BookingRow, 'closeTime' | 'closesAt'> {
  const isKept = former?.fromDate === booking.fromDate && former.toDate === booking.toDate;
  const isOver = booking.toDate <= seconds();
  if (former && (isKept || (isOver && (former.closeTime !== null || hasStayedFree(former))))) {
    return { closeTime: former.closeTime, closesAt: isKept ? former.closesAt : null };
  }
  return { closeTime: null, closesAt: closesBy(booking, booker) };
}

/** Nobody can end the past times of a series. */
function hasStayedFree(booking: BookingRow): boolean {
  return isRepeated(booking.interval) && booking.fromDate <= seconds() && isOpen(booking);
}

/** What is still to begin is for those who are there, and closes as the item's settings say. */
export function followSettings(db: Database, booker: Booker, booking: BookingRow): void {
  changeLaterTimes(db, booking, (later) => ({
    ...withPresentPeople(db, later),
    closesAt: closesBy(later, booker),
  }));
}

/**
 * The settings of an item have changed, or its owner. What has begun stays as it was; a time that begins from now on goes
 * by the new ones.
 */
export function updateClosing(db: Database, former: ItemRow): void {
  const { itemCode } = former;
  const item = getItem(db, itemCode)!;
  const before = settingsOf(former);
  const settings = settingsOf(item);
  const prices = findNewPrices(former, item);
  const isSame = SWITCHES.every((name) => before[name] === settings[name]);
  if (isSame && Object.keys(prices).length === 0) return;
  for (const booking of listUnfinished(db, itemCode)) {
    const isAdmin = isAdministrator(db, booking);
    // What was booked has its price. Only a series without an end would keep it for ever.
    const newPrices = isEndless(db, booking) ? prices : {};
    closeAnew(db, booking, { settings: before, isAdmin }, { settings, isAdmin }, newPrices);
  }
  db.change((rev) => noteChange(db, itemCode, rev, 'shares'));
}

/** Members administer the item from now on, or no longer. While it's locked, that says whether they can use it. */
export function followAdmins(db: Database, itemCode: number, changed: readonly number[]): void {
  const settings = settingsOf(getItem(db, itemCode)!);
  if (settings.isLocked === 0) return;
  const bookings = listUnfinished(db, itemCode).filter(({ userCode }) => changed.includes(userCode));
  for (const booking of bookings) {
    const isAdmin = isAdministrator(db, booking);
    closeAnew(db, booking, { settings, isAdmin: !isAdmin }, { settings, isAdmin });
  }
  if (bookings.length > 0) db.change((rev) => noteChange(db, itemCode, rev, 'shares'));
}

/** What is still to come, or waits to be ended. */
function listUnfinished(db: Database, itemCode: number): BookingRow[] {
  const sql = 'SELECT * FROM bookings WHERE itemCode = ? AND bookingType = ? AND (interval <> 0 OR closeTime IS NULL)';
  return db.all<BookingRow>(sql, itemCode, BOOKED);
}

function isAdministrator(db: Database, { itemCode, userCode }: BookingRow): boolean {
  return getMember(db, itemCode, userCode)?.admin === 1;
}

function closeAnew(
  db: Database,
  booking: BookingRow,
  before: Booker,
  booker: Booker,
  prices: Partial<BookingRow> = {},
): void {
  changeLaterTimes(db, booking, (later) => ({ ...later, ...prices, closesAt: closesBy(later, booker) }));
  if (booking.fromDate <= seconds()) closeBegun(db, booking, before, booker);
}

/** They say, beside the price, whether a booking closes by itself. */
const SWITCHES = ['isBookingAutoClose', 'hasBookings', 'isLocked'] as const;

function findNewPrices(former: ItemRow, item: ItemRow): Partial<BookingRow> {
  const before: Partial<BookingRow> = pricesOf(former);
  return Object.fromEntries(
    Object.entries(pricesOf(item)).filter(([name, value]) => before[name as keyof BookingRow] !== value),
  );
}

function pricesOf(item: ItemRow): Pick<BookingRow, 'costsPer' | 'splitReceiver'> {
  const settings = settingsOf(item);
  const splitReceiver = JSON.stringify(receiversOf(item, settings));
  return { costsPer: priceOf(settings, 'valuePricePerHour'), splitReceiver };
}

/**
 * A single booking that nobody has ended closes once that happens by itself. It's free when it began while its user
 * couldn't use the item. The past times of a series aren't caught up with: nobody could end them.
 */
function closeBegun(db: Database, booking: BookingRow, before: Booker, booker: Booker): void {
  const { shareCode, interval, toDate, costsPer } = booking;
  const couldBook = canBook(before);
  if (isRepeated(interval) || !isOpen(booking) || booker.settings.isBookingAutoClose === 0) return;
  if (!couldBook && !canBook(booker)) return;
  const sql = 'UPDATE bookings SET costsPer = ?, closesAt = ? WHERE shareCode = ?';
  db.run(sql, couldBook ? costsPer : 0, Math.max(toDate, seconds()), shareCode);
}

/** It hasn't closed and doesn't do so by itself. */
function isOpen({ closeTime, closesAt }: BookingRow): boolean {
  return closeTime === null && closesAt === null;
}

/** What a use costs that is ended. Where bookings close by themselves, one that doesn't is free. */
export function priceAtEnd(booking: BookingRow, { isBookingAutoClose }: ItemSettings): number {
  return isBookingAutoClose === 1 && isOpen(booking) ? 0 : booking.costsPer;
}

/** Closes what was over at a time, in items where that happens by itself. */
export function closeFinishedBookings(db: Database, until: number): void {
  const over = db.all<BookingRow>('SELECT * FROM bookings WHERE closesAt <= ? ORDER BY closesAt', until);
  for (const ended of over) {
    const { shareCode, itemCode, userCode, closesAt, costsPer } = ended;
    db.change((rev) => {
      // Only what costs something, or changes what the others pay, is worth a message.
      const changes = costsPer > 0 || isPaidByTime(db, itemCode) ? watchSums(db, itemCode, ended) : undefined;
      db.run('UPDATE bookings SET closeTime = closesAt, closesAt = NULL WHERE shareCode = ?', shareCode);
      noteChange(db, itemCode, rev, 'shares');
      const booking = db.get<BookingRow>('SELECT * FROM bookings WHERE shareCode = ?', shareCode)!;
      if (!changes) return;
      const { balance, hours } = changes();
      if (costsPer === 0 && Object.keys(balance).length === 0) return;
      postEvent(db, itemCode, userCode, bookingCard({ status: FINISHED, balance }, hours, booking), closesAt!);
    });
  }
}

/** Whether the members share an expense by what they have booked. */
function isPaidByTime(db: Database, itemCode: number): boolean {
  return db.get('SELECT 1 FROM costs WHERE itemCode = ? AND bookings = 1 LIMIT 1', itemCode) !== undefined;
}
