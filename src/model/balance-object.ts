import { now } from '../base/clock.ts';
import type { Code } from '../base/code.ts';
import { clone } from '../core/helpers.ts';
import { makeCodeMap } from './code-map.ts';
import type { ItemUser } from './item-user.ts';
import { findUser, myKey } from './people.ts';

/** What every member's sums have beside the sums themselves. */
export interface MemberSums {
  userCode?: Code;
  /** No active member of the item. */
  userDeleted: boolean;
  /** Invited, but not a member yet. */
  userInvited: boolean;
  /** Puts the user first, then members by name, then the invited, then those who left. */
  sorter: string | number;
}

/** The sums of a period: those of everybody, and each member's by user code. */
export type PeriodSums<P, M> = P & { users: Record<string, M> };

export interface Period<P, M> {
  from: Date;
  /** None while the period is open. */
  to?: Date;
  object: PeriodSums<P, M>;
}

/**
 * Sums by balance period, oldest first. A reset of the balance closes a period and opens the next one. The templates
 * say what is summed, for the whole period and for each member; without one for members there are no such sums.
 */
export class BalanceObject<P extends object, M extends MemberSums = never> {
  readonly periods: Period<P, M>[] = [];
  readonly splitByUsers: boolean;
  /** The item's members, once the sums are finished. */
  users?: readonly ItemUser[];
  /** For each closed period the latest end up to there: ends need not rise. */
  private latestEnds: number[] = [];

  constructor(
    readonly defaultUserObject: M | undefined,
    readonly defaultObject: P,
  ) {
    this.splitByUsers = defaultUserObject !== undefined;
  }

  /** Closes the last period at a date and opens the next. */
  addPeriod(date: Date): Period<P, M> {
    const last = this.periods.at(-1);
    if (last) {
      last.to = date;
      this.latestEnds.push(Math.max(date.getTime(), this.latestEnds.at(-1) ?? Number.NEGATIVE_INFINITY));
    }
    const object = clone(this.defaultObject) as PeriodSums<P, M>;
    if (this.splitByUsers) object.users = makeCodeMap();
    const period = { from: date, to: undefined, object };
    this.periods.push(period);
    return period;
  }

  /** The place of the first period that is open or ends after a date; where a period begins doesn't matter. */
  getPeriodIndex(date: Date): number {
    const time = date.getTime();
    let first = 0;
    let end = this.latestEnds.length;
    while (first < end) {
      const middle = (first + end) >> 1;
      if ((this.latestEnds[middle] as number) > time) end = middle;
      else first = middle + 1;
    }
    return first;
  }

  /** The sums of the period that holds a date, or of the newest one. */
  getPeriod(date?: Date): PeriodSums<P, M> | undefined {
    return date ? this.periods[this.getPeriodIndex(date)]?.object : this.periods.at(-1)?.object;
  }

  /** The sums of now of a closed period that is shown already: what is in the archive can still be changed. */
  renewClosed(shown?: PeriodSums<P, M>, from?: Date): PeriodSums<P, M> | undefined {
    return shown && this.getPeriod(from);
  }

  /** There is always one in finished sums. */
  getNewest(): PeriodSums<P, M> {
    return this.periods.at(-1)?.object as PeriodSums<P, M>;
  }

  /**
   * The sums of the period that holds a date, or a member's sums in it; what isn't there yet is added. With
   * `noCreate` a member without sums gets a row of zeros that isn't kept.
   */
  get(date: Date): PeriodSums<P, M>;
  get(date: Date, userCode: Code, noCreate?: boolean): M;
  get(date: Date, userCode?: Code, noCreate = false): PeriodSums<P, M> | M {
    const period = this.getPeriod(date) ?? this.addPeriod(date).object;
    if (userCode === undefined || !this.splitByUsers) return period;
    return noCreate ? (period.users[userCode] ?? this.makeMember(userCode)) : this.getMember(period, userCode);
  }

  /** A member's sums in a period, added when there are none yet. */
  getMember(period: PeriodSums<P, M>, userCode: Code): M {
    return period.users[userCode] ?? this.addMember(period, userCode);
  }

  private makeMember(userCode: Code): M {
    return Object.assign(clone(this.defaultUserObject) as M, { userCode });
  }

  private addMember(period: PeriodSums<P, M>, userCode: Code): M {
    const member = this.makeMember(userCode);
    period.users[userCode] = member;
    return member;
  }

  /** Oldest first, until the function answers false. */
  each(fn: (from: Date, to: Date | undefined, object: PeriodSums<P, M>) => unknown): void {
    for (const { from, to, object } of this.periods) if (fn(from, to, object) === false) return;
  }

  /** The sum of one field over all periods. */
  getTotalFromObject(name: keyof P): number {
    return this.periods.reduce((total, { object }) => total + Number(object[name]), 0);
  }

  /** Finishes the sums; with the item's members each of them has a row, and every row its place. */
  finalize(members?: readonly ItemUser[]): this {
    if (this.periods.length === 0) this.addPeriod(new Date(now()));
    if (members && this.splitByUsers) {
      this.users = members;
      const newest = this.getNewest();
      for (const { object } of this.periods) this.finishMembers(object, members, object === newest);
    }
    return this;
  }

  private finishMembers(period: PeriodSums<P, M>, members: readonly ItemUser[], isNewest: boolean): void {
    const me = myKey();
    for (const { userCode, name, request_accepted, invitation_accepted, removed } of members) {
      if (!request_accepted || removed) continue;
      const key = userCode as Code;
      // Those who haven't joined yet had no part in older periods, unless they stand in one.
      if (!period.users[key] && !isNewest && !invitation_accepted) continue;
      const row = this.getMember(period, key);
      row.userDeleted = false;
      row.userInvited = !invitation_accepted;
      const place = (name ?? '').toLowerCase();
      if (row.userInvited) row.sorter = `2_${place}`;
      else row.sorter = String(key) === me ? '1_' : `1_${place}`;
    }
    for (const [userCode, row] of Object.entries(period.users)) {
      if (row.userDeleted) row.sorter = `3_${(findUser(userCode)?.name ?? '').toLowerCase()}`;
    }
  }
}
