/*
 * Tests the ticks that order all changes, and the answers that clients get by naming a tick. The
 * first test works on a bare database with a clock it sets itself. The others start a service each
 * and speak to it through `TestClient`, where the `sy_ts` of entry 99 is what a later request
 * sends back.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { Database } from './database.ts';
import { startService, synced, TestClient } from './testing/client.ts';

// Runs after a failed test too, so that no later test is left with a clock that stands still.
afterEach(() => void vi.useRealTimers());

test('every change has a tick of its own, also within a second and after the clock was set back', () => {
  const db = new Database(':memory:');
  // Lies ahead of the revision of the new database, so the first change can take its tick from the
  // clock.
  const start = db.revision + 1000;
  vi.useFakeTimers({ toFake: ['Date'], now: start * 1000 });
  const ticks = [db.change((rev) => rev), db.change((rev) => rev)];
  vi.setSystemTime((start - 5000) * 1000);
  ticks.push(db.change((rev) => rev));
  vi.setSystemTime((start + 5000) * 1000);
  // A nested change shares the outer tick: a lower inner one would show in this minimum, a higher
  // one in the revision checked below.
  ticks.push(db.change((rev) => db.change((inner) => Math.min(rev, inner))));
  // The second tick is one higher because the clock stands still, the third goes on counting
  // although the clock is 5000 seconds behind, and the last follows the clock again.
  expect(ticks).toEqual([start, start + 1, start + 2, start + 5000]);

  const failed = () =>
    db.change(() => {
      // Written before the error, so the empty table below proves that the row was rolled back.
      db.insert('feedback', { type: 'Feedback', feedback: '', createTime: 0 });
      throw new Error('stop');
    });
  expect(failed).toThrow('stop');
  expect(db.revision, 'an undone change has none').toBe(start + 5000);
  expect(db.all('SELECT * FROM feedback')).toEqual([]);
  db.close();
});

test('an answer brings what has changed since the time that the request names, however often it asks', async () => {
  const { app, address } = await startService();
  const client = new TestClient(address);
  const start = synced(await client.signUp({ app }, 'nora@example.org', 'abcd'), 99) as { sy_ts: number };
  const { sync } = await client.send('treeData', { sy_ts: start.sy_ts });
  expect(sync?.data, 'nothing new, and yet a time').toEqual([{ code: 99, object: start }]);

  const renamed = await client.send('userData', { action: 'insert', name: ' Nora Vogt ', sy_ts: start.sy_ts });
  // The codes come in the order in which `buildSync` runs its subjects; those without news add no
  // entry.
  expect(renamed.sync?.data.map(({ code }) => code)).toEqual([99, 0, 2, 1]);
  await client.send('userData', { action: 'config', config: 'formatDate', value: 'M/d/yy' });
  // Asking twice with the same old time must bring the same news, since a client may never have
  // received the first answer.
  for (let count = 0; count < 2; count++) {
    const late = await client.send('treeData', { sy_ts: start.sy_ts });
    expect(synced(late, 0)).toMatchObject({ name: 'Nora Vogt', formatDate: 'M/d/yy' });
    expect(synced(late, 2)?.modifiedObjects).toMatchObject([{ name: 'Nora Vogt', objectDirty: true }]);
  }
  // An emptied setting disappears from the configuration instead of staying as an empty text.
  await client.send('userData', { action: 'config', config: 'formatDate', value: '' });
  expect(synced(await client.send('treeData', { sy_ts: '' }), 0)).not.toHaveProperty('formatDate');
});

// "constructor" and "toString" exist on every plain object, so a careless lookup would find them.
// Latitude 91 is just beyond the pole at 90.
test.each([
  ['a right that one can only be given', { action: 'config', config: 'superUser', value: 1 }],
  ['a name of the prototype', { action: 'config', config: 'constructor', value: 1 }],
  ['a value that the setting does not have', { action: 'config', config: 'formatTime', value: '<b>' }],
  ['an empty name', { action: 'insert', name: '  ' }],
  ['a name of 46 characters', { action: 'insert', name: 'n'.repeat(46) }],
  ['a place that is none', { action: 'position', lat: 91, lng: 0 }],
  ['an unknown action', { action: 'toString' }],
])('userData refuses %s', async (_, params) => {
  const { app, address } = await startService();
  const client = new TestClient(address);
  // The whole configuration is compared, so a refused request that still changed some other
  // setting would be noticed.
  const before = synced(await client.signUp({ app }, 'nora@example.org', 'abcd'), 0);
  const answer = await client.send('userData', params);
  expect(answer).toEqual({ success: false });
  expect(synced(await client.send('treeData'), 0)).toEqual(before);
});
