/*
 * Gives super users a list of items by their activity, 100 to a page. One query finds the item
 * codes, narrowed by the `users` parameter, and a second loads the items for a list of codes,
 * passed as one JSON text. toRow turns each item into the row that is sent and reads further
 * counts from the database for it.
 */
import type { ItemActivityRow } from '../../src/core/protocol.ts';
import type { UserCall } from '../calls.ts';
import { previewItem } from '../items/preview.ts';
import { inFoundOrder, readCodes, type Search } from '../search.ts';
import { type ActiveItem, findActiveItems, listActiveItems } from '../statistics/item-activity.ts';
import { utcTime } from '../times.ts';

/** All items, or those that some people share, by when they were last used. */
export default {
  mode: 'itemActivity',
  isForSuperUsers: true,
  pageSize: 100,
  ...inFoundOrder(
    (call) => findActiveItems(call.service.db, readCodes(call, 'users')),
    (call, codes) => listActiveItems(call.service.db, JSON.stringify(codes)).map((item) => toRow(call, item)),
    (row) => row.ITEM_CD,
  ),
} satisfies Search;

function toRow({ user, service: { db } }: UserCall, item: ActiveItem): ItemActivityRow {
  const { itemCode } = item;
  // Table and condition become part of the SQL text, so pass only literals here; the item code is
  // bound. count(*) gives a row even when nothing matches, which is why `!` holds. Each call is a
  // query of its own, six for a row.
  const count = (table: string, condition = ''): number =>
    db.get<{ count: number }>(`SELECT count(*) AS count FROM ${table} WHERE itemCode = ? ${condition}`, itemCode)!
      .count;
  return {
    ITEM_CD: itemCode,
    ITEM_NAME: item.name,
    PICTURE_REFERENCE: item.picture ?? '',
    CREATE_TIME: utcTime(item.createTime),
    LAST_ACTIVITY: utcTime(item.lastActivity),
    VISIBILITY: item.isPublic,
    // Deleted ones are gone.
    STATUS: 0,
    APPROVED: item.isApproved,
    ACTIVITY: item.activities,
    USERS: item.members,
    BOOKINGS: count('bookings'),
    COSTS: count('costs'),
    LOCATIONS: count('places'),
    NOTES: count('notes'),
    MOVEMENTS: count('movements'),
    TRACKS: count('movements', 'AND movementCode IN (SELECT movementCode FROM trackPoints)'),
    itemData: previewItem(db, itemCode, user),
  };
}
