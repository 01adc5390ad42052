/*
 * Checks how a series is split, shortened and moved when times of it are changed, deleted or
 * ended. Tests start from a weekly booking on Thursdays, send requests as Anna and compare what
 * Mia's tree or the database then holds. Some requests are sent twice, as by a device that lost
 * the answer, and must change nothing the second time. The clock starts on Monday 6 January, so
 * the 2nd is past and the 9th comes next.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { Booking } from '../../src/core/protocol.ts';
import { startService, TestUser } from '../testing/client.ts';
import { booking, shareItem, timezone as UTC } from '../testing/items.ts';
import { begunOccurrences } from './booking-series.ts';
import type { BookingRow } from './lists.ts';

const WEEKLY = 12;

/** A Monday. */
beforeEach(() => void vi.useFakeTimers({ toFake: ['Date'], now: Date.UTC(2031, 0, 6, 12) }));
afterEach(() => void vi.useRealTimers());

const on = (day: number, hour = 9): string =>
  `2031-01-${String(day).padStart(2, '0')} ${String(hour).padStart(2, '0')}:00`;

/** Anna has booked every Thursday from 2 January on. */
async function bookThursdays(settings: object = {}) {
  const running = await startService();
  const mia = await TestUser.signUp(running, 'Mia');
  const anna = await TestUser.signUp(running, 'Anna');
  const itemCode = await shareItem(mia, [anna], settings);
  // Entries are weekly unless they say otherwise. An insertId used before marks the same request
  // sent again.
  const ask = (action: string, entry: object, insertId?: string, timezone = UTC) =>
    anna.ask('calendarData', { ...booking(action, itemCode, { interval: WEEKLY, ...entry }), insertId, timezone });
  expect(await ask('insert', { fromDate: on(2), toDate: on(2, 11) })).toMatchObject({ success: true });
  const read = async () => {
    await mia.ask('treeData');
    const shares = mia.tree.items.get(itemCode)!.shares as Booking[];
    // '02 09 to 16' starts on the 2nd at 9 and has no time from the 16th on; 'ever' means no
    // interval_end, even where nothing repeats.
    return shares.map(
      ({ fromDate, interval_end: end }) => `${fromDate.slice(8, 13)} to ${end?.slice(8, 10) ?? 'ever'}`,
    );
  };
  return { db: running.app.service.db, ask, read };
}

// Judged by the new date alone, the 21st would mean the time on the 23rd, and the 11th that on the
// 9th; formerDate says that it's the 16th. When the first time moves, nothing is left before it
// and there is still one row.
test.each([
  ['later, nearer to the next one', 16, 21, ['02 09 to 16', '21 09 to ever']],
  ['earlier, nearer to the one before', 16, 11, ['02 09 to 16', '11 09 to ever']],
  ['from its first time on', 2, 8, ['08 09 to ever']],
])('the time of a series that was opened moves, with all that follow: %s', async (_, opened, wanted, expected) => {
  const { ask, read } = await bookThursdays();
  const change = { shareCode: 1, changeMode: 11, formerDate: on(opened), fromDate: on(wanted), toDate: on(wanted, 11) };
  for (const answer of ['lost', 'heard']) {
    expect(await ask('update', change, 'a81c'), answer).toMatchObject({ success: true });
    expect(await read()).toEqual(expected);
  }
  // The 17th is no Thursday, so no time of the series starts then.
  const gone = { ...change, formerDate: on(17) };
  expect(await ask('update', gone), 'nothing else moves in its place').toMatchObject({ success: false });
});

test('a device that doesn’t know yet that the first time of a series is gone still means the others', async () => {
  const { ask, read } = await bookThursdays();
  const send = async (action: string, entry: object) =>
    expect(await ask(action, { shareCode: 1, ...entry })).toMatchObject({ success: true });
  // The series keeps code 1 and now starts on the 9th, so the code that the device knows still
  // finds it.
  await send('delete', { fromDate: on(2), deleteMode: 2 });
  // Mode 2 takes out one time, mode 1 that time and all after it.
  await send('delete', { fromDate: on(23), deleteMode: 1 });
  expect(await read()).toEqual(['09 09 to 23']);
  vi.setSystemTime(Date.UTC(2031, 0, 9, 10));
  // The 9th is under way. Ending it sets it apart from the rest, and the second request must not
  // reach for the 16th.
  for (const _answer of ['lost', 'heard']) await send('endBooking', {});
  expect(await read()).toEqual(['16 09 to 23', '09 09 to ever']);
});

test('where members are hidden from each other, what is still to come can be changed and deleted', async () => {
  const { ask, read } = await bookThursdays({ isAnonymized: 1 });
  const change = (day: number) =>
    ask('update', { shareCode: 1, changeMode: 11, formerDate: on(day), fromDate: on(day, 14), toDate: on(day, 15) });
  // The 2nd has begun and stays as it was. The 16th becomes a booking of its own, which the
  // deletion from the 9th on leaves alone.
  expect(await change(2)).toMatchObject({ success: false });
  expect(await change(16)).toMatchObject({ success: true });
  expect(await ask('delete', { shareCode: 1, fromDate: on(2), deleteMode: 2 })).toMatchObject({ success: false });
  expect(await ask('delete', { shareCode: 1, fromDate: on(9), deleteMode: 1 })).toMatchObject({ success: true });
  expect(await read()).toEqual(['02 09 to 09', '16 14 to ever']);

  const now = { interval: 0, fromDate: on(6, 12), toDate: on(6, 13) };
  await ask('insert', now, 'a81c');
  // By now the booking has begun, and still the repeated request gets the code of the first one.
  vi.setSystemTime(Date.UTC(2031, 0, 6, 12, 1));
  expect(await ask('insert', now, 'a81c'), 'the answer was lost').toMatchObject({ success: true, firstId: 3 });
});

test('a series goes on by the clock by which it was made, wherever it is changed', async () => {
  const { db, ask, read } = await bookThursdays();
  const timezone = JSON.stringify({ name: 'Asia/Dubai', offset: 240 });
  const change = { shareCode: 1, fromDate: on(2, 14), toDate: on(2, 15), info: 'From Dubai' };
  // 14:00 in Dubai is 10:00 in universal time.
  expect(await ask('update', change, undefined, timezone)).toMatchObject({ success: true });
  expect(await read()).toEqual(['02 10 to ever']);
  expect(db.get('SELECT info, timezone FROM bookings')).toEqual({ info: 'From Dubai', timezone: 'UTC' });
});

// On 30 March Berlin's clock goes from 2:00 to 3:00. A night from 2:00 to 6:00 then lasts 3 hours;
// one until 2:30 ends at 3:30. The part that begins with such a night must not hand its hours on
// to those that follow, so keepHours splits them off.
test.each([
  ['the first one was deleted', '29 02:00', '29 06:00', '29 02:00', [3, 4, 4, 4]],
  ['a later one was deleted', '28 02:00', '28 06:00', '29 02:00', [4, 3, 4, 4, 4]],
  ['it is the hour in which they end', '28 23:00', '29 02:30', '28 23:00', [3.5, 3.5, 3.5, 3.5]],
])(
  'the times of a series keep their hours behind one that the clock skips: %s',
  async (_, from, to, gone, expected) => {
    const { db, ask } = await bookThursdays();
    const timezone = JSON.stringify({ name: 'Europe/Berlin', offset: 60 });
    const night = { interval: 11, fromDate: `2031-03-${from}`, toDate: `2031-03-${to}` };
    const berlin = (action: string, entry: object) => ask(action, { ...night, ...entry }, undefined, timezone);
    await berlin('insert', {});
    await berlin('delete', { shareCode: 2, fromDate: `2031-03-${gone}`, deleteMode: 2 });
    // The splits leave several rows; sorted by their start they give one list of nights, without
    // the weekly booking.
    const nights = db.all<BookingRow>('SELECT * FROM bookings WHERE interval = 11 ORDER BY fromDate');
    // A night that starts at this very second, 2:00 in Berlin on 2 April, counts as begun.
    const lengths = nights.flatMap((part) =>
      begunOccurrences(part, Date.UTC(2031, 3, 2) / 1000).map(({ fromDate, toDate }) => (toDate - fromDate) / 3600),
    );
    expect(lengths).toEqual(expected);
  },
);
