import type { WireCode as Code } from '../../src/core/protocol.ts';
import type { BookedHours } from '../../src/model/booked-hours.ts';
import { ItemStoreBooking } from '../../src/model/booking-store.ts';
import { COST_BALANCE_RECORD } from '../../src/model/cost.ts';
import type { CostPeriods } from '../../src/model/cost-periods.ts';
import { ItemStoreCost } from '../../src/model/cost-store.ts';
import { type CostsPerPerson, listAllCosts, sumCostsPerPerson } from '../../src/model/item-costs.ts';
import { ItemUser } from '../../src/model/item-user.ts';
import type { LoggedMovement } from '../../src/model/logged-movement.ts';
import { ItemStoreMovement } from '../../src/model/movement-store.ts';
import type { Database } from '../database.ts';
import type { MemberRow } from './item.ts';
import { listBookings, listCosts, listMovements } from './lists.ts';
import { everybody } from './viewer.ts';

/** An item's records and what follows from them, worked out as every client does it. */
export class Settlement {
  readonly users: ItemUser[];
  readonly costs: { store: ItemStoreCost };
  private readonly shares = new ItemStoreBooking({ itemObject: this });
  private readonly movements = new ItemStoreMovement({ itemObject: this });
  private hours?: BookedHours;
  private distances?: LoggedMovement;

  constructor(db: Database, itemCode: number) {
    const members = db.all<MemberRow>('SELECT * FROM members WHERE itemCode = ? AND removed = 0', itemCode);
    this.users = members.map(
      ({ userCode, ...flags }) =>
        new ItemUser(userCode, '', flags.invitation_accepted === 1, flags.request_accepted === 1),
    );
    this.costs = { store: new ItemStoreCost({ itemObject: this }) };
    this.movements.updateData(listMovements(db, itemCode, everybody));
    this.shares.updateData(listBookings(db, itemCode, everybody));
    this.costs.store.updateData(listCosts(db, itemCode, everybody));
    this.costs.store.updateCostExplainPath();
  }

  getUser(userCode?: Code): ItemUser | undefined {
    return this.users.find((user) => user.userCode === userCode);
  }

  getUserCodes(): Code[] {
    return this.users.map(({ userCode }) => userCode as Code);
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
    return sumCostsPerPerson(this);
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

/** Compares the members' sums before and after a change: call it before, and what it answers afterwards. */
export function watchSums(db: Database, itemCode: number): () => SumChanges {
  const before = sumsOf(new Settlement(db, itemCode));
  return () => {
    const settlement = new Settlement(db, itemCode);
    const after = sumsOf(settlement);
    return {
      settlement,
      balance: compareSums(before.balance, after.balance),
      hours: compareSums(before.hours, after.hours),
      distance: compareSums(before.distance, after.distance),
    };
  };
}

type Sums = Map<string, number>;

function sumsOf(settlement: Settlement): Record<'balance' | 'hours' | 'distance', Sums> {
  const { users: balances } = settlement.getCostsPerPersonAsObject().getNewest();
  const { users: hours } = settlement.getBookingsPerPersonAsObject().getNewest();
  const { users: distances } = settlement.getMovementPerPersonAsObject().getNewest();
  return {
    balance: toSums(balances, ({ balance }) => balance),
    hours: toSums(hours, ({ total }) => total),
    distance: toSums(distances, ({ total }) => total),
  };
}

function toSums<Member>(members: Record<string, Member>, sumOf: (member: Member) => number): Sums {
  return new Map(Object.entries(members).map(([userCode, member]) => [userCode, sumOf(member)]));
}

function compareSums(before: Sums, after: Sums): SumChange {
  const changes: SumChange = {};
  for (const userCode of new Set([...before.keys(), ...after.keys()])) {
    const total = round(after.get(userCode) ?? 0);
    const change = round(total - (before.get(userCode) ?? 0));
    if (change !== 0) changes[userCode] = { total, change };
  }
  return changes;
}

/** To what can be read on a card. */
function round(value: number): number {
  return Math.round(value * 1e4) / 1e4;
}
