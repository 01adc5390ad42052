/*
 * Runs a whole service with three members and checks what remains when one of them leaves an item
 * while he has bookings, a trip or shares in what others pay. `gather` sets up the people, the
 * item and small helpers around one database, and `settle` moves the clock on and reads the
 * balances. The clock stands at noon of 6 January 2031 until then, so what lies before that moment
 * has been used and what lies after it is free again. The expected balances are listed in the
 * order Mia, Anna, Ben. Mia owns the van, so what the others pay for using it is credited to her.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { startService, TestUser } from '../testing/client.ts';
import { booking, cost, itemForm, shareItem } from '../testing/items.ts';
import { keepUp } from '../upkeep.ts';
import { Settlement } from './settlement.ts';

/** A Monday. */
const NOON = Date.UTC(2031, 0, 6, 12);
const DAY = 24 * 60 * 60 * 1000;

// Just `Date` is replaced: timers go on as usual, so that requests to the running service still
// get their answers.
beforeEach(() => void vi.useFakeTimers({ toFake: ['Date'], now: NOON }));
afterEach(() => void vi.useRealTimers());

/** A time on a day of that January. */
const on = (day: number, hour = 0): string =>
  `2031-01-${String(day).padStart(2, '0')} ${String(hour).padStart(2, '0')}:00`;
const from = (fromDate: string, toDate: string, entry: object = {}) => ({ fromDate, toDate, ...entry });
const DAILY = { interval: 11 };
const WEEKLY = { interval: 12 };

/** Mia shares a van with Anna and Ben. An hour costs 2, a kilometre 0.50. */
async function gather(settings: object = {}) {
  const running = await startService();
  const people: TestUser[] = [];
  // They sign up one after another, which keeps `people` in this order. `settle` answers in the
  // same order, so index 2 is Ben.
  for (const name of ['Mia', 'Anna', 'Ben']) people.push(await TestUser.signUp(running, name));
  const [mia, anna, ben] = people as [TestUser, TestUser, TestUser];
  const itemCode = await shareItem(mia, [anna, ben], settings);
  const { db } = running.app.service;
  return {
    ...{ running, db, mia, anna, ben, itemCode },
    // Without sharers the split goes out as an empty list, and the booking is then borne by
    // whoever makes it.
    async book(user: TestUser, entry: object, sharers: TestUser[] = []) {
      const split = sharers.map(({ userCode }) => userCode);
      return user.ask('calendarData', booking('insert', itemCode, { ...entry, split }));
    },
    // Ben leaves by himself unless told otherwise. With a `userCode` in `params` and another
    // `user`, the same request removes somebody.
    leave: (params: object = {}, user = ben) => user.ask('itemUserData', { action: 'delete', itemCode, ...params }),
    /** What each has, after everything that was booked is over. */
    async settle(): Promise<number[]> {
      // Sixty days on, the bookings of that January are over. The upkeep has to run before the
      // balances are read, since it brings about what has fallen due by then.
      vi.setSystemTime(NOON + 60 * DAY);
      keepUp(running.app.service);
      const { users } = new Settlement(db, itemCode).getCostsPerPersonAsObject().getNewest();
      // The final `+ 0` turns a negative zero into a plain one, because `toEqual` tells the two
      // apart. Who has no balance yet counts as 0.
      return people.map(({ userCode }) => Math.round((users[userCode]?.balance ?? 0) * 100) / 100 + 0);
    },
    /** The cards in the chat: whose they are, about what, and what has happened to it. */
    cards(): string[] {
      // A card is stored as JSON and so begins with a brace, which tells it from what people have
      // written. The order of `chatCode` is the order in which the cards came.
      const sql = "SELECT fromUserName AS name, object FROM messages WHERE object LIKE '{%' ORDER BY chatCode";
      const names: Record<string, string> = { ib: 'booking', im: 'trip' };
      const events: Record<string, string> = { '-1': 'added', 1: 'deleted', 2: 'finished' };
      return db.all<{ name: string; object: string }>(sql).map(({ name, object }) => {
        const { type, s } = JSON.parse(object);
        return `${name}: ${names[type]} ${events[s]}`;
      });
    },
  };
}

// At 2 an hour, use from 9 until noon makes 6. Whole days count to midnight: the 5th and the 6th
// are 48 hours, so 96. The daily series has 6 hours on the 4th, 6 on the 5th and 3 on the 6th
// until noon, 15 hours in all, so 30. What begins at 13 hasn't been used at all.
test.each<[string, object, object, number]>([
  ['a booking for three weeks', {}, from(on(6, 9), on(27)), -6],
  ['the same where members are hidden from each other', { isAnonymized: 1 }, from(on(6, 9), on(27)), -6],
  ['one of whole days, to the end of the day', { isBooking24h: 1 }, from(on(5), on(27)), -96],
  ['one that is over and that nobody has ended', { isBookingAutoClose: 0 }, from(on(5, 9), on(5, 11)), -4],
  ['a series: what it was, and what runs now', {}, from(on(4, 9), on(4, 15), DAILY), -30],
  ['the first time of a series', { isBookingAutoClose: 0 }, from(on(6, 9), on(6, 15), WEEKLY), -6],
  ['the last day of a series of whole days', { isBooking24h: 1 }, from(on(5), on(6), DAILY), -96],
  ['a booking for later', {}, from(on(6, 13), on(27)), 0],
])('whoever leaves owes what he has used until then: %s', async (_, settings, entry, balance) => {
  const { ben, anna, book, leave, settle } = await gather({ isBookOnBookingNotClosedAllowed: 0, ...settings });
  expect(await book(ben, entry)).toMatchObject({ success: true });
  // The second request stands for one that is sent again because its answer was lost: it has to
  // succeed although Ben is gone already.
  for (const answer of ['lost', 'heard']) expect(await leave(), answer).toMatchObject({ success: true });
  // Most of these bookings would still cover the 7th if leaving had not cut them off. Anna's own
  // booking costs Ben nothing, so his balance below stays what he has used himself.
  expect(await book(anna, from(on(7), on(8))), 'the van is free').toMatchObject({ success: true });
  expect((await settle())[2]).toBe(balance);
});

/**
 * The cases below get all that `gather` returns, so that a way of leaving can act as Ben, as Mia
 * or on the database.
 */
type Gathered = Awaited<ReturnType<typeof gather>>;

// These ways to go take different requests, yet the outcome has to be the same for all: the trip
// is kept, the running booking ends now and the later ones are freed.
test.each<[string, (all: Gathered) => Promise<unknown>]>([
  ['leaves', ({ leave }) => leave()],
  ['is removed', ({ leave, mia, ben }) => leave({ userCode: ben.userCode }, mia)],
  [
    'is banned',
    ({ mia, ben, itemCode }) => mia.ask('itemUserData', { action: 'ban', itemCode, userCode: ben.userCode }),
  ],
  ['deletes his account', ({ ben }) => ben.send('account', { action: 'logout', deleteAccount: true })],
  [
    'is taken out of a group',
    async ({ db, mia, ben, itemCode }) => {
      db.run('UPDATE users SET tenantAdmin = 1 WHERE userCode = ?', mia.userCode);
      // Ben has joined directly in `gather`. The mark makes his membership one that comes from a
      // group, so that it ends when he is taken out of it.
      db.run('UPDATE members SET throughGroup = 1 WHERE userCode = ?', ben.userCode);
      const { userGroupCode } = await mia.ask('userGroupData', { action: 'insert', name: 'Family' });
      const add = { action: 'add', userGroupCode };
      await mia.ask('userGroupData', { ...add, object: 'user', users: JSON.stringify([{ userCode: ben.userCode }]) });
      await mia.ask('userGroupData', { ...add, object: 'item', items: JSON.stringify([itemCode]) });
      // Taking out expects a list of bare codes, where adding expects objects with a `userCode`.
      return mia.ask('userGroupData', { ...add, action: 'delete', object: 'user', users: `[${ben.userCode}]` });
    },
  ],
])('the trip and the booking of somebody who %s end as if he had ended them', async (_, go) => {
  const all = await gather({ hasMovementCounter: 1, valueMovementCounter: 100 });
  const { db, anna, ben, itemCode, book, settle, cards } = all;
  // Three bookings for three outcomes: one that is running and ends, one for later that is Ben's
  // alone and goes without a card, and one for later that he shares with Anna, who is told that
  // it's off.
  await book(ben, from(on(6, 9), on(27)), [ben, anna]);
  await book(ben, from(on(28), on(29)));
  await book(ben, from(on(29), on(30)), [ben, anna]);
  // The trip is left running and without a finish, so that it is up to the departure to keep it
  // with the distance last reported, 12.
  await ben.ask('itemMovementData', { action: 'startTracking', itemCode, track: '{"id":0,"lat":52,"lng":13}' });
  const trip = { movementCode: 1, distance: 12, tracking: [{ id: 1, lat: 52, lng: 13 }] };
  await ben.ask('itemMovementData', { action: 'updateTracking', track: JSON.stringify({ [itemCode]: trip }) });
  // The bookings above have left cards of their own. Counting them first lets the check look at
  // what the departure adds.
  const before = cards().length;

  expect(await go(all)).toMatchObject({ success: true });
  // The order matters: the trip is kept before bookings end, and later times are freed last. The
  // cards are Ben's even when Mia has removed him.
  expect(cards().slice(before)).toEqual(['Ben: trip added', 'Ben: booking finished', 'Ben: booking deleted']);
  const { config } = db.get<{ config: string }>('SELECT config FROM items WHERE itemCode = ?', itemCode)!;
  // The meter began at 100 and moves on by the 12 of the trip.
  expect(JSON.parse(config)).toMatchObject({ valueMovementCounter: 112 });
  await anna.ask('treeData');
  // Anna's tree, brought up to date by changes, has to equal one that is loaded from scratch. A
  // change that isn't noted for the members would show up as a difference here.
  expect(anna.tree.toPlain().items).toEqual((await anna.startAgain()).toPlain().items);
  // The 3 hours make 6, shared by Ben and Anna with 3 each. The trip makes 12 times 0.50, so 6 for
  // Ben alone. He owes 9, Anna 3, and Mia gets 12.
  expect(await settle()).toEqual([12, -3, -9]);
});

// A time that has begun is shared to its end, even though Ben leaves at noon: 6 hours make 12,
// half of it his. Of the daily series, the 5th and 6th cost 24 for both, and the 7th and 8th 24
// for Anna alone, so 36 and 12. The series ends at midnight before the 9th, which therefore isn't
// in it.
test.each<[string, object, number[]]>([
  ['for later', from(on(7, 9), on(7, 12)), [6, -6, 0]],
  ['every week from later on', from(on(7, 9), on(7, 12), { ...WEEKLY, interval_end: on(15) }), [12, -12, 0]],
  ['that has begun', from(on(6, 9), on(6, 15)), [12, -6, -6]],
  ['every day since yesterday', from(on(5, 9), on(5, 15), { ...DAILY, interval_end: on(9) }), [48, -36, -12]],
])('whoever leaves bears nothing of what another has booked for both: %s', async (_, entry, expected) => {
  const { mia, anna, ben, itemCode, book, leave, settle } = await gather();
  await book(anna, entry, [anna, ben]);
  await leave();
  await mia.ask('treeData');
  // Ben disappears from a booking that isn't his own. Mia's tree has to learn of that through
  // changes as well as through a fresh start.
  expect(mia.tree.toPlain().items[itemCode]).toEqual((await mia.startAgain()).toPlain().items[itemCode]);
  expect(await settle()).toEqual(expected);
});

// Ben's hour at 18 comes three times, on the 6th, 7th and 8th, each after Mia has gone at noon.
// The 6 that it costs is therefore owed to Anna, and her own day on the 20th costs her nothing on
// balance.
test('the money for what is used later goes to who owns the item then', async () => {
  const { db, mia, anna, ben, itemCode, book, settle } = await gather();
  // Anna becomes an administrator too, so that the van still has an owner when Mia's account is
  // deleted.
  await mia.ask('itemData', itemForm(mia, itemCode, { itemAdmins: [mia.userCode, anna.userCode] }));
  await book(mia, from(on(6, 9), on(6, 18)));
  await book(ben, from(on(6, 18), on(6, 19), { ...DAILY, interval_end: on(9) }));
  await book(anna, from(on(20), on(21)));
  // A blocked time isn't somebody's use, so it outlasts the member who has entered it, as the last
  // check shows.
  await book(mia, from(on(22), on(23), { bookingType: 1 }));
  await mia.send('account', { action: 'logout', deleteAccount: true });
  expect(await settle(), 'Mia has used her own van').toEqual([0, 6, -6]);
  expect(db.all('SELECT 1 FROM bookings WHERE bookingType = 1'), 'blocked times').toHaveLength(1);
});

// Six single hours at 2 make 12 for Mia. Ben shares those of the 1st and the 3rd, which lie before
// he left, and owes 1 for each. Anna bears the other half of these two and the whole of the hours
// on the 7th (two of them), the 8th and the 15th: 2 + 8 = 10.
test('a booking that is saved after somebody has left is without him, unless he was there', async () => {
  const { db, anna, ben, itemCode, book, leave, settle } = await gather();
  const both = [anna.userCode, ben.userCode];
  // The series ends on the 2nd, so it has come just once. Extending it later adds times that Ben
  // has no part in.
  const over = from(on(1, 9), on(1, 10), { ...WEEKLY, interval_end: on(2) });
  const later = { ...from(on(7, 9), on(7, 10)), split: both };
  const save = (action: string, entry: object, insertId?: string) =>
    anna.ask('calendarData', { ...booking(action, itemCode, entry), insertId });
  await book(anna, over, [anna, ben]);
  await save('insert', later, 'a81c');
  await leave();
  const cards = db.all('SELECT 1 FROM messages').length;
  // The repeated request still names Ben in its split, as the first one did. It has to be
  // recognised by its `insertId` and answered with the same booking instead of being entered or
  // announced anew.
  expect(await save('insert', later, 'a81c'), 'its answer was lost').toMatchObject({ success: true, firstId: 2 });
  expect(db.all('SELECT 1 FROM messages'), 'nothing is new').toHaveLength(cards);
  await save('insert', { ...later, fromDate: on(7, 10), toDate: on(7, 11) });
  // This one is entered after Ben has left but for a time before that, so he still bears half of
  // it.
  await save('insert', { ...later, fromDate: on(3, 10), toDate: on(3, 11) });
  // Two more weeks: only the first time was with Ben.
  expect(await save('update', { ...over, shareCode: 1, interval_end: on(16), split: both })).toMatchObject({
    success: true,
  });
  expect(await settle()).toEqual([12, -10, -2]);
});

// The series runs from the 5th to the 11th. Ben's departure divides it: the 5th and 6th stay
// shared, and what begins on the 7th is a booking of its own. The change applies from the 8th and
// the deletion from the 9th, so four hours remain, worth 8. Ben owes 1 for each of the first two,
// Anna the other 6.
test('a form that was open while somebody left still means the same times of its series', async () => {
  const { db, anna, ben, itemCode, book, leave, settle } = await gather();
  const daily = { ...DAILY, interval_end: on(12) };
  await book(anna, from(on(5, 9), on(5, 10), daily), [anna, ben]);
  await leave();
  // The form still says `shareCode` 1, the code of the whole series when it was opened, although
  // the 8th and the 9th no longer belong to the booking with that code.
  const opened = (day: number, entry: object) => ({ ...from(on(day, 9), on(day, 10), daily), shareCode: 1, ...entry });
  const change = { info: 'Tools', split: [anna.userCode, ben.userCode], changeMode: 11, formerDate: on(8, 9) };
  expect(await anna.ask('calendarData', booking('update', itemCode, opened(8, change)))).toMatchObject({
    success: true,
  });
  await anna.ask('calendarData', booking('delete', itemCode, opened(9, { deleteMode: 1 })));
  // Three rows are left: the two days with Ben, the 7th, and the 8th with its new text.
  expect(db.all('SELECT info FROM bookings')).toEqual([{ info: '' }, { info: '' }, { info: 'Tools' }]);
  expect(await settle()).toEqual([8, -6, -2]);
});

test('a recurring expense that is saved after somebody has left is without him', async () => {
  const { db, anna, ben, itemCode, leave } = await gather();
  const both = JSON.stringify([anna.userCode, ben.userCode]);
  const save = (action: string, entry: object) =>
    anna.ask('itemCostsData', cost(action, itemCode, { valuta: `${on(7)}:00`, interval: 1, split: both, ...entry }));
  await save('insert', {});
  await leave();
  await save('update', { costsIntervalCode: 1, value: 100 });
  // With Ben taken out, this split would have nobody left in it. The expense then falls to Anna,
  // who enters it.
  await save('insert', { split: `[${ben.userCode}]` });
  const left = { split: `[${anna.userCode}]` };
  expect(db.all('SELECT value, split FROM costIntervals')).toEqual([
    { value: 100, ...left },
    { value: 90, ...left },
  ]);
});

// Eva has been invited but hasn't joined, so declining leaves no card. The hour that Anna has
// booked for both, worth 2, is Anna's alone.
test('whoever declines an invitation has nothing to end, and pays nothing', async () => {
  const { mia, anna, running, itemCode, leave, book, settle, cards } = await gather();
  const eva = await TestUser.signUp(running, 'Eva');
  const users = JSON.stringify([{ name: 'Eva', id: eva.email }]);
  await mia.ask('itemUserData', { action: 'add', itemCode, users });
  await book(anna, from(on(7, 9), on(7, 10)), [anna, eva]);
  const before = cards();
  expect(await leave({}, eva)).toMatchObject({ success: true });
  expect(cards()).toEqual(before);
  expect(await settle()).toEqual([2, -2, 0]);
});
