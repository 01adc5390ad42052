/*
 * Covers the places where settings and small stored values come from: configuration lookup, local
 * entries, hints, the service's clock and addresses. All tests work on the one `App.config` and on
 * a stubbed local storage, and some leave changed values in the former, so each sets what it
 * depends on.
 */
import { afterEach, beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { holdClock } from '../base/clock.ts';
import { App } from './app.ts';
import { getDemoConfig } from './hints.ts';
import { getLocalConfig, setLocalConfig } from './local-config.ts';
import type { UserConfig } from './protocol.ts';
import { readServerTime, setServerTime } from './server-time.ts';
import { getConfig } from './settings.ts';
import { MandantConfig } from './tenant.ts';
import { MemoryStorage } from './testing/memory-storage.ts';
import { getUrl, URLHelper } from './urls.ts';

const user = { userCode: 7, name: 'Ann', toolbarDocked: 'bottom', formatDate: 'M/d/yy', demo: 1 } as UserConfig;

// Storage, user and tenant start afresh for each test; otherwise a hint shown or a time difference
// stored by one would change the next.
beforeEach(() => {
  vi.stubGlobal('localStorage', new MemoryStorage());
  App.config.userConfig = { ...user };
  MandantConfig.reset();
});
afterEach(() => holdClock());

// The user has 'bottom' for `toolbarDocked`, yet 'top' is expected, as that name is answered
// before any search. `isTrackingActive` is found one level down, inside `itemTracking`, and an
// unknown name gives null.
test.each([
  ['toolbarDocked', 'top'],
  ['formatDate', 'M/d/yy'],
  ['isTrackingActive', true],
  ['colorCosts', '#e9967a'],
  ['nowhere', null],
])('the setting %s is found where it stands', (name, expected) => {
  App.config.itemTracking.isTrackingActive = true;
  expect(getConfig(name)).toBe(expected);
});

test('the local configuration keeps each entry for itself', () => {
  setLocalConfig('panelItems', { sort: 'name' });
  setLocalConfig('vexa', { dev: true });
  expect(getLocalConfig('panelItems')).toEqual({ sort: 'name' });
  // An entry that was never set reads as an empty object, so callers can take members from it
  // directly.
  expect(getLocalConfig('itemForm')).toEqual({});
});

test('a hint is shown once, and only to those who want hints unless it is forced', () => {
  // The result true means that the hint is not to be shown. Asking also counts as showing: the
  // first call gives false, the second true.
  expect([getDemoConfig('first'), getDemoConfig('first')]).toEqual([false, true]);
  App.config.userConfig = { ...user, demo: 0 };
  expect([getDemoConfig('second'), getDemoConfig('second', '3.1', 'new')]).toEqual([true, false]);
  expect([getDemoConfig('third', '3.0', 'new'), getDemoConfig('third', undefined, true)]).toEqual([true, false]);
  App.config.userConfig = { ...user };
  // A tenant without hints has the same effect as a user without them, although this user has
  // `demo: 1`; forcing still gets through.
  MandantConfig.initConfig({ hasHints: 0 });
  expect([getDemoConfig('fourth'), getDemoConfig('fourth', undefined, true)]).toEqual([true, false]);
});

test('times of the service are read with the error of its clock, which is kept for a start without it', () => {
  vi.stubEnv('TZ', 'Europe/Berlin');
  onTestFinished(() => void vi.unstubAllEnvs());
  // The device shows 09:01:30 when the service says 09:00:00, so it is 90 seconds ahead, which is
  // 90,000 ms.
  holdClock(new Date(Date.UTC(2024, 2, 10, 9, 1, 30)));
  setServerTime('2024-03-10 09:00:00');
  expect(App.config.serverTimeDiff).toBe(90_000);
  // Before the clocks change and after it.
  for (const day of ['2024-03-10', '2024-07-10']) {
    // Berlin is one hour from universal time on the first day and two on the second. Neither may
    // shift the result: 23:30:00 plus 90 seconds is 23:31:30 on both.
    expect(readServerTime(`${day} 23:30:00`)).toEqual(new Date(`${day}T23:31:30Z`));
  }
  App.config.serverTimeDiff = 0;
  // Restores the 90,000 from storage after the value in memory was lost; the time passed in isn't
  // read in this case.
  setServerTime('', true);
  expect(App.config.serverTimeDiff).toBe(90_000);
});

test.each([
  ['countryCodes', true, false, '/app/1.8/countryCodes'],
  ['countryCodes', true, true, '/app/common/countryCodes'],
  ['kvi/item/1.jpg', true, false, '/kvi/item/1.jpg'],
  ['kvi/item/1.jpg', false, false, 'https://korvalta.example/kvi/item/1.jpg'],
  ['countryCodes', false, false, 'https://korvalta.example/app/1.8/countryCodes'],
])('%s, relative %s, common %s: %s', (path, serverRelativPath, common, expected) => {
  Object.assign(App.config, { server: 'korvalta.example/', serverRelativPath });
  expect(getUrl(path, common)).toBe(expected);
});

test.each([
  ['i', 'https://x/?a=1&i=a%20b%26c&view=items#i=no', 'a b&c'],
  ['view', 'https://x/?view=a&view=b#end', 'b'],
  ['i', 'https://x/?id=5', undefined],
  ['i', 'https://x/?i=%E0%A4%A', '%E0%A4%A'],
])('the parameter %s of %s', (name, address, expected) => {
  // A name must match in full, so `id` isn't taken for `i`, and what follows the `#` doesn't
  // count. The last of two equal names wins, and a value that can't be decoded comes back as it
  // stands.
  expect(URLHelper.get(name, address)).toBe(expected);
});
