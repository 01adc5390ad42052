import { type Code, sameCode } from '../base/code.ts';
import { markup } from '../base/markup.ts';
import { DataRecord } from '../base/record.ts';
import { type GroupHeading, Store } from '../base/store.ts';
import { text } from '../core/texts.ts';
import type { Item } from '../model/item.ts';
import type { LoggedMovement, MovementMember } from '../model/logged-movement.ts';
import { writeDistance, writeKind } from './movement-screen.ts';

export type LoggedPeriod = ReturnType<LoggedMovement['getNewest']>;

/** How far a member went in the period that is shown. */
interface MemberRow extends MovementMember {
  kind: 'member';
}

/** A closed period. */
interface ArchiveRow {
  kind: 'archive';
  from: Date;
  to: Date;
  period: LoggedPeriod;
}

export type DistanceRow = MemberRow | ArchiveRow;

export class DistanceModel extends DataRecord<DistanceRow> {}

/** Who has gone how far with an item. */
export class StoreMovement extends Store<DistanceModel> {
  override model = DistanceModel;
  itemObject!: Item;
  /** How far all went together. */
  total = 0;

  override getGroupString({ data }: DistanceModel): GroupHeading {
    if (data.kind === 'archive') return text('archived');
    const item = this.itemObject;
    if (data.userDeleted) return writeKind(item, '.deleted.users.total');
    if (data.userInvited) return writeKind(item, '.inactive.users.total');
    return markup`${writeKind(item, '.total')} <span class="groupTotal">${writeDistance(this.total, item)}</span>`;
  }
}

/** Who went anywhere: the user first, then the others by their names. Whoever must not know them sees himself. */
export function createMemberRows({ users }: LoggedPeriod, only?: Code): MemberRow[] {
  return Object.values(users)
    .filter(({ total, userCode }) => total > 0 && (only === undefined || sameCode(userCode, only)))
    .sort((first, second) => (String(first.sorter) < String(second.sorter) ? -1 : 1))
    .map((member) => ({ ...member, kind: 'member' }));
}

/** The newest one first. */
export function createArchiveRows(sums: LoggedMovement): ArchiveRow[] {
  return sums.periods
    .filter(({ to }) => to !== undefined)
    .map(({ from, to, object }): ArchiveRow => ({ kind: 'archive', from, to: to as Date, period: object }))
    .sort((first, second) => Number(second.from) - Number(first.from));
}
