import { getNiceTime } from '../core/dates.ts';

const MINUTE = 60_000;
const HOUR = 60 * MINUTE;

/** How long something lasts, to the minute and in up to so many units: "1 hour, 30 minutes". */
export function writeLength(from: Date, to: Date, mostUnits = 2, shortStyle = false): string {
  const [start, end] = [from, to].map((date) => Math.floor(date.getTime() / MINUTE) * MINUTE) as [number, number];
  // A single unit that is minutes would be counted up.
  const units = end - start < HOUR ? 2 : mostUnits;
  return getNiceTime(new Date(end), new Date(start), units, false, { shortStyle });
}
