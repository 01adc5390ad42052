/*
 * Asks a running service in two ways how an item is used: one gives totals to its administrator,
 * the other lists people, bookings and costs in the time zone of the request. Each test builds its
 * own item and records, then repeats the request as different people. The second also writes rows
 * straight into the database, which lets it use fixed dates.
 */
import { expect, test } from 'vitest';
import { startService, TestUser } from '../testing/client.ts';
import { booking, cost, hoursFromNow, invite, shareItem } from '../testing/items.ts';

test("tells an item's administrators how it is used, and nobody else", async () => {
  const running = await startService();
  const [owner, member, guest] = await Promise.all(
    ['owner', 'member', 'guest'].map((name) => TestUser.signUp(running, name)),
  );
  const itemCode = await shareItem(owner!, [member!]);
  // The guest is invited but not counted: the user total expected below is 2.
  await invite(owner!, itemCode, guest!);
  // Only the two bookings with bookingType 0 make up the expected total of 2.
  for (const [hour, bookingType] of [
    [2, 0],
    [4, 0],
    [6, 1],
  ] as const) {
    const times = { fromDate: hoursFromNow(hour), toDate: hoursFromNow(hour + 1) };
    await owner!.ask('calendarData', booking('insert', itemCode, { ...times, bookingType }));
  }
  await member!.ask('itemCostsData', cost('insert', itemCode));

  const request = { action: 'itemStatistics', ic: itemCode };
  expect(await owner!.ask('itemData', request)).toMatchObject({
    success: true,
    data: [
      { title: 'item.statistics.item.userTotal', info: '2' },
      { title: 'item.statistics.itemTotalBookings.total', info: '2' },
      { title: 'item.statistics.itemTotalCosts.total', info: '1' },
    ],
  });
  expect((await member!.ask('itemData', request)).success).toBe(false);
});

test('counts what has happened on the calendar of those who look, for members and super users only', async () => {
  const running = await startService();
  const [owner, member, stranger] = await Promise.all(
    ['owner', 'member', 'stranger'].map((name) => TestUser.signUp(running, name)),
  );
  const { db } = running.app.service;
  const itemCode = await shareItem(owner!, [member!]);
  const row = { split: '[]', splitReceiver: '[]', costsPer: 0, info: '', createTime: 0, modifyTime: 0 };
  // Date.parse answers milliseconds, the rows hold seconds.
  const time = (text: string): number => Date.parse(text) / 1000;
  // Two nights a week apart, in the second of which the clock changes.
  db.insert('bookings', {
    ...row,
    ...{ itemCode, userCode: member!.userCode, bookingType: 0, interval: 12, timezone: 'Europe/Berlin' },
    ...{ fromDate: time('2024-03-23T21:00Z'), toDate: time('2024-03-24T07:00Z') },
    interval_end: time('2024-04-02T00:00Z'),
  });
  // This booking lies ahead and is missing from the itemBookings expected below, whose length has
  // to match too.
  await member!.ask(
    'calendarData',
    booking('insert', itemCode, { fromDate: hoursFromNow(2), toDate: hoursFromNow(3) }),
  );
  const { createTime, modifyTime } = row;
  const cost = { itemCode, userCode: owner!.userCode, savings: 1, movements: 0, bookings: 0, createTime, modifyTime };
  const split = JSON.stringify([owner!.userCode, member!.userCode]);
  // 23:30 UTC on 23 March is 00:30 on the 24th in Berlin, so the cost is expected under
  // 2024-03-24.
  const paid = { ...cost, split, value: 90, valuta: time('2024-03-23T23:30Z'), rev: 1 };
  db.insert('costs', { ...paid, info: 'Diesel', costType: 1 });
  // With costType 2 this row appears in neither list of costs.
  db.insert('costs', { ...paid, info: 'A payment', costType: 2 });
  // A valuta still to come puts the cost into itemTotalFutureCosts and keeps it out of
  // itemTotalCosts.
  db.insert('costs', { ...paid, info: 'Tyres', costType: 1, valuta: time('2999-01-01T00:00Z') });

  const request = { action: 'statistics', itemCode, timezone: JSON.stringify({ name: 'Europe/Berlin' }) };
  const answer = await member!.ask('itemData', request);
  // The repeated booking keeps its local hours. 21:00 UTC is 22:00 in Berlin on both evenings, but
  // 08:00 is 07:00 UTC on 24 March and 06:00 UTC on the 31st, so the second night is an hour
  // shorter.
  expect(answer).toMatchObject({
    success: true,
    statistics: {
      itemUsers: [{ name: 'owner' }, { name: 'member' }],
      itemBookings: [
        { fromDate: '2024-03-23 22:00', toDate: '2024-03-24 08:00' },
        { fromDate: '2024-03-30 22:00', toDate: '2024-03-31 08:00' },
      ],
      itemTotalCosts: [{ userCode: owner!.userCode, date: '2024-03-24', value: 90, savings: 1 }],
      itemTotalFutureCosts: [{ value: 90, info: 'Tyres' }],
    },
  });
  // The comparison is exact, so a refusal that still carried statistics would fail here.
  expect(await stranger!.ask('itemData', request)).toEqual({ success: false, sync: expect.anything() });
  db.run('UPDATE users SET superUser = 1 WHERE userCode = ?', stranger!.userCode);
  // Being a super user is enough: the stranger never joins the item and gets the same statistics
  // as the member.
  expect(await stranger!.ask('itemData', request)).toMatchObject({ success: true, statistics: answer.statistics });
  await member!.ask('itemUserData', { action: 'delete', itemCode, userCode: member!.userCode });
  const { statistics } = await owner!.ask('itemData', request);
  // Somebody who has left stays in the list, marked by hasLeft, since his bookings and costs still
  // refer to him.
  expect(statistics).toMatchObject({
    itemUsers: [{ hasLeft: false }, { name: 'member', hasData: true, hasLeft: true }],
  });
  db.run("UPDATE items SET config = json_set(config, '$.isApproved', 0)");
  expect((await member!.ask('itemData', request)).success).toBe(false);
});
