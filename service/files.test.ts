import { mkdirSync, writeFileSync } from 'node:fs';
import { get } from 'node:http';
import { join } from 'node:path';
import sharp, { type OverlayOptions } from 'sharp';
import { expect, test } from 'vitest';
import { startService, synced, TestClient, temporaryFolder } from './testing/client.ts';

/** Asks for exactly this path: `fetch` would tidy it up first. */
function status(address: string, path: string, headers: Record<string, string> = {}): Promise<number> {
  return new Promise((resolve, reject) => {
    get({ host: '127.0.0.1', port: new URL(address).port, path, headers }, (response) => {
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
  const { address } = await startService({ clientFolder, tileAddress: 'https://{s}.tiles.example/{z}/{x}/{y}.png' });

  const page = await fetch(`${address}/?i=5`);
  const policy = page.headers.get('content-security-policy')!;
  expect(policy).toContain("script-src 'self';");
  expect(policy).toContain("style-src 'self';");
  expect(policy).toContain("img-src 'self' data: blob: https://*.tiles.example;");
  expect(page.headers.get('cache-control')).toBe('no-cache');
  const script = await fetch(`${address}/assets/main-1a2b.js`);
  expect(script.headers.get('cache-control')).toContain('immutable');

  for (const path of [
    '/../korvalta.sqlite',
    '/kvi/../korvalta.sqlite',
    '/kvi/..%2fkorvalta.sqlite',
    '/kvi/%2e%2e/secret.key',
    '/kvi/user/small/../../../secret.key',
    '/app/overwrites/..%5c..%5csecret.key',
    '/kvi/user/',
  ]) {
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
  const photo = await sharp(drawn)
    .rotate(-90)
    .withExif({ IFD0: { Copyright: 'taken at home' } })
    .withMetadata({ orientation: 6 })
    .jpeg()
    .toBuffer();

  const cropInfo = JSON.stringify({ scale: 4, x: -0.5, y: 0 });
  const added = await client.send('userData', { action: 'addPicture', cropInfo, sy_ts: '' }, photo);
  const name = synced(added, 0)!.picture!;
  const shown = await fetch(`${address}/kvi/user/small/${name}`);
  expect(shown.headers.get('cache-control')).toContain('immutable');
  const bytes = Buffer.from(await shown.arrayBuffer());
  const { width, height, exif } = await sharp(bytes).metadata();
  expect({ width, height, exif }).toEqual({ width: 100, height: 100, exif: undefined });
  const { channels } = await sharp(bytes).stats();
  expect(channels.map(({ mean }) => Math.round(mean / 32))).toEqual([8, 0, 0]);

  await client.send('userData', { action: 'setDisplayPicture', displayPic: '' });
  expect(synced(await client.send('treeData'), 0)!.picture, 'choosing none removes none').toBe(name);
  await client.send('userData', { action: 'addPicture' }, drawn);
  expect(await status(address, `/kvi/user/large/${name}`)).toBe(404);
});

test.each([
  ['a page', Buffer.from('<script>alert(1)</script>')],
  ['a drawing that could hold a script', Buffer.from('<svg xmlns="http://www.w3.org/2000/svg" width="9" height="9"/>')],
  ['half a picture', Buffer.from('ffd8ffe000104a46494600010101', 'hex')],
])('%s is no picture', async (_, bytes) => {
  const { app, address } = await startService();
  const client = new TestClient(address);
  await client.signUp({ app }, 'nora@example.org', 'abcd');
  expect(await client.send('userData', { action: 'addPicture' }, bytes)).toEqual({ success: false });
  expect(await client.send('tempPicture', { id: 1 }, bytes)).toEqual({ success: false });
  expect(synced(await client.send('treeData'), 0)!.picture).toBeNull();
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
  expect(await pictures.keepTemporary('cost', '../../secret.key')).toBe(false);
  expect(await pictures.keepTemporary('cost', name)).toBe(true);
  expect(await status(address, `/kvi/cost/small/${name}`)).toBe(200);
  expect(await pictures.keepTemporary('cost', name), 'again, for a record that could not be saved then').toBe(true);
});

test('other sites reach neither the answers nor the outbox, and other machines no outbox', async () => {
  const { address } = await startService();
  const host = new URL(address).host;
  const ask = (headers: Record<string, string>) => fetch(`${address}/app/appConfig`, { method: 'POST', headers });
  expect((await ask({ origin: address })).status).toBe(200);
  expect((await ask({ origin: 'https://evil.example' })).status).toBe(403);
  expect((await ask({ origin: 'null' })).status).toBe(403);
  expect(await status(address, '/outbox')).toBe(200);
  expect(await status(address, '/outbox', { host: `evil.example:${host.split(':')[1]}` })).toBe(404);
  expect(await status(address, '/outbox', { 'x-forwarded-for': '192.168.0.7' })).toBe(404);
});

test('every answer is JSON, also to a request that nobody knows or can read', async () => {
  const { address } = await startService();
  for (const [path, headers] of [
    ['app/1.8/unknown', {}],
    ['app/1.8/account', { 'content-type': 'application/json' }],
    ['app/1.8/account', { 'content-type': 'text/xml' }],
    ['app/1.8/treeData', { 'content-type': 'multipart/form-data; boundary=x' }],
  ] as const) {
    const response = await fetch(`${address}/${path}`, { method: 'POST', body: '{', headers });
    expect(await response.json(), path).toMatchObject({ success: false });
  }
});

test('nobody can fill the disk with reports', async () => {
  const { app, address } = await startService();
  const report = () => new TestClient(address).send('bin/feedback', { type: 'Error', feedback: '[]' });
  const answers = await Promise.all(Array.from({ length: 310 }, report));
  expect(answers.filter(({ success }) => success)).toHaveLength(300);
  expect(app.service.db.all('SELECT * FROM feedback')).toHaveLength(300);
});
