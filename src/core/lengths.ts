import { getNiceTime, startOfDay } from './dates.ts';

const MINUTE = 60_000;
const HOUR = 60 * MINUTE;

/** Milliseconds. From midnight to midnight are whole days, also when the clock changes in between. */
export function getLength(from: Date, to: Date): number {
  const isWhole = [from, to].every((date) => date.getTime() === startOfDay(date).getTime());
  const clockChange = isWhole ? to.getTimezoneOffset() - from.getTimezoneOffset() : 0;
  return to.getTime() - from.getTime() - clockChange * MINUTE;
}

/** How long something lasts, to the minute and in up to so many units: "1 hour, 30 minutes". */
export function writeLength(from: Date, to: Date, mostUnits = 2, shortStyle = false): string {
  const start = Math.floor(from.getTime() / MINUTE) * MINUTE;
  const end = Math.floor((from.getTime() + getLength(from, to)) / MINUTE) * MINUTE;
  // A single unit that is minutes would be counted up.
  const units = end - start < HOUR ? 2 : mostUnits;
  return getNiceTime(new Date(end), new Date(start), units, false, { shortStyle });
}
