import { BALANCE_RECORD } from '../../src/model/booking.ts';
import { Refused } from '../calls.ts';
import { ADDED } from '../chat/cards.ts';
import { type Database, seconds } from '../database.ts';
import { reportBooking } from './bookings.ts';
import { insertCost, reportCost } from './cost-records.ts';
import type { Membership } from './item.ts';
import { reportMovement } from './movements.ts';
import { Settlement } from './settlement.ts';

interface Balanced {
  /** Whether there is anything in the newest period. */
  isOpen: (settlement: Settlement) => boolean;
  close: (db: Database, membership: Membership) => void;
}

/** What can be balanced, by the names that clients use. */
const lists: Record<string, Balanced> = {
  cost: { isOpen: (all) => all.getAllCosts().getNewest().costs.length > 0, close: closeCosts },
  movement: {
    isOpen: (all) => all.getMovementPerPersonAsObject().getNewest().totalAllUsers !== 0,
    close: closeMovements,
  },
  booking: {
    isOpen: (all) => all.getBookingsPerPersonAsObject().getNewest().totalAllUsers !== 0,
    close: closeBookings,
  },
};

/**
 * Everybody is quits: what comes from now on counts anew. Each list has its own periods. Asked for a second time, since
 * the first answer was lost, there is nothing in the newest one, and it stays. `check` may refuse what is left to do.
 */
export function balance(db: Database, membership: Membership, targets: readonly unknown[], check: () => void): void {
  const names = new Set(targets.map(String).filter((name) => Object.hasOwn(lists, name)));
  if (names.size === 0) throw new Refused();
  const settlement = new Settlement(db, membership.item.itemCode);
  const open = [...names].map((name) => lists[name]!).filter(({ isOpen }) => isOpen(settlement));
  if (open.length === 0) return;
  check();
  db.change(() => {
    for (const { close } of open) close(db, membership);
  });
}

function closeCosts(db: Database, { item: { itemCode }, member: { userCode } }: Membership): void {
  const cost = { value: 0, info: '', split: '[]', savings: 0, movements: 0, bookings: 0 } as const;
  const record = { itemCode, userCode, costType: BALANCE_RECORD, valuta: seconds(), ...cost } as const;
  reportCost(db, { itemCode, userCode, status: ADDED }, () => insertCost(db, record, seconds()));
}

function closeMovements(db: Database, membership: Membership): void {
  const { itemCode, userCode } = membership.member;
  const record = { itemCode, userCode, movementType: BALANCE_RECORD, distance: 0, ...emptyRecord() };
  reportMovement(db, membership, ADDED, undefined, () => db.insert('movements', record));
}

function closeBookings(db: Database, membership: Membership): void {
  const { itemCode, userCode } = membership.member;
  const time = { fromDate: seconds(), toDate: seconds(), interval: 0, timezone: 'UTC' };
  const record = { itemCode, userCode, bookingType: BALANCE_RECORD, ...time, ...emptyRecord() };
  reportBooking(db, membership, ADDED, undefined, () => db.insert('bookings', record));
}

function emptyRecord() {
  return { split: '[]', splitReceiver: '[]', costsPer: 0, info: '', createTime: seconds(), modifyTime: seconds() };
}
