/*
 * Checks that the details of a payment name the receiver if the tree store knows him, and
 * otherwise give just the day.
 */
import { expect, test } from 'vitest';
import { registerFake } from '../base/testing/registry-fake.ts';
import { loadTexts } from '../core/testing/texts.ts';
import { CostsDetailsModel, PAY_OFF } from '../model/cost.ts';
import { Item } from '../model/item.ts';
import { drawCostRow } from './cost-row.ts';

const [ME, BEN, HIDDEN] = [1, 2, -3];

test.each([
  [BEN, 'Today\u00a0to Ben'],
  [HIDDEN, 'Today'],
])('a payment to %i says whom it went to, when its payer may know that', (receiver, expected) => {
  loadTexts();
  registerFake('TreeStore', { getUser: (code: unknown) => (code === BEN ? { name: 'Ben' } : undefined) } as never);
  const time = Date.now() / 1000;
  const cost = new CostsDetailsModel({ costType: PAY_OFF, userCode: ME, split: [receiver], value: 5, valuta: time });
  // The closing tag is part of the match, so a name or a lone "to" after Today fails the hidden
  // case.
  expect(drawCostRow(cost, new Item({ itemCode: 5 }), ME).html).toContain(`>${expected}</div>`);
});
