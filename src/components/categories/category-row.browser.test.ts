/*
 * Chooses one category after another for the same item and checks that its setting for trips comes
 * back with the first category.
 */
import { expect, test } from 'vitest';
import { Item } from '../../model/item.ts';
import { FLAT } from './categories.ts';
import { getCategoryField } from './category-row.ts';

const CAR = 1;
const THINGS = 9;

test.each([1, 0])('whoever only looks at a category without trips finds them as they were (%s)', (hasMovement) => {
  const itemObject = new Item({ itemCode: 10 });
  itemObject.setConfig('category', CAR, true);
  itemObject.setConfig('hasMovement', hasMovement, true);
  // A new row each time means that the former setting has to outlast the row that noted it.
  const choose = (catId: number): unknown => {
    // He may leave the page in between.
    const row = getCategoryField({ viewConfig: { itemObject } } as never);
    row.setSelection({ catId, name: '', image: '' } as never);
    return itemObject.getConfig('hasMovement');
  };
  expect([THINGS, FLAT, CAR].map(choose)).toEqual([0, 0, hasMovement]);
});
