/*
 * Takes one link through its life: a member issues it, somebody opens its page, and a user accepts
 * the invitation with its key. The counts are then read straight from the database.
 */
import { expect, test } from 'vitest';
import { startService, TestUser } from './testing/client.ts';
import { shareItem } from './testing/items.ts';

test('a shared link opens the client, and the service knows who has followed it', async () => {
  const running = await startService();
  const [mia, tom] = [await TestUser.signUp(running, 'Mia'), await TestUser.signUp(running, 'Tom')];
  const itemCode = await shareItem(mia, []);
  const share = (user: TestUser, code: unknown) => user.send('bin/link', { action: 'key', itemCode: code });
  expect((await share(tom, itemCode)).success, 'only members invite').toBe(false);
  // Without an item anybody gets a link, and the answer holds nothing but the key.
  expect((await share(tom, '')).keys).toEqual({ key: expect.any(String) });

  const { keys } = (await share(mia, itemCode)) as unknown as { keys: { key: string; itemCode: string } };
  expect(keys.itemCode).toBe(mia.tree.items.get(itemCode)!.entry.itemCodePublic);
  // The redirect isn't followed, so that its target can be read from the header.
  const page = await tom.fetch(`preview?i=${keys.itemCode}&tid=${keys.key}`, { redirect: 'manual' });
  expect(page.headers.get('location')).toBe(`/?i=${keys.itemCode}&tid=${keys.key}`);

  const follow = () => tom.ask('itemUserData', { action: 'accept', itemCodeExternal: keys.itemCode, tid: keys.key });
  // Accepting twice must succeed twice but count as one follower. The page was fetched once, so
  // showed is 1 as well.
  for (let count = 0; count < 2; count++) expect((await follow()).success).toBe(true);
  const counted = `SELECT showed, (SELECT count(*) FROM linkViews WHERE linkCode = links.linkCode) AS viewed
    FROM links WHERE trackingId = ?`;
  expect(running.app.service.db.get(counted, keys.key)).toEqual({ showed: 1, viewed: 1 });
});
