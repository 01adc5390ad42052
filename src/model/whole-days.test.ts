/*
 * Checks that bookings by whole days keep their dates, length and price on every day of 2024, also
 * in zones whose clocks change at midnight. Days are written as if in UTC, bookDays turns them
 * into the instants at which a zone's clock shows them, and the tests read them back through a
 * booking or its store. The device's zone is set through TZ and the present through holdClock, and
 * both are reset after each test.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { holdClock, now } from '../base/clock.ts';
import { ModelShares } from './booking.ts';
import { ItemStoreBooking } from './booking-store.ts';
import { clockOf } from './wall-clock.ts';

afterEach(() => {
  vi.unstubAllEnvs();
  holdClock();
});

const HOUR = 3_600_000;
const DAY = 24 * HOUR;
const DAILY = 11;
/**
 * A leap year, hence 366 entries. Each one is a midnight as a wall clock shows it, not yet an
 * instant.
 */
const YEAR = Array.from({ length: 366 }, (_, day) => Date.UTC(2024, 0, 1 + day));

/** The clocks of the last three change at midnight. */
const ZONES = ['Europe/Berlin', 'Australia/Lord_Howe', 'America/Santiago', 'Asia/Beirut', 'America/Havana'];

/**
 * Each end is converted by itself, so the real length can differ from a multiple of 24 hours:
 * three days in Berlin from 30 March 2024 last 71. The entries of data come last and replace the
 * defaults.
 */
function bookDays(zone: string, first: number, days: number, data: object = {}): ModelShares {
  const [fromDate, toDate] = [first, first + days * DAY].map((shown) => new Date(clockOf(zone).instantOf(shown)));
  return new ModelShares({ fromDate, toDate, timezone: zone, costsPer: 2, split: [1], splitReceiver: [2], ...data });
}

test.each(ZONES)('three days at 48 cost 144 on every day of the year, wherever they are looked at: %s', (zone) => {
  for (const device of [zone, 'America/Santiago']) {
    vi.stubEnv('TZ', device);
    for (const first of YEAR) {
      const booking = bookDays(zone, first, 3);
      // User 1 alone bears the costs: 3 days of 24 hours at 2 an hour are 144, also where an hour
      // is missing or doubled.
      expect(booking.getBalanceChange(1), `${device} ${new Date(first).toISOString()}`).toBe(-144);
      booking.showWholeDays();
      const { fromDate, toDate } = booking.data;
      const date = new Date(first);
      // This constructor reads its parts on the device's clock, so the same dates are expected
      // there, whatever zone they were booked in.
      expect(fromDate).toEqual(new Date(2024, date.getUTCMonth(), date.getUTCDate()));
      expect(toDate).toEqual(new Date(2024, date.getUTCMonth(), date.getUTCDate() + 3));
      expect(booking.getDurationInHours()).toBe(72);
    }
  }
});

test.each(ZONES)('a series by whole days goes on at midnight, also when it begins as the clock changes: %s', (zone) => {
  vi.stubEnv('TZ', zone);
  for (const first of YEAR) {
    // The present is five days after the start, so five daily bookings are over: 5 times 24 is 120
    // hours, and at 2 an hour they cost 240.
    holdClock(clockOf(zone).instantOf(first + 5 * DAY));
    const store = new ItemStoreBooking({
      data: [bookDays(zone, first, 1, { interval: DAILY, closeTime: new Date() })],
    });
    const { totalAllUsers, totalAllUsersCosts, bookings } = store.getBookingsPerPersonAsObject().getNewest();
    expect([totalAllUsers, totalAllUsersCosts], new Date(first).toISOString()).toEqual([120, 240]);
    // Where midnight is skipped, setHours gives the first instant after the gap, so the comparison
    // holds on those days too. It changes its date, hence the copy.
    expect(bookings.every(({ data }) => Number(data.fromDate) === new Date(data.fromDate!).setHours(0, 0, 0, 0))).toBe(
      true,
    );
    const paid = store.getSummedBookings([]).filter(({ data }) => Number(data.toDate) <= now());
    expect(paid.reduce((hours, booking) => hours + booking.getDurationInHours(), 0)).toBe(120);
  }
});

test('part of a day costs what it lasts', () => {
  vi.stubEnv('TZ', 'Europe/Berlin');
  // The clock goes forward in this night. Neither end is at midnight, so the elapsed 23 hours
  // count and not the 24 that the clock shows.
  const night = { fromDate: '2024-03-30 12:00', toDate: '2024-03-31 12:00' };
  expect(new ModelShares(night).getDurationInHours()).toBe(23);
});

test('whoever travels on sees the same days, in what is listed and in what he is changing', () => {
  vi.stubEnv('TZ', 'Europe/Berlin');
  const rows = [
    { shareCode: 1, fromDate: '2024-06-14 22:00 UTC', toDate: '2024-06-16 22:00 UTC', timezone: 'Europe/Berlin' },
  ];
  const store = new ItemStoreBooking();
  store.hasWholeDays = true;
  store.updateData(rows);
  const opened = store.getBooking(1)!.copy();
  for (const zone of ['America/New_York', 'Asia/Tokyo', 'Europe/Berlin']) {
    expect(store.isOutdated()).toBe(false);
    vi.stubEnv('TZ', zone);
    // The rows haven't changed, only the device's zone has; loading them again brings the store up
    // to date for the next round.
    expect(store.isOutdated()).toBe(true);
    store.updateData(rows);
    expect(opened.showWholeDays()).toBe(true);
    for (const { data } of [store.getBooking(1)!, opened]) {
      expect([data.fromDate, data.toDate], zone).toEqual([new Date(2024, 5, 15), new Date(2024, 5, 17)]);
    }
    // The shown date has moved to the device's midnight, but the instant behind it must remain
    // that of midnight in Berlin.
    expect(opened.getRealTime(opened.data.fromDate)).toBe(Date.UTC(2024, 5, 14, 22));
  }
});
