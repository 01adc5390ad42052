import { DAY } from '../base/clock.ts';
import type { Code } from '../base/code.ts';
import { writeDate } from '../core/date-format.ts';
import { getTomorrow, startOfDay } from '../core/days.ts';
import type { CountedBooking, CountedCost } from '../core/protocol.ts';
import type { Selection } from './series.ts';

/** Figures by user code. */
type PerUser<T> = Map<string, T>;

export interface CostFigures {
  days: Date[];
  /** What each user has paid until each day, and what he has paid on it. */
  paid: PerUser<{ total: number[]; perDay: number[] }>;
  highestCosts?: CountedCost;
  smallestCosts?: CountedCost;
  count: number;
  total: number;
}

/** What the users have paid, from the first to the last day of the selection. */
export function completeCostsArray(
  costs: readonly CountedCost[],
  selection: Selection,
  users: readonly { userCode: Code }[],
): CostFigures {
  const days = listDays(selection);
  const places = new Map(days.map((day, index) => [writeDate(day, 'Y-m-d'), index]));
  const first = writeDate(days[0] ?? selection.selectionFrom, 'Y-m-d');
  const paid: CostFigures['paid'] = new Map();
  for (const { userCode } of users) paid.set(String(userCode), { total: [], perDay: days.map(() => 0) });
  const before = new Map<string, number>();
  const chosen = costs.filter(({ date }) => places.has(date));
  for (const { userCode, date, value } of costs) {
    const code = String(userCode);
    const perDay = paid.get(code)?.perDay;
    const place = places.get(date);
    if (date < first) before.set(code, (before.get(code) ?? 0) + value);
    else if (perDay && place !== undefined) perDay[place]! += value;
  }
  let total = 0;
  for (const [code, { total: sums, perDay }] of paid) {
    let sum = before.get(code) ?? 0;
    for (const value of perDay) {
      sum += value;
      total += value;
      sums.push(sum);
    }
  }
  return {
    days,
    paid,
    highestCosts: findBest(chosen, (one, other) => one.value > other.value),
    smallestCosts: findBest(chosen, (one, other) => one.value < other.value),
    count: chosen.length,
    total,
  };
}

export interface BookingFigures {
  days: Date[];
  /** Booked milliseconds by day, and by weekday from Sunday on. */
  booked: PerUser<{ perDay: number[]; perWeekDay: number[]; total: number }>;
  longestBooking?: CountedBooking;
  shortestBooking?: CountedBooking;
  /** Those that begin within the selection. */
  count: number;
  total: number;
  unusedTime: number;
}

/**
 * How the users have booked, from the first day of the selection until its last one begins. Each day counts as 24
 * hours, as it does on the clocks that bookings are written by.
 */
export function completeBookingsArray(
  bookings: readonly CountedBooking[],
  selection: Selection,
  users: readonly { userCode: Code }[],
): BookingFigures {
  const days = listDays(selection).slice(0, -1);
  const booked: BookingFigures['booked'] = new Map();
  for (const { userCode } of users)
    booked.set(String(userCode), { perDay: days.map(() => 0), perWeekDay: Array(7).fill(0), total: 0 });
  const start = readClock(`${writeDate(selection.selectionFrom, 'Y-m-d')} 00:00`);
  const end = start + days.length * DAY;
  const chosen = bookings.filter(({ fromDate, toDate }) => {
    const [from, to] = [readClock(fromDate), readClock(toDate)];
    return from <= to && to > start && from < end;
  });
  for (const { userCode, fromDate, toDate } of chosen) {
    const figures = booked.get(String(userCode));
    if (!figures) continue;
    const [from, to] = [Math.max(start, readClock(fromDate)), Math.min(end, readClock(toDate))];
    for (let time = from; time < to; ) {
      const place = Math.floor((time - start) / DAY);
      const next = Math.min(to, start + (place + 1) * DAY);
      figures.perDay[place]! += next - time;
      figures.perWeekDay[days[place]!.getDay()]! += next - time;
      figures.total += next - time;
      time = next;
    }
  }
  const all = [...booked.values()];
  return {
    days,
    booked,
    longestBooking: findBest(chosen, (one, other) => getDuration(one) > getDuration(other)),
    shortestBooking: findBest(chosen, (one, other) => getDuration(one) < getDuration(other)),
    count: chosen.filter(({ fromDate }) => readClock(fromDate) >= start).length,
    total: all.reduce((sum, { total }) => sum + total, 0),
    // Several may use an item at once.
    unusedTime: days.reduce(
      (sum, _, place) => sum + Math.max(0, DAY - all.reduce((used, { perDay }) => used + perDay[place]!, 0)),
      0,
    ),
  };
}

export interface Savings {
  /** What the user has paid, and what he has saved as others bear a part. */
  total: number;
  savings: number;
}

export function completeGroupArray(costs: readonly CountedCost[], selection: Selection): PerUser<Savings> {
  const [first, last] = [selection.selectionFrom, selection.selectionTo].map((day) => writeDate(day, 'Y-m-d'));
  const sums: PerUser<Savings> = new Map();
  const of = (userCode: Code): Savings => {
    const known = sums.get(String(userCode)) ?? { total: 0, savings: 0 };
    sums.set(String(userCode), known);
    return known;
  };
  for (const { userCode, date, value, savings, split } of costs) {
    if (date < first! || date > last!) continue;
    of(userCode).total += value;
    if (Number(savings) === 1) for (const code of split) of(code).savings += value - value / split.length;
  }
  return sums;
}

/** In milliseconds. */
export function getDuration({ fromDate, toDate }: CountedBooking): number {
  return readClock(toDate) - readClock(fromDate);
}

/** A clock's time as a number that can be reckoned with: no zone, no day of 23 hours. */
function readClock(time: string): number {
  return Date.parse(`${time.replace(' ', 'T')}Z`);
}

function listDays({ selectionFrom, selectionTo }: Selection): Date[] {
  const days: Date[] = [];
  for (let day = startOfDay(selectionFrom); day <= selectionTo; day = getTomorrow(day)) days.push(day);
  return days;
}

/** The first one that no other beats. */
function findBest<T>(all: readonly T[], beats: (one: T, other: T) => boolean): T | undefined {
  return all.reduce<T | undefined>((best, one) => (best === undefined || beats(one, best) ? one : best), undefined);
}
