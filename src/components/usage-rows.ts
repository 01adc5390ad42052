import './usage-rows.css';
import { sameCode } from '../base/code.ts';
import type { Markup } from '../base/markup.ts';
import { DataRecord } from '../base/record.ts';
import { App } from '../core/app.ts';
import type { BalanceObject, MemberSums, PeriodSums } from '../model/balance-object.ts';
import type { Item } from '../model/item.ts';
import { InlineInfo } from './inline-info.ts';
import { drawMemberRow, getMemberName, getMemberPicture } from './member-row.ts';

/** How much a member has used an item, in hours or by distance. */
interface MemberUsage extends MemberSums {
  total: number;
  totalCosts: number;
}

interface UsagePeriod {
  totalAllUsers: number;
  totalAllUsersCosts: number;
}

/** A member who has used the item in the period that is shown. */
interface UsageMemberRow extends MemberUsage {
  kind: 'member';
}

/** A closed period. */
export interface ArchiveRow<P> {
  kind: 'archive';
  from: Date;
  to: Date;
  period: P;
}

export type UsageRow<P> = UsageMemberRow | ArchiveRow<P>;

export class UsageModel<P> extends DataRecord<UsageRow<P>> {}

/**
 * Who has used the item in a closed period; or in the open one, and below that the closed ones. The user comes first,
 * then the others by their names. Whoever must not know them sees himself.
 */
export function createUsageRows<P extends UsagePeriod, M extends MemberUsage>(
  item: Item,
  sums: BalanceObject<P, M>,
  closed?: PeriodSums<P, M>,
): UsageRow<PeriodSums<P, M>>[] {
  const { users } = closed ?? sums.getNewest();
  const isHidden = ({ userCode }: M): boolean => item.isAnonymized() && !sameCode(userCode, App.config.myUserCode);
  const members = Object.values(users)
    .filter((member) => member.total > 0 && !isHidden(member))
    .sort((first, second) => (String(first.sorter) < String(second.sorter) ? -1 : 1))
    .map((member): UsageMemberRow => ({ ...member, kind: 'member' }));
  return closed ? members : [...members, ...createArchiveRows(sums)];
}

/** The newest one first. */
export function createArchiveRows<P extends object, M extends MemberSums>({
  periods,
}: BalanceObject<P, M>): ArchiveRow<PeriodSums<P, M>>[] {
  return periods
    .flatMap(({ from, to, object }) => (to ? { kind: 'archive' as const, from, to, period: object } : []))
    .sort((first, second) => Number(second.from) - Number(first.from));
}

/** `write` says how much somebody has used, `count` how many records a closed period has. */
export function drawUsageRow<P extends UsagePeriod>(
  row: UsageRow<P>,
  write: (total: number) => string,
  count: (period: P) => string,
): Markup {
  if (row.kind === 'archive') {
    const { totalAllUsers, totalAllUsersCosts } = row.period;
    const [title, value, lines] = [count(row.period), write(totalAllUsers), [drawPrice(totalAllUsersCosts)]];
    return drawMemberRow({ cls: 'archivedItem', title, value, lines });
  }
  return drawMemberRow({
    cls: 'activeItem',
    picture: getMemberPicture(row.userCode),
    title: getMemberName(row.userCode),
    value: write(row.total),
    lines: [drawPrice(row.totalCosts)],
  });
}

function drawPrice(costs: number): Markup | false {
  return costs !== 0 && InlineInfo.getMarkup({ type: 'money', value: costs });
}
