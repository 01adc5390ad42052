import { afterEach, expect, test } from 'vitest';
import { holdClock } from '../base/clock.ts';
import { registerFake } from '../base/testing/registry-fake.ts';
import { App } from '../core/app.ts';
import { Item } from '../model/item.ts';
import { setRecords } from '../model/testing/records.ts';
import { showScreen } from '../toolkit/testing/screen.ts';
import { ViewItemCostsFormInterval } from './cost-form.ts';

const ME = 1;

afterEach(() => holdClock());

test.each([
  ['a new expense is dated today', undefined, '02.03.2031'],
  ['an entry keeps its day', { costsCode: 5, userCode: ME, valuta: new Date(2031, 2, 1, 23, 55) }, '01.03.2031'],
])('in a form that stays open over midnight, %s', (_name, data, expected) => {
  holdClock(new Date(2031, 2, 1, 23, 58));
  App.config.myUserCode = ME;
  const itemObject = new Item({ itemCode: 10, userCode: ME, name: 'Van', request_accepted: true });
  setRecords(itemObject, { members: [{ userCode: ME }] });
  registerFake('TreeStore', { getItem: () => itemObject, addListener: () => () => {} });
  const { el } = showScreen(ViewItemCostsFormInterval, { itemObject, data, disabled: false });
  expect(el.textContent).toContain('01.03.2031');
  holdClock(new Date(2031, 2, 2, 0, 1));
  App.fireEvent('AppMinutesTicker');
  expect(el.textContent).toContain(expected);
});
