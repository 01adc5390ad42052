/*
 * Checks how the contacts controller reads the device, matches addresses to accounts and keeps the
 * former contacts when a read fails. Fakes stand in the registry for the controllers that send
 * requests and show messages, so requests collect in an array and messages can be counted. The
 * `contacts` object outlasts a test, so both tests begin with `initComponent`, which empties it
 * and takes up what is in storage.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { lookup } from '../base/registry.ts';
import { registerFake } from '../base/testing/registry-fake.ts';
import { answerRequest, type ServerRequest } from '../base/testing/requests.ts';
import { until } from '../base/testing/until.ts';
import { useDevice } from '../core/device/device.ts';
import { StoreLocalStorage } from '../core/storage.ts';
import { FakeDevice } from '../core/testing/fake-device.ts';
import { MemoryStorage } from '../core/testing/memory-storage.ts';
import { contacts } from './contacts.ts';

let phone: FakeDevice;
let requests: ServerRequest[];
/**
 * Shared by both tests; `clearAllMocks` sets its count back after each.
 */
const showMessages = vi.fn();

beforeEach(() => {
  vi.stubGlobal('localStorage', new MemoryStorage());
  phone = new FakeDevice();
  useDevice(phone);
  requests = [];
  registerFake('controllerApp', { send: (request) => requests.push(request) });
  registerFake('controllerInstructions', { showMessages });
});
afterEach(() => {
  vi.clearAllMocks();
  vi.unstubAllGlobals();
});

/**
 * Two addresses make two entries with the same id.
 */
const anna = { name: { givenName: 'Anna' }, emails: [{ value: 'anna@example.org' }, { value: 'a@work.example' }] };

/** Reads the contacts again; answers what came of it, with the service's answer if it is asked. */
async function sync(reply: Parameters<typeof answerRequest>[1] = {}): Promise<boolean> {
  const outcome = vi.fn<(success: boolean) => void>();
  lookup('controllerContacts').sync({ force: true, callback: outcome });
  // A failed read calls back without any request, while a successful one sends a request first.
  // Waiting for the sum covers both ways.
  await until(() => expect(requests.length + outcome.mock.calls.length).toBeGreaterThan(0));
  // Taking the request out leaves the array empty, so the next sync doesn't mistake it for its
  // own.
  if (requests.length > 0) answerRequest(requests.pop(), reply);
  return outcome.mock.calls[0]![0];
}

test('each address of a contact is an entry, and learns whose account it is', async () => {
  StoreLocalStorage.setItem('serverContacts', [{ email: 'a@work.example', userCode: 5, picture: null }]);
  lookup('controllerContacts').initComponent();
  // The first contact has no name and the second no address, so neither gives an entry. Anna keeps
  // id 2, her place in the device's list.
  phone.contacts = [{ emails: [{ value: 'nameless@example.org' }] }, { name: { familyName: 'Berg' } }, anna];
  const entry = { id: 2, name: 'Anna' };
  const work = { ...entry, email: 'a@work.example', userCode: '5' };

  expect(await sync({ success: false })).toBe(false);
  expect(contacts.deviceContacts, 'known from the last time').toEqual([{ ...entry, email: 'anna@example.org' }, work]);

  const object = [{ email: 'anna@example.org', userCode: 7, picture: 'a.jpg' }];
  expect(await sync({ object })).toBe(true);
  const known = { ...entry, email: 'anna@example.org', userCode: '7', picture: 'a.jpg' };
  expect(contacts.deviceContacts?.[0]).toEqual(known);
  // The service's answer replaces the stored list as a whole.
  expect(StoreLocalStorage.getItem('serverContacts')).toEqual(object);
});

test('the contacts before stay when there are too many now, or when the user refuses', async () => {
  lookup('controllerContacts').initComponent();
  // The limit counts contacts, not addresses: 1000 pass, although they give 2000 entries, and 1001
  // don't.
  phone.contacts = Array(1000).fill(anna);
  expect(await sync({ object: [] })).toBe(true);
  phone.contacts = Array(1001).fill(anna);
  expect(await sync()).toBe(false);
  phone.contacts = undefined;
  expect(await sync()).toBe(false);
  // One message for the excess and one for the refusal, which `sync` reports because it wasn't
  // called with `silent`.
  expect(showMessages).toHaveBeenCalledTimes(2);
  // Both failed reads return before the entries are replaced, so the 2000 of the first one remain.
  expect(contacts.deviceContacts).toHaveLength(2000);
});
