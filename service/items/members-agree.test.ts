/*
 * Plays whole stories of requests against a running service and checks that all the people in them
 * stay in step. Each test signs people up, shares an item and hands `agree` a list of steps. After
 * each step, `agree` compares the tree a person has kept so far with one fetched from scratch. The
 * steps of a test build on each other, since later ones name records by the codes that earlier
 * ones have created, so none can be moved or dropped on its own.
 */
import sharp from 'sharp';
import { expect, test } from 'vitest';
import { startService, TestUser } from '../testing/client.ts';
import { booking, cost, hoursFromNow, itemForm, shareItem } from '../testing/items.ts';
import type { TestTree } from '../testing/tree.ts';

/**
 * One request by one person. The file is given only where the request uploads something, and goes
 * to `ask` as it is.
 */
type Step = [who: TestUser, path: string, params: Record<string, unknown>, file?: Buffer];

/** Each step must change something, and all must know of it afterwards what they would know if they started anew. */
async function agree(everybody: TestUser[], steps: Step[], look = (tree: TestTree): unknown => tree.toPlain()) {
  for (const [who, path, params, file] of steps) {
    const step = `${path} ${JSON.stringify(params)}`;
    // Taken before the request, for the last check of the round.
    const before = everybody.map(({ tree }) => look(tree));
    expect(await who.ask(path, params, file), step).toMatchObject({ success: true });
    for (const member of everybody) {
      // Brings the kept tree up to date, as a running client would. Those who didn't send the step
      // have heard nothing of it until now.
      await member.ask('treeData');
      // A write that forgets to raise its revision shows up here: the fresh tree has the change,
      // the kept one lacks it.
      expect(look(member.tree), `${member.email} after ${step}`).toEqual(look(await member.startAgain()));
    }
    // Without this, a step that succeeds but does nothing would pass, as both trees would still be
    // equal. The views are compared as one list, so it's enough that one person sees a difference,
    // as with Anna's own notice setting.
    expect(
      everybody.map(({ tree }) => look(tree)),
      `a change by ${step}`,
    ).not.toEqual(before);
  }
}

async function signUpAll(...names: string[]): Promise<TestUser[]> {
  const running = await startService();
  const users: TestUser[] = [];
  // One after the other, so people are signed up and returned in the order of the names, which the
  // tests rely on when they unpack them.
  for (const name of names) users.push(await TestUser.signUp(running, name));
  return users;
}

const picture = await sharp({ create: { width: 8, height: 6, channels: 3, background: 'red' } })
  .png()
  .toBuffer();

/** Records have the codes 1, 2 … in the order in which they are added. */
test('whatever somebody changes, all members know the same as if they started anew', async () => {
  const everybody = await signUpAll('Mia', 'Anna', 'Ben');
  // The cast holds only as long as exactly these three names are signed up. Ben isn't in the item
  // yet: until he is added further down, he stands for an outsider whose tree has to agree as
  // well.
  const [mia, anna, ben] = everybody as [TestUser, TestUser, TestUser];
  const itemCode = await shareItem(mia, [anna]);
  // Spread into each item form up to the change of owner, so those forms all name the same two
  // administrators.
  const settings = { itemAdmins: [mia.userCode, anna.userCode] };

  // Starts in 30 hours. The deletion below names hour 198, which is 30 + 7 × 24, the same time one
  // week later.
  const weekly = { fromDate: hoursFromNow(30), toDate: hoursFromNow(33), interval: 12 };
  // The first booking began two hours ago, so there is one under way to end. Only two bookings are
  // inserted, so deleting at hour 198 has to leave a further record with code 3 for the next step
  // to find.
  await agree(everybody, [
    [anna, 'calendarData', booking('insert', itemCode, { fromDate: hoursFromNow(-2), toDate: hoursFromNow(3) })],
    [mia, 'calendarData', booking('endBooking', itemCode, { shareCode: 1 })],
    [anna, 'calendarData', booking('insert', itemCode, weekly)],
    [mia, 'calendarData', booking('delete', itemCode, { shareCode: 2, fromDate: hoursFromNow(198), deleteMode: 2 })],
    [anna, 'calendarData', booking('delete', itemCode, { shareCode: 3 })],
    [anna, 'itemCostsData', cost('insert', itemCode)],
    [anna, 'itemCostsData', cost('update', itemCode, { costsCode: 1, value: 60, movements: 1 })],
    [mia, 'itemCostsData', cost('insert', itemCode, { interval: 1 })],
    [mia, 'itemCostsData', cost('update', itemCode, { costsIntervalCode: 1, interval: 2 })],
    [mia, 'itemCostsData', cost('delete', itemCode, { costsCode: 1 })],
  ]);

  const split = JSON.stringify([anna.userCode]);
  const start = { id: 0, lat: 52, lng: 9 };
  // Code 2, because the trip entered by form has taken 1 and `startTracking` creates the next one.
  // Mia can delete trip 1, though Anna entered it, because `removeMovement` lets administrators do
  // so.
  const trip = { movementCode: 2, distance: '3.20', tracking: [start, { id: 1, lat: 52.1, lng: 9 }] };
  const end = { movement: { d: 2 }, position: { latLng: start } };
  await agree(everybody, [
    [anna, 'itemMovementData', { action: 'insert', itemCode, distance: 12.5, info: 'Lake', split }],
    [anna, 'itemMovementData', { action: 'update', itemCode, movementCode: 1, distance: 14, info: 'Lake', split }],
    [anna, 'itemMovementData', { action: 'startTracking', itemCode, track: JSON.stringify(start) }],
    [anna, 'itemMovementData', { action: 'updateTracking', track: JSON.stringify({ [itemCode]: trip }) }],
    [anna, 'itemMovementData', { action: 'finishTracking', itemCode, movementCode: 2, distance: '3.20', save: true }],
    [mia, 'itemMovementData', { action: 'delete', itemCode, movementCode: 1 }],
    [anna, 'itemData', { action: 'insert', data: 'itemLocation', itemCode, lat: 52.4, lng: 9.7 }],
    [anna, 'itemData', { a: 'sio', ic: itemCode, o: JSON.stringify(end) }],
  ]);

  // Spread before `info` in the update, so the new text wins. The other way round nothing would
  // differ, `changeNote` would return early and `agree` would fail.
  const note = { itemCode, title: 'Keys', info: 'In the hall', sticky: 1 };
  await agree(everybody, [
    [anna, 'itemNotesData', { action: 'insert', noteCode: -1, ...note }],
    [anna, 'itemNotesData', { action: 'update', noteCode: 1, ...note, info: 'In the kitchen' }],
    [mia, 'itemNotesData', { action: 'comment', itemCode, noteCode: 1, message: 'Thanks!' }],
    [mia, 'itemNotesData', { action: 'comment', itemCode, noteCode: 1, tempKey: 'temp_1' }, picture],
    [anna, 'itemNotesData', { action: 'delete', itemCode, noteCode: 1 }],
    [anna, 'chatDataUser', { action: 'insert', itemCode, chatUserCode: 1, message: 'Hello everybody' }],
    [anna, 'chatDataUser', { action: 'insert', itemCode: 0, chatUserCode: mia.userCode, message: 'Hello Mia' }],
    [mia, 'chatDataUser', { action: 'insert', itemCode, chatUserCode: anna.userCode }, picture],
  ]);

  const users = JSON.stringify([{ name: 'Ben', id: ben.email }]);
  const checklist = JSON.stringify({ id: -1, name: 'Before you go', list: [{ text: 'Lights off' }] });
  // Ben has to be invited before he can accept. Mia hands the item over before she leaves, and
  // Anna's form makes her the only receiver just before that, so `unlinkMember` has to cut the
  // receivers from one to none. Deleting the item comes last, since the other steps need it.
  await agree(everybody, [
    [mia, 'itemUserData', { action: 'add', itemCode, users }],
    [ben, 'itemUserData', { action: 'accept', itemCode }],
    [ben, 'userData', { action: 'insert', name: 'Benjamin' }],
    [anna, 'userData', { action: 'addPicture' }, picture],
    [anna, 'itemUserSettings', { action: 'emailNotification', itemCode, value: 0 }],
    [mia, 'itemData', itemForm(mia, itemCode, settings)],
    [anna, 'itemData', itemForm(anna, itemCode, { ...settings, isLocked: 1 })],
    [anna, 'itemData', itemForm(anna, itemCode, { ...settings, valuePricePerReceiver: [anna.userCode] })],
    [mia, 'itemData', { action: 'addPicture', itemCode, pictureId: 2 }, picture],
    [mia, 'itemData', { action: 'addPicture', itemCode, pictureId: 1 }, picture],
    [mia, 'itemData', { action: 'setDisplayPicture', itemCode, displayPic: 1 }],
    [anna, 'itemData', { action: 'addPicture', itemCode, pictureId: 1 }],
    [mia, 'itemData', { action: 'addchecklist', ic: itemCode, checklist }],
    [anna, 'itemData', { action: 'removechecklist', ic: itemCode }],
    [anna, 'itemData', { action: 'balance', itemCode, targets: JSON.stringify(['cost', 'movement', 'booking']) }],
    [mia, 'itemData', { action: 'switchOwner', itemCode, userCode: anna.userCode }],
    [anna, 'itemData', itemForm(anna, itemCode, { valuePricePerReceiver: [mia.userCode] })],
    [mia, 'itemUserData', { action: 'delete', itemCode }],
    [anna, 'itemUserData', { action: 'ban', itemCode, userCode: ben.userCode }],
    [anna, 'itemData', { action: 'delete', itemCode }],
  ]);
});

test('members who are hidden from each other know what concerns them, and everything once they are not', async () => {
  const everybody = await signUpAll('Mia', 'Anna', 'Ben');
  const [mia, anna, ben] = everybody as [TestUser, TestUser, TestUser];
  const itemCode = await shareItem(mia, [anna, ben]);
  // Narrows both comparisons in `agree` to this item: a step has to change something in it, and
  // whatever else a tree holds is ignored.
  const itemOf = (tree: TestTree) => tree.toPlain().items[itemCode];
  const admins = { itemAdmins: [mia.userCode, anna.userCode] };
  // Anna's cost is entered before the members are hidden and her booking after it, so both an
  // older and a newer entry are put to the test.
  await agree(
    everybody,
    [
      [anna, 'itemCostsData', cost('insert', itemCode, { split: JSON.stringify([anna.userCode]) })],
      [mia, 'itemData', itemForm(mia, itemCode, { isAnonymized: 1 })],
      [anna, 'calendarData', booking('insert', itemCode, { fromDate: hoursFromNow(5), toDate: hoursFromNow(7) })],
    ],
    itemOf,
  );
  // Ben is the one to look at: an ordinary member, neither the owner nor the author of these
  // entries.
  const { members, shares, costs } = ben.tree.items.get(itemCode)!;
  expect([...members.keys()]).toEqual([mia.userCode, ben.userCode]);
  // The booked time stays visible, and `split` keeps its one entry, but nothing in it says who
  // that is.
  expect(shares, 'booked, but by whom?').toMatchObject([{ userCode: 0, driver: '', split: [expect.any(Number)] }]);
  // Searches the whole text, so her code is also found in fields that the check above doesn't
  // name.
  expect(JSON.stringify([shares, costs])).not.toContain(String(anna.userCode));
  // Anna split her cost with nobody but herself, so it doesn't concern Ben.
  expect(costs).toEqual([[], []]);

  // Anna becomes an administrator while members are still hidden, then ends that herself.
  await agree(
    everybody,
    [
      [ben, 'itemCostsData', cost('insert', itemCode)],
      [mia, 'itemData', itemForm(mia, itemCode, { isAnonymized: 1, ...admins })],
      [anna, 'itemData', itemForm(anna, itemCode, { isAnonymized: 0, ...admins })],
    ],
    itemOf,
  );
  // `agree` only proves that kept and fresh trees are equal; this proves that Anna is back in
  // them.
  expect(ben.tree.items.get(itemCode)!.members.size).toBe(3);
});
