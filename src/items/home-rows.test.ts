/*
 * Checks the rows that createHomeRows builds from items and their newest messages, and how
 * getMessage words such a row. Messages and items are tied by the item code alone, so either can
 * be made first. Time zone and server difference are set before each test, because the expected
 * sorters depend on both, and are reset afterwards along with the shared store.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import '../net/tree.ts';
import { lookup } from '../base/registry.ts';
import { App } from '../core/app.ts';
import { loadTexts } from '../core/testing/texts.ts';
import { AppRes } from '../core/texts.ts';
import { Item, type ItemData } from '../model/item.ts';
import { Messages } from '../model/messages.ts';
import { User } from '../model/user.ts';
import { createHomeRows, type ItemRow } from './home-rows.ts';
import { getMessage } from './preview-line.ts';

const ME = 1;
const ANNA = 2;
const lang = {
  'app.demo.viewItem11.title': 'You have been invited',
  'request.pending': 'Request sent',
  'item.approval.status.2.statusText': 'Not approved',
};

beforeEach(() => {
  vi.stubEnv('TZ', 'Europe/Berlin');
  AppRes.load({ lang, langCode: 1, version: '1' });
  Object.assign(App.config, { myUserCode: ME, serverTimeDiff: 60_000 });
});
afterEach(() => {
  vi.unstubAllEnvs();
  lookup('TreeStore').clearAppData();
  App.config.serverTimeDiff = 0;
});

function createItem(itemCode: number, data: ItemData = {}, isApproved = 1): Item {
  const item = new Item({ itemCode, name: 'Van', invitation_accepted: true, request_accepted: true, ...data });
  item.setConfig('isApproved', isApproved, true);
  item.setModifyTime('2026-06-01 12:00:00 UTC');
  return item;
}

function write(itemCode: number, fromUserCode: number, createTime: string): void {
  const message = { chatCode: 1, fromUserCode, fromUserName: 'Anna', text: 'Hello', createTime };
  new Messages({ itemCode, messages: [message as never] });
}

/**
 * The cast holds while no row of buttons is added: none of these items has hasBookings set.
 */
const getRows = (...items: Item[]): ItemRow[] => createHomeRows(items) as ItemRow[];

test('rows are sorted by what was said last, on the clock of the device', () => {
  write(10, ANNA, '2026-06-11 09:30:00');
  write(11, ME, '2026-01-11 08:00:00');
  const rows = getRows(createItem(10), createItem(11), createItem(12));
  // 09:30 UTC is 11:30 in Berlin in June, and serverTimeDiff adds a minute: 11:31. In January the
  // zone adds only one hour, so 08:00 becomes 09:01. Item 12 has no message and takes its modify
  // time. The rows keep the order of the items; only the sorter tells which is newest.
  expect(rows.map(({ sorter, subName, lastMessageText }) => [sorter, subName, lastMessageText])).toEqual([
    ['2026-06-11 11:31:00', 'Anna', 'Hello'],
    ['2026-01-11 09:01:00', '', 'Hello'],
    ['2026-06-01 14:01:00', '', ''],
  ]);
});

test('a new member has the name that he has given himself, not that with which he came', () => {
  const joined = { chatCode: 1, fromUserCode: ANNA, fromUserName: 'anna.w', object: 'itemUserJoined' };
  new Messages({ itemCode: 10, messages: [joined] });
  // Builds the row anew at each call, which shows that the name is looked up then and not kept
  // from the message.
  const nameIn = () =>
    getRows(createItem(10)).map(({ subName, lastMessageUserName }) => [subName, lastMessageUserName]);
  expect(nameIn()).toEqual([['anna.w', 'anna.w']]);
  lookup('TreeStore').addUser(new User(ANNA, 'Anna Weber'));
  expect(nameIn()).toEqual([['Anna Weber', 'Anna Weber']]);
});

test.each([
  ['You have been invited', createItem(10, { invitation_accepted: false })],
  // Nobody can use it yet.
  ['You have been invited', createItem(10, { invitation_accepted: false }, 0)],
  ['Request sent', createItem(10, { request_accepted: false })],
  ['Not approved', createItem(10, {}, 2)],
])('what keeps the user from the item stands in place of the chat: %s', (text, item) => {
  // Without the obstacle, Anna's name and 'Hello' would stand in the row.
  write(10, ANNA, '2026-06-11 09:30:00');
  expect(getRows(item)).toMatchObject([{ lastMessageText: text, lastMessageObject: null, subName: '' }]);
});

test('an item that fails costs nobody the others', () => {
  const broken = createItem(10);
  // createRow asks for the badges, so the error arises in the middle of building this row.
  broken.getBadges = () => {
    throw new Error('broken');
  };
  expect(getRows(broken, createItem(11)).map(({ itemCode }) => itemCode)).toEqual([11]);
});

test('who has said something stands before it, with the colon of the language', () => {
  loadTexts(3);
  const { html } = getMessage({ itemCode: 10, subName: 'Anna Weber', lastMessageText: 'Salut' });
  // Only the wording counts here, so the tags are removed; the no-break space before the colon
  // belongs to the language.
  expect(html.replace(/<[^>]+>/g, '')).toBe('Anna Weber\u00a0: Salut');
});
