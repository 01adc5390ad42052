import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest';
import { holdClock } from '../base/clock.ts';
import { formatDate } from '../core/dates.ts';
import { ModelShares } from './booking.ts';

beforeEach(() => {
  vi.stubEnv('TZ', 'Europe/Berlin');
  holdClock(new Date('2024-06-12T12:00:00+02:00'));
});
afterEach(() => {
  vi.unstubAllEnvs();
  holdClock();
});

const day = (date?: Date): string => formatDate(date as Date, 'Y-m-d H:i');
const spans = (entries: unknown): string[] =>
  (entries as ModelShares[]).map(({ data }) => `${day(data.fromDate)} - ${day(data.toDate)}`);

describe('a series keeps the hours that its clock shows', () => {
  test.each([
    [
      'over midnight and into summer time',
      { fromDate: '2024-03-29 22:00', toDate: '2024-03-30 04:00', interval: 11 },
      ['2024-03-30 22:00 - 2024-03-31 04:00', '2024-03-31 22:00 - 2024-04-01 04:00'],
    ],
    [
      'whole days, the first one an hour short',
      { fromDate: '2024-03-31 00:00', toDate: '2024-04-01 00:00', interval: 11, interval_end: '2024-04-02 00:00' },
      ['2024-03-31 00:00 - 2024-04-01 00:00', '2024-04-01 00:00 - 2024-04-02 00:00'],
    ],
    [
      'weekly, without a zone and with one that nobody knows',
      { fromDate: '2024-03-24 09:30', toDate: '2024-03-24 10:00', interval: 12, timezone: 'Atlantis/Capital' },
      ['2024-03-31 09:30 - 2024-03-31 10:00'],
    ],
    [
      'booked in New York, where summer time began weeks before',
      { fromDate: '2024-03-07 15:00', toDate: '2024-03-07 17:00', interval: 12, timezone: 'America/New_York' },
      ['2024-03-28 14:00 - 2024-03-28 16:00', '2024-04-04 15:00 - 2024-04-04 17:00'],
    ],
  ])('%s', (_, booking, expected) => {
    const series = new ModelShares({ userCode: 47, ...booking });
    expect(spans(series.getEntryBetween(new Date(2024, 2, 28), new Date(2024, 3, 1, 23))).slice(0, 2)).toEqual(
      expected.filter((span) => span < '2024-04-02'),
    );
    expect(spans(series.getEntryBetween(new Date(2024, 2, 28), new Date(2024, 3, 5)))).toEqual(
      expect.arrayContaining(expected),
    );
  });

  test('into winter time, and for a viewer in another zone', () => {
    const data = { fromDate: '2024-10-26 06:00 UTC', toDate: '2024-10-26 08:00 UTC', interval: 11, timezone: 'Europe/Berlin' };
    const next = (): unknown => {
      const entry = new ModelShares(data).getNextInterval(new Date('2024-10-27T00:00:00Z'));
      return entry && [entry.data.fromDate, entry.data.toDate];
    };
    const expected = [new Date('2024-10-27T07:00:00Z'), new Date('2024-10-27T09:00:00Z')];
    expect(next()).toEqual(expected);
    vi.stubEnv('TZ', 'Asia/Tokyo');
    expect(next()).toEqual(expected);
  });
});
