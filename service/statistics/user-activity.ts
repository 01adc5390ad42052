import type { Database } from '../database.ts';
import { IS_FULL } from '../items/item.ts';
import { IS_ACTIVITY, IS_CLIENT_ERROR, IS_SERVER_ERROR } from './kinds.ts';

/** What somebody with an account has done so far. */
export interface ActiveUser {
  userCode: number;
  name: string;
  picture: string | null;
  email: string;
  joinTime: number;
  lat: number | null;
  lng: number | null;
  activities: number;
  errors: number;
  lastActivity: number;
  /** Those that he shares, and those among them that are his own. */
  items: number;
  ownItems: number;
  /** As the client calls it: "app||phone||iOS". */
  device: string;
  clientVersion: string;
}

/** The service's own people do nothing. */
const IS_PERSON = 'users.emailKey IS NOT NULL AND users.deleted = 0 AND users.userCode > 10000';
const SUMS = `SELECT userCode, total(${IS_ACTIVITY}) AS activities, total(${IS_CLIENT_ERROR} OR ${IS_SERVER_ERROR}) AS errors,
  max(createTime) AS lastTime FROM events WHERE userCode IS NOT NULL GROUP BY userCode`;

/** Who was here last comes first. `codes`, as JSON: only these people. */
export function listActiveUsers(db: Database, codes: string | null = null): ActiveUser[] {
  const lastKnown = (column: string): string => `ifnull((SELECT ${column} FROM events
    WHERE events.userCode = users.userCode AND ${column} <> '' ORDER BY eventCode DESC LIMIT 1), '')`;
  const sql = `SELECT users.userCode, name, picture, email, joinTime, lat, lng,
      ifnull(activities, 0) AS activities, ifnull(errors, 0) AS errors,
      max(joinTime, ifnull(lastTime, 0)) AS lastActivity,
      (SELECT count(*) FROM members WHERE members.userCode = users.userCode AND ${IS_FULL}) AS items,
      (SELECT count(*) FROM items WHERE items.userCode = users.userCode) AS ownItems,
      ${lastKnown('device')} AS device, ${lastKnown('clientVersion')} AS clientVersion
    FROM users LEFT JOIN (${SUMS}) AS sums USING (userCode)
    WHERE ${IS_PERSON} AND (? IS NULL OR users.userCode IN (SELECT value FROM json_each(?)))
    ORDER BY lastActivity DESC, users.userCode DESC`;
  return db.all<ActiveUser>(sql, codes, codes);
}
