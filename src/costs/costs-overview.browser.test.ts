/*
 * Runs the overview screen in a browser on items whose records are set by hand. The tests look at
 * the text and buttons a user sees: the age of the newest cost when device and server disagree
 * about the time, an archived period after a change, and the add buttons when the right to add
 * costs comes and goes.
 */
import { afterEach, expect, test } from 'vitest';
import { now } from '../base/clock.ts';
import { registerFake } from '../base/testing/registry-fake.ts';
import { until } from '../base/testing/until.ts';
import { App } from '../core/app.ts';
import { Item } from '../model/item.ts';
import { setRecords } from '../model/testing/records.ts';
import { client, showScreen } from '../toolkit/testing/screen.ts';
import { ViewItemCosts } from './costs-overview.ts';

const ME = 1;
/**
 * Ten minutes in milliseconds, negative because the device is behind the server.
 */
const SLOW = -10 * 60_000;

afterEach(() => {
  App.config.serverTimeDiff = 0;
});

function createVan(): Item {
  App.config.myUserCode = ME;
  const itemObject = new Item({ itemCode: 10, userCode: ME, name: 'Van', request_accepted: true });
  itemObject.setConfig('hasCosts', 1);
  registerFake('TreeStore', { getItem: () => itemObject, getUser: () => undefined, addListener: () => () => {} });
  return itemObject;
}

test('what was just paid was paid now, also on a device whose clock is slow', async () => {
  App.config.serverTimeDiff = SLOW;
  const itemObject = createVan();
  // If the device says 12:00, paid is 12:00 and saved is 12:10 by the server, both in seconds. The
  // screen has to turn saved back into device time before it can write "now".
  const [paid, saved] = [now(), now() - SLOW].map((time) => Math.floor(time / 1000));
  const cost = { costsCode: 5, userCode: ME, costType: 1, split: [ME], value: 8, valuta: paid, modifyTime: saved };
  setRecords(itemObject, { members: [{ userCode: ME }], costs: [cost] });
  const { el } = showScreen(ViewItemCosts, { itemObject });
  await until(() => expect(el.textContent).toContain('You now'));
});

test('an archived expense that is changed counts in the archive at once', async () => {
  const itemObject = createVan();
  const reset = { costsCode: 6, userCode: ME, costType: 99, valuta: 200, modifyTime: 200 };
  const setValue = (value: number): void => {
    const cost = { costsCode: 5, userCode: ME, costType: 1, split: [ME], value, valuta: 100, modifyTime: 100 };
    setRecords(itemObject, { members: [{ userCode: ME }], costs: [cost, reset] });
  };
  setValue(8);
  const { from, to, object } = itemObject.getCostsPerPersonAsObject().periods[0]!;
  const { el } = showScreen(ViewItemCosts, { itemObject, dataPerPerson: object, fromPeriod: from, toPeriod: to });
  await until(() => expect(el.textContent).toContain('8.00'));
  // The screen was opened with the period as it was at 8, so 9.00 appears only if refreshList
  // renews that period from the item.
  setValue(9);
  itemObject.finishUpdate();
  await until(() => expect(el.textContent).toContain('9.00'));
});

test('whoever may enter expenses from now on, or no longer, sees it at once, also in the empty list', () => {
  const itemObject = new Item({ itemCode: 10, admin: 0 });
  itemObject.setConfig('hasCosts', 1);
  const { el } = showScreen(ViewItemCosts, { itemObject });
  // Nothing is awaited between the event and the count, so the buttons have to follow at once. Two
  // are expected while costs may be added: one in the title bar, one in the empty list.
  const offers = [0, 1, 0].map((hasCostsAll) => {
    itemObject.setConfig('hasCostsAll', hasCostsAll);
    client.tree.fireEvent('AppStoreItemChanged', [itemObject]);
    return [...el.querySelectorAll('button')].filter(
      (button) => `${button.ariaLabel ?? ''}${button.textContent}`.includes('New expense') && button.checkVisibility(),
    ).length;
  });
  expect(offers).toEqual([0, 2, 0]);
});
