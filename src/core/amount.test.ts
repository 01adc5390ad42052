/*
 * Checks how typed or pasted amounts are read, and how they are written back into a field. The
 * decimal sign lives in the shared `App.config`, so a test that sets it also sets it for those
 * that follow.
 */
import { expect, test } from 'vitest';
import { parseAmount, tidyAmount, writeForTyping } from './amount.ts';
import { App } from './app.ts';

// Runs with the default sign ".". In "1.000.00" the point stands twice and so must group
// thousands, but "00" is no group of three: undefined. "5.99." loses its last point first and
// stays 5.99.
test.each([
  ['12', 12],
  ['12.5', 12.5],
  ['12,5', 12.5],
  ['-0,05', -0.05],
  ['−3', -3],
  [',5', 0.5],
  ['5,', 5],
  ['1.234,50', 1234.5],
  ['1,234.50', 1234.5],
  ['1.234.567', 1234567],
  ['1.234.567,8', 1234567.8],
  ['1\u202f234,50', 1234.5],
  ['1’234.50', 1234.5],
  // A slip of the finger never makes an amount larger.
  ['5.99.', 5.99],
  ['5,99.', 5.99],
  ['12,,50', 12.5],
  ['0.500,', 0.5],
  ['1.000.000,', 1000000],
  ['1.000.00', undefined],
  ['5,99.5', undefined],
  ['', undefined],
  ['-', undefined],
  [',', undefined],
  ['1-2', undefined],
  ['12,50 €', 12.5],
  ['€12.50', 12.5],
  ['-$3', -3],
  ['CHF\u00a01’234.50', 1234.5],
  ['Fr. 12.50', 12.5],
  ['12 Mio', undefined],
  ['3,-', 3],
  ['3.--', 3],
  ['1.200,-', 1200],
  ['1.200.-', 1200],
  ['1’200.– CHF', 1200],
  ['-3,—', -3],
  [',-', undefined],
  ['1 + 2', undefined],
  // Arabic, Persian, Bengali
  ['١٬٢٣٤٫٥٠', 1234.5],
  ['۱۲٫۵', 12.5],
  ['১২.৫০', 12.5],
  ['1e5', undefined],
])('the amount "%s" is %s', (written, amount) => {
  expect(parseAmount(written)).toBe(amount);
});

test.each([
  ['.', '1,234', 1234],
  ['.', '1.234', 1.234],
  [',', '1.234', 1234],
  [',', '1,234', 1.234],
  [',', '-12.500', -12500],
  [',', '1.234.', 1234],
  // No thousands are written like these.
  [',', '0.500', 0.5],
  [',', '.500', 0.5],
  [',', '1234.567', 1234.567],
])('where "%s" is the decimal sign, "%s" is %s', (sign, written, amount) => {
  App.config.localDecimalSeperator = sign;
  expect(parseAmount(written)).toBe(amount);
  // Tidying must not change the value: with ",", "1.234" becomes "1234", which reads as 1234
  // again.
  expect(parseAmount(tidyAmount(written))).toBe(amount);
});

test('a field shows the decimals as they were typed, with the sign of the device', () => {
  App.config.localDecimalSeperator = ',';
  // `writeForTyping` skips the rule for a single group: "1.234" stays a decimal here, where
  // `tidyAmount` would make it "1234".
  expect(['1.234,50', '62.40', 'abc'].map(tidyAmount)).toEqual(['1234,50', '62,40', '']);
  // A rate comes as a text with three decimals or more.
  expect(['62.40', '1.234', '1,234.500000', 'abc', 0.5].map(writeForTyping)).toEqual([
    '62,40',
    '1,234',
    '1234,500000',
    '',
    '0,5',
  ]);
});
