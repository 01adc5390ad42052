/*
 * Checks what searchEverything finds in items, their records, their chats and people, and how
 * searchPeriod tells free items from taken ones. Most tests load a tree through initTree, search
 * it and compare each row as one line of text, so that kind, author, wording and order are checked
 * together. Texts and the user's own code are set before each test, and the shared store is
 * cleared after it.
 */
import { afterEach, beforeEach, expect, test } from 'vitest';
import '../net/tree.ts';
import { lookup } from '../base/registry.ts';
import { App } from '../core/app.ts';
import type { ItemEntry, SyncEnvelope } from '../core/protocol.ts';
import { loadTexts } from '../core/testing/texts.ts';
import { stores } from '../model/list-stores.ts';
import { Messages } from '../model/messages.ts';
import { searchEverything } from './home-search.ts';
import { searchPeriod } from './item-search.ts';

const ME = 1;
const ANNA = 2;

beforeEach(() => {
  loadTexts();
  App.config.myUserCode = ME;
});
afterEach(() => lookup('TreeStore').clearAppData());

/**
 * Tests lay their own fields over this item. A nested value replaces the whole one: config: []
 * takes away hasBookings and isApproved together.
 */
const EMPTY = {
  itemCode: 10,
  name: 'Van',
  info: '',
  invitation_accepted: true,
  request_accepted: true,
  objectDirty: true,
  config: [
    { name: 'hasBookings', value: 1 },
    { name: 'isApproved', value: 1 },
  ],
  users: { modifiedObjects: [] },
};
const PEOPLE = [{ userCode: ANNA, name: 'Anna', picture: null, online: 0, deleted: 0, objectDirty: true }];

/**
 * Anna is loaded with every call, so a searched word that occurs in her name can bring up her row
 * as well.
 */
function load(...items: object[]): void {
  const modifiedObjects = items.map((item) => ({ ...EMPTY, ...item }) as unknown as ItemEntry);
  lookup('TreeStore').initTree({
    force: true,
    data: [
      { code: 2, object: { modifiedObjects: PEOPLE, deletedObjects: [], userGroups: {} } },
      { code: 1, object: { modifiedObjects, deletedObjects: [] } },
    ] as SyncEnvelope['data'],
  });
}

/** Each row as its kind, its author and its second line, with marks around what was found. */
function search(searched: string): string[] {
  // Spreading reads the result to its end, whereas the list takes it page by page. A person has no
  // second line, so the name stands there.
  return [...searchEverything(searched)].map((row) => {
    const line = 'userCode' in row ? row.name : `${row.subName ?? ''}|${row.lastMessageTextPrepared.html}`;
    // Opening and closing tags both become an underscore, so a marked 'lake' reads '_lake_'.
    return `${row.group.id} ${line.replace(/<\/?strong[^>]*>/g, '_')}`;
  });
}

/**
 * Day 0 is 10 June, so time(3) gives '2026-06-13 12:00:00 UTC'.
 */
const time = (day: number): string => `2026-06-${10 + day} 12:00:00 UTC`;
const costs = (...objectCosts: object[]) => ({ costs: { objectDirty: true, objectCosts } });

test('everything is found, kind by kind, the newest first', () => {
  const object = { objectDirty: true };
  load({
    info: 'By the lake',
    notes: {
      ...object,
      objectNotes: [
        { noteCode: 1, title: 'Lake', info: 'Quiet places', userCode: ME, createTime: time(1) },
        {
          noteCode: 2,
          title: 'Keys',
          info: 'In the hall',
          userCode: ME,
          createTime: time(2),
          noteChat: {
            objectNotes: [{ itemNoteChatCode: 5, text: 'Not at the lake?', fromUserCode: ANNA, createTime: time(3) }],
          },
        },
        { noteCode: 3, title: 'Map of the lake', info: '', userCode: ME, createTime: time(0) },
      ],
    },
    ...costs(
      { costsCode: 1, userCode: ME, value: 24, info: 'Ferry across the lake', costType: 1, createTime: time(1) },
      { costsCode: 2, userCode: ANNA, value: 3.5, info: 'Ice at the lake', costType: 1, createTime: time(2) },
    ),
    location: {
      objectDirty: false,
      objectMovement: {
        ...object,
        object: [{ movementCode: 1, userCode: ME, distance: 12, info: 'Lake and back', createTime: time(1) }],
      },
    },
    shares: {
      ...object,
      object: [{ shareCode: 1, userCode: ANNA, fromDate: time(1), toDate: time(3), info: 'Lake', createTime: time(1) }],
    },
  });
  const messages = [
    {
      chatCode: 9,
      fromUserCode: ANNA,
      fromUserName: 'Anna',
      text: 'The lake is cold',
      createTime: '2026-06-11 09:30:00',
    },
  ];
  // The second message has no text and must not add a row.
  new Messages({ itemCode: 10, messages: [...messages, { chatCode: 8, text: '', createTime: '2026-06-11 09:00:00' }] });
  // Within a kind the newest is first: the cost of time(2) stands before that of time(1). What the
  // user wrote himself has nothing before the bar. The note 'Keys' doesn't appear, since only its
  // chat has the word, and the booking from time(1) to time(3) counts as 2 days.
  expect(search('lake')).toEqual([
    'item |By the _lake_',
    'notechat Anna|Not at the _lake_?',
    'note |_Lake_: Quiet places',
    'note |Map of the _lake_',
    'cost Anna|Ice at the _lake_, 3.50',
    'cost |Ferry across the _lake_, 24.00',
    'movement |_Lake_ and back, 12.00\u00a0km',
    'booking Anna|_Lake_ (2 days)',
    'chat Anna|The _lake_ is cold',
  ]);
});

// Each case gives the rule, the searched text, the fields laid over EMPTY and the one expected
// line, or undefined where nothing may be found. '24,50' with a comma finds the amount shown as
// 24.50, though without marks.
test.each([
  [
    'of an item without a description, name and tags are shown',
    'boat',
    { name: 'Boat', tag1: 'sail', tag2: null },
    'item |_Boat_  sail    ',
  ],
  ['what isn’t there is no text', 'null', { tag1: null }, undefined],
  [
    'a description is shown whole when the name was found',
    'camper',
    { name: `The old ${'c'.repeat(40)} camper`, info: 'Four seats, two beds' },
    'item |Four seats, two beds',
  ],
  ['signs mean themselves', '(', costs({ costsCode: 1, value: 1, info: 'a (b', costType: 1 }), 'cost |a _(_b, 1.00'],
  [
    'amounts are found as they are written',
    '24,50',
    costs({ costsCode: 1, value: 24.5, info: '', costType: 1 }),
    'cost |24.50',
  ],
  [
    'what recurs says how often',
    'rent',
    {
      costs: {
        objectDirty: true,
        objectInterval: [{ costsIntervalCode: 3, interval: 1, value: 5, info: 'Rent', costType: 1 }],
      },
    },
    'cost |_Rent_, 5.00 (Every month)',
  ],
  ['the end of a balance period is no expense', '0', costs({ costsCode: 1, value: 0, costType: 99 }), undefined],
  ['people', 'ann', {}, 'user Anna'],
])('%s', (_rule, searched, item, expected) => {
  load(item);
  // Comparing the whole list also rules out further rows, such as a second hit in the same item.
  expect(search(searched)).toEqual(expected ? [expected] : []);
});

test('people stand from A to Z, however many pages there are', () => {
  // 7 and 60 have no common factor, so each number from 0 to 59 comes up once but out of order:
  // index 9 gives 63 % 60, which is 3. Two digits make the order of the texts that of the numbers.
  const names = Array.from({ length: 60 }, (_, index) => `Ann ${String((index * 7) % 60).padStart(2, '0')}`);
  const modifiedObjects = names.map((name, index) => ({ ...PEOPLE[0]!, userCode: 100 + index, name }));
  const object = { modifiedObjects, deletedObjects: [], userGroups: {} };
  lookup('TreeStore').initTree({ force: true, data: [{ code: 2, object }] as unknown as SyncEnvelope['data'] });
  const list = stores.MessagesList;
  list.initData(undefined, searchEverything('ann'));
  // The store holds only the pages asked for so far, so all must be fetched before the order can
  // be compared.
  while (list.hasMore) list.nextPage();
  expect(list.records.map(({ data }) => data.name)).toEqual(names.sort());
});

test('a change of the item is found at once', () => {
  load(costs({ costsCode: 1, value: 1, info: 'Diesel', costType: 1 }));
  // This search has to come before the change; otherwise the test couldn't show whether a later
  // search still answers from the old costs.
  expect(search('diesel')).toHaveLength(1);
  lookup('TreeStore')
    .getItems()[0]!
    .setCosts({ objectDirty: true, objectCosts: [], objectInterval: [] } as never);
  expect(search('diesel')).toEqual([]);
});

test('in a period, items are free or not; those that the user can’t book don’t count', () => {
  // The booking runs from noon on 11 June to noon on 13 June and thus encloses the period asked
  // for below.
  const shares = { objectDirty: true, object: [{ shareCode: 1, userCode: ANNA, fromDate: time(1), toDate: time(3) }] };
  load(
    { shares },
    { itemCode: 11, shares: { objectDirty: true, object: [] } },
    { itemCode: 12, config: [] },
    { itemCode: 13, invitation_accepted: false },
  );
  const period = { from: new Date('2026-06-12T12:00Z'), to: new Date('2026-06-12T13:00Z') };
  // An item that doesn't count yields an empty result, which flatMap drops: item 12 lacks
  // hasBookings, and the invitation to item 13 isn't accepted.
  const rows = lookup('TreeStore')
    .getItems()
    .flatMap((item) => searchPeriod(item, period));
  expect(rows.map(({ group }) => `${group.id} ${group.code}`)).toEqual(['notAvailable 10', 'available 11']);
});
