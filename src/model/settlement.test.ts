/*
 * Builds 60 random items and compares what their stores answer with results worked out here.
 * `makeItem` draws the rows, and `writeOut` and `writeOutStore` turn bookings into plain times.
 * From these the first test checks lists, searches and free slots; the second adds them up with
 * `sumMember`, as it does the distances, to check how costs are split. Time zone and clock are
 * fixed before the tests run, since the dates depend on both.
 */
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import { holdClock } from '../base/clock.ts';
import type { ModelShares } from './booking.ts';
import { makeRandom, TestItem } from './test-item.ts';

/**
 * Random items, calculated a second time by the plainest means: every list is walked through from its start, every
 * occurrence is written out.
 */
const NOW = '2024-06-15 12:00';
const HALF_HOUR = 30 * 60_000;
const DAY = 48 * HALF_HOUR;
const USERS = [1, 2, 3, 47];

beforeAll(() => {
  // Has to come first: `NOW` names no zone and is read by the local clock. That is also why the
  // tests parse it themselves; a constant at the top would be read before this has run.
  vi.stubEnv('TZ', 'Europe/Berlin');
  holdClock(new Date(NOW));
});
afterAll(() => {
  vi.unstubAllEnvs();
  holdClock();
});

interface Row {
  shareCode: number;
  userCode: number;
  fromDate: Date;
  toDate: Date;
  interval: number;
  interval_end?: Date;
  bookingType: number;
  split: number[];
  costsPer: number;
  closeTime?: Date;
}

interface Time {
  row: Row;
  from: number;
  to: number;
}

/**
 * Rows and the later dates of a test are drawn from one sequence, so another draw in between
 * changes whatever is drawn after it.
 */
function makeItem(seed: number) {
  const random = makeRandom(seed);
  const below = (count: number): number => Math.floor(random() * count);
  const pick = <T>(...values: T[]): T => values[below(values.length)] as T;
  const some = (): number[] => USERS.filter(() => random() < 0.6);
  /** Around now, to the half-hour, by the clock on the wall. */
  const date = (firstDay: number, days: number): Date =>
    new Date(2024, 5, 15 + firstDay + below(days), below(24), pick(0, 30));
  // At least one half-hour. With 40 as `most` a booking lasts 20 hours at most, so a daily one is
  // over before it starts again.
  const later = (start: Date, most: number): Date => new Date(start.getTime() + (1 + below(most)) * HALF_HOUR);

  // The arguments of `pick` are worked out first: an `interval_end` is drawn even where undefined
  // is taken. It can lie before the booking, which then has its first time and no others.
  const bookings = Array.from({ length: 3 + below(25) }, (_, index): Row => {
    const fromDate = date(-90, 120);
    return {
      shareCode: index + 1,
      userCode: pick(...USERS),
      fromDate,
      toDate: later(fromDate, 40),
      interval: pick(0, 0, 0, 11, 12),
      interval_end: pick(undefined, date(-60, 120)),
      bookingType: pick(0, 0, 0, 0, 1, 99),
      split: some(),
      costsPer: pick(0, 2.5),
      closeTime: pick(undefined, fromDate),
    };
  }).map((row) => (row.bookingType === 99 ? { ...row, interval: 0 } : row));
  const movements = Array.from({ length: below(15) }, () => ({
    movementType: pick(0, 0, 0, 0, 99),
    split: some(),
    distance: below(1000) / 10,
    createTime: date(-90, 90),
  }));
  const costs = Array.from({ length: below(25) }, (_, index) => ({
    costsCode: index + 1,
    userCode: pick(...USERS),
    costType: pick(1, 1, 1, 1, 99),
    split: pick(some(), USERS),
    value: below(100_000) / 100,
    valuta: date(-90, 90),
    modifyTime: date(-90, 90),
    movements: pick(0, 1),
    bookings: pick(0, 1),
  }));
  return { random, date, later, pick, rows: { users: USERS, bookings, movements, costs } };
}

/** A booking's times, on the wall's clock the same each day or week, until late summer. */
function writeOut(row: Row): Time[] {
  const times = [{ row, from: row.fromDate.getTime(), to: row.toDate.getTime() }];
  if (row.interval === 0) return times;
  const step = row.interval === 11 ? 1 : 7;
  for (let days = step; days < 200; days += step) {
    const from = addDays(row.fromDate, days);
    if (row.interval_end && from >= row.interval_end) break;
    // A clock change can put the end before the start. On 31 March 2024 Berlin skips from 2:00 to
    // 3:00: a booking from 2:30 to 3:00 would start at 3:30 and end at 3:00, so it gets the length
    // 0.
    times.push({ row, from: from.getTime(), to: Math.max(from.getTime(), addDays(row.toDate, days).getTime()) });
  }
  return times;
}

function addDays(date: Date, days: number): Date {
  return new Date(date.getFullYear(), date.getMonth(), date.getDate() + days, date.getHours(), date.getMinutes());
}

/** What the store holds: the bookings, then the occurrences that have begun, and the next one. */
function writeOutStore(rows: Row[]): Time[] {
  const now = new Date(NOW).getTime();
  // Of two that end together the higher type comes first. So a reset, 99, stands before a booking
  // that ends at the same moment, and the booking counts for the new period.
  const byEnd = (first: Time, second: Time): number =>
    first.to - second.to || second.row.bookingType - first.row.bookingType;
  const stored = rows.map((row) => writeOut(row)[0] as Time).sort(byEnd);
  const occurrences = stored.flatMap(({ row, from }) => {
    const later = writeOut(row).slice(1);
    // A daily booking since 10 June at 9:00 has begun again on the 11th to the 15th when it is
    // noon on 15 June; the 16th is the next one and the last to be kept. -1 means that none is
    // left to come, and the whole rest stays.
    const next = later.findIndex((time) => time.from > now);
    return from > now ? [] : later.slice(0, next < 0 ? undefined : next + 1);
  });
  return [...stored, ...occurrences].sort(byEnd);
}

const toTime = ({ data }: ModelShares) => [data.shareCode, Number(data.fromDate), Number(data.toDate)];
const written = ({ row, from, to }: Time) => [row.shareCode, from, to];
const seeds = Array.from({ length: 60 }, (_, seed) => seed);

test.each(seeds)('item %i: bookings', (seed) => {
  const { date, later, pick, rows } = makeItem(seed);
  const now = new Date(NOW).getTime();
  const store = new TestItem(rows).bookings;
  const all = writeOutStore(rows.bookings);
  expect(store.items.map(toTime)).toEqual(all.map(written));

  for (const userCode of [undefined, ...USERS]) {
    const isOf = ({ row }: Time): boolean => !userCode || row.userCode === userCode;
    // `all` is in order of the ends, so this finds the one that ends first, even if another starts
    // earlier.
    const first = all.find((time) => isOf(time) && (time.from > now || (time.to >= now && !isClosed(time))));
    expect(store.getFirstBooking(userCode)?.data.shareCode).toBe(first?.row.shareCode);
    const finished = all.filter(
      (time) => isOf(time) && time.row.bookingType === 0 && time.row.interval === 0 && time.to < now,
    );
    expect(store.getFinishedBookings(false, userCode).map(toTime)).toEqual(finished.map(written));
  }

  const from = date(-20, 50);
  const to = later(from, 200);
  const inOrder = (first: Time, second: Time): number => first.from - second.from;
  const stored = all.filter(isStored).map(({ row }) => row);
  const times = stored.flatMap(writeOut);
  // The start decides: what began before the span and still runs in it isn't listed. Equal starts
  // keep the order of `stored`, as sorting is stable.
  const between = times.filter((time) => time.from >= from.getTime() && time.from < to.getTime()).sort(inOrder);
  const answer = store.getEntriesBetween(from, to);
  if (between.length > 0) expect((answer as ModelShares[]).map(toTime)).toEqual(between.map(written));
  else {
    // With nothing to list, the store answers true or false instead: whether a single booking
    // starts at the end of the span or later, or a series hasn't ended before the span.
    const hasLater = stored.some((row) =>
      row.interval === 0 ? row.fromDate >= to : !(row.interval_end && row.interval_end < from),
    );
    expect(answer).toBe(hasLater);
  }

  const wanted = { interval: pick(0, 11, 12), fromDate: from, toDate: to, interval_end: pick(undefined, date(0, 60)) };
  // Conflicts count up to 90 days from now, so the wanted series is cut there; the stored ones are
  // written out in full.
  const wantedTimes = writeOut({ ...(rows.bookings[0] as Row), ...wanted }).filter(
    (time) => time.from < now + 90 * DAY,
  );
  // Times that only touch don't meet: one may end at 10:00 and the other start then.
  const meets = (time: Time, other: { from: number; to: number }): boolean =>
    time.from < other.to && time.to > other.from;
  const conflicts = stored.filter(
    (row) => row.bookingType !== 99 && writeOut(row).some((time) => wantedTimes.some((other) => meets(time, other))),
  );
  const { blocked, free } = store.checkAvailability(wanted.interval, from, to, wanted.interval_end);
  // Both sides are sorted as texts, which leaves the order of the blocked bookings untested.
  expect(blocked.map(({ data }) => data.shareCode).sort()).toEqual(conflicts.map(({ shareCode }) => shareCode).sort());
  // Times lie on half-hours, so a slot is either wholly taken or wholly free. A free one must lie
  // within a single offered piece.
  for (let start = from.getTime(); blocked.length > 0 && start < to.getTime(); start += HALF_HOUR) {
    const slot = { from: start, to: start + HALF_HOUR };
    const isTaken = times.some((time) => time.row.bookingType !== 99 && meets(time, slot));
    const isOffered = free.some(({ data }) => Number(data.fromDate) <= slot.from && Number(data.toDate) >= slot.to);
    expect(isOffered).toBe(!isTaken);
  }
});

/** An occurrence is closed with its series, but not before it is over. */
function isClosed(time: Time): boolean {
  return time.row.closeTime !== undefined && (isStored(time) || time.to <= new Date(NOW).getTime());
}

function isStored({ row, from }: Time): boolean {
  return from === row.fromDate.getTime();
}

interface Amount {
  type: number;
  date: number;
  split: number[];
  amount: number;
}

/** What every member has in the period of a date; resets come in the order of the list. */
function sumMember(amounts: Amount[], date: number, userCode: number): number {
  const ends: number[] = [];
  const totals: number[] = [0];
  // A period ends before its reset: with ends at 10 and 20, the time 9 is in period 0, 10 in
  // period 1 and 20 in period 2, the open one. `totals` therefore has one entry more than `ends`.
  const periodOf = (time: number): number => {
    const period = ends.findIndex((end) => end > time);
    return period < 0 ? ends.length : period;
  };
  let isStarted = false;
  for (const { type, date: time, split, amount } of amounts) {
    // A reset at the head of the list has nothing to close and opens no period; a second one right
    // after it does.
    if (type === 99 && isStarted) {
      ends.push(time);
      totals.push(0);
    } else if (type !== 99 && split.includes(userCode)) {
      // Only the resets met so far are known here, so an entry listed before a reset of the same
      // time stays in the old period.
      totals[periodOf(time)] = (totals[periodOf(time)] as number) + amount / split.length;
    }
    isStarted = true;
  }
  return totals[periodOf(date)] as number;
}

test.each(seeds)('item %i: costs', (seed) => {
  const { rows } = makeItem(seed);
  const now = new Date(NOW).getTime();
  // What isn't over yet stays in the list with 0 hours, except for resets, which are left out
  // until they are over. Type 1 doesn't count at all.
  const hours: Amount[] = writeOutStore(rows.bookings)
    .filter(({ row, to }) => row.bookingType !== 1 && (to <= now || row.bookingType !== 99))
    .map(({ row, from, to }) => ({
      type: row.bookingType,
      date: to,
      split: row.split.length > 0 ? row.split : [row.userCode],
      amount: to <= now ? (to - from) / (2 * HALF_HOUR) : 0,
    }));
  // Sorts a copy, so that the store still gets the movements in the order in which they were
  // drawn.
  const distances: Amount[] = [...rows.movements]
    .sort((first, second) => first.createTime.getTime() - second.createTime.getTime())
    .map(({ movementType, createTime, split, distance }) => ({
      type: movementType,
      date: createTime.getTime(),
      split,
      amount: distance,
    }));

  const store = new TestItem(rows).costs;
  for (const cost of rows.costs.filter(({ costType }) => costType === 1)) {
    const split = cost.split.length > 0 ? cost.split : USERS;
    // Each measure gives shares of its own, and their mean counts. With distances of 30 and 10 and
    // 1 hour each, the first member has (0.75 + 0.5) / 2 = 0.625, which is 50 of a cost of 80. A
    // measure with the total 0 drops out; without any, the parts are equal.
    const measures = [cost.movements ? distances : undefined, cost.bookings ? hours : undefined]
      .filter((amounts) => amounts !== undefined)
      .map((amounts) => split.map((userCode) => sumMember(amounts, cost.valuta.getTime(), userCode)))
      .map((values) => ({ values, total: values.reduce((sum, value) => sum + value, 0) }))
      .filter(({ total }) => total > 0);
    const record = store.getCost(cost.costsCode);
    split.forEach((userCode, index) => {
      const shares = measures.map(({ values, total }) => (values[index] as number) / total);
      const share =
        measures.length > 0 ? shares.reduce((sum, value) => sum + value, 0) / measures.length : 1 / split.length;
      const part = Math.round(cost.value * share * 1e6) / 1e6;
      expect(record?.getSplittedValue(userCode)).toBe(part);
      // `toBe` tells 0 from -0, and `-part` would be -0 for a member whose part is 0; hence the
      // subtraction.
      expect(record?.getBalanceChange(userCode)).toBe(userCode === cost.userCode ? cost.value - part : 0 - part);
    });
  }
});
