import { isFull, type MemberRow } from './item.ts';

/** How the people of an item look to somebody. */
export interface People {
  /** Whether he may know who this is, and what he enters. */
  knows(userCode: number): boolean;
  /** For who did something: nobody in place of somebody hidden. */
  nameable(userCode: number): number;
  /**
   * For lists of those who share something. Everybody counts there, or else the sums would be wrong, so who is hidden
   * gets a code that leads nowhere.
   */
  countable(userCodes: readonly number[]): number[];
  /** Whether he may know of an entry by these people. */
  concerns(userCodes: readonly number[]): boolean;
}

/**
 * The people as one of them sees them. While members are hidden from each other, and for those who haven't joined yet,
 * there are only the administrators and oneself.
 */
export class Viewer implements People {
  readonly userCode: number;
  /** Shares the item, so that he may see what is in it. */
  readonly isMember: boolean;
  readonly knowsAll: boolean;
  private readonly members: Map<number, MemberRow>;

  /** `members` are all that the item ever had. */
  constructor(self: MemberRow, members: readonly MemberRow[], isAnonymized: boolean) {
    this.userCode = self.userCode;
    this.isMember = isFull(self);
    this.knowsAll = this.isMember && (!isAnonymized || self.admin === 1);
    this.members = new Map(members.map((member) => [member.userCode, member]));
  }

  knows(userCode: number): boolean {
    return this.knowsAll || userCode === this.userCode || this.members.get(userCode)?.admin === 1;
  }

  nameable(userCode: number): number {
    return this.knows(userCode) ? userCode : 0;
  }

  countable(userCodes: readonly number[]): number[] {
    return userCodes.map((code) => (this.knows(code) ? code : hiddenCode(this.members.get(code))));
  }

  concerns(userCodes: readonly number[]): boolean {
    return this.knowsAll || userCodes.includes(this.userCode);
  }
}

/** -1 has a meaning for clients. */
function hiddenCode(member: MemberRow | undefined): number {
  return -1 - (member?.memberCode ?? 0);
}

/** The member behind such a code, when it comes back. */
export function isHiddenAs(member: MemberRow, code: number): boolean {
  return code < 0 && hiddenCode(member) === code;
}
