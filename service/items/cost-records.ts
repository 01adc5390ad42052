import { GROUP_EXPENSE } from '../../src/model/cost-split.ts';
import { ADDED, type CardStatus, costCard, type SplitUsage } from '../chat/cards.ts';
import { postEvent } from '../chat/post.ts';
import type { Database } from '../database.ts';
import { noteChange } from './item.ts';
import type { CostRow, SingleCostRow } from './lists.ts';
import { type Settlement, watchSums } from './settlement.ts';

export type NewCost = Omit<CostRow, 'createTime' | 'modifyTime' | 'rev'>;

/** Adds a cost that was entered, or fell due, at a time. `originCode` is that of the recurring one it comes from. */
export function insertCost(db: Database, cost: NewCost, time: number, originCode: number | null = null): number {
  const { itemCode, userCode, costType, split, value, valuta, info, savings, movements, bookings } = cost;
  const row: NewCost = { itemCode, userCode, costType, split, value, valuta, info, savings, movements, bookings };
  return db.change((rev) => db.insert('costs', { ...row, originCode, createTime: time, modifyTime: time, rev }));
}

export function getCost(db: Database, costsCode: number): SingleCostRow | undefined {
  return db.get<SingleCostRow>('SELECT * FROM costs WHERE costsCode = ?', costsCode);
}

export interface CostChange {
  itemCode: number;
  /** Who makes it. */
  userCode: number;
  status: CardStatus;
  /** The cost as it was. */
  former?: SingleCostRow;
}

/** Makes a change and lets the members hear of it. `write` answers the cost's code, or the cost when it's gone. */
export function reportCost(db: Database, change: CostChange, write: () => number | SingleCostRow): number {
  const { itemCode, userCode, status, former } = change;
  return db.change((rev) => {
    const changes = watchSums(db, itemCode);
    const written = write();
    noteChange(db, itemCode, rev, 'costs');
    const cost = typeof written === 'number' ? getCost(db, written)! : written;
    const forUser = cost.userCode === userCode ? undefined : cost.userCode;
    const { balance, settlement } = changes();
    const card = costCard({ status, balance, forUser }, cost.costsCode, cost, former, usageOf(settlement, cost));
    postEvent(db, itemCode, userCode, card);
    return cost.costsCode;
  });
}

/** Adds costs that come about together, settled at once. Each is news of its own. `write` answers their codes. */
export function reportNewCosts(db: Database, itemCode: number, write: () => number[]): void {
  db.change((rev) => {
    const changes = watchSums(db, itemCode);
    const codes = write();
    noteChange(db, itemCode, rev, 'costs');
    const { settlement } = changes();
    for (const [index, balance] of settlement.followCosts(codes).entries()) {
      const cost = getCost(db, codes[index]!)!;
      const card = costCard({ status: ADDED, balance }, cost.costsCode, cost, undefined, usageOf(settlement, cost));
      postEvent(db, itemCode, cost.userCode, card, cost.createTime);
    }
  });
}

/**
 * What the members have driven and booked in the period that a cost belongs to, when it is shared by that. As long as
 * there is nothing, it's shared equally.
 */
function usageOf(settlement: Settlement, cost: CostRow): SplitUsage | undefined {
  if (cost.costType !== GROUP_EXPENSE || !(cost.movements || cost.bookings)) return undefined;
  const date = new Date(cost.valuta * 1000);
  const distances = settlement.getMovementPerPersonAsObject();
  const hours = settlement.getBookingsPerPersonAsObject();
  const usage: SplitUsage = { members: {}, distance: 0, hours: 0 };
  for (const userCode of JSON.parse(cost.split) as number[]) {
    const tm = cost.movements ? distances.get(date, userCode, true).total : 0;
    const tb = cost.bookings ? hours.get(date, userCode, true).total : 0;
    usage.members[userCode] = { tm, tb };
    usage.distance += tm;
    usage.hours += tb;
  }
  return usage.distance + usage.hours > 0 ? usage : undefined;
}
