import { PAY_OFF } from '../../src/model/cost.ts';
import { GROUP_EXPENSE } from '../../src/model/cost-split.ts';
import { Refused } from '../calls.ts';
import { ADDED, CHANGED, DELETED } from '../chat/cards.ts';
import { type Database, seconds } from '../database.ts';
import { noteAdded } from '../events.ts';
import { type LocalClock, readLocalTime, readTimezone, startOfLocalDay } from '../local-times.ts';
import type { Pictures } from '../pictures.ts';
import { insertCost, reportCost } from './cost-records.ts';
import {
  activeMembers,
  isChanged,
  readChoice,
  readFlag,
  readJson,
  readNumber,
  readSharers,
  readText,
} from './input.ts';
import { type Membership, noteChange } from './item.ts';
import type { CostRow, RecurringCostRow, SingleCostRow } from './lists.ts';
import { dateAfter, executeDueCosts, insertSingleCost } from './recurring-costs.ts';

/** A cost as the form sends it, or as a client has kept it while it had no connection. */
export type CostForm = Record<string, unknown>;

const PICTURES = 5;
/** How often a recurring cost may be due already when it's entered. */
const MOST_DUE = 120;

/** Which record is meant: a cost, or one that recurs. */
export interface CostCode {
  costsCode?: number;
  costsIntervalCode?: number;
}

/** Enters a cost that the user has paid. */
export function addCost(db: Database, membership: Membership, form: CostForm, pictures: KeptPictures): CostCode {
  const { item, settings, member } = membership;
  if (!settings.hasCosts || !(settings.hasCostsAll || membership.isAdmin)) throw new Refused();
  const clock = readTimezone(readJson(form.timezone));
  const cost = { itemCode: item.itemCode, userCode: member.userCode, ...readCost(db, membership, form, clock) };
  const interval = readChoice(form.interval || 0, [0, 1, 2, 3, 4]);
  if (interval) return addRecurringCost(db, { ...cost, interval, timezone: clock.zone }, form, pictures);
  const { itemCode, userCode } = cost;
  const costsCode = reportCost(db, { itemCode, userCode, status: ADDED }, () => {
    noteAdded(db, 'costs', userCode);
    const code = insertCost(db, cost, seconds());
    savePictures(db, { costsCode: code }, form, pictures);
    return code;
  });
  return { costsCode };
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
    savePictures(db, { costsIntervalCode }, form, pictures);
    noteChange(db, cost.itemCode, rev, 'costs');
    executeDueCosts(db);
    return { costsIntervalCode };
  });
}

export function changeCost(
  db: Database,
  membership: Membership,
  code: CostCode,
  form: CostForm,
  pictures: KeptPictures,
): void {
  const former = findCost(db, membership, code);
  if (former.userCode !== membership.member.userCode) throw new Refused();
  const clock = readTimezone(readJson(form.timezone));
  const changes = readCost(db, membership, form, clock, former);
  if (isRecurring(former)) {
    savePictures(db, code, form, pictures);
    changeRecurringCost(db, former, changes, form, clock);
    return;
  }
  const { itemCode, userCode, costsCode } = former;
  if (!isChanged<CostRow>(former, changes) && !changesPictures(db, code, form)) return;
  reportCost(db, { itemCode, userCode, status: CHANGED, former }, () => {
    writeCost(db, former, changes);
    savePictures(db, code, form, pictures);
    return costsCode;
  });
}

/** What has come about so far stays as it is. */
function changeRecurringCost(
  db: Database,
  former: RecurringCostRow,
  changes: CostFields,
  form: CostForm,
  clock: LocalClock,
): void {
  const { itemCode, userCode, costsIntervalCode, lastProcessDate } = former;
  const interval = readChoice(form.interval ?? former.interval, [0, 1, 2, 3, 4]);
  db.change((rev) => {
    noteChange(db, itemCode, rev, 'costs');
    if (interval === 0) {
      // It was to come about once at least.
      if (lastProcessDate === null) {
        const cost = { ...former, ...changes };
        reportCost(db, { itemCode, userCode, status: ADDED }, () => insertSingleCost(db, cost, seconds()));
      }
      db.run('DELETE FROM costIntervals WHERE costsIntervalCode = ?', costsIntervalCode);
      return;
    }
    writeCost(db, former, changes);
    if (interval === former.interval && isSameDay(changes.valuta, former.valuta, clock)) return;
    const start = { firstValuta: changes.valuta, interval, timezone: clock.zone };
    let steps = 0;
    while (dateAfter(start, steps) <= (lastProcessDate ?? 0)) steps++;
    const sql = `UPDATE costIntervals SET firstValuta = ?, interval = ?, timezone = ?, steps = ?, valuta = ?
      WHERE costsIntervalCode = ?`;
    refuseLongPast(start, steps);
    const next = dateAfter(start, steps);
    db.run(sql, start.firstValuta, interval, start.timezone, steps, next, costsIntervalCode);
    executeDueCosts(db);
  });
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

function isSameDay(time: number, other: number, { zone }: LocalClock): boolean {
  return startOfLocalDay(time, zone) === startOfLocalDay(other, zone);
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
  const valuta = readLocalTime(form.valuta, clock);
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

function writeCost(db: Database, code: CostCode, fields: CostFields): void {
  db.change((rev) => {
    const { table, name, value } = keyOf(code);
    const names = Object.keys(fields).map((field) => `${field} = ?`);
    const sql = `UPDATE ${table} SET ${names.join(', ')}, modifyTime = ?, rev = ? WHERE ${name} = ?`;
    db.run(sql, ...Object.values(fields), seconds(), rev, value);
  });
}

function keyOf({ costsCode = 0, costsIntervalCode }: CostCode) {
  if (costsIntervalCode) return { table: 'costIntervals', name: 'costsIntervalCode', value: costsIntervalCode };
  return { table: 'costs', name: 'costsCode', value: costsCode };
}

/** The uploads that a request may attach, by the names that they were given. */
export type KeptPictures = ReadonlySet<string>;

interface PictureChange {
  picCode?: unknown;
  reference?: unknown;
  status?: unknown;
}

/** Moves the new pictures of entries to where they stay: to be done before the entries are saved. */
export async function keepPictures(pictures: Pictures, forms: readonly CostForm[]): Promise<KeptPictures> {
  const kept = new Set<string>();
  for (const { reference, status } of forms.flatMap(picturesOf)) {
    const name = String(reference);
    if (status === 'new' && (await pictures.keepTemporary('cost', name))) kept.add(name);
  }
  return kept;
}

function picturesOf({ pics }: CostForm): PictureChange[] {
  const changes = readJson(pics);
  return Array.isArray(changes) ? changes.filter((change) => typeof change === 'object' && change) : [];
}

function changesPictures(db: Database, code: CostCode, form: CostForm): boolean {
  const { name, value } = keyOf(code);
  const sql = `SELECT picCode, reference FROM costPictures WHERE ${name} = ?`;
  const stored = db.all<{ picCode: number; reference: string }>(sql, value);
  return picturesOf(form).some(({ picCode, reference, status }) => {
    if (status === 'deleted') return stored.some((picture) => picture.picCode === Number(picCode));
    return !stored.some((picture) => picture.reference === reference);
  });
}

function savePictures(db: Database, code: CostCode, form: CostForm, kept: KeptPictures): void {
  const { name, value } = keyOf(code);
  for (const { picCode, reference, status } of picturesOf(form)) {
    if (status === 'deleted') {
      db.run(`DELETE FROM costPictures WHERE picCode = ? AND ${name} = ?`, Number(picCode) || 0, value);
    } else if (status === 'new') {
      if (!kept.has(String(reference))) throw new Refused();
      const isThere = db.get(
        `SELECT 1 FROM costPictures WHERE reference = ? AND ${name} = ?`,
        String(reference),
        value,
      );
      if (!isThere) db.insert('costPictures', { [name]: value, reference: String(reference) });
    }
  }
  const { count } = db.get<{ count: number }>(`SELECT count(*) AS count FROM costPictures WHERE ${name} = ?`, value)!;
  if (count > PICTURES) throw new Refused();
}
