/*
 * Checks which requests the booking controller sends and what it reports back, without a server or
 * a screen. The controller comes from the registry, where its partners are replaced by fakes; the
 * one for `TreeStore` records each request in `sent` and answers at once with `reply`. Clock, user
 * and both variables are set anew before each test, so a test changes only what it's about. For
 * the trip offer, the tests catch the message and press its buttons by their position.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { holdClock } from '../base/clock.ts';
import { lookup } from '../base/registry.ts';
import { registerFake } from '../base/testing/registry-fake.ts';
import { App } from '../core/app.ts';
import type { InstructionMessage, MessageButton } from '../core/instruction-message.ts';
import { loadTexts } from '../core/testing/texts.ts';
import { ModelShares } from '../model/booking.ts';
import type { ClientAnswer } from '../net/request.ts';
import './booking-controller.ts';
import type { SaveBookingOptions } from './booking-controller.ts';
import { getInstantHours } from './instant-booking.ts';

interface Sent {
  action: string;
  itemCode: unknown;
  /**
   * Still the JSON text that goes out, so the tests parse it before comparing.
   */
  data: string;
  insertId?: string;
}

let sent: Sent[];
/**
 * Laid over a successful answer, so an empty object means success.
 */
let reply: Partial<ClientAnswer>;

beforeEach(() => {
  // The 52 seconds matter: ending a booking is expected to give 14:37, which shows that seconds
  // are cut off.
  holdClock(new Date('2024-06-15T14:37:52'));
  // The same user code as in `book`, and the one expected in `split` as the text '7'.
  Object.assign(App.config, { appStatus: 2, myUserCode: 7 });
  sent = [];
  reply = {};
  registerFake('TreeStore', {
    synchronize: ({ params, callbackFunction }) => {
      sent.push(params as unknown as Sent);
      // Called before `synchronize` returns, so the tests can check results without waiting.
      // `reply` is read only now, so a test may still change it after the setup.
      callbackFunction?.({ success: true, ...reply }, undefined, {});
    },
  });
});
afterEach(() => holdClock());

/**
 * Without a `shareCode` the record counts as new, which leads to an insert; `data` overrides
 * single fields.
 */
function book(data: object = {}): ModelShares {
  return new ModelShares({ userCode: 7, fromDate: '2024-06-15 10:00', toDate: '2024-06-15 18:00', ...data });
}

/**
 * `isGhost` is what makes the controller add `changeMode` and `formerDate` when such a booking is
 * saved.
 */
const occurrence = { shareCode: 3, seriesCode: 2, interval: 11, isGhost: true };

// Each row has a name, the call, the expected action and part of the expected data, which is keyed
// by item code. Fields that aren't listed are ignored, but array lengths count: two empty objects
// demand exactly two bookings.
test.each<[string, SaveBookingOptions['params'], string, object]>([
  ['a new one', { itemCode: 5, activeShare: book(), mode: 'save' }, 'insert', { 5: [{ shareCode: -1 }] }],
  [
    'one for several items',
    { itemCode: [5, 6], activeShare: book(), mode: 'save' },
    'insert',
    { 5: [{ split: ['7'] }], 6: [{ split: ['7'] }] },
  ],
  ['several', { itemCode: 5, activeShare: [book(), book()], mode: 'save' }, 'insert', { 5: [{}, {}] }],
  [
    'a change of one time of a series and all later ones',
    {
      itemCode: 5,
      activeShare: book(occurrence),
      compareShare: book({ ...occurrence, fromDate: '2024-06-12 10:00' }),
      mode: 'save',
      internalMode: 11,
    },
    'update',
    { 5: [{ shareCode: 3, changeMode: 11, interval: 11, formerDate: '2024-06-12 10:00' }] },
  ],
  [
    'one time of a series goes',
    { itemCode: 5, activeShare: book(occurrence), mode: 'delete', internalMode: 2 },
    'delete',
    { 5: [{ shareCode: 3, seriesCode: 2, deleteMode: 2, fromDate: '2024-06-15 10:00' }] },
  ],
  [
    'the use ends',
    { itemCode: 5, activeShare: book({ shareCode: 3 }), mode: 'endBooking' },
    'endBooking',
    { 5: [{ shareCode: 3, toDate: '2024-06-15 14:37' }] },
  ],
])('sends bookings: %s', (_, params, action, expected) => {
  let isDone = false;
  lookup('controllerCalendarForm').saveBooking({ params, callback: ({ success }) => (isDone = success) });
  const [request] = sent as [Sent];
  expect(isDone).toBe(true);
  expect(request.action).toBe(action);
  expect(request.itemCode).toEqual(params.itemCode);
  expect(JSON.parse(request.data)).toMatchObject(expected);
  // Only an insert may carry an id of its own; updates, deletions and endings must go without.
  expect(Boolean(request.insertId)).toBe(action === 'insert');
});

// The third column lists the item codes of each expected request. From 5, 216 and 6, the sample
// item 216 is taken out and one request for 5 and 6 remains; with status 0 nothing is sent, yet
// success is still reported.
test.each<[string, number | number[], unknown[], 0 | 2]>([
  ['it alone', 216, [], 2],
  ['it and others, which are booked', [5, 216, 6], [[5, 6]], 2],
  ['it and others before a log-in', [5, 216, 6], [], 0],
])(
  'the sample item isn’t booked, and the user reads why once, wherever he gets: %s',
  (_, itemCode, expected, appStatus) => {
    App.config.appStatus = appStatus;
    const showMessages = vi.fn();
    registerFake('controllerInstructions', { showMessages });
    const callback = vi.fn();
    lookup('controllerCalendarForm').save({ itemCode, data: book(), callback });
    expect(sent.map((request) => request.itemCode)).toEqual(expected);
    // Exactly one call, although the controller's `save` calls itself for the remaining items.
    expect(callback.mock.calls.map(([{ success }]) => success)).toEqual([true]);
    expect(showMessages.mock.calls).toMatchObject([[{ messages: [{ force: true }] }]]);
  },
);

// A negative number is a booking that has already begun. At 1.2 hours the next one starts at
// 15:49:52 and one hour is offered, at 1.05 hours it starts at 15:40:52 and nothing is.
test.each([
  [undefined, [8, 24]],
  [-1, []],
  [1.05, []],
  [1.2, [1]],
  [3.5, [3]],
  [9, [8]],
  [30, [8, 24]],
])('with the next booking in %s hours, the item can be booked at once for %j', (hours, expected) => {
  const next =
    hours === undefined ? undefined : { fromDate: new Date(Date.parse('2024-06-15T14:37:52') + hours * 3.6e6) };
  expect(getInstantHours(next)).toEqual(expected);
});

/**
 * Answers yes to `hasBookings` alone, so the item can be booked, but not by whole days.
 */
const isHourly = (name: string): boolean => name === 'hasBookings';

test('during a trip with an item that nobody books, no booking is offered', () => {
  const callback = vi.fn();
  registerFake('TreeStore', { getItem: () => ({ isOn: () => false, mayBook: () => true, getFirstShare: () => {} }) });
  lookup('controllerCalendarForm').createInstantBooking({ itemCode: 5, callback });
  expect(callback.mock.calls).toEqual([[false, 'notAvailable']]);
});

// The number counts the messages that come after the offer itself.
test.each([
  ['booked', {}, 0],
  ['refused without a word', { success: false }, 1],
  ['refused with a reason', { success: false, serverMessages: [{ title: { text: 'No' }, text: 'Taken' }] }, 0],
])('whoever books during a trip is told when that fails: %s', (_, answer, messages) => {
  const told: InstructionMessage[] = [];
  registerFake('controllerInstructions', { showMessages: ({ messages: shown }) => told.push(...[shown].flat()) });
  // Spreads the fake from the setup, so that `synchronize` still records; only `getItem` is
  // replaced.
  registerFake('TreeStore', {
    ...lookup('TreeStore'),
    getItem: () => ({ isOn: isHourly, mayBook: () => true, getFirstShare: () => {} }),
  });
  reply = answer;
  lookup('controllerCalendarForm').createInstantBooking({ itemCode: 5 });
  // `pop` takes the offer out of `told` before its first button is pressed, so what is left comes
  // from the answer.
  [told.pop()?.buttonConfig].flat()[0]?.callback?.(undefined as never);
  expect(sent).toHaveLength(1);
  expect(told).toHaveLength(messages);
});

test.each([
  ['free', [], ['Today']],
  ['taken', [book()], []],
])(
  'during a trip with an item that is booked by whole days, today is offered when it is %s',
  (_, blocked, expected) => {
    // The button labels are compared as words, so the texts must be there.
    loadTexts();
    let buttons: MessageButton[] = [];
    registerFake('controllerInstructions', {
      showMessages: ({ messages }) => {
        buttons = [([messages].flat()[0] as InstructionMessage).buttonConfig].flat() as MessageButton[];
      },
    });
    const shares = { store: { checkAvailability: () => ({ blocked }) } };
    registerFake('TreeStore', {
      ...lookup('TreeStore'),
      getItem: () => ({ isOn: () => true, mayBook: () => true, shares }),
    });
    lookup('controllerCalendarForm').createInstantBooking({ itemCode: 5 });
    // The last two buttons are another time and no thanks; those before them are the offered
    // periods.
    expect(buttons.slice(0, -2).map(({ text }) => text)).toEqual(expected);
    // When the day is taken, no message is shown, `buttons` stays empty and this does nothing.
    buttons[0]?.callback?.(undefined as never);
    const today = { fromDate: '2024-06-15 00:00', toDate: '2024-06-16 00:00' };
    // One request for each expected label, hence none when the day is taken.
    expect(sent.map(({ data }) => JSON.parse(data))).toMatchObject(expected.map(() => ({ 5: [today] })));
  },
);

test('whoever chooses another time during a trip comes back to where he was once he has booked', () => {
  const shown = { view: 'panelItemPosition', config: { viewConfig: {} } };
  let buttons: MessageButton[] = [];
  registerFake('controllerInstructions', {
    showMessages: ({ messages }) => {
      buttons = [([messages].flat()[0] as InstructionMessage).buttonConfig].flat() as MessageButton[];
    },
  });
  registerFake('TreeStore', { getItem: () => ({ isOn: isHourly, mayBook: () => true, getFirstShare: () => {} }) });
  registerFake('viewport', { getActiveView: () => ({ getHistory: () => shown }) });
  const controller = lookup('controllerCalendarForm');
  // Replaced, so that no calendar opens and the options can be read from the call.
  const picker = vi.spyOn(controller, 'showNewDateTimePicker').mockReturnValue();
  controller.createInstantBooking({ itemCode: 5 });
  // The second button from the end leads to the choice of another time.
  buttons.at(-2)?.callback?.(undefined as never);
  expect(picker.mock.calls[0]?.[0].onAfterBooking).toEqual(shown);
});
