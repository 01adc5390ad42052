import { App } from './app.ts';
import { toLatinDigits } from './number-format.ts';

/** Thousands are grouped by threes, and never behind a zero: "0,500" is a half. */
const ONE_GROUP = /^-?[1-9]\d{0,2}[.,]\d{3}$/;
/** What stands before the decimal sign: digits, or full groups of them with one and the same sign between. */
const WHOLE = /^-?(\d*|[1-9]\d*([.,|])\d{3}(\2\d{3})*)$/;

/** What is pasted may bring its currency along: "12,50 €", "CHF 12.50", "-$3". */
const CURRENCY = '(?:[A-Z]{0,2}\\p{Sc}|[A-Z]{3}|kr\\.?|zł|Kč|Fr\\.?)';
const CURRENCY_BEFORE = new RegExp(`^([-−]?)${CURRENCY}(?=[-−\\s\\d.,])\\s*`, 'u');
const CURRENCY_BEHIND = new RegExp(`\\s*${CURRENCY}$`, 'u');

/** The sign before the dash is the decimal one, also in "1.200.-". */
const NO_CENTS = /(\d)[.,][-–—−]{1,2}$/;

/**
 * Reads an amount as people write it: "12,5", "12.5", "1.234,50", "1 234.50", "-3". The last sign that separates is the
 * decimal one, unless it stands there more than once: then it groups thousands. So does the one that isn't the decimal
 * sign of the user's device in "1,234". A sign typed twice, or once too often at the end, means nothing: "12,,5", "5.99.".
 * A dash stands for no cents: "3,-". A text that isn't a number answers nothing.
 */
export function parseAmount(written: string): number | undefined {
  const plain = readTyped(written);
  return plain === '' ? undefined : Number(plain);
}

/** What was typed as `writeForTyping` shows it. */
export function tidyAmount(written: string): string {
  return showPlain(readTyped(written));
}

/**
 * An amount as a field shows it for typing on: with the decimal sign of the user's device and without groups. A text
 * keeps its decimals: "62.40".
 */
export function writeForTyping(amount: number | string): string {
  return showPlain(typeof amount === 'string' ? toPlainNumber(amount) : String(amount));
}

function showPlain(plain: string): string {
  return plain.replace('.', App.config.localDecimalSeperator);
}

function readTyped(written: string): string {
  const typed = toLatinDigits(written)
    .replace(/[\u200e\u200f\u061c]/g, '')
    .replaceAll('٫', App.config.localDecimalSeperator)
    .replaceAll('٬', '’')
    .trim()
    .replace(CURRENCY_BEFORE, '$1')
    .replace(CURRENCY_BEHIND, '')
    .replace(NO_CENTS, '$1|00')
    .replace(/([.,])\1+/g, '$1')
    .replace(/[.,]+$/, '');
  const isGrouped = ONE_GROUP.test(typed) && !typed.includes(App.config.localDecimalSeperator);
  return toPlainNumber(isGrouped ? typed.replace(/[.,]/, '') : typed);
}

/** "1.234,50" is "1234.50"; what isn't a number is empty. */
function toPlainNumber(written: string): string {
  const compact = written.replace(/[\s'’]/g, '').replace('−', '-');
  const separators: string[] = compact.match(/[.,|]/g) ?? [];
  const last = separators.at(-1);
  const isDecimal = last !== undefined && separators.indexOf(last) === separators.length - 1;
  const point = isDecimal ? compact.lastIndexOf(last) : compact.length;
  const grouped = compact.slice(0, point);
  const whole = grouped.replace(/[.,|]/g, '');
  const decimals = compact.slice(point + 1);
  if (!WHOLE.test(grouped) || !/^\d*$/.test(decimals) || !/\d/.test(whole + decimals)) return '';
  return decimals ? `${whole}.${decimals}` : whole;
}
