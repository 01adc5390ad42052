import { HOUR, now } from '../base/clock.ts';

const SHORT = 8;
const LONG = 24;
/** Nobody gets the item for less than an hour, and the next one should find it in time. */
const RESERVE = 0.1;

/** For how many hours an item can be booked at once, until its next booking begins; none when it can't. */
export function getInstantHours(next?: { fromDate?: Date }): number[] {
  if (!next) return [SHORT, LONG];
  const hours = (Number(next.fromDate) - now()) / HOUR;
  if (hours < 1 + RESERVE) return [];
  const short = hours > SHORT + RESERVE ? SHORT : Math.max(1, Math.floor(hours - RESERVE));
  return hours >= LONG + RESERVE ? [short, LONG] : [short];
}
