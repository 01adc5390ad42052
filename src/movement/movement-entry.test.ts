/*
 * Checks how a trip entry is made from an item and from stored data, when it locks, and how a
 * distance follows from two counter readings. The items belong to ANNA while ME is the current
 * user, so that defaults taken from the user can be told from those taken from the item.
 */
import { afterEach, expect, test } from 'vitest';
import { holdClock } from '../base/clock.ts';
import { App } from '../core/app.ts';
import { Item } from '../model/item.ts';
import { ItemUser } from '../model/item-user.ts';
import { createEntry, isLocked, readCounter } from './movement-entry.ts';

const ME = 1;
const ANNA = 2;

afterEach(() => holdClock());

function createItem(settings: Record<string, number>, admin: 0 | 1 = 0): Item {
  App.config.myUserCode = ME;
  const item = new Item({ itemCode: 10, userCode: ANNA, admin });
  item.setUsers([new ItemUser(ME, 'Mia', true, true), new ItemUser(ANNA, 'Anna', true, true, true)]);
  for (const [name, value] of Object.entries(settings)) item.setConfig(name, value, true);
  return item;
}

test('a new trip is the own one, at the price of the item, and changes nothing that is stored', () => {
  const item = createItem({ hasPricePer: 1, valuePricePerDistance: 0.5 });
  const { data } = createEntry(item);
  expect(data).toMatchObject({ userCode: ME, split: [ME], splitReceiver: [ANNA], costsPer: 0.5, movementCode: 0 });
  const stored = { movementCode: 7, userCode: ANNA, split: [ANNA], costsPer: 0, distance: 3 };
  const entry = createEntry(item, stored);
  expect(entry.data).toMatchObject(stored);
  // createEntry spreads the split into a new array, so pushing into the entry must leave the
  // caller's array alone.
  entry.data.split.push(ME);
  expect(stored.split).toEqual([ANNA]);
});

test('where members are hidden, an entry can be corrected for five minutes, by administrators always', () => {
  const createTime = new Date(2026, 5, 1, 12);
  const isLockedAfter = (seconds: number, admin: 0 | 1 = 0): boolean => {
    holdClock(new Date(createTime.getTime() + seconds * 1000));
    const item = createItem({ isAnonymized: 1 }, admin);
    return isLocked(createEntry(item, { movementCode: 7, createTime }), item);
  };
  // 299 seconds are 299,000 ms, under the 300,000 allowed, and 301 seconds are over. The third
  // case differs from the second in admin alone, so isAnonymized has to be false for
  // administrators.
  expect([isLockedAfter(299), isLockedAfter(301), isLockedAfter(301, 1)]).toEqual([false, true, false]);
});

test('a counter never goes backwards, and has no stray decimals', () => {
  // 12.5 - 20 is below zero and is raised to 0. 84,215.3 - 84,210 misses 5.3 by a tiny floating
  // point error, which the rounding to two decimals removes.
  expect([readCounter(12.5, 20), readCounter(84_215.3, 84_210)]).toEqual([0, 5.3]);
});
