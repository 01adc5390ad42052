import { type Code, sameCode } from '../base/code.ts';
import { App } from '../core/app.ts';

/** A member's sum after an event, and by how much the event has changed it. */
export interface MemberSum {
  userCode: Code;
  total: number;
  change: number;
}

/** How much a member has used an item in the period that a cost belongs to. */
export interface MemberUse {
  userCode: Code;
  distance: number;
  hours: number;
}

/** What an event means for the members. The user himself always comes first. */
export interface EventFigures {
  balances: MemberSum[];
  /** How many more members there are. */
  moreBalances: number;
  /** Booked hours, or distance. */
  sums: MemberSum[];
  /** What a cost is split by. */
  use: MemberUse[];
  distance: number;
  hours: number;
  moreMembers: number;
}

type Fields = Record<string, unknown>;
type Entry = Fields & { userCode: Code };

export const noFigures = (): EventFigures => ({
  balances: [],
  moreBalances: 0,
  sums: [],
  use: [],
  distance: 0,
  hours: 0,
  moreMembers: 0,
});

/** `isSettled`: the balances keep the order in which they came. */
export function readFigures(object: Fields, isSettled = false): EventFigures {
  const members = toEntries(object.dc);
  const balances = toEntries(object.bc).map(({ userCode, b, d }) => toSum(userCode, b, d));
  return {
    balances: myselfFirst(isSettled ? balances : balances.sort((first, second) => first.total - second.total)),
    moreBalances: toNumber(object.bcM),
    sums: myselfFirst(
      members.map(({ userCode, t, d }) => toSum(userCode, t, d)).sort((first, second) => second.total - first.total),
    ),
    use: myselfFirst(
      members
        .map(({ userCode, tm, tb }) => ({ userCode, distance: toNumber(tm), hours: toNumber(tb) }))
        .sort((first, second) => second.distance + second.hours - first.distance - first.hours),
    ),
    ...readTotals(object),
  };
}

/** Lists with longer names, in the order in which they are shown. */
export function readOlderFigures(object: Fields): EventFigures {
  const balances = toList(object.balanceChange).map(({ userCode, balance, diff }) => toSum(userCode, balance, diff));
  const use = toList(object.distanceChange).map(({ userCode, totalDistance, totalBookings }) => {
    return { userCode, distance: toNumber(totalDistance), hours: toNumber(totalBookings) };
  });
  return { ...noFigures(), ...readTotals(object), balances, use };
}

function readTotals({ dcTM, dcTB, dcM }: Fields): Pick<EventFigures, 'distance' | 'hours' | 'moreMembers'> {
  return { distance: toNumber(dcTM), hours: toNumber(dcTB), moreMembers: toNumber(dcM) };
}

function toEntries(members: unknown): Entry[] {
  return Object.entries((members ?? {}) as Record<string, Fields>).map(([userCode, entry]) => ({ ...entry, userCode }));
}

const toList = (list: unknown): Entry[] => (Array.isArray(list) ? list : []);

const toSum = (userCode: Code, total: unknown, change: unknown): MemberSum => ({
  userCode,
  total: toNumber(total),
  change: toNumber(change),
});

const toNumber = (value: unknown): number => Number(value) || 0;

function myselfFirst<T extends { userCode: Code }>(members: T[]): T[] {
  const isMe = ({ userCode }: T): boolean => sameCode(userCode, App.config.myUserCode);
  return [...members.filter(isMe), ...members.filter((member) => !isMe(member))];
}
