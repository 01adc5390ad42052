import { COST_BALANCE_RECORD, PAY_OFF } from '../../src/model/cost.ts';
import { type Database, seconds } from '../database.ts';
import { isSameLocalDay, type LocalClock, readLocalTime } from '../local-times.ts';
import type { CostRow, SingleCostRow } from './lists.ts';

/** What a form says of the time of an entry. */
interface DateForm {
  action?: unknown;
  /** Of an entry that has waited for a connection, since `modifyTime`. */
  offlineId?: unknown;
  modifyTime?: unknown;
  /** When it was changed last, in seconds on this clock. Older clients don't tell. */
  changeTime?: unknown;
  /** By how many milliseconds the device's clock is fast. */
  serverTimeDiff?: unknown;
}

type DatedCost = Pick<CostRow, 'itemCode' | 'costType' | 'valuta'> & { interval?: number };

export interface CostDate {
  valuta: number;
  /** The user has chosen a day from before the newest reset. */
  isArchived: boolean;
}

/**
 * When a new entry counts. What was just paid counts after the newest reset, also when the payer's clock is slow or he
 * had no connection. But a payment that has waited has paid what the reset has closed.
 */
export function dateCost(
  db: Database,
  { itemCode, costType, valuta, interval }: DatedCost,
  { offlineId, modifyTime, serverTimeDiff }: DateForm,
  clock: LocalClock,
  until = seconds(),
): CostDate {
  const reset = findReset(db, itemCode, until);
  if (valuta >= reset) return { valuta, isArchived: false };
  const hasWaited = offlineId !== undefined;
  // The day that the device showed: around midnight a clock that is slow shows another one.
  const shown = seconds() + (Number(serverTimeDiff) || 0) / 1000;
  const entered = (hasWaited && readLocalTime(modifyTime, clock)) || shown;
  const isOfThatDay = isSameLocalDay(valuta, entered, clock);
  if (hasWaited && costType === PAY_OFF) return { valuta, isArchived: !isOfThatDay };
  // Another day would be another rhythm.
  const isCurrent = (isOfThatDay && !interval) || isSameLocalDay(valuta, seconds(), clock);
  return isCurrent ? { valuta: reset, isArchived: false } : { valuta, isArchived: true };
}

function findReset(db: Database, itemCode: number, until: number): number {
  const sql = 'SELECT max(valuta) AS time FROM costs WHERE itemCode = ? AND costType = ? AND createTime <= ?';
  return db.get<{ time: number | null }>(sql, itemCode, COST_BALANCE_RECORD, until)?.time ?? 0;
}

/**
 * When a changed entry counts, and since when it says so. As long as its day stays it also stays in its period, whatever
 * time of the day is sent.
 */
export function redateCost(
  db: Database,
  former: SingleCostRow,
  changes: Pick<CostRow, 'costType' | 'valuta'>,
  form: DateForm,
  clock: LocalClock,
): CostDate & { modifyTime: number } {
  const cost = { ...changes, itemCode: former.itemCode };
  // What was sent without an answer gets the date that it got then.
  const first = dateCost(db, cost, form, clock, former.createTime);
  if (!isSameLocalDay(first.valuta, former.valuta, clock)) {
    return { ...dateCost(db, cost, form, clock), modifyTime: seconds() };
  }
  const isArchived = first.isArchived && form.action === 'insert';
  return { valuta: former.valuta, isArchived, modifyTime: keepPeriod(db, former, readChangeTime(form)) };
}

/** When a change was made that has waited for a connection. */
export function readChangeTime({ changeTime }: Pick<DateForm, 'changeTime'>): number | undefined {
  const time = Math.floor(Number(changeTime));
  return time > 0 ? Math.min(time, seconds()) : undefined;
}

/** An entry belongs to the period that was open when it was written, even if it is dated later. */
function keepPeriod(db: Database, { itemCode, rev, modifyTime }: SingleCostRow, changed = seconds()): number {
  const sql = `SELECT min(modifyTime) AS time FROM costs
    WHERE itemCode = ? AND costType = ? AND (modifyTime > ? OR rev > ?)`;
  const { time } = db.get<{ time: number | null }>(sql, itemCode, COST_BALANCE_RECORD, modifyTime, rev)!;
  return time === null ? Math.max(modifyTime, changed) : Math.min(modifyTime, time - 1);
}
