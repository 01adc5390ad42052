/*
 * Checks how amounts, distances, shares and recurring dates are calculated and written, mostly as
 * tables of input and expected result. Formatting depends on shared state: the locale in
 * `App.config` and the currency list, both set anew before each test, so a test that changes the
 * locale leaves nothing behind. With an empty locale the marks passed to `formatMoney` count; with
 * one set, the locale's own marks win.
 */
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest';
import { App } from './app.ts';
import { AppCodes } from './codes.ts';
import { formatDate } from './dates.ts';
import {
  formatMoney,
  getAverage,
  getDistanceOf2Points,
  getFormattedSplit,
  getMonthInterval,
  getNiceDistance,
  getSplitValue,
} from './numbers.ts';

beforeEach(() => {
  App.config.localIdentifier = '';
  // Code 1 is the sole currency, so code 9 below finds no symbol and the amount stands alone.
  AppCodes.setCurrencyCodes({ currencies: [{ code: '1', symbol: '€', exchange: 1 }] });
});
afterEach(() => {
  vi.unstubAllEnvs();
});

// The sign is taken before rounding, so -0.001 keeps its minus. Cutting zeros needs at least one
// decimal place: without that condition 100 at 0 places would lose its last digit and become 10.
// NaN as the number of decimals falls back to 2.
test.each<[Parameters<typeof formatMoney>, string]>([
  [[1234.5], '1.234,50'],
  [[1234567.891, 2, '.', ','], '1,234,567.89'],
  [[-1234.5, 1], '-1.234,5'],
  [[-0.001], '-0,00'],
  [[1.005], '1,01'],
  [[42.5 * 0.35], '14,88'],
  [[12, 2, ',', '.', true], '12'],
  [[12.5, 2, ',', '.', true], '12,50'],
  [[100, 0, ',', '.', true], '100'],
  [[12, 2, ',', '.', true, 1], '12\u00a0€'],
  [[12, 2, ',', '.', false, 9], '12,00'],
  [[0.5, Number.NaN], '0,50'],
  [['12.5'], '12,50'],
  [['free'], 'free'],
  [[''], ''],
])('writes %j as %s', (args, expected) => {
  expect(formatMoney(...args)).toBe(expected);
});

test.each([
  ['de-DE', '1.234,50', '12'],
  ['en-US', '1,234.50', '12'],
  ['fr-FR', '1\u202f234,50', '12'],
  ['de_DE', '1.234,50', '12'], // no language tag: the given marks serve
])('writes amounts in the locale %s', (locale, amount, cut) => {
  App.config.localIdentifier = locale;
  expect([formatMoney(1234.5), formatMoney(12, 2, '.', ',', true)]).toEqual([amount, cut]);
});

// Formats are cached per locale and decimals for the whole module, so this needs a locale that no
// other test here uses; otherwise the count would be 0.
test('makes one number format for 10,000 amounts', () => {
  App.config.localIdentifier = 'es-ES';
  let made = 0;
  class Counted extends Intl.NumberFormat {
    constructor(...args: ConstructorParameters<typeof Intl.NumberFormat>) {
      super(...args);
      made++;
    }
  }
  vi.stubGlobal('Intl', Object.create(Intl, { NumberFormat: { value: Counted } }));
  for (let amount = 0; amount < 10_000; amount++) formatMoney(amount);
  vi.unstubAllGlobals();
  expect(made).toBe(1);
});

// Rounding comes before splitting, so 2.996 carries into the whole part: 3.00 gives 3 and "00".
test.each([
  [2.996, [3, '00']],
  [5.5, [5, '50']],
  [7, [7, '00']],
  [0.05, [0, '05']],
  [1.005, [1, '01']],
  [Number.NaN, [0, '00']],
])('splits %d', (value, expected) => {
  expect(getSplitValue(value)).toEqual(expected);
});

test('splits an amount for large type, with the marks of one and the same language', () => {
  // Each tag becomes a bar, so two bars mark the border between neighbouring spans. The escaped
  // unit survives because its angle brackets are entities by then.
  const parts = (...args: Parameters<typeof getFormattedSplit>): string =>
    getFormattedSplit(...args).html.replace(/<[^>]+>/g, '|');
  expect(parts(1234.5, { afterText: '<€>' })).toBe('|1.234||,||50||\u00a0&lt;€&gt;|');
  expect(parts(1234.5, { precision: 0 })).toBe('|1.234|');
  App.config.localIdentifier = 'en-US';
  expect(parts(1234.5)).toBe('|1,234||.||50|');
  App.config.localIdentifier = 'de-DE';
  expect(parts(1234.5)).toBe('|1.234||,||50|');
});

test('measures distances on the globe', () => {
  const berlin = [52.52, 13.405] as const;
  const paris = [48.8566, 2.3522] as const;
  expect(getDistanceOf2Points(...berlin, ...paris, true)).toBeCloseTo(877.5, 0);
  expect(getDistanceOf2Points(...berlin, ...paris)).toBe('> 500km');
  expect(getDistanceOf2Points(...berlin, ...paris, { withDistanceIndicator: false })).toBe('500km');
  expect(getDistanceOf2Points(...berlin, 52.52, 13.4052)).toBe('< 50m');
});

// A bound belongs to the next step: 0.05 is not below 0.05, so it becomes "< 100m".
test.each([
  [0.04, '< 50m'],
  [0.05, '< 100m'],
  [0.5, '< 1km'],
  [499, '< 500km'],
  [500, '> 500km'],
])('rounds %d km to %s', (kilometres, expected) => {
  expect(getNiceDistance(kilometres)).toBe(expected);
});

test.each([
  [
    [
      [10, 30],
      [2, 2],
    ],
    [0.375, 0.625],
  ],
  [
    [
      [0, 0],
      [3, 1],
    ],
    [0.75, 0.25],
  ],
  [[[0, 0]], [0.5, 0.5]],
  [[[null, 5, undefined]], [0, 1, 0]],
])('averages the shares of %j', (rows, expected) => {
  expect(getAverage(rows)).toEqual(expected);
});

describe.each(['Europe/Berlin', 'America/New_York'])('monthly series in %s', (zone) => {
  const date = (value: string): Date => new Date(`${value}T08:30:00`);

  // Steps count from the start, not from the previous date: January 31 plus two months is March
  // 31, although one month gave February 28. Intervals 0 and 7 stand for no months, so the start
  // comes back even before the limit.
  test.each<[string, number | string, string | undefined, number | undefined, string]>([
    ['2023-01-31', 1, '2023-02-15', undefined, '2023-02-28'],
    ['2023-01-31', '1', '2023-03-15', undefined, '2023-03-31'],
    ['2024-02-29', 4, '2025-01-01', undefined, '2025-02-28'],
    ['2024-02-29', 4, '2027-03-01', undefined, '2028-02-29'],
    ['2023-10-15', 2, '2024-04-16', undefined, '2024-07-15'],
    ['2024-01-15', 3, undefined, undefined, '2024-01-15'],
    ['2024-01-15', 3, undefined, 2, '2025-01-15'],
    ['2024-01-15', 0, '2025-01-01', 3, '2024-01-15'],
    ['2024-01-15', 7, '2025-01-01', undefined, '2024-01-15'],
  ])('from %s by interval %s to %s, %s steps: %s', (start, interval, limit, leastSteps, expected) => {
    // The zone must be set before `date` runs, because a time without an offset is read as local
    // time.
    vi.stubEnv('TZ', zone);
    const next = getMonthInterval(date(start), interval, limit === undefined ? undefined : date(limit), leastSteps);
    expect(formatDate(next, 'Y-m-d H:i')).toBe(`${expected} 08:30`);
  });
});
