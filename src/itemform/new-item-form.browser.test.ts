/*
 * Checks in a browser that the first step for a new item answers an unreadable hourly price with a
 * message, and that a price written as "3,-" still reaches the item as 3.
 */
import { expect, test } from 'vitest';
import '../net/tree.ts';
import { until } from '../base/testing/until.ts';
import { App } from '../core/app.ts';
import { Item } from '../model/item.ts';
import { client, press, showScreen, type } from '../toolkit/testing/screen.ts';
import { ViewNewItemForm1 } from './new-item-form.ts';

test('nothing is offered for free because its price can’t be read', async () => {
  Object.assign(App.config, { myUserCode: 7, localDecimalSeperator: ',' });
  const itemObject = new Item({ name: 'Ladder' });
  const preDefined = { name: 'sharePublic' } as const;
  showScreen(ViewNewItemForm1, { itemObject, originalItem: itemObject.clone(), preDefined });
  type('valuePricePerHour', 'about 3');
  press('Next');
  // Awaited, because the message need not be there right after the press.
  await until(() => expect(client.messages).toMatchObject([{ text: expect.stringContaining('enter a number') }]));
  type('valuePricePerHour', '3,-');
  expect(itemObject.getConfig('valuePricePerHour')).toBe(3);
});
