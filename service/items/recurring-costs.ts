import { getMonthInterval } from '../../src/core/numbers.ts';
import { GROUP_EXPENSE } from '../../src/model/cost-split.ts';
import { clockOf } from '../../src/model/wall-clock.ts';
import { ADDED } from '../chat/cards.ts';
import { type Database, seconds } from '../database.ts';
import { insertCost, reportCost } from './cost-records.ts';
import { noteChange, presentOf } from './item.ts';
import type { RecurringCostRow } from './lists.ts';

type Recurrence = Pick<RecurringCostRow, 'firstValuta' | 'interval' | 'timezone'>;

const DAY = 24 * 60 * 60 * 1000;

/** The date that lies some steps after the first one: the same day of the month, on the calendar of the cost's zone. */
export function dateAfter({ firstValuta, interval, timezone }: Recurrence, steps: number): number {
  const clock = clockOf(timezone);
  const shown = clock.read(firstValuta * 1000);
  const day = new Date(Math.floor(shown / DAY) * DAY);
  // The service's own clock may skip an hour on one of these days, but never noon.
  const start = new Date(day.getUTCFullYear(), day.getUTCMonth(), day.getUTCDate(), 12);
  const date = getMonthInterval(start, interval, undefined, steps);
  const time = Date.UTC(date.getFullYear(), date.getMonth(), date.getDate()) + (shown - day.getTime());
  return clock.instantOf(time) / 1000;
}

/** Brings about every cost that has fallen due, also while nobody was there. */
export function executeDueCosts(db: Database): void {
  const sql = 'SELECT * FROM costIntervals WHERE valuta <= ? ORDER BY valuta LIMIT 1';
  for (let due = findDue(); due; due = findDue()) executeCost(db, due);

  function findDue(): RecurringCostRow | undefined {
    return db.get<RecurringCostRow>(sql, seconds());
  }
}

function executeCost(db: Database, cost: RecurringCostRow): void {
  const { costsIntervalCode, itemCode, userCode, valuta } = cost;
  db.change((rev) => {
    const steps = cost.steps + 1;
    const sql = 'UPDATE costIntervals SET valuta = ?, steps = ?, lastProcessDate = ? WHERE costsIntervalCode = ?';
    db.run(sql, dateAfter(cost, steps), steps, valuta, costsIntervalCode);
    noteChange(db, itemCode, rev, 'costs');
    // What was due before the cost was entered is news of that moment.
    const time = Math.max(valuta, cost.modifyTime);
    reportCost(db, { itemCode, userCode, status: ADDED, createTime: time }, () => insertSingleCost(db, cost, time));
  });
}

/** Adds a single cost with the receipts of the recurring one. */
export function insertSingleCost(db: Database, cost: RecurringCostRow, time: number): number {
  const costsCode = insertCost(db, cost, time);
  const pictures = 'SELECT ?, reference FROM costPictures WHERE costsIntervalCode = ? ORDER BY picCode';
  db.run(`INSERT INTO costPictures (costsCode, reference) ${pictures}`, costsCode, cost.costsIntervalCode);
  return costsCode;
}

/** Somebody leaves: nothing more is paid in his name, and nothing more by him. */
export function endRecurringCosts(db: Database, itemCode: number, userCode: number): void {
  const costs = db.all<RecurringCostRow>('SELECT * FROM costIntervals WHERE itemCode = ?', itemCode);
  for (const { costsIntervalCode, split, ...cost } of costs) {
    const sharers = (JSON.parse(split) as number[]).filter((code) => code !== userCode);
    if (cost.userCode === userCode || sharers.length === 0) {
      db.run('DELETE FROM costIntervals WHERE costsIntervalCode = ?', costsIntervalCode);
    } else {
      const sql = 'UPDATE costIntervals SET split = ? WHERE costsIntervalCode = ?';
      db.run(sql, JSON.stringify(sharers), costsIntervalCode);
    }
  }
  if (costs.length > 0) db.change((rev) => noteChange(db, itemCode, rev, 'costs'));
}

/** Its form may name somebody who has left: he bears nothing of what is still to come. A payment to him goes on. */
export function shareAmongPresent(db: Database, costsIntervalCode: number): void {
  const cost = db.get<RecurringCostRow>('SELECT * FROM costIntervals WHERE costsIntervalCode = ?', costsIntervalCode)!;
  if (cost.costType !== GROUP_EXPENSE) return;
  const split = presentOf(db, cost.itemCode, JSON.parse(cost.split), () => [cost.userCode]);
  const sql = 'UPDATE costIntervals SET split = ? WHERE costsIntervalCode = ?';
  db.run(sql, JSON.stringify(split), costsIntervalCode);
}
