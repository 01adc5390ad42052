import { expect, test } from 'vitest';
import { Item } from '../../model/item.ts';
import { getCategoryField } from './category-row.ts';

const CAR = 1;
const THINGS = 9;

test.each([1, 0])('whoever only looks at a category without trips finds them as they were (%s)', (hasMovement) => {
  const originalItem = new Item({ itemCode: 10 });
  originalItem.setConfig('category', CAR, true);
  originalItem.setConfig('hasMovement', hasMovement, true);
  const itemObject = originalItem.clone();
  const choose = (catId: number): unknown => {
    // He may leave the page in between.
    const row = getCategoryField({ viewConfig: { itemObject, originalItem } } as never);
    row.setSelection({ catId, name: '', image: '' } as never);
    return itemObject.getConfig('hasMovement');
  };
  expect([THINGS, CAR].map(choose)).toEqual([0, hasMovement]);
});
