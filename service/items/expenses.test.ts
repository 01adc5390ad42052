/*
 * Runs the service's expense requests end to end: requests go in through signed-up test users, and
 * the outcome is read from their answers, the database tables and the balances that Settlement
 * works out. Each test calls gather for a running service with Ann, Ben and a shared item, then
 * moves the faked clock by hand, so the order of at, enter, reset and read is part of what is
 * tested. Fixed codes such as costsCode 1 rely on the order in which a test enters things. Two
 * ideas recur: a request sent again with the same insertId must not count twice, and a reset
 * closes a period and opens the next.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { type AnyAnswer, startService, TestUser } from '../testing/client.ts';
import { cost, invite, itemForm, shareItem, timezone } from '../testing/items.ts';
import { Settlement } from './settlement.ts';

const HOUR = 60 * 60 * 1000;
const DAY = 24 * HOUR;
/** A midnight ahead, so that no day changes within a test. */
const START = (Math.floor(Date.now() / DAY) + 1) * DAY;

// Tests that don't set the clock themselves thus run at hour 0, exactly midnight UTC.
beforeEach(() => at(0));
afterEach(() => void vi.useRealTimers());

/** Lets the service's clock show an hour of the day on which the test begins, or of a later one. */
function at(hours: number): void {
  // Only Date is faked, so real timers go on and the requests can finish. The clock stands still
  // until it is set again.
  vi.useFakeTimers({ toFake: ['Date'], now: START + hours * HOUR });
}

/** The same as forms write it. */
function time(hours: number): string {
  // Cuts the UTC form to seconds and puts a space for the T: hour 9 ends in " 09:00:00". Fractions
  // work too, 59.9 being 11:54 on the third day.
  return new Date(START + hours * HOUR).toISOString().slice(0, 19).replace('T', ' ');
}

/** Ann and Ben share what Ann enters: 90 unless it says otherwise. */
async function gather(settings: object = {}) {
  const running = await startService();
  const ann = await TestUser.signUp(running, 'Ann');
  const ben = await TestUser.signUp(running, 'Ben');
  // The settings come last in the spread, so a test can override the default.
  const itemCode = await shareItem(ann, [ben], { hasMovementCosts: 0, ...settings });
  const { db } = running.app.service;
  return {
    running,
    db,
    ann,
    ben,
    itemCode,
    // Sends one form as Ann unless told otherwise. What the entry leaves out is up to cost.
    enter: (entry: object, action = 'insert', who = ann): Promise<AnyAnswer> =>
      who.ask('itemCostsData', cost(action, itemCode, entry)),
    batch: (entries: object[], who = ann): Promise<AnyAnswer> => {
      // The whole list is turned into JSON once, so nested values must be plain here, which is why
      // timezone is parsed first. The entry comes last and overrides the defaults.
      const list = entries.map((entry) => ({ ...cost('insert', itemCode), timezone: JSON.parse(timezone), ...entry }));
      return who.ask('itemCostsData', { action: 'batch', list: JSON.stringify(list) });
    },
    reset: async (): Promise<void> => {
      // A reset is refused to someone who has not yet heard of the latest changes, so Ann fetches
      // them first.
      await ann.ask('treeData');
      const answer = await ann.ask('itemData', { action: 'balance', itemCode, targets: '["cost"]' });
      expect(answer.success).toBe(true);
    },
    /** What the others owe Ben, in each period. */
    read: (): number[] => {
      // Gives one number for each period, the oldest first. A negative one means that Ben owes,
      // and a period without him counts as 0.
      const { periods } = new Settlement(db, itemCode).getCostsPerPersonAsObject();
      return periods.map(({ object }) => object.users[ben.userCode]?.balance ?? 0);
    },
  };
}

// Ben's half of 90 is -45. In the last row the repeated insert carries 60 and replaces the first
// amount, so his half becomes -30 rather than -75.
test.each<[string, string, object, object, number]>([
  ['whose note is mended', 'update', { valuta: time(9) }, { costsCode: 1 }, -45],
  ['for a day to come', 'update', { valuta: time(60) }, { costsCode: 1, valuta: time(60) }, -45],
  ['that is sent again', 'insert', { valuta: time(9), insertId: 'a' }, { insertId: 'a', value: 60 }, -30],
])('an entry %s stays in the period that a reset has closed', async (_name, action, entry, again, balance) => {
  const { enter, reset, read } = await gather();
  at(9);
  await enter(entry);
  at(10);
  await reset();
  at(11);
  // Sent twice, since the entry has to stay in its closed period after the first change as well.
  // The valuta of hour 11 lies after the reset at hour 10, unless the row brings its own.
  for (const info of ['Mended', 'Mended again']) {
    expect(await enter({ valuta: time(11), ...again, info }, action)).toMatchObject({ success: true });
  }
  expect(read()).toEqual([balance, 0]);
});

const waiting = { offlineId: 1, insertId: 'a', valuta: time(18), modifyTime: time(18) };
const payment = { costType: 2, value: 45 };
// The reset is at hour 60 and the request at hour 61, both on the third day. Hour 59.9 is before
// the reset but on the same day, so it still counts as new. A difference of -14 hours makes hour
// 61 read as 47, which is today for that user. An expense written offline at hour 18 for that same
// day also goes to the open period, while one for another day, or a payment, goes to the closed
// one.
test.each<[string, object, object, { archived?: true; told?: true }]>([
  ['today, on a slow clock', { valuta: time(59.9) }, {}, {}],
  ['today, on a clock that still shows yesterday', { valuta: time(47), serverTimeDiff: -14 * HOUR }, {}, {}],
  ['for a day before the reset', { valuta: time(20) }, {}, { archived: true, told: true }],
  ['without a connection before the reset', waiting, {}, {}],
  ['without a connection for another day', waiting, { valuta: time(-30) }, { archived: true, told: true }],
  ['without a connection as a payment', waiting, payment, { archived: true }],
])('an expense that is entered %s counts where its payer expects it', async (_name, entry, more, expected) => {
  const { ann, ben, db, enter, batch, reset, read } = await gather();
  await enter({ valuta: time(0) });
  at(60);
  await reset();
  at(61);
  const split = 'costType' in more ? [ben.userCode] : null;
  // A single form carries split as JSON text. The batch call below puts the plain value back,
  // because batch encodes the whole list itself.
  const data = { ...entry, ...more, split: JSON.stringify(split), info: 'Fuel & <more>' };
  for (let count = 0; count < 2; count++) {
    const { success, message } = 'offlineId' in entry ? await batch([{ ...data, split }]) : await enter(data);
    expect(success).toBe(true);
    // The note contains a "<", which has to arrive escaped in the message. A repeated request must
    // bring the same message again.
    expect(message).toEqual(expected.told ? [{ title: 'Expenses', msg: expect.stringContaining('&#60;more') }] : []);
    // Without an insertId a second sending would be a new expense, so only the rows with one go
    // round again.
    if (!('insertId' in entry)) break;
    // Its answer was lost, and there was another reset before it came again.
    at(62);
    // This adds further periods behind the entry. The repeat must not move it there, so the
    // indexes 0 and 1 below stay valid.
    await reset();
  }
  const sums = read();
  // The first period already holds -45 from the expense at hour 0. An archived entry adds another
  // -45, be it half of 90 or a payment of 45 to Ben alone, which makes -90. Otherwise the second
  // period holds -45 by itself.
  expect(sums[expected.archived ? 0 : 1]).toBe(expected.archived ? -90 : -45);
  // Two rows, the first expense and the entry, show that the repeat made no third one.
  expect(db.all('SELECT 1 FROM costs WHERE userCode = ? AND costType < 99', ann.userCode)).toHaveLength(2);
});

test('as long as nobody has booked, the card of an expense by booked time tells no other shares than equal ones', async () => {
  const { db, ben, enter } = await gather();
  await enter({ bookings: 1 });
  // Takes the message with the highest chatCode, the last one written.
  const { object } = db.get<{ object: string }>('SELECT object FROM messages ORDER BY chatCode DESC')!;
  const { dc, bc } = JSON.parse(object);
  expect([dc, bc[ben.userCode].d]).toEqual([undefined, -45]);
});

test('a recurring expense comes about once on a day, however often its form is sent', async () => {
  const { db, enter } = await gather();
  // Gives the number of expenses written and the next date of each series. The table holds
  // seconds, Date wants milliseconds.
  const read = () => [
    db.all<{ valuta: number }>('SELECT valuta FROM costs').length,
    db.all<{ valuta: number }>('SELECT valuta FROM costIntervals').map(({ valuta }) => new Date(valuta * 1000)),
  ];
  const monthly = { interval: 1, insertId: 'a' };
  at(9);
  await enter({ ...monthly, valuta: time(9) });
  const first = read();
  expect(first).toEqual([1, [expect.any(Date)]]);
  at(10);
  await enter({ ...monthly, valuta: time(10) });
  // Changing the series to an earlier hour of the same day must neither write a second expense nor
  // shift the next date.
  await enter({ interval: 1, costsIntervalCode: 1, valuta: time(0) }, 'update');
  expect(read()).toEqual(first);
  await enter({ interval: 4, costsIntervalCode: 1, valuta: time(11) }, 'update');
  // Only the count is compared, because another interval may well move the next date.
  expect(read()[0]).toBe(1);
  // Interval 0 under the same insertId turns the series into a single expense: the series goes,
  // and the row already written takes the new value instead of being joined by another.
  await enter({ interval: 0, insertId: 'a', valuta: time(11), value: 70 });
  expect(read()).toEqual([1, []]);
  expect(db.all('SELECT value FROM costs')).toEqual([{ value: 70 }]);
});

/** Two months and a day ago, so that three are due. */
const due = { interval: 1, valuta: time(-62 * 24), info: 'Rent', value: 500 };
// Two calendar months last at most 62 days and three at least 89, so exactly three dates are due
// whenever the tests run. A start ten days ago leaves one. The last two columns are the values
// expected in costs and in costIntervals.
test.each<[string, object, string, unknown[], unknown[]]>([
  ['with another amount', { value: 550 }, 'insert', [550, 550, 550], [550]],
  ['from another day on', { valuta: time(-10 * 24) }, 'insert', [500], [500]],
  ['as one that comes once', { interval: 0, value: 550 }, 'insert', [550], []],
  ['to be deleted', {}, 'delete', [], []],
])(
  'a recurring expense that was sent without an answer and comes again %s',
  async (_, change, action, sums, series) => {
    const { db, enter } = await gather();
    const read = (table: string) =>
      db.all<{ value: number }>(`SELECT value FROM ${table} WHERE info = 'Rent'`).map(({ value }) => value);
    await enter({ ...due, insertId: 'a' });
    // A second series of the same user and date, which shows that the repeat touches only what its
    // own insertId made.
    await enter({ ...due, info: 'Parking', value: 10 });
    // No code is sent, even for deleting: without an answer the sender knows only the insertId.
    expect(await enter({ ...due, ...change, insertId: 'a' }, action)).toMatchObject({ success: true });
    expect([read('costs'), read('costIntervals')]).toEqual([sums, series]);
    expect(db.all("SELECT 1 FROM costs WHERE info = 'Parking'")).toHaveLength(3);
  },
);

test('years of a recurring expense are one piece of news, with the sum', async () => {
  const { db, itemCode, enter, batch } = await gather();
  // From January nine years ago to last December there are 108 monthly dates, so more than 100
  // hold on any day of the year.
  const year = new Date(START).getUTCFullYear() - 9;
  await enter({ interval: 1, valuta: `${year}-01-31 10:00:00`, value: 0.1 });
  const costs = db.all('SELECT 1 FROM costs');
  expect(costs.length).toBeGreaterThan(100);
  const cards = db.all<{ object: string }>(
    "SELECT object FROM messages WHERE channel = ? AND object LIKE '{%'",
    String(itemCode),
  );
  // One card for all of them. Adding 0.1 over and over drifts in binary fractions, so the sum is
  // expected rounded to cents: 108 expenses give 10.8.
  expect(cards.map(({ object }) => JSON.parse(object).no.v)).toEqual([Number((costs.length / 10).toFixed(2))]);
  // This entry has no offlineId and the batch fails as a whole. With offlineIds, successList names
  // the entries that went through.
  expect(await batch([{ interval: 1 }]), 'all or none').toMatchObject({ success: false });
});

test('whoever has all the recurring expenses that he can have reads so, and changes and deletes them', async () => {
  const { db, enter, batch } = await gather();
  // The first date is tomorrow, so the series exists without any expense yet.
  const monthly = { interval: 1, valuta: time(24) };
  await enter(monthly);
  const columns = 'itemCode, userCode, costType, split, value, valuta, firstValuta, interval, timezone, info, steps';
  const others = 'savings, movements, bookings, createTime, modifyTime, rev';
  const copy = `INSERT INTO costIntervals (${columns}, ${others}) SELECT ${columns}, ${others} FROM costIntervals`;
  // Adds 499 copies to the one series, which makes 500. The condition matters: without it each
  // round would copy all rows and double the table. The columns leave out costsIntervalCode, so
  // that each copy gets its own.
  for (let count = 1; count < 500; count++) db.run(`${copy} WHERE costsIntervalCode = 1`);
  expect(await enter(monthly)).toMatchObject({
    success: false,
    serverMessages: [{ text: expect.stringContaining('500') }],
  });
  expect(await batch([{ ...monthly, offlineId: 1 }, { offlineId: 2 }])).toMatchObject({ successList: [2] });
  // Changing a series adds none, so it works at the limit. Deleting one makes room, and the same
  // form that was refused then succeeds.
  expect(await enter({ ...monthly, costsIntervalCode: 1, value: 5 }, 'update')).toMatchObject({ success: true });
  expect(await enter({ costsIntervalCode: 1 }, 'delete')).toMatchObject({ success: true });
  expect(await enter(monthly)).toMatchObject({ success: true });
});

test('while an item has no expenses, none comes about by itself, nor later', async () => {
  const { ann, db, itemCode, enter } = await gather();
  await enter({ interval: 1, valuta: time(24) });
  await ann.ask('itemData', itemForm(ann, itemCode, { hasCosts: 0 }));
  // The date at hour 24 passes while expenses are switched off, and fetching the tree gives the
  // service its chance to write what is due.
  at(2 * 24);
  await ann.ask('treeData');
  expect(await ann.ask('itemData', itemForm(ann, itemCode, { hasCosts: 1 }))).toMatchObject({ success: true });
  expect(db.all('SELECT 1 FROM costs')).toEqual([]);
  // The next date is a month after day 1, at the latest on day 32. One row on day 33 is that one,
  // and the missed date is not made up for.
  at(33 * 24);
  await ann.ask('treeData');
  expect(db.all('SELECT 1 FROM costs')).toHaveLength(1);
});

test('a recurring expense is shared by distance only as long as the item is driven', async () => {
  const { ann, db, itemCode, enter } = await gather();
  await enter({ interval: 1, valuta: time(0), movements: 1, bookings: 1 });
  await ann.ask('itemData', itemForm(ann, itemCode, { hasMovement: 0 }));
  // The second date comes after 31 days at most. It follows the item's settings at that time,
  // while the row already written keeps its movements.
  at(32 * 24);
  await ann.ask('treeData');
  expect(db.all('SELECT movements, bookings FROM costs')).toEqual([
    { movements: 1, bookings: 1 },
    { movements: 0, bookings: 1 },
  ]);
});

test('a form that is open while its expense falls due leaves the rhythm alone', async () => {
  const year = new Date(START).getUTCFullYear() + 1;
  // Month ends matter here, so the clock gets fixed dates instead of hours from START. Months
  // count from 0: this is 20 February.
  vi.useFakeTimers({ toFake: ['Date'], now: Date.UTC(year, 1, 20) });
  const { db, enter } = await gather();
  await enter({ interval: 1, valuta: `${year}-01-31 10:00:00` });
  vi.setSystemTime(Date.UTC(year, 2, 1));
  // Day 0 of March is the last day of February, 28 or 29. That is the date the open form shows for
  // a series on the 31st, and it has passed by 1 March.
  const shown = new Date(Date.UTC(year, 2, 0)).toISOString().slice(0, 10);
  await enter({ interval: 1, costsIntervalCode: 1, valuta: `${shown} 10:00:00`, info: 'Mended' }, 'update');
  // The next date is 31 March. Had the form's date been taken as a new start, the series would
  // have slipped to the 28th or 29th.
  expect(db.all('SELECT valuta, info FROM costIntervals')).toEqual([
    { valuta: Date.UTC(year, 2, 31, 10) / 1000, info: 'Mended' },
  ]);
});

test('nobody resets or pays what he has not seen', async () => {
  const { ann, ben, itemCode, enter, batch, read } = await gather();
  await enter({ valuta: time(0) });
  // The insertId is passed in, so that the same payment can be sent again.
  const pay = (insertId: string) => batch([{ ...payment, split: [ann.userCode], insertId, valuta: time(0) }], ben);
  const refused = { success: false, serverMessages: [{ text: expect.stringContaining('just changed') }] };
  expect(await pay('a'), 'he has yet to hear of the expense').toMatchObject(refused);
  // Nothing is fetched in between, so the refusal itself brings Ben up to date and the same
  // request now passes.
  expect(await pay('a')).toMatchObject({ success: true });
  await enter({ valuta: time(0) });
  // Ben has not heard of the second expense, yet he gets a success, because his payment is already
  // recorded. Two halves of 90 less one payment of 45 leave -45.
  expect(await pay('a'), 'the first answer was lost').toMatchObject({ success: true });
  expect(read()).toEqual([-45]);
  // Code 2 is the payment, entered between the two expenses. Once it is deleted, its insertId no
  // longer counts as done, and the payment needs an up-to-date view again.
  await enter({ costsCode: 2 }, 'delete');
  expect(await pay('a'), 'he has yet to hear that his payment was deleted').toMatchObject(refused);
  expect(await pay('a')).toMatchObject({ success: true });
  expect(read()).toEqual([-45]);

  const reset = (who: TestUser, params = {}) =>
    who.ask('itemData', { action: 'balance', itemCode, targets: '["cost"]', ...params });
  await ben.ask('treeData');
  // Ben's own 90 gives him 45 back, which brings his balance from -45 to 0.
  await enter({ valuta: time(0) }, 'insert', ben);
  expect(await reset(ann)).toMatchObject(refused);
  expect(read()).toEqual([0]);
  // Kept before the reset, so that the repeat can claim the state Ann had when she first asked. It
  // must succeed without closing another period, hence two periods at the end.
  const { syncTime } = ann.tree;
  expect(await reset(ann)).toMatchObject({ success: true });
  expect(await reset(ann, { sy_ts: syncTime }), 'the answer was lost').toMatchObject({ success: true });
  expect(read()).toHaveLength(2);
});

test('who has left can share an expense and be paid, and everybody means those who are there', async () => {
  const { running, ann, ben, itemCode, db, enter } = await gather();
  const clara = await TestUser.signUp(running, 'Clara');
  // Clara is only invited here and accepts after Ben has left, so the members change between the
  // entries.
  await invite(ann, itemCode, clara);
  const left = JSON.stringify([ben.userCode]);
  await ben.ask('itemUserData', { action: 'delete', itemCode });
  expect(await enter({ costType: 2, split: left })).toMatchObject({ success: true });
  expect(await enter({ split: JSON.stringify([ann.userCode, ben.userCode]) })).toMatchObject({ success: true });
  await clara.ask('itemUserData', { action: 'accept', itemCode });
  // The value [1] stands for everybody and is stored as the codes of the members at that moment:
  // Ann and Clara, without Ben.
  expect(await enter({ split: '[1]' })).toMatchObject({ success: true });
  expect(db.all<{ split: string }>('SELECT split FROM costs').map(({ split }) => JSON.parse(split))).toEqual([
    [ben.userCode],
    [ann.userCode, ben.userCode],
    [ann.userCode, clara.userCode],
  ]);
  const stranger = await TestUser.signUp(running, 'Dan');
  // Dan was never a member, unlike Ben, who may still be named after leaving.
  expect(await enter({ split: JSON.stringify([stranger.userCode]) })).toMatchObject({ success: false });
});

test.each([
  ['only its use has a price', { hasCosts: 0, hasPricePer: 1 }],
  ['only administrators add expenses', { hasCostsAll: 0 }],
])('where %s, members can pay what they owe, and nothing else', async (_name, settings) => {
  const { ann, ben, enter } = await gather(settings);
  // A payment of 45 from Ben to Ann, marked by its costType. The refused requests below drop that
  // type or add an interval.
  const paid = { ...payment, split: JSON.stringify([ann.userCode]) };
  expect(await enter(paid, 'insert', ben)).toMatchObject({ success: true });
  expect(await enter({ ...paid, costsCode: 1, value: 50 }, 'update', ben)).toMatchObject({ success: true });
  // Without the payment's fields this update would turn the payment into an expense, which Ben may
  // not enter here.
  expect(await enter({ costsCode: 1 }, 'update', ben), 'as an expense').toMatchObject({ success: false });
  expect(await enter({ ...paid, interval: 1 }, 'insert', ben)).toMatchObject({ success: false });
  expect(await enter({}, 'insert', ben)).toMatchObject({ success: false });
});
