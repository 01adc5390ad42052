/*
 * Plays answers of the service into the registered tree store and checks what listeners hear, what
 * they could see at that moment and what the tree holds in the end. Small builders make the
 * entries, so that a test names just the parts that matter to it. Listeners registered once write
 * the events into heard and the state of the tree into seen. The store is shared and isn't emptied
 * between the tests, so what one of them leaves is still there for the next.
 */
import { afterAll, beforeAll, beforeEach, expect, test, vi } from 'vitest';
import { lookup } from '../base/registry.ts';
import { registerFake } from '../base/testing/registry-fake.ts';
import { App } from '../core/app.ts';
import type { ChatMessage, Conversation, ItemEntry, MemberEntry, Note, SyncEntry } from '../core/protocol.ts';
import { MemoryStorage } from '../core/testing/memory-storage.ts';
import { loadTexts } from '../core/testing/texts.ts';
import './tree.ts';

const ME = 1;
const ANNA = 2;
const BEN = 3;
const CAR = 10;
const BOAT = 11;
const FLAT = 12;

/**
 * The import of tree.ts puts the store into the registry; its ways to the service and to the user
 * end in the two mocks.
 */
const tree = lookup('TreeStore');
const send = vi.fn();
const showMessages = vi.fn();

beforeAll(() => {
  vi.stubGlobal('localStorage', new MemoryStorage());
  registerFake('controllerApp', { send });
  registerFake('controllerInAppNotification', { showMessages });
  loadTexts();
  // The user's own items and requests are told from those of others by this code.
  App.config.myUserCode = ME;
});
afterAll(() => tree.stopFrequentSynchronize());
beforeEach(() => {
  send.mockClear();
  showMessages.mockClear();
});

const unchanged = { objectDirty: false };

/** An entry in which nothing has changed but what is given. */
function item(itemCode: number, changes: object = {}): ItemEntry {
  // Admin 1 is the default because join requests are announced to administrators alone; tests that
  // need a plain member say admin: 0.
  return {
    itemCode,
    name: `Item ${itemCode}`,
    status: 0,
    userCode: ME,
    admin: 1,
    invitation_accepted: true,
    request_accepted: true,
    modifyTime: '2027-01-01 12:00:00 UTC',
    objectDirty: false,
    config: [],
    users: { modifiedObjects: [], deletedObjects: [] },
    shares: unchanged,
    costs: unchanged,
    notes: unchanged,
    location: { ...unchanged, objectMovement: { ...unchanged, objectTrackingDirty: false } },
    ...changes,
  } as never;
}

/**
 * Marked as changed by default, unlike an item, since updateItem passes over members without the
 * mark.
 */
const member = (userCode: number, changes: object = {}): MemberEntry =>
  ({
    userCode,
    name: `User ${userCode}`,
    admin: 0,
    invitation_accepted: true,
    request_accepted: true,
    objectDirty: true,
    ...changes,
  }) as MemberEntry;
/**
 * Further arguments are members who have left: members([], ANNA) changes nobody and takes out
 * member 2.
 */
const members = (modifiedObjects: MemberEntry[], ...gone: number[]) => ({
  users: { modifiedObjects, deletedObjects: gone.map((userCode) => ({ userCode })) },
});
const note = (noteCode: number, changes: object = {}): Note =>
  ({ noteCode, title: `Note ${noteCode}`, objectDirty: false, noteChatDirty: false, ...changes }) as Note;
/**
 * The list stands for the whole of an item's notes: one that is left out counts as deleted, as
 * note 1 does in the step with the comment.
 */
const notes = (...objectNotes: Note[]) => ({ notes: { objectDirty: true, objectNotes } });
const shares = { shares: { objectDirty: true, object: [] } };
const costs = { costs: { objectDirty: true, objectCosts: [], objectInterval: [] } };

/** A new item: everything in it has changed. */
const newItem = (itemCode: number, changes: object = {}): ItemEntry =>
  item(itemCode, {
    objectDirty: true,
    ...members([member(ME), member(ANNA)]),
    ...shares,
    ...costs,
    ...notes(),
    ...changes,
  });

/**
 * Code 1 marks an entry of items; the numbers after the list are the codes of removed items.
 */
const items = (modifiedObjects: ItemEntry[], ...gone: number[]): SyncEntry => ({
  code: 1,
  object: { modifiedObjects, deletedObjects: gone.map((itemCode) => ({ itemCode })) },
});
const message = (chatCode: number, fromUserCode = ANNA): ChatMessage =>
  ({ chatCode, fromUserCode, text: 'Hello', object: null, createTime: '2027-01-01 12:00:00' }) as ChatMessage;
/** `badges` are still to be read. */
const chat = (itemCode: number, badges: number, messages: ChatMessage[], toUserCode = 1): SyncEntry => {
  // applyMessages goes by the itemCode and toUserCode inside the conversation, not by the key.
  // With itemCode 0 it is a direct chat with that user.
  const conversation = { itemCode, toUserCode, itemName: '', badges, messages } as unknown as Conversation;
  return { code: 3, object: { newMessages: { [`${itemCode}||${toUserCode}`]: conversation }, key: 100 } };
};
const time = (sy_ts: number): SyncEntry => ({ code: 99, object: { sy_ts } });

/** What screens can see, apart from the marks of a change. */
const look = (): unknown => [
  tree
    .getItems()
    .map(({ itemCode, name, notes, users }) => [
      itemCode,
      name,
      notes.objectNotes.map(({ data }) => data.title),
      users.map(({ userCode }) => userCode),
    ]),
  Object.values(tree.messagesList.messages).map(({ itemCode, badges, messages }) => [
    itemCode,
    badges,
    messages.length,
  ]),
];

const ITEM_EVENTS = [
  'AppStoreItemRemoved',
  'AppStoreItemChanged',
  'AppStoreItemsChanged',
  'AppStoreItemLocationChanged',
  'AppStoreItemMovementChanged',
  'AppStoreItemSharesChanged',
  'AppStoreItemCostsChanged',
  'AppStoreItemNotesChanged',
  'AppStoreItemNoteDetailsChanged',
  'AppStoreItemUserRemoved',
  'AppStoreItemUserChanged',
] as const;
/**
 * Heard as well, but without a look at the tree: messages are told while entries are still being
 * applied, before everything stands.
 */
const OTHER_EVENTS = [
  'AppStoreMessagesChanged',
  'AppStoreBadgesChanged',
  'AppStoreUserChanged',
  'AppStoreUserGroupsChanged',
] as const;

function groups(userGroups: object): SyncEntry {
  return { code: 2, object: { modifiedObjects: [], deletedObjects: [], userGroups } } as never;
}

/** What is heard, and for each event of items what could be seen at that moment. */
const heard: string[] = [];
const seen: unknown[] = [];
for (const event of [...ITEM_EVENTS, ...OTHER_EVENTS]) {
  tree.addListener(event, (...args: unknown[]) => {
    // Two items under AppStoreItemChanged become 'ItemChanged [10,11]'; an event without arguments
    // keeps the blank at its end.
    heard.push(`${event.replace('AppStore', '')} ${args.map(write).join(' ')}`);
    // The removal of an item is told on the spot, when the rest of the answer may still be to
    // come, so the state at that moment proves nothing.
    if (event !== 'AppStoreItemRemoved' && !OTHER_EVENTS.includes(event as never)) seen.push(look());
  });
}

function write(argument: unknown): string {
  if (Array.isArray(argument)) return `[${argument.map(write)}]`;
  // Object() lets numbers and booleans through the destructuring; they have none of these fields
  // and are written as themselves.
  const { item: owner, userCode, itemCode, data, chatCode } = Object(argument) as Record<string, never>;
  if (owner) return `${write(owner)}:${userCode}`;
  // The order of the fields decides: an item has a userCode too and must be written by its
  // itemCode, so that one comes earlier.
  return String((data as { noteCode?: number } | undefined)?.noteCode ?? chatCode ?? itemCode ?? userCode ?? argument);
}

test('each change is told once, when everything stands', () => {
  // Later steps rely on what earlier ones left: note 1 has to exist before it can be gone. In the
  // step with several things, messages 52 and 51 are heard first, as 51, 52, because a known
  // conversation speaks up while the entries are applied. The item events wait for the end of the
  // envelope, and the changed person follows them.
  const steps: [what: string, data: SyncEntry[], events: string[]][] = [
    [
      'new items, of which one is broken',
      [items([newItem(CAR), newItem(FLAT, { config: null }), newItem(BOAT)]), chat(CAR, 1, [message(50)]), time(1)],
      [
        'ItemChanged [10,11]',
        'ItemsChanged [[10,11]]',
        'ItemLocationChanged [10,11]',
        'ItemSharesChanged [10,11]',
        'ItemCostsChanged [10,11]',
        'ItemUserChanged [10:1,10:2,11:1,11:2]',
      ],
    ],
    ['nothing', [{ code: 99, object: { sync: 'nothing' } }], []],
    ['one list of one item', [items([item(CAR, shares)]), time(2)], ['ItemSharesChanged [10]']],
    [
      'several things of several items, after what was written there',
      [
        items([
          item(CAR, { name: 'Van', objectDirty: true, ...notes(note(1, { objectDirty: true }), note(2)) }),
          item(BOAT, { ...costs, ...members([member(BEN)]) }),
        ]),
        { code: 2, object: { modifiedObjects: [member(BEN)], deletedObjects: [], userGroups: {} } } as never,
        chat(CAR, 3, [message(52), message(51)]),
        time(3),
      ],
      [
        'MessagesChanged 10 [51,52] false',
        'BadgesChanged 10 3',
        'ItemChanged [10]',
        'ItemsChanged [[10]]',
        'ItemCostsChanged [11]',
        'ItemNotesChanged [1]',
        'ItemUserChanged [11:3]',
        'UserChanged 3',
      ],
    ],
    ['a message that came already', [chat(CAR, 2, [message(52)]), time(2)], []],
    [
      'messages of which all but one were read on another device',
      [chat(CAR, 1, [message(54), message(53)])],
      ['MessagesChanged 10 [53,54] false', 'BadgesChanged 10 1'],
    ],
    ['the first message of somebody new', [chat(0, 1, [message(55, BEN)], BEN)], ['BadgesChanged 0 1']],
    [
      'a comment, and a note that is gone',
      [items([item(CAR, notes(note(2, { noteChatDirty: true })))])],
      ['ItemNotesChanged [1]', 'ItemNoteDetailsChanged [2]'],
    ],
    ['a member who has left', [items([item(BOAT, members([], ANNA))])], ['ItemUserRemoved [11:2]']],
    ['a group', [groups({ 4: { name: 'Family' } })], ['UserGroupsChanged ']],
    ['the same group again', [groups({ 4: { name: 'Family' } })], []],
    ['an item that is gone', [items([], CAR)], ['ItemRemoved 10']],
  ];
  for (const [what, data, events] of steps) {
    // Emptied in place, because the listeners write into these same arrays.
    heard.length = seen.length = 0;
    tree.updateTree({ force: false, data });
    expect(heard, what).toEqual(events);
    // What could be seen during an event has to equal the state after the update, or the event
    // came too early.
    for (const sight of seen) expect(sight, what).toEqual(look());
  }
  // Item 10 took its conversation with it, and 12 didn't come in at all. Left are item 11 without
  // ANNA, and the direct chat with BEN with one badge and one message.
  expect(look()).toEqual([[[BOAT, 'Item 11', [], [ME, BEN]]], [[0, 1, 1]]]);
});

test('when the others are hidden, or no longer, only what the user writes himself stays of the conversation', () => {
  // Changes nothing but the setting, in an item that the user doesn't administer.
  const hidden = (value: number) => item(30, { admin: 0, config: [{ name: 'isAnonymized', value }] });
  tree.updateTree({
    force: false,
    data: [items([newItem(30, { admin: 0 })]), chat(30, 0, [message(71), message(70)])],
  });
  const conversation = tree.messagesList.getMessages(30)!;
  // Written by the user and still under a temporary code, so it isn't one of the received messages
  // that get forgotten.
  conversation.addMessages([{ chatCode: 'temp_1', text: 'On its way', temporary: 'temp_1' }], true);
  conversation.tempMessage = 'A draft';
  const read = () => conversation.messages.map(({ chatCode, fromUserCode }) => [chatCode, fromUserCode]);
  // The items entry comes first, so 70 and 71 are forgotten before 71 arrives again under sender
  // 0. The other way round the new 71 would be lost as well.
  tree.updateTree({ force: false, data: [items([hidden(1)]), chat(30, 0, [message(71, 0)])] });
  expect(read()).toEqual([
    [71, 0],
    ['temp_1', ME],
  ]);
  tree.updateTree({ force: false, data: [items([hidden(1)])] });
  expect(read(), 'nothing else has changed').toHaveLength(2);
  // The setting flips back, so 71, which came under sender 0, goes as well.
  tree.updateTree({ force: false, data: [items([hidden(0)])] });
  expect(read()).toEqual([['temp_1', ME]]);
  expect([conversation.hasMore, conversation.tempMessage]).toEqual([true, 'A draft']);
});

test('the time of an answer is taken and confirmed without a word to the user, also an earlier one', () => {
  // The second answer carries the earlier time, and 4 has to replace 9.
  for (const sy_ts of [9, 4]) tree.updateTree({ force: false, data: [time(sy_ts)] });
  expect(tree.lastSyncTime).toBe(4);
  const receipt = { controller: 'controllerApp', action: 'send', url: 'sync', backgroundRequest: true };
  expect(send.mock.calls).toEqual([9, 4].map((sy_ts) => [{ ...receipt, params: { sy_ts } }]));
});

test('whoever deletes his account is offered no longer', () => {
  // Goes through both branches of setUser: the first call adds user 77, the second updates him,
  // which needs the mark that member() sets.
  const people = (entry: object) =>
    tree.updateTree({
      force: false,
      data: [{ code: 2, object: { modifiedObjects: [entry], deletedObjects: [], userGroups: {} } } as never],
    });
  const isOffered = (): boolean => tree.getUsers(true).some(({ userCode }) => userCode === 77);
  people({ ...member(77), deleted: 0 });
  expect(isOffered()).toBe(true);
  people({ ...member(77), deleted: 1 });
  expect(isOffered()).toBe(false);
});

test('the first load goes item by item, past one that is broken', async () => {
  // Item 10 is put in beforehand to show that initTree empties the tree.
  tree.updateTree({ force: false, data: [items([newItem(CAR)])] });
  const progress: unknown[] = [];
  const stop = App.addListener('ProgressChanged', (percent) => void progress.push(percent));
  const data = [items([newItem(BOAT), newItem(FLAT, { config: null }), newItem(13)]), time(20)];
  const isDone = new Promise((resolve) => tree.initTree({ force: true, data }, resolve));
  // With a callback the items are applied from message events, so none of them is in the tree yet
  // when initTree returns.
  expect([tree.getItems(), tree.lastSyncTime]).toEqual([[], undefined]);
  expect(await isDone).toBe(true);
  stop();
  expect(tree.getItems().map(({ itemCode }) => itemCode)).toEqual([BOAT, 13]);
  // Three items give 50 + 50 * done / 3, that is 50, 66.7, 83.3 and 100. The broken one counts as
  // a step like the others.
  expect(progress.map((percent) => Math.round(percent as number))).toEqual([50, 67, 83, 100]);
  expect(tree.lastSyncTime).toBe(20);
});

test('invitations and requests to join are announced, but not with the first load', () => {
  // The angle brackets have to reach the title of the note unaltered.
  const invitation = newItem(20, { userCode: ANNA, invitation_accepted: false, name: '<Tent>' });
  // The user's own open request stands beside BEN's and must not be announced to himself.
  const request = item(
    21,
    members([member(BEN, { request_accepted: false }), member(ME, { request_accepted: false })]),
  );
  const announced = (force: boolean, ...entries: ItemEntry[]): unknown[] => {
    showMessages.mockClear();
    tree.updateTree({ force, data: [items(entries)] });
    return showMessages.mock.calls.flatMap(([{ messages }]) =>
      messages.map(({ message: { title, msg }, config }: never) => [title, msg, config]),
    );
  };
  // This also makes item 21 known: join requests are looked for when an item is updated, not when
  // it is added. The invitation to 22 yields a note, but force holds it back.
  expect(announced(true, newItem(21), { ...invitation, itemCode: 22 })).toEqual([]);
  expect(announced(false, invitation, request)).toEqual([
    ['New item: <Tent>', 'You are invited to share it with User 2.', { msgType: 'newItem', code: 20 }],
    ['Item 21: new request', 'User 3 would like to join.', { msgType: 'newItem', code: 21 }],
  ]);
  // He waits as before, under another name.
  const renamed = item(21, members([member(BEN, { name: 'Benjamin', request_accepted: false })]));
  expect(announced(false, renamed)).toEqual([]);
  // Only administrators can let somebody in.
  const asked = item(21, { admin: 0, objectDirty: true, ...members([member(ANNA, { request_accepted: false })]) });
  // ANNA's request would be new, but the item's own fields are marked as changed and taken over
  // before the members are looked at, so the user is no administrator by then.
  expect(announced(false, asked)).toEqual([]);
  // Somebody who was removed and invited anew since the last answer keeps nothing of the item.
  announced(false, newItem(23, { userCode: ANNA, ...notes(note(1)) }));
  // The user was a member of 23 and by this entry no longer is, so setItem removes the item with
  // its note and adds it afresh as an invitation.
  const anew = item(23, { userCode: ANNA, invitation_accepted: false, ...members([member(ANNA)]) });
  expect(announced(false, anew)).toMatchObject([
    ['New item: Item 23', 'You are invited to share it with User 2.', { code: 23 }],
  ]);
  expect(tree.getItem(23)?.notes.objectNotes).toEqual([]);
});
