/*
 * Runs the pages of the item form in a browser and checks what they show, what they store and when
 * they can be left. Each test opens a page through open, which shows it with an original and a
 * clone, then works its inputs by name or label. Results are read from the clone, from the
 * messages of the client or from its goBack mock. The variable page holds the page opened last, so
 * leaves and input need an earlier call of open.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import '../../net/tree.ts';
import { lookup } from '../../base/registry.ts';
import { App } from '../../core/app.ts';
import { Item } from '../../model/item.ts';
import { client, showScreen, type } from '../../toolkit/testing/screen.ts';
import type { ItemFormConfig } from '../item-form-page.ts';
import { ViewItemFormBookings } from './bookings.ts';
import { ViewItemFormCosts } from './costs.ts';
import { ViewItemFormLocation } from './location.ts';
import { ViewItemSettings } from './notices.ts';
import type { ItemSettingsPage } from './settings-page.ts';

/**
 * Code of the signed-in user, who is expected as the default receiver of money.
 */
const ME = 7;
let page: ItemSettingsPage;

beforeEach(() => {
  // The separator is fixed so that 1.5 is shown and read the same in whatever locale the browser
  // runs.
  Object.assign(App.config, { myUserCode: ME, localDecimalSeperator: '.' });
});

function open<T extends ItemSettingsPage>(
  Page: Parameters<typeof showScreen<T>>[0],
  settings: Record<string, unknown>,
  config: Partial<ItemFormConfig> = {},
): Item {
  const item = new Item({ itemCode: 10, name: 'Van' });
  for (const [name, value] of Object.entries(settings)) item.setConfig(name, value, true);
  // The page edits the clone, as in the form. It is returned so that tests can compare it with
  // what was typed, while the original keeps the first settings.
  const itemObject = item.clone();
  page = showScreen(Page, { originalItem: item, itemObject, ...config });
  return itemObject;
}

/**
 * Fields are found by name, switches by their label. The cast hides a null, so a wrong name fails
 * at its first use.
 */
const input = (name: string): HTMLInputElement =>
  page.el.querySelector(`input[name="${name}"], input[aria-label="${name}"]`) as HTMLInputElement;

function leaves(): boolean {
  // Forgets earlier attempts, so that only this one decides the answer.
  client.goBack.mockClear();
  page.onBackAction();
  return client.goBack.mock.calls.length > 0;
}

// With whole days, 1.5 an hour is shown as 1.5 * 24 = 36, and a typed 48 is kept as 48 / 24 = 2.
// By the hour both numbers stay as they are.
test.each([
  { isBooking24h: 0, shown: '1.5', typed: '48', kept: 48 },
  { isBooking24h: 1, shown: '36', typed: '48', kept: 2 },
])(
  'a price is kept per hour, also where whole days are booked: $isBooking24h',
  ({ isBooking24h, shown, typed, kept }) => {
    const item = open(ViewItemFormCosts, { isBooking24h, valuePricePerHour: 1.5, hasPricePer: 1 });
    expect(input('valuePricePerHour').value).toBe(shown);
    type('valuePricePerHour', typed);
    expect(item.getConfig('valuePricePerHour')).toBe(kept);
  },
);

// 0.3333 * 24 is 7.9992, rounded to 8. Writing that back would store 8 / 24, a slightly different
// price, so a key without a new value must not be reported.
test('a key that types nothing leaves a price alone that is shown rounded', () => {
  const item = open(ViewItemFormCosts, { isBooking24h: 1, valuePricePerHour: 0.3333, hasPricePer: 1 });
  expect(input('valuePricePerHour').value).toBe('8');
  input('valuePricePerHour').dispatchEvent(new KeyboardEvent('keyup', { key: 'Tab' }));
  expect(item.getConfig('valuePricePerHour')).toBe(0.3333);
});

test('a price needs a number and somebody who gets it', () => {
  const item = open(ViewItemFormCosts, { valuePricePerHour: 2, hasPricePer: 1 });
  expect(item.getConfig('valuePricePerReceiver')).toEqual([ME]);
  expect(leaves()).toBe(true);
  // Empties the receivers behind the row's back, since opening the page has already filled in the
  // user.
  item.setConfig('valuePricePerReceiver', []);
  expect(leaves()).toBe(false);
  item.setConfig('valuePricePerReceiver', [ME]);
  type('valuePricePerHour', '');
  expect(leaves()).toBe(false);
  // The order shows which check spoke: first the receiver, then the number. Leaving with success
  // adds no message.
  expect(client.messages.map(({ text }) => text)).toEqual([
    'You have set a price. Please choose who gets the money.',
    expect.stringContaining('Please enter a number.'),
  ]);
});

test('how bookings end is saved at once, but not by opening the page', () => {
  // This mock doesn't call back, so the test covers the call itself and not the row that changes
  // after it.
  const saveFn = vi.fn();
  const item = open(ViewItemFormBookings, { hasBookings: 1, isBookingAutoClose: 1 }, { saveFn });
  expect(saveFn).not.toHaveBeenCalled();
  input('Repeating bookings').click();
  expect(saveFn).not.toHaveBeenCalled();
  input('End bookings automatically').click();
  expect(saveFn).toHaveBeenCalledOnce();
  // The earlier change to repeating bookings is still in the copy when saveFn is called, next to
  // the new value for closing.
  expect(item.config.getChangedConfig()).toEqual({ hasBookingsRepeat: 1, isBookingAutoClose: 0 });
});

test('what belongs to bookings can be changed while there are some', () => {
  open(ViewItemFormBookings, { hasBookings: 0 });
  // The selector :disabled also matches an input inside a disabled fieldset, so it covers a switch
  // that is disabled through its set.
  const canChange = () =>
    ['Repeating bookings', 'End bookings automatically'].map((name) => !input(name).matches(':disabled'));
  expect(canChange()).toEqual([false, false]);
  input('Bookings').click();
  expect(canChange()).toEqual([true, true]);
});

test.each([
  [0, 'Please choose where the item is, or switch the position off.'],
  [2.5, 'Others can find this item, so please choose where it is.'],
])('an item with a position has to be somewhere; visible from %s km', (isPublic, reason) => {
  open(ViewItemFormLocation, { hasLocation: 1, isPublic });
  expect(leaves()).toBe(false);
  expect(client.messages).toMatchObject([{ text: reason }]);
  // Switching the position off is enough to leave, even though no place was ever chosen.
  input('Position').click();
  expect(leaves()).toBe(true);
});

// Trips and counter are two conditions: the meter opens when the first joins the second and closes
// when the second goes.
test('the meter can be set while trips are written down by it', () => {
  open(ViewItemFormLocation, { category: 1, hasMovement: 0, hasMovementCounter: 1, valueMovementCounter: 120 });
  expect(input('valueCounter').disabled).toBe(true);
  input('Trips').click();
  expect(input('valueCounter').disabled).toBe(false);
  input('Enter the meter reading').click();
  expect(input('valueCounter').disabled).toBe(true);
});

test('what the meter showed comes back when no number takes its place', () => {
  const item = open(ViewItemFormLocation, {
    category: 1,
    hasMovement: 1,
    hasMovementCounter: 1,
    valueMovementCounter: 85640,
  });
  // The unit in the text makes it unreadable as a number, so the first attempt to leave restores
  // 85640 and the second succeeds.
  type('valueCounter', '85.700 km');
  expect(leaves()).toBe(false);
  expect(client.messages).toMatchObject([{ text: expect.stringContaining('Please enter a number.') }]);
  expect([input('valueCounter').value, item.getConfig('valueMovementCounter')]).toEqual(['85640', 85640]);
  expect(leaves()).toBe(true);
});

test.each([ViewItemFormBookings, ViewItemSettings])('the menu drops no unsaved settings: %o', (Page) => {
  // The spy has to be in place before the page opens, because the page hands over its guard while
  // it is shown.
  const guardLeaving = vi.spyOn(lookup('screenServices'), 'guardLeaving');
  const item = open(Page as never, { hasNotes: 1 });
  // Runs the guard registered last. If a page registered none, this gives undefined and the first
  // expectation fails.
  const mayLeave = (): unknown => guardLeaving.mock.lastCall?.[0]('menu');
  expect(mayLeave()).toBe(true);
  item.setConfig('hasNotes', 0);
  expect(mayLeave()).toBe(false);
});
