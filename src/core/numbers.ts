import { today } from '../base/clock.ts';
import type { Code } from '../base/code.ts';
import { type Markup, markup } from '../base/markup.ts';
import { App } from './app.ts';
import { AppCodes } from './codes.ts';
import { addMonths } from './days.ts';
import { getDistanceFromLatLonInKm } from './distance.ts';
import { logError } from './log.ts';
import { decimalMark, writeNumber, writeNumberInLocale } from './number-format.ts';

/**
 * An amount as text: in the number format of the user's locale, or with the given marks when none is known. With
 * `cutZeros` 12,00 is 12; with a currency its symbol follows on the same line. A text that holds no number comes back as
 * it is.
 */
export function formatMoney(
  value: number | string,
  decimals?: number,
  decimalSeparator = ',',
  thousandsSeparator = '.',
  cutZeros = false,
  currencyCode?: Code | null,
): string {
  const number = toNumber(value);
  if (Number.isNaN(number)) return String(value);
  const places = Number.isFinite(decimals) ? Math.abs(decimals as number) : 2;
  let written = writeNumberHere(number, places, { decimal: decimalSeparator, thousands: thousandsSeparator });
  if (cutZeros && places > 0 && written.endsWith('0'.repeat(places))) written = written.slice(0, -places - 1);
  const symbol = currencyCode ? AppCodes.getCurrencySymbol(currencyCode, '') : '';
  return symbol ? `${written}\u00a0${symbol}` : written;
}

/** An amount with its cents, as almost everything shows it; hours and distances, too. */
export function writeAmount(value: number | string, currencyCode?: Code | null): string {
  return formatMoney(value, 2, '.', ',', false, currencyCode);
}

/** Prices that are compared: 12, not 12.00. */
export function writePrice(value: number): string {
  return formatMoney(value, 2, '.', ',', true);
}

function toNumber(value: number | string): number {
  return typeof value === 'string' && value.trim() === '' ? Number.NaN : Number(value);
}

function writeNumberHere(value: number, decimals: number, marks: { decimal: string; thousands: string }): string {
  const locale = App.config.localIdentifier;
  if (locale) {
    try {
      return writeNumberInLocale(value, decimals, locale);
    } catch (error) {
      logError(`Numbers can't be written for the locale "${locale}": ${error}`);
    }
  }
  return writeNumber(value, decimals, marks);
}

/** The whole part of an amount and its cents, two digits. */
export function getSplitValue(value: number | string): [whole: number, cents: string] {
  const number = toNumber(value);
  if (!Number.isFinite(number)) return [0, '00'];
  const [whole, cents] = writeNumber(number, 2, { decimal: '.', thousands: '' }).split('.');
  return [Number(whole), cents as string];
}

export interface SplitOptions {
  /** 0 leaves the cents out. */
  precision?: number;
  /** A currency symbol, a unit or "%". */
  afterText?: string;
}

/** An amount for large type: whole part, cents and unit, each to be styled. */
export function getFormattedSplit(value: number | string, { precision, afterText }: SplitOptions = {}): Markup {
  const [whole, cents] = getSplitValue(value);
  const fraction =
    precision === undefined || precision > 0
      ? markup`<span class="currency">${decimalMark(App.config.localIdentifier)}</span><span class="currency">${cents}</span>`
      : '';
  const unit = afterText ? markup`<span class="currency">\u00a0${afterText}</span>` : '';
  return markup`<span>${formatMoney(whole, 0)}</span>${fraction}${unit}`;
}

export interface DistanceOptions {
  /** False leaves the "<" or ">" out. */
  withDistanceIndicator?: boolean;
  /** The kilometres as a number. */
  exactMessurement?: boolean;
}

/** The distance between two positions in degrees: kilometres when exact, else a rounded text such as "< 5km". */
export function getDistanceOf2Points(
  latitude1: number,
  longitude1: number,
  latitude2: number,
  longitude2: number,
  options: true | (DistanceOptions & { exactMessurement: true }),
): number;
export function getDistanceOf2Points(
  latitude1: number,
  longitude1: number,
  latitude2: number,
  longitude2: number,
  options?: false | (DistanceOptions & { exactMessurement?: false }),
): string;
export function getDistanceOf2Points(
  latitude1: number,
  longitude1: number,
  latitude2: number,
  longitude2: number,
  options: boolean | DistanceOptions = {},
): number | string {
  const { exactMessurement, withDistanceIndicator } =
    typeof options === 'object' ? options : { exactMessurement: options, withDistanceIndicator: true };
  const kilometres = getDistanceFromLatLonInKm(latitude1, longitude1, latitude2, longitude2);
  if (exactMessurement) return kilometres;
  return getNiceDistance(Math.round(kilometres * 100) / 100, withDistanceIndicator);
}

const DISTANCE_STEPS = [0.05, 0.1, 0.2, 0.3, 0.4, 0.5, 1, 5, 10, 50, 100, 150, 200, 300, 500];

/** The next step above a distance in kilometres: "< 50m", "> 500km". */
export function getNiceDistance(kilometres: number, withSign = true): string {
  const step = DISTANCE_STEPS.find((bound) => kilometres < bound);
  const bound = step ?? 500;
  const distance = bound < 1 ? `${Math.round(bound * 1000)}m` : `${bound}km`;
  return withSign ? `${step ? '<' : '>'} ${distance}` : distance;
}

/** Months from one date of a recurring cost to the next, by its interval. */
const INTERVAL_MONTHS = [0, 1, 3, 6, 12];

/**
 * The first date of a monthly, quarterly, half-yearly or yearly series that isn't before the limit and lies at least
 * `leastSteps` steps after the start.
 */
export function getMonthInterval(
  start: Date,
  interval: Code | null | undefined,
  limit = new Date(1980, 1, 1),
  leastSteps = 0,
): Date {
  if (interval === undefined || interval === null || interval === '') {
    logError('getMonthInterval has not interval!');
    return today();
  }
  const months = INTERVAL_MONTHS[Number(interval)] ?? 0;
  let date = new Date(start);
  for (let step = 1; months > 0 && (date < limit || step <= leastSteps); step++) date = addMonths(start, step * months);
  return date;
}

/**
 * One share per member out of several measures, such as the distances driven and the hours booked: the average of
 * the member's shares of each. Every row holds one measure, the members in the same order.
 */
export function getAverage(rows: (number | null | undefined)[][]): number[] {
  const members = rows[0] ?? [];
  const measures = rows
    .map((row) => ({ row, sum: row.reduce<number>((total, value) => total + (value ?? 0), 0) }))
    .filter(({ sum }) => sum !== 0);
  if (measures.length === 0) return members.map(() => 1 / members.length);
  return members.map(
    (_, index) => measures.reduce((share, { row, sum }) => share + (row[index] ?? 0) / sum, 0) / measures.length,
  );
}
