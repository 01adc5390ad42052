import { type Code, sameCode } from '../base/code.ts';
import { type ArchiveRow, createArchiveRows } from '../components/usage-rows.ts';
import type { CostsPerPerson } from '../model/item-costs.ts';

export type Period = ReturnType<CostsPerPerson['getNewest']>;
type MemberSums = Period['users'][string];

export type MemberGroup = 'activeRecords' | 'inactiveRecords' | 'deletedRecords';

/** A member with entries in the period. */
export interface MemberRow {
  kind: 'member';
  group: MemberGroup;
  userCode: Code;
  balance: number;
  totalSplitValue: number;
}

/** Leads to the payments that would settle all balances. */
interface TransferRow {
  kind: 'transfer';
  group: MemberGroup;
}

export type OverviewRow = MemberRow | TransferRow | ArchiveRow<Period>;

/** Everybody's sums: the user first, then the others in the order of their codes. */
export function listMembers({ users }: Period, myUserCode: Code | undefined): MemberSums[] {
  const members = Object.values(users);
  const isMe = ({ userCode }: MemberSums): boolean => sameCode(userCode, myUserCode);
  return [...members.filter(isMe), ...members.filter((member) => !isMe(member))];
}

/** The rows of a closed period: all who had a part in it. */
export function createMemberRows(members: readonly MemberSums[]): MemberRow[] {
  return members
    .filter(hasEntries)
    .sort((first, second) => compareText(String(first.sorter), String(second.sorter)))
    .map(({ userCode, openBalance, totalSplitValue, userDeleted, userInvited }) => ({
      kind: 'member',
      group: userDeleted ? 'deletedRecords' : userInvited ? 'inactiveRecords' : 'activeRecords',
      userCode: userCode as Code,
      balance: openBalance,
      totalSplitValue,
    }));
}

/** The rows of the newest period, and below them the closed ones. The user stands above the list. */
export function createOverviewRows(sums: CostsPerPerson, myUserCode: Code | undefined): OverviewRow[] {
  const newest = sums.getNewest();
  const others = listMembers(newest, myUserCode).filter(({ userCode }) => !sameCode(userCode, myUserCode));
  const members = createMemberRows(others);
  const last = members.at(-1);
  const transfer: TransferRow[] = last && newest.totalAllUsers !== 0 ? [{ kind: 'transfer', group: last.group }] : [];
  return [...members, ...transfer, ...createArchiveRows(sums)];
}

/** What others have paid for the user isn't counted by entries. */
function hasEntries({ countMyCosts, countOthersCosts, totalSplitValue }: MemberSums): boolean {
  return countMyCosts > 0 || countOthersCosts > 0 || totalSplitValue !== 0;
}

function compareText(first: string, second: string): number {
  return first < second ? -1 : first > second ? 1 : 0;
}
