import { App } from './app.ts';

/**
 * Reads an amount as people write it: "12,5", "1.234,50", "1 234.50", "-3". The last sign that separates is the
 * decimal one, unless it stands there more than once: then it groups thousands. A text that isn't a number answers
 * nothing.
 */
export function parseAmount(written: string): number | undefined {
  const plain = toPlainNumber(written);
  return plain === '' ? undefined : Number(plain);
}

/** An amount as a field shows it for typing on: with the decimal sign of the user's device and without groups. */
export function writeAmount(amount: number | string): string {
  const plain = typeof amount === 'string' ? toPlainNumber(amount) : String(amount);
  return plain.replace('.', App.config.localDecimalSeperator);
}

/** "1.234,50" is "1234.50"; what isn't a number is empty. */
function toPlainNumber(written: string): string {
  const compact = written.replace(/[\s'’]/g, '').replace('−', '-');
  const separators: string[] = compact.match(/[.,|]/g) ?? [];
  const last = separators.at(-1);
  const isDecimal = last !== undefined && separators.indexOf(last) === separators.length - 1;
  const point = isDecimal ? compact.lastIndexOf(last) : compact.length;
  const whole = compact.slice(0, point).replace(/[.,|]/g, '');
  const decimals = compact.slice(point + 1);
  if (!/^-?\d*$/.test(whole) || !/^\d*$/.test(decimals) || !/\d/.test(whole + decimals)) return '';
  return decimals ? `${whole}.${decimals}` : whole;
}
