/*
 * Checks how dated rows become complete buckets, how equal texts are added up and how a prognosis
 * is reckoned. Days are local midnights, so each test runs in a stubbed time zone: Berlin, unless
 * it sets another itself. The first two tests share `rows` and choose the same span from it; the
 * others bring their own data.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { type BucketOptions, completeDateArray2, completeGroupArray2, getPrognosisValue } from './series.ts';

// This must come before a test builds its dates. For the same reason the tables hold days as
// texts, which become dates inside the tests.
beforeEach(() => void vi.stubEnv('TZ', 'Europe/Berlin'));
afterEach(() => void vi.unstubAllEnvs());

/**
 * With a time but no zone the text is read as local time. A bare date would be read as UTC, which
 * is 01:00 or 02:00 in Berlin.
 */
const day = (text: string): Date => new Date(`${text}T00:00`);
const selection = (from: string, to: string) => ({ selectionFrom: day(from), selectionTo: day(to) });
/**
 * `toISOString` writes UTC, so the offset is taken out first. Midnight of 1 April in Berlin is
 * 22:00 UTC on 31 March; its offset of -120 minutes moves it back to 00:00 on 1 April.
 */
const write = (date: Date): string =>
  new Date(date.getTime() - date.getTimezoneOffset() * 60_000).toISOString().slice(0, 16);

/**
 * The two values of 100 lie one day outside the selection on either side, so a wrong border shows
 * at once. The text '2' must count as a number.
 */
const rows = [
  { date: '2024-03-14', value: 100, userCode: 1, device: 'web' },
  { date: '2024-03-15', value: 1, userCode: 1, device: 'web' },
  { date: '2024-03-31', value: '2', userCode: 2, device: 'phone' },
  { date: '2024-05-10', value: 4, userCode: 1, device: 'web' },
  { date: '2024-05-10', value: 8, userCode: 1, device: 'tv' },
  { date: '2024-05-11', value: 100, userCode: 1, device: 'web' },
];

// March has 1 + 2, May 4 + 8. Counted once per user, May keeps only the 4, because both its rows
// belong to user 1. The first bucket is dated 15 March, where the selection begins, not the first
// of the month.
test.each<[string, BucketOptions, [string, number | null][]]>([
  [
    'their sums',
    {},
    [
      ['2024-03-15', 3],
      ['2024-04-01', 0],
      ['2024-05-01', 12],
    ],
  ],
  [
    'their averages',
    { avg: true },
    [
      ['2024-03-15', 1.5],
      ['2024-04-01', null],
      ['2024-05-01', 6],
    ],
  ],
  [
    'each user once',
    { groupByUserCode: true },
    [
      ['2024-03-15', 3],
      ['2024-04-01', 0],
      ['2024-05-01', 4],
    ],
  ],
  [
    'some of them',
    { splitBy: 'device', filterFn: (name) => name === 'web' && name },
    [
      ['2024-03-15', 1],
      ['2024-04-01', 0],
      ['2024-05-01', 4],
    ],
  ],
])('months have %s, within the selection only', (_, options, expected) => {
  const { stats } = completeDateArray2(rows, selection('2024-03-15', '2024-05-10'), { ...options, groupBy: 'Y-m' });
  expect(stats.map(({ date, value }) => [write(date).slice(0, 10), value])).toEqual(expected);
});

test('categories are there from the start, or from where they are met', () => {
  const options: BucketOptions = { groupBy: 'Y ', splitBy: 'device', cats: ['phone', 'car'] };
  const { cats, stats } = completeDateArray2(rows, selection('2024-03-15', '2024-05-10'), options);
  expect(cats).toEqual(['phone', 'car', 'web', 'tv']);
  expect(stats.map(({ split }) => split)).toEqual([{ phone: 2, car: 0, web: 5, tv: 8 }]);
});

// The day of the change has 23 hours. Steps of 24 hours would arrive at 01:00 on the last day,
// past the end of the selection, and that day would be missing.
test.each([
  ['Europe/Berlin', '2024-03-30', '2024-03-31', '2024-04-01'],
  // There the clock changes at midnight.
  ['Africa/Cairo', '2024-04-25', '2024-04-26', '2024-04-27'],
])('in %s each day comes once when the clock changes', (zone, first, change, last) => {
  vi.stubEnv('TZ', zone);
  const days = [first, change, last];
  const rows = days.map((date) => ({ date, value: 1 }));
  const { stats } = completeDateArray2(rows, selection(first, last));
  expect(stats.map(({ date, value }) => [write(date).slice(0, 10), value])).toEqual(days.map((date) => [date, 1]));
});

// The row's hour is UTC. The start at 10:35 goes back to 10:00, and 13:00 still belongs because
// the end is included. In Kolkata these hours begin at half past, 10:00 being 15:30 there.
test.each(['Europe/Berlin', 'Asia/Kolkata'])('in %s hours are those that the service has counted', (zone) => {
  vi.stubEnv('TZ', zone);
  const span = { selectionFrom: new Date('2024-03-30T10:35Z'), selectionTo: new Date('2024-03-30T13:00Z') };
  const counted = [{ date: '2024-03-30 11', value: 7 }];
  const hours = completeDateArray2(counted, span, { processInterval: 'hour', groupBy: 'Y-m-d H' }).stats;
  expect(hours.map(({ date, value }) => [date.toISOString().slice(11, 16), value])).toEqual([
    ['10:00', 0],
    ['11:00', 7],
    ['12:00', 0],
    ['13:00', 0],
  ]);
});

// 'Lost' has 2 + 2, as the row of 14 March is too early. It keeps its first place but takes the
// type of its latest row.
test('texts are counted together', () => {
  const text = { text: 'Lost', type: 'a', count: '2' };
  const errors = [
    { ...text, date: '2024-03-14' },
    { ...text, date: '2024-03-15' },
    { text: 'Found', type: 'a', count: 1, date: '2024-03-15' },
    { ...text, type: 'b', date: '2024-03-16' },
  ];
  expect(completeGroupArray2(errors, selection('2024-03-15', '2024-03-16'))).toEqual([
    { text: 'Lost', type: 'b', count: 4 },
    { text: 'Found', type: 'a', count: 1 },
  ]);
});

// By 16 April, 00:00, 15 of 30 days are over: 10 / 15 * 15 gives another 10. At the first moment
// no time has passed, and the answer is 0 instead of a division by zero.
test('what is to be expected grows with the time that is left', () => {
  const bucket = { date: day('2024-04-01'), value: 10, split: {} };
  const noon = new Date('2024-04-16T00:00');
  expect(getPrognosisValue(bucket, 'Y-m', day('2024-04-16'), noon)).toBeCloseTo(10);
  expect(getPrognosisValue(bucket, 'Y-m', day('2024-04-01'), noon), 'the first moment').toBe(0);
  expect(getPrognosisValue(bucket, 'Y-m-d', day('2024-04-16'), noon)).toBeUndefined();
});
