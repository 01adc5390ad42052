import { PAY_OFF } from '../../src/model/cost.ts';
import { GROUP_EXPENSE } from '../../src/model/cost-split.ts';
import { Refused } from '../calls.ts';
import { ADDED, CHANGED, DELETED } from '../chat/cards.ts';
import { type Database, seconds } from '../database.ts';
import { noteAdded } from '../events.ts';
import { isSameLocalDay, type LocalClock, readLocalTime, readTimezone } from '../local-times.ts';
import { type CostDate, dateCost, redateCost } from './cost-dates.ts';
import { insertCost, reportCost } from './cost-records.ts';
import {
  isChanged,
  readChangedFields,
  readChoice,
  readFlag,
  readJson,
  readNumber,
  readSharers,
  readText,
  withStored,
} from './input.ts';
import { activeMembers, type Membership, noteChange } from './item.ts';
import type { CostRow, RecurringCostRow, SingleCostRow } from './lists.ts';
import { changesPictures, type KeptPictures, type ReceiptKey, savePictures } from './receipts.ts';
import { dateAfter, executeDueCosts, insertSingleCost, shareAmongPresent } from './recurring-costs.ts';

/** A cost as the form sends it, or as a client has kept it while it had no connection. */
export type CostForm = Record<string, unknown>;

/** How often a recurring cost may be due already when it's entered. */
const MOST_DUE = 120;

/** Which record is meant: a cost, or one that recurs. */
export interface CostCode {
  costsCode?: number;
  costsIntervalCode?: number;
}

/** What a form has become. */
export type SavedCost = CostCode & Pick<CostDate, 'isArchived'>;

/** Enters a cost that the user has paid. */
export function addCost(db: Database, membership: Membership, form: CostForm, pictures: KeptPictures): SavedCost {
  const { itemCode, userCode } = membership.member;
  const clock = readTimezone(readJson(form.timezone));
  const interval = readChoice(form.interval || 0, [0, 1, 2, 3, 4]);
  const fields = readCost(db, membership, form, clock);
  if (interval || fields.costType !== PAY_OFF) refuseExpense(membership);
  const { valuta, isArchived } = dateCost(db, { ...fields, itemCode, interval }, form, clock);
  const cost = { ...fields, itemCode, userCode, valuta };
  if (interval) {
    const recurring = { ...cost, interval, timezone: clock.zone };
    return { ...addRecurringCost(db, recurring, form, pictures), isArchived };
  }
  const costsCode = reportCost(db, { itemCode, userCode, status: ADDED }, () => {
    noteAdded(db, 'costs', userCode);
    const code = insertCost(db, cost, seconds());
    savePictures(db, keyOf({ costsCode: code }), form, pictures);
    return code;
  });
  return { costsCode, isArchived };
}

/** Whoever owes something can pay it, whatever is said here. */
function refuseExpense({ settings, isAdmin }: Membership): void {
  if (!settings.hasCosts || !(settings.hasCostsAll || isAdmin)) throw new Refused();
}

type NewCost = Omit<CostRow, 'createTime' | 'modifyTime' | 'rev'>;

/** What is due already comes about at once. */
function addRecurringCost(
  db: Database,
  cost: NewCost & Pick<RecurringCostRow, 'interval' | 'timezone'>,
  form: CostForm,
  pictures: KeptPictures,
): CostCode {
  refuseLongPast({ ...cost, firstValuta: cost.valuta }, 0);
  return db.change((rev) => {
    const times = { createTime: seconds(), modifyTime: seconds() };
    const row = { ...cost, firstValuta: cost.valuta, steps: 0, ...times, rev };
    noteAdded(db, 'costsInterval', cost.userCode);
    const costsIntervalCode = db.insert('costIntervals', row);
    savePictures(db, keyOf({ costsIntervalCode }), form, pictures);
    noteChange(db, cost.itemCode, rev, 'costs');
    executeDueCosts(db);
    shareAmongPresent(db, costsIntervalCode);
    return { costsIntervalCode };
  });
}

export function changeCost(
  db: Database,
  membership: Membership,
  code: CostCode,
  sent: CostForm,
  pictures: KeptPictures,
): SavedCost {
  const former = findCost(db, membership, code);
  if (former.userCode !== membership.member.userCode) throw new Refused();
  const form = withUnchanged(sent, former);
  const clock = readTimezone(readJson(form.timezone));
  const fields = readCost(db, membership, form, clock, former);
  if (former.costType === PAY_OFF && fields.costType !== PAY_OFF) refuseExpense(membership);
  if (isRecurring(former)) {
    savePictures(db, keyOf(code), form, pictures);
    return { ...code, isArchived: changeRecurringCost(db, former, fields, form, clock) };
  }
  const { itemCode, userCode, costsCode } = former;
  const { valuta, isArchived, modifyTime } = redateCost(db, former, fields, form, clock);
  const changes = { ...fields, valuta };
  if (isChanged<CostRow>(former, changes) || changesPictures(db, keyOf(code), form, pictures)) {
    reportCost(db, { itemCode, userCode, status: CHANGED, former }, () => {
      writeCost(db, former, { ...changes, modifyTime });
      savePictures(db, keyOf(code), form, pictures);
      return costsCode;
    });
  }
  return { costsCode, isArchived };
}

/** Who shares a cost and what kind it is are changed together. */
const KIND = ['split', 'costType'];

function withUnchanged(form: CostForm, former: SingleCostRow | RecurringCostRow): CostForm {
  const changed = readChangedFields(form);
  if (!changed) return form;
  const changedFields = changed.some((name) => KIND.includes(String(name))) ? [...changed, ...KIND] : changed;
  const { costType, split, value, info, savings, movements, bookings } = former;
  const interval = isRecurring(former) ? former.interval : undefined;
  // Without a time the entry keeps its own.
  const stored = { costType, split, value, info, savings, movements, bookings, interval, valuta: undefined };
  return withStored<CostForm>({ ...form, changedFields }, stored);
}

/** What has come about so far stays as it is. Answers whether the next date lies before the newest reset. */
function changeRecurringCost(
  db: Database,
  former: RecurringCostRow,
  fields: CostFields,
  form: CostForm,
  clock: LocalClock,
): boolean {
  const { itemCode, costsIntervalCode, lastProcessDate } = former;
  const interval = readChoice(form.interval ?? former.interval, [0, 1, 2, 3, 4]);
  return db.change((rev) => {
    noteChange(db, itemCode, rev, 'costs');
    if (interval === 0) return endRecurrence(db, former, fields, form, clock);
    writeCost(db, former, { ...fields, valuta: former.valuta, modifyTime: seconds() });
    shareAmongPresent(db, costsIntervalCode);
    // The date that the form shows may have come while it was open.
    const dates = [former.valuta, lastProcessDate ?? former.valuta];
    const isSameDate = dates.some((date) => isSameLocalDay(date, fields.valuta, clock));
    if (isSameDate && interval === former.interval) return false;
    const start = { firstValuta: fields.valuta, interval, timezone: clock.zone };
    const hasPassed = (date: number): boolean =>
      lastProcessDate !== null && (date <= lastProcessDate || isSameLocalDay(date, lastProcessDate, clock));
    let steps = 0;
    while (hasPassed(dateAfter(start, steps))) steps++;
    refuseLongPast(start, steps);
    const next = { ...fields, itemCode, interval, valuta: dateAfter(start, steps) };
    const { valuta, isArchived } = dateCost(db, next, form, clock);
    const sql = `UPDATE costIntervals SET firstValuta = ?, interval = ?, timezone = ?, steps = ?, valuta = ?
      WHERE costsIntervalCode = ?`;
    db.run(sql, start.firstValuta, interval, start.timezone, steps, valuta, costsIntervalCode);
    executeDueCosts(db);
    return isArchived;
  });
}

/** It was to come about once at least. */
function endRecurrence(
  db: Database,
  former: RecurringCostRow,
  fields: CostFields,
  form: CostForm,
  clock: LocalClock,
): boolean {
  const { itemCode, userCode, costsIntervalCode, lastProcessDate } = former;
  const first = lastProcessDate === null ? dateCost(db, { ...fields, itemCode }, form, clock) : undefined;
  if (first) {
    const cost = { ...former, ...fields, valuta: first.valuta };
    reportCost(db, { itemCode, userCode, status: ADDED }, () => insertSingleCost(db, cost, seconds()));
  }
  db.run('DELETE FROM costIntervals WHERE costsIntervalCode = ?', costsIntervalCode);
  return first?.isArchived ?? false;
}

function refuseLongPast(start: Parameters<typeof dateAfter>[0], steps: number): void {
  if (dateAfter(start, steps + MOST_DUE) < seconds()) throw new Refused();
}

export function removeCost(db: Database, membership: Membership, code: CostCode): void {
  const cost = findCost(db, membership, code);
  const { member, isAdmin, item } = membership;
  if (cost.userCode !== member.userCode && !isAdmin) throw new Refused();
  if (isRecurring(cost)) {
    db.change((rev) => {
      db.run('DELETE FROM costIntervals WHERE costsIntervalCode = ?', cost.costsIntervalCode);
      noteChange(db, item.itemCode, rev, 'costs');
    });
    return;
  }
  reportCost(db, { itemCode: item.itemCode, userCode: member.userCode, status: DELETED }, () => {
    db.run('DELETE FROM costs WHERE costsCode = ?', cost.costsCode);
    return cost;
  });
}

export function hasCost(db: Database, itemCode: number, code: CostCode): boolean {
  return selectCost(db, itemCode, code) !== undefined;
}

/** What a recurring cost has brought about last, as long as it is there. */
export function findExecution(db: Database, { costsIntervalCode = 0 }: CostCode): CostCode | undefined {
  const sql = `SELECT max(costsCode) AS costsCode FROM costs JOIN costIntervals USING (itemCode, userCode)
    WHERE costsIntervalCode = ? AND costs.valuta = lastProcessDate AND costs.costType < 99`;
  const { costsCode } = db.get<{ costsCode: number | null }>(sql, costsIntervalCode)!;
  return costsCode === null ? undefined : { costsCode };
}

function findCost(db: Database, { item }: Membership, code: CostCode): SingleCostRow | RecurringCostRow {
  const cost = selectCost(db, item.itemCode, code);
  if (!cost) throw new Refused();
  return cost;
}

function selectCost(db: Database, itemCode: number, { costsCode = 0, costsIntervalCode }: CostCode) {
  if (costsIntervalCode) {
    const sql = 'SELECT * FROM costIntervals WHERE costsIntervalCode = ? AND itemCode = ?';
    return db.get<RecurringCostRow>(sql, costsIntervalCode, itemCode);
  }
  const sql = 'SELECT * FROM costs WHERE costsCode = ? AND itemCode = ? AND costType < 99';
  return db.get<SingleCostRow>(sql, costsCode, itemCode);
}

function isRecurring(cost: SingleCostRow | RecurringCostRow): cost is RecurringCostRow {
  return 'costsIntervalCode' in cost;
}

type CostFields = Pick<
  CostRow,
  'costType' | 'split' | 'value' | 'valuta' | 'info' | 'savings' | 'movements' | 'bookings'
>;

function readCost(
  db: Database,
  { item, member }: Membership,
  form: CostForm,
  clock: LocalClock,
  former?: CostRow,
): CostFields {
  const valuta = form.valuta === undefined ? former?.valuta : readLocalTime(form.valuta, clock);
  const value = readNumber(form.value);
  const costType = readChoice(form.costType, [GROUP_EXPENSE, PAY_OFF]);
  const before = former ? (JSON.parse(former.split) as number[]) : [];
  const others = (): number[] => (before.length > 0 ? before : activeMembers(db, item.itemCode));
  const split = readSharers(db, item.itemCode, readJson(form.split), before, others);
  if (valuta === undefined || value === 0) throw new Refused();
  if (costType === PAY_OFF && (split.length !== 1 || split[0] === member.userCode)) throw new Refused();
  const isShared = costType === GROUP_EXPENSE;
  return {
    costType,
    split: JSON.stringify(split),
    value,
    valuta,
    info: readText(form.info, 256),
    savings: isShared ? readFlag(form.savings) : 0,
    movements: isShared ? readFlag(form.movements) : 0,
    bookings: isShared ? readFlag(form.bookings) : 0,
  };
}

function writeCost(db: Database, code: CostCode, fields: CostFields & Pick<CostRow, 'modifyTime'>): void {
  db.change((rev) => {
    const { name, value } = keyOf(code);
    const table = name === 'costsCode' ? 'costs' : 'costIntervals';
    const names = Object.keys(fields).map((field) => `${field} = ?`);
    const sql = `UPDATE ${table} SET ${names.join(', ')}, rev = ? WHERE ${name} = ?`;
    db.run(sql, ...Object.values(fields), rev, value);
  });
}

function keyOf({ costsCode = 0, costsIntervalCode }: CostCode): ReceiptKey {
  if (costsIntervalCode) return { name: 'costsIntervalCode', value: costsIntervalCode };
  return { name: 'costsCode', value: costsCode };
}
