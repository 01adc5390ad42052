/*
 * Checks what a member pays when an item's settings, owner or administrators change while bookings
 * stand. A test sets up three people and a booking of Ben's with share(), then moves the clock,
 * switches something and reads the balances, in the order Ann, Ben, Clara. The steps must follow
 * each other in time, because each switch splits or closes bookings by what has begun at that
 * moment. A change at noon comes after the morning's booking, which therefore still goes by the
 * old terms.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { startService, TestUser } from '../testing/client.ts';
import { booking, itemForm, shareItem } from '../testing/items.ts';
import { keepUp } from '../upkeep.ts';
import { Settlement } from './settlement.ts';

// Noon of the day before the first booking, so that no time has begun when it's made.
beforeEach(() => void vi.useFakeTimers({ toFake: ['Date'], now: Date.UTC(2031, 0, 1, 12) }));
afterEach(() => void vi.useRealTimers());

/**
 * Moving the clock closes nothing by itself: what is due waits for the next upkeep.
 */
const at = (day: number, hour = 12, minute = 0): void => {
  vi.setSystemTime(Date.UTC(2031, 0, day, hour, minute));
};
/**
 * Without an hour it's the midnight at which the day begins.
 */
const on = (day: number, hour = 0): string =>
  `2031-01-${String(day).padStart(2, '0')} ${String(hour).padStart(2, '0')}:00`;

/** Ben has booked Ann's van from 9 to 11: an hour costs 2, so each time 4. */
async function share(settings: object, entry: object) {
  const running = await startService();
  const people: TestUser[] = [];
  for (const name of ['Ann', 'Ben', 'Clara']) people.push(await TestUser.signUp(running, name));
  const [ann, ben, clara] = people as [TestUser, TestUser, TestUser];
  const itemCode = await shareItem(ann, [ben, clara], settings);
  const ask = async (action: string, form: object) => {
    expect(await ben.ask('calendarData', booking(action, itemCode, form))).toMatchObject({ success: true });
  };
  await ask('insert', { fromDate: on(2, 9), toDate: on(2, 11), interval: 11, ...entry });
  const { db } = running.app.service;
  return {
    ...{ db, ask, ben, clara, itemCode },
    /** A single switch, as its page saves it. */
    async set(config: object) {
      await ann.ask('treeData');
      expect(await ann.ask('itemData', { ...itemForm(ann, itemCode), config: JSON.stringify(config) })).toMatchObject({
        success: true,
      });
    },
    async handOver({ userCode }: TestUser) {
      expect(await ann.ask('itemData', { action: 'switchOwner', itemCode, userCode })).toMatchObject({ success: true });
    },
    balances(): number[] {
      // A booking counts only once it's closed, so whatever is due by now has to close before the
      // sums are read.
      keepUp(running.app.service);
      const { users } = new Settlement(db, itemCode).getCostsPerPersonAsObject().getNewest();
      // Adding 0 turns -0 into 0, as toEqual tells them apart.
      return people.map(({ userCode }) => (users[userCode]?.balance ?? 0) + 0);
    },
  };
}

type Switched = [day: number, config: object][];
/**
 * The 5th lies between a lock on the 4th and its end on the 6th. What began while Ben couldn't use
 * the van closes at a price of 0.
 */
const single = { interval: 0, fromDate: on(5, 9), toDate: on(5, 11) };
/**
 * The last time is on the 8th. A series with an end keeps the price at which it was booked, so
 * seven times 4.
 */
const untilNinth = { interval_end: on(9) };
/**
 * Bookings wait until somebody ends them. Past times of a series aren't caught up with and stay
 * free, while a single one closes at its price once closing by itself is switched on.
 */
const BY_HAND = { isBookingAutoClose: 0 };

/** From the 2nd to the 8th there are seven mornings. Settings change at noon. */
test.each<[string, Switched, number, object?, object?]>([
  ['nothing changes', [], 28],
  [
    'the van is locked from the 4th to the 6th',
    [
      [4, { isLocked: 1 }],
      [6, { isLocked: 0 }],
    ],
    20,
  ],
  [
    'it is locked by mistake',
    [
      [4, { isLocked: 1 }],
      [4, { isLocked: 0 }],
    ],
    28,
  ],
  ['bookings are switched off', [[4, { hasBookings: 0 }]], 12],
  ['the price rises to 5', [[4, { valuePricePerHour: 5 }]], 52],
  ['the price rises, but the series has an end', [[4, { valuePricePerHour: 5 }]], 28, untilNinth],
  ['its use is free', [[4, { hasPricePer: 0 }]], 12],
  [
    'its use is free by mistake',
    [
      [4, { hasPricePer: 0 }],
      [4, { hasPricePer: 1 }],
    ],
    28,
  ],
  ['bookings close by themselves from the 4th on', [[4, { isBookingAutoClose: 1 }]], 16, {}, BY_HAND],
  [
    'they do by mistake',
    [
      [4, { isBookingAutoClose: 1 }],
      [4, BY_HAND],
    ],
    0,
    {},
    BY_HAND,
  ],
  ['they no longer do', [[4, BY_HAND]], 12],
  [
    'a single booking while it is locked',
    [
      [4, { isLocked: 1 }],
      [6, { isLocked: 0 }],
    ],
    0,
    single,
  ],
  [
    'a single booking after it was locked',
    [
      [3, { isLocked: 1 }],
      [4, { isLocked: 0 }],
    ],
    4,
    single,
  ],
  ['a single booking after a new price', [[4, { valuePricePerHour: 5 }]], 4, single],
  ['a single booking that nobody has ended', [[6, { isBookingAutoClose: 1 }]], 4, single, BY_HAND],
  ['the same when it is locked, too', [[6, { isBookingAutoClose: 1, isLocked: 1 }]], 4, single, BY_HAND],
])('what a member pays when %s', async (_, changes, expected, entry = {}, settings = {}) => {
  const { set, balances } = await share(settings, entry);
  for (const [day, config] of changes) {
    // A price of 5 from the 4th on gives three times 4 and four times 10, so 52. A lock from the
    // 4th to the 6th leaves out the mornings of the 5th and the 6th, so 20.
    at(day);
    await set(config);
  }
  at(8);
  expect(balances()).toEqual([expected, -expected + 0, 0]);
});

test.each([
  ['a single booking', single],
  ['a series', {}],
])('whoever leaves a van that is locked pays nothing for what began meanwhile: %s', async (_, entry) => {
  const { set, ben, itemCode, balances } = await share({}, entry);
  await set({ isLocked: 1 });
  // Ben leaves in the middle of a time that began under the lock.
  at(5, 10);
  expect(await ben.ask('itemUserData', { action: 'delete', itemCode })).toMatchObject({ success: true });
  at(8);
  expect(balances()).toEqual([0, 0, 0]);
});

test.each([
  ['a single booking', single],
  ['one of a series', { interval: 11, fromDate: on(4, 9), toDate: on(4, 11) }],
])('whoever is using a van when it is locked gives it back with what its meter shows: %s', async (_, entry) => {
  const { set, ben, itemCode, balances } = await share({ hasMovementCounter: 1, valueMovementCounter: 100 }, entry);
  const end = async (chosen: object) => {
    const { success, error } = await ben.ask('itemData', { a: 'sio', ic: itemCode, o: JSON.stringify(chosen) });
    return [success, error?.errorCode];
  };
  const use = { booking: { c: 1 }, movement: { d: 10, reading: 110 } };
  at(4, 12);
  // In the series the 4th has already cost something, so only the difference is compared later.
  const before = balances()[1]!;
  await set({ isLocked: 1 });
  expect(await end(use), 'before it begins').toEqual([false, 1]);
  await set({ isLocked: 0 });
  at(5, 10);
  await set({ isLocked: 1 });
  // Under the lock, whoever is using the van can send what its meter shows but not where it
  // stands. The refused request doesn't end the use, so the next one still can.
  expect(await end({ ...use, position: { latLng: { lat: 52, lng: 13 } } })).toEqual([false, 1]);
  expect(await end(use)).toEqual([true, undefined]);
  expect(await end({ ...use, movement: { d: 10, reading: 120 } }), 'once it has ended').toEqual([false, 1]);
  // The van stays locked, so later times of the series add nothing. Of the 7, the hour from 9 to
  // 10 makes 2, which leaves 5 for the distance.
  at(8);
  // An hour, and ten kilometres
  expect(balances()[1]! - before).toBe(-7);
});

test('while a van is locked, a series costs its user something only as long as he administers it', async () => {
  const { set, balances, ben } = await share({}, {});
  at(3);
  await set({ isLocked: 1 });
  at(5);
  await set({ itemAdmins: [ben.userCode] });
  at(6);
  await set({ itemAdmins: [] });
  at(8);
  // He pays for the 2nd and the 3rd, before the lock, and for the 6th, when he was an
  // administrator: three times 4.
  expect(balances()[1]).toBe(-12);
});

type Shared = Awaited<ReturnType<typeof share>>;

test.each<[string, (shared: Shared) => Promise<void>]>([
  ['the settings name him', ({ set, clara }) => set({ valuePricePerReceiver: [clara.userCode] })],
  ['the van is handed over to him', ({ handOver, clara }) => handOver(clara)],
])('what a series costs goes to somebody else as soon as %s', async (_, change) => {
  const shared = await share({}, {});
  at(4);
  await change(shared);
  at(8);
  // Ann gets the 2nd to the 4th, three times 4, and Clara the 5th to the 8th, four times 4. Ben
  // pays for all seven.
  expect(shared.balances()).toEqual([12, -28, 16]);
});

test.each<[string, object, number, number]>([
  ['costs that time less, and its card says so', {}, 4, -24],
  ['costs nothing where nobody has ended any', BY_HAND, 0, 0],
])('a series of which one past time is deleted %s', async (_, settings, change, balance) => {
  const { db, ask, ben, balances } = await share(settings, {});
  at(8);
  // Called for its upkeep: the seven times have to close first, so that the deletion gives back 4
  // of 28.
  balances();
  await ask('delete', { shareCode: 1, fromDate: on(2, 9), interval: 11, deleteMode: 2 });
  const { object } = db.get<{ object: string }>('SELECT object FROM messages ORDER BY chatCode DESC LIMIT 1')!;
  expect(JSON.parse(object).bc?.[ben.userCode]?.d ?? 0).toBe(change);
  expect(balances()[1]).toBe(balance);
});

const seventh = { shareCode: 1, fromDate: on(7, 9), toDate: on(7, 11), interval: 11 };

test.each([
  ['one of its times was deleted', 'delete', { ...seventh, deleteMode: 2 }],
  [
    'it comes at another hour later on',
    'update',
    { ...seventh, fromDate: on(7, 8), changeMode: 11, formerDate: on(7, 9) },
  ],
])(
  'a new price is for all that is still to come of a series without an end, also when %s',
  async (_, action, entry) => {
    const { ask, set, balances } = await share({}, {});
    // Either request gives the first part an end before the 7th. Taken by itself it would keep the
    // old price, and the sum would be five times 4; as the series goes on behind it, the new price
    // holds for it too.
    await ask(action, entry);
    at(4);
    await set({ valuePricePerHour: 5 });
    at(6);
    // Three times 4 up to the 4th, then two times 10.
    expect(balances()[1]).toBe(-32);
  },
);

test('whoever ends what he uses may know his series from before the price has changed', async () => {
  const { ask, set, balances } = await share({}, {});
  at(3);
  // The new price splits the series: from the 4th on it's a booking with another code, while Ben
  // still sends code 1.
  await set({ valuePricePerHour: 5 });
  at(4, 10);
  // Ended at 10, the time has lasted one hour. The second request must not end anything more.
  for (const _answer of ['lost', 'heard']) await ask('endBooking', { shareCode: 1 });
  at(4);
  // Two mornings at 4 and one hour at 5.
  expect(balances()[1]).toBe(-13);
});
