import { afterEach, expect, test, vi } from 'vitest';
import { HOUR } from '../base/clock.ts';
import { writeDaysUntil, writeLength, writeTimeUntil } from './lengths.ts';
import { loadTexts } from './testing/texts.ts';

afterEach(() => {
  vi.unstubAllEnvs();
  vi.restoreAllMocks();
});

/** In the night to 31 March the clock skips an hour. */
test.each([
  ['2024-03-30T00:00', '2024-04-01T00:00', '2 days'],
  ['2024-03-30T12:00', '2024-03-31T12:00', '23 hours'],
])('from %s to %s it is %s', (from, to, expected) => {
  vi.stubEnv('TZ', 'Europe/Berlin');
  loadTexts();
  expect(writeLength(new Date(from), new Date(to))).toBe(expected);
});

test('what is still to come is told from one moment, and later today is today', () => {
  loadTexts();
  const noon = new Date(2027, 2, 1, 12).getTime();
  // A clock that goes on between two looks at it.
  let looks = 0;
  vi.spyOn(Date, 'now').mockImplementation(() => noon + looks++);
  expect(writeTimeUntil(new Date(noon + 2 * HOUR))).toBe('in 2 hours');
  expect(writeDaysUntil(new Date(noon + 2 * HOUR))).toBe('today');
});
