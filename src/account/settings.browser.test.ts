/*
 * Shows the settings page with the real profile controller and a fake client, then checks what is
 * displayed, kept in the config and sent. Each test starts with a new user and screen. Where
 * client.answers is undefined, requests stay open until the test calls answer(), so several
 * changes can be under way at once.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import './profile-controller.ts';
import { Component } from '../base/component.ts';
import { registerFake } from '../base/testing/registry-fake.ts';
import { until } from '../base/testing/until.ts';
import { App } from '../core/app.ts';
import { AppCodes } from '../core/codes.ts';
import type { UserConfig } from '../core/protocol.ts';
import { AppRes } from '../core/texts.ts';
import type { Picker } from '../toolkit/picker.ts';
import { SelectField } from '../toolkit/select-field.ts';
import { answer, client, showScreen } from '../toolkit/testing/screen.ts';
import { ViewProfile } from './settings.ts';

const showNotice = vi.fn();
let screen: ViewProfile;
let user: UserConfig;

beforeEach(() => {
  client.answers = {};
  showNotice.mockClear();
  registerFake('menuToolbar', { create: () => Component.create() });
  AppCodes.setLanguageCodes([1, 2]);
  registerFake('controllerInAppNotification', { showMessages: showNotice, addListener: () => () => {} });
  user = {
    userCode: 7,
    name: 'Mia',
    picture: null,
    email: 'mia@example.org',
    inAppNotification: 0,
    formatTime: 'h:mm a',
  } as UserConfig;
  // The config holds the same object as `user`, so tests can read changes from it directly. It
  // must be set before the screen is shown, because the rows take their first values from it.
  Object.assign(App.config, { appStatus: 2, userConfig: user, formatDateAuto: 'd.M.yy', formatTimeAuto: 'HH:mm' });
  screen = showScreen(ViewProfile);
});

const field = (label: string): SelectField =>
  [...screen.descendants()].find((item) => item instanceof SelectField && item.label === label) as SelectField;

/** As the wheel does. */
function choose(label: string, value: unknown): void {
  const select = field(label);
  const picker: Picker = select.getPicker();
  // The event passes through the field to the page's own change listener, so the whole way to the
  // request is covered.
  picker.fireEvent('change', picker, { value });
}

test('a format holds at once and is sent once', () => {
  choose('Date format', 'M/d/yy');
  choose('Date format', 'M/d/yy');
  expect([App.config.formatDate, App.config.formatTime]).toEqual(['m/d/Y', 'g:i a']);
  // The empty pattern is stored as undefined, and the date format then follows formatDateAuto:
  // 'd.M.yy' becomes 'd.m.Y'.
  choose('Date format', '');
  expect([App.config.formatDate, user.formatDate]).toEqual(['d.m.Y', undefined]);
  expect(client.requests).toMatchObject([
    { config: 'formatDate', value: 'M/d/yy' },
    { config: 'formatDate', value: undefined },
  ]);
});

test('whoever switches notices on sees one', () => {
  const toggle = screen.el.querySelector<HTMLInputElement>('[aria-label="Notices in the app"]');
  toggle?.click();
  expect(user.inAppNotification).toBe(1);
  // Switching off sends a second request but shows no notice, hence one notice for two requests.
  toggle?.click();
  expect(showNotice).toHaveBeenCalledOnce();
  expect(client.requests.map(({ value }) => value)).toEqual([1, 0]);
});

test('what could not be saved goes back to what the service has', () => {
  const toggle = screen.el.querySelector<HTMLInputElement>('input[aria-label="Hints"]')!;
  client.answers = undefined;
  const refused = { success: false };
  toggle.click();
  toggle.click();
  toggle.click();
  expect([toggle.checked, user.demo]).toEqual([true, 1]);
  // The clicks set 1, 0 and 1 while three answers are due. The first two refusals only count down;
  // the third finds 1 in the config, puts back the missing value and tells the user once.
  for (let count = 0; count < 3; count++) answer(refused);
  expect([toggle.checked, Number(user.demo ?? 0)]).toEqual([false, 0]);

  choose('Time format', 'HH:mm');
  answer(refused);
  expect([field('Time format').getValue(), user.formatTime, App.config.formatTime]).toEqual([
    'h:mm a',
    'h:mm a',
    'g:i a',
  ]);
  // One message for the three clicks together and one for the time format. Four requests also show
  // that putting a value back sends nothing.
  expect(client.messages).toHaveLength(2);
  expect(client.requests).toHaveLength(4);
});

test('whoever has no connection has been told so, and reads nothing else of a setting that is back', () => {
  const toggle = screen.el.querySelector<HTMLInputElement>('input[aria-label="Hints"]')!;
  client.answers = undefined;
  toggle.click();
  choose('Language', 2);
  App.config.hasConnection = false;
  for (let count = 0; count < 2; count++) answer({ success: false, noAnswer: true });
  // beforeEach doesn't reset this flag, so it would otherwise stay false for the tests that
  // follow.
  App.config.hasConnection = true;
  expect([toggle.checked, field('Language').getValue(), client.messages]).toEqual([false, 1, []]);
});

test('a language that does not come leaves everything as it was', async () => {
  client.answers = { changeLang: { success: false } };
  choose('Language', 2);
  // The message is awaited, as it need not be there when choose() returns.
  await until(() => expect(client.messages).toMatchObject([{ title: 'Sorry' }]));
  expect([field('Language').getValue(), AppRes.langCode]).toEqual([1, 1]);
});
