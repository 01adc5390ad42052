import { type Code, sameCode } from '../base/code.ts';
import { App } from '../core/app.ts';
import { getWholeDays } from '../core/dates.ts';
import { deviceZone } from '../core/time-zones.ts';
import { BLOCKED, BOOKING_FIELDS, type BookingData, ModelShares } from '../model/booking.ts';
import type { Item } from '../model/item.ts';
import { isRepeated } from '../model/repeat-rule.ts';
import { isFreeTime } from './free-time.ts';

/** A record that a form can change. What a new booking costs is said by `followItem`. */
export function copyForForm(source: ModelShares | Partial<BookingData>): ModelShares {
  const data = source instanceof ModelShares ? source.data : source;
  const { myUserCode } = App.config;
  const isNew = !data.shareCode;
  return new ModelShares({
    shareCode: data.shareCode,
    seriesCode: data.seriesCode,
    ...Object.fromEntries(BOOKING_FIELDS.map((name) => [name, data[name]])),
    closeTime: data.closeTime,
    // The first time of a series is one of them, too: a change takes all later ones along.
    isGhost: (!isNew && isRepeated(data.interval ?? 0)) || undefined,
    timezone: data.timezone,
    dayZone: data.dayZone,
    shownZone: data.shownZone,
    userCode: isNew || isFreeTime(data) ? myUserCode : data.userCode,
    bookingType: data.bookingType,
    costsPer: data.costsPer,
    splitReceiver: [...(data.splitReceiver ?? [])],
    split: data.split?.length ? [...data.split] : [myUserCode as Code],
  });
}

/**
 * A new booking costs what its item costs now, and takes up whole days where it's booked by them: both can change while
 * the form is open. What is booked keeps its price. For several items there is no price.
 */
export function followItem(booking: ModelShares, item: Item | undefined, isBooking24h: boolean): void {
  if (!booking.isNew()) return;
  const isBlocked = booking.data.bookingType === BLOCKED;
  booking.set({
    ...getPeriod(booking, isBooking24h),
    shownZone: isBooking24h ? booking.data.shownZone || deviceZone() : undefined,
    costsPer: isBlocked ? 0 : (item?.getConfig('valuePricePerHour', true) ?? 0),
    splitReceiver: item?.getMovementCostReceiver() ?? [],
  });
  booking.setSplitExplaination();
}

/** What is booked keeps its price, but the times to come of a series without an end may have got a new one. */
export function followStored([opened, changed]: [opened: ModelShares, changed: ModelShares], item: Item): void {
  const { userCode, toDate } = opened.data;
  const isHis = ({ data }: ModelShares): boolean => sameCode(data.userCode, userCode);
  const found = item.shares.store.getEntriesBetween(undefined, toDate as Date, isHis);
  const [stored] = Array.isArray(found) ? found : [];
  if (!stored) return;
  const { costsPer, splitReceiver } = stored.data;
  for (const booking of [opened, changed]) {
    booking.set({ costsPer, splitReceiver: [...(splitReceiver ?? [])] });
    booking.setSplitExplaination();
  }
}

type Hours = readonly [from: Date, to: Date];

/** What was chosen by the hour before it became whole days. It comes back when that was switched on by mistake. */
const chosenHours = new WeakMap<ModelShares, Hours>();

function getPeriod(booking: ModelShares, isBooking24h: boolean): Pick<BookingData, 'fromDate' | 'toDate'> {
  const period: Hours = [booking.data.fromDate as Date, booking.data.toDate as Date];
  const days = getWholeDays(...period);
  const hours = chosenHours.get(booking);
  if (isBooking24h && !isSame(days, period)) chosenHours.set(booking, period);
  const isBack = !isBooking24h && hours && isSame(getWholeDays(...hours), period);
  const [fromDate, toDate] = isBooking24h ? days : isBack ? hours : period;
  return { fromDate, toDate };
}

function isSame(period: Hours, other: Hours): boolean {
  return period.every((date, index) => Number(date) === Number(other[index]));
}

/** What is paid for. */
export function sumHours(bookings: readonly ModelShares[]): number {
  return bookings.reduce((total, booking) => total + booking.getDurationInHours(), 0);
}

/** Milliseconds */
export function sumLengths(bookings: readonly ModelShares[]): number {
  return bookings.reduce((total, booking) => total + booking.getLength(), 0);
}
