import { Refused } from '../calls.ts';
import { ADDED, CHANGED, DELETED } from '../chat/cards.ts';
import { type Database, seconds } from '../database.ts';
import { type LocalClock, readLocalTime, readTimezone } from '../local-times.ts';
import type { Pictures } from '../pictures.ts';
import { getCost, insertCost, reportCost } from './cost-records.ts';
import { activeMembers, readChoice, readFlag, readJson, readNumber, readSharers, readText } from './input.ts';
import { type Membership, noteChange } from './item.ts';
import type { CostRow, RecurringCostRow, SingleCostRow } from './lists.ts';
import { dateAfter, executeDueCosts } from './recurring-costs.ts';

/** A cost as the form sends it, or as a client has kept it while it had no connection. */
export type CostForm = Record<string, unknown>;

const GROUP_EXPENSE = 1;
const PAY_OFF = 2;
const PICTURES = 5;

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
  if (interval > 0) return addRecurringCost(db, { ...cost, interval, timezone: clock.zone }, form, pictures);
  const { itemCode, userCode } = cost;
  const costsCode = reportCost(db, { itemCode, userCode, status: ADDED }, () => {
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
  return db.change((rev) => {
    const times = { createTime: seconds(), modifyTime: seconds() };
    const row = { ...cost, firstValuta: cost.valuta, steps: 0, ...times, rev };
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
  const clock = readTimezone(readJson(form.timezone));
  const former = findCost(db, membership, code);
  if (former.userCode !== membership.member.userCode) throw new Refused();
  const cost = { ...former, ...readCost(db, membership, form, clock, former) };
  if (isRecurring(cost)) {
    changeRecurringCost(db, cost, former as RecurringCostRow, form, clock);
    savePictures(db, code, form, pictures);
    return;
  }
  const { itemCode, userCode, costsCode } = cost;
  reportCost(db, { itemCode, userCode, status: CHANGED, former: former as SingleCostRow }, () => {
    writeCost(db, 'costs', 'costsCode', costsCode, cost);
    savePictures(db, code, form, pictures);
    return costsCode;
  });
}
