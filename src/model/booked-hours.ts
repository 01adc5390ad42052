import { now } from '../base/clock.ts';
import { BalanceObject, type MemberSums } from './balance-object.ts';
import { BALANCE_RECORD, BLOCKED, type ModelShares } from './booking.ts';

export interface BookedMember extends MemberSums {
  /** Hours. */
  total: number;
  totalCosts: number;
}

export interface BookedPeriod {
  bookings: ModelShares[];
  /** Hours of everybody. */
  totalAllUsers: number;
  totalAllUsersCosts: number;
}

export type BookedHours = BalanceObject<BookedPeriod, BookedMember>;

/**
 * The hours that each member has booked, and what they cost, by balance period. Those who share a booking have equal
 * parts of it. Only what is over counts.
 */
export function sumBookedHours(records: Iterable<ModelShares>): BookedHours {
  const sums: BookedHours = new BalanceObject<BookedPeriod, BookedMember>(
    { total: 0, totalCosts: 0, userDeleted: true, userInvited: false, sorter: 0 },
    { bookings: [], totalAllUsers: 0, totalAllUsersCosts: 0 },
  );
  const time = now();
  for (const record of records) {
    const { bookingType, toDate } = record.data;
    if (bookingType === BLOCKED || !toDate) continue;
    if (toDate.getTime() > time) sums.get(toDate).bookings.push(record);
    else if (bookingType === BALANCE_RECORD) sums.addPeriod(toDate);
    else addHours(sums, record, toDate);
  }
  return sums.finalize();
}

function addHours(sums: BookedHours, record: ModelShares, toDate: Date): void {
  const { costsPer, split = [] } = record.data;
  const hours = record.getDurationInHours();
  const period = sums.get(toDate);
  period.totalAllUsers += hours;
  period.totalAllUsersCosts += hours * costsPer;
  period.bookings.push(record);
  const part = hours / split.length;
  const cost = part * costsPer;
  for (const userCode of split) {
    const member = sums.get(toDate, userCode);
    member.total += part;
    if (cost > 0) member.totalCosts += cost;
  }
}
