/*
 * Checks the limits: a booking that ends exactly when it would come again may still repeat, but
 * one minute more takes the daily choice away.
 */
import { expect, test } from 'vitest';
import { getRepeatOptions } from './repeat-options.ts';

test.each([
  ['2024-06-15T10:00', '2024-06-16T10:00', [0, 11, 12]],
  ['2024-06-15T10:00', '2024-06-16T10:01', [0, 12]],
  ['2024-06-15T10:00', '2024-06-22T10:00', [0, 12]],
  ['2024-06-15T10:00', '2024-06-24T10:00', [0]],
])('a booking from %s to %s is over before it comes again: %j', (from, to, expected) => {
  expect(getRepeatOptions(new Date(from), new Date(to)).map(({ value }) => value)).toEqual(expected);
});
