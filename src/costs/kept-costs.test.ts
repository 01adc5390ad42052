/*
 * Sends one cost whose answer gets lost, then keeps it and a second one, and compares the mark
 * that each carries into the queue.
 */
import { expect, test, vi } from 'vitest';
import { registerFake } from '../base/testing/registry-fake.ts';
import { App } from '../core/app.ts';
import type { CostRequest } from './cost-request.ts';
import { keep, sendOrKeep } from './kept-costs.ts';

test('a cost that was sent without an answer and is kept now is known to be with the service, perhaps', () => {
  const isSent: unknown[] = [];
  // push returns the new length, so the fake answers true and keep goes on as with an entry that
  // was stored.
  registerFake('controllerOfflineStore', { addCostItem: ({ item }) => isSent.push(item.isSent) > 0 });
  const request = { action: 'insert', itemCode: 10, valuta: '2027-03-28 12:30:00', insertId: 'ferry' } as CostRequest;
  const synchronize = vi.fn(({ callbackFunction }) => callbackFunction({ success: false, noAnswer: true }));
  registerFake('TreeStore', { getItem: () => undefined, synchronize });
  App.config.hasConnection = true;
  sendOrKeep(request, {}, vi.fn());
  keep(request);
  keep({ ...request, insertId: 'fuel' });
  expect(isSent).toEqual([true, false]);
});
