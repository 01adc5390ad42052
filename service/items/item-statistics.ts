/*
 * Works out the figures on how an item is used. describeUse gives short totals as title and count,
 * while countUse gathers members, messages per day, bookings that have begun and costs. The lists
 * of bookings and costs come first in countUse, because the members are then marked by whether
 * they occur in them. countUse checks no rights itself: it takes an item row, and countableItem is
 * what hands one out after the check. Message and cost dates follow the zone passed in, bookings
 * their own time zone.
 */
import { type CountedBooking, EVERYBODY, type ItemStatistics, type StatisticsLine } from '../../src/core/protocol.ts';
import type { User } from '../accounts.ts';
import { Refused } from '../calls.ts';
import { channelOf } from '../chat/post.ts';
import { type Database, seconds } from '../database.ts';
import { writeLocalTime } from '../local-times.ts';
import { serverTime } from '../times.ts';
import { begunOccurrences } from './booking-series.ts';
import { getItem, IS_FULL, type ItemRow, isFull, type MemberRow, type Membership, memberItem } from './item.ts';
import type { BookingRow, CostRow } from './lists.ts';
import { APPROVED } from './settings.ts';

/**
 * Counts full members only, so somebody invited, waiting or removed doesn't add to the total.
 */
const MEMBERS = `SELECT count(*) AS count FROM members WHERE itemCode = ? AND ${IS_FULL}`;
/** Without the times at which the item is blocked. */
const BOOKINGS = 'SELECT count(*) AS count FROM bookings WHERE itemCode = ? AND bookingType = 0';
/**
 * Takes costs of every type, unlike EXPENSES below, so the two needn't agree.
 */
const COSTS = 'SELECT count(*) AS count FROM costs WHERE itemCode = ?';

/** How much an item is used, in a few lines. */
export function describeUse(db: Database, { item, settings }: Membership): StatisticsLine[] {
  // A count without GROUP BY answers exactly one row, with 0 if nothing matches, so the row is
  // there to be read.
  const line = (title: string, sql: string): StatisticsLine => ({
    title: `item.statistics.${title}`,
    info: String(db.get<{ count: number }>(sql, item.itemCode)!.count),
  });
  const lines = [line('item.userTotal', MEMBERS)];
  if (settings.hasBookings) lines.push(line('itemTotalBookings.total', BOOKINGS));
  if (settings.hasCosts) lines.push(line('itemTotalCosts.total', COSTS));
  return lines;
}

/** Members see the figures of an item that is approved, unless they must not know each other; super users see all. */
export function countableItem(db: Database, itemCode: number | undefined, user: User): ItemRow {
  if (user.superUser === 1) {
    // A super user needs no membership, but a missing or unknown code is refused just as for
    // others.
    const item = itemCode === undefined ? undefined : getItem(db, itemCode);
    if (item) return item;
    throw new Refused();
  }
  // memberItem refuses whoever isn't a full member. Its isAnonymized is already false for
  // administrators, so they see the figures even where members are hidden from each other, once
  // the item is approved.
  const { item, settings, isAnonymized } = memberItem(db, itemCode, user);
  if (isAnonymized || settings.isApproved !== APPROVED) throw new Refused();
  return item;
}

/** Everything that has happened with an item so far, on the calendar of a zone. */
export function countUse(db: Database, { itemCode, createTime }: ItemRow, zone: string): ItemStatistics {
  const itemBookings = listTimes(db, itemCode);
  const costs = listCosts(db, itemCode, zone);
  // Future costs are left out here: somebody who only has costs still to come doesn't count as
  // active.
  const active = new Set([...itemBookings, ...costs.itemTotalCosts].map(({ userCode }) => userCode));
  // Doesn't filter by removed, so that those who have left can still be named beside their old
  // entries.
  const sql =
    'SELECT members.*, users.name FROM members JOIN users USING (userCode) WHERE itemCode = ? ORDER BY memberCode';
  const members = db.all<MemberRow & { name: string }>(sql, itemCode);
  return {
    itemCreateTime: serverTime(createTime),
    itemUsers: members.map((member) => {
      const { userCode, name } = member;
      // With entries but without full membership, somebody is listed as having left. Without
      // either, both flags are false.
      const hasLeft = !isFull(member) && active.has(userCode);
      return { userCode, name, hasData: isFull(member) || hasLeft, hasLeft };
    }),
    itemActivity: countMessages(db, itemCode, zone),
    itemBookings,
    ...costs,
  };
}

/**
 * Offsets of today's time zones are multiples of a quarter hour, so no group of messages straddles
 * midnight in one of them.
 */
const QUARTER_HOUR = 15 * 60;

/** Everything that happens is told in the item's conversation. */
function countMessages(db: Database, itemCode: number, zone: string): ItemStatistics['itemActivity'] {
  const sql = `SELECT createTime / ${QUARTER_HOUR} AS time, count(*) AS count FROM messages
    WHERE channel = ? GROUP BY time ORDER BY time`;
  // The groups come in order of time and a Map keeps the order of insertion, so the days ascend. A
  // day without messages is missing, not 0.
  const days = new Map<string, number>();
  for (const { time, count } of db.all<{ time: number; count: number }>(sql, channelOf(itemCode, 0, EVERYBODY))) {
    const date = writeLocalTime(time * QUARTER_HOUR, zone).slice(0, 10);
    // Several quarter hours fall on one date: 3 messages at 10:00 and 2 at 10:15 make 5.
    days.set(date, (days.get(date) ?? 0) + count);
  }
  return [...days].map(([date, value]) => ({ date, value }));
}

function listTimes(db: Database, itemCode: number): CountedBooking[] {
  const sql = 'SELECT * FROM bookings WHERE itemCode = ? AND bookingType = 0';
  // One booking can give several entries, or none, all for its own user.
  const times = db.all<BookingRow>(sql, itemCode).flatMap((booking) =>
    begunOccurrences(booking, seconds()).map(({ fromDate, toDate }) => ({
      userCode: booking.userCode,
      fromDate: writeLocalTime(fromDate, booking.timezone),
      toDate: writeLocalTime(toDate, booking.timezone),
    })),
  );
  // Sorted only now, since the occurrences of one series can lie between those of other bookings.
  // The local times are compared as text.
  return times.sort((one, other) => (one.fromDate < other.fromDate ? -1 : 1));
}

const EXPENSES = 'SELECT * FROM costs WHERE itemCode = ? AND costType = 1 ORDER BY valuta, costsCode';
const RECURRING = 'SELECT * FROM costIntervals WHERE itemCode = ? AND costType = 1 ORDER BY valuta, costsIntervalCode';

/** Payments between members cost nobody anything. What recurs is still to come, with its next date. */
function listCosts(
  db: Database,
  itemCode: number,
  zone: string,
): Pick<ItemStatistics, 'itemTotalCosts' | 'itemTotalFutureCosts'> {
  const costs = db.all<CostRow>(EXPENSES, itemCode);
  // A cost that is due this very second counts as paid.
  const isPaid = ({ valuta }: CostRow): boolean => valuta <= seconds();
  // Single costs with a later date come first, then all recurring ones; the two groups aren't
  // merged by date.
  const coming = [...costs.filter((cost) => !isPaid(cost)), ...db.all<CostRow>(RECURRING, itemCode)];
  return {
    itemTotalCosts: costs.filter(isPaid).map(({ userCode, valuta, value, savings, split }) => ({
      userCode,
      date: writeLocalTime(valuta, zone).slice(0, 10),
      value,
      savings: savings ? 1 : 0,
      split: JSON.parse(split),
    })),
    itemTotalFutureCosts: coming.map(({ userCode, value, info }) => ({ userCode, value, info })),
  };
}
