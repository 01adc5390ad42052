/*
 * Plays through log-in, sign-up, confirmation and the first screen in a browser, with a test
 * client in place of the server. Its answers are keyed by the action of the request, and an action
 * without an entry succeeds. The tests then look at the recorded requests, messages and opened
 * views, and at App.config and the local storage. Config, device and clock are shared by the whole
 * page, so they are set back around each test.
 */
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest';
import { until } from '../base/testing/until.ts';
import { App } from '../core/app.ts';
import { buildSettings } from '../core/build-settings.ts';
import { BrowserDevice } from '../core/device/browser-device.ts';
import { useDevice } from '../core/device/device.ts';
import { StoreLocalStorage } from '../core/storage.ts';
import { FakeDevice } from '../core/testing/fake-device.ts';
import { client, press, showScreen, type } from '../toolkit/testing/screen.ts';
import { ViewConfirmation } from './confirmation.ts';
import { ViewWebWelcome } from './landing.ts';
import { ViewWelcomeWeb } from './log-in-screen.ts';

const ACCOUNTS = 'vexa.com.app.ac';
const email = 'mia@example.org';
/**
 * The aid serves in place of a password when a phone logs in to this account.
 */
const remembered = { uid: email, aid: 'token', authBy: 2 };

beforeEach(() => {
  client.answers = {};
  // Without this, a status or an account left by one test would be taken for a log-in by the next.
  Object.assign(App.config, { appStatus: 0, aid: undefined, uid: undefined });
});
afterEach(() => {
  // Both the device and the clock are global; a fake one left in place would carry over into the
  // tests that follow.
  useDevice(new BrowserDevice());
  vi.useRealTimers();
});

describe('the log-in form', () => {
  // Inputs without a name are left out, so only the real form fields are compared.
  const seenFields = (screen: ViewWelcomeWeb): string[] =>
    [...screen.el.querySelectorAll('input')].map(({ name }) => name).filter(Boolean);

  // Only unreadable data is removed from the storage. Accounts that the server refuses or doesn't
  // know are merely not shown and stay stored.
  test.each([
    ['unreadable', 'nonsense', {}, true],
    ['refused', [remembered], { success: false }, false],
    ['unknown to the service', [remembered], { users: [] }, false],
  ])('stands alone when the remembered accounts are %s', async (_, ac, answer, isRemoved) => {
    StoreLocalStorage.setItem(ACCOUNTS, ac);
    client.answers = { getUsers: answer };
    const screen = showScreen(ViewWelcomeWeb, { mode: 'signIn', ac });
    await until(() => expect(seenFields(screen)).toEqual(['email', 'password']));
    expect(screen.el.querySelector('.ux-text-spacer')).toBeNull();
    expect(StoreLocalStorage.getItem(ACCOUNTS) === undefined).toBe(isRemoved);
  });

  // The server gives the pause in seconds, the clock counts milliseconds: 12 becomes 12,000, and
  // without a value the pause is 5,000.
  test.each([
    [undefined, 5000],
    [12, 12_000],
  ])('tells of a failure after a pause (%s s)', async (timeout, pause) => {
    vi.useFakeTimers();
    client.answers = { weblogin: { success: false, timeout } };
    showScreen(ViewWelcomeWeb, { mode: 'signIn' });
    type('email', email);
    type('password', 'abc');
    press('Log in');
    // Up to the end of the pause there must be no message; 100 ms later it has to be there.
    await vi.advanceTimersByTimeAsync(pause);
    expect(client.messages).toEqual([]);
    await vi.advanceTimersByTimeAsync(100);
    expect(client.messages).toMatchObject([{ title: 'That didn’t work' }]);
    expect(client.requests).toMatchObject([{ action: 'weblogin', email, pw: 'abc', enc: false }]);
  });

  test.each([
    ['weblogin', { noAnswer: true }],
    ['weblogin', { responseInvalid: true }],
    ['init', { noAnswer: true }],
  ])('blames no password when "%s" isn’t answered (%j)', async (action, answer) => {
    // The computed key comes last and replaces the first entry in the weblogin rows. In the init
    // row the log-in itself succeeds and only the next step fails.
    client.answers = { weblogin: { aid: 'token' }, [action]: { success: false, ...answer } };
    showScreen(ViewWelcomeWeb, { mode: 'signIn' });
    type('email', email);
    type('password', 'abc');
    press('Log in');
    await until(() => expect(client.messages).toMatchObject([{ title: 'No answer' }]));
    // Even a token that was already received must not remain when the log-in wasn't completed.
    expect(App.config.aid).toBeUndefined();
  });

  test('a phone logs in to a remembered account without a password, a browser asks for it', async () => {
    // A function, so that the two screens don't share one config object.
    const viewConfig = () => ({ mode: 'signIn', ac: [remembered], acUsers: [{ email, name: 'Mia', aid: 'token' }] });
    showScreen(ViewWelcomeWeb, viewConfig());
    press('Mia');
    await until(() => expect(client.shown).toMatchObject([{ view: 'panelAcLogin', viewConfig: { email } }]));

    // From here on the same tap happens on a phone. The stored token is sent as pw with enc true,
    // whereas a typed password goes with enc false.
    useDevice(new FakeDevice());
    client.answers = { weblogin: { aid: 'token' } };
    showScreen(ViewWelcomeWeb, viewConfig());
    press('Mia');
    await until(() => expect(client.startApp).toHaveBeenCalledOnce());
    expect(client.requests).toMatchObject([
      { action: 'weblogin', email, pw: 'token', enc: true },
      { action: 'init', email },
    ]);
  });

  // The name comes from the entry with code 0 in the loaded data. An empty one leads to status 11,
  // the status of a new user without a profile, and "Mia" leads straight to 2.
  test.each([
    ['', 11],
    ['Mia', 2],
  ])('whoever has no name yet is asked for it after the log-in: "%s"', async (name, status) => {
    client.answers = { weblogin: { aid: 'token' }, init: { sync: { data: [{ code: 0, object: { name } }] } } };
    showScreen(ViewWelcomeWeb, { mode: 'signIn' });
    type('email', email);
    type('password', 'abc');
    press('Log in');
    await until(() => expect(client.startApp).toHaveBeenCalledOnce());
    expect(App.config.appStatus).toBe(status);
  });

  test('a sign-up is kept for a restart without anything secret', async () => {
    // The code comes in with the config and the password is typed, so both are at hand when the
    // form is stored.
    showScreen(ViewWelcomeWeb, { mode: 'signOn', confirmationCode: '123' });
    type('email', email);
    type('password', 'secret');
    type('passwordRepeat', 'secret');
    press('Sign up');
    await until(() => expect(client.shown).toMatchObject([{ view: 'panelConfirmation', viewConfig: { email } }]));
    // toEqual allows no further key, so a stored password or code would make this fail.
    expect(StoreLocalStorage.getItem('vexa.com.app.config')).toEqual({
      mode: 'signOn',
      email,
      rememberPassword: false,
    });
    // Searches the whole storage, in case something secret was written under another key.
    expect([App.config.appStatus, JSON.stringify(localStorage)]).toEqual([1, expect.not.stringMatching(/secret|123/)]);
  });
});

// The flag is hasCode: only somebody who still has a valid code is taken to the confirmation.
test.each([
  [false, []],
  [true, [{ view: 'panelConfirmation', viewConfig: { email } }]],
])(
  'after too many codes it is said at once when the next one comes; a good one (%s) can be entered',
  async (hasCode, shown) => {
    // nextCode is in seconds, so 7200 is told as 2 hours. The timeout of 60 would be a pause of a
    // minute if it were applied; the message has to come without it.
    client.answers = { add: { success: false, nextCode: 7200, hasCode, timeout: 60 } };
    showScreen(ViewWelcomeWeb, { mode: 'signOn' });
    for (const [field, value] of [
      ['email', email],
      ['password', 'secret'],
      ['passwordRepeat', 'secret'],
    ] as const)
      type(field, value);
    press('Sign up');
    await until(() => expect(client.messages).toMatchObject([{ text: expect.stringContaining('in 2 hours') }]));
    expect(client.shown).toMatchObject(shown);
    // The password isn't handed on with the view config, so the confirmation has to ask for it.
    expect(JSON.stringify(client.shown)).not.toContain('secret');
  },
);

describe('the confirmation', () => {
  const form = { mode: 'signOn', email, rememberPassword: false };
  // Hands the code straight to the view and bypasses its fields, so the password has to be in the
  // config.
  const confirm = (viewConfig: object, code: string): void => {
    const screen = showScreen(ViewConfirmation, viewConfig);
    screen.onConfirmationInput(code);
  };

  test('takes the password again after a restart', async () => {
    // The form holds no password, which is why there is a password field to type into.
    showScreen(ViewConfirmation, form);
    type('password', 'secret');
    type('code', '007');
    press('Confirm');
    await until(() => expect(client.startApp).toHaveBeenCalledOnce());
    expect(client.requests).toMatchObject([{ action: 'confirm', confirmationCode: '007', pw: 'secret', email }]);
  });

  test('asks for a password that is missing or wrong', async () => {
    vi.useFakeTimers();
    client.answers = { confirm: { success: false, status: 'password' } };
    // With a password in the config the screen starts without that field. It is added only after
    // the refusal, and the later typing relies on it.
    showScreen(ViewConfirmation, { ...form, password: 'another' });
    type('code', '007');
    press('Confirm');
    // Jumps over the five seconds during which the form stays blocked after a refusal.
    await vi.advanceTimersByTimeAsync(5100);
    // The password has been emptied by now, so this press brings a message but no request.
    press('Confirm');
    await vi.advanceTimersByTimeAsync(100);
    expect(client.messages).toMatchObject([
      { text: expect.stringContaining('isn’t the one') },
      { text: expect.stringContaining('enter the password') },
    ]);
    client.answers = {};
    type('password', 'secret');
    press('Confirm');
    await vi.advanceTimersByTimeAsync(100);
    // Three presses but two requests: the one without a password was stopped before sending.
    expect(client.requests.map(({ pw }) => pw)).toEqual(['another', 'secret']);
  });

  // A sign-up falls from status 1 back to 0, while a logged-in user keeps 2. Both are taken back
  // one view.
  test.each([
    ['a sign-up', 1, false, 0],
    ["a logged-in user's new password", 2, true, 2],
  ] as const)('ends %s when the code is no longer valid', async (_, appStatus, inAppChange, expected) => {
    App.config.appStatus = appStatus;
    client.answers = { confirm: { success: false, status: 'invalid', count: 3 } };
    confirm({ ...form, password: 'secret', inAppChange }, '123');
    await until(() => expect(client.messages).toMatchObject([{ title: 'Code no longer valid' }]));
    expect([client.goBack.mock.calls.length, App.config.appStatus]).toEqual([1, expected]);
  });

  test.each([
    ['a browser as it was told', new BrowserDevice(), [false, true]],
    ['a phone always', new FakeDevice(), [true, true]],
  ])('%s remembers the account', async (_, device, expected) => {
    useDevice(device);
    const isRemembered: unknown[] = [];
    for (const rememberPassword of [false, true]) {
      // Without this the second round would find the call of the first and read autoLogin before
      // its own confirmation was through.
      client.startApp.mockClear();
      confirm({ ...form, password: 'secret', rememberPassword }, '123');
      await until(() => expect(client.startApp).toHaveBeenCalledOnce());
      isRemembered.push(App.config.autoLogin);
    }
    expect(isRemembered).toEqual(expected);
  });

  // The confirmation succeeds here too, but inAppChange turns the entry into a log-out, so the app
  // must not be started.
  test('a new password of a logged-in user ends the log-in', async () => {
    confirm({ ...form, password: 'secret', inAppChange: true }, '123');
    await until(() => expect(client.logout).toHaveBeenCalledOnce());
    expect(client.startApp).not.toHaveBeenCalled();
  });
});

describe('the first screen', () => {
  // Both values are noted before any test changes them, so that afterEach can restore them.
  const { publicWebAddress } = buildSettings;
  const address = location.href;
  afterEach(() => {
    Object.assign(buildSettings, { publicWebAddress });
    history.replaceState(null, '', address);
  });

  // The page's own origin gives no link, as it would lead back to where the visitor is; an address
  // elsewhere does.
  test.each([
    ['', false],
    [location.origin, false],
    ['https://korvalta.example/', true],
  ])('leads whoever is invited to more about Korvalta only where there is more (%s)', (site, isLinked) => {
    Object.assign(buildSettings, { publicWebAddress: site });
    // Makes the page look as if it was opened through an invitation, without reloading it. This
    // has to happen before the screen is shown.
    history.replaceState(null, '', '?i=abc');
    showScreen(ViewWebWelcome);
    press('What is Korvalta?');
    expect(client.messages[0]?.text).toContain('who owes whom');
    expect(client.messages[0]?.text.includes('<a ')).toBe(isLinked);
  });
});
