import { DAY, HOUR, MINUTE, now, today } from '../base/clock.ts';
import { getNiceTime, startOfDay } from './dates.ts';
import { text } from './texts.ts';

/** Whether a time begins and ends at midnight: then its clock times say nothing. */
export function isInWholeDays(from: Date, to: Date): boolean {
  return [from, to].every((date) => date.getTime() === startOfDay(date).getTime());
}

/** Milliseconds. From midnight to midnight are whole days, also when the clock changes in between. */
export function getLength(from: Date, to: Date): number {
  const length = to.getTime() - from.getTime();
  return isInWholeDays(from, to) ? Math.round(length / DAY) * DAY : length;
}

/** How long something lasts, to the minute and in up to so many units: "1 hour, 30 minutes". */
export function writeLength(from: Date, to: Date, mostUnits = 2, shortStyle = false): string {
  const start = Math.floor(from.getTime() / MINUTE) * MINUTE;
  const end = Math.floor((from.getTime() + getLength(from, to)) / MINUTE) * MINUTE;
  // A single unit that is minutes would be counted up.
  const units = end - start < HOUR ? 2 : mostUnits;
  return getNiceTime(new Date(end), new Date(start), units, false, { shortStyle }) || text('date.minutes.short', [0]);
}

/** Reads the clock once: a moment later, "in 2 hours" would be "in 1 hour". */
function writeFromNow(span: number): string {
  const time = now();
  return getNiceTime(new Date(time + span), new Date(time), 1, true);
}

/** In one unit, to the nearest: "in 2 hours" is closer to 1 h 59 min than "in 1 hour". */
export function writeTimeUntil(date: Date): string {
  const span = date.getTime() - now();
  if (span < 59 * MINUTE) return writeFromNow(span);
  if (span < DAY) return writeFromNow(Math.min(23, Math.max(1, Math.round(span / HOUR))) * HOUR);
  return writeDaysUntil(date);
}

/** Days are counted by midnights, not by hours: some are shorter than others. */
export function writeDaysUntil(date: Date): string {
  const days = Math.round((startOfDay(date).getTime() - startOfDay(today()).getTime()) / DAY);
  if (days === 0) return text('today').toLocaleLowerCase();
  // Half a month more, since only whole ones are written.
  return writeFromNow((days < 31 ? days : days + 14) * DAY);
}
