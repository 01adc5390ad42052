import { type Database, seconds } from './database.ts';

/** The records that a user has added under this id before: his client has sent them again, having had no answer. */
export function findAddition(db: Database, userCode: number, insertId: string | undefined): number[] | undefined {
  if (insertId === undefined) return undefined;
  const sql = 'SELECT codes FROM additions WHERE userCode = ? AND insertId = ?';
  const found = db.get<{ codes: string }>(sql, userCode, insertId.slice(0, 100));
  return found && JSON.parse(found.codes);
}

export function rememberAddition(
  db: Database,
  userCode: number,
  insertId: string | undefined,
  codes: readonly number[],
): void {
  if (insertId === undefined) return;
  db.run(
    'REPLACE INTO additions VALUES (?, ?, ?, ?)',
    userCode,
    insertId.slice(0, 100),
    JSON.stringify(codes),
    seconds(),
  );
}

/**
 * Adds a record and answers its code. When the same id comes again the first answer was lost, and `change` brings the
 * record to what the user says now.
 */
export function addOnce(
  db: Database,
  userCode: number,
  insertId: string | undefined,
  add: () => number,
  change: (code: number) => void = () => {},
): number {
  return db.change(() => {
    const [known] = findAddition(db, userCode, insertId) ?? [];
    if (known !== undefined) {
      change(known);
      return known;
    }
    const code = add();
    rememberAddition(db, userCode, insertId, [code]);
    return code;
  });
}
