import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import { holdClock } from '../base/clock.ts';
import { markup } from '../base/markup.ts';
import { lookup } from '../base/registry.ts';
import { registerFake } from '../base/testing/registry-fake.ts';
import { App } from '../core/app.ts';
import { loadTexts } from '../core/testing/texts.ts';
import { Item } from '../model/item.ts';
import { User } from '../model/user.ts';
import type { InAppNote } from './in-app-notes.ts';
import './tree.ts';

const ME = 4;
const ANNA = 2;
const BEN = 3;
const CAR = 10;
const BOAT = 11;
const FLAT = 12;

const tree = lookup('TreeStore');
let notes: InAppNote[] = [];

beforeAll(() => {
  vi.stubEnv('TZ', 'Europe/Berlin');
  holdClock(new Date(2027, 0, 5, 12));
  loadTexts();
  Object.assign(App.config, { myUserCode: ME });
  registerFake('controllerInAppNotification', {
    showMessages: ({ messages }) => {
      notes = messages as InAppNote[];
    },
  });
  tree.addUser(new User(BEN, 'Ben'));
  tree.addUser(new User(ME, 'Mia'));
  for (const [itemCode, category] of [
    [CAR, 0],
    [BOAT, 2],
  ]) {
    const item = new Item({ itemCode });
    item.setConfig('category', category, true);
    tree.addItem(item);
  }
  const flat = new Item({ itemCode: FLAT });
  flat.setConfig('isBooking24h', 1, true);
  tree.addItem(flat);
});
afterAll(() => {
  vi.unstubAllEnvs();
  holdClock();
});

let chatCode = 0;

/** What is announced when an answer brings messages, given newest first. */
function receive(messages: object[], { itemCode = CAR, toUserCode = 1, badges = messages.length } = {}): InAppNote[] {
  chatCode += messages.length;
  const received = messages.map((message, index) => ({
    chatCode: chatCode - index,
    fromUserCode: ANNA,
    fromUserName: 'Anna',
    fromUserPicture: 'anna.jpg',
    text: '',
    createTime: '2027-01-05 10:30:00',
    ...message,
  }));
  const conversation = {
    itemCode,
    toUserCode,
    itemName: '<Van>',
    itemPicture: 'van 1.jpg',
    badges,
    messages: received,
  };
  const newMessages = { [`${itemCode}||${toUserCode}`]: conversation } as never;
  tree.updateTree({ force: false, data: [{ code: 3, object: { newMessages, key: chatCode } }] });
  return notes;
}

const read = ({ message: { title, msg } }: InAppNote): string[] => [title, msg].map((part) => markup`${part}`.html);
const record = (type: string, s: number, no: object): object => ({ type, v: 1, s, no });
const evening = { f: '202701051700', t: '202701051930' };
const noteChange = (status: number): object => ({
  type: 'itemNote',
  status,
  newNote: { noteCode: 4, title: 'Keys', info: 'In the hall' },
  oldNote: { title: 'Key', info: '' },
});

test.each<[title: string, msg: string, object: unknown, itemCode?: number]>([
  [
    'New booking @ <Van>',
    'Anna has booked from 05.01.27, 18:00 for 2 hours, 30 minutes, every week.',
    record('ib', -1, { ...evening, it: 12 }),
  ],
  ['Booking ended @ <Van>', 'Anna has booked from 05.01.27, 18:00 for 2 hours, 30 minutes.', record('ib', 2, evening)],
  [
    'Booking ended @ <Van>',
    'Anna has booked from 05.01.27, 18:00 for 0 min.',
    record('ib', 2, { ...evening, t: evening.f }),
  ],
  [
    'Booking ended @ <Van>',
    'Anna has ended Ben’s booking: 05.01.27, 18:00 to 05.01.27, 20:30',
    record('ib', 2, { ...evening, ac: BEN }),
  ],
  [
    'Booking changed @ <Van>',
    'Anna has changed a booking: 05.01.27, 18:00 to 05.01.27, 20:30, every week',
    record('ib', 0, { ...evening, it: 12 }),
  ],
  [
    'Booking deleted @ <Van>',
    'Anna has deleted a booking: 15.01.2027',
    record('ib', 1, { f: '202701142300', t: '202701152300' }),
    FLAT,
  ],
  [
    'Booking deleted @ <Van>',
    'Anna has deleted your booking: 05.01.27, 18:00 to 05.01.27, 20:30',
    record('ib', 1, { ...evening, ac: ME }),
  ],
  [
    'Blocked time removed @ <Van>',
    'Anna: 05.01.27, 18:00 to 05.01.27, 20:30',
    record('ib', 1, { ...evening, bt: 1, ac: ME }),
  ],
  ['<Van>: bookings start again at zero', '', record('ib', -1, { bt: 99 })],
  ['<Van>: new trip', 'Anna has added a trip: 1,234.50\u00a0km', record('im', -1, { d: 1234.5 })],
  [
    '<Van>: motor hours deleted',
    'Anna has deleted 2.00 motor hours (Lake)',
    record('im', 1, { d: 2, i: 'Lake' }),
    BOAT,
  ],
  [
    '<Van>: motor hours deleted',
    'Anna has deleted Ben’s entry: 2.00\u00a0h (Lake)',
    record('im', 1, { d: 2, i: 'Lake', ac: BEN }),
    BOAT,
  ],
  [
    '<Van>: trip deleted',
    'Anna has deleted your entry: 12.00\u00a0km (Lake)',
    record('im', 1, { d: 12, i: 'Lake', ac: ME }),
  ],
  ['<Van>: motor hours start again at zero', '', record('im', -1, { mt: 99 }), BOAT],
  ['<Van>: expense changed', 'Anna has changed an expense: 20.00 (no note)', record('ic', 0, { ct: 1, v: 20, s: [1] })],
  [
    '<Van>: new expense',
    'Anna has received 30.01 (Bottles)',
    record('ic', -1, { ct: 1, v: -30.01, s: [1], i: 'Bottles' }),
  ],
  ['<Van>: new expense', 'Ben has paid 20.00 (no note)', record('ic', -1, { ct: 1, v: 20, s: [1], ac: BEN })],
  [
    '<Van>: expense deleted',
    'Anna has deleted Ben’s entry: 20.00 (no note)',
    record('ic', 1, { ct: 1, v: 20, s: [1], ac: BEN }),
  ],
  ['<Van>: new payment', 'Anna has paid you 20.00 (Lent)', record('ic', -1, { ct: 2, v: 20, s: [ME], i: 'Lent' })],
  ['<Van>: new payment', 'Anna has paid 20.00 to Ben (Lent)', record('ic', -1, { ct: 2, v: 20, s: [BEN], i: 'Lent' })],
  [
    '<Van>: payment changed',
    'Anna has changed a payment to Ben: 20.00 (Lent)',
    record('ic', 0, { ct: 2, v: 20, s: [BEN], i: 'Lent' }),
  ],
  [
    '<Van>: payment deleted',
    'Anna has deleted a payment to Ben: 20.00 (no note)',
    record('ic', 1, { ct: 2, v: 20, s: [BEN] }),
  ],
  ['<Van>: balances settled', 'Anna has settled all balances.', { type: 'iba', v: 1 }],
  ['<Van>: new position', 'Anna has changed the position.', { type: 'itemLocation', v: 1, s: 0, no: {} }],
  ['<Van>: new note', 'Anna: Keys Info: In the hall', noteChange(-1)],
  ['<Van>: note changed', 'Anna: Key', noteChange(0)],
])('%s: %s', (title, msg, object, itemCode) => {
  App.config.localIdentifier = 'en-GB';
  const [note, ...others] = receive([{ object: JSON.stringify(object) }], { itemCode });
  expect(others).toEqual([]);
  expect(note?.message).toEqual({ title, msg, pic: '/kvi/item/small/van%201.jpg' });
  expect(note?.config).toEqual({ msgType: 'newItemMessage', code: itemCode ?? CAR });
});

test('a comment leads to its note', () => {
  const newNoteChat = { noteCode: 4, noteTitle: 'Keys', text: '', chatObject: 'chatPicture||a.jpg||0||1' };
  const [note] = receive([{ object: JSON.stringify({ type: 'itemNoteChat', newNoteChat }) }]);
  expect(note?.message.msg).toBe('Anna: sent a picture');
  expect(note?.config).toMatchObject({ itemMessageType: 'itemNoteChat', itemMessageCode: 4 });
});

test('what was said is told in its order, to whom it was said', () => {
  const said = [{ object: 'chatPicture||a.jpg||0||1' }, { text: '<b>\nhttps://korvalta.example/a' }];
  const words = ['&lt;b&gt; <br/>korvalta.example', 'sent a picture'];
  const toAll = receive(said);
  expect(toAll.map(read)).toEqual(words.map((msg) => ['&lt;Van&gt;: Anna writes', msg]));
  expect(toAll[0]).toMatchObject({ message: { pic: expect.stringContaining('van') }, config: { code: CAR } });
  const toMe = receive(said, { itemCode: 0, toUserCode: ANNA });
  expect(toMe.map(read)).toEqual(words.map((msg) => ['Message from Anna', msg]));
  expect(toMe[0]).toMatchObject({
    message: { pic: '/kvi/user/small/anna.jpg' },
    config: { msgType: 'newMessage', code: ANNA },
  });
});

test('only news of others are told, and only what this client knows', () => {
  const told = receive([
    { text: 'mine', fromUserCode: ME },
    { text: 'old', createTime: '2027-01-05 09:59:00' },
    { text: 'of no time', createTime: 'soon' },
    { object: 'itemPictures' },
    { object: '{"type":"weather","v":1}' },
    { object: '{"type":"ib","v":1,"s":7,"no":{"f":"202701051700","t":"202701051930"}}' },
    { text: 'new', createTime: '2027-01-05 10:01:00' },
  ]);
  expect(told.map(({ message: { msg } }) => String(msg))).toEqual(['new']);
  expect(receive([{ text: 'read on another device' }], { badges: 0 })).toEqual([]);
  const [hidden] = receive([{ object: JSON.stringify(record('ib', 2, evening)), fromUserCode: 0, fromUserName: '' }]);
  expect(hidden?.message.msg).toMatch(/^Someone has booked/);
});
