/*
 * Drives the life cycle with a fake device, fake controllers and a clock that moves only when told
 * to. Events of the app are written by name into one shared list, and requests to synchronise are
 * collected until a test answers them, so the order of events and the state between a request and
 * its answer can both be checked. The setup before each test renews the device, empties the lists
 * and puts the configuration back, because the listeners and fakes live as long as the module.
 */
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest';
import { registerFake } from '../base/testing/registry-fake.ts';
import { answerRequest, type ServerRequest } from '../base/testing/requests.ts';
import { App } from './app.ts';
import { useDevice } from './device/device.ts';
import { initLifeCycle, onPause, onResume, tellLostConnection } from './life-cycle.ts';
import { UniversalLinks } from './links.ts';
import { fireMinutesTicker } from './minutes-ticker.ts';
import { FakeDevice } from './testing/fake-device.ts';
import { MemoryStorage } from './testing/memory-storage.ts';

let phone: FakeDevice;
let synchronized: ServerRequest[];
const events: string[] = [];
const controllerApp = { clearRequestQueue: vi.fn(), send: vi.fn() };
const controllerInstructions = { showMessages: vi.fn(), hideMessage: vi.fn() };
/**
 * Keeps the request instead of answering it, so a test decides when and how a resume ends.
 */
const tree = {
  synchronize: (request: ServerRequest) => synchronized.push(request),
  startFrequentSynchronize: vi.fn(),
  stopFrequentSynchronize: vi.fn(),
};

// Registered once for the whole module; inside the setup, each test would add another set and
// events would be listed repeatedly.
for (const name of ['offline', 'online', 'pause', 'resume', 'initializeServer', 'AppMinutesTicker'] as const) {
  App.addListener(name, () => void events.push(name));
}
App.addListener('initializeServerDone', (success, kind) => void events.push(`done ${kind} ${success}`));

beforeEach(() => {
  // Eighteen seconds before a full minute, which the test of the ticker counts on.
  vi.useFakeTimers({ now: new Date('2024-03-15T10:15:42') });
  vi.stubGlobal('localStorage', new MemoryStorage());
  vi.stubGlobal('location', { reload: vi.fn() });
  phone = new FakeDevice();
  useDevice(phone);
  initLifeCycle();
  synchronized = [];
  // Emptied in place, since the listeners hold on to this very array.
  events.length = 0;
  registerFake('controllerApp', controllerApp);
  registerFake('controllerInstructions', controllerInstructions);
  registerFake('TreeStore', tree);
  // Tests change these values on the one shared configuration, so each starts from a logged-in
  // phone that is online and past its first screen.
  Object.assign(App.config, {
    appStatus: 2,
    firstScreenChosen: true,
    hasConnection: true,
    pausing: false,
    resuming: false,
    deviceType: 'app||phone||Android',
  });
});
afterEach(() => {
  vi.clearAllMocks();
  vi.useRealTimers();
  vi.unstubAllGlobals();
});

/**
 * Replies to the latest request to synchronise.
 */
const answerSync = (reply: Parameters<typeof answerRequest>[1]): void => answerRequest(synchronized.at(-1), reply);

describe('the connection', () => {
  test('a short loss tells the screens, not the user', () => {
    phone.fireEvent('offline');
    // Just under the five seconds after which a loss is told. The further five seconds below show
    // that no message follows once the connection is back.
    vi.advanceTimersByTime(4900);
    phone.fireEvent('online');
    vi.advanceTimersByTime(5000);
    expect(events).toEqual(['offline', 'initializeServer', 'resume', 'online']);
    expect(controllerInstructions.showMessages).not.toHaveBeenCalled();
  });

  test('what has failed in a short loss is told, and once', () => {
    phone.fireEvent('offline');
    tellLostConnection();
    tellLostConnection();
    phone.fireEvent('online');
    // Long enough for a delayed message to appear as a second one.
    vi.advanceTimersByTime(10_000);
    expect(controllerInstructions.showMessages).toHaveBeenCalledOnce();
  });

  test('a longer one tells the user once, until the connection is back', () => {
    phone.fireEvent('offline');
    vi.advanceTimersByTime(3000);
    // Another loss in between must not start the wait anew: 3000 and 2000 make five seconds from
    // the first one.
    phone.fireEvent('offline');
    vi.advanceTimersByTime(2000);
    expect(controllerInstructions.showMessages).toHaveBeenCalledOnce();
    const [message] = controllerInstructions.showMessages.mock.calls[0]?.[0].messages ?? [];
    expect(message).toMatchObject({ messageId: 'offlineMessage', title: { text: 'Missing internet connection' } });
    vi.advanceTimersByTime(10_000);
    phone.fireEvent('online');
    expect(controllerInstructions.showMessages).toHaveBeenCalledOnce();
    expect(controllerInstructions.hideMessage).toHaveBeenCalledWith(expect.objectContaining({ id: 'offlineMessage' }));
  });

  test('while the client is paused nobody is told, and nothing is synchronised', () => {
    // The pause comes first, so the loss and the return both fall into it; the return must not
    // wake the client either.
    onPause();
    phone.fireEvent('offline');
    vi.advanceTimersByTime(6000);
    phone.fireEvent('online');
    expect(controllerInstructions.showMessages).not.toHaveBeenCalled();
    expect(synchronized).toEqual([]);
    expect(App.config.pausing).toBe(true);
  });

  test('during the start it neither reloads the page nor synchronises: the start listens itself', () => {
    App.config.firstScreenChosen = false;
    phone.fireEvent('offline');
    phone.fireEvent('online');
    expect(events).toEqual(['offline', 'online']);
    expect(location.reload).not.toHaveBeenCalled();
  });
});

describe('pause and resume', () => {
  test('a pause ends the synchronisation; on a phone every running request is forgotten, in a browser not all', () => {
    phone.fireEvent('pause');
    expect(tree.stopFrequentSynchronize).toHaveBeenCalledOnce();
    // Makes the same device count as a browser, so the second pause clears background requests
    // only.
    phone.deviceReady = false;
    phone.fireEvent('pause');
    expect(controllerApp.clearRequestQueue.mock.calls.map(([{ onlyBackground }]) => onlyBackground)).toEqual([
      false,
      true,
    ]);
    expect(events).toEqual(['pause', 'pause']);
  });

  test('before the first screen a pause is ignored, and a phone that comes back starts anew', () => {
    App.config.firstScreenChosen = false;
    phone.fireEvent('pause');
    expect(App.config.pausing).toBe(false);
    phone.fireEvent('resume');
    expect(location.reload).toHaveBeenCalledOnce();
    expect(events).toEqual([]);
  });

  test.each([true, false])('a resume that ends with %s tells those who wait for it', (success) => {
    onResume();
    expect(synchronized[0]).toMatchObject({ url: 'treeData', params: { renewSessionId: true }, emergency: true });
    // The clock stands still here, so the moment at which the resume began can be compared
    // exactly. It stays in the configuration until the answer comes, and becomes false also after
    // a failure.
    expect(App.config.resuming).toBe(Date.now());
    answerSync({ success });
    expect(App.config.resuming).toBe(false);
    expect(events).toEqual(['initializeServer', 'resume', `done resume ${success}`]);
  });

  test('logged out, a resume asks the service for nothing but still follows a link', () => {
    const handleLink = vi.spyOn(UniversalLinks, 'handleLink');
    App.config.appStatus = 0;
    onResume();
    // The link is followed only after a short delay, so the timers have to run first.
    vi.advanceTimersByTime(100);
    expect(synchronized).toEqual([]);
    expect(events).toEqual([]);
    expect(handleLink).toHaveBeenCalledOnce();
    // Clearing the mocks after each test empties their calls but leaves a spy in place, so this
    // one is taken off by hand.
    handleLink.mockRestore();
  });
});

// The clock starts at 10:15:42, so the first tick comes after 18,000 ms, at 10:16:00. The second
// start at 10:16:30 ticks at once, and the 90 seconds after it bring 10:17 and 10:18: four in all.
test('the ticker fires on every full minute, and a second start of it ticks at once', () => {
  fireMinutesTicker();
  vi.advanceTimersByTime(17_999);
  expect(events).toEqual([]);
  vi.advanceTimersByTime(1);
  expect(events).toHaveLength(1);
  vi.advanceTimersByTime(30_000);
  fireMinutesTicker();
  expect(events).toHaveLength(2);
  vi.advanceTimersByTime(30_000 + 60_000);
  expect(events).toHaveLength(4);

  // A desktop browser without any input pauses at a tick, and the next input wakes it.
  const page = new EventTarget();
  // Takes the place of the document, so that input can be sent to whatever listens there.
  vi.stubGlobal('document', page);
  App.config.deviceType = 'desktop||Linux';
  phone.deviceReady = false;
  vi.advanceTimersByTime(60_000);
  page.dispatchEvent(new Event('mousemove'));
  // Now it is 10:21, two minutes after the mouse has moved, and the client is still awake.
  vi.advanceTimersByTime(120_000);
  expect(App.config.pausing).toBe(false);
  // Whoever records a trip touches nothing for hours.
  App.config.itemTracking.isTrackingActive = true;
  vi.advanceTimersByTime(60_000);
  expect(App.config.pausing).toBe(false);
  // The setup doesn't put this value back. With it off, the tick at 10:23 pauses the client.
  App.config.itemTracking.isTrackingActive = false;
  vi.advanceTimersByTime(60_000);
  expect(App.config.pausing).toBe(true);
  page.dispatchEvent(new Event('keydown'));
  expect(App.config.pausing).toBe(false);
  // The wake-up by a key synchronises once; the mouse move before it, while the client was awake,
  // has asked for nothing.
  expect(synchronized).toHaveLength(1);
});

// Setting the system time moves the clock without running any timer, as a sleep does. The first
// resume falls into the minute in which the ticker was started and has nothing to catch up on; the
// second finds a later one and ticks once, not for every minute missed.
test('who comes back after a sleep sees the present times at once', () => {
  const countTicks = () => events.filter((name) => name === 'AppMinutesTicker').length;
  fireMinutesTicker();
  // Drops whatever the start of the ticker has fired, so that only the resumes are counted.
  events.length = 0;
  onResume();
  expect(countTicks()).toBe(0);
  // No timer has run meanwhile.
  vi.setSystemTime(new Date('2024-03-16T08:00:10'));
  onResume();
  expect(countTicks()).toBe(1);
});
