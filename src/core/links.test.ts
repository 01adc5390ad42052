/*
 * Drives UniversalLinks through both ways a link can arrive, the page's address in a browser and a
 * device event on a phone, and checks what reaches the registered fakes. Address, log-in status
 * and active home list are set step by step, since a link is followed only when they all allow it.
 * The page is a stub whose address follows history.replaceState, so location shows whether a link
 * is done with. The fakes are shared by the tests: their calls are cleared after each one, their
 * behaviour stays.
 */
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest';
import { registerFake } from '../base/testing/registry-fake.ts';
import { answerRequest, type ServerRequest } from '../base/testing/requests.ts';
import { App } from './app.ts';
import { setAppStatus } from './app-status.ts';
import { BrowserDevice } from './device/browser-device.ts';
import { useDevice } from './device/device.ts';
import { UniversalLinks } from './links.ts';
import { memoryLog } from './log.ts';
import { FakeDevice } from './testing/fake-device.ts';
import { MemoryStorage } from './testing/memory-storage.ts';

const PAGE = 'https://korvalta.example/app';
/**
 * Both flags are set, so an accepted invitation to pub47 opens the item at once. A code such as
 * ext9 finds nothing here and ends in the message about a pending request.
 */
const items = [{ itemCode: 47, itemCodePublic: 'pub47', invitation_accepted: true, request_accepted: true }];
const showView = vi.fn();
const instructions = { showMessages: vi.fn(), hideMessage: vi.fn() };
const synchronize = vi.fn<(request: ServerRequest) => void>();
const addHistory = vi.fn();
/**
 * Runs the opening step at once; without that, showView and addHistory would see none of the calls
 * made inside it.
 */
const leaveFor = vi.fn((open: () => void) => open());

beforeEach(() => {
  vi.stubGlobal('localStorage', new MemoryStorage());
  // A new event target for each test, so popstate listeners of earlier tests hear nothing.
  vi.stubGlobal('window', new EventTarget());
  vi.stubGlobal('history', {
    replaceState: (_state: unknown, _title: string, url: string) => openPage(url),
  });
  registerFake('controllerViews', { showView });
  registerFake('controllerInstructions', instructions);
  registerFake('viewport', { onItemtap: vi.fn(), leaveFor });
  registerFake('StoreViewHistory', { add: addHistory });
  registerFake('TreeStore', {
    itemList: items,
    synchronize,
    getItem: (code: string, field: 'itemCodePublic') => items.find((item) => item[field] === code),
  });
  useDevice(new BrowserDevice());
  App.config.pausing = false;
  setAppStatus(0);
  // Otherwise init() would return at once and neither read the new address nor listen to the new
  // window.
  UniversalLinks.initialized = false;
});
afterEach(() => {
  vi.clearAllMocks();
  vi.unstubAllGlobals();
});

function openPage(address: string): void {
  const { href, origin, pathname } = new URL(address);
  vi.stubGlobal('location', { href, origin, pathname });
}

/**
 * The address has to come first, because init() copies location.href into globalURL.
 */
function start(address: string): void {
  openPage(address);
  UniversalLinks.init();
}

describe('a link in the address of the page', () => {
  test('waits for the log-in and the home list, is followed once and leaves the address', () => {
    start(`${PAGE}?i=ext9&item=pub47&tid=5`);
    UniversalLinks.handleLink();
    setAppStatus(2);
    UniversalLinks.handleLink();
    expect(synchronize).not.toHaveBeenCalled();
    // Status 2 alone wasn't enough, as homeIsActive was still false. This call follows the waiting
    // link itself; i goes before item, and tid is only sent along. The next handleLink() finds the
    // bare page address, hence a single request.
    UniversalLinks.onHomeActive();
    UniversalLinks.handleLink();
    expect(synchronize).toHaveBeenCalledOnce();
    const request = synchronize.mock.lastCall?.[0];
    expect(request).toMatchObject({
      url: 'itemUserData',
      params: { action: 'accept', itemCodeExternal: 'ext9', tid: '5' },
    });
    expect(showView).not.toHaveBeenCalled();
    expect(location.href).toBe(PAGE);

    expect(instructions.showMessages).toHaveBeenCalledOnce();
    answerRequest(request);
    expect(instructions.hideMessage.mock.lastCall?.[0]).toMatchObject({ id: 'itemInvitation' });
    expect(instructions.showMessages).toHaveBeenCalledTimes(2);
  });

  // The number counts the message shown while accepting, so 1 means that no other followed it.
  test.each([
    ['somebody else must accept', 'ext9', { success: true }, 2, undefined],
    ['the user is a member already', 'pub47', { success: true }, 1, 'panelItem'],
    ['nobody answers', 'ext9', { success: false, responseInvalid: true }, 2, undefined],
    ['the service refuses and explains it', 'ext9', { success: false }, 1, undefined],
  ])('an invitation, when %s', (_case, code, answer, messages, view) => {
    setAppStatus(2);
    start(`${PAGE}?i=${code}`);
    UniversalLinks.onHomeActive();
    answerRequest(synchronize.mock.lastCall?.[0], answer);
    expect(instructions.showMessages).toHaveBeenCalledTimes(messages);
    // Without a call the whole chain gives undefined, which is what the cases without a view
    // expect.
    expect(showView.mock.lastCall?.[0].view).toBe(view);
  });

  test('after a log-out it waits for the next user', () => {
    setAppStatus(2);
    start(PAGE);
    UniversalLinks.onHomeActive();
    // Leaving status 2 takes homeIsActive back, so the link set next is kept but not followed.
    setAppStatus(0);
    UniversalLinks.setGlobalURL(`${PAGE}?item=pub47`);
    UniversalLinks.handleLink();
    expect(showView).not.toHaveBeenCalled();
  });

  test.each([
    ['item=pub47', 'panelItem'],
    ['item=nowhere', undefined],
    ['view=notificationEmail', 'panelSubNotification'],
    ['view=other', undefined],
    ['tid=5', undefined],
  ])('%s shows %s and is done with', (query, view) => {
    setAppStatus(2);
    start(`${PAGE}?${query}`);
    UniversalLinks.onHomeActive();
    expect(showView.mock.lastCall?.[0].view).toBe(view);
    expect(leaveFor).toHaveBeenCalledTimes(view ? 1 : 0);
    // Only an item is added to the view history directly; the notice settings hand their way back
    // to openView().
    expect(addHistory).toHaveBeenCalledTimes(view === 'panelItem' ? 1 : 0);
    expect(UniversalLinks.getGlobalURL()).toBe(PAGE);
  });

  test.each([
    ['it was followed', '?i=ext9', 2, ''],
    ['the page was loaded anew since', '', 2, ''],
    ['it waits for the log-in', '?i=ext9', 0, '?i=ext9'],
  ] as const)('leaves the address of an older state, too, unless it still waits: %s', (_case, query, status, left) => {
    setAppStatus(status);
    start(PAGE + query);
    if (status === 2) UniversalLinks.onHomeActive();
    // Plays the step back to an older state. Its address without the query is PAGE: when globalURL
    // is PAGE too, nothing waits and the query goes. In the last case globalURL still holds
    // ?i=ext9, so the address stays.
    openPage(`${PAGE}?i=ext9`);
    window.dispatchEvent(new Event('popstate'));
    expect(location.href).toBe(PAGE + left);
  });

  test('a log-in by address survives it, and is never in the log', () => {
    setAppStatus(2);
    start(`${PAGE}?autoLogin=k9x7&item=pub47`);
    UniversalLinks.onHomeActive();
    // The item is gone, but the log-in stays for a reload. handleLink() logs the full address, so
    // the log has to mask the value.
    expect(location.href).toBe(`${PAGE}?autoLogin=k9x7`);
    expect(memoryLog.records.map(({ data }) => data.message).join()).not.toContain('k9x7');
  });
});

test('a link that reaches a phone is followed with the next resume', () => {
  const phone = new FakeDevice();
  useDevice(phone);
  setAppStatus(2);
  UniversalLinks.init();
  UniversalLinks.onHomeActive();
  // The event only stores the link. Following it takes a later handleLink(), and that one stops
  // while the app is pausing.
  phone.fireEvent('universalLink', { url: `${PAGE}?item=pub47` });
  expect(showView).not.toHaveBeenCalled();
  App.config.pausing = true;
  UniversalLinks.handleLink();
  expect(showView).not.toHaveBeenCalled();
  App.config.pausing = false;
  UniversalLinks.handleLink();
  expect(showView).toHaveBeenCalledOnce();
});
