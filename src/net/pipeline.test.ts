/*
 * Drives the request pipeline without a network: the mocked transport records what would be sent
 * in `wire`, and each test answers by hand in the order that it needs. A request goes in through
 * `send`, whose returned array fills when the pipeline calls back, and `answer` ends the recorded
 * exchange at an index of `wire`. The mocked mask keeps its targets in `covered`, so a test can
 * tell whether one is still up. App.config, `wire`, `covered` and the log are shared by all tests,
 * and are set back before each one together with a new pipeline.
 */
import { beforeEach, describe, expect, it, vi } from 'vitest';
import { registerFake } from '../base/testing/registry-fake.ts';
import { App } from '../core/app.ts';
import { BrowserDevice } from '../core/device/browser-device.ts';
import { useDevice } from '../core/device/device.ts';
import { memoryLog } from '../core/log.ts';
import { FakeDevice } from '../core/testing/fake-device.ts';
import { RequestPipeline } from './pipeline.ts';
import type { ClientAnswer, ServerRequest } from './request.ts';
import type { Exchange } from './transport.ts';

/** What was sent, and the means to answer it. */
const wire = vi.hoisted(() => [] as Exchange[]);
vi.mock('./transport.ts', () => ({
  exchange: (sent: Exchange) => {
    // The parameters are those of the moment.
    wire.push({ ...sent, params: { ...sent.params } });
    // An abort ends in the same `onEnd` as an answer. Status 0 with no text is what the pipeline
    // decodes as `noAnswer: true`, provided that the request is still active.
    return { abort: () => sent.onEnd('', 0) };
  },
}));

/** What is covered at the moment. */
const covered = vi.hoisted(() => new Set<unknown>());
// The set holds targets, not requests: two masks on 'form' are one entry, and a single hideWait
// removes it for both. That is why the pipeline has to check whether a waiting request still needs
// the mask.
vi.mock('./wait-mask.ts', () => ({
  toOptions: (wait: object) => wait,
  showWait: ({ target }: { target: unknown }) => covered.add(target),
  hideWait: (target: unknown) => covered.delete(target),
}));

const showMessages = vi.fn();
let pipeline: RequestPipeline;

/** Sends a request and keeps what its callback hears. */
function send(url: string, options: Partial<ServerRequest> = {}): ClientAnswer[] {
  // The caller gets this array before it is filled, so a test may keep it and compare it after the
  // answers. An empty one means that the callback never ran.
  const answers: ClientAnswer[] = [];
  // The options come last, so a test can put its own `callbackFunction` in place of this one; the
  // returned array then stays empty.
  pipeline.send({ url, callbackFunction: (answer) => answers.push(answer), ...options });
  return answers;
}

/**
 * The index counts exchanges, not requests: a request that is repeated twice takes three places in
 * `wire`. Text goes out unchanged, so that a test can send broken JSON. An index that was never
 * sent is passed over silently.
 */
function answer(index: number, text: object | string, status = 200): void {
  wire[index]?.onEnd(typeof text === 'string' ? text : JSON.stringify(text), status);
}

const sent = (): string[] => wire.map(({ url }) => url.replace('/app/1.8/', ''));

beforeEach(() => {
  vi.useFakeTimers();
  // Emptied in place, because the mocked transport holds on to this very array.
  wire.length = 0;
  covered.clear();
  showMessages.mockClear();
  registerFake('controllerInstructions', { showMessages, hideMessage: () => {} });
  // Status 2 is the lowest that lets every path through the log-in gate. With `autoLogin` off, the
  // log-in that is sent along comes from `aid` and `uid` here and not from the storage.
  Object.assign(App.config, {
    appStatus: 2,
    hasConnection: true,
    pausing: false,
    serverRelativPath: true,
    myUserCode: undefined,
    aid: 'secret-credential',
    uid: 'mia@example.org',
    autoLogin: false,
    lastError: undefined,
  });
  memoryLog.removeAll();
  // A new pipeline counts its requests from 0 again, on which the expected `rID` values such as
  // null_0 rest.
  pipeline = new RequestPipeline();
});

describe('gates', () => {
  // The columns are the name, the settings, the path, the options, what the callback hears, and
  // how many messages appear. An empty list of answers means that the request ends without a
  // callback, as before a log-in or for background work in a pause.
  it.each([
    ['offline, foreground', { hasConnection: false }, 'treeData', {}, [{ success: false, noAnswer: true }], 1],
    [
      'offline, background',
      { hasConnection: false },
      'treeData',
      { backgroundRequest: true },
      [{ success: false, noAnswer: true }],
      0,
    ],
    ['not logged in', { appStatus: 1 }, 'treeData', {}, [], 0],
    ['paused, background', { pausing: true }, 'treeData', { backgroundRequest: true }, [], 0],
  ] as const)('%s: nothing is sent', (_name, settings, url, options, answers, messages) => {
    Object.assign(App.config, settings);
    expect(send(url, options)).toEqual(answers);
    expect(wire).toEqual([]);
    expect(showMessages).toHaveBeenCalledTimes(messages);
  });

  it('lets through before the log-in what belongs to it', () => {
    App.config.appStatus = 1;
    send('account');
    send('bin/feedback', { commonUrl: true });
    send('itemData', { params: { action: 'statistics' } });
    // The path alone doesn't open itemData before the log-in: `statistics` passes, `insert` is
    // dropped, so three of the four requests arrive.
    send('itemData', { params: { action: 'insert' } });
    expect(wire.map(({ url }) => url)).toEqual(['/app/1.8/account', '/app/feedback', '/app/1.8/itemData']);
    expect(wire[0]?.params.rID).toBe('null_0');
  });
});

describe('a refused log-in', () => {
  it('is sent along twice more, and the third answer counts', () => {
    const answers = send('itemData');
    // The first refusal sets `requestCnt` to 1 and raises it to 2, the second raises it to 3, and
    // at 3 the pipeline stops repeating and hands the refusal to the caller.
    for (const index of [0, 1, 2]) answer(index, { success: false, code: 0 });
    expect(wire.map(({ params }) => [params.rID, params.aid])).toEqual([
      ['null_0', undefined],
      ['null_1', 'secret-credential'],
      ['null_2', 'secret-credential'],
    ]);
    expect(answers).toEqual([{ success: false, code: 0 }]);
  });

  // The log-in is spread both before and after the request's own parameters. The first spread
  // fixes the place of its keys, the second makes its values win, since overwriting a key doesn't
  // move it.
  it('stands at the beginning, which is all that the service reads of a stranger’s long form', () => {
    send('itemData', { params: { info: 'long' } });
    answer(0, { success: false, code: 0 });
    expect(Object.keys(wire[1]!.params).slice(0, 2)).toEqual(['aid', 'uid']);
  });

  it('is nobody else’s business', () => {
    vi.stubGlobal('location', { href: 'https://korvalta.example/', origin: 'https://korvalta.example' });
    // With `resume` the log-in is added before the first sending, without waiting for a refusal.
    // The address is on another origin than the stubbed page, so the credentials must stay out.
    send('https://elsewhere.example/x', { resume: true });
    send('https://korvalta.example/app/x', { resume: true });
    vi.unstubAllGlobals();
    expect(wire.map(({ params }) => params.aid)).toEqual([undefined, 'secret-credential']);
  });
});

it('logs a failed request without its secrets, and ends a request that nobody answered', () => {
  const answers = send('account', { params: { action: 'weblogin', email: 'a@b.c', pw: 'sesame', aid: 'cred' } });
  // The closing brace is missing, so parsing fails although the status is 200: the answer is
  // invalid, but there was one, hence `noAnswer: false`.
  answer(0, '{"success": false, "aid": "issued-credential"');
  expect(answers).toEqual([{ success: false, responseInvalid: true, noAnswer: false }]);
  const log = JSON.stringify(memoryLog.records.map(({ data }) => data));
  expect(log).toContain('Server Response invalid');
  // The word boundary makes `cred` match the value that was sent as `aid`, but not the beginning
  // of a longer word such as credential.
  expect(log).not.toMatch(/sesame|cred\b|issued-credential/);
  const lost = send('itemData');
  answer(1, '', 0);
  expect(lost).toEqual([{ success: false, responseInvalid: true, noAnswer: true }]);
});

describe('a blocking request', () => {
  it('holds the others back until its callback has run, and drops only what is repeated', () => {
    const order: string[] = [];
    send('treeData', {
      params: { renewSessionId: true },
      // The length of `wire` is read while the callback runs. It is still 2, the blocking request
      // and the emergency, which proves that the waiting ones leave only afterwards.
      callbackFunction: () => order.push(`answered, sent ${wire.length}`),
    });
    const first = send('a', { params: { x: 1 } });
    const repeat = send('a', { params: { x: '1' } });
    // Equal to the one before but without a callback: it must not push out a request whose caller
    // waits for the answer. The number 1 and the text '1' count as equal, too.
    pipeline.send({ url: 'a', params: { x: 1 } });
    send('a', { params: { x: 1, y: 2 } });
    send('b', { emergency: true });
    expect(sent()).toEqual(['treeData', 'b']);
    answer(0, { success: true });
    expect(order).toEqual(['answered, sent 2']);
    expect(sent()).toEqual(['treeData', 'b', 'a', 'a']);
    answer(2, { success: true });
    // The screen that has asked first may be gone.
    expect([first, repeat]).toEqual([[], [{ success: true }]]);
  });

  // The third change equals the first, but a different one stands between them. Were the third
  // dropped as a repetition, 0 would be the last value that the service hears.
  it('keeps the order of changes: on, off and on again is on', () => {
    send('treeData', { params: { renewSessionId: true } });
    const answers = [1, 0, 1].map((value) => send('userData', { params: { config: 'demo', value } }));
    answer(0, { success: true });
    for (const index of [1, 2, 3]) answer(index, { success: true });
    expect(answers).toEqual([[{ success: true }], [{ success: true }], [{ success: true }]]);
  });

  it('is given up after 15 seconds; what waits goes out with the next answer', () => {
    send('treeData', { params: { renewSessionId: true } });
    send('a');
    // The end of the block doesn't send what waits: `b` passes at once, while `a` stays in the
    // queue until an answer arrives.
    vi.advanceTimersByTime(15_000);
    send('b');
    expect(sent()).toEqual(['treeData', 'b']);
    answer(1, { success: true });
    expect(sent()).toEqual(['treeData', 'b', 'a']);
  });
});

describe('a pause', () => {
  it('in a browser forgets only what nobody waits for', () => {
    const form = send('itemData');
    const background = send('treeData', { backgroundRequest: true });
    pipeline.clearRequestQueue({ onlyBackground: true });
    answer(1, { success: true });
    answer(0, { success: true });
    expect([form, background]).toEqual([[{ success: true }], []]);
  });

  // The callback runs inside clearRequestQueue. The request is then no longer active, so the late
  // answer finds nothing to end and the caller hears exactly one result.
  it('on a phone ends the others at once; their late answers are dropped', () => {
    const form = send('itemData');
    pipeline.clearRequestQueue();
    answer(0, { success: true });
    expect(form).toEqual([{ success: false, noAnswer: true }]);
  });

  it('in a browser lets somebody go on who has looked at another app; a phone sends nothing', () => {
    App.config.pausing = true;
    const waitedFor = send('account');
    answer(0, { success: true });
    useDevice(new FakeDevice());
    const onPhone = send('account');
    // The device is shared by all tests and isn't set back by beforeEach, so the browser has to
    // return here.
    useDevice(new BrowserDevice());
    expect([waitedFor, onPhone, sent()]).toEqual([
      [{ success: true }],
      [{ success: false, noAnswer: true }],
      ['account'],
    ]);
  });

  it('in a browser sends what somebody has entered, whatever that has waited for; the rest waits for the resume', () => {
    send('treeData', { params: { renewSessionId: true }, backgroundRequest: true });
    send('tempPicture', { blockRequests: true });
    const expense = send('itemCostsData');
    send('sync', { backgroundRequest: true });
    App.config.pausing = true;
    // Forgetting treeData lifts its block, and tempPicture goes out and blocks in turn. So
    // itemCostsData needs the answer to the picture, while sync, as background work, stays in the
    // queue for as long as the pause lasts.
    pipeline.clearRequestQueue({ onlyBackground: true });
    // The late answer to what was forgotten ends nobody's block.
    answer(0, { success: true });
    expect(sent()).toEqual(['treeData', 'tempPicture']);
    answer(1, { success: true });
    answer(2, { success: true });
    expect([sent(), expense]).toEqual([['treeData', 'tempPicture', 'itemCostsData'], [{ success: true }]]);
    App.config.pausing = false;
    // An emergency passes any block, and its answer gives the queue the occasion to send sync.
    send('treeData', { emergency: true });
    answer(3, { success: true });
    expect(sent().slice(3)).toEqual(['treeData', 'sync']);
  });

  it('in a browser sends at once what has waited for news or for its mask, also beside a picture on its way', () => {
    send('sync', { backgroundRequest: true });
    send('tempPicture', { blockRequests: true });
    // Any answer ends a block, so the next one begins while the picture is still on its way.
    answer(0, { success: true });
    send('treeData', { params: { renewSessionId: true }, backgroundRequest: true });
    send('chatDataUser');
    send('itemData', { wait: { target: 'form' } as never });
    App.config.pausing = true;
    // Two kinds of waiting end here: chatDataUser leaves the queue because its blocker is
    // forgotten, and itemData starts without the rest of the delay for its mask.
    pipeline.clearRequestQueue({ onlyBackground: true });
    const all = ['sync', 'tempPicture', 'treeData', 'chatDataUser', 'itemData'];
    expect(sent()).toEqual(all);
    // The timer of the mask still fires, but the request has already left the covering set, so it
    // isn't sent twice.
    vi.advanceTimersByTime(300);
    expect(sent()).toEqual(all);
  });

  // During the pause an emergency is queued without any callback, unlike a foreground request on a
  // phone, which fails at once.
  it('keeps an emergency for later', () => {
    App.config.pausing = true;
    const answers = send('account', { emergency: true });
    App.config.pausing = false;
    send('treeData');
    answer(0, { success: true });
    answer(1, { success: true });
    expect([sent(), answers]).toEqual([['treeData', 'account'], [{ success: true }]]);
  });
});

describe('no mask stays up', () => {
  const wait = { target: 'form' } as never;
  /** Sends a request with a mask that has to wait behind a synchronisation. */
  const sendBlocked = (): ClientAnswer[] => {
    // The block comes first; the second request then gets its mask, and joins the queue only when
    // the timer for the mask has run.
    send('treeData', { params: { renewSessionId: true } });
    const answers = send('itemData', { wait });
    vi.advanceTimersByTime(300);
    expect([...covered]).toEqual(['form']);
    return answers;
  };
  const failed = { success: false, noAnswer: true };

  // A released request goes through `send` again and meets the gates as they are then. Offline,
  // its caller hears of the failure; logged out, it ends silently. The mask goes in both cases.
  it.each([
    ['the connection is lost', { hasConnection: false }, [failed]],
    ['the user is logged out', { appStatus: 0 }, []],
  ] as const)('when %s while the request waits', (_name, settings, expected) => {
    const answers = sendBlocked();
    Object.assign(App.config, settings);
    answer(0, { success: true });
    expect([answers, covered.size]).toEqual([expected, 0]);
  });

  it('when a repeated request is dropped, except while the other one needs it', () => {
    sendBlocked();
    send('itemData', { wait });
    vi.advanceTimersByTime(300);
    expect([...covered]).toEqual(['form']);
    // This one replaces the waiting request, whose mask is on another target. Nobody in the queue
    // needs 'form' any more, so only 'row' stays.
    send('itemData', { wait: { target: 'row' } as never });
    vi.advanceTimersByTime(300);
    expect([...covered]).toEqual(['row']);
    answer(0, { success: true });
    // A released request with a mask starts over in `send`, so it has to wait for the timer once
    // more before it is sent.
    vi.advanceTimersByTime(300);
    answer(1, { success: true });
    expect([sent(), covered.size]).toEqual([['treeData', 'itemData'], 0]);
  });

  it('when a request is cancelled', () => {
    send('search', { wait });
    vi.advanceTimersByTime(300);
    pipeline.cancelRequest({ url: 'search' });
    expect(covered.size).toBe(0);
  });
});

it('answers only the latest search', () => {
  const first = send('search', { params: { text: 'a' } });
  pipeline.cancelRequest({ url: 'search' });
  const second = send('search', { params: { text: 'ab' } });
  answer(0, { success: true });
  answer(1, { success: true });
  expect([first, second]).toEqual([[], [{ success: true }]]);
});

// Both answers carry the same message, so the single call can come only from the foreground
// request.
it('shows what the service says, as cleaned markup, but not for the background', () => {
  const serverMessages = [
    { title: { text: 'Sorry' }, text: 'No', buttonConfig: [{ text: 'Open', weblink: 'https://x.example' }] },
  ];
  send('itemData');
  send('treeData', { backgroundRequest: true });
  answer(0, { success: false, serverMessages });
  answer(1, { success: false, serverMessages });
  expect(showMessages).toHaveBeenCalledOnce();
  const shown = showMessages.mock.calls[0]?.[0].messages[0];
  expect([String(shown.title.text), String(shown.text), shown.buttonConfig.length]).toEqual(['Sorry', 'No', 1]);
});

it('takes what somebody answers in the service’s place', async () => {
  // The substitute is asked before the pipeline decides about repeating. The refused treeData is
  // therefore not sent again, and itemData, for which it returns undefined, keeps its own answer.
  pipeline.substitute = ({ url }) => (url === 'treeData' ? Promise.resolve({ success: true, object: 1 }) : undefined);
  const answers = send('treeData');
  const others = send('itemData');
  answer(0, { success: false, code: 0 });
  answer(1, { success: true });
  // The substituted answer arrives through a promise, so its callback runs only once the
  // microtasks have had their turn.
  await Promise.resolve();
  expect([answers, others, sent()]).toEqual([
    [{ success: true, object: 1 }],
    [{ success: true }],
    ['treeData', 'itemData'],
  ]);
});
