import { BALANCE_RECORD } from '../../src/model/booking.ts';
import { Refused } from '../calls.ts';
import { ADDED } from '../chat/cards.ts';
import { type Database, seconds } from '../database.ts';
import { reportBooking } from './bookings.ts';
import { insertCost, reportCost } from './cost-records.ts';
import type { Membership } from './item.ts';
import { reportMovement } from './movements.ts';
import { Settlement } from './settlement.ts';

/** What can be balanced, by the names that clients use. */
const records = { cost: balanceCosts, movement: balanceMovements, booking: balanceBookings };

/**
 * Everybody is quits: what comes from now on counts anew. Each list has its own periods. Asked for a second time, since
 * the first answer was lost, there is nothing in the newest one, and it stays.
 */
export function balance(db: Database, membership: Membership, targets: readonly unknown[]): void {
  const names = targets.map(String).filter((name) => Object.hasOwn(records, name)) as (keyof typeof records)[];
  if (names.length === 0) throw new Refused();
  db.change(() => {
    for (const name of new Set(names)) records[name](db, membership);
  });
}

function balanceCosts(db: Database, { item: { itemCode }, member: { userCode } }: Membership): void {
  if (new Settlement(db, itemCode).getAllCosts().getNewest().costs.length === 0) return;
  const cost = { value: 0, info: '', split: '[]', savings: 0, movements: 0, bookings: 0 } as const;
  const record = { itemCode, userCode, costType: BALANCE_RECORD, valuta: seconds(), ...cost } as const;
  reportCost(db, { itemCode, userCode, status: ADDED }, () => insertCost(db, record, seconds()));
}

function balanceMovements(db: Database, membership: Membership): void {
  const { itemCode, userCode } = membership.member;
  if (new Settlement(db, itemCode).getMovementPerPersonAsObject().getNewest().totalAllUsers === 0) return;
  const record = { itemCode, userCode, movementType: BALANCE_RECORD, distance: 0, ...emptyRecord() };
  reportMovement(db, membership, ADDED, undefined, () => db.insert('movements', record));
}

function balanceBookings(db: Database, membership: Membership): void {
  const { itemCode, userCode } = membership.member;
  if (new Settlement(db, itemCode).getBookingsPerPersonAsObject().getNewest().totalAllUsers === 0) return;
  const time = { fromDate: seconds(), toDate: seconds(), interval: 0, timezone: 'UTC' };
  const record = { itemCode, userCode, bookingType: BALANCE_RECORD, ...time, ...emptyRecord() };
  reportBooking(db, membership, ADDED, undefined, () => db.insert('bookings', record));
}

function emptyRecord() {
  return { split: '[]', splitReceiver: '[]', costsPer: 0, info: '', createTime: seconds(), modifyTime: seconds() };
}
