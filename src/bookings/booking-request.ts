import type { Code } from '../base/code.ts';
import { formatDate, type TimezoneInfo } from '../core/dates.ts';
import type { BOOKING_FIELDS, BookingData } from '../model/booking.ts';

/** As the service reads local times. */
const MINUTES = 'Y-m-d H:i';

export type BookingAction = 'insert' | 'update' | 'delete' | 'endBooking';

export interface BookingsToSend {
  /** Several items are booked with the same times. Without a code, each booking goes to its own item. */
  itemCode?: Code | Code[];
  bookings: readonly BookingData[];
  action: BookingAction;
}

type Entry = Record<(typeof BOOKING_FIELDS)[number], unknown> & Record<string, unknown>;

/** The parameters of "calendarData". */
export function toCalendarRequest({ itemCode, bookings, action }: BookingsToSend, timezone: TimezoneInfo) {
  const data: Record<string, object[]> = {};
  for (const booking of bookings) {
    const targets = itemCode ?? (booking as { itemCode?: Code }).itemCode ?? [];
    for (const code of [targets].flat()) {
      data[code] ??= [];
      data[code].push(toEntry(booking));
    }
  }
  return { action, itemCode, timezone: JSON.stringify(timezone), data: JSON.stringify(data) };
}

function toEntry({ deleteMode, changeMode, formerDate, ...booking }: BookingData): Entry {
  const write = (date: Date | undefined): string | null => (date ? formatDate(date, MINUTES) : null);
  return {
    interval: booking.interval,
    interval_end: write(booking.interval_end),
    fromDate: write(booking.fromDate),
    toDate: write(booking.toDate),
    shareCode: booking.shareCode || -1,
    info: booking.info,
    split: booking.split ?? null,
    bookingStop: null,
    bookingType: booking.bookingType,
    // The series may go on when its part that is named is gone.
    ...(deleteMode && { deleteMode, seriesCode: booking.seriesCode }),
    changedFields: booking.changedFields,
    ...(changeMode && { changeMode, formerDate: write(formerDate) }),
  };
}
