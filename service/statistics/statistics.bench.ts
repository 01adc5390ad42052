/*
 * Measures the statistics queries on databases in memory that hold 100,000 and 200,000 events, so
 * that one can see how the time grows with the table. Each size is filled once, serves all three
 * benches and is closed after them.
 */
import { afterAll, bench, describe } from 'vitest';
import { DAY, Database } from '../database.ts';
import { countErrors, countUse } from './charts.ts';
import { countDaily } from './daily.ts';

const devices = ['app||phone||iOS', 'app||phone||Android', 'desktop||Windows', 'desktop||Linux'];
const pages = Array.from({ length: 40 }, (_, index) => `UserPath||page${index}`);
const question = { zone: 'Europe/Berlin', from: 0, after: 0, upTo: Number.MAX_SAFE_INTEGER };

/** A year of a service that thousands use. */
function fill(count: number): Database {
  const db = new Database(':memory:');
  const now = Math.floor(Date.now() / 1000);
  // One transaction around the whole loop spares a commit for each of the many rows.
  db.transaction(() => {
    for (let index = 0; index < count; index++) {
      const type = index % 50 === 0 ? 1 : 0;
      // Eight events in a row share a user and a device: indexes 0 to 7 belong to 10000, 8 to 15
      // to 10007. As 7 and 3000 have no common factor, all 3000 users come up before one returns.
      // Times rise with the index, from a year ago to just before now.
      db.insert('events', {
        // Somebody who comes looks at several pages.
        userCode: 10_000 + ((Math.floor(index / 8) * 7) % 3000),
        type,
        text: type ? `Error ${index % 300}` : pages[index % pages.length]!,
        device: devices[Math.floor(index / 8) % devices.length]!,
        clientVersion: '3.1',
        createTime: now - Math.floor(((count - index) / count) * 365 * DAY),
      });
    }
  });
  return db;
}

describe.each([100_000, 200_000])('%i events', (count) => {
  const db = fill(count);
  afterAll(() => db.close());

  bench('the day at a glance', () => void countDaily(db, '30days', 'Europe/Berlin'));
  bench('use', async () => void (await countUse(db, question)));
  bench('errors', async () => void (await countErrors(db, question)));
});
