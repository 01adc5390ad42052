/*
 * Checks the sums over bookings and costs with small lists whose results can be reckoned by hand.
 * The selection is mostly the first days of March 2024, with entries placed before, across and
 * after its edges. The time zone is set for each test, because days are built in local time while
 * bookings are clock times without a zone.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { CountedBooking } from '../core/protocol.ts';
import { completeBookingsArray, completeCostsArray, completeGroupArray } from './item-series.ts';

beforeEach(() => void vi.stubEnv('TZ', 'Europe/Berlin'));
afterEach(() => void vi.unstubAllEnvs());

const HOUR = 60 * 60 * 1000;
const users = [{ userCode: 1 }, { userCode: 2 }];
/**
 * A date with a time but no zone is read as local, so both ends are local midnights in the stubbed
 * zone.
 */
const days = (from: string, to: string) => ({
  selectionFrom: new Date(`${from}T00:00`),
  selectionTo: new Date(`${to}T00:00`),
});
const book = (userCode: number, fromDate: string, toDate: string): CountedBooking => ({ userCode, fromDate, toDate });

/**
 * `hours` has a row per user and a column for each of 1, 2 and 3 March. `unused` is what remains
 * of 72 hours: 4 booked leave 68. In the last case 2 March holds 24 + 12 hours and leaves 0, not
 * -12, so only the 14 of 3 March remain.
 */
const cases: [name: string, bookings: CountedBooking[], hours: number[][], count: number, unused: number][] = [
  [
    'over midnight',
    [book(1, '2024-03-01 22:00', '2024-03-02 02:00')],
    [
      [2, 2, 0],
      [0, 0, 0],
    ],
    1,
    68,
  ],
  [
    'that began before',
    [book(2, '2024-02-01 10:00', '2024-03-01 06:00')],
    [
      [0, 0, 0],
      [6, 0, 0],
    ],
    0,
    66,
  ],
  [
    'that run on',
    [book(1, '2024-03-03 12:00', '2024-03-09 12:00')],
    [
      [0, 0, 12],
      [0, 0, 0],
    ],
    1,
    60,
  ],
  [
    'that end before they begin',
    [book(1, '2024-03-02 12:00', '2024-02-01 12:00')],
    [
      [0, 0, 0],
      [0, 0, 0],
    ],
    0,
    72,
  ],
  [
    'within others',
    [book(1, '2024-03-01 00:00', '2024-03-03 10:00'), book(2, '2024-03-02 06:00', '2024-03-02 18:00')],
    [
      [24, 24, 10],
      [0, 12, 0],
    ],
    2,
    14,
  ],
];

test.each(cases)(
  'bookings %s are counted on their days, the last day of the selection left out',
  (_, bookings, hours, count, unused) => {
    const figures = completeBookingsArray(bookings, days('2024-03-01', '2024-03-04'), users);
    // A Map keeps the order of insertion, so the rows follow `users`.
    expect([...figures.booked.values()].map(({ perDay }) => perDay.map((time) => time / HOUR))).toEqual(hours);
    expect([figures.count, figures.unusedTime / HOUR]).toEqual([count, unused]);
  },
);

test.each([
  ['Europe/Berlin', '2024-03-31', '2024-04-03'],
  // There the clock changes at midnight.
  ['Africa/Cairo', '2024-04-26', '2024-04-29'],
])('in %s a day on which the clock changes is as long as any other', (zone, change, end) => {
  // Has to come before `days`, which builds its dates in the zone then in force.
  vi.stubEnv('TZ', zone);
  const figures = completeBookingsArray([book(1, `${change} 00:00`, `${end} 00:00`)], days(change, end), users);
  // Measured in elapsed time, the first day would have only 23 hours.
  expect(figures.booked.get('1')?.perDay).toEqual([24 * HOUR, 24 * HOUR, 24 * HOUR]);
  expect(figures.unusedTime).toBe(0);
});

const cost = (userCode: number, date: string, value: number, split: number[] = []) =>
  ({ userCode, date, value, split, savings: split.length > 0 ? 1 : 0 }) as const;
/**
 * One before the selection, one shared on its first day, one by somebody not in `users`, one after
 * its end.
 */
const costs = [
  cost(1, '2024-02-28', 50),
  cost(1, '2024-03-01', 90, [1, 2, 3]),
  cost(9, '2024-03-03', 7),
  cost(2, '2024-03-04', 1000),
];

// The 50 from February lifts the running sums to 140 but is missing from the total of 90. User 9's
// 7 is counted and is the smallest, yet has no row.
test('costs add up from the first one on; what was paid before counts for nothing else', () => {
  const figures = completeCostsArray(costs, days('2024-03-01', '2024-03-03'), users);
  expect([...figures.paid.values()].map(({ total }) => total)).toEqual([
    [140, 140, 140],
    [0, 0, 0],
  ]);
  expect([figures.count, figures.total, figures.highestCosts?.value, figures.smallestCosts?.value]).toEqual([
    2, 90, 90, 7,
  ]);
});

// 90 split by three is 30 each, so each of them saves 60, the payer included. Users 2 and 3 appear
// through the split alone.
test('whoever shares a cost saves what the others bear', () => {
  expect(Object.fromEntries(completeGroupArray(costs, days('2024-03-01', '2024-03-03')))).toEqual({
    1: { total: 90, savings: 60 },
    2: { total: 0, savings: 60 },
    3: { total: 0, savings: 60 },
    9: { total: 7, savings: 0 },
  });
});
