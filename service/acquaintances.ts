import type { Database } from './database.ts';

/** From now on the user's client knows name and picture of the other. It never forgets anybody. */
export function introduce(db: Database, userCode: number, otherCode: number, rev: number): void {
  if (userCode === otherCode) return;
  db.run('INSERT OR IGNORE INTO acquaintances VALUES (?, ?, ?)', userCode, otherCode, rev);
}
