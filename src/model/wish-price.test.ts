/*
 * Checks that shares from 100 are rounded up to two digits: 1600 / 14 gives 120.
 */
import { expect, test } from 'vitest';
import { getPricePerPerson } from './wish-price.ts';

test.each([
  [100, 3, '33'],
  [1400, 14, '100'],
  [1600, 14, '120'],
  [2250, 7, '330'],
  [25_000_000, 2, '13,000,000'],
])('a wish for %i with %i people costs each of them %s', (price, persons, share) => {
  expect(getPricePerPerson(price, persons)).toBe(share);
});
