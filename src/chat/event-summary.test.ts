/*
 * Checks how a stored chat event becomes one readable line. The helper summarize hands a source,
 * either JSON or the older form with bars, to ItemChatHelper.getChatItem, writes the resulting
 * item as markup and strips that down to plain words. Clock, time zone, texts, currency and items
 * are set before each test, so the expected lines can name days and amounts literally. One table
 * holds sources that give a line, the other those that give undefined, and the last test changes
 * the language.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { holdClock } from '../base/clock.ts';
import { markup } from '../base/markup.ts';
import { registerFake } from '../base/testing/registry-fake.ts';
import { App } from '../core/app.ts';
import { AppCodes } from '../core/codes.ts';
import { loadTexts } from '../core/testing/texts.ts';
import { decodeReferences } from '../core/texts.ts';
import { Item } from '../model/item.ts';
import { ItemChatHelper } from './chat-helper.ts';

const CAR = 1;
const BOAT = 2;
const FLAT = 3;

/**
 * Whatever stands beside itemCode becomes a setting of the item: a currency for the car, motor
 * hours instead of distance for the boat, booking by whole days for the flat.
 */
const items = new Map(
  [
    { itemCode: CAR, category: 0, valueCurrency: 43 },
    { itemCode: BOAT, category: 2, valueMovementUnit: 2 },
    { itemCode: FLAT, isBooking24h: 1 },
  ].map(({ itemCode, ...settings }) => {
    const item = new Item({ itemCode });
    for (const [name, value] of Object.entries(settings)) item.setConfig(name, value, true);
    return [itemCode, item];
  }),
);

beforeEach(() => {
  // The zone has to be set before the clock, because the Date below is read as local time: 9:00 in
  // Berlin is 8:00 universal time on that day.
  vi.stubEnv('TZ', 'Europe/Berlin');
  // A Friday
  holdClock(new Date(2026, 2, 27, 9));
  loadTexts();
  AppCodes.setCurrencyCodes({ currencies: [{ code: 43, symbol: '€', exchange: 1 }] });
  // The keys of the map are numbers, so a code that comes as a string is converted before the
  // lookup.
  registerFake('TreeStore', { getItem: (code) => items.get(Number(code)) });
});
afterEach(() => {
  vi.unstubAllEnvs();
  holdClock();
  // The last test sets this on the shared App.config, where it would outlive the test. The texts
  // need no such step, as they are loaded anew before each test.
  App.config.localIdentifier = '';
});

/** A line as it is read. */
function summarize(object: unknown, itemCode = CAR): string | undefined {
  // A string goes in unchanged, which lets a case pass the older form or broken JSON.
  const source = typeof object === 'string' ? object : JSON.stringify(object);
  const item = ItemChatHelper.getChatItem(source, 5, itemCode);
  if (!item) return undefined;
  const { html } = markup`${item.toMarkup()}`;
  // Tags are removed before references are decoded. The other way round, a bold tag that a user
  // typed himself would be taken for a real one and vanish from the line. The whitespace pattern
  // also matches the no-break space before a unit, so expected lines can use a plain one.
  return decodeReferences(html.replace(/<[^>]+>/g, ''))
    .replace(/\s+/g, ' ')
    .trim();
}

/**
 * The status s is -1 for added, 0 for changed, 1 for deleted and 2 for ended. A case can override
 * bt because its own fields are spread last, and an oo that is undefined is dropped by
 * JSON.stringify.
 */
const booking = (s: number, no: object, oo?: object): object => ({ type: 'ib', v: 1, s, no: { bt: 0, ...no }, oo });
const cost = (s: number, no: object, oo?: object): object => ({ type: 'ic', v: 1, s, no: { ct: 1, ...no }, oo });
const trip = (s: number, no: object): object => ({ type: 'im', v: 1, s, no: { mt: 0, ...no } });
/** Times of the cards are universal: here 18:00 to midnight. */
const evening = { f: '202603271700', t: '202603272300', s: [5, 6] };

// The expected line doubles as the name of the test. The flat is booked from 23:00 universal time
// on the 27th, which is local midnight, to 22:00 on the 30th, which is midnight again in summer
// time: 71 hours that must read as 3 days. The 3rd of April is written as a date, since it lies a
// week ahead and its weekday is also today's.
test.each<[string, unknown, number?]>([
  ['New booking (6 h) Today 18:00 <b>Lake</b>', booking(-1, { ...evening, i: '<b>Lake</b>' })],
  ['New booking (2 h 30 min) Tue 08:00', booking(-1, { f: '202603310600', t: '202603310830', s: 1 })],
  ['Booking changed (6 h) Today 18:00', booking(0, evening, { ...evening, t: '202603272100' })],
  ['Booking changed Today 18:00', booking(0, evening, evening)],
  ['Booking deleted Yesterday 18:00', booking(1, { f: '202603261700', t: '202603262300' })],
  ['Booking ended 3.4 08:00', booking(2, { f: '202604030600', t: '202604030800' })],
  // The clocks change on the 29th.
  ['New booking (3 days) Tomorrow', booking(-1, { f: '202603272300', t: '202603302200', s: [5] }), FLAT],
  ['Bookings start again at zero', { type: 'ib', v: 1, s: -1, no: { c: 8, bt: 99 } }],
  [
    'New booking (1 day, 2 h) Today 18:00 Two lines',
    'itemShare||8||-1||2026-03-27 18:00||2026-03-28 20:00||Two\nlines||0||',
  ],
  ['New expense 13 € 3 Diesel', cost(-1, { v: 12.6, s: [5, 6, 7], i: 'Diesel' })],
  ['Expense changed 12 € 4+1', cost(0, { v: '12.4', s: [4, 5, 6, 7] }, { v: 12.6, s: 3 })],
  ['Expense changed 12 €', cost(0, { v: 12.4, s: [5, 6] }, { v: 12.6, s: [6, 7] })],
  ['New payment 20 €', cost(-1, { ct: 2, v: 20, s: [6], r: 6 })],
  ['Expense deleted Kept', cost(1, { ct: 3, v: 20, s: [6], r: 0, i: 'Kept' })],
  ['Expenses start again at zero', cost(-1, { ct: 99, v: 0, s: [] })],
  ['New payment 1.235 € Lent', 'itemCosts||8||-1||1234.5||2026-03-27 18:00||Lent||6'],
  [
    'Expense changed 7 € 2+1',
    {
      type: 'itemCosts',
      status: '0',
      newCosts: { costType: 1, value: 7, split: [5, 6] },
      oldCosts: { value: 7, split: [5] },
    },
  ],
  ['Settle balances', { t: 'po', v: 1, ic: CAR }],
  ['New trip 121 km Lake', trip(-1, { d: 120.5, i: 'Lake' })],
  ['New trip 0,25 km Lake', trip(-1, { d: 0.25, i: 'Lake' })],
  ['Motor hours changed 2 h', trip(0, { d: 2 }), BOAT],
  ['Motor hours start again at zero', trip(-1, { mt: 99, d: 0 }), BOAT],
  ['Balances settled', { type: 'iba', v: 1, va: '202603271700' }],
  ['Position changed', 'itemLocation||52.5||13.4'],
  ['Note deleted', { type: 'itemNote', status: 1, newNote: { noteCode: 3, title: 'Keys', info: '' } }],
  ['New comment on a note', { type: 'itemNoteChat', newNoteChat: { noteCode: 3, noteTitle: 'Keys', text: 'Fine' } }],
])('%s', (line, object, itemCode) => {
  expect(summarize(object, itemCode)).toBe(line);
});

// Sources that can't be understood must give undefined and not throw, whether the kind is unknown,
// a required field is absent or the JSON breaks off.
test.each([
  ['a kind of a later version', { type: 'weather', v: 2 }],
  ['a form that a kind never had', { type: 'itemNote', v: 1, no: { title: 'Keys' } }],
  ['half an object', { type: 'ib', v: 1, s: -1, no: { bt: 0, f: '2026' } }],
  ['a change without its amount', cost(-1, { s: [5] })],
  ['an older text without its end', 'itemShare||8||-1||2026-03-27 18:00'],
  ['something else', '{"type":'],
  ['nothing', 'null'],
])('%s has no line', (_case, object) => {
  expect(summarize(object)).toBeUndefined();
});

test('speaks the language of the user and writes his numbers', () => {
  loadTexts(2);
  Object.assign(App.config, { localIdentifier: 'de-DE' });
  expect(summarize(cost(-1, { v: 1234.5, s: [5, 6] }))).toBe('Neue Ausgabe 1.235 € 2');
  expect(summarize(booking(-1, evening))).toBe('Neue Buchung (6 h) Heute 18:00');
});
