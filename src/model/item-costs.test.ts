import { beforeAll, expect, test } from 'vitest';
import { App } from '../core/app.ts';
import { Item } from './item.ts';

const [ANNA, BEN, CLARA, OWNER] = [1, 2, 3, 4];
const HOUR = 3600;

beforeAll(() => {
  App.config.myUserCode = ANNA;
});

function makeItem(costs: object[], bookings: object[] = [], movements: object[] = [], hasCosts = 1): Item {
  const item = new Item({ itemCode: 10 });
  const joined = { invitation_accepted: true, request_accepted: true };
  for (const userCode of [ANNA, BEN, CLARA, OWNER]) item.setUser({ userCode, name: `${userCode}`, ...joined } as never);
  item.setConfig('hasCosts', hasCosts, true);
  item.setMovement({ objectDirty: true, object: movements } as never);
  item.setShares({ objectDirty: true, object: bookings as never });
  item.setCosts({ objectDirty: true, objectCosts: costs as never });
  item.finishUpdate();
  return item;
}

const balances = (item: Item): number[] =>
  Object.values(item.getCostsPerPersonAsObject().getNewest().users).map(({ balance }) => balance);

const expense = { costsCode: 1, userCode: ANNA, costType: 1, split: [ANNA, BEN, CLARA], value: 90, valuta: 0 };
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
  expect(balances(makeItem([], [booking]))).toEqual([0, 0, 0, 0]);
  expect(balances(makeItem([], [{ ...booking, closeTime: 3 * HOUR }], [trip]))).toEqual([0, -21, -21, 42]);
});

test('costs count from the moment in which the item has them again', () => {
  const item = makeItem([expense], [], [], 0);
  expect(balances(item)).toEqual([0, 0, 0, 0]);
  item.setConfig('hasCosts', 1, true);
  item.finishUpdate();
  expect(balances(item)).toEqual([60, -30, -30, 0]);
});
