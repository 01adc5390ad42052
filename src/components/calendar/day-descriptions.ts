import { App } from '../../core/app.ts';
import { formatDate, getTomorrow, writeDayInFull } from '../../core/dates.ts';
import type { TimeBar } from './time-bars.ts';

/**
 * Says a day in words, for those who don't see the calendar: its date, and who has booked when. The answer is asked
 * for one day after the other.
 */
export function describeDays(bookings: readonly TimeBar[]): (day: Date) => string {
  return (day) => {
    const end = getTomorrow(day);
    const own = bookings.filter(({ fromDate, toDate }) => fromDate < end && toDate > day);
    return [writeDayInFull(day), ...own.map((booking) => describeBooking(booking, day, end))].join(', ');
  };
}

function describeBooking({ name, fromDate, toDate }: TimeBar, day: Date, end: Date): string {
  const time = (date: Date): string => formatDate(date, App.config.formatTime);
  const isWhole = fromDate <= day && toDate >= end;
  const hours = `${time(fromDate < day ? day : fromDate)}–${time(toDate > end ? end : toDate)}`;
  return [name, isWhole ? '' : hours].filter(Boolean).join(' ');
}
