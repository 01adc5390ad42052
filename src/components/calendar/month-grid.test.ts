/*
 * Checks the day and week arithmetic of `MonthGrid` on real months: how many whole weeks it spans,
 * that no day is lost or doubled when clocks change, and how a period is cut into week parts.
 * Results are compared as written days or as plain numbers.
 */
import { afterEach, describe, expect, it, vi } from 'vitest';
import { formatDate } from '../../core/dates.ts';
import { MonthGrid } from './month-grid.ts';

const SUNDAY = 0;
const MONDAY = 1;
const write = (day?: Date): string => (day ? formatDate(day, 'Y-m-d') : '');

// Puts the time zone back, so that no test runs in the zone of the one before.
afterEach(() => vi.unstubAllEnvs());

describe('the weeks around a month', () => {
  it.each([
    // month, week start, first and last day, weeks of the month before, of the month and of the next one
    ['2021-02', MONDAY, '2020-12-28', '2021-04-04', [5, 4, 5]],
    ['2021-02', SUNDAY, '2020-12-27', '2021-04-03', [6, 5, 5]],
    ['2026-08', MONDAY, '2026-06-29', '2026-10-04', [5, 6, 5]],
    ['2026-01', MONDAY, '2025-12-01', '2026-03-01', [5, 5, 5]],
  ])('%s, week start %i', (month, weekStart, first, last, weeks) => {
    const grid = new MonthGrid(new Date(`${month}-15T12:00`), weekStart);
    expect([write(grid.days[0]), write(grid.days.at(-1))]).toEqual([first, last]);
    // January 2021 begins on a Friday: with weeks from Sunday, 5 days before it and its own 31
    // make 36, thus 6 weeks.
    expect(([-1, 0, 1] as const).map((neighbour) => grid.countWeeks(neighbour))).toEqual(weeks);
    const start = grid.firstWeek(0) * 7;
    expect(grid.days.slice(start, start + 7).map(write)).toContain(`${month}-01`);
  });

  it.each(['Europe/Berlin', 'America/Sao_Paulo'])('has every day once when the clocks change in %s', (zone) => {
    // The zone must be set before any date is built, since local dates are read in it.
    vi.stubEnv('TZ', zone);
    // In 2018 the clocks of São Paulo went from midnight to one.
    const { days } = new MonthGrid(new Date(2018, 10, 4), MONDAY);
    // UTC has no clock changes, so these days are counted independently of the zone. The length
    // comes from the grid itself and isn't checked here.
    const expected = Array.from(days, (_, index) => new Date(Date.UTC(2018, 9, 1 + index)).toISOString().slice(0, 10));
    expect(days.map(write)).toEqual(expected);
  });
});

describe('a period', () => {
  const cut = (from: string, to: string): unknown[] => {
    vi.stubEnv('TZ', 'Europe/Berlin');
    // Its first week begins on 26 January. On Sunday, 29 March, the clocks change.
    const grid = new MonthGrid(new Date(2026, 2, 1), MONDAY);
    return grid.cutIntoWeeks(new Date(from), new Date(to)).map((part) => [part.week, part.from, part.to]);
  };

  it('keeps to the hours that the clock shows, also on the day that is an hour shorter', () => {
    expect(cut('2026-03-28T12:00', '2026-03-30T12:00')).toEqual([
      [8, 5.5, 7],
      [9, 0, 0.5],
    ]);
    expect(cut('2026-03-29T06:00', '2026-03-29T18:00')).toEqual([[8, 6.25, 6.75]]);
  });

  it('that ends at midnight takes nothing of the next week', () => {
    // The end is day 63, where week 9 would begin, so the loop stops after week 8.
    expect(cut('2026-03-28T00:00', '2026-03-30T00:00')).toEqual([[8, 5, 7]]);
  });

  it('is seen as far as the weeks go', () => {
    expect(cut('2025-12-01T00:00', '2026-01-27T06:00')).toEqual([[0, 0, 1.25]]);
    expect(cut('2026-05-02T12:00', '2026-07-01T00:00')).toEqual([[13, 5.5, 7]]);
    // Ending just as the first week begins leaves nothing to show.
    expect(cut('2025-12-01T00:00', '2026-01-26T00:00')).toEqual([]);
  });
});
