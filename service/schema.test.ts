/*
 * Tests the schema on real database files in temporary folders. One test asks SQLite for its
 * plans, to find foreign keys without an index. Another builds an old database from the first
 * steps only, fills it and lets Database take the remaining steps, so it checks what a step does
 * to existing rows.
 */
import { join } from 'node:path';
import BetterSqlite from 'better-sqlite3';
import { expect, test } from 'vitest';
import { Database } from './database.ts';
import { schema } from './schema.ts';
import { temporaryFolder } from './testing/client.ts';

test('a database that can’t be opened is named', () => {
  const folder = temporaryFolder();
  // A folder can't be opened as a database file, and the message has to contain its path.
  expect(() => new Database(folder)).toThrow(folder);
});

test('what goes with a deleted row is found without searching whole tables', () => {
  const db = new Database(join(temporaryFolder(), 'test.sqlite'));
  // People stay, as others' records name them.
  const sql = `SELECT DISTINCT keys."table" AS parent FROM sqlite_schema JOIN pragma_foreign_key_list(sqlite_schema.name) AS keys
    WHERE parent <> 'users'`;
  const parents = db.all<{ parent: string }>(sql).map(({ parent }) => parent);
  // If the query found no tables, the loop below would check nothing and still pass.
  expect(parents).toContain('logins');
  for (const name of parents) {
    const plan = db.all<{ detail: string }>(`EXPLAIN QUERY PLAN DELETE FROM ${name} WHERE rowid = 1`);
    // The plan also covers the tables that refer to this one. Where such a column lacks an index,
    // a line begins with SCAN.
    expect(plan.map(({ detail }) => detail).filter((detail) => detail.startsWith('SCAN'))).toEqual([]);
  }
  db.close();
});

test('of series that were cut before their parts had a code, the parts still belong together', () => {
  const path = join(temporaryFolder(), 'old.sqlite');
  const old = new BetterSqlite(path);
  // The index of the step is also the number of steps before it, which is what user_version has to
  // say for Database to go on from there.
  const steps = schema.findIndex((step) => step.includes('ADD COLUMN seriesCode'));
  for (const step of schema.slice(0, steps)) old.exec(step);
  old.pragma(`user_version = ${steps}`);
  // The bookings name an item 1 that doesn't exist here.
  old.pragma('foreign_keys = OFF');
  // Each with its code, its user, how it repeats and when it was made.
  old.exec(`INSERT INTO bookings
    SELECT column1, 1, column2, 0, 0, 0, column3, NULL, 'UTC', '', '', 0, '', NULL, NULL, column4, 0
    FROM (VALUES (2, 10, 11, 50), (3, 20, 11, 50), (4, 10, 12, 50), (5, 10, 0, 50), (6, 10, 11, 60), (7, 10, 11, 50),
      (8, 20, 11, 50), (9, 10, 11, 50))`);
  old.close();

  const db = new Database(path);
  const sql = 'SELECT shareCode, seriesCode FROM bookings WHERE seriesCode IS NOT NULL ORDER BY shareCode';
  const parts = db.all<{ shareCode: number; seriesCode: number }>(sql);
  // Bookings 2, 7 and 9 agree in user, interval and createTime, and so do 3 and 8; the lowest code
  // names the series and itself keeps null. 4 differs in its interval, 6 in its time, and 5
  // doesn't repeat.
  expect(parts.map(({ shareCode, seriesCode }) => `${shareCode} of ${seriesCode}`)).toEqual([
    '7 of 2',
    '8 of 3',
    '9 of 2',
  ]);
  db.close();
});
