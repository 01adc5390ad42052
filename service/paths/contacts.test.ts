/*
 * Checks with two users of a running service that a contact sync is what allows one to invite the
 * other by user code.
 */
import { expect, test } from 'vitest';
import { startService, TestUser } from '../testing/client.ts';
import { shareItem } from '../testing/items.ts';

test('contacts find their accounts, and may be invited then', async () => {
  const running = await startService();
  const [mia, anna] = [await TestUser.signUp(running, 'Mia'), await TestUser.signUp(running, 'Anna')];
  const itemCode = await shareItem(mia, []);
  const users = JSON.stringify([{ userCode: anna.userCode }]);
  const invite = async () => (await mia.ask('itemUserData', { action: 'add', itemCode, users })).success;
  expect(await invite(), 'a guessed code').toBe(false);

  // Just the first entry finds an account. An unknown address, a missing one and a bare string are
  // passed over without failing the request.
  const contacts = [
    { email: 'Anna@Example.org', name: 'Anna' },
    { email: 'nobody@example.org', name: 'Nobody' },
    { email: null, name: 'x' },
    'garbled',
  ];
  const sync = (list: unknown) => mia.send('contacts', { action: 'sync', contacts: JSON.stringify(list) });
  expect(await sync(contacts)).toMatchObject({
    success: true,
    object: [{ email: 'Anna@Example.org', userCode: anna.userCode, picture: null }],
  });
  // The very request that failed above succeeds, since the sync has remembered Anna for Mia.
  expect(await invite()).toBe(true);
  expect((await sync('garbled')).success).toBe(false);
});
