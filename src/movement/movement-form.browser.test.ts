import { expect, test } from 'vitest';
import { registerFake } from '../base/testing/registry-fake.ts';
import { App } from '../core/app.ts';
import { Item } from '../model/item.ts';
import { showScreen, type } from '../toolkit/testing/screen.ts';
import { ViewItemMovementForm } from './movement-form.ts';

const SETTINGS = { hasLocation: 1, hasMovement: 1, hasMovementCounter: 1, hasPricePer: 1, valuePricePerDistance: 1 };

test('while a trip is entered somebody mends the meter and the price: what was typed counts from there', () => {
  App.config.myUserCode = 1;
  const item = new Item({ itemCode: 5, name: 'Van', userCode: 1 });
  const set = (settings: Record<string, number>): void => {
    for (const [name, value] of Object.entries(settings)) item.setConfig(name, value, true);
  };
  set({ ...SETTINGS, valueMovementCounter: 42_480 });
  let tell = (_items: readonly Item[]): void => {};
  const addListener = (event: string, listener: typeof tell): (() => void) => {
    if (event === 'AppStoreItemChanged') tell = listener;
    return () => {};
  };
  registerFake('TreeStore', { getItem: () => item, getUser: () => undefined, addListener: addListener as never });
  const { el } = showScreen(ViewItemMovementForm, { itemObject: item, disabled: false } as never);
  const read = (): string[] => [...el.querySelectorAll('input')].map(({ value }) => value);

  // Nobody has typed yet: a lower reading is no trip.
  el.querySelector('input')?.focus();
  set({ valueMovementCounter: 42_470 });
  tell([item]);
  expect(read()).toEqual(['42470', '0']);
  type('valueCounter', '42450');
  set({ valueMovementCounter: 42_400, valuePricePerDistance: 3 });
  tell([item]);
  expect(read()).toEqual(['42450', '50']);
  expect(el.textContent).toContain('Price: 3.00 per km, 150.00 in total');
});
