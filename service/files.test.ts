/*
 * Checks what the service hands out and takes in over HTTP: the client's files, pictures, the
 * outbox page, the form of answers, and the limits on what is stored. Nearly every test starts a
 * service of its own in a fresh folder and asks it over the network. Where requests alone don't
 * show enough, a test also reaches into the running service, to fill tables with old rows or to
 * call its pictures directly. Pictures are drawn with sharp, so that size and colour of the result
 * can be worked out beforehand.
 */
import { mkdirSync, writeFileSync } from 'node:fs';
import { get } from 'node:http';
import { join } from 'node:path';
import sharp, { type OverlayOptions } from 'sharp';
import { expect, test } from 'vitest';
import type { Answer } from '../src/core/protocol.ts';
import { addUser } from './accounts.ts';
import { publicAddress } from './addresses.ts';
import { seconds } from './database.ts';
import { CLIENT_ERROR } from './events.ts';
import { outboxPath } from './outbox-page.ts';
import { openPath } from './path.ts';
import { startService, synced, TestClient, temporaryFolder } from './testing/client.ts';

/** Asks for exactly this path: `fetch` would tidy it up first. */
function status(address: string, path: string, headers: Record<string, string> = {}): Promise<number> {
  return new Promise((resolve, reject) => {
    get({ host: '127.0.0.1', port: new URL(address).port, path, headers }, (response) => {
      // Only the status matters, but an answer left unread would keep its connection busy.
      response.resume();
      resolve(response.statusCode!);
    }).on('error', reject);
  });
}

test("the client's files come under a policy that runs no inline script, and nothing beside them is served", async () => {
  const clientFolder = temporaryFolder();
  mkdirSync(join(clientFolder, 'assets'));
  writeFileSync(join(clientFolder, 'index.html'), '<!doctype html>');
  writeFileSync(join(clientFolder, 'assets', 'main-1a2b.js'), '');
  writeFileSync(join(clientFolder, 'logo.png'), '');
  // The address of the map tiles is set because the policy has to allow them: its `{s}` becomes a
  // `*` in `img-src`.
  const { address } = await startService({ clientFolder, tileAddress: 'https://{s}.tiles.example/{z}/{x}/{y}.png' });

  const page = await fetch(`${address}/?i=5`);
  const policy = page.headers.get('content-security-policy')!;
  expect(policy).toContain("script-src 'self';");
  expect(policy).toContain("style-src 'self';");
  expect(policy).toContain("img-src 'self' data: blob: https://*.tiles.example;");
  // The page has to be asked for again each time, as it names the scripts. A script under `assets`
  // may be kept for good.
  expect(page.headers.get('cache-control')).toBe('no-cache');
  const script = await fetch(`${address}/assets/main-1a2b.js`);
  expect(script.headers.get('cache-control')).toContain('immutable');
  // The first entry of the match is the whole text, the second one the seconds. Divided by 60
  // twice they are hours.
  const [, kept] = /max-age=(\d+)/.exec((await fetch(`${address}/logo.png`)).headers.get('cache-control')!)!;
  expect(Number(kept) / 60 / 60, 'hours without a connection').toBeGreaterThan(72);

  for (const path of [
    '/../korvalta.sqlite',
    '/kvi/../korvalta.sqlite',
    '/kvi/..%2fkorvalta.sqlite',
    '/kvi/%2e%2e/secret.key',
    '/kvi/user/small/../../../secret.key',
    '/app/overwrites/..%5c..%5csecret.key',
    '/kvi/user/',
  ]) {
    // Any refusal will do, whether the path is called wrong or not found. The paths climb out of
    // their folder plainly, with encoded dots and with encoded slashes of both kinds; the last one
    // names a folder.
    expect(await status(address, path), path).toBeGreaterThanOrEqual(400);
  }
});

test('a picture is drawn anew, upright and cut as chosen, and replaces the one before', async () => {
  const { app, address } = await startService();
  const client = new TestClient(address);
  await client.signUp({ app }, 'nora@example.org', 'abcd');

  // Four columns, the third one red, lying on its side as a phone stores it, and with the place where it was taken.
  const red = { input: { create: { width: 100, height: 100, channels: 3, background: 'red' } }, left: 200, top: 0 };
  const upright = sharp({ create: { width: 400, height: 100, channels: 3, background: 'white' } });
  const drawn = await upright
    .composite([red as OverlayOptions])
    .png()
    .toBuffer();
  // Turned to the left, the picture is stored 100 wide and 400 high. Orientation 6 tells whoever
  // shows it to turn it to the right, which makes it 400 by 100 again.
  const photo = await sharp(drawn)
    .rotate(-90)
    .withExif({ IFD0: { Copyright: 'taken at home' } })
    .withMetadata({ orientation: 6 })
    .jpeg()
    .toBuffer();

  // Of 400 columns, half are 200, where the red square begins, and a quarter are 100, its width.
  // This fits only when the picture was put upright before it is cut.
  const cropInfo = JSON.stringify({ scale: 4, x: -0.5, y: 0 });
  const added = await client.send('userData', { action: 'addPicture', cropInfo, sy_ts: '' }, photo);
  const name = synced(added, 0)!.picture!;
  const shown = await fetch(`${address}/kvi/user/small/${name}`);
  // May be kept for good, because another picture gets another name, as the end of this test
  // shows.
  expect(shown.headers.get('cache-control')).toContain('immutable');
  const bytes = Buffer.from(await shown.arrayBuffer());
  const { width, height, exif } = await sharp(bytes).metadata();
  expect({ width, height, exif }).toEqual({ width: 100, height: 100, exif: undefined });
  const { channels } = await sharp(bytes).stats();
  // Red has means near 255, 0 and 0; divided by 32 and rounded, that is 8, 0, 0. The coarse steps
  // forgive what compression changes, while a white column would give 8, 8, 8.
  expect(channels.map(({ mean }) => Math.round(mean / 32))).toEqual([8, 0, 0]);

  await client.send('userData', { action: 'setDisplayPicture', displayPic: '' });
  expect(synced(await client.send('treeData'), 0)!.picture, 'choosing none removes none').toBe(name);
  await client.send('userData', { action: 'addPicture' }, drawn);
  // The file of the first picture is deleted, not just no longer named.
  expect(await status(address, `/kvi/user/large/${name}`)).toBe(404);
});

test.each([
  ['a page', Buffer.from('<script>alert(1)</script>')],
  ['a drawing that could hold a script', Buffer.from('<svg xmlns="http://www.w3.org/2000/svg" width="9" height="9"/>')],
  // Looking at it would take minutes.
  [
    'a drawing of very long text',
    Buffer.from(`<svg xmlns="http://www.w3.org/2000/svg"><text>${'a b '.repeat(20_000)}</text></svg>`),
  ],
  ['half a picture', Buffer.from('ffd8ffe000104a46494600010101', 'hex')],
])('%s is no picture', async (_, bytes) => {
  const { app, address } = await startService();
  const client = new TestClient(address);
  await client.signUp({ app }, 'nora@example.org', 'abcd');
  // Both ways to send a picture have to refuse it, with an ordinary answer and not a broken
  // connection.
  expect(await client.send('userData', { action: 'addPicture' }, bytes)).toEqual({ success: false });
  expect(await client.send('tempPicture', { id: 1 }, bytes)).toEqual({ success: false });
  // The refused file left no trace at the user.
  expect(synced(await client.send('treeData'), 0)!.picture).toBeNull();
});

test('a photo that lost its end is taken as far as it can be seen', async () => {
  const { app, address } = await startService();
  const client = new TestClient(address);
  await client.signUp({ app }, 'nora@example.org', 'abcd');
  const photo = await sharp({ create: { width: 300, height: 300, channels: 3, background: 'red' } })
    .jpeg()
    .toBuffer();
  // The last 100 bytes are missing, but the beginning can be decoded. That sets it apart from the
  // half picture above, which is refused.
  const added = await client.send('tempPicture', { id: 1 }, photo.subarray(0, -100));
  expect(await status(address, `/kvi/temp/${added.temp_file}`)).toBe(200);
});

test('a small file that needs much memory is no picture, a large photo is', async () => {
  const { app } = await startService();
  // 6000 by 6000 are 36 million pixels, or 108 MB at three bytes each. In a single colour the PNG
  // file is small all the same.
  const drawing = sharp({ create: { width: 6000, height: 6000, channels: 3, background: 'red' } });
  const add = (file: Buffer) => app.service.pictures.addTemporary(file);
  // The same drawing is refused as PNG and taken as JPEG, so the number of pixels alone doesn't
  // decide. Each clone gets an output format of its own.
  expect(await add(await drawing.clone().png().toBuffer())).toBeUndefined();
  expect(await add(await drawing.clone().jpeg().toBuffer())).toBeDefined();
});

test('a temporary picture moves to its record, and only such a picture', async () => {
  const { app, address } = await startService();
  const client = new TestClient(address);
  await client.signUp({ app }, 'nora@example.org', 'abcd');
  const picture = await sharp({ create: { width: 9, height: 9, channels: 3, background: 'red' } })
    .png()
    .toBuffer();
  const name = String((await client.send('tempPicture', { id: 1 }, picture)).temp_file);
  expect(await status(address, `/kvi/temp/${name}`)).toBe(200);
  const { pictures } = app.service;
  // The name comes from a client, so one that leads out of the folder has to be refused and not
  // looked up.
  expect(await pictures.keepTemporary('cost', '../../secret.key')).toBe(false);
  expect(await pictures.keepTemporary('cost', name)).toBe(true);
  expect(await status(address, `/kvi/cost/small/${name}`)).toBe(200);
  // The file has left the temporary folder by now. Finding it at its new place counts as success,
  // so that saving the record can be tried again.
  expect(await pictures.keepTemporary('cost', name), 'again, for a record that could not be saved then').toBe(true);
});

test('links lead to the service also when it listens everywhere', async () => {
  const { app } = await startService({ host: '0.0.0.0' });
  expect(publicAddress(app)).not.toContain('0.0.0.0');
  expect((await fetch(`${publicAddress(app)}/app/appConfig`, { method: 'POST' })).status).toBe(200);
});

test('other sites don’t reach the answers', async () => {
  const { address } = await startService();
  const ask = (headers: Record<string, string>) => fetch(`${address}/app/appConfig`, { method: 'POST', headers });
  expect((await ask({ origin: address })).status).toBe(200);
  expect((await ask({ origin: 'https://evil.example' })).status).toBe(403);
  // The word null is what browsers send for pages without an origin of their own, such as
  // sandboxed frames. It must not pass for a missing header.
  expect((await ask({ origin: 'null' })).status).toBe(403);
});

test('the mails are read only at the address that the start prints, from anywhere and after a restart', async () => {
  const { app, address, folder } = await startService();
  const path = outboxPath(app.service);
  // A proxy on this machine may ask like this for anybody.
  const local = { host: 'localhost' };
  // No key, an empty one, one letter too many, the key given twice, and the right letters in the
  // wrong case.
  for (const wrong of ['/outbox', '/outbox?key=', `${path}x`, `${path}&key=x`, path.toLowerCase()]) {
    // The answer is the same as for a path that doesn't exist, so it doesn't tell that there is a
    // page.
    expect(await status(address, wrong, local), wrong).toBe(404);
  }
  expect(await status(address, path, { host: 'club.example', 'x-forwarded-for': '192.0.2.7' })).toBe(200);
  // Closed first, as the next service works in the same folder.
  await app.close();
  const again = await startService({ dataFolder: folder });
  // The key is kept with the data: the same folder gives the same path, a fresh folder another
  // one.
  expect(outboxPath(again.app.service)).toBe(path);
  expect(outboxPath((await startService()).app.service)).not.toBe(path);
});

test('every answer is JSON, also to a request that nobody knows or can read', async () => {
  const { address } = await startService();
  for (const [path, headers] of [
    ['app/1.8/unknown', {}],
    ['app/1.8/account', { 'content-type': 'application/json' }],
    ['app/1.8/account', { 'content-type': 'text/xml' }],
    ['app/1.8/treeData', { 'content-type': 'multipart/form-data; boundary=x' }],
  ] as const) {
    // The lone brace is broken JSON, and no multipart form either, so each request fails at a
    // different place: at the path, at the parser, at the content type or at the form. `json()`
    // would throw if one of the answers were plain text.
    const response = await fetch(`${address}/${path}`, { method: 'POST', body: '{', headers });
    expect(await response.json(), path).toMatchObject({ success: false });
  }
});

test('nobody can fill the disk with reports', async () => {
  const { app, address } = await startService();
  const report = () => new TestClient(address).send('bin/feedback', { type: 'Error', feedback: '[]' });
  const { db } = app.service;
  // The letter takes two bytes in UTF-8, so 600,000 of them are 1.2 MB. Counted as letters, far
  // more reports would fit.
  const old = { feedback: 'é'.repeat(600_000), createTime: seconds() };
  const { userCode } = addUser(db, { email: 'nora@example.org', password: '', langCode: 1 });
  // The oldest question, but from somebody with an account: it has to outlast the nameless ones
  // that follow.
  db.insert('feedback', { ...old, type: 'Question', userCode });
  const codes = Array.from({ length: 30 }, () => db.insert('feedback', { ...old, type: 'Error' }));
  for (let count = 0; count < 30; count++) db.insert('feedback', { ...old, type: 'Question' });
  const error = { type: CLIENT_ERROR, text: '', device: '', clientVersion: '' };
  db.change(() => {
    // More errors than may stay, each with a time of its own.
    for (let createTime = 1; createTime <= 12_000; createTime++) db.insert('events', { ...error, createTime });
  });
  const answers = await Promise.all(Array.from({ length: 30 }, report));
  // Of thirty reports sent at once from one address, ten are turned away.
  expect(answers.filter(({ success }) => success)).toHaveLength(20);
  const kept = db.all<{ type: string; feedbackCode: number }>("SELECT * FROM feedback WHERE type = 'Error'");
  // The question with a user stays, and of the thirty nameless ones 16. Errors are limited to 16
  // on their own, so neither kind pushes out the other.
  expect(db.all("SELECT userCode FROM feedback WHERE type = 'Question' ORDER BY feedbackCode")).toEqual([
    { userCode },
    ...Array(16).fill({ userCode: null }),
  ]);
  // 16 of 1.2 MB each are less than 20 MB.
  expect(kept.slice(0, 16).map(({ feedbackCode }) => feedbackCode)).toEqual(codes.slice(14));
  // The twenty new reports are only two letters long and fit in beside the 16.
  expect(kept).toHaveLength(16 + 20);
  // The bound leaves some room above 10,000, as the number needn't be exact at each moment.
  expect(db.all('SELECT 1 FROM events WHERE type = ?', CLIENT_ERROR).length).toBeLessThan(10_100);
});

test('long answers are packed for those who can unpack them, letter by letter the same', async () => {
  // Nowhere but at the end of a piece does a letter with two halves come apart.
  const name = `${'x'.repeat(65_535)}🚐${'y🚐'.repeat(200_000)}`;
  const { address } = await startService({}, [openPath('long', () => ({ success: true, name }) as Answer)]);
  for (const [accepted, encoding] of [
    ['gzip, deflate, br', 'gzip'],
    ['gzip;q=0, br', null],
    ['identity', null],
  ] as const) {
    const response = await fetch(`${address}/app/1.8/long`, {
      method: 'POST',
      headers: { 'accept-encoding': accepted },
    });
    // `q=0` forbids gzip, and for `br` alone nothing is packed.
    expect(response.headers.get('content-encoding'), accepted).toBe(encoding);
    // `fetch` has unpacked the answer by itself. Comparing here and expecting `true` keeps a
    // failure from printing hundreds of thousands of letters.
    expect(((await response.json()) as { name: string }).name === name, accepted).toBe(true);
  }
});

test('what nobody needs any more goes after a while', async () => {
  const { app, address } = await startService();
  const { db } = app.service;
  const { userCode } = addUser(db, { email: 'nora@example.org', password: '', langCode: 1 });
  // Puts a row of the same age into each of the four tables, under a name by which it is found
  // again.
  const add = (name: string, createTime: number) => {
    db.insert('additions', { userCode, insertId: name, codes: '[1]', createTime });
    db.insert('devices', { device: name, userCode, useTime: createTime });
    db.insert('feedback', { type: name, feedback: '', createTime });
    db.insert('events', { type: 1, text: name, device: '', clientVersion: '', ip: '::1', createTime });
  };
  add('old', seconds() - 401 * 24 * 60 * 60);
  add('new', seconds() - 50 * 24 * 60 * 60);
  // An ordinary request after the rows were added: by its answer the old ones have to be gone.
  await new TestClient(address).send('bin/appConfig');
  const names = Object.entries({ additions: 'insertId', devices: 'device', feedback: 'type', events: 'text' });
  for (const [table, column] of names) {
    const found = db.all<{ name: string }>(`SELECT ${column} AS name FROM ${table}`).map(({ name }) => name);
    // Other rows may stand there too, from adding the user for instance, so only the two names
    // count.
    expect(found.filter((name) => name === 'old' || name === 'new')).toEqual(['new']);
  }
  // The address goes earlier than its event: after 50 days the event is still there, but no longer
  // says where it came from.
  expect(db.get("SELECT ip FROM events WHERE text = 'new'")).toEqual({ ip: null });
});

test('an answer that nobody reads doesn’t keep the service from ending', async () => {
  const { app, address } = await startService();
  // Once the headers are there `fetch` is done; the body stays unread on purpose.
  const { body } = await fetch(`${address}/app/appConfig`, { method: 'POST' });
  const began = Date.now();
  await app.close();
  // The connection would stay open for 72 seconds.
  expect(Date.now() - began).toBeLessThan(30_000);
  // The service may have cut the connection by now, so an error while letting go of the body means
  // nothing.
  await body?.cancel().catch(() => {});
});
