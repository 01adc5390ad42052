/*
 * Checks DeviceStorage on a device made anew for each test, and formatSize on its own. Where the
 * worker matters, a fake one collects the requests, and the test decides when they are answered or
 * fail, so that a removal or a second write can be placed in between. Callbacks are compared by
 * their whole list of calls, which shows the result and also that none is heard twice.
 */
import { beforeEach, describe, expect, test, vi } from 'vitest';
import { compress } from './compressor.ts';
import { readLogOptionsFrom } from './log.ts';
import { DeviceStorage, formatSize } from './storage.ts';
import type { CompressAnswer, CompressRequest } from './storage-worker.ts';
import { MemoryStorage } from './testing/memory-storage.ts';

/**
 * One of the keys in compressIds, so its values take the way through the worker.
 */
const TRIP = 'vexa.com.app.itemTracking';

/** Answers when the test says so, or fails. */
class SlowWorker {
  requests: CompressRequest[] = [];
  onmessage?: (event: { data: CompressAnswer }) => void;
  onerror?: (event: { message: string }) => void;
  terminate = vi.fn();

  postMessage(request: CompressRequest): void {
    this.requests.push(request);
  }

  answer(): void {
    // The list is emptied before the answers go out, so a second call doesn't repeat them.
    for (const [, key, text, id] of this.requests.splice(0)) this.onmessage?.({ data: [key, compress(text), id] });
  }

  /**
   * The requests stay in the list, so answer() can still deliver them after the failure.
   */
  fail(): void {
    this.onerror?.({ message: 'out of memory' });
  }
}

let device: MemoryStorage;
beforeEach(() => {
  device = new MemoryStorage();
});

function storageWith(worker: SlowWorker): DeviceStorage {
  return new DeviceStorage(
    () => device,
    () => worker as unknown as Worker,
  );
}

describe('values', () => {
  // The last column is what getItem gives when 'before' was stored first. 5 comes back as '5',
  // because only text containing { or [ is parsed. For the same reason 'a [remark' is parsed too,
  // which fails and gives undefined. The last three values are ignored by setItem, so 'before'
  // stays.
  test.each([
    ['a number', 5, '5'],
    ['zero', 0, '0'],
    ['true', true, 'true'],
    ['an object', { a: [1] }, { a: [1] }],
    ['the text "null"', 'null', undefined],
    ['a text that only looks like an object', 'a [remark', undefined],
    ['nothing', null, 'before'],
    ['false', false, 'before'],
    ['an empty text', '', 'before'],
  ])('%s is read back as text or object', (_, value, expected) => {
    const storage = new DeviceStorage(() => device);
    storage.setItem('key', 'before');
    storage.setItem('key', value);
    expect(storage.getItem('key')).toEqual(expected);
  });

  test('a path leads into an object, and to nothing where a step is missing or 0', () => {
    const storage = new DeviceStorage(() => device);
    storage.setItem('key', { user: { name: 'Ann', age: 0 } });
    expect(storage.getItem('key', ['user', 'name'])).toBe('Ann');
    expect(storage.getItem('key', ['user', 'age'])).toBeUndefined();
    // The walk ends at the missing group and doesn't go on to read a name from undefined.
    expect(storage.getItem('key', ['group', 'name'])).toBeUndefined();
  });

  test('a full device keeps the value before and says so', () => {
    // With this limit the 5 characters of 'short' fit and the 21 of the second text don't.
    device = new MemoryStorage(10);
    const storage = new DeviceStorage(() => device);
    const callback = vi.fn();
    storage.setItem('key', 'short');
    storage.setItem('key', 'much longer than that', callback);
    expect(storage.getItem('key')).toBe('short');
    expect(callback.mock.calls).toEqual([[false]]);
  });

  test('a device that forbids its storage reads as empty', () => {
    const storage = new DeviceStorage(() => {
      throw new Error('SecurityError');
    });
    expect(storage.getItem('key')).toBeUndefined();
  });

  test('values are applied to what is stored', () => {
    const storage = new DeviceStorage(() => device);
    expect(storage.applyToItem('key', { a: 1, b: 1 })).toEqual({ a: 1, b: 1 });
    expect(storage.applyToItem('key', { b: 2 })).toEqual({ a: 1, b: 2 });
    expect(storage.getItem('key')).toEqual({ a: 1, b: 2 });
  });

  test('the log never holds the credential or the remembered accounts', () => {
    const log = vi.spyOn(console, 'log').mockImplementation(() => {});
    readLogOptionsFrom(() => ({ debug: 0 }));
    const storage = new DeviceStorage(() => device);
    storage.setItem('vexa.com.app.aid', 'CREDENTIAL');
    storage.setItem('vexa.com.app.ac', [{ aid: 'CREDENTIAL', uid: 'ann@example.com' }]);
    readLogOptionsFrom(() => ({}));
    const lines = log.mock.calls.join();
    // Without this line the next check would also pass on an empty log.
    expect(lines).toContain("Set local store 'vexa.com.app.ac'");
    expect(lines).not.toMatch(/CREDENTIAL|ann@/);
  });
});

describe('large values and their worker', () => {
  // 500 equal points: only such repetition lets the compressed text stay below a tenth of the
  // JSON.
  const points = { tracks: Array.from({ length: 500 }, () => [51.5, -0.12]) };

  test('are written compressed when the worker has answered, each callback heard once', () => {
    const worker = new SlowWorker();
    const storage = storageWith(worker);
    const callback = vi.fn();
    storage.setItem(TRIP, { tracks: [] }, callback);
    storage.setItem(TRIP, points, callback);
    expect(storage.getItem(TRIP)).toBeUndefined();
    // The answers come in the order of the requests, so the points are written last and stay.
    worker.answer();
    expect(storage.getItem(TRIP)).toEqual(points);
    expect((device.getItem(TRIP) as string).length).toBeLessThan(JSON.stringify(points).length / 10);
    expect(callback.mock.calls).toEqual([[true], [true]]);
  });

  test('a write that the worker still holds does not bring a removed value back', () => {
    const worker = new SlowWorker();
    const storage = storageWith(worker);
    const callback = vi.fn();
    storage.setItem(TRIP, points, callback);
    // Raises the key's count of removals to 1. The held write remembers 0, so finishWrite drops it
    // and reports false.
    storage.removeItem(TRIP);
    // Removals are counted for each key, so this write is still stored by the same round of
    // answers.
    storage.setItem('vexa.com.app.stats', { users: 3 });
    worker.answer();
    expect(device.getItem(TRIP)).toBeNull();
    expect(callback.mock.calls).toEqual([[false]]);
    expect(storage.getItem('vexa.com.app.stats')).toEqual({ users: 3 });

    // A write that begins after the removal remembers the new count and is stored as usual.
    storage.setItem(TRIP, points);
    worker.answer();
    expect(storage.getItem(TRIP)).toEqual(points);
  });

  test('a worker that fails loses nothing: what it held and what follows is compressed by the page', () => {
    const worker = new SlowWorker();
    const storage = storageWith(worker);
    const callback = vi.fn();
    storage.setItem(TRIP, points, callback);
    // The write is still pending, so its text is compressed and stored within this call.
    worker.fail();
    expect(storage.getItem(TRIP)).toEqual(points);
    storage.setItem(TRIP, { tracks: [] }, callback);
    expect(storage.getItem(TRIP)).toEqual({ tracks: [] });
    expect(callback.mock.calls).toEqual([[true], [true]]);
    // This late answer carries the id of a write that is already finished. finishWrite no longer
    // finds it, so the newer value stays.
    worker.answer();
    expect(storage.getItem(TRIP)).toEqual({ tracks: [] });
  });

  const brokenStart = (): Worker => {
    throw new Error('no workers here');
  };
  // In the first case initWorker catches the error, in the second it never runs. Both leave the
  // storage without a worker, and the value is readable right after setItem.
  test.each([
    ['that cannot start', brokenStart],
    ['that is switched off', undefined],
  ])('a worker %s is not needed', (_, start) => {
    const storage = new DeviceStorage(() => device, start);
    storage.setItem(TRIP, points);
    expect(storage.getItem(TRIP)).toEqual(points);
  });
});

// The unit changes at 1000, but the division is by 1024: 1000 / 1024 is 0.98 KB. 1048576 / 1024 is
// 1024, which is no longer below 1000, so it is divided once more to 1.00 MB.
test.each([
  [999, '999 B'],
  [1000, '0.98 KB'],
  [1_048_576, '1.00 MB'],
])('%d characters are %s', (count, expected) => {
  expect(formatSize(count)).toBe(expected);
});
