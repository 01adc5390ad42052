/*
 * Runs the controller of the trips from the positions of a fake phone to the requests for the
 * service. Fakes in the registry catch requests and messages: a request stays open until a test
 * answers it, and a button is pressed by calling the callback of its message. The clock is fake
 * too, so a trip moves on only when a test lets time pass. Most tests begin a trip, drive some
 * steps, disturb it by a log-out, a pause or a lost connection, and then look at the requests, the
 * titles and the item's tracking.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import '../../net/tree.ts';
import { lookup } from '../../base/registry.ts';
import { registerFake } from '../../base/testing/registry-fake.ts';
import { answerRequest, type ServerRequest } from '../../base/testing/requests.ts';
import { App } from '../../core/app.ts';
import { useDevice } from '../../core/device/device.ts';
import type { InstructionMessage } from '../../core/instruction-message.ts';
import { setLocalConfig } from '../../core/local-config.ts';
import { StoreLocalStorage } from '../../core/storage.ts';
import { FakeDevice } from '../../core/testing/fake-device.ts';
import { loadTexts } from '../../core/testing/texts.ts';
import { Item } from '../../model/item.ts';
import { unsentTrips } from '../../net/unsent-trips.ts';
import './tracking-controller.ts';
import { logItemTracking } from './trip-log.ts';

const ME = 1;
const VAN = 10;
const BOAT = 11;
/**
 * In degrees of latitude, about 111 m. Two steps make the 222 m, or '0.22' km, that the tests
 * expect.
 */
const STEP = 0.001;

const here = { latitude: 52, longitude: 13, accuracy: 5 };
const started = vi.fn();
/**
 * One box serves all messages. Its hide tells no listener, so a test that wants a box to be closed
 * by the user has to call the listener itself.
 */
const panel = {
  addListener: (_event: string, _fn: () => void): unknown => undefined,
  hide: () => {},
  setText: () => {},
  getButton: () => {},
};
let phone: FakeDevice;
/** What tabs of this browser record. */
let locks: LockInfo[];
/**
 * What is still unanswered: answer takes out what it serves.
 */
let requests: ServerRequest[];
let messages: InstructionMessage[];

beforeEach(() => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout', 'Date'] });
  loadTexts();
  localStorage.clear();
  // The position may be read from the start; one of the tests below takes this back.
  StoreLocalStorage.setItem('vexa.com.app.config.devicePermission', { geo: true });
  Object.assign(App.config, { myUserCode: ME, appStatus: 2, hasConnection: true, pausing: false, resuming: 1 });
  Object.assign(App.config.locationTracking, { maxInitializeAccuratePositionRequests: 3 });
  phone = new FakeDevice();
  phone.getPosition = async () => ({ coords: { ...here }, timestamp: Date.now() }) as GeolocationPosition;
  useDevice(phone);
  // The accuracy is reset, but the latitude isn't: it goes on from test to test. So expectations
  // use distances or the current latitude, not fixed places.
  here.accuracy = 5;
  locks = [];
  // The variable is read at each query, so a test can let another tab begin or end its recording
  // by assigning a new list.
  vi.spyOn(navigator.locks, 'query').mockImplementation(async () => ({ held: locks }));
  requests = [];
  messages = [];
  registerFake('controllerApp', { send: (request) => void requests.push(request) });
  // A test may have put its own function here, and restoreAllMocks doesn't undo a plain
  // assignment.
  panel.addListener = () => {};
  registerFake('controllerInstructions', {
    showMessages: ({ messages: shown }) => {
      messages.push(...[shown].flat());
      // Called at once, as if the box were already on the screen. For the search of a position
      // this is what makes it begin.
      messages.at(-1)?.onCreateCallback?.(panel as never);
    },
  });
  for (const itemCode of [VAN, BOAT]) lookup('TreeStore').addItem(new Item({ itemCode, name: String(itemCode) }));
  started.mockClear();
  lookup('controllerItemTracking').initComponent();
});
afterEach(() => {
  // First of all, while the items are still in the tree and the fake clock and the fake requests
  // still take what the end of a trip sets off.
  lookup('controllerItemTracking').stopTracking({ params: { abortAll: true } });
  lookup('TreeStore').clearAppData();
  setLocalConfig('vexa', {});
  vi.useRealTimers();
  vi.restoreAllMocks();
});

const isRecording = (): boolean => document.body.classList.contains('recordPosition');
const pass = (seconds: number) => vi.advanceTimersByTimeAsync(seconds * 1000);
/**
 * A request without an action counts as 'tree'.
 */
const isAsked = ({ params }: ServerRequest, action: string): boolean => (params?.action ?? 'tree') === action;
const asked = (action: string) => requests.filter((request) => isAsked(request, action)).map(({ params }) => params);
const titles = () => messages.map(({ title }) => title?.text);

/** Answers what was asked so far under this name. */
function answer(action: string, ...replies: object[]): void {
  const meant = requests.filter((request) => isAsked(request, action));
  // Only what was asked before this call is answered. What an answer sets off, such as
  // finishTracking after updateTracking, stays in the list for the next call.
  requests = requests.filter((request) => !meant.includes(request));
  // Replies go by the order of the requests, and one without its own gets the first. For van and
  // boat with two replies, the van gets the first and the boat the second.
  for (const [index, request] of meant.entries()) answerRequest(request, replies[index] ?? replies[0]);
}

async function start(itemCode: number | number[] = VAN, ...replies: object[]): Promise<void> {
  lookup('controllerItemTracking').startTracking({ params: { itemCode, successCallback: started } });
  // FixWait takes a position as found after a pause of one second, and only then is the start
  // requested. After the answer its box may stay for one more second, which the second wait
  // covers.
  await pass(2);
  answer('startTracking', ...(replies.length > 0 ? replies : [{ movementCode: 5 }]));
  await pass(2);
}

/** As at a log-in. */
function resume(): Promise<unknown> {
  lookup('controllerItemTracking').resumTracking();
  // No time goes by, but promises settle, such as the one of the lock query.
  return pass(0);
}

/** The log-in ends during a trip; after the next one its driver wants to go on. */
async function goOn(): Promise<void> {
  lookup('controllerItemTracking').stopTracking({ params: { interruptAll: true } });
  await resume();
  await sayYes('Do you want to continue?');
}

function sayYes(question: string): Promise<unknown> {
  return choose(0, question);
}

function choose(button: number, question: string): Promise<unknown> {
  // The latest message with this question counts, and a single button is treated like a list of
  // one. If the question was never shown, nothing is pressed and nothing fails here: only the
  // expectations that follow can tell.
  const buttons = [messages.findLast(({ text }) => String(text).includes(question))?.buttonConfig].flat();
  buttons[button]?.callback?.(panel as never);
  return pass(0);
}

async function drive(steps = 1): Promise<void> {
  for (let step = 0; step < steps; step++) {
    // 111 m in 5 seconds are about 80 km/h, which even after standing is less than the change of
    // 120 that rateFix takes for a jump.
    here.latitude += STEP;
    await pass(5);
  }
}

/**
 * What a request gets when the service can't be reached. An end that is answered like this stays
 * among the unsent trips.
 */
const NOBODY = { success: false, noAnswer: true, responseInvalid: true };

test('items that travel together share the way; one that somebody else records stays with him', async () => {
  const reply = { success: false, trackingAlreadyActive: [{ userCode: 2 }] };
  await start([VAN, BOAT], reply, { movementCode: 6 });
  expect(started.mock.calls).toEqual([[false], [true]]);
  expect(titles()).toContain('Trip already running');
  expect(isRecording()).toBe(true);
  await drive(2);
  const [van, boat] = [VAN, BOAT].map((code) => lookup('TreeStore').getItem(code)!.tracking);
  // The start and one point for each of the two steps.
  expect([van!.active, boat!.points.length]).toEqual([false, 3]);
  expect(boat!.distance).toBeCloseTo(222, 0);

  // What the home list is told to show
  let shown: boolean[] = [];
  const note = (): void => {
    // Read at the moment of the event. Were it fired before the items have changed, the old state
    // would stay in shown and the test would fail.
    shown = [van!.active, boat!.active];
  };
  App.addListener('AppTrackingRunning', note);
  await start(VAN);
  expect(shown).toEqual([true, true]);
  lookup('controllerItemTracking').stopTracking({ params: { itemCode: BOAT, silent: ['movement'] } });
  answer('finishTracking');
  App.removeListener('AppTrackingRunning', note);
  expect(shown).toEqual([true, false]);
  expect([van!.status, boat!.status, isRecording()]).toEqual(['running', 'stopped', true]);
});

test('without an accurate position there is no trip', async () => {
  here.accuracy = 80;
  await start();
  // With 3 as the most, FixWait reads four times, a second apart, before it gives up. The 4
  // seconds of start and these 3 are enough for that.
  await pass(3);
  expect(started).toHaveBeenCalledExactlyOnceWith(false);
  expect([titles().at(-1), isRecording(), requests]).toEqual(['No exact position', false, []]);
});

test.each([
  ['refused', 'Item locked', { success: false, error: { errorCode: 1 } }],
  ['never answered', 'Sorry', NOBODY],
])('nobody drives off with a trip that was %s', async (_case, title, reply) => {
  await start(VAN, reply);
  expect(started).toHaveBeenCalledExactlyOnceWith(false);
  // The whole list is compared, so a second message about the same failure would be noticed, too.
  expect(titles()).toEqual(['Finding your position', title]);
});

test('a log-out ends everything at once, and a start that is confirmed later begins nothing', async () => {
  await start();
  await drive();
  lookup('controllerItemTracking').startTracking({ params: { itemCode: BOAT, successCallback: started } });
  lookup('controllerItemTracking').stopTracking({ params: { abortAll: true } });
  expect(isRecording()).toBe(false);
  expect(asked('finishTracking')).toMatchObject([{ itemCode: VAN, movementCode: 5, save: false }]);
  // The boat's start was still open at the log-out. Its confirmation comes now and must not bring
  // the recording back.
  answer('startTracking', { movementCode: 6 });
  await pass(60);
  expect(lookup('TreeStore').getItemsRunningTracking()).toBe(false);
});

test('a log-in that the service ends leaves the trip to the next one of the same user', async () => {
  const controller = lookup('controllerItemTracking');
  await start();
  await drive();
  controller.stopTracking({ params: { interruptAll: true } });
  expect([isRecording(), asked('finishTracking')]).toEqual([false, []]);
  messages = [];
  App.config.myUserCode = 2;
  await resume();
  // The log-out of user 2 must leave the stored trip of user 1 alone: removeStoredRun removes only
  // what readStoredRun finds, and that finds nothing under another user's code.
  controller.stopTracking({ params: { abortAll: true } });
  expect(titles()).toEqual([]);
  App.config.myUserCode = ME;
  await resume();
  expect(messages).toMatchObject([{ text: expect.stringContaining('You were recording a trip.') }]);
});

test('a trip that goes on without a position doesn’t end unnoticed when the question about it is closed', async () => {
  await start();
  await drive();
  let close = (): void => {};
  // Keeps the latest listener only: first that of the search box and, when the search has failed,
  // that of the question which follows.
  panel.addListener = (_event: string, fn: () => void) => (close = fn);
  here.accuracy = 80;
  await goOn();
  await pass(10);
  expect(messages.map(({ text }) => text)).toContainEqual(expect.stringContaining('We could not find your position.'));
  messages = [];
  close();
  await pass(1);
  expect(titles()).toEqual(['Finding your position']);
});

test.each([
  ['exact position is found', () => Object.assign(here, { accuracy: 80 })],
  [
    'position is allowed any more',
    () => {
      // Code 1 is PERMISSION_DENIED in the Geolocation API.
      phone.getPosition = () => Promise.reject({ code: 1 });
      StoreLocalStorage.setItem('vexa.com.app.config.devicePermission', { geo: false });
    },
  ],
])('what was recorded isn’t lost where no %s', async (_case, lose) => {
  await start();
  await drive(2);
  lose();
  await goOn();
  await pass(10);
  await sayYes('Do you want to end the trip? It is saved then.');
  expect(asked('finishTracking')).toMatchObject([{ movementCode: 5, distance: '0.22', save: true }]);
});

test('a trip goes on also when another app was looked at while its position was searched', async () => {
  await start();
  await drive();
  here.accuracy = 80;
  await goOn();
  here.accuracy = 5;
  // The search is still in its pause after a vague position. The run finds an accurate one by
  // itself on the return, and FixWait takes that as its own success instead of reporting a
  // failure.
  App.fireEvent('pause');
  App.fireEvent('resume');
  await pass(10);
  expect(titles().at(-1)).toBe('Finding your position');
  await drive();
  expect(lookup('TreeStore').getItem(VAN)!.tracking.distance).toBeCloseTo(222, 0);
});

test.each([
  ['goes on with', 0],
  ['gives up', 1],
])('whoever %s a trip that somebody else’s has ended reads so at once', async (_case, button) => {
  await start();
  await drive();
  await pass(30);
  answer('updateTracking');
  const { tracking } = lookup('TreeStore').getItem(VAN)!;
  lookup('controllerItemTracking').stopTracking({ params: { interruptAll: true } });
  // The item now shows movement 6 of user 2, while the run still holds movement 5. findTravelling
  // therefore yields no item, and the other's trip keeps its 3 km, which the item gives as 3000 m.
  tracking.mirror({ userCode: 2, movementCode: 6, status: 10, distance: 3 });
  await resume();
  await choose(button, 'Do you want to continue?');
  await drive(2);
  answer('updateTracking', { endedTrips: [String(VAN)] });
  expect([isRecording(), titles().at(-1)]).toEqual([false, 'Trip ended']);
  expect([tracking.isActive(2), tracking.distance]).toEqual([true, 3000]);
  // The service has said itself that the trip is over, so there is nothing left to end, whichever
  // button was pressed.
  expect(asked('finishTracking')).toEqual([]);
});

test('whoever gives up a trip is recorded no further, also when he looks at another app before the service has answered', async () => {
  await start();
  await drive();
  lookup('controllerItemTracking').stopTracking({ params: { interruptAll: true } });
  await resume();
  await choose(1, 'Do you want to continue?');
  App.fireEvent('pause');
  // The open question is thrown away, so the single updateTracking found below must have been
  // asked anew after the return.
  requests = [];
  App.fireEvent('resume');
  await drive(10);
  expect(asked('updateTracking'), 'the question that the pause has dropped').toHaveLength(1);
  answer('updateTracking');
  expect(asked('finishTracking')).toMatchObject([{ movementCode: 5, save: false }]);
  // Ten more steps were driven meanwhile. That it is still 111 m shows that none of them was
  // recorded.
  expect(lookup('TreeStore').getItem(VAN)!.tracking.distance).toBeCloseTo(111, 0);
});

test('a long way is sent in portions, and the trip ends when all have arrived', async () => {
  const points = Array.from({ length: 2001 }, (_, id) => ({ id }));
  unsentTrips.add({ itemCode: VAN, movementCode: 5, distance: '900', points });
  const sendAll = (...success: boolean[]) =>
    success.map((isAnswered) => {
      // The next portion is requested while the one before is being answered, so each round finds
      // exactly its own request here.
      const [update] = asked('updateTracking');
      answer('updateTracking', isAnswered ? {} : NOBODY);
      return JSON.parse(String(update?.track))[VAN].tracking.length;
    });
  App.fireEvent('initializeServerDone', true, 'resume');
  expect([sendAll(true, false), asked('finishTracking')]).toEqual([[2000, 1], []]);
  await pass(30);
  // After the 30 seconds of RETRY_PAUSE the first portion goes out again, too: sendTrip confirms
  // the points only when sendPoints reports success, and the second portion had failed.
  expect([sendAll(true, true), asked('finishTracking').length]).toEqual([[2000, 1], 1]);
});

test('how far a trip was is kept also where the device has no room for its way', () => {
  // Taken before the spy is set, since the replacement would otherwise call itself.
  const setItem = Storage.prototype.setItem;
  vi.spyOn(Storage.prototype, 'setItem').mockImplementation(function (this: Storage, key, value) {
    if (value.length > 1000) throw new DOMException('No room', 'QuotaExceededError');
    setItem.call(this, key, value);
  });
  // As JSON these take some 2000 characters, more than the 1000 that are accepted here; the trip
  // without them fits.
  const points = Array.from({ length: 200 }, (_, id) => ({ id }));
  unsentTrips.add({ itemCode: VAN, movementCode: 5, distance: '900', points });
  expect(unsentTrips.getAll()).toMatchObject([{ distance: '900', points: [] }]);
});

test('the way behind another app counts as soon as the user is back', async () => {
  await start();
  App.fireEvent('pause');
  // About 5560 m, which in 240 seconds are some 83 km/h: no jump for rateFix, so the way counts in
  // one piece.
  here.latitude += 0.05;
  await pass(240);
  const { getPosition } = phone;
  phone.getPosition = async (options) => {
    // The phone needs 3 seconds, so catchUp has to hold its callback back: after 2 it hasn't run,
    // and when it runs the way is included.
    await new Promise((resolve) => setTimeout(resolve, 3000));
    return getPosition(options);
  };
  App.fireEvent('resume');
  const distance = () => lookup('TreeStore').getItem(VAN)!.tracking.distance;
  // He ends his trip before the phone knows where it is.
  const end = vi.fn(() => distance());
  lookup('controllerItemTracking').catchUp(end);
  await pass(2);
  expect(end).not.toHaveBeenCalled();
  await pass(10);
  expect(end.mock.results).toMatchObject([{ value: expect.closeTo(5560, 0) }]);
});

test('an item that joins where the device hasn’t been found for long begins with the next point', async () => {
  await start();
  here.accuracy = 80;
  here.latitude += 0.05;
  await pass(240);
  lookup('controllerItemTracking').startTracking({ params: { itemCode: BOAT, successCallback: started } });
  const [sent] = asked('startTracking');
  answer('startTracking', { movementCode: 6 });
  here.accuracy = 5;
  await drive();
  const [van, boat] = [VAN, BOAT].map((code) => lookup('TreeStore').getItem(code)!.tracking);
  // The van gets the 5560 m that nobody saw and the step of 111 m in one go. The boat joined at an
  // unknown place, so its way starts at this point with 0.
  expect([Math.round(van!.distance), boat!.distance]).toEqual([5671, 0]);
  const { latitude: lat } = here;
  expect(boat!.points).toMatchObject([{ lat }]);
  await drive();
  expect(boat!.distance).toBeCloseTo(111, 0);
  // The service puts it in the place of the one that the start has named.
  await pass(30);
  const { tracking } = JSON.parse(String(asked('updateTracking').at(-1)?.track))[BOAT];
  const { id } = JSON.parse(String(sent?.track));
  expect(tracking).toContainEqual(expect.objectContaining({ id, lat }));
});

test('a trip whose end nobody has heard is told later, before the next one begins, and is no lost one', async () => {
  await start();
  await drive(2);
  lookup('controllerItemTracking').stopTracking({ params: { itemCode: VAN, silent: ['movement'] } });
  answer('updateTracking', NOBODY);
  answer('finishTracking', NOBODY);
  expect([isRecording(), unsentTrips.getAll().length]).toEqual([false, 1]);

  // The tree still shows the trip as active, since the service hasn't heard of its end.
  // dropLostTrips must pass it over because its movement code is among the unsent trips; otherwise
  // it would be ended with save: false.
  lookup('TreeStore').getItem(VAN)!.tracking.mirror({ userCode: ME, movementCode: 5, status: 10, distance: 0 });
  await resume();
  expect(asked('finishTracking')).toEqual([]);

  lookup('controllerItemTracking').startTracking({ params: { itemCode: VAN, successCallback: started } });
  await pass(2);
  // The new start waits until the late trip has been tried: first its points, then its end, then
  // the start.
  expect(asked('startTracking')).toEqual([]);
  const [update] = asked('updateTracking');
  expect(JSON.parse(String(update?.track))[VAN]).toMatchObject({ distance: '0.22', tracking: [{}, {}, {}] });
  answer('updateTracking');
  expect(asked('finishTracking')).toMatchObject([{ movementCode: 5, distance: '0.22', save: true }]);
  answer('finishTracking');
  expect([asked('startTracking').length, unsentTrips.getAll()]).toEqual([1, []]);
});

test('a trip that went nowhere, or that its driver doesn’t want, runs on for nobody after an end without a connection', async () => {
  // The first trip ends with 'movement' like others that are saved, but has no distance. The
  // second has 222 m, but ends without 'movement'. Both have to be told with save: false.
  for (const [steps, silent] of [
    [0, ['movement']],
    [2, []],
  ] as const) {
    await start();
    await drive(steps);
    requests = [];
    App.config.hasConnection = false;
    lookup('controllerItemTracking').stopTracking({ params: { itemCode: VAN, silent: [...silent] } });
    expect(
      requests.filter(({ backgroundRequest }) => !backgroundRequest),
      'each would tell him so',
    ).toEqual([]);
    requests = [];
    App.config.hasConnection = true;
    App.fireEvent('initializeServerDone', true, 'online');
    expect(asked('finishTracking')).toMatchObject([{ movementCode: 5, save: false }]);
    answer('finishTracking');
    expect([isRecording(), unsentTrips.getAll()]).toEqual([false, []]);
  }
});

test('a trip that is given up without a connection after a new log-in runs on for nobody', async () => {
  await start();
  await drive(2);
  lookup('controllerItemTracking').stopTracking({ params: { interruptAll: true } });
  await resume();
  requests = [];
  App.config.hasConnection = false;
  // The service can't be asked now, so the trip is kept as dropped, and sendEnd later turns that
  // into save: false.
  await choose(1, 'Do you want to continue?');
  expect([isRecording(), requests.filter(({ backgroundRequest }) => !backgroundRequest)]).toEqual([false, []]);
  requests = [];
  App.config.hasConnection = true;
  App.fireEvent('initializeServerDone', true, 'online');
  expect(asked('finishTracking')).toMatchObject([{ movementCode: 5, save: false }]);
});

test('a trip that ended without a connection is told also when the line is still bad at first', async () => {
  unsentTrips.add({ itemCode: VAN, movementCode: 5, distance: '1.20', points: [] });
  App.fireEvent('initializeServerDone', false, 'resume');
  // The server wasn't reached, so the next try comes after RETRY_PAUSE. Without points, sendTrip
  // goes straight to finishTracking.
  await pass(30);
  expect(asked('finishTracking')).toMatchObject([{ movementCode: 5, distance: '1.20', save: true }]);
});

test('the next trip begins also when another app is looked at while the one before is still being told', async () => {
  unsentTrips.add({ itemCode: VAN, movementCode: 5, distance: '1.20', points: [] });
  lookup('controllerItemTracking').startTracking({ params: { itemCode: VAN, successCallback: started } });
  await pass(2);
  App.fireEvent('pause');
  // The pause drops the request under way, so its callback never comes. The start still lies in
  // the waiting list of late-trips.ts, where the next try counts it in and runs it once.
  requests = [];
  App.fireEvent('resume');
  App.fireEvent('initializeServerDone', true, 'resume');
  answer('finishTracking');
  expect([asked('startTracking').length, unsentTrips.getAll()]).toEqual([1, []]);
});

test('a trip that another device has ended is over here, too, also when nothing has moved since', async () => {
  await start();
  await drive();
  await pass(30);
  answer('updateTracking');
  await pass(60);
  // The device has stood still since the last answer, so there was no new point to send.
  expect(asked('updateTracking')).toEqual([]);
  lookup('TreeStore').getItem(VAN)!.tracking.mirror(null);
  await pass(30);
  answer('updateTracking', { endedTrips: [String(VAN)] });
  expect([isRecording(), lookup('TreeStore').getItem(VAN)!.tracking.status]).toEqual([false, 'stopped']);
  expect(titles().at(-1)).toBe('Trip ended');
  // The screen was on all the time.
  expect(phone.calls.map(([name]) => name)).toEqual(['keepAwake', 'letSleep']);
});

test('whether a trip that only the service knows is lost, is for the service to say', async () => {
  const { tracking } = lookup('TreeStore').getItem(VAN)!;
  tracking.mirror({ userCode: ME, movementCode: 5, status: 10, distance: 3 });
  await resume();
  const [lost] = asked('finishTracking');
  expect(lost).toMatchObject({ itemCode: VAN, movementCode: 5, save: false });
  // This device hasn't recorded the trip and can't say how far it went.
  expect(lost).not.toHaveProperty('distance');
  answer('finishTracking');
  // dropLostTrips changes nothing on the item by itself: if another device records the trip, it
  // goes on being shown.
  expect(tracking.active).toBe(true);
});

test('a start that is refused, since another device records already, leaves that trip on the item', async () => {
  const { tracking } = lookup('TreeStore').getItem(VAN)!;
  lookup('controllerItemTracking').startTracking({ params: { itemCode: VAN, successCallback: started } });
  await pass(2);
  // The tree hears of the other device's trip between the request and its refusal. Clearing up
  // after the failed start must not touch it.
  tracking.mirror({ userCode: ME, movementCode: 5, status: 10, distance: 3 });
  answer('startTracking', { success: false, trackingAlreadyActive: [{ userCode: ME }] });
  await pass(2);
  expect([isRecording(), tracking.active, tracking.distance]).toEqual([false, true, 3000]);
});

test('nobody is asked about a trip that another tab records, and an answer that comes late ends nothing', async () => {
  // The lock has the same name as the key under which the running trips are stored.
  const recording: LockInfo[] = [{ name: 'vexa.com.app.itemTracking' }];
  await start();
  await drive();
  lookup('controllerItemTracking').stopTracking({ params: { interruptAll: true } });
  messages = [];
  locks = recording;
  await resume();
  expect([messages, asked('finishTracking')]).toEqual([[], []]);
  locks = [];
  await resume();
  const [, no] = [messages.at(-1)?.buttonConfig].flat();
  // The other tab takes the trip up between the question and the answer, so the second button,
  // which gives the trip up, must no longer end it.
  locks = recording;
  no?.callback?.(panel as never);
  await pass(1);
  expect(asked('finishTracking')).toEqual([]);
});

test('developers read why a position was left out, until the trip is over', async () => {
  setLocalConfig('vexa', { logTracking: true });
  await start();
  here.accuracy = 80;
  await drive();
  const lines = logItemTracking.records.map(({ data }) => `${data.type} ${data.message}`);
  // The 2 is VAGUE, the grade that rateFix gives to an accuracy beyond the limit.
  expect(lines).toContainEqual(expect.stringContaining("_track accuracy is bad (2) (Foreground: 'true')"));
  lookup('controllerItemTracking').stopTracking({ params: { itemCode: VAN, silent: [] } });
  answer('finishTracking');
  // The answer to finishTracking isn't the end yet: two requests without an action are still open,
  // and the recording is shown until they are answered, too.
  expect([asked('tree').length, isRecording()]).toEqual([2, true]);
  answer('tree');
  expect([isRecording(), logItemTracking.getCount()]).toEqual([false, 0]);
});
