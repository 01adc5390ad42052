/*
 * Runs the maintenance actions over HTTP as a super user, as an ordinary user and without a login.
 * The test first damages a cost and a position directly in the database, then checks that refused
 * requests leave both the position and the switches alone, and that the super user's requests
 * work.
 */
import { expect, test } from 'vitest';
import { startService, TestClient, TestUser } from './testing/client.ts';
import { hoursFromNow, shareItem, timezone } from './testing/items.ts';

/**
 * One list for both loops, so whatever is refused to others is also shown to work for Sue.
 */
const ACTIONS = ['welcome', 'stats', 'itemList', 'split', 'bin', 'pushTest', 'fixLocation', 'serverInfo', 'ip'];

test('super users find costs that nobody shares and mend positions; others are refused and change nothing', async () => {
  const running = await startService({ superUsers: ['sue@example.org'] });
  const { db, switches } = running.app.service;
  const [sue, mia] = [await TestUser.signUp(running, 'Sue'), await TestUser.signUp(running, 'Mia')];
  const itemCode = await shareItem(mia, []);
  const cost = { value: 40, costType: 1, split: JSON.stringify([mia.userCode]), valuta: hoursFromNow(-1), timezone };
  for (const info of ['Fuel', 'Toll']) {
    expect((await mia.ask('itemCostsData', { action: 'insert', itemCode, ...cost, info })).success).toBe(true);
  }
  const [fuel, toll] = db.all<{ costsCode: number }>('SELECT costsCode FROM costs ORDER BY costsCode');
  // A cost without sharers has to turn up among the failed codes.
  db.run("UPDATE costs SET split = '[]' WHERE costsCode = ?", toll!.costsCode);
  const position = { action: 'insert', data: 'itemLocation', itemCode, lat: 52, lng: 9 };
  expect((await mia.ask('itemData', position)).success).toBe(true);
  // Now the item contradicts its last place, which still says 52. Had a refused fixLocation run,
  // the 1 would be gone.
  db.run('UPDATE items SET lat = 1 WHERE itemCode = ?', itemCode);
  const findItem = () => db.get('SELECT lat, lng FROM items WHERE itemCode = ?', itemCode);

  const pushTest = { action: 'setServerConfig', config: 'PUSH_TEST', value: 1 };
  for (const [client, refusal] of [
    [mia, { success: false }],
    [new TestClient(running.address), { success: false, code: 0 }],
  ] as const) {
    // The action is passed as the message, so a failure names it.
    for (const action of ACTIONS) expect(await client.send('test', { action, itemCode }), action).toEqual(refusal);
    expect(await client.send('appData', pushTest)).toEqual(refusal);
  }
  expect([findItem(), switches]).toEqual([{ lat: 1, lng: 9 }, { PUSH_TEST: false }]);

  for (const action of ACTIONS)
    expect(await sue.send('test', { action, itemCode }), action).toMatchObject({ success: true });
  expect((await sue.send('test', { action: 'itemList' })).itemList).toContain(itemCode);
  // The loop has already settled this item once; asking again must give the same division.
  expect(await sue.send('test', { action: 'split', itemCode })).toMatchObject({
    processedCostCodes: [fuel!.costsCode],
    failedCodes: [toll!.costsCode],
  });
  expect(findItem()).toEqual({ lat: 52, lng: 9 });
  expect((await sue.send('appData', pushTest)).success).toBe(true);
  // Every plain object inherits toString, so a switch has to be looked up among the object's own
  // names.
  expect((await sue.send('appData', { ...pushTest, config: 'toString' })).success).toBe(false);
  expect(switches).toEqual({ PUSH_TEST: true });
});
