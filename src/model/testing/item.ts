/*
 * Stands in for an item in tests: it owns three stores, takes rows in through load, and gives out
 * totals of hours and movements. A total is worked out at the first request and kept until rows of
 * its kind are loaded again. Two helpers supply repeatable numbers and time texts for such rows.
 */
import type { Code } from '../../base/code.ts';
import type { BookedHours } from '../booked-hours.ts';
import { ItemStoreBooking } from '../booking-store.ts';
import { ItemStoreCost } from '../cost-store.ts';
import type { StoreOwner } from '../item-store.ts';
import { ItemUser } from '../item-user.ts';
import type { LoggedMovement } from '../logged-movement.ts';
import { ItemStoreMovement } from '../movement-store.ts';

/** An item's records as the service sends them. */
export interface ItemRows {
  users: Code[];
  bookings: object[];
  costs: object[];
  movements: object[];
}

/** As much of an item as its stores need, for tests. */
export class TestItem implements StoreOwner {
  /**
   * Field initializers run before the constructor's body, so the stores receive this item while
   * its users are still undefined.
   */
  readonly bookings = new ItemStoreBooking({ itemObject: this });
  readonly costs = new ItemStoreCost({ itemObject: this });
  readonly movements = new ItemStoreMovement({ itemObject: this });
  readonly users: ItemUser[];
  private hours?: BookedHours;
  private movement?: LoggedMovement;

  constructor(rows: Partial<ItemRows>) {
    this.users = (rows.users ?? []).map((code) => new ItemUser(code, `Member ${code}`, true, true));
    this.load(rows);
  }

  /** What isn't given stays as it is. */
  load({ bookings, costs, movements }: Partial<ItemRows>): void {
    // An empty array is truthy and still reaches its store; a list that is left out is skipped.
    if (movements) this.movements.updateData(movements);
    if (bookings) this.bookings.updateData(bookings);
    if (costs) this.costs.updateData(costs);
    if (movements) this.movement = undefined;
    if (bookings) this.hours = undefined;
    // Comes after the totals are dropped, so that a total requested from here on is built from the
    // new rows.
    this.costs.updateCostExplainPath();
  }

  getUserCodes(): Code[] {
    return this.users.map(({ userCode }) => userCode as Code);
  }

  getBookingsPerPersonAsObject(): BookedHours {
    this.hours ??= this.bookings.getBookingsPerPersonAsObject().finalize(this.users);
    return this.hours;
  }

  getMovementPerPersonAsObject(): LoggedMovement {
    this.movement ??= this.movements.getMovementPerPersonAsObject().finalize(this.users);
    return this.movement;
  }
}

/** Numbers from 0 to 1 that only look random: the same seed gives the same ones. */
export function makeRandom(seed: number): () => number {
  let state = seed;
  return () => {
    state = (state + 0x6d2b79f5) | 0;
    let mixed = Math.imul(state ^ (state >>> 15), 1 | state);
    mixed = (mixed + Math.imul(mixed ^ (mixed >>> 7), 61 | mixed)) ^ mixed;
    // The shift by 0 turns a negative 32-bit number into an unsigned one, so the quotient stays
    // below 1.
    return ((mixed ^ (mixed >>> 14)) >>> 0) / 2 ** 32;
  };
}

/** "2024-03-15 12:30:00 UTC" */
export function utc(time: number): string {
  return `${new Date(time).toISOString().slice(0, 19).replace('T', ' ')} UTC`;
}
