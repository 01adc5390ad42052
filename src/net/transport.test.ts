/*
 * Holds the standstill limit of an upload against a fake connection and faked timers: progress has
 * to restart it, and a full minute of silence has to end the exchange by way of abort.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { exchange } from './transport.ts';

const MINUTE = 60_000;
let connection: FakeConnection;

/** A line on which nothing moves by itself. */
class FakeConnection {
  upload: { onprogress?(progress: object): void } = {};
  status = 0;
  responseText = '';
  onloadend?(): void;
  constructor() {
    connection = this;
  }
  open(): void {}
  send(): void {}
  abort(): void {
    this.onloadend?.();
  }
}

beforeEach(() => {
  vi.useFakeTimers();
  vi.stubGlobal('XMLHttpRequest', FakeConnection);
});
afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllGlobals();
});

test('an upload may take as long as its line, but ends without an answer once nothing has moved for a minute', () => {
  const onEnd = vi.fn();
  exchange({ url: 'picture', params: {}, file: new Blob(['picture']), onEnd });
  // A pause here is 59,999 ms, one short of the limit, so almost ten minutes pass without an end.
  for (let minutes = 0; minutes < 10; minutes++) {
    vi.advanceTimersByTime(MINUTE - 1);
    connection.upload.onprogress?.({ loaded: minutes, total: 100 });
  }
  expect(onEnd).not.toHaveBeenCalled();
  vi.advanceTimersByTime(MINUTE);
  expect(onEnd.mock.calls).toEqual([['', 0]]);
});
