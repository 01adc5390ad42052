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
const IS_MEANT = `${IS_PERSON} AND (? IS NULL OR users.userCode IN (SELECT value FROM json_each(?)))`;

const ofUser = (what: string, condition: string): string =>
  `(SELECT ${what} FROM events WHERE events.userCode = users.userCode AND ${condition})`;
const last = (column: string, condition = 'true'): string =>
  ofUser(column, `${condition} ORDER BY eventCode DESC LIMIT 1`);
const LAST_ACTIVITY = `max(joinTime, ifnull(${last('createTime')}, 0)) AS lastActivity`;

/** Who was here last comes first. `codes`, as JSON: only these people. */
export function findActiveUsers(db: Database, codes: string | null = null): number[] {
  const sql = `SELECT userCode, ${LAST_ACTIVITY} FROM users WHERE ${IS_MEANT}
    ORDER BY lastActivity DESC, userCode DESC`;
  return db.all<{ userCode: number }>(sql, codes, codes).map(({ userCode }) => userCode);
}

/** `codes`, as JSON. In any order. */
export function listActiveUsers(db: Database, codes: string): ActiveUser[] {
  const lastKnown = (column: string): string => `ifnull(${last(column, `${column} <> ''`)}, '') AS ${column}`;
  const sql = `SELECT userCode, name, picture, email, joinTime, lat, lng, ${LAST_ACTIVITY},
      ${ofUser('count(*)', IS_ACTIVITY)} AS activities,
      ${ofUser('count(*)', `(${IS_CLIENT_ERROR} OR ${IS_SERVER_ERROR})`)} AS errors,
      (SELECT count(*) FROM members WHERE members.userCode = users.userCode AND ${IS_FULL}) AS items,
      (SELECT count(*) FROM items WHERE items.userCode = users.userCode) AS ownItems,
      ${lastKnown('device')}, ${lastKnown('clientVersion')}
    FROM users WHERE ${IS_MEANT}`;
  return db.all<ActiveUser>(sql, codes, codes);
}
