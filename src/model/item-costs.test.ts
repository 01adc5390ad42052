/*
 * Builds items from plain cost, booking and trip records and checks who ends up owing whom in each
 * balance period. makeItem puts the settings in first, then the records, and calls finishUpdate
 * before any sums are read; the test that switches costs on later calls it again. The user of the
 * client is member 1 throughout, which decides the totals of "my user" and what is visible among
 * hidden members.
 */
import { beforeAll, expect, test } from 'vitest';
import { App } from '../core/app.ts';
import type { ItemSetting } from '../core/protocol.ts';
import { Item } from './item.ts';
import { setRecords } from './testing/records.ts';

const [ANNA, BEN, CLARA, OWNER] = [1, 2, 3, 4];
const HOUR = 3600;

beforeAll(() => {
  App.config.myUserCode = ANNA;
});

function makeItem(costs: object[], bookings: object[] = [], movements: object[] = [], settings: object = {}): Item {
  const item = new Item({ itemCode: 10 });
  const values = Object.entries({ hasCosts: 1, ...settings }).map(([name, value]) => ({ name, value }) as ItemSetting);
  item.setConfig(values, undefined, true);
  const members = [ANNA, BEN, CLARA, OWNER].map((userCode) => ({ userCode, name: `${userCode}` }));
  setRecords(item, { members, costs, bookings, movements });
  item.finishUpdate();
  return item;
}

/**
 * Keys that are whole numbers come out in ascending order, so the four balances belong to members
 * 1 to 4, whatever order the costs name them in.
 */
const balances = (item: Item): number[] =>
  Object.values(item.getCostsPerPersonAsObject().getNewest().users).map(({ balance }) => balance);

/**
 * Each of the three bears 30, so Anna, who paid 90, is owed 60 and the others owe 30 each.
 */
const expense = { costsCode: 1, userCode: ANNA, costType: 1, split: [ANNA, BEN, CLARA], value: 90, valuta: 0 };
/**
 * A pay-off moves its whole value from the first of split to the payer: Ben goes from -30 to 0 and
 * Anna from 60 to 30. It adds nothing to totalAllUsers, which stays 90.
 */
const payOff = { costsCode: 2, userCode: BEN, costType: 2, split: [ANNA], value: 30, valuta: HOUR };

test('who paid for others gets it back from them', () => {
  const { users, ...all } = makeItem([expense]).getCostsPerPersonAsObject().getNewest();
  expect(all).toMatchObject({ totalAllUsers: 90, totalMyUser: 30, totalMyUserBalance: 60, totalMyUserFullCosts: 90 });
  expect(users[ANNA]).toMatchObject({
    total: 90,
    totalSplitValue: 30,
    balance: 60,
    countMyCosts: 1,
    countOthersCosts: 0,
  });
  expect(users[BEN]).toMatchObject({
    total: 0,
    totalSplitValue: 30,
    balance: -30,
    countMyCosts: 0,
    countOthersCosts: 1,
  });

  const paid = makeItem([expense, payOff]);
  expect(balances(paid)).toEqual([30, 0, -30, 0]);
  expect(paid.getCostsPerPersonAsObject().getNewest().totalAllUsers).toBe(90);
  expect(paid.isCostsBalanced()).toBe(false);
  expect(makeItem([expense, payOff, { ...payOff, costsCode: 3, userCode: CLARA }]).isCostsBalanced()).toBe(true);
});

test('the use of an item is paid to its receivers, a booking once it is closed', () => {
  const use = { userCode: BEN, split: [BEN, CLARA], splitReceiver: [OWNER], createTime: 0 };
  const booking = { ...use, shareCode: 1, fromDate: 0, toDate: 3 * HOUR, costsPer: 2 };
  const trip = { ...use, movementCode: 1, distance: 120, costsPer: 0.3 };
  // Without a closeTime the booking is left out of the costs altogether.
  expect(balances(makeItem([], [booking]))).toEqual([0, 0, 0, 0]);
  // Three hours at 2 make 6 and a distance of 120 at 0.3 makes 36. The 42 is halved between Ben
  // and Clara, 21 each, and goes to the owner in full.
  expect(balances(makeItem([], [{ ...booking, closeTime: 3 * HOUR }], [trip]))).toEqual([0, -21, -21, 42]);
});

const reset = { costsCode: 9, userCode: ANNA, costType: 99 };
const on = (day: string): string => `2024-${day}:00 UTC`;
const use = { userCode: BEN, split: [BEN], splitReceiver: [ANNA] };

test('what a series has cost is dated by its uses, also when it goes on as another booking', () => {
  const series = { ...use, interval: 11, costsPer: 1, createTime: on('03-01 09:00') };
  // The first booking ends at midnight of the 6th, the day on which the second starts, so the two
  // together give one use a day from the 4th to the 7th with none counted twice.
  const bookings = ['03-04', '03-06'].map((day, index) => ({
    ...{ ...series, shareCode: index + 1, fromDate: on(`${day} 10:00`), toDate: on(`${day} 11:00`) },
    ...{ closeTime: on(`${day} 11:00`), interval_end: `2024-03-0${index === 0 ? 6 : 8} 00:00 UTC` },
  }));
  const { costs } = makeItem([], bookings).getAllCosts().getNewest();
  expect(costs.map(({ data }) => data.modifyTime?.getUTCDate())).toEqual([7, 6, 5, 4]);
});

/** Each period, and what Ben is owed in it. */
const periodsOfBen = (item: Item) =>
  item.getCostsPerPersonAsObject().periods.map(({ from, to, object }) => {
    return [from, to, object.users[BEN]?.balance];
  });

test('the first reset closes what trips and bookings have cost until then', () => {
  const booking = { ...use, shareCode: 1, costsPer: 3, fromDate: on('01-10 08:00'), toDate: on('01-10 10:00') };
  const trip = { ...use, costsPer: 0.5 };
  const item = makeItem(
    [{ ...reset, valuta: on('02-01 12:00') }],
    [{ ...booking, createTime: on('01-09 10:00'), closeTime: on('01-10 10:00') }],
    [
      { ...trip, movementCode: 1, distance: 100, createTime: on('01-20 10:00') },
      { ...trip, movementCode: 2, distance: 10, createTime: on('02-05 10:00') },
    ],
  );
  // The first period starts when the booking was closed, the earliest cost here. Ben alone bears 2
  // hours at 3 and 100 at 0.5, which makes 56; the trip after the reset leaves 5 for the open
  // period.
  const [start, end] = [new Date('2024-01-10T10:00Z'), new Date('2024-02-01T12:00Z')];
  expect(periodsOfBen(item)).toEqual([
    [start, end, -56],
    [end, undefined, -5],
  ]);
  // The screens find a closed period by its start.
  expect(item.getCostsPerPersonAsObject().getPeriod(start)?.users[ANNA]?.balance).toBe(56);

  // With no cost before the reset, the closed period still exists, but starts and ends at the same
  // moment.
  const unused = makeItem([{ ...reset, valuta: on('02-01 12:00') }]);
  expect(periodsOfBen(unused)).toEqual([
    [end, end, 0],
    [end, undefined, 0],
  ]);
});

test('a booking made before a reset and closed after it is still to be paid', () => {
  const shared = { ...expense, value: 30, split: [ANNA, BEN], valuta: on('01-07 10:00') };
  const friday = { ...use, shareCode: 1, costsPer: 2, fromDate: on('01-12 08:00'), toDate: on('01-12 18:00') };
  const costs = [shared, { ...reset, valuta: on('01-10 12:00') }].map((cost) => ({ ...cost, modifyTime: cost.valuta }));
  const item = makeItem(costs, [{ ...friday, createTime: on('01-08 10:00'), closeTime: on('01-12 18:00') }]);
  // Ben's half of the 30 falls before the reset. The booking counts from its closing on the 12th,
  // not from its entry on the 8th, so its 10 hours at 2 land in the open period.
  expect(periodsOfBen(item).map(([, , balance]) => balance)).toEqual([-15, -20]);
});

test('where members are hidden, what somebody hidden has booked counts for those who share it or are paid', () => {
  const time = { fromDate: 0, toDate: HOUR, closeTime: HOUR, createTime: 0 };
  const hidden = { shareCode: 1, userCode: 0, ...time, costsPer: 6 };
  const item = makeItem(
    [],
    [
      { ...hidden, split: [-3, ANNA], splitReceiver: [OWNER] },
      { ...hidden, split: [-3], splitReceiver: [ANNA] },
      { ...hidden, split: [-3], splitReceiver: [OWNER] },
    ],
  );
  item.setConfig('isAnonymized', 1, true);
  // Anna bears half of the first booking's 6 and receives all of the second's, so 6 - 3 = 3. The
  // third has no share for her and is skipped, which leaves two costs.
  const { totalMyUserBalance, costs } = item.getCostsPerPersonAsObject().getNewest();
  expect([totalMyUserBalance, costs.length]).toEqual([3, 2]);
});

test('costs count from the moment in which the item has them again', () => {
  const item = makeItem([expense], [], [], { hasCosts: 0 });
  expect(balances(item)).toEqual([0, 0, 0, 0]);
  item.setConfig('hasCosts', 1, true);
  item.finishUpdate();
  expect(balances(item)).toEqual([60, -30, -30, 0]);
});

test('expenses from before are still owed while only the use of the item costs something', () => {
  // Only the hourly price differs from the item above whose balances were all zero, and it is
  // enough to keep the old expense in the sums.
  const item = makeItem([expense], [], [], { hasCosts: 0, valuePricePerHour: 2 });
  expect(balances(item)).toEqual([60, -30, -30, 0]);
});
