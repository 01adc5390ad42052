import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { holdClock } from '../base/clock.ts';
import { registerFake } from '../base/testing/registry-fake.ts';
import { App } from '../core/app.ts';
import { AppCodes } from '../core/codes.ts';
import { loadTexts } from '../core/testing/texts.ts';
import { decodeReferences } from '../core/texts.ts';
import { readChatEvent } from '../model/chat-event.ts';
import { Item } from '../model/item.ts';
import { drawEventCard, writeDistance } from './event-card.ts';

const ME = 5;
const ANNA = 6;
const GONE = 9;
const people = new Map([
  [ME, 'Mia'],
  [ANNA, 'Anna <b>'],
]);
const car = new Item({ itemCode: 1 });

beforeEach(() => {
  vi.stubEnv('TZ', 'Europe/Berlin');
  // A Friday
  holdClock(new Date(2026, 2, 27, 9));
  loadTexts();
  App.config.myUserCode = ME;
  AppCodes.setCurrencyCodes({ currencies: [{ code: 43, symbol: '€', exchange: 1 }] });
  car.setConfig('valueCurrency', 43, true);
  const getUser = (code: unknown) => people.has(Number(code)) && { name: people.get(Number(code)) };
  registerFake('TreeStore', { getUser, getItem: () => car });
});
afterEach(() => {
  vi.unstubAllEnvs();
  holdClock();
});

/** What a card says below its heading. */
function read(object: object): string | undefined {
  const event = readChatEvent(JSON.stringify(object));
  const card = event && drawEventCard(event, car, { name: 'Ben', time: new Date(2026, 2, 27, 8) });
  const words = card?.html.replace(/<[^>]+>/g, ' ').replace(/\s+/g, ' ');
  return words && decodeReferences(words).split('1 hour ago')[1]?.trim();
}

const booking = (s: number, no: object, more = {}): object => ({ type: 'ib', v: 1, s, no: { bt: 0, ...no }, ...more });
const cost = (s: number, no: object, more = {}): object => ({ type: 'ic', v: 1, s, no: { ct: 1, ...no }, ...more });
const past = { f: '202603260700', t: '202603261030', cp: 2, s: [ME] };

test.each<[what: string, card: string, object: object]>([
  ['a booking that is over has its price', 'Yesterday 08:00 – 11:30 3 h 30 min 7.00', booking(-1, past)],
  [
    'a longer booking says by how much',
    'Yesterday 08:00 – 11:30 3 h 30 min +1 h 30 min 7.00 +3.00',
    booking(0, past, { oo: { ...past, t: '202603260900' } }),
  ],
  [
    'a repeated one, and who has how many hours; whoever is unknown is only counted',
    'Tomorrow 08:00 – 10:00 2 h Repeats Every week Until No end You 2.00 h Anna <b> 12.00 h +2.00 More: 4',
    booking(
      -1,
      { f: '202603280700', t: '202603280900', it: 12, s: [ME] },
      { dc: { [ANNA]: { t: 12, d: 2 }, [ME]: { t: 2, d: 0 }, [GONE]: { t: 1, d: 0 } }, dcM: 3 },
    ),
  ],
  [
    'savings are told in percent',
    '100 € 60% -20%',
    cost(0, { v: 100, sa: 40, s: [ME, ANNA] }, { oo: { v: 100, sa: 20, s: [ME, ANNA] } }),
  ],
  [
    'a cost that is split by distance and time',
    '100 € 2 Split by distance and booked time You 30.00 km 2.00 h 25.00 Anna <b> 70.00 km 8.00 h 75.00',
    cost(
      -1,
      { v: 100, mo: true, bo: true, s: [ME, ANNA] },
      { dc: { [ANNA]: { tm: 70, tb: 8 }, [ME]: { tm: 30, tb: 2 } }, dcTM: 100, dcTB: 10 },
    ),
  ],
  ['a payment names who gets it', '20 € to Anna <b>', cost(-1, { ct: 2, v: 20, s: [ANNA] })],
  [
    'a changed one also who got it before',
    '20 € to Anna <b> Mia',
    cost(0, { ct: 2, v: 20, s: [ANNA] }, { oo: { v: 20, s: [ME] } }),
  ],
])('%s', (_what, card, object) => {
  expect(read(object)).toBe(card);
});

test.each([
  [26, 'Yesterday, 11:00', 'yesterday, 11:00'],
  [24, 'Tuesday, 11:00', 'Tuesday, 11:00'],
])('a word for a day is small after a name, a weekday keeps its capital (%i March)', (day, alone, afterName) => {
  const time = new Date(2026, 2, day, 11);
  expect([writeDistance(time), writeDistance(time, 'Ben')]).toEqual([alone, afterName]);
});
