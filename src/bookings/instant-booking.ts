import { HOUR, now, today } from '../base/clock.ts';
import { getWholeDays } from '../core/dates.ts';
import { text } from '../core/texts.ts';
import type { Item } from '../model/item.ts';

const SHORT = 8;
const LONG = 24;
/** Nobody gets the item for less than an hour, and the next one should find it in time. */
const RESERVE = 0.1;

export interface InstantPeriod {
  label: string;
  hours: number;
  fromDate: Date;
  toDate: Date;
}

/** What can be booked at once: some hours from now or, where whole days are booked, today. */
export function getInstantPeriods(item: Item): InstantPeriod[] {
  if (item.isOn('isBooking24h')) {
    const [fromDate, toDate] = getWholeDays(today(), today());
    const { blocked } = item.shares.store.checkAvailability(0, fromDate, toDate);
    return blocked.length === 0 ? [{ label: text('today'), hours: 24, fromDate, toDate }] : [];
  }
  const fromDate = today();
  fromDate.setSeconds(0, 0);
  return getInstantHours(item.getFirstShare()?.data).map((hours) => {
    const label = text('item.tracking.start.nobooking.option.hours', [hours]);
    return { label, hours, fromDate, toDate: new Date(fromDate.getTime() + hours * HOUR) };
  });
}

/** For how many hours an item can be booked at once, until its next booking begins; none when it can't. */
export function getInstantHours(next?: { fromDate?: Date }): number[] {
  if (!next) return [SHORT, LONG];
  const hours = (Number(next.fromDate) - now()) / HOUR;
  if (hours < 1 + RESERVE) return [];
  const short = hours > SHORT + RESERVE ? SHORT : Math.max(1, Math.floor(hours - RESERVE));
  return hours >= LONG + RESERVE ? [short, LONG] : [short];
}
