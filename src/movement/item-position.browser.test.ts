/*
 * Checks that the position screen goes back once when its item has neither a location nor trips
 * switched on, and that it stays open when one of the two is on.
 */
import { expect, test } from 'vitest';
import { Item } from '../model/item.ts';
import { client, showScreen } from '../toolkit/testing/screen.ts';
import { PanelItemPosition } from './item-position.ts';

test.each([
  [{ hasLocation: 1 }, 0],
  [{ hasMovement: 1 }, 0],
  [{}, 1],
])('whoever comes back to a screen of which %j is left sees something there, or goes on back', (settings, times) => {
  const item = new Item({ itemCode: 10, userCode: 2 });
  for (const [name, value] of Object.entries(settings)) item.setConfig(name as 'hasLocation', value, true);
  showScreen(PanelItemPosition, { itemObject: item });
  expect(client.goBack).toHaveBeenCalledTimes(times);
});
