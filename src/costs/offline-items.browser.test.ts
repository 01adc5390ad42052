/*
 * Puts one entry into the real offline queue, shows the list and taps its row, once for each kind
 * of entry. A tap has to lead to exactly one of two ends: the costs view opens, or a message
 * offers to discard the entry. In the second case the test also presses the button and looks
 * whether the queue is empty.
 */
import { expect, test, vi } from 'vitest';
import { registerFake } from '../base/testing/registry-fake.ts';
import { until } from '../base/testing/until.ts';
import { App } from '../core/app.ts';
import { Item } from '../model/item.ts';
import { setRecords } from '../model/testing/records.ts';
import { offlineQueue, type QueuedEntry } from '../net/offline-queue.ts';
import { client, showScreen } from '../toolkit/testing/screen.ts';
import { ViewOfflineItems } from './offline-items.ts';

const ME = 1;
const RESET = 1_700_000_000;

test.each([
  ['a new one', { action: 'insert', costsCode: -1 }, 'panelItemCostsDetails'],
  ['a change', { action: 'update', costsCode: 5 }, 'panelItemCostsDetails'],
  ['a change of what somebody else has deleted', { action: 'update', costsCode: 6 }, undefined],
  ['a deletion', { action: 'delete', costsCode: 5 }, undefined],
] as const)('of the costs that wait, %s can be opened or else discarded', async (_case, values, view) => {
  App.config.myUserCode = ME;
  const item = new Item({ itemCode: 10, userCode: ME, name: 'Van', request_accepted: true });
  // The item's only recorded cost has code 5. So an update of 5 finds its cost, while an update of
  // 6 stands for one that is gone.
  const cost = { costsCode: 5, userCode: ME, costType: 1, split: [ME], value: 8, valuta: RESET, modifyTime: RESET };
  setRecords(item, { members: [{ userCode: ME }], costs: [cost] });
  const entry = { itemCode: 10, userCode: ME, costType: 1, info: 'Ferry', value: 9, split: '[1]', sorter: '' };
  const time = '2027-01-01 12:00:00';
  registerFake('TreeStore', { getItem: () => item, addListener: () => () => {} });
  offlineQueue.put({ ...entry, ...values, valuta: time, modifyTime: time } as QueuedEntry);

  const tell = vi.fn();
  registerFake('controllerInstructions', { showMessages: tell });
  const { el } = showScreen(ViewOfflineItems);
  await until(() => expect(el.querySelector('.x-list-item')).not.toBeNull());
  el.querySelector<HTMLElement>('.x-list-item')!.click();
  // The sum covers both ends: one opened view and no message, or no view and one message. The next
  // line then tells which it was.
  await until(() => expect(client.shown.length + tell.mock.calls.length).toBe(1));
  expect(client.shown[0]?.view).toBe(view);
  if (view) return;
  tell.mock.lastCall?.[0].messages[0].buttonConfig[0].callback();
  expect(offlineQueue.getAll()).toEqual([]);
});
