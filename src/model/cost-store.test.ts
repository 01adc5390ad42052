/*
 * Checks how costs are shared, explained, paired and put into balance periods: through an item,
 * through a store filled directly and through a single record as a form holds it. The clock is
 * held and user 1 is the one who looks on, because next dates depend on the time and the values
 * for "me" on App.config. Entries are ordered by modifyTime, which the helper derives from their
 * code, so a code also tells when its entry was saved.
 */
import { afterEach, beforeEach, describe, expect, test } from 'vitest';
import { holdClock } from '../base/clock.ts';
import { App } from '../core/app.ts';
import { CostsDetailsModel } from './cost.ts';
import { ItemStoreCost } from './cost-store.ts';
import { TestItem } from './testing/item.ts';

beforeEach(() => {
  holdClock(new Date(2024, 2, 5, 12));
  App.config.myUserCode = 1;
});
afterEach(() => {
  holdClock();
  App.config.myUserCode = undefined;
});

const GROUP = 1;
const PAY_OFF = 2;
const RESET = 99;
const [A, B, C, D] = [1, 2, 3, 4];

/**
 * The code becomes the last digit of the seconds, so it has to stay below 10: code 3 counts as
 * saved at 10:00:03, after code 2. `data` is spread last and can replace each default.
 */
function cost(costsCode: number, data: object): object {
  return {
    costsCode,
    userCode: A,
    costType: GROUP,
    valuta: '2024-02-01 10:00:00',
    modifyTime: `2024-02-01 10:00:0${costsCode}`,
    ...data,
  };
}

describe('explains what an entry means for each member', () => {
  // In the entry's period A, B and C went 60, 40 and 0 kilometres and booked 0, 5 and 5 hours; later ones don't count.
  const trip = (userCode: number, distance: number, createTime = '2024-01-10 08:00:00') => ({
    userCode,
    split: [userCode],
    distance,
    createTime,
  });
  const hours = (userCode: number) => ({ userCode, fromDate: '2024-01-10 08:00', toDate: '2024-01-10 13:00' });
  const item = new TestItem({
    users: [A, B, C],
    movements: [
      trip(A, 60),
      trip(B, 40),
      { movementType: RESET, createTime: '2024-02-20 00:00:00' },
      trip(C, 500, '2024-02-21 00:00:00'),
    ],
    bookings: [hours(B), hours(C)],
  });
  // A group expense without a split gets the item's three users from the store before it is
  // explained.
  const explain = (data: object) => {
    item.load({ costs: [cost(1, data)] });
    return item.costs.items[0]?.data.splitExplaination;
  };

  // Each pair is the share and the change of the balance. By distance A went 60 of 100, so he
  // bears 54 of 90 and gets 36 back. With hours as well the two shares are averaged: A (0.6 + 0) /
  // 2 = 0.3, B (0.4 + 0.5) / 2 = 0.45, C (0 + 0.5) / 2 = 0.25.
  test.each([
    ['equally', { value: 90 }, { 1: [30, 60], 2: [30, -30], 3: [30, -30] }],
    ['by distance', { value: 90, movements: 1 }, { 1: [54, 36], 2: [36, -36], 3: [0, 0] }],
    ['by distance and hours', { value: 100, movements: 1, bookings: 1 }, { 1: [30, 70], 2: [45, -45], 3: [25, -25] }],
    [
      'by hours only, when nobody went anywhere',
      { value: 90, movements: 1, bookings: 1, split: [A, C], valuta: '2024-03-01 00:00:00', userCode: A },
      { 1: [0, 90], 3: [90, -90] },
    ],
    [
      'equally, when there is neither',
      { value: 90, movements: 1, split: [D, B], valuta: '2024-03-01 00:00:00', userCode: B },
      { 2: [45, 45], 4: [45, -45] },
    ],
    [
      'to the millionth',
      { value: 100 },
      { 1: [33.333333, 100 - 33.333333], 2: [33.333333, -33.333333], 3: [33.333333, -33.333333] },
    ],
  ])('%s', (_, data, expected) => {
    const split = explain(data)?.split ?? {};
    const result = Object.fromEntries(
      Object.entries(split).map(([code, { splittedValue, balanceChange }]) => [code, [splittedValue, balanceChange]]),
    );
    // toEqual tells 0 from -0, so the [0, 0] of C also demands that a share of nothing isn't
    // negated to -0.
    expect(result).toEqual(expected);
  });

  test('with what each one saves', () => {
    expect(explain({ value: 90, savings: 1 })).toMatchObject({
      mySplittedValue: 30,
      myBalanceChange: 60,
      mySavings: 60,
      split: { 3: { percentage: 1 / 3, splittedValue: 30, realCosts: 30, balanceChange: -30, savings: 60 } },
    });
  });

  test('paid by somebody who has no share', () => {
    // Has to be set before the entry is explained, since the values for "me" are worked out then.
    // D's own are read from the payer's extra entry: his share comes from realCosts, 0, and not
    // from splittedValue, 50.
    App.config.myUserCode = D;
    expect(explain({ value: 50, userCode: D, split: [A, B] })).toMatchObject({
      mySplittedValue: 0,
      myBalanceChange: 50,
      mySavings: 0,
      split: {
        1: { balanceChange: -25 },
        4: { percentage: 0, splittedValue: 50, realCosts: 0, balanceChange: 50, savings: 0 },
      },
    });
  });

  // A is the one who looks on: he gains as payer, loses as receiver, and has no change of his own
  // in a payment between B and C.
  test.each([
    [A, [B], 20],
    [B, [A], -20],
    [B, [C], undefined],
    // Nobody received it: it shows for everybody.
    [B, [], 20],
  ])('a payment from %i to %j', (userCode, split, myBalanceChange) => {
    const explanation = explain({ costType: PAY_OFF, value: 20, userCode, split });
    expect(explanation?.myBalanceChange).toBe(myBalanceChange);
    expect(explanation?.split[userCode]).toEqual({ balanceChange: 20 });
    if (split[0]) expect(explanation?.split[split[0]]).toEqual({ balanceChange: -20 });
  });

  test('in the form as in the store', () => {
    // The split is written out, because a record outside a store has nobody to fill it in. With
    // the item B bears 45 of the 100; without it the flags for distance and hours have no effect
    // and he bears a third.
    const data = cost(1, { value: 100, movements: 1, bookings: 1, split: [A, B, C] });
    const inForm = new CostsDetailsModel(data);
    inForm.setCostsExpaination(item);
    expect(inForm.data.splitExplaination).toEqual(explain(data));
    // An entry that waits for a connection knows no item, and shares equally.
    expect(new CostsDetailsModel({ ...data, offlineId: 7 }).getBalanceChange(B)).toBe(-33.333333);
    expect(inForm.getRealCostsValue(D)).toBe(0);
  });
});

test('puts the two entries of a payment together, and only those', () => {
  // Entry 3 names entry 2 as its parent, so 2 takes over B as receiver and 3 leaves the list,
  // though rawData keeps it.
  const store = new ItemStoreCost({
    data: [
      cost(1, { value: 5, split: [A] }),
      cost(2, { costType: PAY_OFF, value: 20 }),
      cost(3, { costType: PAY_OFF, value: 20, userCode: B, parentCostsCode: 2 }),
      // A recurring payment has no code that an answer could name.
      cost(0, { costType: PAY_OFF, value: 7, costsIntervalCode: 9, interval: 1 }),
    ],
  });
  expect(store.items.map(({ data }) => data.costsCode)).toEqual([0, 1, 2]);
  expect(store.rawData).toHaveLength(4);
  expect(store.getCost('2')?.data).toMatchObject({ toUserCode: B, split: [B] });
  // Entries 1 and 2 have the parent code 0, which means none. Were that taken for an answer, this
  // payment with code 0 would get a receiver.
  expect(store.getCostInterval(9)?.data.split).toEqual([]);
});

test('lists recurring costs by their next date', () => {
  const sorter = (data: object) =>
    new ItemStoreCost({ data: [cost(0, { costsIntervalCode: 4, ...data })] }).items[0]?.data.sorter;
  const until2099 = (date: Date): string => `30_${Date.UTC(2099, 0, 1) - date.getTime()}`;
  // The 31st is kept across the short February: the next date after 5 March is 31 March, not the
  // 29th.
  expect(sorter({ valuta: '2024-01-31 00:00:00', interval: 1 })).toBe(until2099(new Date(2024, 2, 31)));
  expect(sorter({ valuta: '2024-05-01 00:00:00', interval: 4 })).toBe(until2099(new Date(2024, 4, 1)));
});

test('puts entries into the balance periods that there were when they were saved', () => {
  // Entry 2 is dated after the reset but was saved before it, so it stays in the first period.
  // Entries 4 and 5 were saved later and go by their dates: 10 February, the very moment of the
  // reset, opens the second period, and 1 January falls into the first.
  const store = new ItemStoreCost({
    data: [
      cost(1, { valuta: '2024-02-01 00:00:00' }),
      cost(2, { valuta: '2024-02-20 00:00:00' }),
      cost(3, { costType: RESET, valuta: '2024-02-10 00:00:00' }),
      cost(4, { valuta: '2024-02-10 00:00:00' }),
      cost(5, { valuta: '2024-01-01 00:00:00' }),
      // Saved before the reset, a recurring cost goes on after it.
      cost(0, { costsIntervalCode: 6, interval: 1, valuta: '2024-02-01 00:00:00' }),
    ],
  });
  const codes = (withoutDefinitions?: boolean) =>
    store.getAllCosts(withoutDefinitions).periods.map(({ object }) => object.costs.map(({ data }) => data.costsCode));
  expect(codes()).toEqual([
    [1, 2, 5],
    [4, 0],
  ]);
  expect(codes(true)).toEqual([[1, 2, 5], [4]]);
});

test('compares as the form needs it, and knows when a cost is due', () => {
  const entry = new CostsDetailsModel(cost(0, { split: [A, '2'], valuta: '2024-01-31 08:00:00', interval: 1 }));
  expect(entry.equal(entry.copy({ split: [2, '1'], valuta: new Date(2024, 0, 31, 23) }))).toBe(true);
  // [A, A] is as long as the split it is compared with, so comparing lengths or looking for A
  // alone wouldn't do.
  for (const change of [{ split: [A] }, { split: [A, A] }, { valuta: new Date(2024, 1, 1) }, { savings: 1 }]) {
    expect(entry.equal(entry.copy(change))).toBe(false);
  }
  // Only the pictures of the record that is asked are looked at, hence the copy asks here.
  expect(entry.copy({ pictures: [{ status: 'new' }] }).equal(entry)).toBe(false);
  expect(entry.getNextExecution()).toEqual(new Date(2024, 2, 31, 8));
  expect([entry.isNew(), entry.isFutureCost(), entry.copy({ costsCode: 3 }).isNew()]).toEqual([true, false, false]);
});
