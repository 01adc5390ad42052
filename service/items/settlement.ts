import { now } from '../../src/core/as-of.ts';
import type { WireCode as Code } from '../../src/core/protocol.ts';
import type { BookedHours } from '../../src/model/booked-hours.ts';
import { ItemStoreBooking } from '../../src/model/booking-store.ts';
import { COST_BALANCE_RECORD } from '../../src/model/cost.ts';
import type { CostPeriods } from '../../src/model/cost-periods.ts';
import { shareByUsage } from '../../src/model/cost-split.ts';
import { ItemStoreCost } from '../../src/model/cost-store.ts';
import { type CostsPerPerson, listAllCosts, sumCostsPerPerson } from '../../src/model/item-costs.ts';
import { ItemUser } from '../../src/model/item-user.ts';
import type { LoggedMovement } from '../../src/model/logged-movement.ts';
import { ItemStoreMovement } from '../../src/model/movement-store.ts';
import { dropRests } from '../../src/model/pay-off.ts';
import type { Database } from '../database.ts';
import { followBalances, type Sums } from './cost-balances.ts';
import type { MemberRow } from './item.ts';
import type { BookingRow } from './lists.ts';

/** An item's records and what follows from them, worked out as every client does it. */
export class Settlement {
  readonly users: ItemUser[];
  readonly costs: { store: ItemStoreCost };
  private readonly shares = new ItemStoreBooking({ itemObject: this });
  private readonly movements = new ItemStoreMovement({ itemObject: this });
  private hours?: BookedHours;
  private distances?: LoggedMovement;

  /** `withoutCode`: a booking that is left out. */
  constructor(db: Database, itemCode: number, withoutCode?: number) {
    const members = db.all<MemberRow>('SELECT * FROM members WHERE itemCode = ? AND removed = 0', itemCode);
    this.users = members.map(
      ({ userCode, ...flags }) =>
        new ItemUser(userCode, '', flags.invitation_accepted === 1, flags.request_accepted === 1),
    );
    this.costs = { store: new ItemStoreCost({ itemObject: this }) };
    this.movements.updateData(readMovements(db, itemCode));
    this.shares.updateData(readBookings(db, itemCode, withoutCode));
    this.costs.store.updateData(readCosts(db, itemCode));
  }

  getUser(userCode?: Code): ItemUser | undefined {
    return this.users.find((user) => user.userCode === userCode);
  }

  getUserCodes(): Code[] {
    return this.users.map(({ userCode }) => userCode as Code);
  }

  /** When time alone changes the sums. */
  get nextChange(): number {
    return this.shares.nextChange;
  }

  getAllBookings() {
    const resets = this.costs.store.items.filter(({ data }) => data.costType === COST_BALANCE_RECORD);
    return this.shares.getSummedBookings(resets.map(({ data }) => Number(data.valuta)));
  }

  getAllMovements() {
    return this.movements.getAllMovements();
  }

  isAnonymized(): boolean {
    return false;
  }

  getAllCosts(): CostPeriods {
    return listAllCosts(this, true);
  }

  getBookingsPerPersonAsObject(): BookedHours {
    this.hours ??= this.shares.getBookingsPerPersonAsObject().finalize(this.users);
    return this.hours;
  }

  getMovementPerPersonAsObject(): LoggedMovement {
    this.distances ??= this.movements.getMovementPerPersonAsObject().finalize(this.users);
    return this.distances;
  }

  getCostsPerPersonAsObject(): CostsPerPerson {
    this.costs.store.updateCostExplainPath();
    return sumCostsPerPerson(this);
  }

  /** What the others owe each in the newest period: the same balances, without all that only clients show. */
  getBalances(): Sums {
    return this.followBalances([])[0]!;
  }

  /** How costs that have just come have changed the balances, one after the other. */
  followCosts(costCodes: readonly number[]): SumChange[] {
    const balances = this.followBalances(costCodes);
    return costCodes.map((_, index) => compareBalances(balances[index]!, balances[index + 1]!));
  }

  private followBalances(costCodes: readonly number[]): Sums[] {
    return followBalances(this.getAllCosts().getNewest().costs, shareByUsage(this), costCodes);
  }
}

/**
 * What counts of the records, as the clients' model takes it: in the order of the lists that members get, with times as
 * they are. There may be many years of them, and each column costs time.
 */

function readMovements(db: Database, itemCode: number): object[] {
  const sql = `SELECT movementType, userCode, split, splitReceiver, distance, costsPer, createTime FROM movements
    WHERE itemCode = ? AND tracking = 0 ORDER BY movementCode`;
  const rows = db.all<ModelRow>(sql, itemCode);
  readCodes(rows, 'split', 'splitReceiver');
  return rows;
}

function readBookings(db: Database, itemCode: number, withoutCode = 0): object[] {
  const sql = `SELECT bookingType, userCode, fromDate, toDate, interval, interval_end, timezone, split, splitReceiver,
    costsPer, closeTime, createTime FROM bookings WHERE itemCode = ? AND shareCode <> ? ORDER BY shareCode`;
  const rows = db.all<ModelRow & Pick<BookingRow, 'fromDate' | 'toDate' | 'interval_end'>>(sql, itemCode, withoutCode);
  readCodes(rows, 'split', 'splitReceiver');
  for (const row of rows) {
    // Clients get them to the minute.
    row.fromDate -= row.fromDate % 60;
    row.toDate -= row.toDate % 60;
    if (row.interval_end) row.interval_end -= row.interval_end % 60;
  }
  return rows;
}

function readCosts(db: Database, itemCode: number): object[] {
  const sql = `SELECT costsCode, costType, userCode, split, value, valuta, savings, movements, bookings, modifyTime
    FROM costs WHERE itemCode = ? ORDER BY rev, costsCode`;
  const rows = db.all<ModelRow>(sql, itemCode);
  readCodes(rows, 'split');
  return rows;
}

type ModelRow = { split: unknown; splitReceiver?: unknown };

/** Most records are shared by the same people: they have one list in common. */
function readCodes(rows: readonly ModelRow[], ...names: (keyof ModelRow)[]): void {
  const lists = new Map<unknown, unknown>();
  for (const row of rows) {
    for (const name of names) {
      const text = row[name];
      if (!lists.has(text)) lists.set(text, JSON.parse(text as string));
      row[name] = lists.get(text);
    }
  }
}

/** Whose sum has changed: what it is now, and by how much. */
export type SumChange = Record<string, { total: number; change: number }>;

/** What a change of an item's records means for its members: in their current balance period. */
export interface SumChanges {
  /** The item after the change. */
  settlement: Settlement;
  /** What the others owe each, in the item's currency. */
  balance: SumChange;
  /** Booked hours. */
  hours: SumChange;
  distance: SumChange;
}

/**
 * Compares the members' sums before and after a change: call it before, and what it answers afterwards. The sums after
 * one change are those before the next. `over` is a booking that is ended now that its time is over: its hours count
 * already, but the members hear of them only now, unless it was entered or changed that late.
 */
export function watchSums(db: Database, itemCode: number, over?: BookingRow): () => SumChanges {
  const known = db.results.get(itemCode) as KnownSums | undefined;
  const untold = over && over.toDate > over.modifyTime ? over.shareCode : undefined;
  // What holds up to this very moment is without its hours.
  const isKnown = known && (untold ? known.until === now() : known.until > now());
  const before = isKnown ? known.sums : sumsOf(new Settlement(db, itemCode, untold));
  return () => {
    const settlement = new Settlement(db, itemCode);
    const after = sumsOf(settlement);
    db.results.set(itemCode, { sums: after, until: settlement.nextChange } satisfies KnownSums);
    return {
      settlement,
      balance: compareBalances(before.balance, after.balance),
      hours: compareSums(before.hours, after.hours),
      distance: compareSums(before.distance, after.distance),
    };
  };
}

type ItemSums = Record<'balance' | 'hours' | 'distance', Sums>;

interface KnownSums {
  sums: ItemSums;
  until: number;
}

function sumsOf(settlement: Settlement): ItemSums {
  const { users: hours } = settlement.getBookingsPerPersonAsObject().getNewest();
  const { users: distances } = settlement.getMovementPerPersonAsObject().getNewest();
  return {
    balance: settlement.getBalances(),
    hours: toSums(hours, ({ total }) => total),
    distance: toSums(distances, ({ total }) => total),
  };
}

function toSums<Member>(members: Record<string, Member>, sumOf: (member: Member) => number): Sums {
  return new Map(Object.entries(members).map(([userCode, member]) => [userCode, sumOf(member)]));
}

function compareBalances(before: Sums, after: Sums): SumChange {
  return compareSums(before, after, dropRests([...after].map(([userCode, balance]) => ({ userCode, balance }))));
}

function compareSums(before: Sums, after: Sums, shown: ReadonlyMap<Code, number> = after): SumChange {
  const changes: SumChange = {};
  for (const userCode of new Set([...before.keys(), ...after.keys()])) {
    const total = round(shown.get(userCode) ?? 0);
    const change = round((after.get(userCode) ?? 0) - (before.get(userCode) ?? 0));
    if (change !== 0) changes[userCode] = { total, change };
  }
  return changes;
}

/** To what can be read on a card. */
function round(value: number): number {
  return Math.round(value * 1e4) / 1e4;
}
