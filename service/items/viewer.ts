import { isFull, type MemberRow } from './item.ts';

/**
 * How one person sees the people of an item. While its members are hidden from each other, and to those who haven't
 * joined yet, there are only the administrators and oneself.
 */
export class Viewer {
  readonly userCode: number;
  /** Shares the item, so that he may see what is in it. */
  readonly isMember: boolean;
  /** Sees who everybody is. */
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

  /** For who did something: nobody in place of a hidden member. */
  nameable(userCode: number): number {
    return this.knows(userCode) ? userCode : 0;
  }

  /**
   * For lists of those who share something. Each counts there, or else the sums would be wrong, so a hidden member gets
   * a code that leads nowhere.
   */
  countable(userCodes: readonly number[]): number[] {
    if (this.knowsAll) return [...userCodes];
    return userCodes.map((code) => (this.knows(code) ? code : -1 - (this.members.get(code)?.memberCode ?? 0)));
  }
}
