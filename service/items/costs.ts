/*
 * Adds, changes and removes the costs of an item, both single ones and those that recur. A form is
 * read into checked fields, gets a date and is then written; for a change, stored values fill its
 * gaps first. Single costs are written inside reportCost, which looks at the balances before and
 * after and posts one card. A recurring cost is a row of its own whose valuta is its next date,
 * and single costs come from it when it falls due.
 */
import { PAY_OFF } from '../../src/model/cost.ts';
import { getUser } from '../accounts.ts';
import { Refused } from '../calls.ts';
import { ADDED, CHANGED, DELETED } from '../chat/cards.ts';
import { type Database, seconds } from '../database.ts';
import { noteAdded } from '../events.ts';
import { isSameLocalDay, type LocalClock, readTimezone } from '../local-times.ts';
import { toMessage } from '../refusals.ts';
import { toLanguageCode } from '../texts.ts';
import { type CostDate, dateCost, redateCost } from './cost-dates.ts';
import { type CostFields, type CostForm, readCost, withUnchanged } from './cost-forms.ts';
import { getCost, insertCost, type NewCost, reportCost } from './cost-records.ts';
import { isChanged, readChoice, readJson } from './input.ts';
import { type Membership, noteChange } from './item.ts';
import type { CostRow, RecurringCostRow, SingleCostRow } from './lists.ts';
import { changesPictures, type KeptPictures, type ReceiptKey, savePictures } from './receipts.ts';
import { dateAfter, executeAtOnce, insertSingleCost, shareAmongPresent, sumUp } from './recurring-costs.ts';

/** How often a recurring cost may be due already when it's entered. */
const MOST_DUE = 120;

/** How many recurring costs somebody may have: when all fall due together, everybody waits for them. */
const MOST_RECURRING = 500;

/** Which record is meant: a cost, or one that recurs. */
export interface CostCode {
  costsCode?: number;
  /**
   * When both codes are set, this one counts: selectCost and keyOf look at it first.
   */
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
  // A single payment is open to every member, but one that recurs needs the same right as an
  // expense.
  if (interval || fields.costType !== PAY_OFF) refuseExpense(membership);
  const { valuta, isArchived } = dateCost(db, { ...fields, itemCode, interval }, form, clock);
  const cost = { ...fields, itemCode, userCode, valuta };
  if (interval) {
    const recurring = { ...cost, interval, timezone: clock.zone };
    return { ...addRecurringCost(db, recurring, form, pictures), isArchived };
  }
  // The insert has to happen in the callback, since reportCost notes the sums before it calls it.
  // The pictures follow the insert because they are kept under the new code.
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

/** What is due already comes about at once. */
function addRecurringCost(
  db: Database,
  cost: NewCost & Pick<RecurringCostRow, 'interval' | 'timezone'>,
  form: CostForm,
  pictures: KeptPictures,
): CostCode {
  // Both refusals come before the first write, so a refused form leaves nothing behind.
  refuseLongPast({ ...cost, firstValuta: cost.valuta }, 0);
  refuseOneMore(db, cost.userCode);
  return db.change((rev) => {
    const times = { createTime: seconds(), modifyTime: seconds() };
    // Dates are counted in steps from firstValuta, while valuta holds the next one. At the start
    // they are the same.
    const row = { ...cost, firstValuta: cost.valuta, steps: 0, ...times, rev };
    noteAdded(db, 'costsInterval', cost.userCode);
    const costsIntervalCode = db.insert('costIntervals', row);
    savePictures(db, keyOf({ costsIntervalCode }), form, pictures);
    // A cost that is still to come brings about nothing yet, so the change has to be noted here.
    if (cost.valuta > seconds()) noteChange(db, cost.itemCode, rev, 'costs');
    else executeAtOnce(db, costsIntervalCode);
    shareAmongPresent(db, costsIntervalCode);
    return { costsIntervalCode };
  });
}

function refuseOneMore(db: Database, userCode: number): void {
  const sql = 'SELECT count(*) AS count FROM costIntervals WHERE userCode = ?';
  // With 499 stored another one is accepted and makes 500; with 500 stored it is refused.
  if (db.get<{ count: number }>(sql, userCode)!.count < MOST_RECURRING) return;
  const langCode = toLanguageCode(getUser(db, userCode)!.langCode) ?? 1;
  const message = toMessage(langCode, 'item.costs.title', 'item.costs.recurring.limit', [String(MOST_RECURRING)]);
  throw new Refused({ serverMessages: [message] });
}

export function changeCost(
  db: Database,
  membership: Membership,
  code: CostCode,
  sent: CostForm,
  pictures: KeptPictures,
): SavedCost {
  const former = findCost(db, membership, code);
  // Only the owner may change a cost. An administrator can remove it, but not rewrite it.
  if (former.userCode !== membership.member.userCode) throw new Refused();
  if (!isRecurring(former)) return changeSingleCosts(db, membership, [former], sent, pictures);
  const form = withUnchanged(sent, former);
  const clock = readTimezone(readJson(form.timezone));
  const fields = readCost(db, membership, form, clock, former);
  // The pictures are saved first, because changeRecurringCost may delete the row that this key
  // names, or let costs fall due from it.
  savePictures(db, keyOf(code), form, pictures);
  return { ...code, isArchived: changeRecurringCost(db, former, fields, form, clock) };
}

/** Changes costs in the same way, and answers the first one. The members hear of it once. */
export function changeSingleCosts(
  db: Database,
  membership: Membership,
  costs: readonly SingleCostRow[],
  sent: CostForm,
  pictures: KeptPictures,
): SavedCost {
  // The list must not be empty: the first cost and its plan are read without a check.
  const [first] = costs as [SingleCostRow];
  // All plans are made before anything is written, so a refusal for one cost leaves the others
  // untouched too.
  const plans = costs.map((former) => planChange(db, membership, former, sent, pictures));
  const changed = costs.filter((_, index) => plans[index]!.write);
  if (changed.length > 0) {
    const { itemCode, userCode } = first;
    // The card compares sums of the same costs before and after, so those without a change are
    // left out of both.
    reportCost(db, { itemCode, userCode, status: CHANGED, former: sumUp(changed) }, () => {
      for (const { write } of plans) write?.();
      // The rows are read again, since the card is to show what is stored now.
      return sumUp(changed.map(({ costsCode }) => getCost(db, costsCode)!));
    });
  }
  return { costsCode: first.costsCode, isArchived: plans[0]!.isArchived };
}

/** What a form makes of a cost. There is nothing to write when it says nothing new. */
function planChange(
  db: Database,
  membership: Membership,
  former: SingleCostRow,
  sent: CostForm,
  pictures: KeptPictures,
): { isArchived: boolean; write?: () => void } {
  // Each cost fills the gaps from its own row, so costs that differ in a field keep their
  // difference unless the user has changed it.
  const form = withUnchanged(sent, former);
  const clock = readTimezone(readJson(form.timezone));
  const fields = readCost(db, membership, form, clock, former);
  // Otherwise somebody without the right to enter expenses could enter a payment and turn it into
  // one.
  if (former.costType === PAY_OFF && fields.costType !== PAY_OFF) refuseExpense(membership);
  const { valuta, isArchived, modifyTime } = redateCost(db, former, fields, form, clock);
  const changes = { ...fields, valuta };
  const key = keyOf(former);
  // The new modifyTime isn't part of the comparison, or sending the same form again would pass for
  // a change.
  if (!isChanged<CostRow>(former, changes) && !changesPictures(db, key, form, pictures)) return { isArchived };
  const write = (): void => {
    writeCost(db, former, { ...changes, modifyTime });
    savePictures(db, key, form, pictures);
  };
  return { isArchived, write };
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
    // The fields are written before the date is looked at, so costs that fall due further down
    // already carry them. The next date stays for now, and stays for good if the form names no new
    // one.
    writeCost(db, former, { ...fields, valuta: former.valuta, modifyTime: seconds() });
    shareAmongPresent(db, costsIntervalCode);
    // The date that the form shows may have come while it was open.
    const dates = [former.valuta, lastProcessDate ?? former.valuta];
    // Say the form was opened showing 1 May. That date came, so it is now lastProcessDate and
    // valuta is 1 June. The form still sends 1 May, which is no wish for another date.
    const isSameDate = dates.some((date) => isSameLocalDay(date, fields.valuta, clock));
    if (isSameDate && interval === former.interval) return false;
    const start = { firstValuta: fields.valuta, interval, timezone: clock.zone };
    const hasPassed = (date: number): boolean =>
      lastProcessDate !== null && (date <= lastProcessDate || isSameLocalDay(date, lastProcessDate, clock));
    let steps = 0;
    // Dates up to the last processed one are skipped, so none comes about twice. With dates a week
    // apart from 1 March and 10 March processed last, 1 and 8 March have passed, steps ends at 2
    // and 15 March is next. Before the first execution nothing is skipped.
    while (hasPassed(dateAfter(start, steps))) steps++;
    // Checked after the skipping, so the limit counts from the next date and not from firstValuta.
    refuseLongPast(start, steps);
    const next = { ...fields, itemCode, interval, valuta: dateAfter(start, steps) };
    const { valuta, isArchived } = dateCost(db, next, form, clock);
    const sql = `UPDATE costIntervals SET firstValuta = ?, interval = ?, timezone = ?, steps = ?, valuta = ?
      WHERE costsIntervalCode = ?`;
    db.run(sql, start.firstValuta, interval, start.timezone, steps, valuta, costsIntervalCode);
    // The next date may lie in the past. This has to follow the update, as it gets nothing but the
    // code.
    executeAtOnce(db, costsIntervalCode);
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
  // A cost that has never fallen due is entered once now, with the new fields. keepOne relies on
  // this when it looks for the execution afterwards.
  const first = lastProcessDate === null ? dateCost(db, { ...fields, itemCode }, form, clock) : undefined;
  if (first) {
    const cost = { ...former, ...fields, valuta: first.valuta };
    reportCost(db, { itemCode, userCode, status: ADDED }, () => insertSingleCost(db, cost, seconds()));
  }
  db.run('DELETE FROM costIntervals WHERE costsIntervalCode = ?', costsIntervalCode);
  return first?.isArchived ?? false;
}

function refuseLongPast(start: Parameters<typeof dateAfter>[0], steps: number): void {
  // With dates a day apart, a start 119 days ago passes, as the date 120 steps on is tomorrow. A
  // start 121 days ago is refused.
  if (dateAfter(start, steps + MOST_DUE) < seconds()) throw new Refused();
}

export function removeCost(db: Database, membership: Membership, code: CostCode): void {
  const cost = findCost(db, membership, code);
  const { member, isAdmin, item } = membership;
  if (cost.userCode !== member.userCode && !isAdmin) throw new Refused();
  // Costs that have already come from a recurring one stay, and no card is posted. withdrawCost
  // removes them itself beforehand.
  if (isRecurring(cost)) {
    db.change((rev) => {
      db.run('DELETE FROM costIntervals WHERE costsIntervalCode = ?', cost.costsIntervalCode);
      noteChange(db, item.itemCode, rev, 'costs');
    });
    return;
  }
  removeSingleCosts(db, member.userCode, [cost]);
}

/** The members hear of it once. */
export function removeSingleCosts(db: Database, userCode: number, costs: readonly SingleCostRow[]): void {
  const [first] = costs;
  // Callers such as withdrawCost pass what findExecutions gives, which may be empty; then there is
  // nothing to report.
  if (!first) return;
  reportCost(db, { itemCode: first.itemCode, userCode, status: DELETED }, () => {
    for (const { costsCode } of costs) db.run('DELETE FROM costs WHERE costsCode = ?', costsCode);
    // Once deleted, the rows can't be read any more, so the sum is made from those passed in.
    return sumUp(costs);
  });
}

export function hasCost(db: Database, itemCode: number, code: CostCode): boolean {
  return selectCost(db, itemCode, code) !== undefined;
}

export function findCost(db: Database, { item }: Membership, code: CostCode): SingleCostRow | RecurringCostRow {
  const cost = selectCost(db, item.itemCode, code);
  if (!cost) throw new Refused();
  return cost;
}

/**
 * Asking for itemCode as well keeps a code from another item from being found. Rows with a
 * costType of 99 or more can't be changed or removed this way either.
 */
function selectCost(db: Database, itemCode: number, { costsCode = 0, costsIntervalCode }: CostCode) {
  if (costsIntervalCode) {
    const sql = 'SELECT * FROM costIntervals WHERE costsIntervalCode = ? AND itemCode = ?';
    return db.get<RecurringCostRow>(sql, costsIntervalCode, itemCode);
  }
  const sql = 'SELECT * FROM costs WHERE costsCode = ? AND itemCode = ? AND costType < 99';
  return db.get<SingleCostRow>(sql, costsCode, itemCode);
}

function isRecurring(cost: SingleCostRow | RecurringCostRow): cost is RecurringCostRow {
  // This holds as long as rows of costs have no column of that name; they refer to their origin by
  // originCode.
  return 'costsIntervalCode' in cost;
}

function writeCost(db: Database, code: CostCode, fields: CostFields & Pick<CostRow, 'modifyTime'>): void {
  db.change((rev) => {
    const { name, value } = keyOf(code);
    const table = name === 'costsCode' ? 'costs' : 'costIntervals';
    db.update(table, { [name]: value }, { ...fields, rev });
  });
}

function keyOf({ costsCode = 0, costsIntervalCode }: CostCode): ReceiptKey {
  if (costsIntervalCode) return { name: 'costsIntervalCode', value: costsIntervalCode };
  return { name: 'costsCode', value: costsCode };
}
