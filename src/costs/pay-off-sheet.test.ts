/*
 * Opens the pay-off sheet with a fake in place of the controller that shows messages, and reads
 * what was handed to it. One test checks whose balance the text tells, the other that a sheet
 * which was never created doesn't react to new costs.
 */
import { expect, test, vi } from 'vitest';
import { registerFake } from '../base/testing/registry-fake.ts';
import { App } from '../core/app.ts';
import { SAMPLE_ITEM_CODE } from '../core/protocol.ts';
import { loadTexts } from '../core/testing/texts.ts';
import { Item } from '../model/item.ts';
import { setRecords } from '../model/testing/records.ts';
import { showPayOff } from './pay-off-sheet.ts';

test('whoever has tried the sample item reads there what he owes himself', () => {
  const showMessages = vi.fn();
  const item = new Item({ itemCode: SAMPLE_ITEM_CODE, userCode: 2 });
  // The owner paid 64.25 for two, so the user's share is 32.125, which is told as 32.13. Seen from
  // the owner, the same sum would be a credit.
  const cost = { costsCode: 5, userCode: 2, costType: 1, split: [1, 2], value: 64.25, valuta: 100, modifyTime: 100 };
  Object.assign(App.config, { appStatus: 2, myUserCode: 1, activeItemCode: SAMPLE_ITEM_CODE });
  registerFake('TreeStore', { getItem: () => item, getUser: () => undefined, addListener: () => () => {} });
  registerFake('controllerInstructions', { showMessages });
  loadTexts();
  item.setConfig('hasCosts', 1, true);
  setRecords(item, { members: [1, 2].map((userCode) => ({ userCode })), costs: [cost] });
  item.finishUpdate();
  showPayOff(SAMPLE_ITEM_CODE);
  expect(showMessages.mock.lastCall?.[0].messages.text.html).toContain('You owe 32.13.');
});

test('of a proposal that was never shown nobody is told that it is outdated', () => {
  const showMessages = vi.fn();
  const item = new Item({ itemCode: 10 });
  App.config.appStatus = 2;
  registerFake('TreeStore', { getItem: () => item, addListener: () => () => {} });
  registerFake('controllerInstructions', { showMessages });
  showPayOff(10);
  // The fake never calls onCreateCallback, so nothing listens to the item yet. The one call that
  // is counted is the proposal itself.
  item.fireEvent('UpdatedCosts');
  expect(showMessages).toHaveBeenCalledOnce();
});
