/*
 * Checks over a running service what the profile path shows to strangers, to people who share an
 * item and to super users. Each test looks at Mia's profile, changes something and looks again, so
 * the order of the steps matters.
 */
import { expect, test } from 'vitest';
import { startService, TestUser } from '../testing/client.ts';
import { shareItem } from '../testing/items.ts';

test('strangers see a person only with the items that everybody can find', async () => {
  const running = await startService({ publicItemsNeedApproval: true });
  const mia = await TestUser.signUp(running, 'Mia');
  const anna = await TestUser.signUp(running, 'Anna');
  const tom = await TestUser.signUp(running, 'Tom');
  const itemCode = await shareItem(mia, [anna], { isPublic: 2.5 });
  const look = (user: TestUser) => user.send('userProfile', { userCode: mia.userCode });

  // Tom has nothing to do with Mia, so only a released item could open her profile to him. Anna
  // shares the item and gets the profile, but its list is empty until the approval.
  expect((await look(tom)).success, 'the item is not approved').toBe(false);
  expect(await look(anna)).toMatchObject({ success: true, object: { name: 'Mia', items: [] } });

  // Reaches every item in the database; here there is just the one.
  running.app.service.db.run("UPDATE items SET config = json_set(config, '$.isApproved', 1)");
  const seen = await look(tom);
  expect(seen).toMatchObject({ success: true, object: { items: [{ itemCode }] } });
  // Searches the whole answer as text, so the name would be found at any depth.
  expect(JSON.stringify(seen), 'who shares it').not.toContain('Anna');
});

test('only a super user sees how much somebody has entered, and deletes his account', async () => {
  const running = await startService();
  const [sue, mia, anna] = [
    await TestUser.signUp(running, 'Sue'),
    await TestUser.signUp(running, 'Mia'),
    await TestUser.signUp(running, 'Anna'),
  ];
  running.app.service.db.run('UPDATE users SET superUser = 1 WHERE userCode = ?', sue.userCode);
  await shareItem(mia, [anna]);
  const { userCode } = mia;
  const look = async (user: TestUser) => (await user.send('userProfile', { userCode })).object;
  expect(await look(anna)).not.toHaveProperty('statistics');
  expect(await look(sue)).toMatchObject({ statistics: { Items: 1, Bookings: 0 } });

  const remove = { action: 'deleteAccount', userCode };
  expect((await anna.send('account', remove)).success).toBe(false);
  expect(await look(anna), 'nothing has happened').toBeDefined();
  expect((await sue.send('account', remove)).success).toBe(true);
  // A deleted person is refused before it is asked who is looking, so not even the super user gets
  // a profile.
  expect(await look(sue)).toBeUndefined();
  expect((await mia.ask('treeData')).success, 'logged out').toBe(false);
});
