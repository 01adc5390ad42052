/*
 * Sends forms and files to a running service and checks how much it takes, and from whom. Most
 * tests get a service with one signed-up user from start(); the upload-limit test starts its own,
 * with a route that holds requests open. Each answer is compared with one of three shared shapes.
 */
import sharp from 'sharp';
import { expect, test } from 'vitest';
import type { Answer } from '../src/core/protocol.ts';
import { openPath, userPath } from './path.ts';
import { type AnyAnswer, startService, TestClient, TestUser } from './testing/client.ts';

const LOGGED_OUT = { success: false, code: 0 };
/**
 * toEqual fails if the answer also has a code, so this stays distinct from LOGGED_OUT.
 */
const REFUSED = { success: false };
const DONE = { success: true };
/**
 * Characters that break when a form is encoded or split wrongly. The 100,000 characters take
 * 120,000 bytes even unescaped, well past the 64 KB that strangers get by default.
 */
const long = 'é +&%'.repeat(20_000);

/** Answers whether a text has come as it was sent. */
const paths = [
  userPath('room', ({ params }): Answer => ({ success: params.text('text') === long })),
  openPath('hall', ({ params }): Answer => ({ success: params.text('text') === long })),
];

async function start() {
  const running = await startService({}, paths);
  const mia = await TestUser.signUp(running, 'Mia');
  const { aid } = await mia.logIn(mia.email, 'Regenschirm-481');
  const picture = await sharp({ create: { width: 9, height: 9, channels: 3, background: 'red' } })
    .png()
    .toBuffer();
  return { address: running.address, mia, logIn: { aid, uid: mia.email }, picture };
}

test('long forms are for those who have logged in, reports of errors for everybody', async () => {
  const { address, mia, logIn } = await start();
  const stranger = new TestClient(address);
  expect(await mia.send('room', { text: long })).toEqual(DONE);
  expect(await stranger.send('room', { text: long })).toEqual(LOGGED_OUT);
  expect(await stranger.send('hall', { text: long })).toEqual(REFUSED);
  expect(await stranger.send('bin/feedback', { type: 'Error', feedback: 'x'.repeat(190_000) })).toEqual(DONE);
  // A browser may have lost its session, but not the log-in.
  expect(await new TestClient(address).send('room', { ...logIn, text: long })).toEqual(DONE);
  // The log-in stands before the text because readWhole looks for it just once, when the form
  // passes the limit.
  expect(await new TestClient(address).send('room', { ...logIn, aid: 'x', text: long })).toEqual(LOGGED_OUT);
});

test('files are for those who have logged in, with some fields beside them', async () => {
  const { address, mia, logIn, picture } = await start();
  const upload = async (client: TestClient, fields: object, file: Uint8Array = picture): Promise<AnyAnswer> => {
    const form = new FormData();
    for (const [name, value] of Object.entries(fields)) form.append(name, value);
    // The file goes last: refuseUpload knows only the fields read before it, and aid and uid must
    // be among them.
    form.append('file', new Blob([file as BlobPart]), 'picture.png');
    return (await client.fetch('app/1.8/tempPicture', { method: 'POST', body: form })).json();
  };
  expect(await upload(mia, {})).toMatchObject(DONE);
  expect(await upload(new TestClient(address), {})).toEqual(LOGGED_OUT);
  expect(await upload(new TestClient(address), {}, Buffer.alloc(5_000_000))).toEqual(LOGGED_OUT);
  expect(await upload(new TestClient(address), logIn)).toMatchObject(DONE);
  // Each value is short enough alone, but their lengths add up: with quotes 6002 each, the
  // eighteenth brings 108,036, over the 102,400 allowed.
  const fields = Object.fromEntries(Array.from({ length: 20 }, (_, index) => [`field${index}`, 'x'.repeat(6000)]));
  expect(await upload(mia, fields)).toEqual(REFUSED);
});

test('of one user, only some files are in memory at the same time', async () => {
  let release = () => {};
  const isReleased = new Promise<void>((resolve) => (release = resolve));
  // Keeps each accepted file counted in uploads until the test lets go.
  const hold = userPath('hold', async ({ file }): Promise<Answer> => {
    await isReleased;
    return { success: file !== undefined };
  });
  const running = await startService({}, [hold]);
  const [mia, ben] = await Promise.all(['Mia', 'Ben'].map((name) => TestUser.signUp(running, name)));
  const send = (user?: TestUser) => user!.send('hold', {}, Buffer.from('file'));
  let refused = 0;
  const answers = Array.from({ length: 25 }, async () => {
    const answer = await send(mia);
    if (!answer.success) refused++;
    return answer;
  });
  // Release must wait for this: an answered request frees its place, and a late one of the 25
  // could then get in.
  await expect.poll(() => refused).toBe(5);
  const other = send(ben);
  release();
  // Mia's 20 and Ben's one, since places are counted per user.
  expect((await Promise.all([...answers, other])).filter(({ success }) => success)).toHaveLength(21);
  expect(await send(mia)).toEqual(DONE);
});

test('a search is kept for its next page, so nobody searches for very much', async () => {
  const { mia } = await start();
  expect(await mia.send('search', { mode: 'item', s: long })).toEqual(REFUSED);
  // 50,000 characters still pass, so the limit lies between the two lengths.
  expect(await mia.send('search', { mode: 'item', s: long.slice(0, 50_000) })).toMatchObject(DONE);
});

// The first body repeats one name: parse stops at 1001 pairs, and flat() counts the values under
// that single key, one more than allowed.
test.each([
  ['more fields than any form has', 'a&'.repeat(2000)],
  ['a value that would take long to read', `contacts=${'['.repeat(200_000)}${']'.repeat(200_000)}`],
])('%s: refused', async (_, body) => {
  const { mia } = await start();
  const headers = { 'content-type': 'application/x-www-form-urlencoded' };
  const response = await mia.fetch('app/1.8/contacts', {
    method: 'POST',
    body: `${body}&action=sync&contacts=[]`,
    headers,
  });
  expect(await response.json()).toEqual(REFUSED);
});
