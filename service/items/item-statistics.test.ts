import { expect, test } from 'vitest';
import { startService, TestUser } from '../testing/client.ts';
import { booking, cost, hoursFromNow, invite, shareItem } from '../testing/items.ts';

test("tells an item's administrators how it is used, and nobody else", async () => {
  const running = await startService();
  const [owner, member, guest] = await Promise.all(
    ['owner', 'member', 'guest'].map((name) => TestUser.signUp(running, name)),
  );
  const itemCode = await shareItem(owner!, [member!]);
  await invite(owner!, itemCode, guest!);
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
