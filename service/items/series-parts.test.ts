/*
 * Checks what happens to a booking series once changes have cut it into several rows. `share` sets
 * up the same seven mornings for each test, `opened` and `changeFrom` build what a form sends that
 * may be out of date, and `times` turns all rows into readable lines to compare. The clock is
 * faked and stands still unless a test moves it. The forms name booking 1 unless told otherwise,
 * so the series has to be the first booking made.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { startService, TestUser } from '../testing/client.ts';
import { booking, itemForm, shareItem } from '../testing/items.ts';
import { begunOccurrences } from './booking-series.ts';
import type { BookingRow } from './lists.ts';

const JANUARY = Date.UTC(2031, 0, 1);
const DAY = 24 * 60 * 60 * 1000;

// Only `Date` is faked, so timers go on as usual. It is noon on the 1st, before the first morning.
beforeEach(() => void vi.useFakeTimers({ toFake: ['Date'], now: JANUARY + DAY / 2 }));
afterEach(() => void vi.useRealTimers());

const on = (day: number, hour = 0): string =>
  `2031-01-${String(day).padStart(2, '0')} ${String(hour).padStart(2, '0')}:00`;
/**
 * The end is midnight at the start of the 9th, so the 8th is the last morning.
 */
const daily = { interval: 11, interval_end: on(9) };

/** Ben has booked the mornings of the 2nd to the 8th, for Clara and himself. */
async function share() {
  const running = await startService();
  const { db } = running.app.service;
  const people: TestUser[] = [];
  for (const name of ['Ann', 'Ben', 'Clara']) people.push(await TestUser.signUp(running, name));
  const [ann, ben, clara] = people as [TestUser, TestUser, TestUser];
  const itemCode = await shareItem(ann, [ben, clara]);
  const ask = (action: string, entry: object) => ben.ask('calendarData', booking(action, itemCode, entry));
  const split = [ben.userCode, clara.userCode];
  await ask('insert', { fromDate: on(2, 9), toDate: on(2, 11), ...daily, split });
  return {
    ...{ db, ann, ben, clara, itemCode, ask },
    /** Each of the times, as day, hours, price and note. */
    times(): string[] {
      const rows = db.all<BookingRow>('SELECT * FROM bookings');
      // Each part is a row of its own, so the times of all rows are put together. The limit lies
      // 60 days after the 1st, without which a series that has no end would go on forever.
      const times = rows.flatMap((row) =>
        begunOccurrences(row, JANUARY / 1000 + 60 * 86400).map(({ fromDate, toDate }) => ({ fromDate, toDate, row })),
      );
      const hour = (time: number): number => new Date(time * 1000).getUTCHours();
      return times
        .sort((first, second) => first.fromDate - second.fromDate)
        .map(({ fromDate, toDate, row: { costsPer, info } }) => {
          // A note starts with a blank in these tests, as it follows the price directly: "5: 9-11
          // for 2 Tools".
          return `${new Date(fromDate * 1000).getUTCDate()}: ${hour(fromDate)}-${hour(toDate)} for ${costsPer}${info}`;
        });
    },
  };
}

type Shared = Awaited<ReturnType<typeof share>>;
/** What a form sends that was opened for one of the mornings, also one that is a booking of its own by now. */
const opened = (day: number, entry: object) => ({
  ...{ shareCode: 1, interval: 11, interval_end: on(9), fromDate: on(day, 9), toDate: on(day, 11) },
  ...entry,
});

/** The same, changed from that morning on. */
const changeFrom = (day: number, news: object) =>
  opened(day, { ...news, changedFields: Object.keys(news), changeMode: 11, formerDate: on(day, 9) });

const dayOf = (time: string): number => Number.parseInt(time, 10);

const MORNINGS = [2, 3, 4, 5, 6, 7, 8];
const cuts: [string, (all: Shared) => Promise<unknown>, (day: number) => string | undefined][] = [
  [
    'one of its times was deleted',
    ({ ask }) => ask('delete', opened(5, { deleteMode: 2 })),
    (day) => (day === 5 ? undefined : '2'),
  ],
  [
    'its note was changed from a time on',
    ({ ask }) => ask('update', opened(5, { info: ' Tools', changeMode: 11, formerDate: on(5, 9) })),
    (day) => (day < 5 ? '2' : '2 Tools'),
  ],
  [
    'somebody who shared it has left',
    async ({ clara, itemCode }) => {
      // Noon on the 5th: that morning is over and three are to come, so the series is cut between
      // them. The price of all stays 2 nevertheless.
      vi.setSystemTime(JANUARY + 4.5 * DAY);
      await clara.ask('itemUserData', { action: 'delete', itemCode });
    },
    () => '2',
  ],
  [
    'the van was locked for a while',
    async ({ ann, itemCode }) => {
      vi.setSystemTime(JANUARY + 4.5 * DAY);
      await ann.ask('itemData', itemForm(ann, itemCode, { isLocked: 1 }));
      await ann.ask('itemData', itemForm(ann, itemCode, { isLocked: 0 }));
    },
    () => '2',
  ],
];

test.each(cuts)('"this and all later" means all of a series, also when %s', async (_, cut, describe) => {
  const all = await share();
  const { ask, times, db } = all;
  // A second series of Ben's without an end, right after the mornings. It must be left alone, as
  // its time on the 20th shows at the end.
  const other = { fromDate: on(3, 11), toDate: on(3, 12), interval: 11 };
  await ask('insert', other);
  await cut(all);
  // One row is the other series, so more than two means that the mornings take up at least two.
  expect(db.all('SELECT 1 FROM bookings').length, 'it stands as several bookings').toBeGreaterThan(2);
  const list = (from: number, hours: string) =>
    MORNINGS.filter((day) => describe(day)).map((day) => `${day}: ${day < from ? '9-11' : hours} for ${describe(day)}`);
  const own = () => times().filter((time) => !time.includes('11-12'));
  expect(own()).toEqual(list(9, ''));

  const change = opened(3, { fromDate: on(3, 8), toDate: on(3, 10), changeMode: 11, formerDate: on(3, 9) });
  expect(await ask('update', change)).toMatchObject({ success: true });
  expect(own()).toEqual(list(3, '8-10'));
  // The form has to name the hour that the morning has by now, 8. From the 4th on the mornings go,
  // and the 2nd and 3rd are left.
  expect(await ask('delete', opened(4, { fromDate: on(4, 8), deleteMode: 1 }))).toMatchObject({ success: true });
  expect(own()).toEqual(list(3, '8-10').slice(0, 2));
  expect(times()).toContain('20: 11-12 for 2');
});

test('two series that are made in the same second are two, also when the first part of one is gone', async () => {
  const { ask, times } = await share();
  const { firstId } = await ask('insert', { ...daily, fromDate: on(10, 9), toDate: on(10, 11), interval_end: on(12) });
  expect(firstId).toBeTruthy();
  // The order matters: deleting the 4th splits off the 5th to 8th as a new row, and deleting the
  // 3rd then removes the first row altogether.
  for (const day of [2, 4, 3]) await ask('delete', opened(day, { deleteMode: 2 }));
  // The row that was split off was added right after the second series, so its code is one higher.
  const shareCode = (firstId as number) + 1;
  await ask('delete', opened(6, { shareCode, deleteMode: 2 }));
  const days = () => times().map(dayOf);
  expect(days()).toEqual([5, 7, 8, 10, 11]);
  await ask('delete', opened(5, { shareCode, deleteMode: 1 }));
  expect(days()).toEqual([10, 11]);
});

test('a form of a series that was open meanwhile undoes neither the note nor the end that another device has saved', async () => {
  const { ask, times } = await share();
  const change = (day: number, news: object) => ask('update', changeFrom(day, news));
  expect(await change(4, { info: ' Tools', interval_end: on(7) })).toMatchObject({ success: true });
  // The form still holds the end on the 9th, but `changedFields` names just `toDate`. The note and
  // the end on the 7th stay: the 5th and 6th remain, now until 12.
  expect(await change(5, { toDate: on(5, 12) })).toMatchObject({ success: true });
  const before = ['2: 9-11 for 2', '3: 9-11 for 2', '4: 9-11 for 2 Tools'];
  expect(times()).toEqual([...before, '5: 9-12 for 2 Tools', '6: 9-12 for 2 Tools']);
});

test.each([
  ['the first one', 2, [], 1],
  ['a later one', 4, [], 1],
  ['the only one of the first part', 2, [3], 1],
  ['the only one of a later part', 5, [4, 6], 2],
])('"this and all later" goes on after a time that another device has deleted: %s', async (_, day, gaps, part) => {
  const { ask, times } = await share();
  const left = times().filter((time) => dayOf(time) < day && !gaps.includes(dayOf(time)));
  for (const other of [...gaps, day]) await ask('delete', opened(other, { deleteMode: 2 }));
  // The time itself is gone already, so the request has to find the later ones without it. In the
  // last case the 4th, 5th and 6th are gone, and the 7th and 8th have to follow.
  await ask('delete', opened(day, { shareCode: part, seriesCode: 1, deleteMode: 1 }));
  expect(times()).toEqual(left);
});

const afternoon = (day: number) => ({ fromDate: on(day, 13), toDate: on(day, 15) });

test.each([
  ['from its first time on, later ones have moved', 2, afternoon(6)],
  ['from a later time on, later ones have moved', 4, afternoon(6)],
  ['one is single by now', 2, { interval: 0, interval_end: null }],
])('"this and all later" that is sent twice deletes nothing more: %s', async (_, day, news) => {
  const { ben, itemCode, ask, times } = await share();
  await ask('update', changeFrom(6, news));
  // What was changed from the 6th on is no longer among the later ones that the form meant: from
  // the 4th on, just the 4th and 5th go.
  const left = times().filter((time) => dayOf(time) < day || dayOf(time) > 5);
  const request = booking('delete', itemCode, opened(day, { deleteMode: 1 }));
  for (const answer of ['lost', 'heard']) {
    expect(await ben.ask('calendarData', { ...request, insertId: 'a81c' }), answer).toMatchObject({ success: true });
    expect(times()).toEqual(left);
  }
  await ben.ask('calendarData', request);
  expect(times(), 'an older client').toEqual(left);
});

test.each([
  ['all to an earlier hour', 2, { fromDate: on(2, 8), toDate: on(2, 10) }],
  ['all to a later hour', 2, afternoon(2)],
  ['from that day on', 4, afternoon(4)],
])('a time that has moved since the form was opened is never deleted in vain: %s', async (_, day, news) => {
  const { ask, times } = await share();
  await ask('update', changeFrom(day, news));
  const moved = times();
  for (const deleteMode of [1, 2]) {
    // The form names the 4th at 9, where nothing is now. Success would let the user believe it
    // gone though it has moved, so both kinds of deletion are refused.
    expect(await ask('delete', opened(4, { deleteMode }))).toMatchObject({ success: false });
    expect(times()).toEqual(moved);
  }
});

test('a time that two devices delete is gone for both, whatever hours the series has before and after it', async () => {
  const { ask, times } = await share();
  await ask('update', changeFrom(7, afternoon(7)));
  const [early, late] = [opened(4, {}), opened(8, afternoon(8))];
  for (const form of [early, late]) {
    for (const device of ['first', 'second']) {
      expect(await ask('delete', { ...form, deleteMode: 2 }), device).toMatchObject({ success: true });
    }
  }
  // The 4th is gone, yet the 5th and 6th go with this. The 7th has other hours by now and stays.
  expect(await ask('delete', { ...early, deleteMode: 1 })).toMatchObject({ success: true });
  expect(times().map(dayOf)).toEqual([2, 3, 7]);
});

test('the members read until when a series is changed or deleted, whatever its parts are', async () => {
  const { ask, db } = await share();
  const readCard = () => {
    const sql = 'SELECT object FROM messages ORDER BY chatCode DESC';
    const { no, oo } = JSON.parse(db.get<{ object: string }>(sql)!.object);
    return [no.it, no.ie, oo?.ie];
  };
  const change = (day: number, news: object) =>
    ask('update', opened(day, { ...news, changeMode: 11, formerDate: on(day, 9) }));
  await change(5, { info: ' Tools' });
  await change(3, { info: ' Lake' });
  // The part from the 3rd on ends on the 5th, but the members read the 9th, the end of the whole
  // series.
  expect(readCard()).toEqual([11, '20310109', '20310109']);
  await change(7, { info: ' Beach', interval_end: null });
  await change(3, { info: ' Van', interval_end: on(4) });
  expect(readCard(), 'only this part ends earlier').toEqual([11, '20310104', '20310105']);
  await ask('delete', opened(6, { deleteMode: 2 }));
  expect(readCard(), 'a single time').toEqual([0, '', undefined]);
  await ask('delete', opened(3, { deleteMode: 1 }));
  expect(readCard()).toEqual([11, '', undefined]);
});

test('a series that is moved to the next day keeps its gaps, and each part its length', async () => {
  const { ask, times } = await share();
  await ask('delete', opened(4, { deleteMode: 2 }));
  await ask('update', changeFrom(7, { toDate: on(7, 12) }));
  // Moves by a day and shortens to one hour. The gap goes from the 4th to the 5th, and the part
  // from the 7th on keeps its three hours. The 8th would become the 9th, which is past the end.
  await ask('update', changeFrom(2, { fromDate: on(3, 9), toDate: on(3, 10) }));
  const [short, long] = ['9-10 for 2', '9-12 for 2'];
  expect(times()).toEqual([`3: ${short}`, `4: ${short}`, `6: ${short}`, `7: ${short}`, `8: ${long}`]);
});

test('a change of a series that got no answer can be corrected in the same form', async () => {
  const { ben, itemCode, times } = await share();
  const save = (news: object) => {
    const entry = changeFrom(5, { fromDate: on(5, 8), toDate: on(5, 10), ...news });
    return ben.ask('calendarData', { ...booking('update', itemCode, entry), insertId: 'a81c' });
  };
  await save({});
  // The insertId is the same but the contents differ, so this is no mere repeat: the note has to
  // be saved, though the 5th has already moved to 8.
  expect(await save({ info: ' Tools' })).toMatchObject({ success: true });
  expect(times().slice(2, 4)).toEqual(['4: 9-11 for 2', '5: 8-10 for 2 Tools']);
});

test('what is changed from a time on holds behind a gap, too, but not for what repeats in another way by now', async () => {
  const { ask, times } = await share();
  await ask('update', changeFrom(2, { interval_end: on(13) }));
  await ask('delete', opened(5, { deleteMode: 2 }));
  await ask('update', changeFrom(9, { interval: 12, interval_end: on(17) }));
  // Goes past the gap on the 5th up to the 8th, but stops before the 9th, which repeats a week
  // apart by now.
  await ask('update', changeFrom(2, { info: ' Tools' }));
  const tools = [2, 3, 4, 6, 7, 8].map((day) => `${day}: 9-11 for 2 Tools`);
  expect(times()).toEqual([...tools, '9: 9-11 for 2', '16: 9-11 for 2']);
});

test('whoever ends his use ends the time that has begun, by whatever part his device knows the series', async () => {
  const { ask, times } = await share();
  await ask('delete', opened(5, { deleteMode: 2 }));
  for (const day of [3, 7]) {
    // Ten o'clock on that day, an hour into the booking. On the 7th, code 1 still names a part
    // from before the gap.
    vi.setSystemTime(JANUARY + (day - 1) * DAY + 10 * 60 * 60 * 1000);
    expect(await ask('endBooking', { shareCode: 1 })).toMatchObject({ success: true });
  }
  const hours = times().map((time) => time.replace(' for 2', ''));
  expect(hours).toEqual(['2: 9-11', '3: 9-10', '4: 9-11', '6: 9-11', '7: 9-10', '8: 9-11']);
});

// The time ends at 10 instead of 11, so the form's 9-11 no longer fits. After the 7th one more
// morning follows, after the 8th none.
test.each([7, 8])('a time that was ended since the form was opened is never deleted in vain: the %i.', async (day) => {
  const { ask, times } = await share();
  vi.setSystemTime(JANUARY + (day - 1) * DAY + 10 * 60 * 60 * 1000);
  await ask('endBooking', { shareCode: 1 });
  const left = times();
  for (const deleteMode of [1, 2])
    expect(await ask('delete', opened(day, { deleteMode }))).toMatchObject({ success: false });
  expect(times()).toEqual(left);
});
