/*
 * Puts random items into the real tree and compares what the model works out with a second
 * calculation from the same plain data. Each seed goes through one course: a new item, a change to
 * it, a later hour, and costs that wait in the offline queue. The sums are compared after each of
 * these steps, bookings, status, prices and calendar only after the first. Tree, queue, clock and
 * time zone are shared by all seeds, so a run sets them before it builds its item.
 */
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import { holdClock } from '../base/clock.ts';
import { lookup } from '../base/registry.ts';
import { registerFake } from '../base/testing/registry-fake.ts';
import { App } from '../core/app.ts';
import { formatDate, SERVER_FORMAT } from '../core/dates.ts';
import { MemoryStorage } from '../core/testing/memory-storage.ts';
import { loadTexts } from '../core/testing/texts.ts';
import type { ModelShares } from '../model/booking.ts';
import type { CostsDetailsModel } from '../model/cost.ts';
import type { Item } from '../model/item.ts';
import type { MovementDetailsModel } from '../model/movement.ts';
import { OfflineItems } from './offline-items.ts';
import { offlineQueue, type QueuedEntry } from './offline-queue.ts';
import { EVERYBODY, ME, type PlainItem, RandomItems, toEntry } from './testing/random-item.ts';
import {
  findPrices,
  findStatus,
  isClosed,
  listTimes,
  type QueuedCost,
  type ReadPeriod,
  settle,
  type Time,
  writeOut,
} from './testing/settlement.ts';
import './tree.ts';

/** Random items, as the service sends them and their members change them, are worked out a second time. */
const SEEDS = [
  ...Array.from({ length: 40 }, (_, seed) => seed),
  // A use ends in the hour that the clocks repeat in autumn.
  614,
];

const HOUR = 3_600_000;
const HALF_HOUR = HOUR / 2;
const DAY = 24 * HOUR;
/**
 * All seeds use this one item code, so the first update of a seed has to replace what the seed
 * before has left in the tree.
 */
const VAN = 10;

/** Here and there, in summer, and when the clocks are changed. */
const PLACES: [zone: string, now: string][] = [
  ['Europe/Berlin', '2024-06-15T10:00Z'],
  ['Europe/Berlin', '2024-03-31T01:30Z'],
  ['America/New_York', '2024-11-03T05:30Z'],
  ['America/New_York', '2024-03-10T18:00Z'],
];

const tree = lookup('TreeStore');

// The store of the offline items is set up last, when storage, controller, texts and the user's
// own code are in place.
beforeAll(() => {
  vi.stubGlobal('localStorage', new MemoryStorage());
  registerFake('controllerApp', { send: vi.fn() });
  loadTexts();
  Object.assign(App.config, { myUserCode: ME, resuming: 1 });
  OfflineItems.initStore();
});
afterAll(() => {
  vi.unstubAllEnvs();
  holdClock();
});

test.each(SEEDS)('item %i', (seed) => {
  // Seeds take turns with the places: 614 % 4 is 2, which is New York at 05:30Z on 3 November,
  // half an hour before the clocks go back.
  const [zone, date] = PLACES[seed % PLACES.length]!;
  let now = Date.parse(date);
  // Zone and clock are set before anything is made, since dates are worked out in local time from
  // here on.
  vi.stubEnv('TZ', zone);
  holdClock(now);
  // The costs that the seed before has queued would otherwise be counted for this item too.
  offlineQueue.clear();
  // One generator serves the whole run. An additional draw anywhere, also in the checks, changes
  // all that is drawn after it, and with it what a seed stands for.
  const random = new RandomItems(seed);
  const first = random.make();
  update(first);
  // Fetched once and read after every later step, so an update has to reach this object and not
  // put another one in its place.
  const item = tree.getItem(VAN)!;
  // As a screen does that shows them.
  item.addListener('BalanceChange', () => void item.getCostsPerPersonAsObject());
  // Reads `now` when it is called, so the same item can be checked again at a later hour. Nothing
  // is compared once the user is no member.
  const check = (plain: PlainItem, queued?: QueuedCost[]): void => {
    if (!plain.isMember) return;
    const expected = settle(plain, zone, now, queued);
    const results = readSums(item);
    for (const name of ['hours', 'distances', 'costs', 'balances'] as const) {
      // Hours and distances are compared for any item, costs and balances only where the item has
      // costs.
      const isShown = plain.settings.hasCosts || name === 'hours' || name === 'distances';
      if (isShown) expect(comparable(results[name]), name).toEqual(comparable(expected[name]));
    }
  };
  check(first);
  checkBookings(item, first, random, zone, now);

  const second = random.change(first);
  update(second, first);
  check(second);

  now += random.below(30) * HOUR;
  // The clock has to be moved before the event, so that whoever works out sums on it already reads
  // the later time.
  holdClock(now);
  App.fireEvent('AppMinutesTicker');
  check(second);

  const queued = queueCosts(second, random);
  check(second, queued);
});

/**
 * Without a former state the tree is loaded by force; with one, the entry is made from both states
 * and comes as a change. The users are sent along each time.
 */
function update(plain: PlainItem, former?: PlainItem): void {
  const item = toEntry(VAN, plain, former);
  const users = EVERYBODY.map((userCode) => ({ userCode, name: `Member ${userCode}`, objectDirty: true }));
  tree.initTree({
    force: !former,
    data: [
      { code: 2, object: { modifiedObjects: users, deletedObjects: [], userGroups: {} } as never },
      { code: 1, object: { modifiedObjects: [item], deletedObjects: [] } },
    ],
  });
}

/**
 * Queues up to three costs and returns them with their times in milliseconds, as settle needs
 * them. Costs of type 99 are neither queued nor changed.
 */
function queueCosts(item: PlainItem, random: RandomItems): QueuedCost[] {
  const known = item.costs.filter(({ costType }) => costType !== 99).slice(0, 2);
  const queued = random
    .make()
    .costs.filter(({ costType }) => costType !== 99)
    .slice(0, 3)
    .map((cost, index): QueuedCost => {
      // Pairs by position, so no known cost is changed twice. With one known cost and three drawn
      // ones, the first becomes an update or a delete and the other two become inserts.
      const other = known[index];
      const common = { ...cost, userCode: ME, isSplitSent: true, interval: 0 };
      if (!other) return { ...common, action: 'insert', costsCode: -1, costsIntervalCode: 0 };
      const { costsCode, costsIntervalCode } = other;
      return { ...common, action: random.pick('update', 'delete'), costsCode, costsIntervalCode };
    });
  // The queue gets times as text in the server's format and the split as JSON. isSplitSent is only
  // for the second calculation and stays out.
  for (const { valuta, modified, split, isSplitSent, ...cost } of queued) {
    const write = (time: number): string => formatDate(new Date(time), SERVER_FORMAT);
    const times = { valuta: write(valuta), modifyTime: write(modified) };
    const entry = { ...cost, ...times, split: JSON.stringify(split), itemCode: VAN, sorter: '', info: '' };
    expect(offlineQueue.put(entry as QueuedEntry)).toBe(true);
  }
  return queued;
}

// ------------------------------------------------------------------------------------------------- reading results

function readSums(item: Item): ReturnType<typeof settle> {
  // Has the shape of settle's result, so both can be compared name by name. The costs are read
  // with the split of each entry instead of sums per user.
  return {
    hours: readPeriods(item.getBookingsPerPersonAsObject().periods, ({ bookings }) => bookings.map(nameBooking)),
    distances: readPeriods(item.getMovementPerPersonAsObject().periods, ({ movements }) => movements.map(nameTrip)),
    costs: item.getAllCosts().periods.map(({ from, object }) => ({
      from: from.getTime(),
      entries: object.costs.map((cost) => [nameCost(cost), cost.data.splitExplaination?.split]),
    })),
    balances: readPeriods(item.getCostsPerPersonAsObject().periods, ({ costs }) => costs.map(nameCost)),
  };
}

function readPeriods<P extends object>(
  periods: readonly { from: Date; to?: Date; object: P & { users: object } }[],
  nameEntries: (period: P) => string[],
): ReadPeriod[] {
  return periods.map(({ from, to, object }) => {
    // The lists are taken out because they hold models; their entries come back as names. What
    // remains in `all` is the period's own totals.
    const { bookings, movements, costs, users, ...all } = object as Record<string, unknown>;
    // openBalance is left out of the comparison. The user code is checked against its key and then
    // dropped.
    const rows = Object.entries(users as object).map(([userCode, { userCode: code, openBalance, ...row }]) => {
      expect(String(code)).toBe(userCode);
      return [userCode, row];
    });
    const entries = nameEntries(object);
    return { from: from.getTime(), to: to?.getTime(), entries, ...all, users: Object.fromEntries(rows) };
  });
}

/**
 * Repetitions of a booking share its code, so the end tells them apart.
 */
const nameBooking = ({ data }: ModelShares): string => `booking ${data.shareCode} ${Number(data.toDate)}`;
const nameTrip = ({ data }: MovementDetailsModel): string => `trip ${data.movementCode}`;
/**
 * The trip is asked for first, then the booking; only a cost with neither is named by its own
 * code. A costsCode of 0 gives way to costsIntervalCode.
 */
function nameCost({ data }: CostsDetailsModel): string {
  if (data.movementCode) return `trip ${data.movementCode}`;
  if (data.bookingCode) return `booking ${data.bookingCode} ${Number(data.valuta)}`;
  return `${data.offlineId ? 'queued' : 'cost'} ${data.costsCode || data.costsIntervalCode}`;
}

/**
 * Without sums that are 0, and without the last digits, which follow the order of adding. Sums of nothing begin when
 * somebody asked for them first.
 */
function comparable(periods: readonly ReadPeriod[]): unknown {
  const [first, ...others] = periods;
  const isEmpty = first?.entries.length === 0 && others.length === 0;
  // 0.1 + 0.2 becomes 0.3, and a sum of 1e-12 becomes undefined, which JSON leaves out of an
  // object. A user whose sums are all 0 remains as an empty row, so both sides still have to name
  // the same users.
  const json = JSON.stringify(isEmpty ? { ...first, from: undefined } : periods, (_, part) =>
    typeof part === 'number' ? Number(part.toFixed(9)) || undefined : part,
  );
  return JSON.parse(json);
}

// ---------------------------------------------------------------------------------------------------- what is booked

const toTime = ({ data }: ModelShares) => [data.shareCode, Number(data.fromDate), Number(data.toDate)];
const written = ({ booking, from, to }: Time) => [booking.shareCode, from, to];
/**
 * Ends are exclusive: 10 to 12 and 12 to 14 don't meet, because 12 > 12 is false.
 */
const meets = (one: { from: number; to: number }, other: { from: number; to: number }): boolean =>
  one.from < other.to && one.to > other.from;

/**
 * Compares lists in their order, not just their content. For somebody who is no member, no
 * bookings are expected at all.
 */
function checkBookings(item: Item, plain: PlainItem, random: RandomItems, zone: string, now: number): void {
  const times = plain.isMember ? listTimes(plain, zone, now) : [];
  expect(item.getAllBookings(true).map(toTime)).toEqual(times.map(written));
  // undefined asks for the bookings of everybody, then each user is asked for alone.
  for (const userCode of [undefined, ...EVERYBODY]) {
    const own = times.filter(({ booking }) => !userCode || booking.userCode === userCode);
    // The first share is one still to begin, or one that runs and isn't closed; an end at exactly
    // `now` still counts as running.
    const first = own.find((time) => time.from > now || (time.to >= now && !isClosed(time, now)));
    expect(item.getFirstShare(userCode)?.data.shareCode).toBe(first?.booking.shareCode);
    // Only single bookings of type 0 can be finished, and only when their end lies before `now`,
    // not at it.
    const finished = own.filter(({ booking, to }) => booking.bookingType === 0 && booking.interval === 0 && to < now);
    expect(item.getFinishedBookings(false, userCode).map(toTime)).toEqual(finished.map(written));
  }

  // mustWait is taken out since the model's status is compared without it.
  const { mustWait, isActive, ...status } = findStatus(plain, plain.settings.hasBookings ? times : [], now);
  const { nextBooking, ...described } = item.getStatus();
  expect({ ...described, nextBooking: nextBooking && nameBooking(nextBooking) }).toEqual(status);
  expect([item.isActive(), item.isAvailable()]).toEqual([isActive, status.available]);
  expect(item.isBookable()).toBe(isActive && plain.settings.hasBookings === 1);

  const metres = random.below(100_000);
  const hours = random.below(100) / 4;
  for (const userCode of EVERYBODY) {
    const end = new Date(now + hours * HOUR);
    const { price } = item.getPriceForDistance(metres, userCode);
    const prices = [price, item.getPriceForBooking(new Date(now), end, userCode).price];
    // findPrices answers in the same order: the price for the distance, then the one for the time.
    expect(prices).toEqual(findPrices(plain, metres, hours, userCode));
  }
  if (plain.isMember) checkCalendar(item, plain, random, zone);
}

/**
 * Checks two questions to the calendar: what begins in a span of time, and what stands in the way
 * of a new booking.
 */
function checkCalendar(item: Item, { bookings }: PlainItem, random: RandomItems, zone: string): void {
  const { store } = item.shares;
  const from = random.date(-20, 50);
  // At least half an hour and at most 100 hours, in whole half hours, so that the slots at the end
  // fill the span exactly.
  const to = from + (1 + random.below(200)) * HALF_HOUR;
  // Bookings that repeat without an end are written out up to here.
  const horizon = from + 500 * DAY;
  const all = bookings.map((booking) => writeOut(booking, zone, horizon));
  // Only what begins within the span counts: a booking that began earlier and still runs is not in
  // the list.
  const between = all
    .flat()
    .filter((time) => time.from >= from && time.from < to)
    .sort((first, second) => first.from - second.from);
  const answer = store.getEntriesBetween(new Date(from), new Date(to));
  if (between.length > 0) expect((answer as ModelShares[]).map(toTime).sort()).toEqual(between.map(written).sort());
  else {
    // When nothing begins in the span, the store answers with a boolean: whether a single booking
    // starts at its end or later, or a repeated one goes on until its beginning or beyond.
    const isLater = ({ interval, until = horizon, from: start }: PlainItem['bookings'][number]): boolean =>
      interval === 0 ? start >= to : until >= from;
    expect(answer).toBe(bookings.some(isLater));
  }

  const interval = random.pick(0, 11, 12);
  const until = random.pick(undefined, random.date(0, 60));
  // Takes the remaining fields from the first booking; only times and repetition are its own.
  const wish = { ...bookings[0]!, from, to, interval, until, zone: '' };
  const wanted = writeOut(wish, zone, horizon);
  // Any repetition of a booking may collide with any repetition of the wish, yet the booking is
  // listed once. Type 99 never blocks.
  const conflicts = all.filter(
    ([time, ...later]) =>
      time!.booking.bookingType !== 99 &&
      [time!, ...later].some((taken) => wanted.some((wantedTime) => meets(taken, wantedTime))),
  );
  const { blocked, free } = store.checkAvailability(
    interval,
    new Date(from),
    new Date(to),
    until === undefined ? undefined : new Date(until),
  );
  expect(blocked.map(({ data }) => data.shareCode).sort()).toEqual(
    conflicts.map(([time]) => time!.booking.shareCode).sort(),
  );
  // The free stretches are only looked at when something is blocked, and only for the first
  // occurrence of the wish. A slot that is taken for a few minutes counts as taken, as no free
  // stretch may contain the whole of it.
  for (let start = from; blocked.length > 0 && start < to; start += HALF_HOUR) {
    const slot = { from: start, to: start + HALF_HOUR };
    const isTaken = all.flat().some((time) => time.booking.bookingType !== 99 && meets(time, slot));
    const isOffered = free.some(({ data }) => Number(data.fromDate) <= slot.from && Number(data.toDate) >= slot.to);
    expect(isOffered).toBe(!isTaken);
  }
}
