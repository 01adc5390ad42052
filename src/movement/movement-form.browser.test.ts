/*
 * Plays through the movement form in a browser while the meter and the price of its item change
 * underneath. open() puts one item behind a faked TreeStore and shows the form with it. Its
 * change() writes settings to that item and fires the event by which the form learns of them;
 * read() gives the values of the inputs, the counter first and the distance second.
 */
import { expect, test, vi } from 'vitest';
import { lookup } from '../base/registry.ts';
import { registerFake } from '../base/testing/registry-fake.ts';
import { App } from '../core/app.ts';
import { Item } from '../model/item.ts';
import { client, showScreen, type } from '../toolkit/testing/screen.ts';
import { ViewItemMovementForm } from './movement-form.ts';

const SETTINGS = { hasLocation: 1, hasMovement: 1, hasMovementCounter: 1, hasPricePer: 1, valuePricePerDistance: 1 };

/** A new trip with an item whose meter shows 42,480. */
function open() {
  App.config.myUserCode = 1;
  const item = new Item({ itemCode: 5, name: 'Van', userCode: 1 });
  const set = (settings: Record<string, number>): void => {
    for (const [name, value] of Object.entries(settings)) item.setConfig(name, value, true);
  };
  set({ ...SETTINGS, valueMovementCounter: 42_480 });
  registerFake('TreeStore', { ...lookup('TreeStore'), getItem: () => item });
  const form = showScreen(ViewItemMovementForm, { itemObject: item, disabled: false } as never);
  const change = (settings: Record<string, number>): void => {
    set(settings);
    client.tree.fireEvent('AppStoreItemChanged', [item]);
  };
  return { form, change, read: () => [...form.el.querySelectorAll('input')].map(({ value }) => value) };
}

test('while a trip is entered somebody mends the meter and the price: what was typed counts from there', () => {
  const { form, change, read } = open();
  // Nobody has typed yet: a lower reading is no trip.
  form.el.querySelector('input')?.focus();
  // The focus has already taken 42,480 as the reading. Because it equals the former meter value,
  // it moves along to 42,470 and the distance stays 0; kept as typed, it would have become 10.
  change({ valueMovementCounter: 42_470 });
  expect(read()).toEqual(['42470', '0']);
  type('valueCounter', '42450');
  // Against 42,470 the typed 42,450 was no distance at all. Against 42,400 it is 50, and at 3.00
  // each that makes 150.00.
  change({ valueMovementCounter: 42_400, valuePricePerDistance: 3 });
  expect(read()).toEqual(['42450', '50']);
  expect(form.el.textContent).toContain('Price: 3.00 per km, 150.00 in total');
  change({ valueMovementUnit: 1 });
  expect(form.el.textContent).toMatch(/Distance in mi.*3.00 per mi/);
});

test('a trip whose answer was lost can be sent again, though it has moved the meter on', () => {
  const { form, change, read } = open();
  const save = vi.fn(({ callback }) => callback({ success: false, noAnswer: true }));
  registerFake('controllerMovement', { save });
  type('valueCounter', '42500');
  form.onSaveAction();
  // The meter now contains the trip. The form still counts from the 42,480 it kept, so the
  // distance remains 20; a distance of 0 would stop the second save.
  change({ valueMovementCounter: 42_500 });
  expect(read()).toEqual(['42500', '20']);
  form.onSaveAction();
  expect(save).toHaveBeenCalledTimes(2);
});
