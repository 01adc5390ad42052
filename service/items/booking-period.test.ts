/*
 * Checks through a running service how a booking's times are read: widened to whole days, measured
 * on the clock for repeats, and refused when series bring in too many past times at once. Each
 * test starts its own service, signs up people and shares an item, so share codes begin at 1. Only
 * Date is faked, which fixes what is past while real timers run on.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { Booking } from '../../src/core/protocol.ts';
import { startService, TestUser } from '../testing/client.ts';
import { booking, itemForm, shareItem } from '../testing/items.ts';

/** A Monday. */
beforeEach(() => void vi.useFakeTimers({ toFake: ['Date'], now: Date.UTC(2031, 0, 6, 12) }));
afterEach(() => void vi.useRealTimers());

test('where whole days are booked, each booking takes up its days, unless its time stays as it was before', async () => {
  const running = await startService();
  const mia = await TestUser.signUp(running, 'Mia');
  const anna = await TestUser.signUp(running, 'Anna');
  const itemCode = await shareItem(mia, [anna]);
  const ask = (action: string, fromDate: string, toDate: string, entry: object = {}) => {
    const times = { fromDate: `2031-01-${fromDate}`, toDate: `2031-01-${toDate}` };
    // Berlin is an hour ahead in January, so its midnight is read back as 23:00 of the day before.
    const timezone = JSON.stringify({ name: 'Europe/Berlin', offset: 60 });
    return anna.ask('calendarData', { ...booking(action, itemCode, { ...times, ...entry }), timezone });
  };
  const read = async () => {
    await mia.ask('treeData');
    const shares = mia.tree.items.get(itemCode)!.shares as Booking[];
    return shares.map(({ fromDate, toDate }) => `${fromDate.slice(8, 13)} - ${toDate.slice(8, 13)}`);
  };
  await ask('insert', '08 18:00', '08 19:00');
  expect(await mia.ask('itemData', itemForm(mia, itemCode, { isBooking24h: 1 }))).toMatchObject({ success: true });

  // Both times equal the stored ones, so the hour stays although the item now books whole days.
  expect(await ask('update', '08 18:00', '08 19:00', { shareCode: 1, info: 'Key' })).toMatchObject({ success: true });
  expect(await ask('insert', '08 08:00', '08 09:00')).toMatchObject({ conflicts: { shareCode: 1 } });
  await ask('insert', '10 18:00', '10 19:00');
  // An end at midnight doesn't take up the day it touches: only the 11th and the 12th are booked.
  await ask('insert', '11 00:00', '13 00:00');
  await ask('insert', '07 22:00', '07 23:00', { interval: 12 });
  expect(await read(), 'in universal time').toEqual([
    '08 17 - 08 18',
    '09 23 - 10 23',
    '10 23 - 12 23',
    '06 23 - 07 23',
  ]);
  // The weekly booking of the 7th comes again on the 14th and takes up that whole day.
  expect(await ask('insert', '14 08:00', '14 09:00')).toMatchObject({ conflicts: { shareCode: 4 } });

  await ask('update', '08 18:00', '08 20:00', { shareCode: 1 });
  expect((await read())[0]).toBe('07 23 - 08 23');
});

// Length counts on the clock, not in hours passed: the first takes 25 hours but shows 24, the
// second takes 24 but shows 25.
test.each([
  ['a day in the night in which clocks go back', '2031-10-25 08:00', '2031-10-26 08:00', true],
  ['longer in the night in which they go forward', '2031-03-29 08:00', '2031-03-30 09:00', false],
])('a booking repeats daily when it takes no more than a day: %s', async (_, fromDate, toDate, success) => {
  const mia = await TestUser.signUp(await startService(), 'Mia');
  const itemCode = await shareItem(mia, []);
  const timezone = JSON.stringify({ name: 'Europe/Berlin', offset: 60 });
  const daily = booking('insert', itemCode, { fromDate, toDate, interval: 11 });
  expect(await mia.ask('calendarData', { ...daily, timezone })).toMatchObject({ success });
});

test.each([
  ['have begun long ago', '2030-12-02', false],
  ['are still to begin', '2031-01-07', true],
])('of many series at once, only those that %s keep others waiting', async (_, day, success) => {
  const mia = await TestUser.signUp(await startService(), 'Mia');
  const itemCode = await shareItem(mia, []);
  // Each series has a half hour of its own, from 00:00 up to 20:30, so none meets another. Those
  // from 2 December on have some 35 times behind them by 6 January.
  const series = Array.from({ length: 21 }, (_, hour) => {
    const [fromDate, toDate] = ['00', '30'].map((minute) => `${day} ${String(hour).padStart(2, '0')}:${minute}`);
    return { shareCode: -1, interval: 11, info: '', bookingType: 0, fromDate, toDate };
  });
  const form = { ...booking('insert', itemCode, {}), data: JSON.stringify({ [itemCode]: series }) };
  expect(await mia.ask('calendarData', form)).toMatchObject({ success });
});
