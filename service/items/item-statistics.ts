import type { StatisticsLine } from '../../src/core/protocol.ts';
import type { Database } from '../database.ts';
import type { Membership } from './item.ts';

const MEMBERS = `SELECT count(*) AS count FROM members
  WHERE itemCode = ? AND removed = 0 AND invitation_accepted = 1 AND request_accepted = 1`;
/** Without the times at which the item is blocked. */
const BOOKINGS = 'SELECT count(*) AS count FROM bookings WHERE itemCode = ? AND bookingType = 0';
const COSTS = 'SELECT count(*) AS count FROM costs WHERE itemCode = ?';

/** How much an item is used, in a few lines. */
export function describeUse(db: Database, { item, settings }: Membership): StatisticsLine[] {
  const line = (title: string, sql: string): StatisticsLine => ({
    title: `item.statistics.${title}`,
    info: String(db.get<{ count: number }>(sql, item.itemCode)!.count),
  });
  const lines = [line('item.userTotal', MEMBERS)];
  if (settings.hasBookings) lines.push(line('itemTotalBookings.total', BOOKINGS));
  if (settings.hasCosts) lines.push(line('itemTotalCosts.total', COSTS));
  return lines;
}
