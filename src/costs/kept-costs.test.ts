import { expect, test, vi } from 'vitest';
import { registerFake } from '../base/testing/registry-fake.ts';
import { loadTexts } from '../core/testing/texts.ts';
import { Item } from '../model/item.ts';
import { setRecords } from '../model/testing/records.ts';
import type { CostRequest } from './cost-request.ts';
import { isSavedOrKept, keep } from './kept-costs.ts';

test.each([
  ['is still there', { costsCode: 5 }, 'isn’t possible any more'],
  ['somebody has deleted', { costsCode: 6 }, 'has been deleted'],
  ['somebody has stopped', { costsIntervalCode: 6 }, 'has been deleted'],
])('whoever can’t change a cost that %s is told so', (_case, code, message) => {
  loadTexts();
  const item = new Item({ itemCode: 10 });
  setRecords(item, { costs: [{ costsCode: 5, userCode: 1, costType: 1, split: [1], value: 8 }] });
  const showMessages = vi.fn();
  registerFake('TreeStore', { getItem: () => item });
  registerFake('controllerInstructions', { showMessages });
  expect(isSavedOrKept({ success: false }, [{ action: 'update', itemCode: 10, ...code } as CostRequest])).toBe(false);
  expect(showMessages.mock.lastCall?.[0].messages[0].text).toContain(message);
});

test('whoever deletes a cost that is gone by now has what he wanted, also when nobody answers', () => {
  const showMessages = vi.fn();
  registerFake('TreeStore', { getItem: () => new Item({ itemCode: 10 }) });
  registerFake('controllerInstructions', { showMessages });
  const request = { action: 'delete', itemCode: 10, costsCode: 6 } as CostRequest;
  expect(isSavedOrKept({ success: false, noAnswer: true }, [request])).toBe(true);
  expect(showMessages).not.toHaveBeenCalled();
});

test('a cost that was sent without an answer and is kept now is known to be with the service, perhaps', () => {
  const isSent: unknown[] = [];
  registerFake('controllerOfflineStore', { addCostItem: ({ item }) => isSent.push(item.isSent) > 0 });
  const request = { action: 'insert', itemCode: 10, valuta: '2027-03-28 12:30:00', insertId: 'ferry' } as CostRequest;
  registerFake('TreeStore', { getItem: () => undefined, rotate: vi.fn() });
  isSavedOrKept({ success: false, noAnswer: true }, [request]);
  keep(request);
  keep({ ...request, insertId: 'fuel' });
  expect(isSent).toEqual([true, false]);
});
