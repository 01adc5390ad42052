import type { Database } from './database.ts';

/** From now on the clients of both know name and picture of the other. */
export function introduce(db: Database, userCode: number, otherCode: number, rev: number): void {
  const sql = 'INSERT OR IGNORE INTO acquaintances VALUES (?, ?, ?), (?, ?, ?)';
  db.run(sql, userCode, otherCode, rev, otherCode, userCode, rev);
}
