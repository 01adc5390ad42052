import { type Database, HOUR, seconds } from './database.ts';
import { hashToken } from './secrets.ts';

/** Slows down whoever fails again and again: after `free` tries, each one doubles the pause, up to `longest` seconds. */
export interface Limit {
  source: string;
  free: number;
  longest: number;
}

interface Throttle {
  count: number;
  until: number;
}

/**
 * Asks whether a try is heard, and counts it at once, so that many tries at the same time are no way round. Answers
 * the seconds until the next one is heard; 0: this one is.
 */
export function countTry(db: Database, limits: Limit[]): number {
  return db.transaction(() => {
    const wait = pause(db, limits);
    if (wait > 0) return wait;
    for (const { source, free, longest } of limits) {
      const count = (read(db, source)?.count ?? 0) + 1;
      write(db, source, count, count > free ? Math.min(longest, 2 ** (count - free)) : 0);
    }
    return 0;
  });
}

/** Seconds until a try is heard again. */
export function pause(db: Database, limits: Limit[]): number {
  const ends = limits.map(({ source }) => read(db, source)?.until ?? 0);
  return Math.max(0, Math.max(...ends) - seconds());
}

/** A try has succeeded, so it doesn't count. */
export function takeBack(db: Database, { source }: Limit): void {
  db.run('UPDATE throttles SET count = count - 1, until = 0 WHERE source = ?', hashToken(source));
}

/** Nothing that was tried before counts any more. */
export function forgive(db: Database, { source }: Limit): void {
  db.run('DELETE FROM throttles WHERE source = ?', hashToken(source));
}

/** Allows so many in a period. Answers the seconds until the next is allowed; 0: this one is. */
export function countWithin(db: Database, source: string, most: number, period: number): number {
  return db.transaction(() => {
    const time = seconds();
    const stored = read(db, source);
    const runs = stored !== undefined && stored.until > time;
    if (runs && stored.count >= most) return stored.until - time;
    write(db, source, runs ? stored.count + 1 : 1, runs ? stored.until - time : period);
    return 0;
  });
}

/** Sources are addresses of people and machines: they are kept as a hash, and forgotten after an hour of peace. */
function read(db: Database, source: string): Throttle | undefined {
  const time = seconds();
  const sql = 'SELECT count, until FROM throttles WHERE source = ? AND (useTime > ? OR until > ?)';
  return db.get<Throttle>(sql, hashToken(source), time - HOUR, time);
}

function write(db: Database, source: string, count: number, wait: number): void {
  const time = seconds();
  db.run('DELETE FROM throttles WHERE useTime <= ? AND until <= ?', time - HOUR, time);
  db.run('REPLACE INTO throttles VALUES (?, ?, ?, ?)', hashToken(source), count, time + wait, time);
}
