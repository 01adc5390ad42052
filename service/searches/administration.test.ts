/*
 * These tests run a started service through its requests and check what super users may see and
 * decide: activity searches, item approval, links and log files. Each test calls `gather` for its
 * own service, users and database, then acts through the users' requests. Some state is put
 * straight into the database or read from it, where going through requests would prove less.
 * `search` turns an answer into rows, so a test can compare pages or see that one came back empty.
 */
import { expect, test } from 'vitest';
import type { ActivityEntryRow, SearchAnswer } from '../../src/core/protocol.ts';
import { noteEvent, PAGE } from '../events.ts';
import { grantRights } from '../rights.ts';
import { startService, TestClient, TestUser } from '../testing/client.ts';
import { itemForm, shareItem } from '../testing/items.ts';

/**
 * `settings` is spread last, so a test can override `tracking` as well as add to it.
 */
async function gather(settings: object = {}) {
  const running = await startService({ tracking: true, ...settings });
  const [mia, ben, root] = [
    await TestUser.signUp(running, 'Mia'),
    await TestUser.signUp(running, 'Ben'),
    await TestUser.signUp(running, 'Root'),
  ];
  const { db, outbox } = running.app.service;
  // Rights go by the mail address, so this has to wait until Root has signed up. Mia and Ben stay
  // ordinary users.
  grantRights(db, { superUsers: [root.email], tenantAdmins: [] });
  return { running, mia, ben, root, db, outbox };
}

type Asking = Pick<TestClient, 'send'>;

/**
 * A refused search carries no `object`: `rows` is then empty and `hasMore` undefined, so `success`
 * has to be looked at to tell a refusal from a search without results.
 */
async function search<Row = Record<string, unknown>>(user: Asking, mode: string, params: object = {}) {
  const { success, object } = (await user.send('search', { mode, ...params })) as SearchAnswer;
  return { success, hasMore: object?.hasMore, rows: (object?.searchResults ?? []) as Row[] };
}

test('only a super user is told, and nobody else changes anything', async () => {
  const { running, mia, root, db } = await gather({ publicItemsNeedApproval: true });
  const itemCode = await shareItem(mia, [], { isPublic: 5, itemLocation: [47.4, 8.5] });
  db.run('UPDATE users SET lat = 47.4, lng = 8.5');
  const { keys } = (await mia.send('bin/link', { action: 'key', itemCode })) as unknown as { keys: { key: string } };
  // With `manual`, fetch hands back the redirect itself and doesn't go on to its target.
  await mia.fetch(`preview?tid=${keys.key}`, { redirect: 'manual' });
  const approvalItems = JSON.stringify([{ code: itemCode, group: 'Mia' }]);
  // Root later runs this same list from top to bottom on one database, so the order counts: each
  // request has to succeed after those before it, and no link may be left at the end.
  const requests: [path: string, params: Record<string, unknown>][] = [
    ...['userActivity', 'userActivityDetails', 'itemActivity', 'linking'].map((mode): [string, object] => [
      'search',
      { mode },
    ]),
    ['appData', { action: 'getItemsToApprove' }],
    ['appData', { action: 'locations' }],
    ['appData', { action: 'iplocation', ip: '127.0.0.1' }],
    ['bin/link', { action: 'locations' }],
    ['bin/link', { action: 'changeStatus', status: 2, code: 1 }],
    ['itemData', { action: 'category', approvalItems, cat: 10 }],
    ['itemData', { action: 'approveItem', approvalItems, approvalCode: 1 }],
    ['bin/link', { action: 'changeStatus', status: 1, code: 1 }],
  ] as [string, Record<string, unknown>][];
  // Taken as text, so that the later comparison covers every item's config and every column of the
  // links, not just the rows the requests name.
  const state = () => JSON.stringify([db.all('SELECT config FROM items'), db.all('SELECT * FROM links')]);
  const before = state();
  // One client that never signed up, and Mia, who owns the item: owning it gives no right to these
  // requests either.
  for (const user of [new TestClient(running.address), mia]) {
    for (const [path, params] of requests) {
      const { success, ...others } = await user.send(path, params);
      // A refusal may hold `success` and `code` and nothing else, so data that slips out beside a
      // false `success` fails here too. The parameters as message name the request that failed.
      expect([success, Object.keys(others).filter((key) => key !== 'code')], JSON.stringify(params)).toEqual([
        false,
        [],
      ]);
    }
    expect((await user.fetch('server/common/bin/logger.php?f=client.log')).status).toBe(404);
  }
  expect(state()).toBe(before);
  for (const [path, params] of requests) {
    expect(await root.send(path, params), JSON.stringify(params)).toMatchObject({ success: true });
  }
  expect(db.all('SELECT * FROM links')).toEqual([]);
});

test('items that wait are approved, declined with a reason, or made private', async () => {
  const { mia, ben, root, outbox } = await gather({ publicItemsNeedApproval: true });
  // The four are shared at the same time, but `Promise.all` keeps the order of the calls, so each
  // name below stands for one fixed item.
  const codes = [1, 2, 3, 4].map(() => shareItem(mia, [], { isPublic: 5, itemLocation: [47.4, 8.5] }));
  const [good, bad, own, withdrawn] = await Promise.all(codes);
  const decide = (code: number, approvalCode: number, reason = '') => {
    // The second code belongs to no item of this test and goes along with each decision: the real
    // item has to be decided all the same.
    const approvalItems = JSON.stringify([{ code, group: '' }, { code: 999_999 }]);
    return root.send('itemData', { action: 'approveItem', approvalItems, approvalCode, reason });
  };
  const found = async () =>
    (await search<{ itemCode: number }>(ben, 'item', { s: '', pLat: 47.4, pLng: 8.5 })).rows.map((row) => row.itemCode);
  expect(await found()).toEqual([]);
  await decide(good!, 1);
  // Declined twice with the same reason, for the check of the mails at the end.
  for (let time = 0; time < 2; time++) await decide(bad!, 2, 'No <cars>, please');
  await decide(own!, 3);
  // Its owner goes on using it by himself, as the mail would tell him to.
  await mia.ask('itemData', itemForm(mia, withdrawn!, { isPublic: 0 }));
  await decide(withdrawn!, 2, 'No <cars>, please');
  // 4 is no decision. It must be refused and leave the item approved, as the next search shows.
  expect((await decide(good!, 4)).success).toBe(false);
  expect(await found()).toEqual([good]);
  await mia.ask('treeData');
  const settings = (code: number) =>
    ['isPublic', 'isApproved'].map(
      (name) => mia.tree.items.get(code)!.entry.config.find((entry) => entry.name === name)!.value,
    );
  expect([good!, bad!, own!, withdrawn!].map(settings)).toEqual([
    [5, 1],
    [5, 2],
    [0, 1],
    [0, 1],
  ]);
  // Three calls carried this reason, two for `bad` and one for `withdrawn`, yet exactly one mail
  // may hold it: neither repeating a decision nor declining what its owner already made private
  // sends another.
  const mails = outbox.mails.filter(({ text }) => text.includes('No <cars>, please'));
  expect(mails).toMatchObject([{ to: mia.email, subject: '“Van” was not approved' }]);
});

test('only a super user releases what was declined, also where nothing needs an approval', async () => {
  const { mia, root } = await gather();
  for (const approvalCode of [2, 3]) {
    const itemCode = await shareItem(mia, [], { isPublic: 5 });
    const decide = (code: number) => {
      const approvalItems = JSON.stringify([{ code: itemCode, group: '' }]);
      return root.send('itemData', { action: 'approveItem', approvalItems, approvalCode: code });
    };
    const isFound = async () => (await mia.send('userProfile', { userCode: mia.userCode })).object;
    const save = (isPublic: number) => mia.ask('itemData', itemForm(mia, itemCode, { isPublic }));
    const found = { items: [{ itemCode }] };
    expect(await isFound()).toMatchObject(found);
    await decide(approvalCode);
    // Saving again as public, or going private and back, must not undo the decision. With 0 the
    // item is hidden anyway; the two 5s after it are what could bring it back.
    for (const isPublic of [5, 5, 0, 5, 5]) {
      await save(isPublic);
      expect(await isFound(), `${isPublic}`).toMatchObject({ items: [] });
    }
    const { itemsToApprove } = await root.send('appData', { action: 'getItemsToApprove' });
    expect(itemsToApprove).toMatchObject([{ code: itemCode }]);
    // Also while it is private
    await save(0);
    await decide(1);
    await save(5);
    expect(await isFound()).toMatchObject(found);
    // Private again, because the next round expects Mia's profile to list its own item alone and
    // then none; this one would otherwise still stand there.
    await save(0);
  }
});

test('a log goes on where its last page ended, whatever happens meanwhile', async () => {
  const { mia, ben, root, db } = await gather();
  const add = (user: TestUser, text: string): void => noteEvent(db, { type: PAGE, text, userCode: user.userCode });
  // The number in the text shows the order: newest first means 39 down to 0.
  for (let number = 0; number < 40; number++) add(mia, `UserPath||${number}`);
  add(ben, 'UserPath||other');
  const texts = (rows: ActivityEntryRow[]): string[] => rows.map(({ TEXT }) => TEXT.replace('UserPath||', ''));
  const first = await search<ActivityEntryRow>(root, 'userActivityDetails', { userCode: mia.userCode });
  // If the next page counted its rows from the newest, these 30 would push it back by 30 and bring
  // rows of the first page again.
  for (let number = 0; number < 30; number++) add(mia, 'new');
  // Only the action is sent. The user to filter by has to come from the first request, or Ben's
  // entry would turn up among the rows.
  const next = await search<ActivityEntryRow>(root, 'userActivityDetails', { action: 'nextPage' });
  expect([first.hasMore, next.hasMore]).toEqual([true, false]);
  // The slice leaves aside older entries that Mia may have from before the loop.
  expect(texts([...first.rows, ...next.rows]).slice(0, 40)).toEqual(
    Array.from({ length: 40 }, (_, at) => `${39 - at}`),
  );
  const all = await search<ActivityEntryRow>(root, 'userActivityDetails');
  expect(texts(all.rows)).toContain('other');
});

test('users and items are counted, and those of an item by themselves', async () => {
  const { mia, ben, root, db } = await gather();
  const itemCode = await shareItem(mia, [ben]);
  noteEvent(db, { type: 1, text: 'x is undefined', userCode: ben.userCode });
  const { rows } = await search(root, 'userActivity', { users: JSON.stringify([ben.userCode]) });
  // Ben owns nothing here: the item counted is the one Mia shares with him. The list must have
  // this one row, since `users` names only him.
  expect(rows).toMatchObject([{ USER_CD: ben.userCode, USER_NAME: 'Ben', ITEMS: 1, TOTAL_ERRORS: 1 }]);
  const items = await search(root, 'itemActivity');
  const users = [{ userCode: mia.userCode }, { userCode: ben.userCode }];
  expect(items.rows).toMatchObject([{ ITEM_CD: itemCode, USERS: 2, itemData: { itemCode, name: 'Van', users } }]);
});

test('an error is found in the log of its day', async () => {
  const { root, db } = await gather();
  noteEvent(db, { type: 1, text: '<b>x</b> is undefined' });
  // Codes grow, so the highest one is that of the event just noted.
  const { code } = db.get<{ code: number }>('SELECT max(eventCode) AS code FROM events')!;
  const read = async (file: string) => (await root.fetch(`server/common/bin/logger.php?f=${file}`)).text();
  // The day in UTC as eight digits, which the file name below follows with four zeros.
  const today = new Date().toISOString().slice(0, 10).replaceAll('-', '');
  for (const file of ['client.log', `client_${today}0000.log`]) {
    expect(await read(file), file).toContain(`id="E_${code}"`);
    // The text was noted with a tag in it, which must not reach the page as markup.
    expect(await read(file)).not.toContain('<b>');
  }
  // Another log, a day without events and a path that leads out of the folder: none may show the
  // noted error.
  for (const file of ['server.log', 'client_199912310000.log', '../korvalta.db']) {
    expect(await read(file), file).not.toContain('undefined');
  }
});
