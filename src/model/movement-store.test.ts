/*
 * Checks how the cost of a trip is divided among those who share it, when that division is made
 * again, and how trips add up per balance period. The trips come from one template, and results
 * are read off the model or the store. The clock is shared state, so holdClock runs again without
 * a date after every test.
 */
import { afterEach, describe, expect, test } from 'vitest';
import { holdClock } from '../base/clock.ts';
import { MovementDetailsModel } from './movement.ts';
import { ItemStoreMovement } from './movement-store.ts';

afterEach(() => holdClock());

const trip = (data: object): object => ({
  userCode: 1,
  split: [1, 2],
  distance: 100,
  createTime: '2024-02-01 10:00:00',
  ...data,
});

describe('splits what a trip costs', () => {
  const share = { splittedValue: 15, balanceChange: -15, savings: 15, realCosts: 15 };
  test.each([
    [[9], 30, { 1: share, 2: share, 9: { splittedValue: -30, balanceChange: 30, savings: 30, realCosts: 0 } }],
    [
      [1, 9],
      15,
      {
        1: { splittedValue: 0, balanceChange: 0, savings: 0, realCosts: 0 },
        2: share,
        9: { splittedValue: -15, balanceChange: 15, savings: 15, realCosts: 0 },
      },
    ],
  ])('received by %j', (splitReceiver, totalRealCosts, split) => {
    // The price arrives as text: 100 × 0.3 = 30, so 1 and 2 bear 15 each. If 1 also receives half,
    // his 15 cancel out and 15 remain as real costs.
    const { splitExplaination } = new MovementDetailsModel(trip({ costsPer: '0.3', splitReceiver })).data;
    expect(splitExplaination).toMatchObject({ totalRealCosts, split });
  });

  test('again when one field changes, not when the form sets several', () => {
    const record = new MovementDetailsModel(trip({ costsPer: 1 }));
    // Several fields set together keep the old split of 100 / 2 = 50 each; the single set below
    // splits 20 into 10 each.
    record.set({ distance: 10, info: 'Home' });
    expect(record.getBalanceChange(1)).toBe(-50);
    record.set('distance', 20);
    expect(record.getBalanceChange('1')).toBe(-10);
    // Neither the order of the codes nor text against number makes a difference, and the price
    // isn't compared.
    expect(record.equal(record.copy({ split: ['2', 1], costsPer: 5 }))).toBe(true);
    expect(record.equal(record.copy({ distance: 21 }))).toBe(false);
  });
});

test('sums the distances by period and member', () => {
  holdClock(new Date(2024, 2, 1));
  // Given out of order; the entry of type 99 ends the first period.
  const store = new ItemStoreMovement({
    data: [
      trip({ movementCode: 3, distance: 50, split: ['2'], createTime: '2024-02-03 00:00:00' }),
      trip({ movementCode: 1, costsPer: 2 }),
      trip({ movementCode: 2, movementType: 99, createTime: '2024-02-02 00:00:00' }),
    ],
  });
  const { periods } = store.getMovementPerPersonAsObject();
  expect(periods.map(({ to }) => to)).toEqual([new Date(2024, 1, 2), undefined]);
  expect(periods[0]?.object).toMatchObject({
    totalAllUsers: 100,
    totalAllUsersCosts: 200,
    users: { 1: { total: 50, totalCosts: 100 }, 2: { total: 50, totalCosts: 100 } },
  });
  expect(periods[1]?.object).toMatchObject({ totalAllUsers: 50, users: { 2: { total: 50, totalCosts: 0 } } });
  expect(periods[1]?.object.movements).toEqual([store.getMovement(3)]);
});
