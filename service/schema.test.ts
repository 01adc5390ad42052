import { join } from 'node:path';
import { expect, test } from 'vitest';
import { Database } from './database.ts';
import { temporaryFolder } from './testing/client.ts';

test('a database that can’t be opened is named', () => {
  const folder = temporaryFolder();
  expect(() => new Database(folder)).toThrow(folder);
});

test('what goes with a deleted row is found without searching whole tables', () => {
  const db = new Database(join(temporaryFolder(), 'test.sqlite'));
  // People stay, as others' records name them.
  const sql = `SELECT DISTINCT keys."table" AS parent FROM sqlite_schema JOIN pragma_foreign_key_list(sqlite_schema.name) AS keys
    WHERE parent <> 'users'`;
  const parents = db.all<{ parent: string }>(sql).map(({ parent }) => parent);
  expect(parents).toContain('logins');
  for (const name of parents) {
    const plan = db.all<{ detail: string }>(`EXPLAIN QUERY PLAN DELETE FROM ${name} WHERE rowid = 1`);
    expect(plan.map(({ detail }) => detail).filter((detail) => detail.startsWith('SCAN'))).toEqual([]);
  }
  db.close();
});
