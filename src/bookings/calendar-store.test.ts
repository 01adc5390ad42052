/*
 * Checks which rows the calendar store makes of an item's bookings, with the clock held at noon on
 * 15 June 2024. `show` builds a fresh item and store from the given bookings, and `list` writes
 * the resulting rows as short texts to compare. A change to the item's settings shows only after
 * `updateData`, as the rows were already read in `show`.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { holdClock } from '../base/clock.ts';
import { registerFake } from '../base/testing/registry-fake.ts';
import { formatDate } from '../core/dates.ts';
import { Item } from '../model/item.ts';
import { setRecords } from '../model/testing/records.ts';
import { CalendarStore } from './calendar-store.ts';
import { isFreeTime } from './free-time.ts';

const DAILY = 11;
const BLOCKED = 1;

let store: CalendarStore;

beforeEach(() => {
  // The dates here name no time zone and are read as local time, so the zone is set before the
  // first one is parsed.
  vi.stubEnv('TZ', 'Europe/Berlin');
  holdClock(new Date('2024-06-15T12:00'));
});
afterEach(() => {
  vi.unstubAllEnvs();
  holdClock();
});

function booking(from: string, to: string, data: object = {}): object {
  return { shareCode: 1, userCode: 7, fromDate: `2024-06-${from}`, toDate: `2024-06-${to}`, ...data };
}

/**
 * The store looks up the item in `initStore` and reads its bookings at once, so the fake and the
 * records have to be in place before.
 */
function show(...bookings: object[]): void {
  const item = new Item({ itemCode: 5 });
  registerFake('TreeStore', { getItem: () => item, getUser: () => undefined });
  setRecords(item, { bookings });
  store = new CalendarStore();
  store.initStore(5);
}

/**
 * An open end is written as nothing: "free 15 12:00-" is free from noon on without end.
 */
const write = (date?: Date): string => (date ? formatDate(date, 'd H:i') : '');
const list = (): string[] =>
  store.records.map(({ data }) => `${isFreeTime(data) ? 'free ' : ''}${write(data.fromDate)}-${write(data.toDate)}`);

// Before the first booking a gap must be longer than 180000 ms: 12:00 to 12:03 is exactly that and
// gets no row, 12:04 does. Between bookings even the minute from 14:00 to 14:01 counts. The short
// booking within the long one must not pull the start of the next free time back from the 18th.
test.each([
  ['nothing is booked', [], ['free 15 12:00-']],
  [
    'a booking runs',
    [booking('15 10:00', '15 14:00'), booking('15 14:01', '15 15:00')],
    ['15 10:00-15 14:00', 'free 15 14:00-15 14:01', '15 14:01-15 15:00', 'free 15 15:00-'],
  ],
  ['one begins at once', [booking('15 12:03', '15 14:00')], ['15 12:03-15 14:00', 'free 15 14:00-']],
  [
    'one begins soon',
    [booking('15 12:04', '15 14:00')],
    ['free 15 12:00-15 12:04', '15 12:04-15 14:00', 'free 15 14:00-'],
  ],
  [
    'a short one lies within a long one',
    [booking('16 08:00', '18 08:00'), booking('16 10:00', '16 11:00', { shareCode: 2 })],
    ['free 15 12:00-16 08:00', '16 08:00-18 08:00', '16 10:00-16 11:00', 'free 18 08:00-'],
  ],
])('lists what is booked and what is free: %s', (_, bookings, expected) => {
  show(...bookings);
  expect(list()).toEqual(expected);
});

test('offers free time from a full minute or day on, and only where the user can book', () => {
  holdClock(new Date('2024-06-15T12:00:42'));
  show(booking('16 08:00', '16 09:00'));
  expect(store.records[0]?.data.fromDate).toEqual(new Date('2024-06-15T12:00'));
  store.itemObject?.setConfig('isBooking24h', 1, true);
  store.updateData();
  expect(list(), 'an hour takes up its day').toEqual(['free 15 00:00-16 00:00', '16 08:00-16 09:00', 'free 17 00:00-']);
  // This booking ended at 09:00 and isn't listed, but it has used up the 15th, so whole days are
  // free from the 16th.
  show(booking('14 08:00', '15 09:00'));
  store.itemObject?.setConfig('isBooking24h', 1, true);
  store.updateData();
  expect(list(), 'also one that is over').toEqual(['free 16 00:00-']);
  show(booking('16 08:00', '16 09:00'));
  store.itemObject?.setConfig('isLocked', 1, true);
  store.updateData();
  expect(list()).toEqual(['16 08:00-16 09:00']);
});

test('a series that never ends comes step by step, each time it stands for', () => {
  show(booking('10 08:00', '10 09:00', { interval: DAILY }));
  const count = (): number => store.records.filter(({ data }) => !isFreeTime(data)).length;
  // The first time still to come is the 16th, and each further day adds one. The 51st falls on 5
  // August, and no free row follows it while the series goes on.
  expect([count(), store.hasMore]).toEqual([26, true]);
  store.nextPage();
  expect([count(), store.hasMore, list().at(-1)]).toEqual([51, true, '05 08:00-05 09:00']);
});

test('shows blocked times alone, and then everything again', () => {
  show(booking('16 08:00', '16 09:00'), booking('17 08:00', '17 09:00', { bookingType: BLOCKED }));
  store.changeFilter(({ data }) => data.bookingType === BLOCKED);
  expect(list()).toEqual(['17 08:00-17 09:00']);
  store.updateData();
  expect(list()).toEqual(['17 08:00-17 09:00']);
  store.clearFilter();
  // Two bookings, with a free time before, between and after them.
  expect(list()).toHaveLength(5);
});
