import { BALANCE_RECORD } from '../../src/model/booking.ts';
import { clockOf } from '../../src/model/wall-clock.ts';
import type { BookingRow, CostRow, MovementRow } from '../items/lists.ts';
import type { SumChange } from '../items/settlement.ts';
import { serverTime } from '../times.ts';

/** What has happened to a record. */
export type CardStatus = -1 | 0 | 1 | 2;
export const ADDED = -1;
export const CHANGED = 0;
export const DELETED = 1;
/** Of a booking: its use has ended. */
export const FINISHED = 2;

/** What every card tells beside the record itself. */
export interface CardNews {
  status: CardStatus;
  /** What each member is owed now. */
  balance: SumChange;
  /** The member whose entry an administrator has changed. */
  forUser?: number;
}

/** The forms in which clients read the events of an item's conversation. */

export function bookingCard(
  { status, balance, forUser }: CardNews,
  hours: SumChange,
  booking: BookingRow,
  former?: BookingRow,
): object {
  const { shareCode: c, bookingType: bt } = booking;
  const no = { c, bt, ...toPeriod(booking), i: booking.info, cp: booking.costsPer, ac: forUser };
  return {
    type: 'ib',
    v: 1,
    s: status,
    no: bt === BALANCE_RECORD ? { c, bt } : no,
    oo: former && toPeriod(former),
    ...byMember('dc', hours, ({ total, change }) => ({ t: total, d: change })),
    ...balanceChanges(balance),
  };
}

function toPeriod({ fromDate, toDate, interval, interval_end, timezone, split }: BookingRow): object {
  // The day that the repetition ends on, wherever it is read.
  const end = interval_end === null ? null : clockOf(timezone).read(interval_end * 1000) / 1000;
  return {
    f: cardTime(fromDate),
    t: cardTime(toDate),
    it: interval,
    ie: end === null ? '' : cardTime(end).slice(0, 8),
    s: JSON.parse(split),
    // Whole days are those of this zone.
    z: timezone,
  };
}

/** What a cost is shared by: each member's distance and hours, in the period that the cost belongs to. */
export interface SplitUsage {
  members: Record<string, { tm: number; tb: number }>;
  distance: number;
  hours: number;
}

export function costCard(
  { status, balance, forUser }: CardNews,
  code: number,
  cost: CostRow,
  former?: CostRow,
  usage?: SplitUsage,
): object {
  const { costType: ct, info: i } = cost;
  const [receiver] = JSON.parse(cost.split) as number[];
  return {
    type: 'ic',
    v: 1,
    s: status,
    no: { c: code, ct, ...toAmount(cost), i, ac: forUser, r: ct === 2 ? receiver : 0 },
    oo: former && toAmount(former),
    ...(usage && { ...byMember('dc', usage.members, (member) => member), dcTM: usage.distance, dcTB: usage.hours }),
    ...balanceChanges(balance),
  };
}

function toAmount({ value, valuta, savings, movements, bookings, split }: CostRow): object {
  const members = JSON.parse(split).length;
  return {
    v: value,
    va: cardTime(valuta),
    // What each pays in place of the whole.
    sa: savings && members > 0 ? value / members : 0,
    mo: movements,
    bo: bookings,
    s: JSON.parse(split),
  };
}

export function movementCard(
  { status, balance, forUser }: CardNews,
  distances: SumChange,
  movement: MovementRow,
  former?: MovementRow,
): object {
  const { movementCode: c, movementType: mt, distance: d, info: i, costsPer: cp, split } = movement;
  return {
    type: 'im',
    v: 1,
    s: status,
    no: { c, d, i, s: JSON.parse(split), cp, mt, ac: forUser },
    oo: former && { d: former.distance, s: JSON.parse(former.split) },
    ...byMember('dc', distances, ({ total, change }) => ({ t: total, d: change })),
    ...balanceChanges(balance),
  };
}

export function locationCard(code: number, lat: number, lng: number): object {
  return { type: 'itemLocation', v: 1, s: CHANGED, no: { c: code, lat, lng } };
}

interface NoteTexts {
  title: string;
  info: string;
}

export function noteCard(status: CardStatus, noteCode: number, newNote: NoteTexts, oldNote?: NoteTexts): object {
  const texts = ({ title, info }: NoteTexts): NoteTexts => ({ title, info });
  return { type: 'itemNote', status, newNote: { noteCode, ...texts(newNote) }, oldNote: oldNote && texts(oldNote) };
}

export function noteCommentCard(noteCode: number, noteTitle: string, text: string, chatObject: string | null): object {
  return { type: 'itemNoteChat', newNoteChat: { noteCode, noteTitle, text, chatObject } };
}

function balanceChanges(changes: SumChange): object {
  return byMember('bc', changes, ({ total, change }) => ({ b: total, d: change }));
}

function byMember<Member>(name: string, members: Record<string, Member>, toEntry: (member: Member) => object): object {
  const entries = Object.entries(members).map(([userCode, member]) => [userCode, toEntry(member)]);
  return entries.length > 0 ? { [name]: Object.fromEntries(entries) } : {};
}

/** "202403151230" */
function cardTime(time: number): string {
  return serverTime(time).replace(/\D/g, '').slice(0, 12);
}
