import { type Code, sameCode } from '../base/code.ts';
import { markup } from '../base/markup.ts';
import { DataRecord } from '../base/record.ts';
import { type GroupHeading, Store } from '../base/store.ts';
import { text } from '../core/texts.ts';
import type { BookedHours, BookedMember } from '../model/booked-hours.ts';

export type BookedPeriodSums = ReturnType<BookedHours['getNewest']>;

/** A member's hours in the period that is shown. */
interface MemberRow extends BookedMember {
  kind: 'member';
}

/** A closed period. */
export interface ArchiveRow {
  kind: 'archive';
  from: Date;
  to: Date;
  period: BookedPeriodSums;
}

export type HoursRow = MemberRow | ArchiveRow;

export class BookingsModel extends DataRecord<HoursRow> {}

/** Who has used an item for how long. */
export class StoreBookings extends Store<BookingsModel> {
  override model = BookingsModel;
  /** The hours of everybody, as they are written. */
  groupString = '';

  override getGroupString({ data }: BookingsModel): GroupHeading {
    if (data.kind === 'archive') return text('archived');
    if (data.userDeleted) return text('item.booking.header.deleted');
    if (data.userInvited) return text('item.booking.header.inactive');
    return markup`${text('item.booking.total.bookingTime')} <span class="groupTotal">${this.groupString}</span>`;
  }
}

/** Members with hours: the user first, then the others by their names. Whoever must not know them sees himself. */
export function createMemberRows({ users }: BookedPeriodSums, only?: Code): MemberRow[] {
  return Object.values(users)
    .filter(({ total, userCode }) => total > 0 && (only === undefined || sameCode(userCode, only)))
    .sort((first, second) => (String(first.sorter) < String(second.sorter) ? -1 : 1))
    .map((member) => ({ ...member, kind: 'member' }));
}

/** The newest one first. */
export function createArchiveRows(sums: BookedHours): ArchiveRow[] {
  return sums.periods
    .filter(({ to }) => to !== undefined)
    .map(({ from, to, object }): ArchiveRow => ({ kind: 'archive', from, to: to as Date, period: object }))
    .sort((first, second) => Number(second.from) - Number(first.from));
}
