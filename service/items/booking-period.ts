import type { BOOKING_FIELDS } from '../../src/model/booking.ts';
import { clockOf } from '../../src/model/wall-clock.ts';
import { Refused } from '../calls.ts';
import { DAY, seconds } from '../database.ts';
import { type LocalClock, readLocalTime, readTimezone, startOfLocalDay } from '../local-times.ts';
import { readChangedFields, readChoice } from './input.ts';
import type { Membership } from './item.ts';
import type { BookingRow } from './lists.ts';

/** A booking as the form sends it, its times on the clock of the form. */
export type BookingForm = Partial<Record<(typeof BOOKING_FIELDS)[number] | Purpose, unknown>>;

/** Which booking is meant, and what is to become of it. */
type Purpose =
  'shareCode' | 'seriesCode' | 'bookingType' | 'changeMode' | 'deleteMode' | 'formerDate' | 'changedFields';

/** How far back something can still be entered: each day of a series counts, and all of them with every change. */
const LONGEST_AGO = 366 * DAY;
/** How long a booking may be to repeat after a day or a week, on the clock: a day may have 25 hours. */
const LONGEST: Record<number, number> = { 0: Number.POSITIVE_INFINITY, 11: DAY, 12: 7 * DAY };

/**
 * When a booking is, and how it repeats. `before` is the time that is changed: its hours stay unless the user has changed
 * one of them, and so does the way in which it repeats.
 */
export function readPeriod(membership: Membership, form: BookingForm, clock: LocalClock, before?: BookingRow) {
  const { settings, isAdmin } = membership;
  const changed = readChangedFields(form);
  const keeps = (...names: string[]): boolean => changed !== undefined && !names.some((name) => changed.includes(name));
  const { fromDate, toDate } =
    before && keeps('fromDate', 'toDate') ? before : readTimes(membership, form, clock, before);
  const { interval, interval_end } = before && keeps('interval', 'interval_end') ? before : readRepetition(form, clock);
  if (fromDate < Math.min(seconds() - LONGEST_AGO, before?.fromDate ?? fromDate + 1)) throw new Refused();
  if (interval > 0 && !isAdmin && !settings.hasBookingsRepeat) throw new Refused();
  if (interval_end !== null && interval_end <= fromDate) throw new Refused();
  // It goes on by the clock by which it was made, wherever it's changed.
  const timezone = before?.timezone ?? clock.zone;
  const shown = clockOf(timezone).readSpan(fromDate * 1000, toDate * 1000);
  if (shown.to - shown.from > LONGEST[interval]! * 1000) throw new Refused();
  return { fromDate, toDate, interval, interval_end, timezone };
}

function readRepetition(form: BookingForm, clock: LocalClock): Pick<BookingRow, 'interval' | 'interval_end'> {
  const interval = readChoice(form.interval ?? 0, [0, 11, 12]);
  const end = interval > 0 ? readLocalTime(form.interval_end, clock) : undefined;
  return { interval, interval_end: end ?? null };
}

/** Where whole days are booked, each new time takes up all its days. */
function readTimes({ settings }: Membership, form: BookingForm, clock: LocalClock, before?: BookingRow) {
  const fromDate = readLocalTime(form.fromDate, clock);
  const toDate = readLocalTime(form.toDate, clock);
  if (fromDate === undefined || toDate === undefined || toDate <= fromDate) throw new Refused();
  const isKept = fromDate === before?.fromDate && toDate === before.toDate;
  if (isKept || !settings.isBooking24h) return { fromDate, toDate };
  // An end at midnight is that of the day before.
  return { fromDate: startOfLocalDay(fromDate, clock.zone), toDate: startOfLocalDay(toDate - 1, clock.zone, 1) };
}

/** Whole days are those of the zone in which they are booked, wherever they are changed. */
export function clockFor({ settings }: Membership, clock: LocalClock, zone = clock.zone): LocalClock {
  return settings.isBooking24h ? readTimezone({ name: zone }) : clock;
}
