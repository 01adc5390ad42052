/*
 * Checks how resets divide the accounts of a shared item into periods, and in which period each
 * trip, booking and expense ends up. Each test starts a service, moves a faked clock with at, acts
 * through clients and compares Ben's balances, one number per period with the open one last. Those
 * numbers are worked out by the client's model as well as by Settlement, and the two must agree.
 * Times are hours from one fixed start, so calls of at don't add up: at(50) after at(48) is two
 * hours later.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { App } from '../../src/core/app.ts';
import { Item } from '../../src/model/item.ts';
import { getUser } from '../accounts.ts';
import { Refused } from '../calls.ts';
import { startService, TestUser } from '../testing/client.ts';
import { booking, cost, hoursFromNow, itemForm, shareItem } from '../testing/items.ts';
import { memberItem } from './item.ts';
import { addMovement } from './movements.ts';
import { Settlement } from './settlement.ts';

// Without this, a faked date would stay for the next test.
afterEach(() => void vi.useRealTimers());

/** Lets clocks show the time some hours from the full hour in which the test began. */
function at(hours: number): void {
  // Only Date is faked. Timers go on as usual, so requests to the running service still finish.
  // The Z makes the text count as UTC.
  vi.useFakeTimers({ toFake: ['Date'], now: Date.parse(`${hoursFromNow(hours)}Z`) });
}

/** Ann gets what Ben pays: 2 per hour, 0.50 per km. */
async function gather(settings: object = {}) {
  // Set before the service starts, so that sign-ups and the sharing happen at hour 0 too.
  at(0);
  const running = await startService();
  const ann = await TestUser.signUp(running, 'Ann');
  const ben = await TestUser.signUp(running, 'Ben');
  const clara = await TestUser.signUp(running, 'Clara');
  const itemCode = await shareItem(ann, [ben, clara], settings);
  const { db } = running.app.service;
  const change = async (who: TestUser, path: string, params: Record<string, unknown>): Promise<void> => {
    // A refused step fails the test here, rather than later as a puzzling balance.
    expect(await who.ask(path, params)).toMatchObject({ success: true });
  };
  return {
    db,
    ann,
    ben,
    clara,
    itemCode,
    change,
    book: (entry: object, action = 'insert') => change(ben, 'calendarData', booking(action, itemCode, entry)),
    drive: (distance: number) => change(ben, 'itemMovementData', { action: 'insert', itemCode, distance }),
    reset: async (...targets: string[]) => {
      await ann.ask('treeData');
      return change(ann, 'itemData', { action: 'balance', itemCode, targets: JSON.stringify(targets) });
    },
    /** Ben's balance in each period, as his client and the service work it out. */
    read: async (): Promise<number[]> => {
      // Ben's client has to catch up first, as readBalances sees only what is in his tree.
      await ben.ask('treeData');
      const own = readBalances(ben, itemCode);
      const settlement = new Settlement(db, itemCode);
      // getBalances gives one number per user, which must be that of the last period.
      expect(settlement.getBalances().get(String(ben.userCode)) ?? 0, 'as news tell it').toBe(own.at(-1));
      const { periods } = settlement.getCostsPerPersonAsObject();
      expect(periods.map(({ object }) => object.users[ben.userCode]?.balance ?? 0)).toEqual(own);
      return own;
    },
  };
}

/**
 * Builds the client's Item from the synchronised tree. App.config is shared by all users in this
 * process, so myUserCode is set on each call: the total read at the end is that user's. The sums
 * are read only after finishUpdate.
 */
function readBalances({ tree, userCode }: TestUser, itemCode: number): number[] {
  const { entry, members, shares, costs, movements } = tree.items.get(itemCode)!;
  const [objectCosts, objectInterval] = costs as object[][];
  App.config.myUserCode = userCode;
  const item = new Item({ itemCode, admin: entry.admin });
  for (const member of members.values()) item.setUser(member);
  item.setConfig(entry.config, undefined, true);
  item.setMovement({ objectDirty: true, object: movements } as never);
  item.setShares({ objectDirty: true, object: shares } as never);
  item.setCosts({ objectDirty: true, objectCosts, objectInterval } as never);
  item.finishUpdate();
  return item.getCostsPerPersonAsObject().periods.map(({ object }) => object.totalMyUserBalance);
}

test('a reset closes what there is, and nothing when it is asked for again', async () => {
  const { drive, reset, read, db } = await gather();
  await drive(100);
  at(1);
  // The second round finds nothing open and must not add an empty period. 100 km at 0.50 make the
  // -50.
  for (let count = 0; count < 2; count++) await reset('cost', 'movement', 'booking');
  expect(await read()).toEqual([-50, 0]);
  at(2);
  // No expense has come since, and yet Ben owes something.
  await drive(10);
  at(3);
  for (let count = 0; count < 2; count++) await reset('cost', 'movement');
  expect(await read()).toEqual([-50, -5, 0]);
  // A reset leaves a row of type 99 in the table of its target. Two resets had something to close,
  // so costs and movements have two each; bookings have none, since nothing was ever booked.
  const count = (table: string, type: string) => db.all(`SELECT 1 FROM ${table} WHERE ${type} = 99`).length;
  expect([count('costs', 'costType'), count('movements', 'movementType'), count('bookings', 'bookingType')]).toEqual([
    2, 2, 0,
  ]);
});

test('no deletion of a booking takes a reset back', async () => {
  const { db, ann, itemCode, book, reset } = await gather();
  await book({ fromDate: hoursFromNow(-3), toDate: hoursFromNow(-1) });
  await reset('booking');
  // The booking has the code 1 and the reset's row 2. The row is named once directly and once as
  // the series of a time that doesn't exist; it has to outlast both.
  for (const codes of [{ shareCode: 2 }, { shareCode: 3, seriesCode: 2 }]) {
    const entry = { ...codes, fromDate: hoursFromNow(0), deleteMode: 2 };
    await ann.ask('calendarData', booking('delete', itemCode, entry));
    expect(db.all('SELECT shareCode FROM bookings WHERE bookingType = 99')).toEqual([{ shareCode: 2 }]);
  }
});

test('what was booked before a reset and used after it is still to be paid', async () => {
  const { ann, ben, itemCode, change, book, reset, read } = await gather();
  const split = JSON.stringify([ann.userCode, ben.userCode]);
  await change(ann, 'itemCostsData', cost('insert', itemCode, { value: 30, split }));
  // Booked before the reset at 48 but used from 96 to 106: ten hours at 2 make -20 in the second
  // period. The first has only Ben's half of the 30.
  await book({ fromDate: hoursFromNow(96), toDate: hoursFromNow(106) });
  at(48);
  await reset('cost');
  at(130);
  expect(await read()).toEqual([-15, -20]);
});

const past = { fromDate: hoursFromNow(20), toDate: hoursFromNow(23) };
const daily = { ...past, interval: 11 };

test('a booking that is entered or moved after a reset, for a time before it, counts after it', async () => {
  const { book, drive, reset, read } = await gather();
  await book({ fromDate: hoursFromNow(200), toDate: hoursFromNow(201) });
  await drive(10);
  at(48);
  await reset('cost');
  at(50);
  await book(past);
  // Moves the booking of hour 200 to a time before the reset. With the three hours of the new one
  // that makes four hours, or -8, in the open period, because both changes came after the reset
  // and the closed -5 has to stay.
  await book({ shareCode: 1, fromDate: hoursFromNow(30), toDate: hoursFromNow(31) }, 'update');
  at(51);
  expect(await read()).toEqual([-5, -8]);
});

test('so does each time of a series, also when one of them is deleted', async () => {
  const { book, drive, reset, read } = await gather();
  await drive(10);
  at(72);
  await reset('cost');
  at(73);
  await book(daily);
  at(74);
  // By hour 74 the times from 20, 44 and 68 are over: three times three hours at 2 make 18.
  expect(await read()).toEqual([-5, -18]);
  // Takes out just the time that begins at hour 20. The two that are left make 12 and must not
  // slip into the closed period.
  await book({ shareCode: 1, ...daily, deleteMode: 2 }, 'delete');
  expect(await read()).toEqual([-5, -12]);
});

test('what is over and open when bookings begin to close by themselves counts from then on', async () => {
  const { ann, itemCode, change, book, drive, reset, read } = await gather({ isBookingAutoClose: 0 });
  await book(past);
  await drive(10);
  at(48);
  await reset('cost');
  // The booking ended at 23 but is still open, as nothing closes it by itself, so neither period
  // has it yet.
  expect(await read()).toEqual([-5, 0]);
  await change(ann, 'itemData', itemForm(ann, itemCode, { isBookingAutoClose: 1 }));
  at(49);
  // Its three hours appear as -6 after the reset, although they lie before it: the closed period
  // keeps the balance that it was settled with.
  expect(await read()).toEqual([-5, -6]);
});

test.each([{}, { isBooking24h: 1 }])('a use that ends seconds before a reset was settled: %j', async (settings) => {
  const { db, itemCode, book, reset } = await gather(settings);
  await book({ fromDate: hoursFromNow(0), toDate: hoursFromNow(9) });
  at(5);
  // The use ends at 5:00:20 and the reset comes at 5:00:40, within the same minute. An end rounded
  // up to the next minute would lie after the reset and be charged to the new period.
  vi.setSystemTime(Date.now() + 20_000);
  await book({ shareCode: 1 }, 'endBooking');
  vi.setSystemTime(Date.now() + 20_000);
  await reset('booking');
  const { periods } = new Settlement(db, itemCode).getBookingsPerPersonAsObject();
  expect(periods.map(({ object }) => object.totalAllUsers > 0)).toEqual([true, false]);
});

test('a later time of a series stays in its period when it is changed', async () => {
  const { book, reset, read } = await gather();
  await book({ ...daily, interval_end: hoursFromNow(100) });
  at(70);
  await reset('cost');
  at(72);
  // The times of 20, 44, 68 and 92 hours: two were over at the reset.
  expect(await read()).toEqual([-12, -6]);
  // Shortens the second time by an hour. The first period then has 6 and 4, and nothing is left
  // for hour 68. Unlike a booking moved as a whole after a reset, this time stays in the period
  // where it was already settled.
  const second = { shareCode: 1, fromDate: hoursFromNow(44), toDate: hoursFromNow(46), changeMode: 11 };
  await book(second, 'update');
  expect(await read()).toEqual([-10, 0]);
});

test('where members are hidden from each other, everybody hears of a reset and knows what he owes', async () => {
  const { ann, ben, clara, itemCode, change, drive, reset, read } = await gather();
  await drive(10);
  at(1);
  await change(ann, 'itemData', itemForm(ann, itemCode, { isAnonymized: 1 }));
  await reset('cost');
  expect(await read()).toEqual([-5, 0]);
  // One hour costs 2, of which Ben bears half, so he must see -1 even though Clara is hidden from
  // him.
  const shared = { fromDate: hoursFromNow(2), toDate: hoursFromNow(3), split: [clara.userCode, ben.userCode] };
  await change(clara, 'calendarData', booking('insert', itemCode, shared));
  at(4);
  expect(await read()).toEqual([-5, -1]);
});

test('a message tells what a change means, whatever time and refused changes have done since the one before', async () => {
  const { db, ben, itemCode, book, drive } = await gather({ isBookingAutoClose: 0 });
  // Reads the newest message only, so it has to be called right after the action in question.
  const readCard = () => {
    const { object } = db.get<{ object: string }>('SELECT object FROM messages ORDER BY chatCode DESC LIMIT 1')!;
    return JSON.parse(object);
  };
  await book(past);
  // The movement is really added within the outer change before the throw takes it back. Whatever
  // was worked out for it on the way must be forgotten as well.
  expect(() => {
    db.change(() => {
      addMovement(db, memberItem(db, itemCode, getUser(db, ben.userCode)!), {
        distance: 100,
        info: '',
        split: undefined,
      });
      throw new Refused();
    });
  }).toThrow(Refused);
  await drive(10);
  // Both numbers come from the 10 km alone. A trace of the refused 100 km would put them off by
  // 50.
  expect(readCard().bc[ben.userCode]).toEqual({ b: -5, d: -5 });
  at(30);
  // Since the last message the clock has passed the hours 20 to 23 of the first booking. The card
  // for this new one must not present them as its doing.
  await book({ fromDate: hoursFromNow(40), toDate: hoursFromNow(41) });
  expect(readCard().dc, 'hours that were over before').toBeUndefined();
});
