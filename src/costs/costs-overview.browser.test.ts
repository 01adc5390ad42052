import { afterEach, expect, test } from 'vitest';
import { now } from '../base/clock.ts';
import { registerFake } from '../base/testing/registry-fake.ts';
import { until } from '../base/testing/until.ts';
import { App } from '../core/app.ts';
import { Item } from '../model/item.ts';
import { setRecords } from '../model/testing/records.ts';
import { showScreen } from '../toolkit/testing/screen.ts';
import { ViewItemCosts } from './costs-overview.ts';

const ME = 1;
const SLOW = -10 * 60_000;

afterEach(() => {
  App.config.serverTimeDiff = 0;
});

test('what was just paid was paid now, also on a device whose clock is slow', async () => {
  Object.assign(App.config, { myUserCode: ME, serverTimeDiff: SLOW });
  const itemObject = new Item({ itemCode: 10, userCode: ME, name: 'Van', request_accepted: true });
  itemObject.setConfig('hasCosts', 1);
  const [paid, saved] = [now(), now() - SLOW].map((time) => Math.floor(time / 1000));
  const cost = { costsCode: 5, userCode: ME, costType: 1, split: [ME], value: 8, valuta: paid, modifyTime: saved };
  setRecords(itemObject, { members: [{ userCode: ME }], costs: [cost] });
  registerFake('TreeStore', { getItem: () => itemObject, getUser: () => undefined, addListener: () => () => {} });
  const { el } = showScreen(ViewItemCosts, { itemObject });
  await until(() => expect(el.textContent).toContain('You now'));
});
