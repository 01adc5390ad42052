import { asOf } from '../../src/core/as-of.ts';
import { type Database, seconds } from '../database.ts';
import { closeFinishedBookings } from './booking-terms.ts';
import { executeDueCosts } from './recurring-costs.ts';

/**
 * Brings about what has fallen due meanwhile, in the order in which it did: the members read the news of it one below
 * the other, each with the balances of its moment. `run` decides what becomes of a step that fails.
 */
export function catchUp(db: Database, run: (step: () => void) => void): void {
  for (let time = findDue(db, 0); time !== null; time = findDue(db, time)) {
    const until = time;
    // Later times of a series aren't in these balances.
    asOf(until * 1000, () => {
      // Bookings come first: from this moment on, the balances go by their hours.
      run(() => closeFinishedBookings(db, until));
      run(() => executeDueCosts(db, until));
    });
  }
}

/** The first time after another one at which something was due. */
function findDue(db: Database, after: number): number | null {
  const sql = `SELECT min(time) AS time FROM (
    SELECT min(valuta) AS time FROM costIntervals WHERE valuta > ? AND valuta <= ?
    UNION ALL SELECT min(closesAt) FROM bookings WHERE closesAt > ? AND closesAt <= ?)`;
  const now = seconds();
  return db.get<{ time: number | null }>(sql, after, now, after, now)!.time;
}
