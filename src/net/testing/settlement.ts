/*
 * Works out from a plain item the hours, distances, costs and balances of its members, as well as
 * its status and prices. The bookings are first written out as single times sorted by their ends,
 * and the sums and the status build on that list. Hours and distances are summed before the costs,
 * because an expense may be shared in proportion to them; the balances in turn are added up from
 * the finished cost list. Each kind of sum has its own series of periods, opened by balance
 * records or resets. Nothing is kept between calls, and the given item is not changed.
 */
import { getNiceTime, getSimpleTime, type SimpleTimeOptions } from '../../core/dates.ts';
import { text } from '../../core/texts.ts';
import { EVERYBODY, isUser, ME, type PlainBooking, type PlainCost, type PlainItem } from './random-item.ts';

/**
 * What an item's members have booked, paid and owe, by the plainest means: every occurrence is written out, every list
 * is walked through from its start, nothing is remembered.
 */

const HOUR = 3_600_000;
/**
 * Fits clock readings, where a day has 24 hours; between real times a day may last 23 or 25.
 */
const DAY = 24 * HOUR;

/** A booking's own time, or that of one of its later occurrences. */
export interface Time {
  booking: PlainBooking;
  /**
   * 0 for the booking as stored, 1 and up for its repetitions. Several rules, such as the one for
   * closing, differ between the two.
   */
  index: number;
  from: number;
  to: number;
}

// ------------------------------------------------------------------------------------------------------- clocks

const nthSunday = (year: number, month: number, nth: number): number => {
  // Months count from 0. 1 March 2024 is a Friday (5), so the first Sunday is 2 days later, on the
  // 3rd, and the second is the 10th.
  const first = new Date(Date.UTC(year, month, 1)).getUTCDay();
  return Date.UTC(year, month, 1 + ((7 - first) % 7) + 7 * (nth - 1));
};
/**
 * Day 0 of the next month is the last day of this one. 31 October 2024 is a Thursday (4), which
 * leads back to the 27th.
 */
const lastSunday = (year: number, month: number): number =>
  Date.UTC(year, month + 1, 0) - new Date(Date.UTC(year, month + 1, 0)).getUTCDay() * DAY;

/** Hours ahead of universal time in winter, and when summer time begins and ends. */
const ZONES: Record<string, { winter: number; summer: (year: number) => [from: number, to: number] }> = {
  'Europe/Berlin': {
    winter: 1,
    // Both changes happen at 1:00 UTC.
    summer: (year) => [lastSunday(year, 2) + HOUR, lastSunday(year, 9) + HOUR],
  },
  'America/New_York': {
    winter: -5,
    // The clock changes at 2:00 local time, which is 7:00 UTC in spring, coming from winter time,
    // and 6:00 UTC in autumn, coming from summer time.
    summer: (year) => [nthSunday(year, 2, 2) + 7 * HOUR, nthSunday(year, 10, 1) + 6 * HOUR],
  },
};

/** What the clock on a wall shows, as if it were a time in UTC. */
function read(zone: string, time: number): number {
  // Knows just the zones in the table above; any other name throws here.
  const { winter, summer } = ZONES[zone]!;
  const [from, to] = summer(new Date(time).getUTCFullYear());
  // The end of summer time is exclusive. Noon UTC in July reads as 14:00 in Berlin, in January as
  // 13:00.
  return time + (winter + (time >= from && time < to ? 1 : 0)) * HOUR;
}

/** The first time at which it shows that. A time that is skipped in spring counts on from before the skip. */
function whenItShows(zone: string, shown: number): number {
  const inWinter = shown - ZONES[zone]!.winter * HOUR;
  // Trying the summer reading first finds the earlier of two equal times in autumn. In Berlin,
  // 2:30 on 27 October 2024 is 0:30 UTC, not 1:30. On 31 March 2024 there is no 2:30: the test
  // fails, and 1:30 UTC is returned, when the clock shows 3:30.
  return read(zone, inWinter - HOUR) === shown ? inWinter - HOUR : inWinter;
}

// ----------------------------------------------------------------------------------------------------- bookings

/** A booking's times, with `zone` for those that were made in none. */
export function writeOut(booking: PlainBooking, zone: string, horizon: number): Time[] {
  const { from, to, interval, until = Number.POSITIVE_INFINITY } = booking;
  // The booking itself is included even if it lies beyond `until` or the horizon.
  const times = [{ booking, index: 0, from, to }];
  const clock = booking.zone || zone;
  const step = interval === 11 ? DAY : 7 * DAY;
  for (let index = 1; interval !== 0; index++) {
    // Steps are added to the clock reading, so a booking at 9:00 stays at 9:00 across a clock
    // change. Counting from the first start, not the previous one, keeps a skipped hour from
    // shifting all later occurrences.
    const start = whenItShows(clock, read(clock, from) + index * step);
    if (start >= until || start > horizon) break;
    const end = whenItShows(clock, read(clock, to) + index * step);
    // In the spring gap an end can fall before its start: 2:30 to 3:00 becomes 3:30 to 3:00. Such
    // an occurrence gets length zero instead of a negative one.
    times.push({ booking, index, from: start, to: Math.max(start, end) });
  }
  return times;
}

/** A whole day counts 24 hours, whatever the clock does on it. */
function hoursOf({ booking, from, to }: Time, zone: string): number {
  const shown = [from, to].map((time) => read(booking.zone || zone, time)) as [number, number];
  // Both ends read midnight. On the day summer time begins, such a booking spans 23 real hours and
  // still counts 24.
  const isInDays = shown.every((time) => time % DAY === 0);
  return (isInDays ? shown[1] - shown[0] : to - from) / HOUR;
}

/** By their ends; among those that end together balance records come first, then blocked times. */
const byEnd = (first: Time, second: Time): number =>
  first.to - second.to || second.booking.bookingType - first.booking.bookingType;

/** The bookings, the occurrences that have begun, and the next one of each series. */
export function listTimes({ bookings }: PlainItem, zone: string, now: number): Time[] {
  // Sorted copies; the item's own list keeps its order.
  const stored = bookings.map((booking) => ({ booking, index: 0, from: booking.from, to: booking.to })).sort(byEnd);
  const occurrences = stored
    .filter(({ from }) => from <= now)
    .flatMap(({ booking }) => {
      // The first time is dropped because `stored` has it already. Thirty days ahead are enough to
      // find the next occurrence even of a weekly series.
      const later = writeOut(booking, zone, now + 30 * DAY).slice(1);
      const next = later.findIndex(({ from }) => from > now);
      // -1 means that the series has no time to come within the horizon, so all its later times
      // are past ones.
      return next < 0 ? later : later.slice(0, next + 1);
    });
  return [...stored, ...occurrences].sort(byEnd);
}

/** An occurrence isn't closed before it is over. */
export function isClosed({ booking, index, to }: Time, now: number): boolean {
  // What counts is that `closed` is set, not its value. Repetitions take it over from their
  // booking once they have ended.
  return booking.closed !== undefined && (index === 0 || to <= now);
}

// ------------------------------------------------------------------------------------------------------ periods

/** As the results are compared. */
export interface ReadPeriod {
  from: number;
  to?: number;
  entries: unknown[];
  [sums: string]: unknown;
}

/**
 * A missing name stands for zero until `add` creates it.
 */
type Amounts = Record<string, number>;

interface Period {
  from: number;
  /**
   * Exclusive, and equal to the start of the following period when that is opened; undefined in
   * the newest one.
   */
  to?: number;
  /** What there is in the period. */
  entries: string[];
  /** Of everybody together. */
  all: Amounts;
  /**
   * A row exists as soon as something was added for a user, even zero. `finish` takes it as a sign
   * that he had a part in the period.
   */
  users: Record<string, Amounts>;
}

class Periods {
  readonly list: Period[] = [];
  /** Dates by which something came into the first period, when a reset opened it. */
  private firstDates?: number[];

  /**
   * Periods are appended, so callers that sum by date have to open them in ascending order.
   */
  open(date: number): void {
    const last = this.list.at(-1);
    if (last) last.to = date;
    this.list.push({ from: date, entries: [], all: {}, users: {} });
  }

  at(date: number): Period {
    if (this.list.length === 0) this.open(date);
    // A date on a border belongs to the later period, and one before the first period falls into
    // the first. The newest has no end, so a period is found in any case.
    return this.list.find(({ to }) => to === undefined || to > date)!;
  }

  /** Closes what there was before, even if nothing has come yet. */
  resetCosts(date: number): void {
    // A reset on day 10 with nothing before it opens an empty period from 10 to 10 and then the
    // one from 10 on. A cost of day 4 that is put in later still finds a former period.
    if (this.list.length === 0) {
      this.open(date);
      this.firstDates = [date];
    }
    this.open(date);
  }

  forCost(date: number): Period {
    const period = this.at(date);
    if (this.firstDates && period === this.list[0]) {
      this.firstDates.push(date);
      // In the example of the reset on day 10, the cost of day 4 moves the start of the first
      // period back to 4. Without such a reset the start stays where the first entry put it.
      period.from = Math.min(...this.firstDates);
    }
    return period;
  }
}

function add(sums: Amounts, amounts: Amounts): void {
  for (const [name, amount] of Object.entries(amounts)) sums[name] = (sums[name] ?? 0) + amount;
}

function addTo(period: Period, userCode: number | string, amounts: Amounts): void {
  period.users[userCode] ??= {};
  add(period.users[userCode], amounts);
}

/** Every member has a row; in former periods those who haven't joined only have one if they had a part in them. */
function finish(periods: Periods, item: PlainItem, now: number): ReadPeriod[] {
  if (periods.list.length === 0) periods.open(now);
  return periods.list.map(({ from, to, entries, all, users }, index) => {
    const rows: Record<string, object> = {};
    // Code 0 stands for bookings and costs without a user; it gets a row only if something was
    // added for it.
    for (const userCode of [...EVERYBODY, 0]) {
      const user = item.users.find((other) => other.userCode === userCode);
      const isNewest = index === periods.list.length - 1;
      // Somebody who is invited but hasn't joined appears in the newest period even without any
      // sums.
      const isListed = user?.isAccepted && (user.hasJoined || isNewest);
      if (!users[userCode] && !isListed) continue;
      const isActive = user?.isAccepted === true;
      const name = userCode === 0 ? '' : `member ${userCode}`;
      // Puts joined members first, then invited ones, then those who are not accepted or gone. My
      // own sorter is the bare `1_`, which comes before `1_member 2`.
      const place = isActive ? (user.hasJoined ? '1_' : '2_') : '3_';
      rows[userCode] = {
        ...users[userCode],
        userDeleted: !isActive,
        userInvited: isActive && !user.hasJoined,
        sorter: isActive && userCode === ME ? place : place + name,
      };
    }
    return { from, to, entries, ...all, users: rows };
  });
}

// -------------------------------------------------------------------------------------------------- use of the item

interface Share extends Amounts {
  splittedValue: number;
  /**
   * Positive when the member is owed money, negative when he owes it.
   */
  balanceChange: number;
  savings: number;
  realCosts: number;
}

/** Who shares a booking or a trip pays equal parts, who receives the money gets equal parts. */
function splitUse(total: number, split: number[], receivers: number[], isTrip: boolean): Record<string, Share> {
  const shares: Record<string, Share> = {};
  const part = total / split.length;
  for (const userCode of split) {
    // `0 - part` gives 0 for a part of zero, where `-part` would give -0, which strict comparisons
    // tell apart.
    shares[userCode] = { splittedValue: part, balanceChange: 0 - part, savings: total - part, realCosts: part };
  }
  for (const userCode of receivers) {
    // Take 30 shared by 1, 2 and 3 and received by 2 and 8: parts are 10, receipts 15. User 2 ends
    // with a split value of -5, a balance of 5 and real costs of 5; his savings are 5 for a trip
    // and stay 20 for a booking. User 8 gets a balance of 15 and no real costs.
    const receipt = total / receivers.length;
    const own = shares[userCode] ?? { splittedValue: 0, balanceChange: 0, savings: 0, realCosts: 0 };
    shares[userCode] = {
      splittedValue: own.splittedValue - receipt,
      balanceChange: own.balanceChange + receipt,
      savings: isTrip ? own.balanceChange + receipt : own.savings,
      realCosts: own.splittedValue === 0 ? 0 : Math.abs(own.splittedValue - receipt),
    };
  }
  return shares;
}

/**
 * With nobody named, the booking's own user bears it alone; if it has no user either, nobody does.
 */
const sharersOf = ({ split, userCode }: PlainBooking): number[] =>
  split.length === 0 && userCode > 0 ? [userCode] : split;

/**
 * The end is part of the name because all times of a series have the same share code.
 */
const nameTime = ({ booking, to }: Time): string => `booking ${booking.shareCode} ${to}`;

/** Whoever has ended a use before its last day was over has had it by then. */
const countsFrom = ({ booking, index, to }: Time): number =>
  index === 0 && booking.closed !== undefined ? Math.min(to, booking.closed) : to;

function sumHours(times: Time[], zone: string, now: number): Periods {
  const periods = new Periods();
  // Periods have to open in the order in which uses count, which differs from the order of ends
  // when one was closed early. On a tie the given order holds, so a balance record comes before a
  // use that ends with it, and the use falls into the new period.
  for (const time of [...times].sort((first, second) => countsFrom(first) - countsFrom(second))) {
    const { booking } = time;
    const to = countsFrom(time);
    if (booking.bookingType === 1) continue;
    // A balance record still to come opens nothing yet; it is listed like other coming times.
    if (booking.bookingType === 99 && to <= now) {
      periods.open(to);
      continue;
    }
    const period = periods.at(to);
    period.entries.push(nameTime(time));
    // Coming and running uses are listed above but add no hours.
    if (to > now) continue;
    // Takes the booked hours in full, even if the use was closed early; closing affects the period
    // alone.
    const hours = hoursOf(time, zone);
    const split = sharersOf(booking);
    // Nobody ends the past times of a series by hand: what hasn't closed by itself costs nothing.
    const costsPer = booking.interval !== 0 && !isClosed(time, now) ? 0 : booking.costsPer;
    add(period.all, { totalAllUsers: hours, totalAllUsersCosts: hours * costsPer });
    for (const userCode of split) {
      // Six hours at 2.5 shared by three give each 2 hours and 5 in costs.
      const part = hours / split.length;
      addTo(period, userCode, { total: part, totalCosts: part * costsPer });
    }
  }
  const names = times.map(nameTime);
  // Entries came in by the time they count from; this brings them back into the order of `times`.
  for (const { entries } of periods.list) entries.sort((first, second) => names.indexOf(first) - names.indexOf(second));
  return periods;
}

function sumDistances({ movements }: PlainItem): Periods {
  const periods = new Periods();
  // Sorted first, since a balance record must open its period after all earlier trips and before
  // all later ones.
  for (const movement of [...movements].sort((first, second) => first.created - second.created)) {
    const { movementCode, movementType, created, split, splitReceiver, distance, costsPer } = movement;
    if (movementType === 99) {
      periods.open(created);
      continue;
    }
    const period = periods.at(created);
    const shares = splitUse(distance * costsPer, split, splitReceiver, true);
    period.entries.push(`trip ${movementCode}`);
    // The total is what the members really bear, not distance times price. In the example of 30 in
    // `splitUse` it is 10 + 5 + 10 + 0 = 25.
    add(period.all, { totalAllUsers: distance, totalAllUsersCosts: sumRealCosts(shares) });
    for (const userCode of split) {
      addTo(period, userCode, { total: distance / split.length, totalCosts: shares[userCode]!.realCosts });
    }
  }
  return periods;
}

/**
 * Zero when nobody bears anything, as when the single sharer is also the single receiver.
 * `listCosts` leaves such uses out.
 */
function sumRealCosts(shares: Record<string, Share>): number {
  return Object.values(shares).reduce((sum, { realCosts }) => sum + realCosts, 0);
}

// ------------------------------------------------------------------------------------------------------- costs

/** Something that counts as a cost, and what it means for each member. */
interface Cost {
  /**
   * Kind and code, such as `cost 12`. Queued changes find the stored cost they are meant for by
   * this name.
   */
  name: string;
  costType: number;
  userCode: number;
  split: number[];
  value: number;
  valuta: number;
  modified: number;
  /**
   * A recurring cost, which is listed but doesn't enter the sums.
   */
  isDefinition: boolean;
  /**
   * By user code; `percentage` is a fraction from 0 to 1.
   */
  shares: Record<string, Partial<Share> & { percentage?: number }>;
}

/** `measures`: how much each of those who share an expense went or booked, where it is shared by that. */
function explain(cost: PlainCost, measures: number[][]): Cost['shares'] {
  const { costType, userCode, split, value, savings } = cost;
  // Money handed over: the payer's balance rises by the value and the receiver's falls by it.
  // There is nothing to split.
  if (costType !== 1) {
    const [receiver] = split;
    return {
      [userCode]: { balanceChange: value },
      ...(receiver === undefined ? {} : { [receiver]: { balanceChange: 0 - value } }),
    };
  }
  const sum = (values: number[]): number => values.reduce((total, amount) => total + amount, 0);
  // A measure in which nobody has anything is dropped, as it would divide by zero. If none is
  // left, the parts are equal.
  const counted = measures.filter((values) => sum(values) > 0);
  const shares: Cost['shares'] = {};
  split.forEach((sharer, place) => {
    // The fractions of all measures are averaged. With distances of 30 and 10 and one hour each,
    // the first sharer gets (0.75 + 0.5) / 2 = 0.625, so 62.5 of 100.
    const percentage =
      counted.length > 0
        ? sum(counted.map((values) => values[place]! / sum(values))) / counted.length
        : 1 / split.length;
    const part = Math.round(value * percentage * 1e6) / 1e6;
    shares[sharer] = {
      percentage,
      splittedValue: part,
      realCosts: part,
      balanceChange: sharer === userCode ? value - part : 0 - part,
      savings: savings ? value - part : 0,
    };
  });
  // Whoever paid without sharing is owed the whole value. A payer who shares has his entry from
  // the loop already.
  shares[userCode] ??= { percentage: 0, splittedValue: value, realCosts: 0, balanceChange: value, savings: 0 };
  return shares;
}

/** A cost, or a change of one, that waits for a connection. Until it is sent, everybody's share of it is the same. */
export interface QueuedCost extends PlainCost {
  action: 'insert' | 'update' | 'delete';
}

/** All costs by balance period, the latest change first. */
function listCosts(
  item: PlainItem,
  times: Time[],
  zone: string,
  now: number,
  queued: QueuedCost[],
): { from: number; costs: Cost[] }[] {
  const hours = sumHours(times, zone, now);
  const distances = sumDistances(item);
  const measure = (periods: Periods, { valuta, split }: PlainCost): number[] => {
    // `at` would open a period in an empty list, and measuring must not alter the sums. The period
    // is that of the hours or distances, which may have other borders than the cost periods.
    const period = periods.list.length > 0 ? periods.at(valuta) : undefined;
    return split.map((userCode) => period?.users[userCode]?.total ?? 0);
  };
  const periods = new Periods();
  // Keyed by the period object, because its start can still move while costs are put in.
  const lists = new Map<Period, Cost[]>();
  const putInto = (period: Period, cost: Cost): void => {
    lists.set(period, [...(lists.get(period) ?? []), cost]);
  };
  const put = (date: number, cost: Cost): void => putInto(periods.forCost(date), cost);
  /** It stays in the newest period until it is stopped. */
  const putRecurring = (cost: Cost): void => putInto(periods.list.at(-1) ?? periods.at(cost.valuta), cost);
  const toCost = (cost: PlainCost, name: string, measures: number[][]): Cost => ({
    ...cost,
    name,
    isDefinition: cost.costsIntervalCode !== 0,
    shares: explain(cost, measures),
  });

  const stored = [...item.costs].sort((first, second) => first.modified - second.modified);
  // Recurring costs come after all others, so that each reset has opened its period before they
  // are put into the newest.
  for (const cost of [...stored.filter((cost) => !cost.interval), ...stored.filter((cost) => cost.interval)]) {
    const measures = [cost.movements ? measure(distances, cost) : [], cost.bookings ? measure(hours, cost) : []];
    // A reset opens a period and doesn't appear as a cost itself.
    if (cost.costType === 99) periods.resetCosts(cost.valuta);
    else if (cost.interval) putRecurring(toCost(cost, `cost ${cost.costsIntervalCode}`, measures));
    else put(cost.valuta, toCost(cost, `cost ${cost.costsCode}`, measures));
  }
  for (const movement of [...item.movements].sort((first, second) => first.created - second.created)) {
    const { movementCode, created, distance, costsPer, split, splitReceiver } = movement;
    const shares = splitUse(distance * costsPer, split, splitReceiver, true);
    if (costsPer === 0 || sumRealCosts(shares) === 0) continue;
    const derived = { name: `trip ${movementCode}`, costType: 10, value: costsPer * distance, isDefinition: false };
    put(created, { ...movement, ...derived, valuta: created, modified: created, shares });
  }
  for (const time of times) {
    const { booking, index, to } = time;
    const { costsPer, created, userCode, splitReceiver } = booking;
    const split = sharersOf(booking);
    const value = costsPer * hoursOf(time, zone);
    const shares = splitUse(value, split, splitReceiver, false);
    if (booking.bookingType === 1 || costsPer === 0 || !isClosed(time, now) || sumRealCosts(shares) === 0) continue;
    // In an anonymized item, somebody who isn't its administrator doesn't get bookings without a
    // user unless he has a share in them.
    if (item.settings.isAnonymized && item.admin === 0 && userCode === 0 && !shares[ME]) continue;
    // Each time of a series belongs to when it was over, unless it was entered later.
    const saved = booking.interval !== 0 && created <= to ? to : created;
    const derived = { name: nameTime(time), costType: 11, value, isDefinition: false };
    // The booking itself goes into the period in which it was closed, a repetition into the one in
    // which it ended. Both show their end as the date.
    put(index === 0 ? booking.closed! : to, { userCode, split, ...derived, valuta: to, modified: saved, shares });
  }
  for (const { action, ...cost } of queued) {
    const code = cost.costsCode || cost.costsIntervalCode;
    const isMeant = ({ name }: Cost): boolean => name === `cost ${code}`;
    // Has to be looked up before the removal below, since an update is dropped if its cost isn't
    // in any list.
    const former = periods.list.find((period) => lists.get(period)?.some(isMeant));
    if (former)
      lists.set(
        former,
        lists.get(former)!.filter((other) => !isMeant(other)),
      );
    // A deletion is done once the former entry is out. An update goes on and is put in anew,
    // perhaps into another period if its date has changed.
    if (action === 'delete' || (action === 'update' && !former)) continue;
    // Without measures `explain` falls back to equal parts.
    const entry = toCost(cost, `queued ${code}`, []);
    if (entry.isDefinition) putRecurring(entry);
    else put(cost.valuta, entry);
  }
  if (periods.list.length === 0) periods.open(now);
  return periods.list.map((period) => ({
    from: period.from,
    costs: (lists.get(period) ?? []).sort((first, second) => second.modified - first.modified),
  }));
}

const NOTHING = { totalSplitValue: 0, balance: 0, savings: 0, fullCosts: 0, realCosts: 0 };

function sumCosts(item: PlainItem, costs: ReturnType<typeof listCosts>): Periods {
  const periods = new Periods();
  for (const { from, costs: list } of costs) {
    // The starts are taken over from the cost list, so both results have the same periods.
    periods.open(from);
    const period = periods.list.at(-1)!;
    for (const cost of list) {
      const { name, costType, userCode, split, value, isDefinition, shares } = cost;
      period.entries.push(name);
      if (isDefinition) continue;
      addTo(period, userCode, { total: value, countMyCosts: 1 });
      // Payments change balances and counts, but `continue` keeps them out of the item's total
      // expenses.
      if (costType === 2 || costType === 3) {
        const [receiver] = split;
        addTo(period, userCode, { balance: value });
        if (userCode === ME) add(period.all, { totalMyUserBalance: value });
        if (receiver !== undefined) addTo(period, receiver, { balance: 0 - value, countOthersCosts: 1 });
        if (receiver === ME) add(period.all, { totalMyUserBalance: 0 - value });
        continue;
      }
      // `totalNotDeleted` leaves out what was paid by users who are no longer in the item.
      add(period.all, { totalAllUsers: value, totalNotDeleted: isUser(item, userCode) ? value : 0 });
      for (const [sharer, share] of Object.entries(shares)) {
        // `fullCosts` takes the whole value of a cost for each of its sharers. Somebody who merely
        // paid or received gets 0.
        const amounts = {
          ...NOTHING,
          totalSplitValue: share.splittedValue ?? 0,
          balance: share.balanceChange ?? 0,
          savings: share.savings ?? 0,
          realCosts: share.realCosts ?? 0,
          fullCosts: split.includes(Number(sharer)) ? value : 0,
        };
        const isMe = Number(sharer) === ME;
        // Counts for everybody with a share except me, the payer included.
        addTo(period, sharer, { ...amounts, countOthersCosts: isMe ? 0 : 1 });
        if (!isMe) continue;
        add(period.all, {
          totalMyUser: amounts.totalSplitValue,
          totalMyUserBalance: amounts.balance,
          totalMyUserSavings: amounts.savings,
          totalMyUserFullCosts: amounts.fullCosts,
          totalMyUserRealCosts: amounts.realCosts,
        });
      }
    }
  }
  return periods;
}

/** Everything that the members of an item see of its sums. */
export function settle(
  item: PlainItem,
  zone: string,
  now: number,
  queued: QueuedCost[] = [],
): Record<'hours' | 'distances' | 'costs' | 'balances', ReadPeriod[]> {
  const times = listTimes(item, zone, now);
  // Gets the same `times` as the hours do, so names and occurrences agree in all four results.
  const costs = listCosts(item, times, zone, now, queued);
  return {
    hours: finish(sumHours(times, zone, now), item, now),
    distances: finish(sumDistances(item), item, now),
    costs: costs.map(({ from, costs: list }) => ({ from, entries: list.map(({ name, shares }) => [name, shares]) })),
    balances: finish(sumCosts(item, costs), item, now),
  };
}

// ------------------------------------------------------------------------------------------------- status and prices

/** Whether the item can be taken now, which booking runs or comes next, and the text that says so. */
export function findStatus({ settings, isMember }: PlainItem, times: Time[], now: number) {
  const isRunning = (time: Time): boolean => time.from <= now && time.to >= now && !isClosed(time, now);
  const coming = times.filter((time) => isRunning(time) || time.from > now);
  // `times` is sorted by ends, so this is the running or coming time that ends first. `findStatus`
  // depends on that order.
  const [next] = coming;
  const isApproved = settings.isApproved === 1 || settings.isApproved === 3;
  const isUnfinished = (time: Time): boolean =>
    time.booking.bookingType === 0 && time.booking.interval === 0 && time.to < now && !isClosed(time, now);
  // If open bookings stand in the way of new ones, a past single use that nobody has closed blocks
  // the item, and so does any running or coming time that isn't a blocked one.
  const mustWait =
    !settings.isBookOnBookingNotClosedAllowed &&
    (times.some(isUnfinished) || coming.some(({ booking }) => booking.bookingType !== 1));
  const isTaken = next !== undefined && next.from <= now && next.to >= now;
  // Midnight by the local clock of the machine, not by a booking's zone.
  const midnight = (time: number): number => new Date(time).setHours(0, 0, 0, 0);
  const isToday = ({ booking, from, to }: Time): boolean =>
    booking.bookingType !== 99 && from < now && to > midnight(now);
  // Whole days stay booked when their use has ended.
  const isOver = !isTaken && settings.isBooking24h === 1 && times.some(isToday);
  const isActive = isMember && isApproved && !settings.isLocked;
  const available = isActive && !mustWait && !isTaken && !isOver;
  const name = next && nameTime(next);

  const lasts = (time: number): string => {
    const hours = (time - now) / HOUR;
    // Midnights can be 23 or 25 hours apart, and rounding makes whole days of them.
    const days = Math.round((midnight(time) - midnight(now)) / DAY);
    // Hours stop at 23, so that 23.7 isn't rounded up to a day. From 24 hours on, calendar days
    // count: from 22:00 until 23:00 on the next day is 25 hours and gives one day.
    const rounded = hours < 24 ? Math.min(23, Math.round(hours)) : (days > 30 ? days + 15 : days) * 24;
    return getNiceTime(new Date(hours < 1 ? time : now + rounded * HOUR), undefined, 1, true);
  };
  // The words for today and tomorrow are written small because the result stands inside a
  // sentence.
  const day = (time: number, options: SimpleTimeOptions = { tomorrowTime: true }): string =>
    getSimpleTime(new Date(time), { ...options, week: true }).replace(/^To(day|morrow)/, 'to$1');
  const wholeDay = (time: number): string => (time < now + 6 * DAY ? day(time, { time: false }) : lasts(time));
  const start = (from: number): string => {
    if (settings.isBooking24h) return wholeDay(from);
    // Later today and from six days ahead on, the time left is given; in between, the day is
    // named.
    return midnight(from) === midnight(now) || from >= now + 6 * DAY ? lasts(from) : day(from);
  };
  const end = (to: number, isMine: boolean): string => {
    // My own use that ends at midnight is named by its last full day: one until Saturday 0:00
    // gives Friday. Others get Saturday, from when the item is free.
    if (settings.isBooking24h) return wholeDay(isMine && midnight(to) === to ? midnight(to - 1) : to);
    return to >= now + 6 * HOUR && to < now + 6 * DAY ? day(to) : lasts(to);
  };
  const describe = (): string => {
    // The first reason that applies wins, so approval comes before the lock, and the lock before a
    // pending request.
    if (!isApproved) return text(`item.approval.status.${settings.isApproved}.statusText`);
    if (settings.isLocked) return text('item.is.locked');
    if (!isMember) return text('request.pending');
    if (isOver && !mustWait) {
      // Hour 48 of today is the midnight at the end of tomorrow. If a booking starts before it,
      // naming tomorrow as the free day would be wrong.
      const isNextTaken = next !== undefined && next.from < new Date(now).setHours(48, 0, 0, 0);
      if (isNextTaken) return text('item.status.unavailable.nextBooking', [start(next.from)]);
      return text('item.status.unavailable.anonymized', [text('tomorrow').toLowerCase()]);
    }
    // Without a running or coming time, an active item can be unavailable here only because an
    // earlier use is still open.
    if (!next) return text(available ? 'item.status.available' : 'item.status.unavailable.pendingClose_0');
    const starts = start(next.from);
    if (available) return text('item.status.available.nextBooking', [starts]);
    // Nothing is running, yet the coming booking itself keeps others from being made.
    if (!isRunning(next)) return `${text('item.booking.error.msg')} (${text('item.status.nextBooking', [starts])})`;
    const isMine = next.booking.userCode === ME;
    const ends = end(next.to, isMine);
    if (isMine) return text('item.status.unavailable.yourUse', [ends]);
    return text(settings.isAnonymized ? 'item.status.unavailable.anonymized' : 'item.status.unavailable', [ends]);
  };
  const isNamed = isApproved && !settings.isLocked && isMember;
  // The next booking is withheld while the item is locked, not approved or the membership pending,
  // even if there is one.
  return { available, nextBooking: isNamed ? name : undefined, statusText: describe(), mustWait, isActive };
}

/** What a member pays for a distance in metres, and for hours. */
export function findPrices({ settings }: PlainItem, metres: number, hours: number, userCode: number): number[] {
  const { hasPricePer, valuePricePerDistance, valuePricePerHour, valuePricePerReceiver, valueMovementUnit } = settings;
  const receivers = valuePricePerReceiver as number[];
  // Metres become kilometres, or miles when the unit is 1: 10,000 metres are 10 or about 6.21.
  const distance = (metres / 1000) * (valueMovementUnit === 1 ? 0.621371 : 1);
  // Without any price the item has none to switch on.
  const isOn = hasPricePer && (valuePricePerDistance || valuePricePerHour);
  return [distance * (valuePricePerDistance as number), hours * (valuePricePerHour as number)].map((price) => {
    if (!isOn) return 0;
    // A receiver gets his equal part of the price back: with three receivers he pays 8 of 12, and
    // a single one pays nothing.
    return receivers.includes(userCode) ? price - price / receivers.length : price;
  });
}
