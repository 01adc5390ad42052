/*
 * Runs the cost form on a screen with a held clock, made-up records and scripted answers. The
 * tests cover what may change while the form is open: the day, the entry itself, and the settings
 * of the item. Private fields and methods are reached by casts, in place of taps on the screen.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { holdClock } from '../base/clock.ts';
import { lookup } from '../base/registry.ts';
import { registerFake } from '../base/testing/registry-fake.ts';
import type { CurrencyField } from '../components/currency-field.ts';
import { App } from '../core/app.ts';
import { AppCodes } from '../core/codes.ts';
import { Item } from '../model/item.ts';
import { setRecords } from '../model/testing/records.ts';
import type { TextFieldOptionUser } from '../toolkit/option-row-user.ts';
import { answer, client, showScreen } from '../toolkit/testing/screen.ts';
import './cost-controller.ts';
import { ViewItemCostsFormInterval } from './cost-form.ts';

const ME = 1;

// Lets go of the held clock, so that a later test doesn't run at the time of an earlier one.
afterEach(() => holdClock());

test.each([
  ['a new expense is dated today', undefined, '02.03.2031'],
  ['an entry keeps its day', { costsCode: 5, userCode: ME, valuta: new Date(2031, 2, 1, 23, 55) }, '01.03.2031'],
])('in a form that stays open over midnight, %s', (_name, data, expected) => {
  // Months count from 0, so this is 1 March, two minutes before midnight.
  holdClock(new Date(2031, 2, 1, 23, 58));
  App.config.myUserCode = ME;
  const itemObject = new Item({ itemCode: 10, userCode: ME, name: 'Van', request_accepted: true });
  setRecords(itemObject, { members: [{ userCode: ME }] });
  registerFake('TreeStore', { ...lookup('TreeStore'), getItem: () => itemObject });
  const { el } = showScreen(ViewItemCostsFormInterval, { itemObject, data, disabled: false });
  expect(el.textContent).toContain('01.03.2031');
  holdClock(new Date(2031, 2, 2, 0, 1));
  // Moving the clock changes nothing by itself; the form looks at the day when this event comes.
  App.fireEvent('AppMinutesTicker');
  expect(el.textContent).toContain(expected);
});

test.each([
  ['an expense', { costsCode: 6 }],
  ['a repeated expense', { costsIntervalCode: 6 }],
])(
  '%s that somebody has deleted meanwhile is told to be, and counts as deleted when its user deletes it',
  (_, code) => {
    Object.assign(App.config, { appStatus: 2, myUserCode: ME, hasConnection: true });
    const itemObject = new Item({ itemCode: 10, userCode: ME, name: 'Van', request_accepted: true });
    setRecords(itemObject, { members: [{ userCode: ME }] });
    // The item has no cost with code 6, which is how the form finds the entry gone once the
    // service refuses it.
    registerFake('TreeStore', { ...lookup('TreeStore'), getItem: () => itemObject });
    const data = { ...code, userCode: ME, value: 8, split: [ME], valuta: new Date() };
    const form = showScreen(ViewItemCostsFormInterval, { itemObject, data, disabled: false });
    (form as unknown as { value: CurrencyField }).value.setValue(90);
    form.onSaveAction();
    answer({ success: false });
    expect(client.messages).toMatchObject([{ text: 'This entry has been deleted.' }]);
    // The refusal of a deletion is no failure here: the entry is gone, as the user wanted. So
    // there is still one message, and the form closes.
    (form as unknown as { deleteCosts(): void }).deleteCosts();
    answer({ success: false });
    expect(client.messages).toHaveLength(1);
    expect(client.goBack).toHaveBeenCalledOnce();
  },
);

test('while an expense is entered members are hidden and the currency changes: what the form shows is saved', () => {
  App.config.myUserCode = ME;
  AppCodes.setCurrencyCodes({
    currencies: [
      { code: 1, symbol: '€', exchange: 1 },
      { code: 2, symbol: 'CHF', exchange: 0.8 },
    ],
  });
  const itemObject = new Item({ itemCode: 10, userCode: 2, name: 'Van', request_accepted: true });
  itemObject.setConfig('valueCurrency', 1, true);
  setRecords(itemObject, { members: [{ userCode: ME }, { userCode: 2 }, { userCode: 3 }] });
  const save = vi.fn();
  registerFake('TreeStore', { ...lookup('TreeStore'), getItem: () => itemObject });
  registerFake('controllerCosts', { save });
  const form = showScreen(ViewItemCostsFormInterval, { itemObject, disabled: false } as never);
  const { value, receivers } = form as unknown as { value: CurrencyField; receivers: TextFieldOptionUser };
  value.setValue(90);
  receivers.setUserSelection([ME, 3]);
  // Hiding the members comes after the choice of two out of three. The field of the open form
  // stays visible, so the choice still counts.
  itemObject.setConfig('isAnonymized', 1, true);
  itemObject.setConfig('valueCurrency', 2, true);
  client.tree.fireEvent('AppStoreItemChanged', [itemObject]);
  expect(form.el.textContent).toContain('CHF');
  expect(form.el.textContent).not.toContain('€');
  form.onSaveAction();
  // The 90 stays 90 in the new currency and isn't multiplied by 0.8. The split names the two who
  // were chosen, not an empty list for all.
  expect(save.mock.lastCall?.[0].data.data).toMatchObject({ value: 90, split: [ME, 3] });
});
