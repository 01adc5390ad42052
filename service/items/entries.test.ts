/*
 * Sends the service the entries of an item (bookings, costs, trips, notes) and checks what is
 * stored, what is refused and what a repeated request does. `gather` starts a fresh service with
 * Mia, who owns the item, and Anna, who is a member. An `insertId` marks requests that mean the
 * same entry, so a device can send one again when it hasn't heard the answer. Codes count from 1
 * in a new database, which is why the requests can name them outright. Where time matters, the
 * clock is moved while the service keeps running.
 */
import { afterEach, expect, test, vi } from 'vitest';
import type { Booking } from '../../src/core/protocol.ts';
import { startService, TestUser } from '../testing/client.ts';
import { booking, cost, hoursFromNow, itemForm, shareItem, timezone } from '../testing/items.ts';

// Also puts the clock right after a test that has failed before it could do so itself.
afterEach(() => void vi.useRealTimers());

/** Lets the service's clock run ahead. */
function wait(days: number): void {
  // It counts from the clock as it is now, so several calls add up, and a negative number goes
  // back.
  vi.useFakeTimers({ toFake: ['Date'], now: Date.now() + days * 24 * 60 * 60 * 1000 });
}

async function gather(settings: object = {}) {
  const running = await startService();
  const mia = await TestUser.signUp(running, 'Mia');
  const anna = await TestUser.signUp(running, 'Anna');
  const itemCode = await shareItem(mia, [anna], settings);
  return { db: running.app.service.db, mia, anna, itemCode };
}

/**
 * Worked out once when the file is loaded, so all tests mean the same two hours of tomorrow.
 */
const day = { fromDate: hoursFromNow(24), toDate: hoursFromNow(26) };

// Each row gives the table to look at, the path and a function for the parameters. Its flag asks
// for a changed entry. Recurring costs and the end of a use ignore it and are sent alike all three
// times.
test.each<[string, string, string, (itemCode: number, isChanged: boolean) => Record<string, unknown>]>([
  ['booking', 'bookings', 'calendarData', (code, now) => booking('insert', code, { ...day, info: now ? 'New' : '' })],
  ['cost', 'costs', 'itemCostsData', (code, now) => cost('insert', code, { value: now ? 50 : 40 })],
  ['recurring cost', 'costIntervals', 'itemCostsData', (code) => cost('insert', code, { interval: 1 })],
  ['trip', 'movements', 'itemMovementData', (itemCode, now) => ({ action: 'insert', itemCode, distance: now ? 2 : 1 })],
  ['note', 'notes', 'itemNotesData', (itemCode, now) => ({ action: 'insert', itemCode, title: now ? 'New' : 'Old' })],
  ['end of use', 'movements', 'itemData', (ic) => ({ a: 'sio', ic, o: '{"movement":{"d":3}}' })],
])('a %s that is sent again, since the answer was lost, is there once and as it was sent last', async (...row) => {
  const [, table, path, params] = row;
  const { db, mia, anna, itemCode } = await gather();
  const insertId = 'a81c';
  const read = () => db.all<Record<string, unknown>>(`SELECT * FROM ${table}`);
  // The same `insertId` three times: first, repeated, and repeated with other contents. There has
  // to be one row after each.
  for (const isChanged of [false, false, true]) {
    expect(await anna.ask(path, { ...params(itemCode, isChanged), insertId })).toMatchObject({ success: true });
    expect(read()).toHaveLength(1);
  }
  // The changed entry is sent under another `insertId` and so makes a row of its own. It serves as
  // the model for what the first row has to contain by now.
  const changed = { ...params(itemCode, true), insertId: 'another' };
  const [first] = read();
  // Both bookings want the same hours, so the first has to go before the second fits. `first` has
  // been read before that.
  if (table === 'bookings') await anna.ask(path, booking('delete', itemCode, { shareCode: 1 }));
  await anna.ask(path, changed);
  const last = read().at(-1)!;
  // Each table has some of these columns. The others are undefined on both sides and don't matter.
  const contents = (entry: Record<string, unknown>) => [entry.info, entry.value, entry.distance, entry.title];
  expect(contents(first!)).toEqual(contents(last));
  await mia.ask('itemData', itemForm(mia, itemCode, { isLocked: 1 }));
  // Members can't enter anything in a locked item, but this request was carried out before and
  // changes nothing, so it is confirmed.
  expect((await anna.ask(path, changed)).success, 'what is done, is done').toBe(true);
});

// What decides is whether anything is left to do. The repeated insert with `Tools` finds the
// booking just as it asks for, thanks to the other device, and succeeds. With `Rope` it would have
// to change a booking of a locked item, so it is refused.
test('a booking that is sent again is done when another device has said the same, also when the item is locked by now', async () => {
  const { mia, anna, itemCode } = await gather();
  const save = (action: string, entry: object, insertId: string) =>
    anna.ask('calendarData', { ...booking(action, itemCode, { ...day, ...entry }), insertId });
  const { firstId: shareCode } = await save('insert', {}, 'lost');
  await save('update', { shareCode, info: 'Tools', changedFields: ['info'] }, 'other');
  await mia.ask('itemData', itemForm(mia, itemCode, { isLocked: 1 }));
  expect(await save('insert', { info: 'Tools' }, 'lost')).toMatchObject({ success: true, firstId: shareCode });
  expect(await save('insert', { info: 'Rope' }, 'lost')).toMatchObject({ success: false });
});

// One `insertId` covers the whole list, so a booking is known by its place in it. The last list
// repeats the first three places and adds a fourth: the second booking gets its text, and four
// rows are there rather than more.
test('of several bookings that are sent again together, each is the one that it was', async () => {
  const { db, anna, itemCode } = await gather();
  const save = (infos: string[]) => {
    const at = (index: number) => ({ fromDate: hoursFromNow(24 + index), toDate: hoursFromNow(25 + index) });
    const data = JSON.stringify({ [itemCode]: infos.map((info, index) => ({ ...at(index), info })) });
    return anna.ask('calendarData', { action: 'insert', itemCode, timezone, data, insertId: 'lost' });
  };
  for (const infos of [['', '', ''], [''], ['', 'Tools', '', 'Rope']]) {
    expect(await save(infos)).toMatchObject({ success: true, firstId: 1 });
  }
  const stored = db.all<{ info: string }>('SELECT info FROM bookings ORDER BY fromDate');
  expect(stored.map(({ info }) => info)).toEqual(['', 'Tools', '', 'Rope']);
});

// The second removal finds nothing and has to succeed all the same, since the device can't tell a
// lost answer from a lost request. A refusal would leave it trying.
test('what is gone already is deleted, when the answer to the first request was lost', async () => {
  const { anna, itemCode } = await gather();
  const requests: [string, Record<string, unknown>, Record<string, unknown>][] = [
    ['calendarData', booking('insert', itemCode, day), booking('delete', itemCode, { shareCode: 1 })],
    ['itemCostsData', cost('insert', itemCode), cost('delete', itemCode, { costsCode: 1 })],
    ['itemMovementData', { action: 'insert', itemCode, distance: 1 }, { action: 'delete', itemCode, movementCode: 1 }],
    ['itemNotesData', { action: 'insert', itemCode, title: 'Keys' }, { action: 'delete', itemCode, noteCode: 1 }],
  ];
  for (const [path, insert, remove] of requests) {
    expect((await anna.ask(path, insert)).success).toBe(true);
    for (const count of [1, 2]) expect((await anna.ask(path, remove)).success, `${path} ${count}`).toBe(true);
  }
});

// The first cost has come about at once and is deleted, so just the recurring one remains. Setting
// its interval to 0 ends it. When the request comes again, there is neither a series nor a cost to
// find, and that counts as done.
test('a recurring cost that leaves nothing behind is ended, also when the answer to the first request was lost', async () => {
  const { db, anna, itemCode } = await gather();
  await anna.ask('itemCostsData', cost('insert', itemCode, { interval: 1 }));
  await anna.ask('itemCostsData', cost('delete', itemCode, { costsCode: 1 }));
  const end = cost('update', itemCode, { costsIntervalCode: 1, interval: 0, insertId: 'a' });
  for (const _ of [1, 2]) expect(await anna.ask('itemCostsData', end)).toMatchObject({ success: true });
  expect([...db.all('SELECT * FROM costs'), ...db.all('SELECT * FROM costIntervals')]).toEqual([]);
});

test('costs that waited for a connection are entered one by one, those of one payment all or none', async () => {
  const { db, anna, itemCode } = await gather();
  const waiting = (offlineId: number, entry: object) => ({ ...cost('insert', itemCode), offlineId, ...entry });
  // The second is refused for its value of 0 without holding up the others. The fourth deletes a
  // cost that doesn't exist, which counts as done.
  const list = [waiting(1, { insertId: 'a' }), waiting(2, { value: 0 }), waiting(3, { insertId: 'c', split: [] })];
  list.push(waiting(4, { action: 'delete', costsCode: 77 }));
  // Sent twice, as after a lost answer. The `insertId`s keep the first and third from being
  // entered again, so two costs are there in the end.
  for (let count = 0; count < 2; count++) {
    const answer = await anna.ask('itemCostsData', { action: 'batch', list: JSON.stringify(list) });
    expect(answer).toMatchObject({ success: true, successList: [1, 3, 4] });
  }
  expect(db.all('SELECT * FROM costs')).toHaveLength(2);
  // Without an `offlineId` the entries belong to one payment: the second is invalid, so the valid
  // first one isn't kept either.
  const payments = [cost('insert', itemCode), cost('insert', itemCode, { value: 0 })];
  const refused = await anna.ask('itemCostsData', { action: 'batch', list: JSON.stringify(payments) });
  expect(refused.success).toBe(false);
  expect(db.all('SELECT * FROM costs')).toHaveLength(2);
});

// Sixty entries that have to go in together are refused, while the same sixty with an `offlineId`
// are taken, one by one. In between, the service has to get to the requests of others.
test('nobody waits for the many entries of another', async () => {
  const { anna, mia, itemCode } = await gather();
  const many = (entry: object) =>
    JSON.stringify(Array.from({ length: 60 }, () => ({ ...cost('insert', itemCode), ...entry })));
  const refused = await anna.ask('itemCostsData', { action: 'batch', list: many({}) });
  expect(refused.success, 'all or none').toBe(false);
  // Not awaited yet: Mia's request has to be under way while the batch is being worked on. It is
  // sent second and still has to be answered first.
  const batch = anna.ask('itemCostsData', { action: 'batch', list: many({ offlineId: 1 }) });
  const first = await Promise.race([batch.then(() => 'batch'), mia.send('bin/alive').then(() => 'other')]);
  expect(first).toBe('other');
  expect((await batch).successList).toHaveLength(60);
});

// From the 31st, a monthly cost falls on the last day of a shorter month: 28 February, then 31
// March again, then 30 April. It goes by the day it began with. Counting on from 28 February would
// lose the 31st for good.
test('a recurring cost comes about on its dates, also when nobody was there', async () => {
  vi.useFakeTimers({ toFake: ['Date'], now: Date.UTC(2031, 0, 30) });
  const { mia, anna, itemCode } = await gather();
  const valuta = '2031-01-31 10:00:00';
  await anna.ask('itemCostsData', cost('insert', itemCode, { valuta, interval: 1 }));
  // A fresh start reads everything anew. The costs of an item come as two lists: those that have
  // come about, and the recurring ones with their next date.
  const read = async () => {
    const tree = await mia.startAgain();
    const [costs, recurring] = tree.items.get(itemCode)!.costs as { valuta: string }[][];
    return [costs!.map((entry) => entry.valuta), recurring!.map((entry) => entry.valuta)];
  };
  expect(await read()).toEqual([[], ['2031-01-31 10:00:00 UTC']]);
  // Months count from 0, so this is 1 April. Nobody has asked for anything since January, and
  // three dates are caught up with at once.
  vi.setSystemTime(Date.UTC(2031, 3, 1));
  expect(await read()).toEqual([
    ['2031-01-31 10:00:00 UTC', '2031-02-28 10:00:00 UTC', '2031-03-31 10:00:00 UTC'],
    ['2031-04-30 10:00:00 UTC'],
  ]);
});

// The change is accepted, but the type that it sends is not taken over: the booking stays a use of
// Anna's, and its split still names her.
test('who has booked shares it as long as it is his, whatever a change calls it', async () => {
  const { db, anna, itemCode } = await gather();
  await anna.ask('calendarData', booking('insert', itemCode, day));
  const change = { ...day, shareCode: 1, bookingType: 1, info: 'Blocked' };
  expect((await anna.ask('calendarData', booking('update', itemCode, change))).success).toBe(true);
  expect(db.all('SELECT bookingType, split FROM bookings')).toEqual([{ bookingType: 0, split: `[${anna.userCode}]` }]);
});

// Mia's series takes hours 24 to 26 and, a day later, 48 to 50. Anna's 49 to 51 runs into that
// second time and is refused with the code of the series. Her 50 to 51 begins just when the other
// ends, which is no conflict.
test('a booking gives way to none, and tells which one is there', async () => {
  const { mia, anna, itemCode } = await gather();
  await mia.ask('calendarData', booking('insert', itemCode, { ...day, interval: 11 }));
  const late = { fromDate: hoursFromNow(49), toDate: hoursFromNow(51) };
  const refused = await anna.ask('calendarData', booking('insert', itemCode, late));
  expect(refused).toMatchObject({ success: false, conflicts: { shareCode: 1 } });
  const free = { fromDate: hoursFromNow(50), toDate: hoursFromNow(51) };
  expect(await anna.ask('calendarData', booking('insert', itemCode, free))).toMatchObject({
    success: true,
    firstId: 2,
  });
  // The first of the two would fit, the second is the one refused above. Neither may be kept, so
  // the tree has two bookings: Mia's series and Anna's single hour.
  const two = { [itemCode]: [{ ...day, shareCode: -1, fromDate: hoursFromNow(27), toDate: hoursFromNow(28) }, late] };
  const all = await anna.ask('calendarData', { action: 'insert', timezone, data: JSON.stringify(two) });
  expect(all.success, 'several are booked all or none').toBe(false);
  await mia.ask('treeData');
  expect(mia.tree.items.get(itemCode)!.shares).toHaveLength(2);
});

// 400 days back is too far for a new booking. With the clock set back by 300 days, the same start
// is 100 days ago and is taken. The change is made at the real time, where the start is again too
// old for a new booking, but not for one that exists.
test('nothing is booked for years ago, yet what was booked then can still be changed', async () => {
  const { anna, itemCode } = await gather();
  const old = { interval: 11, fromDate: hoursFromNow(-24 * 400), toDate: hoursFromNow(-24 * 400 + 1) };
  expect((await anna.ask('calendarData', booking('insert', itemCode, old))).success).toBe(false);
  wait(-300);
  await anna.ask('calendarData', booking('insert', itemCode, old));
  vi.useRealTimers();
  const changed = { ...old, shareCode: 1, info: 'Still mine' };
  expect(await anna.ask('calendarData', booking('update', itemCode, changed))).toMatchObject({ success: true });
});

// Anna's series takes the 18th, 19th and 20th. If midnights were taken in the zone of the sender,
// her 18th would begin in Tokyo 14 hours before Mia's 17th ends at New York, and Mia's booking of
// the 17th would be refused. It has to fit, as do the 21st and, once it is deleted from the
// series, the 19th.
test('a whole day is the same day for everybody, also to book what is free and to delete one of a series', async () => {
  vi.useFakeTimers({ toFake: ['Date'], now: Date.UTC(2031, 0, 10) });
  const { mia, anna, itemCode } = await gather({ isBooking24h: 1 });
  const ask = (user: TestUser, name: string, action: string, [from, to]: [number, number], entry: object = {}) => {
    const days = { fromDate: `2031-01-${from} 00:00`, toDate: `2031-01-${to} 00:00` };
    const zone = JSON.stringify({ name, offset: 0 });
    return user.ask('calendarData', { ...booking(action, itemCode, { ...days, ...entry }), timezone: zone });
  };
  const daily = { interval: 11, interval_end: '2031-01-21 00:00' };
  await ask(anna, 'Asia/Tokyo', 'insert', [18, 19], daily);
  expect((await ask(mia, 'America/New_York', 'insert', [20, 21])).success).toBe(false);
  expect((await ask(mia, 'America/New_York', 'insert', [21, 22])).success).toBe(true);
  expect((await ask(mia, 'America/New_York', 'insert', [17, 18])).success).toBe(true);
  // Mode 2 takes one day out of the series and leaves the days before and after it, so exactly the
  // 19th becomes free.
  await ask(mia, 'America/New_York', 'delete', [19, 20], { shareCode: 1, deleteMode: 2 });
  expect((await ask(mia, 'Europe/London', 'insert', [19, 20])).success).toBe(true);
});

// A device may have points left to send when a trip has been finished. Point 3 still arrives after
// the finish, point 4 a day later does not, and point 5 is dropped because Anna is no longer a
// member.
test('the track of a trip grows while it lasts and shortly after, as long as its driver is a member', async () => {
  const { db, mia, anna, itemCode } = await gather();
  const point = (id: number) => ({ id, lat: 52, lng: 13 });
  const trip = { itemCode, movementCode: 1, distance: 5 };
  const goOn = async (id: number): Promise<number> => {
    const track = JSON.stringify({ [itemCode]: { ...trip, tracking: [point(id)] } });
    const { success, endedTrips } = await anna.ask('itemMovementData', { action: 'updateTracking', track });
    // The request succeeds in all cases, so the device needn't send the points again. `endedTrips`
    // tells it which trips are over: none while point 2 is sent, this one from then on.
    expect([success, endedTrips]).toEqual([true, id === 2 ? undefined : [String(itemCode)]]);
    return db.all('SELECT * FROM trackPoints').length;
  };
  const params = { action: 'startTracking', itemCode, track: JSON.stringify(point(1)) };
  expect(await anna.ask('itemMovementData', params)).toMatchObject({ movementCode: 1 });
  expect(await goOn(2)).toBe(2);
  await anna.ask('itemMovementData', { action: 'finishTracking', save: 1, ...trip });
  expect(await goOn(3)).toBe(3);
  wait(1);
  expect(await goOn(4)).toBe(3);
  // Back to shortly after the finish, when a late point would be taken. That the last one isn't
  // can then be due to nothing but Anna's removal.
  vi.useRealTimers();
  await mia.ask('itemUserData', { action: 'delete', itemCode, userCode: anna.userCode });
  expect(await goOn(5)).toBe(3);
});

// The device sends its whole track, points 1 to 4, but this item was added at point 3. Points 1
// and 2 are dropped, and 3 is there once although it is sent twice.
test('an item that joins a trip later has no line from before', async () => {
  const { db, anna, itemCode } = await gather();
  const point = (id: number) => ({ id, lat: 52, lng: 13 });
  await anna.ask('itemMovementData', { action: 'startTracking', itemCode, track: JSON.stringify(point(3)) });
  const trip = { movementCode: 1, distance: 1, tracking: [1, 2, 3, 4].map(point) };
  await anna.ask('itemMovementData', { action: 'updateTracking', track: JSON.stringify({ [itemCode]: trip }) });
  expect(db.all('SELECT id FROM trackPoints')).toEqual([{ id: 3 }, { id: 4 }]);
});

// The trip begins before the item has this price, and Mia sets it while Anna is driving. The
// stored trip has to take over the price and receiver that apply when it is finished.
test('a recorded trip costs what its driver has read at its end', async () => {
  const { db, mia, anna, itemCode } = await gather();
  const track = JSON.stringify({ id: 0, lat: 52, lng: 13 });
  await anna.ask('itemMovementData', { action: 'startTracking', itemCode, track });
  const prices = { hasPricePer: 1, valuePricePerDistance: 0.5, valuePricePerReceiver: [mia.userCode] };
  expect(await mia.ask('itemData', itemForm(mia, itemCode, prices))).toMatchObject({ success: true });
  const end = { action: 'finishTracking', itemCode, movementCode: 1, distance: 12, save: 1 };
  await anna.ask('itemMovementData', end);
  const expected = { distance: 12, costsPer: 0.5, splitReceiver: JSON.stringify([mia.userCode]) };
  expect(db.get('SELECT * FROM movements')).toMatchObject(expected);
});

// The letters count without the line breaks: 256 and 256 make 512, which is taken, and one more is
// refused. Line breaks can't go on without end either: 513 of them are refused with a single
// letter.
test.each([
  ['as long as the field lets it be', `${'a\n'.repeat(256)}${'b'.repeat(256)}`, true],
  ['longer', `${'a\n'.repeat(256)}${'b'.repeat(257)}`, false],
  ['of nothing but line breaks', `a${'\n'.repeat(513)}`, false],
])('a note with line breaks, %s', async (_, info, isTaken) => {
  const { anna, itemCode } = await gather();
  const { success } = await anna.ask('itemNotesData', { action: 'insert', itemCode, title: 'Keys', info });
  expect(success).toBe(isTaken);
});

/** Daily from 24 to 26 hours from now. */
test.each<[string, object, string, string[]]>([
  ['deleting one day', { fromDate: hoursFromNow(72), deleteMode: 2 }, 'delete', ['24 to 72', '96 on']],
  ['deleting one that is gone', { fromDate: hoursFromNow(0), interval: 11, deleteMode: 2 }, 'delete', ['24 on']],
  ['deleting from a day on', { fromDate: hoursFromNow(72), deleteMode: 1 }, 'delete', ['24 to 72']],
  ['deleting all', {}, 'delete', []],
  [
    'another time from a day on',
    { fromDate: hoursFromNow(73), toDate: hoursFromNow(74), interval: 11, changeMode: 11 },
    'update',
    ['24 to 72', '73 on'],
  ],
])('%s leaves the rest of a series', async (_, entry, action, expected) => {
  // The series comes at hours 24, 48, 72, 96 and so on. Deleting the day at 72 leaves two pieces,
  // one that ends before 72 and one that goes on from 96. Hour 0 isn't among its times, so
  // deleting that succeeds and changes nothing.
  const { mia, anna, itemCode } = await gather();
  await anna.ask('calendarData', booking('insert', itemCode, { ...day, interval: 11 }));
  expect(await anna.ask('calendarData', booking(action, itemCode, { shareCode: 1, ...entry }))).toMatchObject({
    success: true,
  });
  await mia.ask('treeData');
  const start = Date.parse(`${hoursFromNow(0)}Z`);
  // The tree gives times with a zone written behind them, which `Date.parse` doesn't have to
  // understand. With a `Z` instead they are plain UTC, and the result is hours from now.
  const hours = (time: string): number => (Date.parse(time.replace(' UTC TZUTC', 'Z')) - start) / 3_600_000;
  const describe = ({ fromDate, interval_end: end }: Booking): string => {
    // A series ends with the day before which it comes for the last time.
    return end ? `${hours(fromDate)} to ${Math.ceil(hours(end) / 24) * 24}` : `${hours(fromDate)} on`;
  };
  expect((mia.tree.items.get(itemCode)!.shares as Booking[]).map(describe)).toEqual(expected);
});

// The booking is read at hour 48, long after its end, and still has its planned end as
// `closeTime`, not the moment when it was closed.
test('a booking that is over closes by itself, unless the item wants it ended', async () => {
  const { mia, anna, itemCode } = await gather();
  await anna.ask('calendarData', booking('insert', itemCode, day));
  const read = async () => {
    await mia.ask('treeData');
    return (mia.tree.items.get(itemCode)!.shares as Booking[]).map(({ closeTime }) => closeTime);
  };
  expect(await read()).toEqual([null]);
  wait(2);
  expect(await read()).toEqual([`${day.toDate}:00 UTC`]);
  // The setting applies to what ends from now on. The booking that has closed by itself stays
  // closed, and the next one stays open although it is over.
  await mia.ask('itemData', itemForm(mia, itemCode, { isBookingAutoClose: 0 }));
  const next = { fromDate: hoursFromNow(50), toDate: hoursFromNow(51) };
  await anna.ask('calendarData', booking('insert', itemCode, next));
  wait(1);
  expect(await read()).toEqual([`${day.toDate}:00 UTC`, null]);
});

// Each request goes wrong at another point: no such cost, a date that leaves the four-digit years
// once it is moved to another zone, and an object whose `toString` can't be called, so that
// turning it into text throws.
test.each<[string, (itemCode: number) => [path: string, params: Record<string, unknown>]]>([
  ['a cost that is gone', (code) => ['itemCostsData', cost('update', code, { costsCode: 77 })]],
  [
    'a time that has a year with five digits elsewhere',
    (code) => ['itemCostsData', cost('insert', code, { valuta: '9999-12-31 23:59:00' })],
  ],
  ['a value that makes no text', (code) => ['itemCostsData', cost('insert', code, { value: '{"toString":1}' })]],
  [
    'such a value in a list',
    (code) => ['itemUserData', { action: 'add', itemCode: code, users: '[{"id":{"toString":1}}]' }],
  ],
])('%s is refused, and nothing is changed', async (_, request) => {
  const { db, mia, itemCode } = await gather();
  // `users` is among the tables since inviting somebody may create one. A step that fails late
  // must not leave the earlier ones behind.
  const read = () => ['costs', 'members', 'users'].map((table) => db.all(`SELECT * FROM ${table}`));
  const before = read();
  expect(await mia.ask(...request(itemCode))).toMatchObject({ success: false });
  expect(read()).toEqual(before);
});

test('a price without end is none, and bookings go on', async () => {
  const { mia, itemCode } = await gather();
  const form = itemForm(mia, itemCode, { hasBookings: 1, hasPricePer: 1, valuePricePerHour: 7 });
  // The number is put into the text itself because `JSON.stringify` would write an infinite value
  // as `null`. When `1e999` is parsed, it becomes `Infinity`.
  const config = String(form.config).replace('"valuePricePerHour":7', '"valuePricePerHour":1e999');
  // Makes sure that the replacement has found its place. Otherwise the test would pass with the
  // ordinary price of 7.
  expect(config).toContain('1e999');
  await mia.ask('itemData', { ...form, config });
  expect(await mia.ask('calendarData', booking('insert', itemCode, day))).toMatchObject({ success: true });
});

// No booking has the code 99, so there is nothing to end, but the distance is kept all the same.
// The trip has no code, which makes 12 a typed distance in kilometres rather than a recorded one
// in metres.
test('a use whose booking somebody has deleted meanwhile ends all the same, with what was typed for it', async () => {
  const { db, mia, itemCode } = await gather();
  const end = { booking: { c: 99 }, movement: { d: 12 } };
  const answer = await mia.ask('itemData', { a: 'sio', ic: itemCode, o: JSON.stringify(end) });
  expect(answer.success).toBe(true);
  expect(db.all('SELECT distance FROM movements')).toEqual([{ distance: 12 }]);
});
