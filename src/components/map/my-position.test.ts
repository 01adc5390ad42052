/*
 * Checks getMyPosition with a fake phone, a storage in memory and fake controllers, so that each
 * test decides on the permission, the user's answer and what the phone finds. The helper ask turns
 * the callback into a promise of a plain pair or false. Results are also read from App.config,
 * where getMyPosition keeps the position and the country, which is why beforeEach clears both. The
 * last two tests turn to the simulated walk that takes the place of the phone's answer.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { registerFake } from '../../base/testing/registry-fake.ts';
import { App } from '../../core/app.ts';
import { AppCodes } from '../../core/codes.ts';
import { useDevice } from '../../core/device/device.ts';
import { setLocalConfig } from '../../core/local-config.ts';
import { PermissionHelper } from '../../core/permissions.ts';
import { StoreLocalStorage } from '../../core/storage.ts';
import { FakeDevice } from '../../core/testing/fake-device.ts';
import { MemoryStorage } from '../../core/testing/memory-storage.ts';
import * as timeZones from '../../core/time-zones.ts';
import { getMyPosition, type MyPositionOptions } from './my-position.ts';
import { getRandomGeo, simulatedWalk, switchRandomDirection } from './simulated-walk.ts';

const HERE = { latitude: 47.37, longitude: 8.54 };
/**
 * Error codes of the Geolocation API: 1 for a denied permission, 2 for a position that is
 * unavailable. Given as the phone's position, they make it fail.
 */
const REFUSED = 1;
const NOT_FOUND = 2;

const send = vi.fn();
const showMessages = vi.fn();
let phone: FakeDevice;

beforeEach(() => {
  vi.restoreAllMocks();
  vi.stubGlobal('localStorage', new MemoryStorage());
  send.mockClear();
  showMessages.mockClear();
  registerFake('controllerApp', { send });
  registerFake('controllerInstructions', { showMessages });
  phone = new FakeDevice();
  useDevice(phone);
  setLocalConfig('vexa', {});
  Object.assign(App.config, { userConfig: { p: [50, 7] }, myPosition: undefined, myLocation: undefined });
});

/**
 * The callback comes after the spread, so it wins over one in the options. A false position passes
 * through as false.
 */
function ask(options: MyPositionOptions): Promise<[number, number] | false> {
  return new Promise((resolve) =>
    getMyPosition({ ...options, callback: (position) => resolve(position && [position.lat(), position.lng()]) }),
  );
}

const PERMISSIONS = 'vexa.com.app.config.devicePermission';
const allow = (): void => StoreLocalStorage.setItem(PERMISSIONS, { geo: true });
/**
 * Holds for the next question only. The first button grants the permission, the second declines.
 */
const answerQuestion = (index: 0 | 1) =>
  showMessages.mockImplementationOnce(({ messages: [message] }) => message.buttonConfig[index].callback());

test('without the permission it answers where the user was last, and asks nobody', async () => {
  expect(await ask({ report: true })).toEqual([50, 7]);
  App.config.userConfig!.p = null;
  expect(await ask({})).toBe(false);
  // Even with report nothing is sent: only readDevice does that, and without the permission it is
  // not reached.
  expect([phone.calls, send.mock.calls, showMessages.mock.calls]).toEqual([[], [], []]);
  // Still from the first call, since an unknown position is not kept.
  expect(App.config.myPosition).toEqual({ lat: 50, lng: 7 });
});

test('asks for the permission, then finds the position and reports it', async () => {
  phone.position = HERE;
  answerQuestion(0);
  expect(await ask({ ask: true, report: true })).toEqual([47.37, 8.54]);
  expect(send).toHaveBeenCalledExactlyOnceWith(
    expect.objectContaining({ url: 'userData', params: { action: 'position', lat: 47.37, lng: 8.54 } }),
  );
  // The position found while the permission was asked for is handed to readDevice, which then
  // leaves the phone alone.
  expect(phone.calls, 'it may not be found for a second time').toHaveLength(1);
  answerQuestion(1);
  // With the permission still stored, no question would come, and the phone would answer instead.
  StoreLocalStorage.removeItem(PERMISSIONS);
  expect(await ask({ ask: true })).toBe(false);
});

test.each([
  ['somebody who asked for it', { ask: true }, 1],
  ['nobody who has other plans', { ask: { notifyOnDecline: false } }, 0],
  ['nobody in the background', {}, 0],
])('a phone without a position tells %s', async (_name, options, messages) => {
  const tell = vi.spyOn(PermissionHelper, 'showPermissionDeniedMessage');
  // With the permission given, readDevice gets ask as it stands. After a question it would get
  // true instead, and notifyOnDecline would be lost.
  allow();
  for (const error of [REFUSED, NOT_FOUND]) {
    phone.position = error;
    expect(await ask(options)).toBe(false);
  }
  expect(tell).toHaveBeenCalledTimes(2 * messages);
});

test('knows the country by the clock, and looks it up once', async () => {
  AppCodes.setCurrencyCodes({
    currCountries: ['DE', 'CH'].map((countryCode) => ({ countryCode, code: 1, symbol: '', exchange: 1 })),
  });
  const zone = vi.spyOn(timeZones, 'deviceZone').mockReturnValue('Europe/Zurich');
  allow();
  phone.position = HERE;
  await ask({});
  // myLocation is only filled while it is empty, so the new zone must not show in the result.
  zone.mockReturnValue('Europe/Berlin');
  await ask({});
  expect(App.config.myLocation).toEqual({ country: { countryName: 'Switzerland', countryNameShort: 'CH' } });
});

test('for developers the position wanders, and the service hears nothing of it', async () => {
  setLocalConfig('vexa', { randomGeo: true });
  allow();
  // Makes the first call store its starting point, from which the second moves on. Without it,
  // both could give the same point.
  simulatedWalk.randomMovement = true;
  const [first, second] = [await ask({ report: true }), await ask({ report: true })];
  // simulatedWalk is shared by the whole module and beforeEach doesn't reset it.
  simulatedWalk.randomMovement = false;
  expect(first).not.toEqual(second);
  expect(send).not.toHaveBeenCalled();
});

test('the walk never turns right back', () => {
  // Each row starts from the directions the row before has left, so their order matters. From row
  // to row at most one sign changes; if both did, the walk would go back the way it came.
  for (const [random, directions] of [
    [0.3, ['+', '+']],
    [0.8, ['+', '+']],
    [0.6, ['-', '+']],
    [0.1, ['-', '+']],
  ] as const) {
    vi.spyOn(Math, 'random').mockReturnValue(random);
    switchRandomDirection();
    expect(simulatedWalk.randomDirectons).toEqual(directions);
  }
  simulatedWalk.randomSpeed = 2;
  // The directions are still minus and plus from the last row. The longitude grows by 0.0002,
  // while the latitude ends 0.0002 below 10 and not below 10.00049.
  const { lat, lng } = getRandomGeo(10.00049, 20);
  expect([lat, lng]).toEqual([expect.closeTo(9.9998, 6), expect.closeTo(20.0002, 6)]);
});
