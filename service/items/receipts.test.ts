/*
 * Exercises receipts from upload to removal, mostly by sending requests to a service that each
 * test starts for itself. An upload first gets a temporary name; a cost that names it with the
 * status "new" keeps it, and the clients then see it in their tree, where costs are a pair of
 * lists: single ones first, recurring ones second. One test calls keepPictures directly with a
 * mock, and one calls tidyUp to see which files outlive their day. Codes such as 1 are written
 * out, since a fresh service counts from there.
 */
import { existsSync, utimesSync } from 'node:fs';
import { join } from 'node:path';
import sharp from 'sharp';
import { expect, test, vi } from 'vitest';
import { startService, TestUser } from '../testing/client.ts';
import { cost, hoursFromNow, shareItem } from '../testing/items.ts';
import { tidyUp } from '../tidy.ts';
import { keepPictures } from './receipts.ts';

async function gather() {
  const running = await startService();
  const mia = await TestUser.signUp(running, 'Mia');
  const anna = await TestUser.signUp(running, 'Anna');
  const itemCode = await shareItem(mia, [anna]);
  return { ...running, mia, anna, itemCode };
}

/** Answers the name of a receipt that waits for its cost. */
async function upload(user: TestUser): Promise<string> {
  // A real PNG, drawn in memory, because the name comes back only for something that can be read
  // as a picture.
  const picture = sharp({ create: { width: 9, height: 9, channels: 3, background: 'red' } });
  const { temp_file } = await user.send('tempPicture', { id: 1 }, await picture.png().toBuffer());
  return temp_file as string;
}

test('a receipt is there as long as its cost', async () => {
  const { anna, mia, itemCode } = await gather();
  const reference = await upload(anna);
  const status = async () => (await anna.fetch(`kvi/cost/large/${reference}`)).status;
  const pics = (change: object) => ({ pics: JSON.stringify([change]) });
  // This name fails isPictureName, so savePictures throws and the whole cost is refused. A
  // well-formed name without a file would only be left out.
  const unknown = pics({ reference: '../secret.key', status: 'new' });
  expect((await anna.ask('itemCostsData', cost('insert', itemCode, unknown))).success).toBe(false);
  await anna.ask('itemCostsData', cost('insert', itemCode, pics({ reference, status: 'new' })));
  await mia.ask('treeData');
  expect(mia.tree.items.get(itemCode)!.costs).toMatchObject([[{ pictures: [{ picCode: 1, reference }] }], []]);
  expect(await status()).toBe(200);
  const removed = pics({ picCode: 1, reference, status: 'deleted' });
  // A deletion goes by picCode together with the cost's own code, so the reference beside it
  // doesn't decide which row goes.
  await anna.ask('itemCostsData', cost('update', itemCode, { costsCode: 1, ...removed }));
  await mia.ask('treeData');
  expect(mia.tree.items.get(itemCode)!.costs).toMatchObject([[{ pictures: [] }], []]);
  expect(await status()).toBe(404);
});

test('a receipt that a request names often is drawn once', async () => {
  const keepTemporary = vi.fn(async () => true);
  // Two forms with three mentions each make six, but keepPictures gathers the names in a set
  // before it calls keepTemporary.
  const pics = Array(3).fill({ reference: 'a.jpg', status: 'new' });
  expect([...(await keepPictures({ keepTemporary }, [{ pics }, { pics }]))]).toEqual(['a.jpg']);
  expect(keepTemporary).toHaveBeenCalledOnce();
});

test('a receipt stays with a cost that recurs no longer, or from now on', async () => {
  const { anna, itemCode } = await gather();
  const send = (action: string, entry: object) => anna.ask('itemCostsData', cost(action, itemCode, entry));
  // Due in two days, so that no execution adds single costs to the first list while the test runs.
  const monthly = { interval: 1, valuta: `${hoursFromNow(48)}:00` };
  const pics = (reference: string) => JSON.stringify([{ reference, status: 'new' }]);
  const [first, second, third] = [await upload(anna), await upload(anna), await upload(anna)];
  await send('insert', { ...monthly, pics: pics(first) });
  // An interval of 0 along with a costsIntervalCode turns the recurring cost into a single one. It
  // must bring its first receipt along and take the second one too.
  const once = { ...monthly, interval: 0, costsIntervalCode: 1, pics: pics(second) };
  expect((await send('update', once)).success).toBe(true);
  const pictures = [{ reference: first }, { reference: second }];
  expect(anna.tree.items.get(itemCode)!.costs).toMatchObject([[{ pictures }], []]);

  // The same insertId is sent twice, first for a single cost and then for a monthly one. The later
  // sending takes the place of the earlier: the single list still has just the one cost from
  // before, and the third receipt is now with the recurring one.
  const sentAgain = { insertId: 'a', pics: pics(third) };
  await send('insert', sentAgain);
  await send('insert', { ...sentAgain, ...monthly });
  await anna.ask('treeData');
  expect(anna.tree.items.get(itemCode)!.costs).toMatchObject([[{ pictures }], [{ pictures: [{}] }]]);
  // Rows have moved between the two kinds of cost, but no file may have been lost on the way.
  for (const reference of [first, second, third]) {
    expect((await anna.fetch(`kvi/cost/large/${reference}`)).status).toBe(200);
  }
});

test('a receipt that is gone keeps no expense from being saved, and its payer is told', async () => {
  const { app, anna, itemCode } = await gather();
  // The name has the right form but was never uploaded, so it passes isPictureName and is missing
  // from the kept names. That leads to a message, not to a refusal.
  const reference = `${'a'.repeat(32)}.jpg`;
  const pics = JSON.stringify([{ reference, status: 'new' }]);
  const told = [{ msg: expect.stringContaining('picture of ‘Diesel’') }];
  expect(await anna.ask('itemCostsData', cost('insert', itemCode, { pics }))).toMatchObject({ message: told });
  const entry = { ...cost('insert', itemCode), offlineId: 1, pics };
  const batch = { action: 'batch', list: JSON.stringify([entry]) };
  expect(await anna.ask('itemCostsData', batch)).toMatchObject({ successList: [1], message: told });
  expect(anna.tree.items.get(itemCode)!.costs).toMatchObject([[{ pictures: [] }, { pictures: [] }], []]);
  const read = () => app.service.db.all('SELECT max(chatCode) FROM messages');
  const before = read();
  // Nothing differs but the lost picture. As it wasn't kept, changesPictures doesn't count it, and
  // no chat message may be written.
  const unchanged = cost('update', itemCode, { costsCode: 1, pics });
  expect(await anna.ask('itemCostsData', unchanged)).toMatchObject({ success: true, message: told });
  expect(read(), 'nobody hears of a change').toEqual(before);
});

test('a receipt whose expense was refused goes after a day', async () => {
  const { app, anna, itemCode, folder } = await gather();
  const [refused, saved] = [await upload(anna), await upload(anna)];
  const send = (reference: string, value: number) => {
    return anna.ask(
      'itemCostsData',
      cost('insert', itemCode, { value, pics: JSON.stringify([{ reference, status: 'new' }]) }),
    );
  };
  // A value of 0 gets the expense refused, but keepPictures has moved the file by then, as it runs
  // before entries are saved. So a file without a row stays behind.
  expect(await send(refused, 0)).toMatchObject({ success: false });
  expect(await send(saved, 5)).toMatchObject({ success: true });
  const files = [refused, saved].map((name) => join(folder, 'kvi/cost/large', name));
  // Both files get the same age, far beyond a day, so that only the saved cost can make the
  // difference.
  for (const file of files) utimesSync(file, 0, 0);
  // Object.create makes a new object that inherits from db, so tidyUp meets a database that it
  // hasn't seen today, with the same rows.
  const { db, pictures } = app.service;
  // Today it has been tidy already.
  tidyUp({ pictures, db: Object.create(db) });
  // Polled because tidyUp isn't awaited and the file may go a little later.
  await expect.poll(() => files.map((file) => existsSync(file))).toEqual([false, true]);
});

test('nobody fills the disk with pictures', async () => {
  const { anna, mia } = await gather();
  const picture = await sharp({ create: { width: 1, height: 1, channels: 3, background: 'red' } })
    .png()
    .toBuffer();
  // Fifteen rounds of 20 uploads at once make 300. A single byte is no picture, but such attempts
  // count as well.
  for (let count = 0; count < 300; count += 20) {
    await Promise.all(Array.from({ length: 20 }, () => anna.send('tempPicture', { id: 1 }, new Uint8Array(1))));
  }
  // The limit is each user's own: Anna's proper picture is turned down while Mia's is taken.
  expect(await anna.send('tempPicture', { id: 1 }, picture)).toMatchObject({ success: false });
  expect(await mia.send('tempPicture', { id: 1 }, picture)).toMatchObject({ success: true });
});
