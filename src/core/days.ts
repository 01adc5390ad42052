import { HOUR, now, today } from '../base/clock.ts';
import { logError } from './log.ts';

/** Questions about dates and steps between them, on the device's own calendar and clock. */
const SECOND = 1000;

/** The date's day at midnight. */
export function startOfDay(date: Date): Date {
  return new Date(date.getFullYear(), date.getMonth(), date.getDate());
}

/** The same time of day, some days on (or back). */
export function addDays(date: Date, days: number): Date {
  const moved = new Date(date);
  moved.setDate(moved.getDate() + days);
  return moved;
}

/** The same day and time some months on (or back); the last day of a month that is too short. */
export function addMonths(date: Date, months: number): Date {
  const moved = new Date(date);
  moved.setMonth(moved.getMonth() + months);
  if (moved.getDate() !== date.getDate()) moved.setDate(0);
  return moved;
}

/** Midnight at the start of the following day. */
export function getTomorrow(date: Date): Date {
  return new Date(date.getFullYear(), date.getMonth(), date.getDate() + 1);
}

/** The first full hour to come. */
export function getNextHour(): Date {
  const date = new Date(now() + HOUR);
  date.setMinutes(0, 0, 0);
  return date;
}

/** The last day that a period takes up. Whole days end at the midnight after it. */
export function getLastDay(end: Date): Date {
  return end > startOfDay(end) ? end : addDays(end, -1);
}

/** The days that a period takes up, from midnight to midnight. */
export function getWholeDays(from: Date, to: Date): [from: Date, to: Date] {
  return [startOfDay(from), getTomorrow(getLastDay(to))];
}

export function sameDay(date: Date, other: Date): boolean {
  return date.getDate() === other.getDate() && date.getMonth() === other.getMonth() && sameYear(date, other);
}

export function sameYear(date: Date, other: Date): boolean {
  return date.getFullYear() === other.getFullYear();
}

export function isToday(date: Date): boolean {
  return isComparable(date, 'isToday') && sameDay(date, today());
}

export function isYesterday(date: Date, reference = today()): boolean {
  return sameDay(date, addDays(startOfDay(reference), -1));
}

export function isTomorrow(date: Date, reference = today()): boolean {
  return sameDay(date, getTomorrow(reference));
}

/** Later than that many hours ago; every later date counts. */
export function isWithinLastHour(date: Date, hours: number): boolean {
  return isComparable(date, 'isWithinLastHour') && date.getTime() > now() - hours * HOUR;
}

/** Later than that many seconds ago; every later date counts. */
export function isWithinLastSecond(date: Date, seconds: number): boolean {
  return isComparable(date, 'isWithinLastSecond') && date.getTime() > now() - seconds * SECOND;
}

/** Earlier than in that many seconds; with `notPast`, and not over yet. */
export function isWithinNextSecond(date: Date, seconds: number, notPast = false): boolean {
  if (!isComparable(date, 'isWithinNextSecond')) return false;
  return date.getTime() < now() + seconds * SECOND && !(notPast && date.getTime() < now());
}

export function durationInHours(date: Date, other: Date): number {
  return Math.abs(date.getTime() - other.getTime()) / HOUR;
}

/** Dates of stored records may be missing or unreadable, whatever their type says. */
function isComparable(date: Date | null | undefined, question: string): boolean {
  if (date instanceof Date && !Number.isNaN(date.getTime())) return true;
  logError(`${question}: the date can't be compared.`);
  return false;
}
