import type { Database } from './database.ts';
import { samplePeople } from './sample/sample-people.ts';

/** From now on the user's client knows names and pictures of the others. It never forgets anybody. */
export function introduce(db: Database, userCode: number, others: readonly number[], rev: number): void {
  const sql = 'INSERT OR IGNORE INTO acquaintances SELECT ?, value, ? FROM json_each(?) WHERE value <> ?';
  db.run(sql, userCode, rev, JSON.stringify(others), userCode);
}

/** Whoever looks after the groups knows everybody in them, also those who share no item with him. */
export function introduceGroups(db: Database): void {
  const sql = `SELECT DISTINCT users.userCode, groupUsers.userCode AS otherCode FROM users JOIN groupUsers
    WHERE tenantAdmin = 1 AND users.userCode <> groupUsers.userCode AND NOT EXISTS (SELECT 1 FROM acquaintances
      WHERE acquaintances.userCode = users.userCode AND otherCode = groupUsers.userCode)`;
  const strangers = db.all<{ userCode: number; otherCode: number }>(sql);
  if (strangers.length === 0) return;
  db.change((rev) => {
    for (const { userCode, otherCode } of strangers) introduce(db, userCode, [otherCode], rev);
  });
}

/** A search has shown them to the user, whose client doesn't keep them for that. */
export function rememberFound(db: Database, userCode: number, others: readonly { userCode: number }[]): void {
  db.transaction(() => {
    for (const other of others) db.run('INSERT OR IGNORE INTO foundPeople VALUES (?, ?)', userCode, other.userCode);
  });
}

/**
 * Whether somebody may look at a person, write to him and invite him. Codes are easily guessed, so it's for people whom
 * he has met here or who were shown to him.
 */
export function isKnown(db: Database, userCode: number, otherCode: number): boolean {
  const sql = (table: string) => `SELECT 1 FROM ${table} WHERE userCode = ? AND otherCode = ?`;
  return ['acquaintances', 'foundPeople'].some((table) => db.get(sql(table), userCode, otherCode) !== undefined);
}

/** The service's own people. Nobody can write to them. */
export function isReserved(userCode: number): boolean {
  return samplePeople.some((person) => person.userCode === userCode);
}
