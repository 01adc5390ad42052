/*
 * Runs sample browsers through the platform functions by replacing the globals that they read, and
 * compares all four results at once. A row holds the user agent, its touch points and what is
 * expected: form factor, system, device and desktop mode, in that order.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { getDevice, getFormFactor, getSystem, isDesktopMode } from './platform.ts';

afterEach(() => vi.unstubAllGlobals());

test.each([
  ['Mozilla/5.0 (iPhone; CPU iPhone OS 17_4 like Mac OS X) Mobile/15E148', 5, ['phone', 'iOS', 'iOS', false]],
  ['Mozilla/5.0 (Macintosh; Intel Mac OS X 10_15_7) Version/17.4 Safari/605', 5, ['tablet', 'iOS', 'iOS', true]],
  ['Mozilla/5.0 (Macintosh; Intel Mac OS X 10_15_7) Chrome/124.0 Safari/537', 0, ['desktop', 'Mac', 'web', true]],
  [
    'Mozilla/5.0 (Linux; Android 14; Pixel 8) Chrome/124.0 Mobile Safari/537',
    5,
    ['phone', 'Android', 'Android', false],
  ],
  ['Mozilla/5.0 (Linux; Android 14; SM-X910) Chrome/124.0 Safari/537', 5, ['tablet', 'Android', 'Android', true]],
  ['Mozilla/5.0 (Windows NT 10.0; Win64; x64) Firefox/125.0', 10, ['desktop', 'Windows', 'web', true]],
  ['Mozilla/5.0 (X11; Linux x86_64) Firefox/125.0', 0, ['desktop', 'Linux', 'web', true]],
])('%s', (userAgent, maxTouchPoints, expected) => {
  vi.stubGlobal('navigator', { userAgent, maxTouchPoints });
  // Exactly DESKTOP_WIDTH, the smallest width that still counts, so only the phones give false.
  vi.stubGlobal('innerWidth', 700);
  expect([getFormFactor(), getSystem(), getDevice(), isDesktopMode()]).toEqual(expected);
});
