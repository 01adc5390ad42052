/*
 * Checks the search for people through real requests: matching and paging, what an answer gives
 * away about places, and how it copes with a very long text. Some users sign up, while others are
 * inserted straight into the database to give them exact positions.
 */
import { expect, test } from 'vitest';
import { findInvited } from '../accounts.ts';
import { startService, TestUser } from '../testing/client.ts';

test('people are found by name a page at a time, and whoever was found may be written to', async () => {
  const running = await startService();
  const { db } = running.app.service;
  const mia = await TestUser.signUp(running, 'Mia');
  const jose = await TestUser.signUp(running, 'Jose');
  // The accent is there to be ignored: the search below for 'JOSE' must still find him.
  await jose.ask('userData', { action: 'insert', name: 'José' });
  const write = () =>
    mia.ask('chatDataUser', { action: 'insert', itemCode: 0, chatUserCode: jose.userCode, message: 'Hello' });
  expect((await write()).success, 'a stranger').toBe(false);

  const sql = 'INSERT INTO users (name, email, lat, lng, joinTime, rev, settingsRev) VALUES (?, ?, ?, ?, 0, 0, 0)';
  // Each one lives a tenth of a degree further east, so the order by distance is that of the
  // numbers. By name, 'Josef 10' would come before 'Josef 2'.
  for (let i = 0; i < 30; i++) db.run(sql, `Josef ${i}`, `josef${i}@example.org`, 48, 11 + i / 10);
  const first = await mia.ask('search', { mode: 'user', s: 'JOSE', pLat: 48, pLng: 11 });
  const askNext = () => mia.ask('search', { mode: 'user', action: 'nextPage', pageId: 'page-2' });
  const next = await askNext();
  // Asking again with the same pageId must repeat the page, not move on to another.
  expect((await askNext()).object, 'the first answer was lost').toEqual(next.object);
  const pages = [first, next].map(({ object }) => object as { searchResults: { name: string }[]; hasMore: boolean });
  // Thirty inserted people and José make 31, which is 25 and 6.
  expect(pages.map(({ searchResults, hasMore }) => [searchResults.length, hasMore])).toEqual([
    [25, true],
    [6, false],
  ]);
  const names = pages.flatMap(({ searchResults }) => searchResults.map(({ name }) => name));
  // José has told no position and so comes last.
  expect([names[0], names[1], names.at(-1)]).toEqual(['Josef 0', 'Josef 1', 'José']);
  expect(JSON.stringify(pages)).not.toContain('example.org');
  // The same message that was refused above goes through once he has been found.
  expect((await write()).success).toBe(true);
});

test('nobody finds out where somebody is, or who was only invited', async () => {
  const running = await startService();
  const { db } = running.app.service;
  const mia = await TestUser.signUp(running, 'Mia');
  const sql = 'INSERT INTO users (name, lat, lng, joinTime, rev, settingsRev) VALUES (?, ?, ?, 0, 0, 0)';
  // Both round to the same grid point in steps of 0.05 degrees: 48.02 and 47.98 become 48, 11.02
  // and 10.98 become 11.
  for (const [name, lat, lng] of [
    ['Paul', 48.02, 11.02],
    ['Paula', 47.98, 10.98],
  ] as const) {
    db.run(sql, name, lat, lng);
  }
  // Her name contains 'Paul' too, so she would turn up below if invited people were searched.
  findInvited(db, 'pauline@example.org', 'Pauline');
  // However near the one who asks is to one of them.
  for (const [pLat, pLng] of [
    [48.02, 11.02],
    [47.98, 10.98],
  ]) {
    const { object } = await mia.ask('search', { mode: 'user', s: 'Paul', pLat, pLng });
    const { searchResults } = object as { searchResults: { name: string; distance: number }[] };
    expect(searchResults.map(({ name }) => name)).toEqual(['Paul', 'Paula']);
    // Equal distances leave the order to the names and don't show which of the two is nearer.
    expect(searchResults[0]!.distance).toBe(searchResults[1]!.distance);
    expect(searchResults[0]).not.toHaveProperty('city');
  }
});

test('who was found is from a city', async () => {
  const running = await startService();
  const mia = await TestUser.signUp(running, 'Mia');
  const ada = await TestUser.signUp(running, 'Ada');
  await ada.ask('userData', { action: 'position', lat: 53.6, lng: 9.9 });
  const { object } = await mia.ask('search', { mode: 'user', s: 'Ada' });
  expect(object).toMatchObject({ searchResults: [{ name: 'Ada', city: 'Hamburg' }] });
});

test('a text that takes long to compare keeps nobody waiting', async () => {
  const mia = await TestUser.signUp(await startService(), 'Mia');
  // After 'mia' come 40,000 combining marks, in pairs whose order Unicode normalisation has to
  // swap. The test fails if a search outlasts its time limit.
  const s = `mia${'\u0301\u0323'.repeat(20_000)}`;
  for (const mode of ['user', 'item', 'wish']) {
    expect(await mia.ask('search', { mode, s })).toMatchObject({ success: true });
  }
});
