import { afterEach, expect, test, vi } from 'vitest';
import { writeLength } from './lengths.ts';
import { loadTexts } from './testing/texts.ts';

afterEach(() => void vi.unstubAllEnvs());

/** In the night to 31 March the clock skips an hour. */
test.each([
  ['2024-03-30T00:00', '2024-04-01T00:00', '2 days'],
  ['2024-03-30T12:00', '2024-03-31T12:00', '23 hours'],
])('from %s to %s it is %s', (from, to, expected) => {
  vi.stubEnv('TZ', 'Europe/Berlin');
  loadTexts();
  expect(writeLength(new Date(from), new Date(to))).toBe(expected);
});
