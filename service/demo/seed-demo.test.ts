/*
 * Seeds a fresh service in each test and looks at it from outside, as a client does. The first
 * test is about who may log in from where, the second about whether Mia's data look alive and fit
 * together. Only the order of the messages is read from the database itself.
 */
import { expect, test } from 'vitest';
import type { Booking } from '../../src/core/protocol.ts';
import { startService, TestClient } from '../testing/client.ts';
import { TestTree } from '../testing/tree.ts';
import { seedDemo } from './seed-demo.ts';

test("the demonstration's super user logs in on this machine only", async () => {
  const { app, address } = await startService();
  await seedDemo(app.service);
  const omar = new TestClient(address);
  const password = app.service.settings.demonstrationPassword;
  const body = new URLSearchParams({ action: 'weblogin', email: 'omar@example.org', pw: password });
  // Mail address and password are the same in both attempts, so this header alone makes the
  // difference.
  const headers = { 'x-forwarded-for': '192.168.0.7' };
  const fromElsewhere = await omar.fetch('app/1.8/account', { method: 'POST', body, headers });
  expect(await fromElsewhere.json()).toEqual({ success: false });
  expect((await omar.logIn('omar@example.org', password)).success).toBe(true);
});

test('the demonstration shows a household that uses its items now', async () => {
  const { app, address } = await startService();
  await seedDemo(app.service);
  const mia = new TestClient(address);
  await mia.logIn('mia@example.org', app.service.settings.demonstrationPassword);
  const tree = new TestTree();
  tree.apply((await mia.send('account', { action: 'init', email: 'mia@example.org' })).sync!);

  const items = [...tree.items.values()];
  const accepted = items.filter(({ entry }) => entry.invitation_accepted);
  // Van, boat, flat, cargo bike and holiday flat are accepted. Omar's tools are the sixth.
  expect([accepted.length, items.length], 'one invitation is open').toEqual([5, 6]);
  for (const { entry } of items) {
    expect((await mia.fetch(`kvi/item/large/${entry.picture!.displayPic}`)).status).toBe(200);
  }
  const bookings = items.flatMap(({ shares }) => (shares ?? []) as Booking[]);
  // Everything from " UTC" on becomes "Z", so that the date is read as UTC and not as local time.
  // Without any bookings, Math.min answers Infinity and the check below fails, too.
  const times = bookings.map(({ toDate }) => Date.parse(toDate.replace(/ UTC.*/, 'Z')));
  expect(Math.min(...times)).toBeLessThan(Date.now());
  expect(Math.max(...times)).toBeGreaterThan(Date.now());
  const conversations = [...tree.conversations.values()];
  expect(conversations.filter(({ badges }) => badges > 0).length).toBeGreaterThanOrEqual(2);
  const said = conversations.flatMap(({ messages }) => [...messages.values()]);
  // These times come without a zone, hence the "Z". One that can't be read becomes NaN, which is
  // never <= now, and fails as well.
  expect(said.every(({ createTime }) => Date.parse(`${createTime}Z`) <= Date.now())).toBe(true);
  const channels = new Map<string, number>();
  const all = app.service.db.all<{ channel: string; createTime: number }>('SELECT * FROM messages ORDER BY chatCode');
  // Remembers the last time of each channel while it filters. Equal times pass: of 100, 100 and 90
  // only the 90 is reported.
  const early = all.filter(({ channel, createTime }) => {
    const before = channels.get(channel) ?? 0;
    channels.set(channel, createTime);
    return createTime < before;
  });
  expect(early, 'everything is told in its order').toEqual([]);
});
