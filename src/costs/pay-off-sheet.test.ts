import { expect, test, vi } from 'vitest';
import { registerFake } from '../base/testing/registry-fake.ts';
import { App } from '../core/app.ts';
import { Item } from '../model/item.ts';
import { showPayOff } from './pay-off-sheet.ts';

test('of a proposal that was never shown nobody is told that it is outdated', () => {
  const showMessages = vi.fn();
  const item = new Item({ itemCode: 10 });
  App.config.appStatus = 2;
  registerFake('TreeStore', { getItem: () => item, addListener: () => () => {} });
  registerFake('controllerInstructions', { showMessages });
  showPayOff(10);
  item.fireEvent('UpdatedCosts');
  expect(showMessages).toHaveBeenCalledOnce();
});
