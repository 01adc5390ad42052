/*
 * Adds up logged trips into sums for each balance period and, within it, for each member. Trips
 * and balance records come in one sequence: the date of a record picks the period, and a balance
 * record only marks a period. The sums are finalized once all records are in.
 */
import { now } from '../base/clock.ts';
import { BalanceObject, type MemberSums } from './balance-object.ts';
import { MOVEMENT_BALANCE_RECORD, type MovementDetailsModel } from './movement.ts';

export interface MovementMember extends MemberSums {
  /** In the item's unit. */
  total: number;
  totalCosts: number;
}

export interface MovementPeriod {
  movements: MovementDetailsModel[];
  totalAllUsers: number;
  totalAllUsersCosts: number;
}

export type LoggedMovement = BalanceObject<MovementPeriod, MovementMember>;

/** How far each member went, and what it cost, by balance period. Those who share a trip have equal parts of it. */
export function sumMovement(records: Iterable<MovementDetailsModel>): LoggedMovement {
  const sums: LoggedMovement = new BalanceObject<MovementPeriod, MovementMember>(
    { total: 0, totalCosts: 0, userDeleted: true, userInvited: false, sorter: 0 },
    { movements: [], totalAllUsers: 0, totalAllUsersCosts: 0 },
  );
  for (const record of records) {
    // A record without a date counts as made now.
    const { movementType, createTime = new Date(now()) } = record.data;
    if (movementType === MOVEMENT_BALANCE_RECORD) sums.addPeriod(createTime);
    else addMovement(sums, record, createTime);
  }
  return sums.finalize();
}

function addMovement(sums: LoggedMovement, record: MovementDetailsModel, createTime: Date): void {
  const { distance, split, splitExplaination } = record.data;
  const period = sums.get(createTime);
  period.totalAllUsers += distance;
  period.totalAllUsersCosts += splitExplaination?.totalRealCosts ?? 0;
  period.movements.push(record);
  // With an empty split the trip still counts for the period, but for no member.
  for (const userCode of split) {
    const member = sums.get(createTime, userCode);
    const realCosts = splitExplaination?.split[userCode]?.realCosts ?? 0;
    // A trip of 30 split among three adds 10 to each; costs come per member from the explanation
    // and aren't divided here.
    member.total += distance / split.length;
    if (realCosts > 0) member.totalCosts += realCosts;
  }
}
