/*
 * Draws random items in plain numbers and turns them into the entries a client would receive. All
 * values come from one seeded stream, so adding, dropping or reordering a draw changes everything
 * drawn after it. An item is not edited in place: a changed one is a new object that may still
 * hold the very same lists as its predecessor. The conversion relies on this, comparing lists by
 * identity to decide which ones to send again. Dates are laid around the current time, so a seed
 * repeats them only under the same clock.
 */
import { now } from '../../base/clock.ts';
import type { ItemEntry } from '../../core/protocol.ts';
import { makeRandom, utc } from '../../model/testing/item.ts';

/** An item in plain values: codes are numbers, times are milliseconds. */
export interface PlainItem {
  /**
   * Replace this list instead of editing it: `toEntry` takes the same array to mean that nothing
   * has changed.
   */
  users: PlainMember[];
  bookings: PlainBooking[];
  movements: PlainMovement[];
  costs: PlainCost[];
  /**
   * Flags and amounts by name. `valuePricePerReceiver` is the one list among them, holding user
   * codes; `toEntry` turns it into a string joined by commas.
   */
  settings: Record<string, number | number[]>;
  /** 1: the user administers it. */
  admin: number;
  isMember: boolean;
}

export interface PlainMember {
  userCode: number;
  hasJoined: boolean;
  isAccepted: boolean;
}

export interface PlainBooking {
  shareCode: number;
  userCode: number;
  from: number;
  to: number;
  /**
   * 0 is a single booking and 11 repeats daily; `writeOut` repeats anything else weekly.
   */
  interval: number;
  /**
   * Exclusive: an occurrence that would start at this very time no longer takes place.
   */
  until?: number;
  /**
   * 0 is a normal use, 1 a blocked time without hours or costs, 99 a balance record that opens a
   * new period.
   */
  bookingType: number;
  split: number[];
  splitReceiver: number[];
  costsPer: number;
  /**
   * When the use was ended, possibly before `to`; undefined while it is still open.
   */
  closed?: number;
  created: number;
  /**
   * Empty for a booking made in no zone; its repetitions then follow the zone that the reader
   * passes in.
   */
  zone: string;
}

export interface PlainMovement {
  movementCode: number;
  movementType: number;
  userCode: number;
  split: number[];
  splitReceiver: number[];
  distance: number;
  costsPer: number;
  created: number;
}

export interface PlainCost {
  /**
   * 0 for a recurring cost, which carries its code in `costsIntervalCode` instead. Exactly one of
   * the two is set.
   */
  costsCode: number;
  costsIntervalCode: number;
  userCode: number;
  /**
   * 1 is an expense shared by `split`, 2 and 3 hand money to the first user in `split`, 99 is a
   * reset that opens a new balance period.
   */
  costType: number;
  split: number[];
  /**
   * Left out, an expense is one of all who were members when it came, and who received a payment stands in an entry of
   * his own.
   */
  isSplitSent: boolean;
  value: number;
  /**
   * Decides the balance period a cost falls into, whereas `modified` gives its place in the list.
   */
  valuta: number;
  modified: number;
  savings: number;
  movements: number;
  bookings: number;
  interval: number;
}

export const ME = 1;
const MEMBERS = [ME, 2, 3, 47];
const INVITED = 5;
const REQUESTING = 6;
const LEFT = 8;
/**
 * Also holds a user who is in no member list, so that splits can name somebody who is gone.
 */
export const EVERYBODY = [...MEMBERS, INVITED, REQUESTING, LEFT];

const MINUTE = 60_000;
const HALF_HOUR = 30 * MINUTE;
const DAY = 48 * HALF_HOUR;

/** Makes items around now, and changes them as their members might. The same seed gives the same ones. */
export class RandomItems {
  private readonly random: () => number;
  /**
   * Shared by bookings, movements and costs, so a code isn't given twice by one instance, whatever
   * it is for.
   */
  private lastCode = 0;

  constructor(seed: number) {
    this.random = makeRandom(seed);
  }

  below(count: number): number {
    return Math.floor(this.random() * count);
  }

  /**
   * A value listed several times is likelier: `pick(0, 0, 0, 1)` gives 1 in about a quarter of
   * cases. Arguments are evaluated before the choice, so calls among them use up random numbers
   * even when their result is dropped.
   */
  pick<T>(...values: T[]): T {
    return values[this.below(values.length)] as T;
  }

  private some(list: number[], chance = 0.6): number[] {
    return list.filter(() => this.random() < chance);
  }

  private list<T>(most: number, make: () => T): T[] {
    return Array.from({ length: this.below(most + 1) }, make);
  }

  /** To the half-hour. */
  date(firstDay: number, days: number): number {
    // `date(-90, 120)` lies between 90 days back and half an hour short of 30 days ahead, since
    // `below` excludes its bound.
    return Math.floor(now() / HALF_HOUR) * HALF_HOUR + firstDay * DAY + this.below(days * 48) * HALF_HOUR;
  }

  make(users = this.makeMembers()): PlainItem {
    return bookDaysHere({
      users,
      bookings: this.list(25, () => this.makeBooking()),
      movements: this.list(15, () => this.makeMovement()),
      costs: this.list(25, () => this.makeCost(users)),
      settings: this.makeSettings(),
      admin: this.pick(0, 1),
      isMember: this.random() < 0.9,
    });
  }

  /** Some of its lists are others now, and a member may have left. */
  change(item: PlainItem): PlainItem {
    // The members stay as they were, lose user 3, or are the full set again with the requesting
    // user accepted.
    const users = this.pick(
      item.users,
      item.users.filter(({ userCode }) => userCode !== 3),
      this.makeMembers().map((user) => ({ ...user, isAccepted: true })),
    );
    // The lists are drawn for the new members, because an expense without a sent split must name
    // exactly those.
    const { bookings, movements, costs } = this.make(users);
    // Whoever may see the others' names suddenly, or no longer, gets every list anew.
    const settings = { ...this.makeSettings(), isAnonymized: item.settings.isAnonymized! };
    // Picking the former list keeps its identity, which marks it as unchanged. With `isBooking24h`
    // on, the bookings are copied even then and count as new.
    return bookDaysHere({
      ...item,
      users,
      bookings: this.pick(item.bookings, bookings),
      movements: this.pick(item.movements, movements),
      costs: this.pick(item.costs, costs),
      settings: this.pick(item.settings, settings),
    });
  }

  private makeMembers(): PlainMember[] {
    return [
      ...MEMBERS.map((userCode) => ({ userCode, hasJoined: true, isAccepted: true })),
      { userCode: INVITED, hasJoined: false, isAccepted: true },
      { userCode: REQUESTING, hasJoined: true, isAccepted: false },
    ];
  }

  private makeSettings(): PlainItem['settings'] {
    return {
      hasCosts: this.pick(0, 1, 1, 1, 1),
      hasBookings: this.pick(0, 1),
      isAnonymized: this.pick(0, 0, 0, 1),
      isApproved: this.pick(0, 1, 1, 1, 1, 2, 3),
      isLocked: this.pick(0, 0, 0, 0, 1),
      isBookOnBookingNotClosedAllowed: this.pick(0, 1, 1),
      hasPricePer: this.pick(0, 1, 1),
      valuePricePerDistance: this.pick(0, 0.5),
      valuePricePerHour: this.pick(0, 4),
      valuePricePerReceiver: this.some(MEMBERS, 0.4),
      valueMovementUnit: this.pick(0, 1, 2),
      isBooking24h: this.pick(0, 1),
    };
  }

  private makeBooking(): PlainBooking {
    const bookingType = this.pick(0, 0, 0, 0, 0, 1, 99);
    // Both kinds of hours and the days are drawn each time; hours win two times out of three.
    const { from, to, zone } = this.pick(this.makeHours(), this.makeHours(), this.makeDays());
    // A balance record has neither interval nor price. `closed` may be missing, equal the end,
    // come half an hour after the start, or follow up to 59 days after the end.
    return {
      shareCode: ++this.lastCode,
      userCode: this.pick(0, ...EVERYBODY, ...MEMBERS),
      from,
      to,
      interval: bookingType === 99 ? 0 : this.pick(0, 0, 0, 0, 0, 11, 12),
      until: this.pick(undefined, this.date(-60, 120)),
      bookingType,
      split: this.some(EVERYBODY, 0.4),
      splitReceiver: this.some(EVERYBODY, 0.2),
      costsPer: bookingType === 99 ? 0 : this.pick(0, 2.5),
      closed: this.pick(undefined, to, from + HALF_HOUR, to + this.below(60) * DAY),
      created: from - this.below(10) * DAY,
      zone,
    };
  }

  private makeHours(): Pick<PlainBooking, 'from' | 'to' | 'zone'> {
    const from = this.date(-90, 120);
    const to = from + (1 + this.below(40)) * HALF_HOUR;
    return { from, to, zone: this.pick('', 'Europe/Berlin', 'America/New_York') };
  }

  private makeDays(): Pick<PlainBooking, 'from' | 'to' | 'zone'> {
    const from = new Date(this.date(-90, 120)).setHours(0, 0, 0, 0);
    const to = new Date(from);
    // Moves by calendar days instead of adding 24 hours, so that the end is a local midnight even
    // when the clocks change in between.
    to.setDate(to.getDate() + 1 + this.below(4));
    return { from, to: to.getTime(), zone: '' };
  }

  private makeMovement(): PlainMovement {
    const movementType = this.pick(0, 0, 0, 0, 0, 0, 99);
    return {
      movementCode: ++this.lastCode,
      movementType,
      userCode: this.pick(...EVERYBODY),
      split: this.some(EVERYBODY, 0.4),
      splitReceiver: this.some(EVERYBODY, 0.2),
      distance: this.below(1000) / 10,
      costsPer: this.pick(0, 0.3),
      created: this.date(-90, 90),
    };
  }

  private makeCost(users: PlainMember[]): PlainCost {
    const costType = this.pick(1, 1, 1, 1, 1, 2, 3, 99);
    const valuta = this.date(-90, 90);
    const isRecurring = costType !== 99 && this.random() < 0.1;
    const isSplitSent = costType === 3 || isRecurring || this.random() < 0.8;
    const code = ++this.lastCode;
    const some = this.some(EVERYBODY);
    // When the split isn't sent, the receiving side has to assume all members, so the plain item
    // must say the same. An empty draw falls back to them too.
    const sharers = isSplitSent && some.length > 0 ? some : users.map(({ userCode }) => userCode);
    // Outside expenses, `split` is cut to at most one user, the receiver.
    return {
      costsCode: isRecurring ? 0 : code,
      costsIntervalCode: isRecurring ? code : 0,
      userCode: this.pick(...EVERYBODY),
      costType,
      split: costType === 1 ? sharers : this.some(EVERYBODY, 0.4).slice(0, 1),
      isSplitSent,
      value: this.below(100_000) / 100,
      valuta,
      modified: this.pick(valuta, valuta, this.date(-90, 90)),
      savings: this.pick(0, 1),
      movements: this.pick(0, 1),
      bookings: this.pick(0, 1),
      interval: isRecurring ? 1 + this.below(4) : 0,
    };
  }
}

/** As the service sends an item to somebody who knows `former` already, or nothing yet. */
export function toEntry(itemCode: number, item: PlainItem, former?: PlainItem): ItemEntry {
  // Without a former item everything counts as new.
  const isNew = (name: keyof PlainItem): boolean => former?.[name] !== item[name];
  const list = (name: keyof PlainItem, objects: object): object => ({
    objectDirty: isNew(name),
    ...(isNew(name) ? objects : {}),
  });
  const isRecurring = ({ costsIntervalCode }: PlainCost): boolean => costsIntervalCode !== 0;
  // If the member list is new, all its members are sent, altered or not; those who were in the
  // former one and are missing now go out as deleted.
  return {
    itemCode,
    name: 'Van',
    userCode: 2,
    status: 0,
    admin: item.admin,
    invitation_accepted: true,
    request_accepted: item.isMember,
    modifyTime: utc(now()),
    objectDirty: !former,
    config: Object.entries(item.settings).map(([name, value]) => ({ name, value: String(value) })),
    users: {
      modifiedObjects: isNew('users') ? item.users.map(toMember) : [],
      deletedObjects: (former?.users ?? []).filter(({ userCode }) => !isUser(item, userCode)),
    },
    shares: list('bookings', { object: item.bookings.map(toBooking) }),
    costs: list('costs', {
      objectCosts: item.costs.filter((cost) => !isRecurring(cost)).flatMap(toCosts),
      objectInterval: item.costs.filter(isRecurring).flatMap(toCosts),
    }),
    notes: { objectDirty: false },
    location: { objectDirty: false, objectMovement: list('movements', { object: item.movements.map(toMovement) }) },
  } as unknown as ItemEntry;
}

/** Whole days that are booked elsewhere are shown at other times than they are. */
function bookDaysHere(item: PlainItem): PlainItem {
  // The copy leaves the given item untouched, which matters because `change` may have taken its
  // bookings from the former item.
  if (!item.settings.isBooking24h) return item;
  return { ...item, bookings: item.bookings.map((booking) => ({ ...booking, zone: '' })) };
}

export function isUser({ users }: PlainItem, userCode: number): boolean {
  return users.some((user) => user.userCode === userCode);
}

function toMember({ userCode, hasJoined, isAccepted }: PlainMember): object {
  const flags = { invitation_accepted: hasJoined, request_accepted: isAccepted };
  return { userCode: String(userCode), name: `Member ${userCode}`, admin: 0, objectDirty: true, ...flags };
}

/**
 * The zone is merely named at the end; the digits stay in UTC and are not shifted to it.
 */
const zoned = (time: number, zone: string): string => `${utc(time).slice(0, 16)} UTC TZ${zone}`;

function toBooking(booking: PlainBooking): object {
  const { from, to, until, closed, created, zone, ...rest } = booking;
  return {
    ...rest,
    split: rest.split.map(String),
    fromDate: zoned(from, zone),
    toDate: zoned(to, zone),
    interval_end: until === undefined ? null : zoned(until, zone),
    timezone: zone,
    closeTime: closed === undefined ? null : utc(closed),
    createTime: utc(created),
    modifyTime: utc(created),
  };
}

function toMovement({ created, ...rest }: PlainMovement): object {
  return { ...rest, userCode: String(rest.userCode), createTime: utc(created), modifyTime: utc(created) };
}

function toCosts({ valuta, modified, isSplitSent, ...cost }: PlainCost): object[] {
  const times = { valuta: utc(valuta), modifyTime: utc(modified), createTime: utc(modified) };
  const entry = {
    ...cost,
    split: isSplitSent ? cost.split.map(String) : [],
    parentCostsCode: 0,
    toUserCode: 0,
    ...times,
  };
  const [receiver] = cost.split;
  // A payment of type 2 whose split isn't sent would lose its receiver, so a second entry names
  // him.
  if (isSplitSent || cost.costType !== 2 || receiver === undefined) return [entry];
  const { costsCode } = cost;
  // A payment with code 12 gets a companion with code 10012, parent 12 and the receiver as its
  // user. The codes stay distinct as long as fewer than 10,000 have been given.
  return [entry, { ...entry, costsCode: costsCode + 10_000, parentCostsCode: costsCode, userCode: receiver }];
}
