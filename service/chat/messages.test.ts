/*
 * Runs each test against a service of its own and checks what users' clients learn about messages.
 * Users act by requests; `ask` brings the user's tree up to date, while answers to `send` are left
 * aside or applied by hand, which lets a test play a lost answer or a second device. Most checks
 * then look at the tree's conversations, named by item and partner, or at the sync entries
 * themselves: code 3 carries messages, code 4 the codes of own messages that were read. Since a
 * tree remembers how far it has come, the order of requests within a test matters.
 */
import { readdirSync } from 'node:fs';
import sharp from 'sharp';
import { afterEach, expect, test, vi } from 'vitest';
import { startService, synced, TestUser } from '../testing/client.ts';
import { booking, cost, hoursFromNow, itemForm, shareItem } from '../testing/items.ts';
import type { TestTree } from '../testing/tree.ts';

// One test moves the clock forward. Resetting it here rather than in that test keeps the others on
// real time even when it fails halfway.
afterEach(() => void vi.useRealTimers());

async function gather(settings: object = {}) {
  const running = await startService();
  const mia = await TestUser.signUp(running, 'Mia');
  const anna = await TestUser.signUp(running, 'Anna');
  return { running, mia, anna, itemCode: await shareItem(mia, [anna], settings) };
}

test('a message is confirmed once, however often it is sent, and its sender hears when it was read', async () => {
  const { mia, anna } = await gather();
  const message = { action: 'insert', itemCode: 0, chatUserCode: anna.userCode, message: 'Hello', tempKey: 'temp_17' };
  // The test takes only the code from this answer, as if the rest was lost on the way, so the next
  // request repeats the message from the same state.
  const first = await mia.send('chatDataUser', { ...message, sy_ts: mia.tree.syncTime, sy_id: mia.tree.messageKey });
  const again = await mia.ask('chatDataUser', message);
  expect(again.chatCode).toBe(first.chatCode);
  const name = `0||${anna.userCode}`;
  // A `tempKey` alone is enough for an entry: the client must learn which code replaces its
  // temporary key, though there is no news.
  expect(synced(again, 3), 'the client has it already').toMatchObject({
    newMessages: {},
    tempKey: { messagesObjectKey: name, oldKey: 'temp_17', newKey: first.chatCode },
  });

  await anna.ask('treeData');
  // Each side names a conversation after the other one: what is `0||Anna's code` for Mia is
  // `0||Mia's code` for Anna.
  const received = anna.tree.conversations.get(`0||${mia.userCode}`)!;
  expect([...received.messages.values()]).toMatchObject([{ text: 'Hello', fromUserCode: mia.userCode }]);
  expect(received.badges).toBe(1);

  // Kept from before Anna reads, so that asking from this revision later finds her `readRev` above
  // it.
  const revision = mia.tree.syncTime;
  expect(synced(await mia.ask('treeData'), 4)).toBeUndefined();
  const pull = { action: 'pullUnReadMessages', itemCode: 0, chatUserCode: mia.userCode };
  await anna.ask('chatDataUser', pull);
  expect(synced(await mia.send('treeData', { sy_ts: revision }), 4)).toEqual([first.chatCode]);
  expect((await anna.startAgain()).conversations.get(`0||${mia.userCode}`)?.badges).toBe(0);

  // The second time `readMessages` finds nothing unread from somebody else and only moves
  // `readUpTo`, outside `db.change`, so there is no `readRev` to tell other devices about.
  const { syncTime } = anna.tree;
  await anna.ask('chatDataUser', pull);
  expect(anna.tree.syncTime, 'nothing new to read is no change').toBe(syncTime);
});

test('what somebody has read on one device is read on the others', async () => {
  const { mia, anna, itemCode } = await gather();
  const name = `${itemCode}||1`;
  await mia.ask('chatDataUser', { action: 'insert', itemCode, chatUserCode: 1, message: 'Hello' });
  await anna.ask('treeData');
  expect(anna.tree.conversations.get(name)?.badges).toBeGreaterThan(0);
  // Sent as if from another device: Anna's tree hears of it only with the next `treeData`, as a
  // conversation without messages whose badges are corrected.
  await anna.send('chatDataUser', { action: 'pullUnReadMessages', itemCode, chatUserCode: 1 });
  await anna.ask('treeData');
  expect(anna.tree.conversations.get(name)?.badges).toBe(0);
  const { syncTime } = anna.tree;
  // The tree's revision has now passed `readRev`, so the conversation no longer counts as changed.
  expect(synced(await anna.ask('treeData'), 3), 'told once').toBeUndefined();
  expect(anna.tree.syncTime).toBe(syncTime);
});

test('a conversation begins with what is new in it, and older messages come when they are asked for', async () => {
  const { mia, anna, itemCode } = await gather();
  for (let count = 1; count <= 75; count++) {
    await mia.ask('chatDataUser', { action: 'insert', itemCode, chatUserCode: 1, message: `Message ${count}` });
    // Both read up to message 60, which leaves 61 to 75 as the unread ones for Anna. Mia wrote
    // them herself.
    if (count !== 60) continue;
    for (const reader of [mia, anna]) {
      await reader.ask('chatDataUser', { action: 'pullUnReadMessages', itemCode, chatUserCode: 1 });
    }
  }
  const name = `${itemCode}||1`;
  // Nobody else wrote after she read, so `countNews` gives 0 and the limit is min(50, max(10, 0 +
  // 1)) = 10.
  expect((await mia.startAgain()).conversations.get(name)!.messages.size, 'nothing is new to her').toBe(10);
  // Fifteen messages are unread, so the limit is min(50, max(10, 15 + 1)) = 16 and the list
  // reaches back to message 60, newest first.
  const tree = await anna.startAgain();
  const conversation = tree.conversations.get(name)!;
  // The one before tells where the new ones begin.
  expect([...conversation.messages.values()].map(({ text }) => text)).toEqual(
    Array.from({ length: 16 }, (_, index) => `Message ${75 - index}`),
  );
  // A function, because the messages grow with each round below. Cards and arrivals have an empty
  // text and don't count.
  const texts = () => [...conversation.messages.values()].map(({ text }) => text).filter((text) => text !== '');
  // 59 texts are still to come and a page holds 50 at most, so this takes more than one round. It
  // ends only because `apply` updates the very conversation object that was taken from the tree
  // above.
  while (conversation.hasMore) {
    const oldestMessage = Math.min(...conversation.messages.keys());
    const params = { itemCode, userCode: '', oldestMessage, sy_ts: tree.syncTime, sy_id: tree.messageKey };
    tree.apply((await anna.send('chatData', params)).sync!);
  }
  expect(texts()).toHaveLength(75);
});

test('a picture keeps its shape and is there for the others', async () => {
  const { running, mia, anna, itemCode } = await gather();
  // The scale is height divided by width: 300 / 400 = 0.75.
  const file = await sharp({ create: { width: 400, height: 300, channels: 3, background: 'red' } })
    .png()
    .toBuffer();
  const sent = await anna.ask('chatDataUser', { action: 'insert', itemCode, chatUserCode: 1, tempKey: 'temp_1' }, file);
  expect(sent).toMatchObject({ success: true, fileName: expect.any(String), scale: 0.75 });
  await mia.ask('treeData');
  const { object } = mia.tree.conversations.get(`${itemCode}||1`)!.messages.get(Number(sent.chatCode))!;
  expect(object).toBe(`chatPicture||${sent.fileName}||0||0.75`);
  const status = async () => (await fetch(`${running.address}/kvi/chatImages/small/${sent.fileName}`)).status;
  expect(await status()).toBe(200);

  const note = { itemCode: await shareItem(anna, []), noteCode: 1 };
  await anna.ask('itemNotesData', { action: 'insert', itemCode: note.itemCode, title: 'Keys' });
  // The chat message was already sent above with the same `tempKey`, so both rounds repeat it. The
  // note's comment is new in the first round and repeated in the second: two messages, two files.
  for (const _ of ['first', 'again']) {
    await anna.ask('chatDataUser', { action: 'insert', itemCode, chatUserCode: 1, tempKey: 'temp_1' }, file);
    await anna.ask('itemNotesData', { action: 'comment', ...note, tempKey: 'temp_2' }, file);
  }
  const files = () => readdirSync(`${running.folder}/kvi/chatImages/small`);
  expect(files(), 'one for each message').toHaveLength(2);
  // This comment only quotes the chat picture's name in its text. Deleting the note's item must
  // take the note's own picture along, but not the quoted one.
  await anna.ask('itemNotesData', { action: 'comment', ...note, message: `${object}||` });
  await anna.ask('itemData', { action: 'delete', itemCode: note.itemCode });
  await anna.ask('treeData');
  expect(files(), 'what only a text names stays').toEqual([sent.fileName]);

  await mia.ask('itemData', { action: 'delete', itemCode });
  await mia.ask('treeData');
  expect(await status(), 'it goes with its item').toBe(404);
});

test('nobody writes to people whom he has not met, nor reads what others say to each other', async () => {
  const { running, mia, anna, itemCode } = await gather();
  const stranger = await TestUser.signUp(running, 'Tom');
  const write = (chatUserCode: number, code = 0) => {
    return stranger.ask('chatDataUser', { action: 'insert', itemCode: code, chatUserCode, message: 'Hello' });
  };
  // `mayWriteTo` refuses for different reasons: Mia exists but Tom doesn't know her, his own code
  // is no partner, and nobody has signed up with the last one.
  for (const code of [mia.userCode, 193, stranger.userCode, 99_999]) expect((await write(code)).success).toBe(false);
  expect((await write(mia.userCode, itemCode)).success).toBe(false);
  await mia.ask('chatDataUser', { action: 'insert', itemCode, chatUserCode: anna.userCode, message: 'Secret' });
  // The limit lies above every code used here, so the secret would be within range if a
  // conversation were found. The lookup goes by Tom's own code, and he has none with Anna.
  const asked = { itemCode, userCode: anna.userCode, oldestMessage: 1e6, sy_ts: stranger.tree.syncTime };
  expect(synced(await stranger.send('chatData', asked), 3)).toBeUndefined();
});

/** Mia's item costs 2 an hour and 0.50 a kilometre. */
test('cards tell what an entry means for everybody', async () => {
  const { mia, anna, itemCode } = await gather({ isBookingAutoClose: 0 });
  // Asks first, so that the card just posted is in Mia's tree, and takes the highest code instead
  // of relying on the map's order.
  const newestCard = async () => {
    await mia.ask('treeData');
    const { messages } = mia.tree.conversations.get(`${itemCode}||1`)!;
    return JSON.parse(messages.get(Math.max(...messages.keys()))!.object!);
  };
  const [payer, other] = [mia.userCode, anna.userCode];
  // Mia pays 90 for two: 90 - 45 leaves her 45 ahead and Anna 45 behind. In each card below, `b`
  // is the former `b` plus `d`.
  await mia.ask('itemCostsData', cost('insert', itemCode, { value: 90 }));
  expect(await newestCard()).toMatchObject({
    type: 'ic',
    v: 1,
    s: -1,
    no: { c: 1, ct: 1, v: 90, s: [payer, other], i: 'Diesel' },
    bc: { [payer]: { b: 45, d: 45 }, [other]: { b: -45, d: -45 } },
  });
  // 20 kilometres at 0.50 are 10, so 45 becomes 55.
  await anna.ask('itemMovementData', { action: 'insert', itemCode, distance: 20 });
  expect(await newestCard()).toMatchObject({
    type: 'im',
    s: -1,
    no: { d: 20, cp: 0.5 },
    dc: { [other]: { t: 20, d: 20 } },
    bc: { [payer]: { b: 55, d: 10 }, [other]: { b: -55, d: -10 } },
  });
  // Three hours at 2 are 6, so 55 becomes 61, which the balance at the end brings back to 0.
  const period = { fromDate: hoursFromNow(-4), toDate: hoursFromNow(-1) };
  await anna.ask('calendarData', booking('insert', itemCode, period));
  await mia.ask('calendarData', booking('endBooking', itemCode, { shareCode: 1 }));
  expect(await newestCard()).toMatchObject({
    type: 'ib',
    s: 2,
    no: { bt: 0, cp: 2, s: [other], ac: other },
    bc: { [payer]: { b: 61, d: 6 }, [other]: { b: -61, d: -6 } },
  });
  // What was entered within the same second could belong to either period.
  vi.useFakeTimers({ toFake: ['Date'], now: Date.now() + 2000 });
  await mia.ask('itemData', { action: 'balance', itemCode, targets: '["cost"]' });
  expect(await newestCard()).toMatchObject({
    type: 'ic',
    no: { ct: 99 },
    bc: { [payer]: { b: 0, d: -61 }, [other]: { b: 0, d: 61 } },
  });
});

test('members who are hidden from each other only hear what changes their own balance, and not by whom', async () => {
  // With no price per distance, Anna's trips below leave Ben's balance as it is.
  const { running, mia, anna, itemCode } = await gather({ isAnonymized: 1, valuePricePerDistance: 0 });
  const ben = await TestUser.signUp(running, 'Ben');
  await mia.ask('itemUserData', { action: 'add', itemCode, users: JSON.stringify([{ id: ben.email }]) });
  await ben.ask('itemUserData', { action: 'accept', itemCode });
  const before = ben.tree.conversations.get(`${itemCode}||1`)!.messages.size;

  const others = JSON.stringify([mia.userCode, anna.userCode]);
  // Split between Mia and Anna only, so Ben must not hear of it. Of the three entries here just
  // the last, 90 / 3 = 30 for each, concerns him.
  await mia.ask('itemCostsData', cost('insert', itemCode, { split: others }));
  await anna.ask('itemMovementData', { action: 'insert', itemCode, distance: 20 });
  await anna.ask('itemCostsData', cost('insert', itemCode, { value: 90 }));
  await ben.ask('treeData');
  // A map keeps the order of insertion, so what came after counting stands at the end.
  const messages = [...ben.tree.conversations.get(`${itemCode}||1`)!.messages.values()].slice(before);
  expect(messages).toMatchObject([{ fromUserCode: 0, fromUserName: '', fromUserPicture: null }]);
  expect(JSON.parse(messages[0]!.object!)).toMatchObject({
    no: { v: 90, s: 3 },
    bc: { [ben.userCode]: { b: -30, d: -30 } },
  });
  // Searches the whole message, since her code could also hide in a part of the card that isn't
  // compared above.
  expect(JSON.stringify(messages)).not.toContain(String(anna.userCode));

  // Nor does he when an administrator, whom everybody knows, does something for one of the others.
  await anna.ask('itemMovementData', { action: 'insert', itemCode, distance: 20, info: 'To the clinic' });
  await mia.ask('itemMovementData', { action: 'delete', itemCode, movementCode: 2 });
  await ben.ask('treeData');
  expect(ben.tree.conversations.get(`${itemCode}||1`)!.messages.size).toBe(before + 1);
});

test('when members are hidden from each other, or no longer, what they have said before is told anew', async () => {
  const { mia, anna, itemCode, running } = await gather();
  const ben = await TestUser.signUp(running, 'Ben');
  await mia.ask('itemUserData', { action: 'add', itemCode, users: JSON.stringify([{ id: ben.email }]) });
  await ben.ask('itemUserData', { action: 'accept', itemCode });
  const say = (user: TestUser, message: string) =>
    user.ask('chatDataUser', { action: 'insert', itemCode, chatUserCode: 1, message });
  // Sorted by code, because messages that are told anew may stand in another order than in a tree
  // that has just begun.
  const read = ({ conversations }: TestTree) => {
    const { messages, badges } = conversations.get(`${itemCode}||1`)!;
    return { badges, messages: [...messages.values()].sort((first, second) => second.chatCode - first.chatCode) };
  };
  await say(anna, 'Read');
  await ben.ask('chatDataUser', { action: 'pullUnReadMessages', itemCode, chatUserCode: 1 });
  await say(anna, 'Unread');
  await say(mia, 'Unread, by an administrator');
  await ben.ask('treeData');

  await mia.ask('itemData', itemForm(mia, itemCode, { isAnonymized: 1 }));
  await ben.ask('treeData');
  // Ben's present tree is read before `startAgain` is called, so an updated client is compared
  // with a fresh one, badges included.
  expect(read(ben.tree)).toEqual(read(await ben.startAgain()));
  expect(JSON.stringify(read(ben.tree))).not.toContain('Anna');

  const admins = { itemAdmins: [mia.userCode, ben.userCode] };
  await mia.ask('itemData', itemForm(mia, itemCode, { isAnonymized: 1, ...admins }));
  await ben.ask('treeData');
  expect(read(ben.tree).messages, 'an administrator knows everybody').toEqual(read(await ben.startAgain()).messages);
  expect(JSON.stringify(read(ben.tree))).toContain('Anna');
});

test('no id of his own brings somebody to what others have sent', async () => {
  const { mia, anna, running } = await gather();
  const stranger = await TestUser.signUp(running, 'Zoe');
  const file = await sharp({ create: { width: 40, height: 30, channels: 3, background: 'red' } })
    .png()
    .toBuffer();
  const { chatCode } = await anna.ask(
    'chatDataUser',
    { action: 'insert', itemCode: 0, chatUserCode: mia.userCode },
    file,
  );
  const itemCode = await shareItem(stranger, []);
  // Another kind of record with the same code, under the id that her own message will have.
  for (let firstId = 0; firstId < Number(chatCode); ) {
    // Notes are added until one reaches the code of Anna's message; only that one gets the id made
    // of the item and `temp_1`.
    const insertId = firstId + 1 === chatCode ? `${itemCode} temp_1` : undefined;
    ({ firstId } = (await stranger.ask('itemNotesData', {
      action: 'insert',
      itemCode,
      title: 'Keys',
      insertId,
    })) as never);
  }
  const claim = { action: 'insert', itemCode, chatUserCode: 1, message: 'Hello', tempKey: 'temp_1' };
  // If the code found under that id were taken for Zoe's own message, the answer would name Anna's
  // picture.
  expect(await stranger.ask('chatDataUser', claim)).not.toHaveProperty('fileName');
});
