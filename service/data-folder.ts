import { mkdirSync } from 'node:fs';
import { join } from 'node:path';
import BetterSqlite from 'better-sqlite3';

/** Milliseconds that a service which is ending has to leave the folder to the next one. */
const LEAVING = 2000;

/**
 * Makes the folder if there is none, and keeps it for one service until `close`: each remembers sums that only its own
 * changes correct. The system lets go of the lock when a service is killed.
 */
export function claimFolder(folder: string): { close: () => void } {
  const other = 'choose another one with KORVALTA_DATA.';
  try {
    mkdirSync(folder, { recursive: true, mode: 0o700 });
    const lock = new BetterSqlite(join(folder, 'running.lock'), { timeout: LEAVING });
    lock.exec('BEGIN EXCLUSIVE');
    return lock;
  } catch (cause) {
    const { code, message } = cause as NodeJS.ErrnoException;
    const reason =
      code === 'SQLITE_BUSY'
        ? `Korvalta runs already with the folder "${folder}". End it, or ${other}`
        : `the folder "${folder}" can't be written (${message}). Mend that, or ${other}`;
    throw new Error(reason, { cause });
  }
}
