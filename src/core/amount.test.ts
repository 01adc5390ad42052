import { expect, test } from 'vitest';
import { parseAmount, writeAmount } from './amount.ts';
import { App } from './app.ts';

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
  ['', undefined],
  ['-', undefined],
  [',', undefined],
  ['1-2', undefined],
  ['12 €', undefined],
  ['1e5', undefined],
])('the amount "%s" is %s', (written, amount) => {
  expect(parseAmount(written)).toBe(amount);
});

test('a field shows the decimals as they were typed, with the sign of the device', () => {
  App.config.localDecimalSeperator = ',';
  expect(['1.234,50', '62.40', 'abc', 0.5].map(writeAmount)).toEqual(['1234,50', '62,40', '', '0,5']);
});
