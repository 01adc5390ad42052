/*
 * Checks single ModelShares records without a store: where the occurrences of a series fall, what
 * lies between two dates, how costs are split and when two bookings count as equal. Series are
 * asked through getEntryBetween and getNextInterval, and the answers are written out in local
 * time, so the stubbed zone decides what the texts show. The clock is held because some questions
 * are asked without a date. Zone, clock and the member code in App.config are shared by the whole
 * process and are put back after each test.
 */
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest';
import { holdClock } from '../base/clock.ts';
import { App } from '../core/app.ts';
import { formatDate } from '../core/dates.ts';
import { ModelShares } from './booking.ts';

beforeEach(() => {
  vi.stubEnv('TZ', 'Europe/Berlin');
  holdClock(new Date('2024-06-15T12:00:00+02:00'));
});
// The split tests set myUserCode on the shared config; left there, it would reach into the tests
// that follow.
afterEach(() => {
  vi.unstubAllEnvs();
  holdClock();
  App.config.myUserCode = undefined;
});

const at = (text: string): Date => new Date(text.replace(' ', 'T'));
const written = (date?: Date): string => formatDate(date as Date, 'Y-m-d H:i');
/**
 * Passes on what isn't a list, so that an answer of true or false can be compared directly.
 */
const spans = (entries: unknown): unknown =>
  Array.isArray(entries) ? entries.map(({ data }) => `${written(data.fromDate)} - ${written(data.toDate)}`) : entries;

const DAILY = 11;
const WEEKLY = 12;

// Each row gives a series, the span asked for and the occurrences that start in it. The night into
// summer time lasts 5 hours and the one into winter time 7, yet both end at 04:00. The New York
// series stands at 09:00 there: 15:00 in Berlin, but 14:00 on 28 March, when only New York has
// summer time.
describe('a series keeps the times that its clock shows', () => {
  test.each([
    [
      'over midnight and into summer time',
      { fromDate: '2024-03-29 22:00', toDate: '2024-03-30 04:00', interval: DAILY },
      ['2024-03-30 00:00', '2024-04-01 00:00'],
      ['2024-03-30 22:00 - 2024-03-31 04:00', '2024-03-31 22:00 - 2024-04-01 04:00'],
    ],
    [
      'over midnight and into winter time',
      { fromDate: '2024-10-25 22:00', toDate: '2024-10-26 04:00', interval: DAILY },
      ['2024-10-26 00:00', '2024-10-28 00:00'],
      ['2024-10-26 22:00 - 2024-10-27 04:00', '2024-10-27 22:00 - 2024-10-28 04:00'],
    ],
    [
      'by whole days, the first one an hour short, until the third would start',
      { fromDate: '2024-03-31 00:00', toDate: '2024-04-01 00:00', interval: DAILY, interval_end: '2024-04-02 00:00' },
      ['2024-03-01 00:00', '2024-05-01 00:00'],
      ['2024-03-31 00:00 - 2024-04-01 00:00', '2024-04-01 00:00 - 2024-04-02 00:00'],
    ],
    [
      'in a zone that nobody knows: on the clock of the device',
      { fromDate: '2024-03-24 09:30', toDate: '2024-03-24 10:00', interval: WEEKLY, timezone: 'Atlantis/Capital' },
      ['2024-03-25 00:00', '2024-04-01 00:00'],
      ['2024-03-31 09:30 - 2024-03-31 10:00'],
    ],
    [
      'in New York, where summer time begins three weeks earlier',
      { fromDate: '2024-03-07 15:00', toDate: '2024-03-07 17:00', interval: WEEKLY, timezone: 'America/New_York' },
      ['2024-03-25 00:00', '2024-04-05 00:00'],
      ['2024-03-28 14:00 - 2024-03-28 16:00', '2024-04-04 15:00 - 2024-04-04 17:00'],
    ],
  ])('%s', (_, series, [from, to], expected) => {
    expect(spans(new ModelShares(series).getEntryBetween(at(from as string), at(to as string)))).toEqual(expected);
  });

  // The series starts at 08:00 in Berlin. After the change to winter time that is 07:00 UTC
  // instead of 06:00. Tokyo has no such change, so reckoning by the device would give 06:00 again.
  test('whatever the zone of the device', () => {
    vi.stubEnv('TZ', 'Asia/Tokyo');
    const series = new ModelShares({
      fromDate: '2024-10-26 06:00 UTC',
      toDate: '2024-10-26 08:00 UTC',
      interval: DAILY,
      timezone: 'Europe/Berlin',
    });
    const next = series.getNextInterval(new Date('2024-10-26T20:00Z'));
    expect(next).toMatchObject({
      data: { fromDate: new Date('2024-10-27T07:00Z'), toDate: new Date('2024-10-27T09:00Z') },
    });
  });
});

test('tells what lies between two dates', () => {
  const single = new ModelShares({ fromDate: '2024-06-10 08:00', toDate: '2024-06-10 18:00' });
  // Days 10 to 19 have an occurrence; the end at midnight shuts out the 20th.
  const series = single.copy({ interval: DAILY, interval_end: at('2024-06-20 00:00') });
  const ask = (record: ModelShares, from: string | undefined, to: string, overlap?: boolean): unknown =>
    spans(record.getEntryBetween(from ? at(`2024-06-${from}`) : undefined, at(`2024-06-${to}`), overlap));

  // The booking began at 08:00, so without overlap it doesn't lie in the span, and nothing comes
  // later.
  expect(ask(single, '10 12:00', '10 14:00')).toBe(false);
  expect(ask(single, '10 12:00', '10 14:00', true)).toEqual(['2024-06-10 08:00 - 2024-06-10 18:00']);
  // The end of the span is excluded: a start at exactly 08:00 counts as later.
  expect(ask(single, '09 00:00', '10 08:00')).toBe(true);
  // Without a first date the end of a booking is included: at 18:00 it is still found, a minute
  // later no more.
  expect(ask(single, undefined, '10 18:00')).toEqual(['2024-06-10 08:00 - 2024-06-10 18:00']);
  expect(ask(single, undefined, '10 18:01')).toBe(false);

  // The 12th began too early for this span, but the 13th is still to come.
  expect(ask(series, '12 12:00', '12 14:00')).toBe(true);
  expect(ask(series, '12 12:00', '12 14:00', true)).toEqual(['2024-06-12 08:00 - 2024-06-12 18:00']);
  expect(ask(series, '20 12:00', '25 00:00')).toBe(false);
  // A series asked for one moment answers with a lone occurrence instead of a list, so spans()
  // can't be used here.
  expect((series.getEntryBetween(undefined, at('2024-06-12 12:00')) as ModelShares).data.isGhost).toBe(true);
});

test('finds the next occurrence', () => {
  const friday = new ModelShares({ fromDate: '2024-05-31 18:00', toDate: '2024-06-02 18:00', interval: WEEKLY });
  const start = (record?: ModelShares | false): string => (record ? written(record.data.fromDate) : 'none');
  // It's Saturday, and what began yesterday runs until tomorrow.
  expect(start(friday.getNextInterval())).toBe('2024-06-14 18:00');
  // With both flags set the running occurrence of the 14th is passed over. Without them, as above,
  // it would be the answer.
  expect(start(friday.getNextBooking(at('2024-06-15 12:00'), true, true))).toBe('2024-06-21 18:00');
  // An occurrence that ends exactly at the given time is over, so the next Friday is found.
  expect(start(friday.getNextInterval(at('2024-06-16 18:00')))).toBe('2024-06-21 18:00');
  // A weekday that never comes doesn't keep it searching for ever.
  expect(friday.getNextInterval(at('2024-06-17 12:00'), true)).toBe(false);
  expect(friday.copy({ interval: 13 }).getNextInterval()).toBe(false);
});

describe('splits what a booking costs', () => {
  const booking = { userCode: 'A', fromDate: '2024-06-10 09:00', toDate: '2024-06-10 12:00', costsPer: 10 };
  // Three hours at 10 cost 30, which two members share: 15 each. The balance change is the
  // splitted value with its sign turned.
  const share = { splittedValue: 15, balanceChange: -15, savings: 15, realCosts: 15 };

  // A receiver gets the 30 credited. O takes no part and ends at plus 30, while A pays 15 and
  // receives 30, which leaves plus 15; its savings and real costs stay at 15. An empty list of
  // receivers still charges both members.
  test.each([
    [['O'], 30, { A: share, B: share, O: { splittedValue: -30, balanceChange: 30, savings: 0, realCosts: 0 } }],
    [['A'], 30, { A: { splittedValue: -15, balanceChange: 15, savings: 15, realCosts: 15 }, B: share }],
    [[], 30, { A: share, B: share }],
  ])('received by %j', (splitReceiver, totalRealCosts, split) => {
    // B is never the receiver, so the figures of the current member are the same in all three
    // rows.
    App.config.myUserCode = 'B';
    const { splitExplaination } = new ModelShares({ ...booking, split: ['A', 'B'], splitReceiver }).data;
    const mine = { mySplittedValue: 15, myBalanceChange: -15, mySavings: 15 };
    expect(splitExplaination).toEqual({ totalRealCosts, ...mine, split });
  });

  // Without a split the booker bears everything, and codes are kept as texts. As long as
  // splitReceiver is missing the balance stays at 0, unlike with an empty list. Shortening the
  // booking to one hour must bring 30 down to 10 for both sides.
  test('as soon as it is known who gets the money, and again with each change', () => {
    const record = new ModelShares({ ...booking, userCode: 47 });
    expect(record.data.split).toEqual(['47']);
    expect(record.getBalanceChange(47)).toBe(0);
    record.set('splitReceiver', ['9']);
    expect(record.getBalanceChange(47)).toBe(-30);
    record.set('toDate', at('2024-06-10 10:00'));
    expect(record.getBalanceChange('47')).toBe(-10);
    expect(record.getBalanceChange(9)).toBe(10);
  });
});

test('compares as the form needs it', () => {
  const booking = new ModelShares({ fromDate: '2024-06-10 09:00', toDate: '2024-06-10 12:00', split: [1, '2'] });
  // Neither the order of the split nor number against text makes a difference, and a changed price
  // doesn't either.
  expect(booking.equal(booking.copy({ split: ['2', 1], costsPer: 5 }))).toBe(true);
  // One change at a time, so that each of these fields must make a difference by itself.
  for (const change of [{ split: [1] }, { info: 'x' }, { interval: DAILY }, { interval_end: at('2024-07-01 00:00') }]) {
    expect(booking.equal(booking.copy(change))).toBe(false);
  }
});
