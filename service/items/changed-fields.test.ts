/*
 * Checks that two devices with the same entry open each save only their own changes, and that a
 * form sent again neither doubles an entry nor undoes a later change. Each record gives a URL, a
 * function that builds the full form, and two changes to different fields. `open` starts a service
 * with one user and one item, and returns a function that sends a form, expects success and reads
 * the entry back. Its calls build on each other, so their order within a test matters. The last
 * test sends its requests directly, because it ends a booking in between.
 */
import { expect, test } from 'vitest';
import { startService, TestUser } from '../testing/client.ts';
import { booking, cost, hoursFromNow, shareItem } from '../testing/items.ts';

type Entry = Record<string, unknown>;

/**
 * Already running and far from over, so that it can be ended early. The code 1 in these forms
 * counts on the entry being the first in its table.
 */
const use = { shareCode: 1, fromDate: hoursFromNow(-2), toDate: hoursFromNow(50), info: 'Beach' };
const trip = { action: 'update', movementCode: 1, distance: 12, info: 'Beach', split: 'null' };
const note = { action: 'update', noteCode: 1, title: 'Keys', info: 'Under the mat', sticky: 0 };

type OpenEntry = [
  name: string,
  url: string,
  write: (itemCode: number, form: Entry, isNew?: boolean) => Entry,
  first: Entry,
  second: Entry,
];

/** Mia has an entry open on two devices: what the first saves, and then the second, which shows the rest as it was. */
const records: OpenEntry[] = [
  [
    'an expense',
    'itemCostsData',
    (code, form, isNew) => cost(isNew ? 'insert' : 'update', code, { costsCode: 1, value: 30, info: 'Fuel', ...form }),
    { value: 300 },
    { info: 'Diesel' },
  ],
  [
    'a recurring expense',
    'itemCostsData',
    (code, form, isNew) =>
      cost(isNew ? 'insert' : 'update', code, {
        costsIntervalCode: 1,
        interval: 1,
        valuta: '2099-01-31 08:00:00',
        ...form,
      }),
    { valuta: '2099-02-15 08:00:00', interval: 2 },
    { info: 'Insurance' },
  ],
  [
    'a booking',
    'calendarData',
    (code, form, isNew) => booking(isNew ? 'insert' : 'update', code, { ...use, ...form }),
    { toDate: hoursFromNow(3) },
    { info: 'Lake' },
  ],
  [
    'a trip',
    'itemMovementData',
    (itemCode, form, isNew) => ({ ...trip, itemCode, ...form, ...(isNew && { action: 'insert' }) }),
    { distance: 20 },
    { info: 'Lake' },
  ],
  [
    'a note',
    'itemNotesData',
    (itemCode, form, isNew) => ({ ...note, itemCode, ...form, ...(isNew && { action: 'insert' }) }),
    { info: 'At the neighbours’' },
    { title: 'Car keys' },
  ],
];

interface Way {
  isNew?: boolean;
  /** Afterwards there is no entry: it is deleted, or was before. */
  isGone?: boolean;
  /**
   * Names one filling-in of a form: it stays the same when the user sends that form again, while
   * `request` then differs.
   */
  insertId?: string;
  /** Its number: a browser repeats a request by itself. */
  request?: number;
}

async function open([, url, write]: OpenEntry) {
  const running = await startService();
  const mia = await TestUser.signUp(running, 'Mia');
  const itemCode = await shareItem(mia, []);
  const { db } = running.app.service;
  // Reads all five tables together, so a stray row in another table also breaks the count below.
  const read = () =>
    ['costs', 'costIntervals', 'bookings', 'movements', 'notes'].flatMap((table) =>
      db.all<Entry>(`SELECT * FROM ${table}`),
    );
  return async (form: Entry, { isNew, isGone, insertId, request }: Way = {}): Promise<Entry> => {
    // The form still carries the old value of every other field, as on a device that hasn't seen
    // the other's change; only these names tell them apart.
    const changedFields = isNew ? undefined : Object.keys(form);
    // Bookings send the names as an array, the others as JSON text. For a new entry both stay
    // undefined.
    const list = url === 'calendarData' ? changedFields : JSON.stringify(changedFields);
    const rID = request && `${mia.userCode}_${request}`;
    const params = { ...write(itemCode, { ...form, changedFields: list }, isNew), insertId, rID };
    // With `isNew` and `isGone` together the insert itself is repeated, and must leave nothing
    // behind.
    const action = isGone && !isNew ? { action: 'delete' } : {};
    expect(await mia.ask(url, { ...params, ...action })).toMatchObject({ success: true });
    expect(read()).toHaveLength(isGone ? 0 : 1);
    return read()[0]!;
  };
}

test.each(records)('of %s that is open on two devices, each saves only what was changed there', async (...record) => {
  const [, , , first, second] = record;
  const save = await open(record);
  await save({}, { isNew: true });
  const changed = await save(first);
  const both = await save(second);
  const names = Object.keys(second);
  expect(Object.fromEntries(names.map((name) => [name, both[name]]))).toEqual(second);
  // Every save may move these two, so they say nothing about lost changes.
  const rest = ({ rev: _rev, modifyTime: _time, ...entry }: Entry): Entry =>
    Object.fromEntries(Object.entries(entry).filter(([name]) => !names.includes(name)));
  expect(rest(both)).toEqual(rest(changed));
});

test.each<OpenEntry>([
  ...records,
  [
    'a trip whose end was read from the meter',
    'itemMovementData',
    (itemCode, form, isNew) => ({ ...trip, itemCode, ...form, ...(isNew && { action: 'insert', reading: 12 }) }),
    { distance: 20 },
    { info: 'Lake' },
  ],
])('%s that is sent again changes nothing that another device has changed since', async (...record) => {
  const [, , , first, second] = record;
  const save = await open(record);
  await save({}, { isNew: true, insertId: 'a' });
  const changed = await save(first);
  // The first form again, with its old values: an expense of 30 must not replace the 300 saved
  // since.
  expect(await save({}, { isNew: true, insertId: 'a' })).toEqual(changed);
  const names = Object.keys(first);
  const pick = (entry: Entry) => names.map((name) => entry[name]);
  // Sent again with a correction, the form adds "Diesel" but leaves the 300 alone.
  const both = await save(second, { isNew: true, insertId: 'a' });
  expect(both).toMatchObject(second);
  expect(pick(both)).toEqual(pick(changed));

  await save(second, { insertId: 'b' });
  const [name] = Object.keys(second) as [string];
  const last = await save({ [name]: 'Last' });
  // Had the repeated change been applied, it would have overwritten "Last".
  expect(await save(second, { insertId: 'b' }), 'a change that is sent again').toEqual(last);
});

test.each(records)('%s that was deleted comes back when its user sends the form again, once', async (...record) => {
  const [, , , , correction] = record;
  const save = await open(record);
  const form = { isNew: true, insertId: 'a' };
  await save({}, { ...form, request: 7 });
  await save({}, { isGone: true });
  // The same request number as before the deletion: a browser's repeat, which must not bring the
  // entry back.
  await save({}, { ...form, request: 7, isGone: true });
  // New numbers mean that the user sent it himself: 8 restores the entry, 9 must not add a second.
  for (const request of [8, 9]) await save({}, { ...form, request });
  for (const _ of [1, 2]) expect(await save(correction, form)).toMatchObject(correction);
});

test('a booking that was ended on one device stays ended when its note is changed on another', async () => {
  const running = await startService();
  const mia = await TestUser.signUp(running, 'Mia');
  const itemCode = await shareItem(mia, []);
  const { db } = running.app.service;
  await mia.ask('calendarData', booking('insert', itemCode, use));
  await mia.ask('calendarData', booking('endBooking', itemCode, use));
  const read = () => db.get<Entry>('SELECT toDate, closeTime, info FROM bookings');
  const ended = read();
  // Still holds the end from before the booking was ended, fifty hours ahead; only `info` counts
  // as changed.
  const change = { ...use, info: 'Lake', changedFields: ['info'] };
  expect(await mia.ask('calendarData', booking('update', itemCode, change))).toMatchObject({ success: true });
  expect(read()).toEqual({ ...ended, info: 'Lake' });
});
