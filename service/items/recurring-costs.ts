import { getMonthInterval } from '../../src/core/numbers.ts';
import { GROUP_EXPENSE } from '../../src/model/cost-split.ts';
import { clockOf } from '../../src/model/wall-clock.ts';
import { ADDED } from '../chat/cards.ts';
import { type Database, seconds } from '../database.ts';
import { getCost, insertCost, reportCost, reportNewCosts } from './cost-records.ts';
import { getItem, noteChange, presentOf, settingsOf } from './item.ts';
import type { RecurringCostRow, SingleCostRow } from './lists.ts';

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

/** Brings about every cost that has fallen due until a time, also while nobody was there. Each is news of its day. */
export function executeDueCosts(db: Database, until: number): void {
  const sql = `SELECT * FROM costIntervals WHERE (itemCode, valuta) =
    (SELECT itemCode, valuta FROM costIntervals WHERE valuta <= ? ORDER BY valuta LIMIT 1) ORDER BY costsIntervalCode`;
  const findDue = (): RecurringCostRow[] => db.all<RecurringCostRow>(sql, until);
  for (let due = findDue(); due.length > 0; due = findDue()) executeCosts(db, due);
}

/** Those of an item that fall due together are settled at once. */
function executeCosts(db: Database, due: readonly RecurringCostRow[]): void {
  const { itemCode } = due[0]!;
  if (!settingsOf(getItem(db, itemCode)!).hasCosts) {
    skipCosts(db, due);
    return;
  }
  reportNewCosts(db, itemCode, () =>
    due.map((cost) => {
      moveOn(db, cost);
      // What was due before the cost was entered is news of that moment.
      return insertSingleCost(db, cost, Math.max(cost.valuta, cost.modifyTime));
    }),
  );
}

/** While an item has no expenses, nobody could see what comes about, nor end it. */
function skipCosts(db: Database, due: readonly RecurringCostRow[]): void {
  db.change((rev) => {
    for (const cost of due) moveOn(db, cost);
    noteChange(db, due[0]!.itemCode, rev, 'costs');
  });
}

/** To its next date. */
function moveOn(db: Database, cost: RecurringCostRow): void {
  const steps = cost.steps + 1;
  const sql = 'UPDATE costIntervals SET valuta = ?, steps = ?, lastProcessDate = ? WHERE costsIntervalCode = ?';
  db.run(sql, dateAfter(cost, steps), steps, cost.valuta, cost.costsIntervalCode);
}

/**
 * Brings about all that is due already when a cost is entered or gets another date, as one piece of news with the sum:
 * one by one, years of it would keep everybody waiting.
 */
export function executeAtOnce(db: Database, costsIntervalCode: number): void {
  const findDue = (): RecurringCostRow | undefined => {
    const sql = 'SELECT * FROM costIntervals WHERE costsIntervalCode = ? AND valuta <= ?';
    return db.get<RecurringCostRow>(sql, costsIntervalCode, seconds());
  };
  const first = findDue();
  // Where there are no expenses, the next request skips it.
  if (!first || !settingsOf(getItem(db, first.itemCode)!).hasCosts) return;
  const { itemCode, userCode } = first;
  reportCost(db, { itemCode, userCode, status: ADDED }, () => {
    const costs: SingleCostRow[] = [];
    for (let due: RecurringCostRow | undefined = first; due; due = findDue()) {
      moveOn(db, due);
      costs.push(getCost(db, insertSingleCost(db, due, seconds()))!);
    }
    return sumUp(costs);
  });
}

/** Several costs as one: what the members are told of them. */
export function sumUp(costs: readonly SingleCostRow[]): SingleCostRow {
  const sum = costs.reduce((total, { value }) => total + value, 0);
  return { ...costs.at(-1)!, value: Number(sum.toFixed(2)) };
}

/** What a recurring cost has brought about so far, as long as it is there. */
export function findExecutions(db: Database, { costsIntervalCode = 0 }: { costsIntervalCode?: number }) {
  const sql = 'SELECT * FROM costs WHERE originCode = ? ORDER BY valuta, costsCode';
  return db.all<SingleCostRow>(sql, costsIntervalCode);
}

/** As if nothing had come about yet. */
export function beginAgain(db: Database, { costsIntervalCode = 0 }: { costsIntervalCode?: number }): void {
  const sql = `UPDATE costIntervals SET valuta = firstValuta, steps = 0, lastProcessDate = NULL
    WHERE costsIntervalCode = ?`;
  db.run(sql, costsIntervalCode);
}

/** Adds a single cost with the receipts of the recurring one. It isn't shared by what the item doesn't do any more. */
export function insertSingleCost(db: Database, cost: RecurringCostRow, time: number): number {
  const { hasMovement, hasBookings } = settingsOf(getItem(db, cost.itemCode)!);
  const movements = hasMovement ? cost.movements : 0;
  const bookings = hasBookings ? cost.bookings : 0;
  const costsCode = insertCost(db, { ...cost, movements, bookings }, time, cost.costsIntervalCode);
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
