/*
 * Checks which events the service keeps, and what they say about user, device and address. Each
 * test starts a service of its own, lets a signed-up user send requests, and compares the rows
 * that were added after the sign-up. As `toMatchObject` also compares the length of a list, an
 * event too many fails a test just as a missing one does.
 */
import { expect, test, vi } from 'vitest';
import { type EventRow, noteAdded } from './events.ts';
import { openPath } from './path.ts';
import { startService, TestUser } from './testing/client.ts';
import { cost, shareItem } from './testing/items.ts';

const PHONE = { deviceInfo: 'app||phone||iOS', clientVersion: '3.1' };

async function start(settings = {}) {
  // The broken path fails on purpose, and what is logged about it would fill the test's output.
  vi.spyOn(console, 'error').mockReturnValue();
  const broken = openPath('broken', () => {
    throw new TypeError('no such thing');
  });
  const running = await startService(settings, [broken]);
  const mia = await TestUser.signUp(running, 'Mia');
  const { db } = running.app.service;
  // Taken after the sign-up, so that its events don't count. There has to be an event by then: the
  // maximum of an empty table is null, and no code is greater than null.
  const since = db.get<{ code: number }>('SELECT max(eventCode) AS code FROM events')!.code;
  const events = () => db.all<EventRow>('SELECT * FROM events WHERE eventCode > ? ORDER BY eventCode', since);
  return { running, mia, db, events };
}

test('what people add is kept with the device that they have logged in with', async () => {
  const { mia, events } = await start();
  // The requests below name no device, so their events have to take it from the login.
  await mia.send('bin/appConfig', { appStatus: 2, ...PHONE });
  const itemCode = await shareItem(mia, []);
  await mia.ask('itemCostsData', cost('insert', itemCode, { insertId: 'a' }));
  // Its answer was lost.
  await mia.ask('itemCostsData', cost('insert', itemCode, { insertId: 'a' }));
  // One event for the item and one for the cost: the repeated request has the same `insertId` and
  // must not count again.
  const added = { userCode: mia.userCode, type: 20, device: PHONE.deviceInfo, clientVersion: '3.1' };
  expect(events()).toMatchObject(['items', 'costs'].map((text) => ({ ...added, text })));
});

test('errors of the client, of requests and of the service are kept apart', async () => {
  const { mia, events } = await start();
  const line = (type: string, message: string) => ({ type, message, dateTime: '2026-01-01 10:00:00' });
  const lines = [
    line('INFO  ', 'Started'),
    line('ERROR ', 'Unhandled: x is undefined'),
    line('ERROR ', 'ConrollerApp.processResponse(): Rq: treeData:: Request failed.'),
  ];
  // The lines travel as JSON within a field, and the device is named by the report itself, not by
  // the login.
  const report = { type: 'Error', feedback: JSON.stringify(lines), device: 'tablet||Android' };
  await mia.send('bin/feedback', report);
  // The same report once more adds nothing: three events are expected in all, and none for the
  // INFO line.
  await mia.send('bin/feedback', report);
  await mia.send('broken');
  expect(events()).toMatchObject([
    { type: 1, text: lines[1]!.message, device: 'tablet||Android', userCode: mia.userCode },
    { type: 2, text: lines[2]!.message },
    { type: 3, text: 'POST /app/:version/broken: TypeError: no such thing', userCode: mia.userCode },
  ]);
});

// Switched on, the page and the error are both kept with the address. Switched off, the page is
// missing and the error remains, without an address.
test.each([
  [true, ['127.0.0.1', '127.0.0.1']],
  [false, [null]],
])('pages and addresses are kept only while that is switched on: %s', async (tracking, addresses) => {
  const { mia, events } = await start({ tracking });
  await mia.send('alive', { text: 'UserPath||about', device: 'desktop||Linux', clientVersion: '3.1' });
  await mia.send('broken');
  expect(events().map(({ ip }) => ip)).toEqual(addresses);
});

test('whoever tells of pages tells of nothing else', async () => {
  const { mia, events } = await start({ tracking: true });
  // Without a type it is a page, 0. A pause or the like, 10, is taken as sent, while 3 and 20,
  // which the service itself notes, become 0.
  for (const type of [undefined, 10, 3, 20]) await mia.send('alive', { text: 'bookings', type });
  expect(events().map(({ type }) => type)).toEqual([0, 10, 0, 0]);
});

test('of one address few pages are kept', async () => {
  const { mia, events } = await start({ tracking: true });
  // Two more than are kept, all within one short moment.
  for (let index = 0; index < 12; index++) await mia.send('alive', { text: `UserPath||${index}` });
  expect(events()).toHaveLength(10);
});

test('nobody has asked for what happens by itself', async () => {
  const { db, events } = await start({ tracking: true });
  // Called outside any request: even with tracking on there is no address to keep. The user code
  // comes from the call and replaces the null of the unknown origin.
  noteAdded(db, 'chat', 7);
  expect(events()).toMatchObject([{ userCode: 7, device: '', ip: null }]);
});

test('where nothing can be stored, people hear that it wasn’t, and can read on', async () => {
  const { mia, db } = await start();
  const itemCode = await shareItem(mia, []);
  db.run("INSERT INTO discardedPictures VALUES ('item', 'gone.jpg')");
  // As on a full disk.
  db.run('PRAGMA query_only = ON');
  // SQLite now refuses each write on this connection. The cost gets a regular answer without
  // success, and the reading below still works.
  expect(await mia.send('itemCostsData', cost('insert', itemCode))).toEqual({ success: false });
  expect(await mia.send('treeData')).toMatchObject({ success: true });
});
