/*
 * Measures how long it takes to build a sync answer and write it as JSON, for accounts of 200 and
 * 400 items. `fill` makes the account, and the three benches of a size share its database. The
 * middle bench changes that database on each run, so the others must not rely on a revision read
 * earlier.
 */
import { bench, describe } from 'vitest';
import { addUser } from './accounts.ts';
import { Database, seconds, type Value } from './database.ts';
import { noteChange } from './items/item.ts';
import { addItem } from './items/save-item.ts';
import { buildSync, buildWholeTree } from './sync.ts';

const EACH = 100;

/** An account with many items, each with as many bookings, costs and trips. */
function fill(items: number): { db: Database; userCode: number; itemCode: number } {
  const db = new Database(':memory:');
  const user = addUser(db, { email: 'mia@example.org', password: '', langCode: 1 });
  const { userCode } = user;
  let itemCode = 0;
  // A single change holds everything, so all costs carry the same `rev`.
  db.change((rev) => {
    for (let count = 0; count < items; count++) {
      itemCode = addItem(db, user, { name: 'Van', info: '', config: { hasBookings: 1, hasCosts: 1 } });
      const own = {
        itemCode,
        userCode,
        split: `[${userCode}]`,
        info: '',
        createTime: seconds(),
        modifyTime: seconds(),
      };
      const use: Record<string, Value> = { ...own, splitReceiver: own.split, costsPer: 1 };
      const flags = { savings: 0, movements: 0, bookings: 0 };
      for (let index = 0; index < EACH; index++) {
        // Goes back one day per entry, up to 99 days. The bookings last 3600 seconds, so those of
        // one item never overlap.
        const time = seconds() - index * 86_400;
        const period = { fromDate: time, toDate: time + 3600, interval: 0, timezone: 'Europe/Berlin' };
        db.insert('bookings', { ...use, ...period, bookingType: 0 });
        db.insert('costs', { ...own, ...flags, costType: 1, value: 5, valuta: time, rev });
        db.insert('movements', { ...use, movementType: 0, distance: 5 });
      }
    }
  });
  // `itemCode` is that of the last item added; the bench with a change notes it there.
  return { db, userCode, itemCode };
}

for (const items of [200, 400]) {
  describe(`${items} items with ${3 * EACH} entries each`, () => {
    const { db, userCode, itemCode } = fill(items);
    const ask = (since: number): string => {
      return JSON.stringify(buildSync(db, { userCode, since, messagesSince: Number.MAX_SAFE_INTEGER }));
    };

    // With `since` equal to the revision and nothing else asked for, `buildSync` runs no subject
    // and returns only entry 99.
    bench('nothing has changed', () => void ask(db.revision));
    bench('one booking has changed', () => {
      // Has to be read before the change: only a revision above `since` makes `buildSync` run the
      // subjects.
      const since = db.revision;
      db.change((rev) => noteChange(db, itemCode, rev, 'shares'));
      ask(since);
    });
    bench('the whole tree', () => void JSON.stringify(buildWholeTree(db, userCode)), { iterations: 3 });
  });
}
