/*
 * Measures how long the registered tree store takes to be filled, to take over an update and to be
 * read, for each size in SIZES. The entries are built once per size, outside the timed functions.
 * The cases share one store, and the last has no setup, so it works on what the cases before it
 * have left there.
 */
import { bench, describe, vi } from 'vitest';
import { lookup } from '../base/registry.ts';
import { registerFake } from '../base/testing/registry-fake.ts';
import type { ItemEntry, SyncEnvelope } from '../core/protocol.ts';
import { makeRows, SIZES, USERS } from '../model/testing/rows.ts';
import './tree.ts';

// What the store dispatches to this controller ends in a mock, so nothing is sent.
registerFake('controllerApp', { send: vi.fn() });

const SETTINGS = ['hasBookings', 'hasCosts', 'hasMovement', 'hasNotes'];

function makeItem(itemCode: number, count: number, series: number): ItemEntry {
  const { bookings, costs, movements } = makeRows(itemCode, count, series);
  const member = { invitation_accepted: true, request_accepted: true, objectDirty: true, online: 0, picture: null };
  return {
    itemCode,
    name: `Item ${itemCode}`,
    userCode: USERS[0],
    invitation_accepted: true,
    request_accepted: true,
    objectDirty: true,
    config: SETTINGS.map((name) => ({ name, value: 1 })),
    users: { modifiedObjects: USERS.map((userCode) => ({ ...member, userCode, name: `Member ${userCode}` })) },
    shares: { objectDirty: true, object: bookings },
    costs: { objectDirty: true, objectCosts: costs },
    notes: { objectDirty: false },
    location: { objectDirty: false, objectMovement: { objectDirty: true, object: movements } },
  } as unknown as ItemEntry;
}

const envelope = (items: ItemEntry[], force = false): SyncEnvelope => ({
  force,
  data: [{ code: 1, object: { modifiedObjects: items, deletedObjects: [] } }],
});

for (const { items, perItem, series } of SIZES) {
  describe(`${items} items, ${items * perItem} each of bookings, costs and trips, ${series} series`, () => {
    // With 3 items and a series of 1, the item codes are 1, 2, 3 and makeRows gets 1, 0, 0.
    const entries = Array.from({ length: items }, (_, index) => makeItem(index + 1, perItem, index < series ? 1 : 0));
    const tree = lookup('TreeStore');
    // The force flag makes initTree empty the store first, so repeated loads don't pile up items.
    const load = (): void => tree.initTree(envelope(entries, true));
    const unchanged = { objectDirty: false };
    // Costs, location and members are overridden, so of the item's rows only the bookings are
    // still marked as dirty.
    const change = {
      ...entries[0]!,
      costs: unchanged,
      location: unchanged,
      users: { modifiedObjects: [], deletedObjects: [] },
    } as unknown as ItemEntry;

    bench('the first tree', load, { iterations: 5, warmupIterations: 1 });
    bench('an update that changes one booking', () => tree.updateTree(envelope([change])), { setup: load });
    bench('the status of all items', () => tree.getItems().forEach((item) => void item.getStatus()), { setup: load });
    bench('what everybody owes in all items', () => {
      for (const item of tree.getItems()) {
        item.fireBalanceChange();
        item.getCostsPerPersonAsObject();
      }
    });
  });
}
