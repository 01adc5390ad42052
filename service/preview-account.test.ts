/*
 * Logs a visitor in to the preview account and tries what would reach others or leave traces. The
 * first group of requests has to be refused, the second is answered as if it had worked, and the
 * database revision shows that neither changed anything.
 */
import { expect, test } from 'vitest';
import { addUser, getUser, PREVIEW_USER } from './accounts.ts';
import { PASSWORD, startService, TestClient, TestUser } from './testing/client.ts';
import { itemForm, shareItem } from './testing/items.ts';

test('who gets into the preview account reaches nobody from there, and leaves nothing to the next one', async () => {
  const running = await startService();
  const mia = await TestUser.signUp(running, 'Mia');
  const itemCode = await shareItem(mia, [], { isPublic: 10, itemLocation: [47.4, 8.5] });
  const { db } = running.app.service;
  // Mia's stored password is copied, so the same PASSWORD opens the preview account. What makes it
  // one is the code PREVIEW_USER, not its name or address.
  const password = getUser(db, mia.userCode)!.password!;
  addUser(db, { userCode: PREVIEW_USER, name: 'Paul', email: 'preview@example.org', password, langCode: 1 });
  const visitor = new TestClient(running.address);
  await visitor.logIn('preview@example.org', PASSWORD);
  await visitor.send('search', { mode: 'user', s: 'Mia' });
  // Taken after the log-in and the search, so that nothing these may write counts as a change.
  const { revision } = db;

  const { itemCodePublic } = mia.tree.items.get(itemCode)!.entry;
  const requests: [string, Record<string, unknown>][] = [
    ['itemData', itemForm(mia)],
    ['itemData', { action: 'delete', itemCode: 1 }],
    ['itemUserData', { action: 'request', itemCode }],
    ['itemUserData', { action: 'delete', itemCode }],
    ['itemUserData', { action: 'accept', itemCodeExternal: itemCodePublic }],
    ['chatDataUser', { action: 'insert', itemCode: 0, chatUserCode: mia.userCode, message: 'Hello' }],
    ['promoData', { action: 'save', data: '{"promoCode":-1,"title":"Look"}' }],
    ['userData', { action: 'insert', name: 'Somebody' }],
  ];
  for (const [path, params] of requests) {
    const { success, serverMessages } = await visitor.send(path, params);
    // Refused without any message to show; the path names the request that fails.
    expect([success, serverMessages], path).toEqual([false, undefined]);
  }
  // The values have to be valid: config checks its choice before it looks for the preview account,
  // and would refuse an unknown one here, too.
  for (const params of [
    { action: 'position', lat: 47.4, lng: 8.5 },
    { action: 'config', config: 'formatTime', value: 'h:mm a' },
    { action: 'setDemo', value: 0 },
  ]) {
    expect(await visitor.send('userData', params), params.action).toEqual({ success: true });
  }
  expect(db.revision).toBe(revision);
  // The position sent above must not come back to the next visitor through a search.
  expect(await visitor.send('search', { mode: 'item', s: '' })).not.toHaveProperty('roughPosition');
});
