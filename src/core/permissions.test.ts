/*
 * Plays through the questions for position and contacts with a fake phone, in-memory storage and
 * fake controllers. Messages land in `shown` instead of on a screen, and a test answers them by
 * pressing their buttons. What follows is read from three places: the calls the phone received,
 * the remembered answers and the arguments of `callback`. Storage, phone and messages are new for
 * each test, while the shared mocks are cleared after it.
 */
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest';
import { registerFake } from '../base/testing/registry-fake.ts';
import { until } from '../base/testing/until.ts';
import { useDevice } from './device/device.ts';
import type { InstructionMessage, MessageButton } from './instruction-message.ts';
import { PermissionHelper, type Permissions } from './permissions.ts';
import { StoreLocalStorage } from './storage.ts';
import { FakeDevice } from './testing/fake-device.ts';
import { MemoryStorage } from './testing/memory-storage.ts';

let phone: FakeDevice;
let shown: InstructionMessage[];
const callback = vi.fn();
const sync = vi.fn();

beforeEach(() => {
  vi.stubGlobal('localStorage', new MemoryStorage());
  phone = new FakeDevice();
  useDevice(phone);
  shown = [];
  registerFake('controllerInstructions', {
    // One message or a list may come; both end up flat in `shown`.
    showMessages: ({ messages }) => shown.push(...[messages].flat()),
    hideMessage: vi.fn(),
  });
  // This `sync` never answers by itself; a test calls the callback it was given.
  registerFake('controllerContacts', { sync });
});
afterEach(() => {
  vi.clearAllMocks();
  vi.unstubAllGlobals();
});

/** Presses a button of the last message; 0 is the first. */
const press = (index: number): void => {
  const buttons = shown.at(-1)?.buttonConfig as MessageButton[];
  buttons[index]?.callback?.(undefined as never);
};
/**
 * The key must equal the one in `permissions.ts`, or the helper would see no earlier answer.
 */
const remember = (answers: Permissions): void =>
  StoreLocalStorage.setItem('vexa.com.app.config.devicePermission', answers);

describe('the position', () => {
  // Only error code 1 is a refusal; code 3 still counts as granted. The last column counts
  // messages: the question, and after a refusal also the notice that access was denied.
  test.each([
    ['a position', { latitude: 1, longitude: 2 }, true, 1],
    ['no fix', 3, true, 1],
    ['a refusal', 1, false, 2],
  ])('a yes and %s', async (_, position, granted, messages) => {
    phone.position = position;
    expect(PermissionHelper.handleLocationPermission({ callback })).toBe(false);
    expect(phone.calls).toEqual([]);
    press(0);
    // The callback is the last step of the request, after storing and the notice, so the checks
    // below need no waiting of their own.
    await until(() => expect(callback.mock.lastCall?.[0]).toBe(granted));
    expect(PermissionHelper.getPermissions()).toEqual({ geo: granted });
    expect(shown).toHaveLength(messages);
  });

  test('a no asks the phone for nothing and is not remembered', () => {
    PermissionHelper.handleLocationPermission({ callback });
    press(1);
    expect(callback).toHaveBeenCalledWith(false);
    expect([phone.calls, PermissionHelper.getPermissions()]).toEqual([[], {}]);
  });

  test('nobody waits for the answer to a question that was closed', async () => {
    PermissionHelper.handleLocationPermission({ callback });
    const addListener = (_event: string, close: () => void): void => close();
    // The listener is called as soon as it is added, which acts out closing the question without
    // pressing a button.
    shown[0]?.onCreateCallback?.({ addListener } as never);
    await until(() => expect(callback).toHaveBeenCalledExactlyOnceWith(false));
  });

  test('once granted it is simply there; once refused the phone is asked without a question', async () => {
    remember({ geo: true });
    expect(PermissionHelper.handleLocationPermission({ callback })).toBe(true);
    expect(callback).not.toHaveBeenCalled();
    expect(PermissionHelper.handleLocationPermission({ callback, callCallbackOnTrue: true })).toBe(true);
    expect(callback).toHaveBeenCalledWith(true);

    remember({ geo: false });
    phone.position = 1;
    // With `alert: false` a known refusal leads to neither a question nor a request, so the last
    // callback value is still the earlier `true` and the wait below can't succeed too soon.
    expect(PermissionHelper.handleLocationPermission({ callback, alert: false })).toBe(false);
    expect(phone.calls).toEqual([]);
    PermissionHelper.handleLocationPermission({ callback });
    await until(() => expect(callback.mock.lastCall?.[0]).toBe(false));
    expect(shown.map(({ title }) => title?.ui)).toEqual(['decline']);
    press(0);
    expect(phone.calls.at(-1)).toEqual(['openSystemSettings']);
  });
});

test('the contacts are asked for until they have once reached the service', () => {
  // Each pair holds the result of the sync and the total of questions so far. The first failure is
  // stored as `false`, so the second round asks again; after its success the third syncs at once
  // and the total stays 2.
  for (const [success, questions] of [
    [false, 1],
    [true, 2],
    [true, 2],
  ] as const) {
    PermissionHelper.handleContactsPermission({ callback });
    if (!PermissionHelper.getPermissions().contacts) press(0);
    expect(shown).toHaveLength(questions);
    sync.mock.lastCall?.[0].callback(success);
    expect(callback).toHaveBeenLastCalledWith(success);
  }
  expect(sync).toHaveBeenCalledTimes(3);
});
