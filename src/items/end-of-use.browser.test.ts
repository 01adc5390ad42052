/*
 * Drives the question at the end of an item's use in a real browser, from ticking rows to the
 * request that leaves the client. The mock `send` is registered as `controllerApp`, so a test
 * reads the request from the mock's last call and plays the server by calling its
 * `callbackFunction`. What the user's decision came to is read from `done`. The document, the
 * message queue and the mocks are shared, so they are emptied after each test. Drawing is
 * asynchronous, which is why many checks wait in `until`.
 */
import { afterEach, beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { setRecords } from '../model/testing/records.ts';
import '../core/screen-services.ts';
import '../net/tree.ts';
import '../shell/instruction-queue.ts';
import { userEvent } from 'vitest/browser';
import { holdClock } from '../base/clock.ts';
import { lookup } from '../base/registry.ts';
import { registerFake } from '../base/testing/registry-fake.ts';
import { until } from '../base/testing/until.ts';
import { App } from '../core/app.ts';
import { useDevice } from '../core/device/device.ts';
import { FakeDevice } from '../core/testing/fake-device.ts';
import { loadTexts } from '../core/testing/texts.ts';
import type { ModelShares } from '../model/booking.ts';
import { Item } from '../model/item.ts';
import { utc } from '../model/testing/item.ts';
import type { ServerRequest } from '../net/request.ts';
import './end-of-use.ts';
import { getItemOptions } from './use-options.ts';

const ME = 1;
const ANNA = 2;
const BEN = 3;
const HOUR = 3_600_000;
const CAR = 1;
const send = vi.fn<(request: ServerRequest) => undefined>();
const done = vi.fn();

beforeEach(() => {
  loadTexts();
  App.config.myUserCode = ME;
  registerFake('controllerApp', { send });
  // The middle entry has no text and gets no row, but it still takes up an index: the other two
  // are sent as `checkList0` and `checkList2`. The tag in the first text has to appear as plain
  // characters.
  const list = [{ text: 'Close the <b>hatch</b>' }, {} as never, { text: 'Lock it' }];
  lookup('TreeStore').checkLists = { 7: { id: 7, name: 'After use', list } };
});
afterEach(async () => {
  // Closes what a test left open. The next line waits until it has left the document, as `find`
  // would otherwise count old rows in the next test. The mocks are cleared last, so that a call
  // made during closing doesn't count there either.
  lookup('controllerInstructions').abort();
  await until(() => expect(document.querySelector('.endOfUse')).toBeNull());
  vi.clearAllMocks();
});

/**
 * Makes an item with one booking of the user. The times are hours from now: the default began two
 * hours ago and ends in one hour. `settings` go over the item's defaults and `own` over the fields
 * of the booking.
 */
function makeItem(settings: Record<string, unknown>, [from, to] = [-2, 1], own = {}): Item {
  const item = new Item({ itemCode: 10, userCode: ME, name: 'Van', request_accepted: true, invitation_accepted: true });
  const all = {
    isApproved: 1,
    hasBookings: 1,
    hasLocation: 1,
    hasLocationUserChange: 0,
    hasMovement: 1,
    category: CAR,
    ...settings,
  };
  for (const [name, value] of Object.entries(all)) item.setConfig(name, value, true);
  const times = { fromDate: utc(Date.now() + from * HOUR), toDate: utc(Date.now() + to * HOUR) };
  const booking = { shareCode: 5, userCode: ME, bookingType: 0, interval: 0, closeTime: null, ...times, ...own };
  setRecords(item, { bookings: [booking] });
  return item;
}

/**
 * Searches anew at each call and returns a plain array, so a check inside `until` sees the rows as
 * they are at that moment.
 */
const find = <El extends HTMLElement>(selector: string): El[] => [
  ...document.querySelectorAll<El>(`.endOfUse ${selector}`),
];
/**
 * The first button confirms. The second one, used further down as `[1]`, declines.
 */
const okButton = (): HTMLElement => find('.kv-button')[0]!;
/**
 * The chosen options travel as a JSON string in the parameter `o`. This reads the latest request,
 * so it fails if none was sent.
 */
const sentOptions = (): unknown => JSON.parse(String(send.mock.lastCall![0].params?.o));

/**
 * Waits until there is exactly one field. `fill` replaces what stands in it, so a second call with
 * 525 gives 525, not 512525, and an empty string clears the field.
 */
async function type(amount: string): Promise<void> {
  await until(() => expect(find('input')).toHaveLength(1));
  await userEvent.fill(find('input')[0]!, amount);
}

test('a booking ends only when its whole check list is ticked', async () => {
  lookup('itemOptions').showItemOptions({ item: makeItem({ checkList: 7 }), mode: 'endbook', callback: done });
  // One row for the booking and two for the list entries that have a text. The booking is sent
  // without having been clicked, so it is ticked from the start.
  await until(() => expect(find('.x-list-item')).toHaveLength(3));
  expect(find('.x-list-item')[1]!.textContent).toContain('<b>hatch</b>');
  await userEvent.click(find('.x-list-item')[1]!);
  await userEvent.click(okButton());
  // Just the entry that was left out is marked, and nothing is sent before it is ticked.
  await until(() => expect(find('.alertText').map((el) => el.textContent)).toEqual(['Please tick this first.']));
  expect(send).not.toHaveBeenCalled();

  await userEvent.click(find('.x-list-item')[2]!);
  await userEvent.click(okButton());
  await until(() => expect(send).toHaveBeenCalledOnce());
  // The 5 is the `shareCode` that `makeItem` gives the booking.
  expect(sentOptions()).toEqual({ booking: { c: 5 }, checkList0: {}, checkList2: {} });
  send.mock.lastCall![0].callbackFunction?.({ success: true }, undefined, {});
  await until(() => expect(find('input')).toHaveLength(0));
  expect(done.mock.calls).toEqual([[true, expect.objectContaining({ success: true }), expect.anything()]]);
});

// `d` is in kilometres: 10 miles make 16.0934. With a meter it is the difference, 512 - 500 = 12,
// and the reading goes along. 500 - 500 leaves no distance, so the booking ends without a
// `movement`.
test.each<[string, Record<string, unknown>, string, object | undefined]>([
  ['in miles', { valueMovementUnit: 1 }, '10', { d: expect.closeTo(16.0934, 3) }],
  ['by the meter', { hasMovementCounter: 1, valueMovementCounter: 500 }, '512', { d: 12, reading: 512 }],
  ['by a meter that shows no more than before', { hasMovementCounter: 1, valueMovementCounter: 500 }, '500', undefined],
])('a distance is typed %s', async (_case, settings, typed, movement) => {
  lookup('itemOptions').showItemOptions({ item: makeItem(settings), mode: 'endbook' });
  await type(typed);
  await until(() => expect(find('.distanceEntry.selected')).toHaveLength(movement ? 1 : 0));
  await userEvent.click(okButton());
  await until(() => expect(send).toHaveBeenCalledOnce());
  expect(sentOptions()).toEqual({ booking: { c: 5 }, ...(movement && { movement }) });
  send.mock.lastCall![0].callbackFunction?.({ success: true }, undefined, {});
});

// The second case has a number instead of coordinates, which makes the fake device refuse. The
// booking has to end all the same, just without a `position`.
test.each([
  ['goes along, though nobody was asked for it before', { latitude: 54.5, longitude: 10.2 }, [54.5, 10.2]],
  ['stays away when it is refused, and the user is told', 1, undefined],
])('the position %s', async (_case, position, latLng) => {
  // Nothing that an earlier test stored in the browser may influence how the position is asked
  // for.
  localStorage.clear();
  const phone = new FakeDevice();
  phone.position = position;
  useDevice(phone);
  // As a change of the screen does.
  const callback = (): void => lookup('controllerInstructions').abort();
  lookup('itemOptions').showItemOptions({ item: makeItem({ hasLocationUserChange: 1 }), mode: 'endbook', callback });
  await until(() => expect(find('.x-list-item')).toHaveLength(2));
  // The first row is the position. The booking below it is ticked already, so both end up in the
  // request.
  await userEvent.click(find('.x-list-item')[0]!);
  await userEvent.click(okButton());
  await until(() => expect(send).toHaveBeenCalledOnce());
  const [lat, lng] = latLng ?? [];
  expect(sentOptions()).toEqual({ booking: { c: 5 }, ...(latLng && { position: { latLng: { lat, lng } } }) });
  send.mock.lastCall![0].callbackFunction?.({ success: true }, undefined, {});
  await until(() => expect(find('.x-list-item')).toHaveLength(0));
  const told = latLng ? 0 : 1;
  // The `callback` has aborted the messages by now, and the note about the refused position has to
  // outlive that. So one overlay is left after a refusal and none otherwise.
  await until(() => expect(document.querySelectorAll('#instructionsMask > .ux-floating-overlay')).toHaveLength(told));
});

// The two points lie 0.02 degrees of latitude apart, about 2.2 km. That is within an accuracy of
// 5000 m, where the trip's point wins, and far beyond one of 10 m, where the device wins.
test.each([
  ['the trip’s last point is, when the device knows its own only roughly', 5000, 54.5],
  ['the device is, when it knows better', 10, 54.52],
])('an item stands where %s', async (_case, accuracy, lat) => {
  const phone = new FakeDevice();
  const coords = { latitude: 54.52, longitude: 10.2, accuracy };
  // Replaces the method of the fake to be able to give an accuracy. Just `coords` is filled in,
  // hence the cast.
  phone.getPosition = async () => ({ coords }) as GeolocationPosition;
  useDevice(phone);
  const item = makeItem({ hasLocationUserChange: 1 });
  item.startTracking(54.5, 10.2, 7);
  lookup('itemOptions').showItemOptions({ item, mode: 'endbook' });
  await until(() => expect(find('.x-list-item')).toHaveLength(3));
  // The recorded trip adds a third row, so the position is found by its text instead of its place.
  await userEvent.click(find('.x-list-item').find(({ textContent }) => textContent.includes('Save position'))!);
  await userEvent.click(okButton());
  await until(() => expect(send).toHaveBeenCalledOnce());
  expect(sentOptions()).toMatchObject({ position: { latLng: { lat, lng: 10.2 } } });
  send.mock.lastCall![0].callbackFunction?.({ success: true }, undefined, {});
});

test('whoever closes the question while his position is looked for ends nothing', async () => {
  const phone = new FakeDevice();
  let findPosition = (_position: GeolocationPosition): void => {};
  // Keeps the search for the position open until the test calls `findPosition`, which leaves time
  // to close the question in between.
  phone.getPosition = () => new Promise((resolve) => (findPosition = resolve));
  useDevice(phone);
  lookup('itemOptions').showItemOptions({
    item: makeItem({ hasLocationUserChange: 1 }),
    mode: 'endbook',
    callback: done,
  });
  await until(() => expect(find('.x-list-item')).toHaveLength(2));
  await userEvent.click(find('.x-list-item')[0]!);
  await userEvent.click(okButton());
  lookup('controllerInstructions').hideShownMessage();
  await until(() => expect(done).toHaveBeenCalledOnce());
  findPosition({ coords: { latitude: 54, longitude: 10 } } as GeolocationPosition);
  // Lets the promise callbacks that wait for the position run first. Without this pause, `send`
  // would be unused simply because nothing had happened yet.
  await new Promise((resolve) => setTimeout(resolve));
  expect(send).not.toHaveBeenCalled();
});

test('a trip that goes on while its end is chosen is shown as far as it has come', async () => {
  const item = makeItem({});
  item.startTracking(52.5, 13.4, 7);
  lookup('itemOptions').showItemOptions({ item });
  await until(() => expect(find('.selected')[0]?.textContent).toContain('0.00 km'));
  // The question is open already, so the row has to follow the trip: 1110 m more turn 0.00 km into
  // 1.11 km.
  item.addTrack({ coords: { latitude: 52.51, longitude: 13.4 }, distanceDelta: 1110 });
  await until(() => expect(find('.selected')[0]?.textContent).toContain('1.11 km'));
});

test('a recorded trip costs what is kept of it', () => {
  const item = makeItem({ hasPricePer: 1, valuePricePerDistance: 5, valuePricePerReceiver: [ANNA] });
  item.startTracking(52.5, 13.4, 7);
  item.addTrack({ coords: { latitude: 52.53, longitude: 13.4 }, distanceDelta: 3224 });
  const [trip] = getItemOptions(item).options;
  // The price follows the rounded distance: 3.22 km at 5 make 16.10, whereas the full 3224 m would
  // make 16.12. The metres themselves stay exact.
  expect(trip).toMatchObject({ value: '3.22 km', price: expect.closeTo(16.1, 6), distanceInMeter: 3224 });
});

test('whoever ends his use of an item that was locked meanwhile is only offered what he can still do', () => {
  const item = makeItem({ hasLocationUserChange: 1, isLocked: 1 });
  // The settings would allow a position and a distance as well, but for the locked item the
  // booking alone is left.
  expect(getItemOptions(item).options.map(({ id }) => id)).toEqual(['booking']);
});

test('a trip that another device records ends, too, when its driver doesn’t keep it', async () => {
  // The booking starts in three hours, so none is running and the trip is all there is to end.
  const item = makeItem({ hasLocationUserChange: 1 }, [3, 4]);
  const trip = { userCode: ME, movementCode: 7, status: 10 as const };
  item.tracking.mirror({ ...trip, distance: 3.1 });
  lookup('itemOptions').showItemOptions({ item, callback: done });
  await until(() => expect(find('.selected')[0]?.textContent).toContain('3.10 km'));
  item.tracking.mirror({ ...trip, distance: 4 });
  await until(() => expect(find('.selected')[0]?.textContent).toContain('4.00 km'));
  // The trip is ticked from the start, so this click takes the tick away. That is what `save: 0`
  // in the request stands for.
  await userEvent.click(find('.x-list-item')[0]!);
  await userEvent.click(okButton());
  await until(() => expect(send).toHaveBeenCalledOnce());
  const [{ params, callbackFunction }] = send.mock.lastCall!;
  expect(params).toMatchObject({ action: 'finishTracking', movementCode: 7, distance: '4.00', save: 0 });
  callbackFunction?.({ success: true }, undefined, {});
  // The answer to the first request sets off a second one, with empty options as neither booking
  // nor position was chosen. `done` has to wait for the answer to that one.
  expect([send.mock.calls.length, sentOptions(), done.mock.calls.length]).toEqual([2, {}, 0]);
  send.mock.lastCall![0].callbackFunction?.({ success: true }, undefined, {});
  expect(done).toHaveBeenCalledOnce();
});

test('a trip that he has begun on another device since he was asked goes on', async () => {
  const item = makeItem({});
  lookup('itemOptions').showItemOptions({ item, mode: 'endbook' });
  await until(() => expect(find('.x-list-item')).toHaveLength(1));
  // The trip appears after the question was drawn with its single row, so the user was not asked
  // about it. One request goes out, and it names just the booking.
  item.tracking.mirror({ userCode: ME, movementCode: 7, status: 10, distance: 3.1 });
  await userEvent.click(okButton());
  await until(() => expect(send).toHaveBeenCalledOnce());
  expect(sentOptions()).toEqual({ booking: { c: 5 } });
  send.mock.lastCall![0].callbackFunction?.({ success: true }, undefined, {});
});

test('whoever ends his use while somebody else’s trip runs enters his own way', async () => {
  const item = makeItem({ hasMovementCounter: 1, valueMovementCounter: 500 });
  // The trip belongs to another user, so it is not offered as a row. The field stays for the way
  // of the one who ends his booking.
  item.tracking.mirror({ userCode: ANNA, movementCode: 7, status: 10, distance: 3.1 });
  lookup('itemOptions').showItemOptions({ item, mode: 'endbook' });
  await type('512');
  expect(find('.x-list-item').map(({ textContent }) => textContent)).toEqual([expect.stringContaining('End booking')]);
  await userEvent.click(okButton());
  await until(() => expect(send).toHaveBeenCalledOnce());
  expect(sentOptions()).toEqual({ booking: { c: 5 }, movement: { d: 12, reading: 512 } });
  send.mock.lastCall![0].callbackFunction?.({ success: true }, undefined, {});
});

test('after a lost answer the user decides whether the same end is sent again', async () => {
  lookup('itemOptions').showItemOptions({ item: makeItem({}), mode: 'endbook', callback: done });
  await type('10');
  await userEvent.click(okButton());
  await until(() => expect(send).toHaveBeenCalledOnce());
  const [{ params, callbackFunction }] = send.mock.lastCall!;
  // An answer with `noAnswer` leaves open whether the server has ended the booking. So `done` must
  // not be told anything yet.
  callbackFunction?.({ success: false, noAnswer: true }, undefined, {});
  const question = await until(() => {
    // Takes the last dialog in the document, since an earlier one may still be there beneath the
    // new question.
    const found = [...document.querySelectorAll<HTMLElement>('[role=alertdialog]')].at(-1);
    expect(found?.textContent).toContain('Try again');
    return found!;
  });
  expect(done).not.toHaveBeenCalled();
  await userEvent.click(question.querySelector('.kv-button')!);
  await until(() => expect(send).toHaveBeenCalledTimes(2));
  const again = send.mock.lastCall![0];
  // The repeated request has to carry the same options and the same `insertId` as the first one,
  // so that both stand for one and the same end.
  expect(again.params).toMatchObject({ o: params?.o, insertId: params?.insertId });
  again.callbackFunction?.({ success: true }, undefined, {});
  // The lost answer is not reported: `done` hears once, of the success.
  expect(done.mock.calls).toEqual([[true, expect.objectContaining({ success: true }), expect.anything()]]);
});

test('whoever closes the question after a lost answer has ended nothing, as far as the client knows', async () => {
  lookup('itemOptions').showItemOptions({ item: makeItem({}), mode: 'endbook', callback: done });
  await type('10');
  await userEvent.click(okButton());
  await until(() => expect(send).toHaveBeenCalledOnce());
  send.mock.lastCall![0].callbackFunction?.({ success: false, noAnswer: true }, undefined, {});
  await until(() => {
    expect([...document.querySelectorAll('[role=alertdialog]')].at(-1)?.textContent).toContain('Try again');
  });
  // Closing the question counts as a decision, too: `done` is called once, with false, so the
  // caller doesn't wait for ever.
  lookup('controllerInstructions').hideShownMessage();
  await until(() => expect(done).toHaveBeenCalledExactlyOnceWith(false, expect.anything(), expect.anything()));
});

test('what the meter showed before is mended while somebody types what it shows now', async () => {
  const item = makeItem({ hasMovementCounter: 1, valueMovementCounter: 580 });
  lookup('itemOptions').showItemOptions({ item });
  await type('512');
  // 512 is below the 580 that the item has, so the row shows the error with the last reading.
  await until(() => expect(find('.distanceEntry')[0]?.textContent).toContain('580.00'));
  item.setConfig('valueMovementCounter', 500, true);
  // Setting the value alone doesn't tell the open question, this event does. The typed 512 is then
  // read against 500, which gives 12 km, and the check can follow without waiting.
  lookup('TreeStore').fireEvent('AppStoreItemChanged', [item]);
  expect(find('.distanceEntry')[0]?.textContent).toContain('12.00 km');
});

test('a booking whose end was refused for its meter reading still runs: its user is asked again', async () => {
  const item = makeItem({ hasMovementCounter: 1, valueMovementCounter: 500, checkList: 7 });
  lookup('itemOptions').showItemOptions({ item, mode: 'endbook', callback: done });
  await type('512');
  // Leaves out the first row, the booking, because a click would take its tick away.
  for (const row of find('.x-list-item').slice(1)) await userEvent.click(row);
  await userEvent.click(okButton());
  await until(() => expect(send).toHaveBeenCalledOnce());
  // Somebody has driven on meanwhile: the meter stands at 520 before the refusal arrives, which
  // makes the typed 512 too low.
  item.setConfig('valueMovementCounter', 520, true);
  send.mock.lastCall![0].callbackFunction?.({ success: false, lastReading: 520 } as never, undefined, {});
  await until(() => expect(find('.distanceEntry')[0]?.textContent).toContain('higher than 520.00'));
  // The question comes back with what the user had entered: his 512 and the ticks of the booking
  // and both list entries.
  expect([find<HTMLInputElement>('input')[0]!.value, find('.x-list-item.selected').length]).toEqual(['512', 3]);
  expect(done, 'while nothing has ended').not.toHaveBeenCalled();

  await type('525');
  await userEvent.click(okButton());
  await until(() => expect(send).toHaveBeenCalledTimes(2));
  // The distance counts from the new reading: 525 - 520 = 5, not the 25 that the old one would
  // give.
  expect(sentOptions()).toMatchObject({ booking: { c: 5 }, movement: { d: 5, reading: 525 }, checkList2: {} });
  send.mock.lastCall![0].callbackFunction?.({ success: true }, undefined, {});
  expect(done).toHaveBeenCalledExactlyOnceWith(true, expect.anything(), expect.anything());
});

test('without a connection a booking goes on, and its user is told so', async () => {
  App.config.hasConnection = false;
  lookup('itemOptions').showItemOptions({ item: makeItem({ hasMovement: 0 }), callback: done });
  await until(() => expect(find('.selected')).toHaveLength(1));
  await userEvent.click(okButton());
  await until(() => expect(document.body.textContent).toContain('The booking still runs'));
  // `App.config` outlives the test, so the connection is set back for the tests that follow.
  App.config.hasConnection = true;
  expect(send).not.toHaveBeenCalled();
  // Nothing was sent, yet the result looks like a lost answer. The third argument holds the
  // options that the user had chosen.
  expect(done).toHaveBeenCalledExactlyOnceWith(false, { success: false, noAnswer: true }, { booking: { c: 5 } });
});

test('whoever uses an item can end that also when it can’t be booked any more', () => {
  const { options } = getItemOptions(makeItem({ hasBookings: 0 }));
  // Bookings are switched off for the item, but the running one, with the code 5, must still be
  // offered.
  expect(options.map(({ id, code }) => [id, code])).toEqual([['booking', 5]]);
});

test('a finished booking costs its user his share of its own price up to its end', async () => {
  const prices = { hasPricePer: 1, valuePricePerHour: 100 };
  // The booking's own price goes before the item's 100 an hour. From five to three hours ago it
  // ran two hours, so 2 × 6 = 12, and split between two users that leaves 6.00 for each.
  const own = { costsPer: 6, split: [ME, ANNA], splitReceiver: [BEN] };
  const { showOpenToCloseBookings } = lookup('itemOptions');
  const show = (isBookingAutoClose: number): boolean =>
    showOpenToCloseBookings(makeItem({ ...prices, isBookingAutoClose }, [-5, -3], own), { callback: done });
  // The return value tells whether there is something to ask. A booking that closes by itself
  // brings up no question.
  expect(show(1), 'where it ends by itself').toBe(false);
  expect(show(0)).toBe(true);
  await until(() => expect(okButton().textContent).toBe('End (6.00)'));
  // Declining reports a plain failure without options to `done`, and the booking is left as it is.
  await userEvent.click(find('.kv-button')[1]!);
  await until(() => expect(done.mock.calls).toEqual([[false, { success: false }, undefined]]));
  expect(send).not.toHaveBeenCalled();
});

// The 5 is far below the meter's 500 and so is no distance yet. It is enough that something stands
// in the field for the question to stay.
test.each([
  ['goes when that has ended on another device', '', false],
  ['stays while its user types what the meter shows', '5', true],
])('the question about a finished booking %s', async (_case, typed, isLeft) => {
  const item = makeItem({ isBookingAutoClose: 0, hasMovementCounter: 1, valueMovementCounter: 500 }, [-5, -3]);
  lookup('itemOptions').showOpenToCloseBookings(item);
  await type(typed);
  const [{ data }] = item.getFinishedBookings(true, ME) as [ModelShares];
  // A `closeTime` marks the booking as ended, as if another device had done it. The event on the
  // next line lets the open question notice.
  setRecords(item, { bookings: [{ ...data, closeTime: data.toDate }] });
  lookup('TreeStore').fireEvent('AppStoreItemSharesChanged', [item]);
  expect(lookup('controllerInstructions').hasOpenMessage).toBe(isLeft);
});

test('a booking that runs out while its end is open costs all that was booked', async () => {
  // Registered before the clock is held, so that it is let go again even if a check below fails.
  onTestFinished(() => holdClock());
  const own = { costsPer: 6, split: [ME], splitReceiver: [BEN] };
  lookup('itemOptions').showItemOptions({ item: makeItem({ hasPricePer: 1 }, [-2, 1], own), mode: 'endbook' });
  await until(() => expect(okButton().textContent).toBe('End (12.00)'));
  // Two hours later the booking, which had one hour left, is over. The ticker event on the next
  // line makes the open question work out its price again.
  holdClock(Date.now() + 2 * HOUR);
  App.fireEvent('AppMinutesTicker');
  // At first two hours had passed, 2 × 6 = 12. Now four have, but just the three booked ones are
  // charged, so it is 18 and not 24.
  expect(okButton().textContent).toBe('End (18.00)');
});
