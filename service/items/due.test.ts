/*
 * Lets bookings end and expenses fall due while nobody sends a request, and checks the cards that
 * are written once somebody does. The tests enter everything ahead of time, move the clock beyond
 * it and ask for `treeData`, which makes the service catch up. `readBalances` then reads from the
 * cards what a member was owed after each event. The numbers show both the order of the events and
 * that none of them counts anything that came later.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { type Running, startService, TestUser } from '../testing/client.ts';
import { booking, cost, hoursFromNow, shareItem } from '../testing/items.ts';

// The tests replace the clock midway. Without this, the next one would start in the future.
afterEach(() => void vi.useRealTimers());

// The use from hour 1 to 3 brings Ann 4, the expense at hour 5 adds half of 10, and the use from
// hour 7 to 9 adds 4 again: 4, 9, 13. If all bookings were closed before the expense, its card
// would say 13 already.
test('what happened while nobody was there is told in the order in which it did, with the balances of then', async () => {
  const running = await startService();
  const ann = await TestUser.signUp(running, 'Ann');
  const ben = await TestUser.signUp(running, 'Ben');
  const itemCode = await shareItem(ann, [ben], { valuePricePerHour: 2 });
  // Ann gets 4 for Ben's use, and each month half of what she pays.
  await ben.ask('calendarData', booking('insert', itemCode, { fromDate: hoursFromNow(1), toDate: hoursFromNow(3) }));
  await ann.ask('itemCostsData', cost('insert', itemCode, { valuta: `${hoursFromNow(5)}:00`, value: 10, interval: 1 }));
  await ben.ask('calendarData', booking('insert', itemCode, { fromDate: hoursFromNow(7), toDate: hoursFromNow(9) }));
  // The `Z` makes the text count as UTC. Without it, `Date.parse` would take it for local time,
  // and the clock would be off by the zone of the machine.
  vi.useFakeTimers({ toFake: ['Date'], now: Date.parse(`${hoursFromNow(11)}Z`) });
  await ben.ask('treeData');
  expect(readBalances(running, itemCode, ann)).toEqual([4, 9, 13]);
});

// Ben's series is closed once, after its first time, so there is one card for it. At hour 5 that
// first time and the expense make 4 + 5 = 9, although four more times have passed by the moment of
// catching up.
test('later times of a series aren’t in a balance of before', async () => {
  const running = await startService();
  const ann = await TestUser.signUp(running, 'Ann');
  const ben = await TestUser.signUp(running, 'Ben');
  const itemCode = await shareItem(ann, [ben], { valuePricePerHour: 2 });
  const daily = { fromDate: hoursFromNow(1), toDate: hoursFromNow(3), interval: 11 };
  await ben.ask('calendarData', booking('insert', itemCode, daily));
  await ann.ask('itemCostsData', cost('insert', itemCode, { valuta: `${hoursFromNow(5)}:00`, value: 10, interval: 1 }));
  vi.useFakeTimers({ toFake: ['Date'], now: Date.parse(`${hoursFromNow(24 * 5)}Z`) });
  await ben.ask('treeData');
  expect(readBalances(running, itemCode, ann)).toEqual([4, 9]);
  await ann.ask('itemCostsData', cost('insert', itemCode, { value: 10 }));
  // By hour 120 the series has come five times, which makes 20. With half of both expenses, 5 and
  // 5, that is 30. This is where the later times show for the first time.
  expect(readBalances(running, itemCode, ann)).toEqual([4, 9, 30]);
});

// The three share one due time and are executed in one step, yet each has a card that counts no
// more than what came before it. Ann gets 5 for her 10, loses 2 for Ben's 4 and gets 15 for her
// 30: 5, 3, 18.
test('expenses that fall due together are news one by one, each with the balances of its own', async () => {
  const running = await startService();
  const ann = await TestUser.signUp(running, 'Ann');
  const ben = await TestUser.signUp(running, 'Ben');
  const itemCode = await shareItem(ann, [ben]);
  const monthly = { valuta: `${hoursFromNow(1)}:00`, interval: 1 };
  await ann.ask('itemCostsData', cost('insert', itemCode, { ...monthly, value: 10 }));
  await ben.ask('itemCostsData', cost('insert', itemCode, { ...monthly, value: 4 }));
  await ann.ask('itemCostsData', cost('insert', itemCode, { ...monthly, value: 30 }));
  vi.useFakeTimers({ toFake: ['Date'], now: Date.parse(`${hoursFromNow(2)}Z`) });
  await ben.ask('treeData');
  expect(readBalances(running, itemCode, ann)).toEqual([5, 3, 18]);
});

// Listed are the changes for Ann, Ben and Clara. Before Clara's use, Ben has all the booked hours
// and bears the whole expense of 90. Her 6 hours against his 3 leave him 30, so he gets 60 back.
// She owes those 60 and 12 for her hours, which go to Ann. Where use is free, the first two change
// nobody's balance and leave no card.
test.each<[string, object, number[][]]>([
  [
    'closes by itself',
    {},
    [
      [4, -4, 0],
      [2, -2, 0],
      [12, 60, -72],
    ],
  ],
  [
    'is ended by hand an hour late',
    { isBookingAutoClose: 0 },
    [
      [4, -4, 0],
      [2, -2, 0],
      [12, 60, -72],
    ],
  ],
  ['is free', { valuePricePerHour: 0 }, [[0, 60, -60]]],
])('the card of a use that %s tells what becomes of an expense by booked time, too', async (_, settings, expected) => {
  const running = await startService();
  // They sign up at the same time, but `Promise.all` keeps the order of the names.
  const people = await Promise.all(['Ann', 'Ben', 'Clara'].map((name) => TestUser.signUp(running, name)));
  const [ann, ben, clara] = people as [TestUser, TestUser, TestUser];
  const itemCode = await shareItem(ann, [ben, clara], settings);
  const use = async (user: TestUser, from: number, to: number) => {
    const period = { fromDate: hoursFromNow(from), toDate: hoursFromNow(to) };
    const { firstId } = await user.ask('calendarData', booking('insert', itemCode, period));
    // The clock stands an hour after the end when the use is ended by hand. The price still goes
    // by the time that was booked.
    vi.useFakeTimers({ toFake: ['Date'], now: Date.parse(`${hoursFromNow(to + 1)}Z`) });
    await user.ask('calendarData', booking('endBooking', itemCode, { shareCode: firstId }));
  };
  await use(ben, 1, 3);
  // With `bookings` set, the expense is divided by booked hours, so uses that come after it still
  // shift who bears how much.
  await ann.ask('itemCostsData', cost('insert', itemCode, { bookings: 1 }));
  await use(ben, 5, 6);
  await use(clara, 8, 14);
  const sql = `SELECT object FROM messages WHERE object LIKE '{"type":"ib","v":1,"s":2,%' ORDER BY chatCode`;
  const cards = running.app.service.db.all<{ object: string }>(sql).map(({ object }) => JSON.parse(object).bc);
  // A card lists changes by user code. Who isn't in it has had none, which counts as 0.
  expect(cards.map((changes) => people.map(({ userCode }) => changes[userCode]?.d ?? 0))).toEqual(expected);
});

// As nobody has booked yet, Ben first bears half of 90. Ann's two hours put all of it on her, so
// he is at 0, and his own 12 is then owed to him in full. His late hour is a third of the three
// booked, so he takes over 34 of the 102 and falls to -22. The price of the hour, 2, makes it -24.
test('each card goes on from the balances of the one before', async () => {
  const running = await startService();
  const ann = await TestUser.signUp(running, 'Ann');
  const ben = await TestUser.signUp(running, 'Ben');
  const itemCode = await shareItem(ann, [ben]);
  const book = (fromDate: string, toDate: string) => booking('insert', itemCode, { fromDate, toDate });
  await ann.ask('itemCostsData', cost('insert', itemCode, { bookings: 1 }));
  await ann.ask('calendarData', book(hoursFromNow(1), hoursFromNow(3)));
  // Due at the moment when Ann's use is over.
  const monthly = { valuta: `${hoursFromNow(3)}:00`, interval: 1, bookings: 1, value: 12 };
  // Both fall due at the same moment, and the use has to be closed first: just then do its hours
  // count, and Ann bears all 12 instead of half.
  await ben.ask('itemCostsData', cost('insert', itemCode, monthly));
  vi.useFakeTimers({ toFake: ['Date'], now: Date.parse(`${hoursFromNow(6)}Z`) });
  // Entered after its time.
  await ben.ask('calendarData', book(hoursFromNow(4), hoursFromNow(5)));
  await ben.ask('treeData');
  const balances = readBalances(running, itemCode, ben);
  expect(balances).toEqual([-45, 0, 12, -22, -24]);
  // `d` has to be the step from the card before, with 0 before the first one. A gap would mean
  // that a change has happened between two cards without being told.
  expect(readBalances(running, itemCode, ben, 'd')).toEqual(
    balances.map((sum, index) => sum - (balances[index - 1] ?? 0)),
  );
});

test('an expense that is due at midnight is news of its day, also on a device whose clock is a little slow', async () => {
  const running = await startService();
  const ann = await TestUser.signUp(running, 'Ann');
  const itemCode = await shareItem(ann, []);
  const day = hoursFromNow(48).slice(0, 10);
  await ann.ask('itemCostsData', cost('insert', itemCode, { valuta: `${day} 00:00:00`, interval: 1 }));
  // Two days after the due date, so that a message dated by the moment of catching up would fall
  // on the wrong day.
  vi.useFakeTimers({ toFake: ['Date'], now: Date.parse(`${hoursFromNow(96)}Z`) });
  await ann.ask('treeData');
  const sql = 'SELECT createTime FROM messages ORDER BY chatCode DESC';
  const { createTime } = running.app.service.db.get<{ createTime: number }>(sql)!;
  // A clock that is 30 seconds slow still has to show the first minute of that day. The time of
  // the message therefore lies at least half a minute after midnight, yet within that minute.
  for (const slow of [0, 30]) expect(new Date((createTime - slow) * 1000).toISOString()).toContain(`${day}T00:00`);
});

/** What somebody was owed after each of the events that have changed it, or by how much each has (`d`). */
function readBalances({ app }: Running, itemCode: number, { userCode }: TestUser, figure: 'b' | 'd' = 'b'): number[] {
  // Messages that change no balance have no `bc` and are left out. The lookup below has no
  // fallback, so it suits members whom each of the found cards mentions.
  const sql = 'SELECT object FROM messages WHERE channel = ? AND object LIKE \'%"bc"%\' ORDER BY chatCode';
  const cards = app.service.db.all<{ object: string }>(sql, String(itemCode));
  return cards.map(({ object }) => JSON.parse(object).bc[userCode][figure]);
}
