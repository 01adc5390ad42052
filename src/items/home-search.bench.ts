/*
 * Measures searchEverything together with filling the list's store, over 200 items with 100
 * bookings, 100 costs and 100 movements each. The data is loaded once before the benches run, and
 * the searches differ in how many records they match. The last bench loads everything again before
 * its run, to time a search straight after loading.
 */
import { bench, describe, vi } from 'vitest';
import { lookup } from '../base/registry.ts';
import { registerFake } from '../base/testing/registry-fake.ts';
import type { ItemEntry, SyncEnvelope } from '../core/protocol.ts';
import { stores } from '../model/list-stores.ts';
import { makeRows } from '../model/testing/rows.ts';
import '../net/tree.ts';
import { searchEverything } from './home-search.ts';

registerFake('controllerApp', { send: vi.fn() });

const WORDS = 'Trip to the lake with the children, we filled up the tank on our way back'.split(' ');

/**
 * One run without warm-up: after a search before it, the measured one would no longer be the
 * first.
 */
const ONCE = { iterations: 1, time: 0, warmupIterations: 0, warmupTime: 0 };

/** Everybody writes a few words, always other ones. */
function describeAll<R extends object>(rows: R[], seed: number): R[] {
  return rows.map((row, index) => {
    // The steps spread the four words over the sentence. With seed 0, index 2 takes positions 2,
    // 6, 10 and 14: 'the children, the way'.
    const info = [1, 3, 5, 7].map((step) => WORDS[(seed + index * step) % WORDS.length]).join(' ');
    // Among 100 rows only index 0 gets the ferry, which makes it the one record in a hundred.
    return { ...row, info: index % 100 === 0 ? `${info} and the ferry` : info };
  });
}

describe('200 items with 60,000 records', () => {
  const modifiedObjects = Array.from({ length: 200 }, (_, index) => {
    const { bookings, costs, movements } = makeRows(index, 100, 0);
    const objectMovement = { objectDirty: true, object: describeAll(movements, index) };
    return {
      itemCode: index + 1,
      name: `Item ${index + 1}`,
      invitation_accepted: true,
      request_accepted: true,
      objectDirty: true,
      config: [],
      users: { modifiedObjects: [] },
      shares: { objectDirty: true, object: describeAll(bookings, index) },
      costs: { objectDirty: true, objectCosts: describeAll(costs, index) },
      notes: { objectDirty: false },
      location: { objectDirty: false, objectMovement },
    } as unknown as ItemEntry;
  });
  const sync: SyncEnvelope = { force: true, data: [{ code: 1, object: { modifiedObjects, deletedObjects: [] } }] };
  const load = (): void => lookup('TreeStore').initTree(sync);
  const search = (searched: string): void => stores.MessagesList.initData(undefined, searchEverything(searched));
  load();

  bench('a word that one record in a hundred has', () => search('ferry'));
  bench('a word that half of them have', () => search('the'));
  bench('a letter that nearly all have', () => search('a'));
  bench('nothing', () => search('submarine'));
  bench('the first search after a start', () => search('submarine'), { ...ONCE, setup: load });
});
