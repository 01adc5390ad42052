/*
 * Checks what a log call leaves behind in three places: the lines kept in memoryLog, the console,
 * and the error reports that go out as requests through a fake controllerApp. The tests answer
 * these requests themselves, so a report can fail or arrive when a test wants it. Log, stored
 * options and last error outlive a single test and are therefore set back before each one. The
 * last group sends credentials in many spellings through the log and expects them masked, while
 * harmless text stays.
 */
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest';
import { holdClock } from '../base/clock.ts';
import { registerFake } from '../base/testing/registry-fake.ts';
import { App } from './app.ts';
import './error-report.ts';
import { answerRequest, type ServerRequest } from '../base/testing/requests.ts';
import { getLocalConfig, setLocalConfig } from './local-config.ts';
import {
  getExecutionTime,
  logDebug,
  logError,
  logInfo,
  logObject,
  logUncaughtError,
  memoryLog,
  readLogOptionsFrom,
} from './log.ts';
import { maskSecrets } from './secrets.ts';
import { MemoryStorage } from './testing/memory-storage.ts';

let requests: ServerRequest[] = [];
const answer = (success: boolean): void => answerRequest(requests.at(-1), { success });
const messages = (): string[] => memoryLog.records.map(({ data }) => data.message);
const printed = vi.spyOn(console, 'log').mockImplementation(() => {});

beforeEach(() => {
  vi.stubGlobal('localStorage', new MemoryStorage());
  requests = [];
  registerFake('controllerApp', { send: (request: ServerRequest) => requests.push(request) });
  // Needs the storage stub from above, and also drops the start options that getStartOptions() has
  // cached, so no debug level is carried over.
  setLocalConfig('vexa', {});
  App.config.lastError = undefined;
  memoryLog.clearStore();
  printed.mockClear();
});
afterEach(() => holdClock());

test('keeps 31 lines, the last ones', () => {
  for (let line = 1; line <= 40; line++) logInfo(`line ${line}`);
  expect(messages()).toHaveLength(31);
  expect([messages()[0], messages().at(-1)]).toEqual(['line 10', 'line 40']);
});

test('tells the time since the line before, in five places or more', () => {
  holdClock(0);
  // Starts the measuring at 0. After that each line counts from the one before: 1500 - 0, then
  // 201500 - 1500 = 200000, whose six digits are not cut to five places.
  getExecutionTime(true);
  expect(logInfo('first')).toBe('[ExecTime:     0]first');
  holdClock(1500);
  expect(logInfo('second')).toBe('[ExecTime:  1500]second');
  holdClock(201_500);
  expect(logInfo('third')).toBe('[ExecTime: 200000]third');
});

test('the console shows the levels that the developer asks for', () => {
  // Logs once with the empty options, so that the level set next has to replace options already
  // read.
  logError('unseen');
  setLocalConfig('vexa', { debug: 1 });
  printed.mockClear();
  logDebug('debug');
  logInfo('info');
  logError('error');
  // The part in brackets holds the time, which differs from run to run.
  expect(printed.mock.calls.map(([line]) => line.replace(/\[.*\]/, ''))).toEqual(['INFO   info', 'ERROR  error']);
});

describe('errors', () => {
  test('the same error twice in a row counts once', () => {
    // The second A directly repeats the first and is dropped; the last one counts again because B
    // came between.
    for (const message of ['A', 'A', 'B', 'A']) logError(message);
    expect(messages()).toEqual(['A', 'B', 'A']);
    expect(requests).toHaveLength(3);
  });

  test('a report carries the whole log; only its arrival empties it', () => {
    logInfo('before');
    logError('broken');
    answer(false);
    // The failure is noted as INFO, not as an error, and the earlier lines stay for the next
    // report.
    expect(messages()).toEqual(['before', 'broken', 'Error Report failed']);
    logError('broken again');
    const sent = JSON.parse(requests[1]?.params?.feedback as string) as { type: string; message: string }[];
    expect(sent.map(({ type, message }) => type + message)).toEqual([
      'INFO  before',
      'ERROR broken',
      'INFO  Error Report failed',
      'ERROR broken again',
    ]);
    answer(true);
    expect(messages()).toEqual([]);
  });

  test('an exception comes back to the caller, and the next one is logged again', () => {
    const exception = new Error('no item');
    // Both turns use the same message, and both are kept: an error that is thrown back isn't held
    // for a repetition. The caller has it in hand, so no report is sent.
    for (let turn = 0; turn < 2; turn++) expect(() => logError('failed', null, exception)).toThrow(exception);
    expect(messages()).toEqual(['failed', 'failed']);
    expect(requests).toHaveLength(0);
  });

  test('with reportOnly it is reported as an uncaught one', () => {
    logError('failed', null, new Error('no item'), true);
    expect(messages()[1]).toMatch(/^Unhandled: failed\nFile: null\nLineNumber: null\nColumnNumber: null.*no item/s);
    expect(requests).toHaveLength(1);
  });

  test('foreign scripts are ignored', () => {
    // Browsers give just this text, without file or line, for errors in scripts of another origin.
    logUncaughtError('Script error.', '', 0, 0);
    expect(messages()).toEqual([]);
  });
});

test('an unreadable developer option does not log itself for ever', () => {
  // Written past setLocalConfig(), which would store readable JSON. The reader set next has no
  // cache, so each log line meets the broken entry again; if that failure were logged in turn, it
  // would never end.
  localStorage.setItem('vexa.com.app.localConfig', 'not { readable');
  readLogOptionsFrom(() => getLocalConfig('vexa'));
  logInfo('still here');
  expect(messages()).toEqual(['still here']);
});

test('an object is dumped by its properties, one level unless asked for more', () => {
  const value = { name: 'Ann', count: 0, inner: { deep: 1 }, run: () => {} };
  // The function is left out, and the inner object appears only as its plain text. A limit of 2
  // opens it as well.
  expect(logObject(value)).toBe('\n  name:"Ann",\n  count:\n  inner:"[object Object]",');
  expect(logObject(value, 1, 2)).toContain('\n  inner:\n    deep:"1","[object Object]",');
});

describe('secrets', () => {
  const secrets = /SECRET|s3cret|CREDENTIAL|ann@example/;

  test('a mistyped log-in leaves none in the log or in its report', () => {
    const raw =
      '{"success":false,"aid":"CREDENTIAL","ac":[{"aid": "CREDENTIAL"}],"nested":"{\\"pw\\":\\"SE\\\\\\"CRET\\"}"';
    // The password contains quotes and what looks like a second pw field, so masking must not stop
    // at the first closing quote.
    logError(`Rq: account:: Request failed. Server Response invalid: ${raw} Params used: `, {
      action: 'weblogin',
      pw: 's3cret", pw: "s3cret',
      aid: 'CREDENTIAL',
      uid: 'ann@example.com',
      confirmationCode: 'SECRET',
      devicetoken: 'SECRET',
    });
    expect(messages()[0]).toContain('action:"weblogin"');
    expect(messages()[0]).toContain('"success":false');
    expect(messages()[0]).not.toMatch(secrets);
    expect(requests[0]?.params?.feedback).not.toMatch(secrets);
  });

  test.each([
    'catch anchor: https://host/app?autoLogin=SECRET&i=SECRET#t=SECRET end',
    'form action=add&pw=SECRET&confirmationCode=SECRET end',
    'cut off {"user":3,"pw":"SECRET and the rest',
    "Params {'devicetoken': 'SECRET', other: 1} end",
    'page /?autoLogin=SECRET end',
  ])('%s', (line) => {
    expect(logInfo(line)).not.toMatch(secrets);
    // The text behind a secret has to survive. Only the line that is cut off inside the password
    // may end with the mask, as nothing tells where the value stops.
    expect(logInfo(line)).toMatch(/end$|\*\*\*"?$/);
  });

  test('an answer of any length passes at once', () => {
    // About 1.3 million characters of beginnings that never become a full match: 26 per round,
    // 50,000 rounds. A pattern that tries again from each position would take far more than the
    // second allowed below.
    const long = ['a.', 'http://', 'password', 'pw  ', 'pw:\\"'].map((part) => part.repeat(50_000)).join('\n');
    const start = performance.now();
    maskSecrets(long);
    expect(performance.now() - start).toBeLessThan(1000);
  });

  test('what only looks similar stays', () => {
    // Names that merely contain code or aid, and an address without a query, must pass unchanged.
    const line = 'code: 0, status: 2, userCode=127, aidEcrypt: true, https://host/a/b';
    expect(logInfo(line)).toContain(line);
  });
});
