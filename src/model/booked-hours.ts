import { HOUR, now } from '../base/clock.ts';
import { BalanceObject, type MemberSums } from './balance-object.ts';
import { BALANCE_RECORD, BLOCKED, type ModelShares } from './booking.ts';
import type { Span } from './repeat-rule.ts';

export interface BookedMember extends MemberSums {
  /** Hours. */
  total: number;
  totalCosts: number;
}

export interface BookedPeriod {
  readonly bookings: readonly ModelShares[];
  /** Hours of everybody. */
  totalAllUsers: number;
  totalAllUsersCosts: number;
}

export type BookedHours = BalanceObject<BookedPeriod, BookedMember>;

/**
 * A time that is booked, and the record that says by whom: the booking itself, or a series of which several times stand
 * here as one.
 */
export interface BookedTime extends Span {
  record: ModelShares;
  /** What is booked, in milliseconds. */
  length: number;
}

/**
 * The hours that each member has booked, and what they cost, by balance period. Those who share a booking have equal
 * parts of it. Only what is over counts. `recordsOf` answers the bookings behind some of the times; the periods ask for
 * theirs when somebody looks at them.
 */
export function sumBookedHours(
  times: readonly BookedTime[],
  recordsOf: (times: readonly BookedTime[]) => ModelShares[],
): BookedHours {
  const sums: BookedHours = new BalanceObject<BookedPeriod, BookedMember>(
    { total: 0, totalCosts: 0, userDeleted: true, userInvited: false, sorter: 0 },
    { bookings: [], totalAllUsers: 0, totalAllUsersCosts: 0 },
  );
  const parts = new Map<BookedPeriod, BookedTime[]>();
  const time = now();
  for (const booked of times) {
    const { bookingType } = booked.record.data;
    if (bookingType === BLOCKED || Number.isNaN(booked.to)) continue;
    const toDate = new Date(booked.to);
    const isOver = booked.to <= time;
    if (isOver && bookingType === BALANCE_RECORD) {
      sums.addPeriod(toDate);
      continue;
    }
    const period = sums.get(toDate);
    const inPeriod = parts.get(period);
    if (inPeriod) inPeriod.push(booked);
    else parts.set(period, [booked]);
    if (isOver) addHours(sums, booked, toDate);
  }
  for (const [period, list] of parts) listOnDemand(period, () => recordsOf(list));
  return sums.finalize();
}

function addHours(sums: BookedHours, { record, length }: BookedTime, toDate: Date): void {
  const { split = [] } = record.data;
  const costsPer = record.hasStayedFree() ? 0 : record.data.costsPer;
  const hours = length / HOUR;
  const period = sums.get(toDate);
  period.totalAllUsers += hours;
  period.totalAllUsersCosts += hours * costsPer;
  const part = hours / split.length;
  const cost = part * costsPer;
  for (const userCode of split) {
    const member = sums.get(toDate, userCode);
    member.total += part;
    if (cost > 0) member.totalCosts += cost;
  }
}

function listOnDemand(period: BookedPeriod, makeList: () => ModelShares[]): void {
  let bookings: ModelShares[] | undefined;
  Object.defineProperty(period, 'bookings', {
    enumerable: true,
    get: () => {
      bookings ??= makeList();
      return bookings;
    },
  });
}
