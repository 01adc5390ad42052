import type { Code } from '../base/code.ts';
import { App } from '../core/app.ts';
import { getWholeDays } from '../core/dates.ts';
import { deviceZone } from '../core/time-zones.ts';
import { BLOCKED, type BookingData, ModelShares } from '../model/booking.ts';
import type { Item } from '../model/item.ts';
import { isRepeated } from '../model/repeat-rule.ts';
import { isFreeTime } from './free-time.ts';

/** A record that a form can change, with everything that a new booking begins with. */
export function copyForForm(
  source: ModelShares | Partial<BookingData>,
  item: Item | undefined,
  isBooking24h: boolean,
): ModelShares {
  const data = source instanceof ModelShares ? source.data : source;
  const { myUserCode } = App.config;
  const isNew = !data.shareCode;
  const times = [data.fromDate as Date, data.toDate as Date] as const;
  const [fromDate, toDate] = isNew && isBooking24h ? getWholeDays(...times) : times;
  return new ModelShares({
    shareCode: data.shareCode,
    fromDate,
    toDate,
    closeTime: data.closeTime,
    interval: data.interval,
    interval_end: data.interval_end,
    info: data.info,
    // The first time of a series is one of them, too: a change takes all later ones along.
    isGhost: (!isNew && isRepeated(data.interval ?? 0)) || undefined,
    timezone: data.timezone,
    dayZone: data.dayZone,
    shownZone: data.shownZone || (isNew && isBooking24h ? deviceZone() : undefined),
    userCode: isNew || isFreeTime(data) ? myUserCode : data.userCode,
    bookingType: data.bookingType,
    // What is booked keeps the price that it was booked at.
    costsPer: isNew ? getPrice(data, item) : data.costsPer,
    splitReceiver: [...(data.splitReceiver ?? item?.getMovementCostReceiver() ?? [])],
    split: data.split?.length ? [...data.split] : [myUserCode as Code],
  });
}

function getPrice({ bookingType }: Partial<BookingData>, item?: Item): number {
  return bookingType === BLOCKED ? 0 : (item?.getConfig('valuePricePerHour', true) ?? 0);
}

/** What is paid for. */
export function sumHours(bookings: readonly ModelShares[]): number {
  return bookings.reduce((total, booking) => total + booking.getDurationInHours(), 0);
}

/** Milliseconds */
export function sumLengths(bookings: readonly ModelShares[]): number {
  return bookings.reduce((total, booking) => total + booking.getLength(), 0);
}
