/*
 * Saves items through the service as several users and looks at what is left when forms overlap,
 * are sent twice or come from somebody without the right. Most tests share an item, send
 * `itemData` with a JSON `config` of the changed settings, and read the result from the `tree` of
 * a user, which `treeData` brings up to date. Two of them write to the database directly. Each
 * test starts a service of its own, so no item or setting passes from one to another.
 */
import { join } from 'node:path';
import BetterSqlite from 'better-sqlite3';
import { expect, test } from 'vitest';
import { schema } from '../schema.ts';
import { startService, TestUser } from '../testing/client.ts';
import { shareItem } from '../testing/items.ts';

test('a form that was open while others changed the item takes nothing of that back', async () => {
  const running = await startService();
  const [mia, anna, ben] = await Promise.all(['Mia', 'Anna', 'Ben'].map((name) => TestUser.signUp(running, name)));
  const itemCode = await shareItem(mia!, [anna!, ben!], { hasMovementCounter: 1, valueMovementCounter: 1000 });
  const save = async (user: TestUser, config: object, texts: object = {}): Promise<void> => {
    const form = { action: 'insert', data: 'itemEntry', itemCode, config: JSON.stringify(config), ...texts };
    expect(await user.ask('itemData', form)).toMatchObject({ success: true });
  };
  // Without this, Anna's saves below would be refused.
  await save(mia!, { itemAdmins: [anna!.userCode] });
  await save(anna!, { hasNotes: 0, itemTags: ['red'] }, { itemName: 'Bus' });
  // Sent without `receivers`, so the list replaces the whole one: Mia and Anna.
  await save(anna!, { valuePricePerReceiver: [mia!.userCode, anna!.userCode] });
  // The trip of 30 raises the counter from 1000 to 1030, which Mia's form knows nothing of.
  await ben!.ask('itemMovementData', { action: 'insert', itemCode, distance: 30, counterChange: 'true' });
  // The whole list as Mia's form has it, without Anna. Taken alone it would end her right, but the
  // `added` and `removed` sent beside it go first, so she stays.
  const admins = { itemAdmins: [mia!.userCode, ben!.userCode] };
  await save(
    mia!,
    { hasBookingsRepeat: 0, itemLocation: [47.4, 8.5], ...admins, valuePricePerReceiver: [ben!.userCode] },
    {
      itemInfo: '',
      admins: JSON.stringify({ added: [ben!.userCode], removed: [] }),
      receivers: JSON.stringify({ added: [ben!.userCode], removed: [mia!.userCode] }),
    },
  );

  await anna!.ask('treeData');
  const { entry } = anna!.tree.items.get(itemCode)!;
  expect(entry).toMatchObject({ name: 'Bus', info: '', tag1: 'red', location: { object: { itemLocationLat: 47.4 } } });
  const settings = Object.fromEntries(entry.config.map(({ name, value }) => [name, value]));
  expect(settings).toMatchObject({
    hasNotes: 0,
    hasBookingsRepeat: 0,
    valueMovementCounter: 1030,
    itemAdmins: [mia!.userCode, anna!.userCode, ben!.userCode],
  });
  // From Mia and Anna, Mia is removed and Ben added. The order isn't compared, and `flat` takes a
  // single value as well as a list.
  expect(new Set([settings.valuePricePerReceiver].flat())).toEqual(new Set([anna!.userCode, ben!.userCode]));
});

test('settings that are sent again, since the answer was lost, leave alone what was changed since', async () => {
  const running = await startService();
  const mia = await TestUser.signUp(running, 'Mia');
  const itemCode = await shareItem(mia, []);
  const save = async (valuePricePerHour: number, insertId: string): Promise<void> => {
    const config = JSON.stringify({ valuePricePerHour });
    const form = { action: 'insert', data: 'itemEntry', itemCode, config, insertId };
    expect(await mia.ask('itemData', form)).toMatchObject({ success: true, itemCode });
  };
  await save(10, 'phone');
  await save(100, 'tablet');
  // The repeat with the insertId of the first save is answered with success but must not bring
  // back 10, since the tablet has set 100 in between.
  await save(10, 'phone');
  expect(mia.tree.items.get(itemCode)!.entry.config).toContainEqual({ name: 'valuePricePerHour', value: 100 });
});

// The number is both the length of the history and the count of messages. Anna gets the place
// itself in either case; `hasLocation` decides about the other two.
test.each([
  ['read who has changed the place of an item', 1, 1],
  ['aren’t told of a place that is only for strangers who search', 0, 0],
])('members %s', async (_, hasLocation, expected) => {
  const running = await startService();
  const [mia, anna] = await Promise.all(['Mia', 'Anna'].map((name) => TestUser.signUp(running, name)));
  const itemCode = await shareItem(mia!, [anna!], { hasLocation, isPublic: 2.5 });
  const config = JSON.stringify({ itemLocation: [47.4, 8.5] });
  await mia!.ask('itemData', { action: 'insert', data: 'itemEntry', itemCode, config });
  await anna!.ask('treeData');
  const { object, objectHist } = anna!.tree.items.get(itemCode)!.entry.location!;
  expect([object?.itemLocationLat, objectHist]).toEqual([47.4, expect.objectContaining({ length: expected })]);
  const sql = "SELECT 1 FROM messages WHERE object LIKE '%itemLocation%'";
  expect(running.app.service.db.all(sql)).toHaveLength(expected);
});

test('an item that was stored before there were its settings reaches its members with the defaults', async () => {
  const running = await startService();
  const [mia, anna] = await Promise.all(['Mia', 'Anna'].map((name) => TestUser.signUp(running, name)));
  const itemCode = await shareItem(mia!, [anna!]);
  // Written straight into the table, so no setting has a stored value. The administrators still
  // come out right, because they are kept with the members and not in `config`.
  running.app.service.db.run("UPDATE items SET config = '{}' WHERE itemCode = ?", itemCode);
  const tree = await anna!.startAgain();
  const settings = Object.fromEntries(tree.items.get(itemCode)!.entry.config.map(({ name, value }) => [name, value]));
  expect(settings).toMatchObject({ hasNotes: 1, isBookingAutoClose: 1, itemAdmins: [mia!.userCode] });
});

test('whoever is no longer an administrator hears why nothing is changed', async () => {
  const running = await startService();
  const [mia, anna] = await Promise.all(['Mia', 'Anna'].map((name) => TestUser.signUp(running, name)));
  const itemCode = await shareItem(mia!, [anna!]);
  const form = { action: 'insert', data: 'itemEntry', itemCode, config: '{"hasNotes":0}' };
  expect(await anna!.ask('itemData', form)).toMatchObject({ success: false, error: { errorCode: 2 } });
  const refused = await anna!.ask('itemData', { action: 'balance', itemCode, targets: '["cost"]' });
  expect(JSON.stringify(refused.serverMessages)).toContain('no longer an administrator');
});

test('a public item waits for an approval only where the service wants one', async () => {
  const add = async (publicItemsNeedApproval: boolean) => {
    const running = await startService({ publicItemsNeedApproval });
    const mia = await TestUser.signUp(running, 'Mia');
    const itemCode = await shareItem(mia, [], { isPublic: 2.5 });
    const isApproved = () =>
      mia.tree.items.get(itemCode)!.entry.config.find(({ name }) => name === 'isApproved')?.value;
    return { running, mia, isApproved };
  };
  expect((await add(false)).isApproved()).toBe(1);
  const { running, mia, isApproved } = await add(true);
  expect(isApproved()).toBe(0);

  // Those that waited when nobody could approve them were released.
  const file = new BetterSqlite(join(running.folder, 'korvalta.sqlite'));
  // Runs the schema step that mentions `isApproved` once more, on the file of the running service.
  // The item is waiting by now, so the step has something to release.
  file.exec(schema.find((step) => step.includes('$.isApproved'))!);
  file.close();
  await mia.ask('treeData');
  expect(isApproved()).toBe(1);
});
