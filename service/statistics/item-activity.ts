import type { Database } from '../database.ts';
import { IS_FULL } from '../items/item.ts';

/** What has happened with an item so far. Everything that happens is told in its conversation. */
export interface ActiveItem {
  itemCode: number;
  /** The owner. */
  userCode: number;
  name: string;
  createTime: number;
  lat: number | null;
  lng: number | null;
  isPublic: number;
  isApproved: number;
  activities: number;
  lastActivity: number;
  members: number;
  picture: string | null;
}

const CHANNEL = 'channel = CAST(items.itemCode AS TEXT)';
const LAST_MESSAGE = `SELECT createTime FROM messages WHERE ${CHANNEL} ORDER BY chatCode DESC LIMIT 1`;
/** Others are the service's own. */
const IS_SHARED = 'items.itemCode > 1000';

/** The one that was used last comes first. `users`, as JSON: only what these people share. */
export function findActiveItems(db: Database, users: string | null = null): number[] {
  const sql = `SELECT itemCode, max(modifyTime, ifnull((${LAST_MESSAGE}), 0)) AS lastActivity FROM items
    WHERE ${IS_SHARED} AND (? IS NULL OR itemCode IN (SELECT itemCode FROM members
      WHERE removed = 0 AND userCode IN (SELECT value FROM json_each(?))))
    ORDER BY lastActivity DESC, itemCode DESC`;
  return db.all<{ itemCode: number }>(sql, users, users).map(({ itemCode }) => itemCode);
}

/** `codes`, as JSON: only these items. */
export function listActiveItems(db: Database, codes: string | null = null): ActiveItem[] {
  const sql = `SELECT itemCode, userCode, name, createTime, lat, lng,
      json_extract(config, '$.isPublic') AS isPublic, json_extract(config, '$.isApproved') AS isApproved,
      (SELECT count(*) FROM messages WHERE ${CHANNEL}) AS activities,
      max(modifyTime, ifnull((${LAST_MESSAGE}), 0)) AS lastActivity,
      (SELECT count(*) FROM members WHERE members.itemCode = items.itemCode AND ${IS_FULL}) AS members,
      (SELECT reference FROM itemPictures WHERE itemPictures.itemCode = items.itemCode
        ORDER BY displayPic DESC, pictureId LIMIT 1) AS picture
    FROM items WHERE ${IS_SHARED} AND (? IS NULL OR itemCode IN (SELECT value FROM json_each(?)))`;
  return db.all<ActiveItem>(sql, codes, codes);
}
