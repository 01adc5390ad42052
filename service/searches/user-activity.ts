/*
 * Gives super users a list of users by their activity, 100 to a page. One query finds the user
 * codes, a second loads the users for a list of them, and toRow shapes what is sent.
 */
import type { UserActivityRow } from '../../src/core/protocol.ts';
import { inFoundOrder, readCodes, type Search } from '../search.ts';
import { type ActiveUser, findActiveUsers, listActiveUsers } from '../statistics/user-activity.ts';
import { utcTime } from '../times.ts';

/** Everybody, or the users of an item, by when they were last here. */
export default {
  mode: 'userActivity',
  isForSuperUsers: true,
  pageSize: 100,
  ...inFoundOrder(
    (call) => findActiveUsers(call.service.db, readCodes(call, 'users')),
    ({ service: { db } }, codes) => listActiveUsers(db, JSON.stringify(codes)).map(toRow),
    (row) => row.USER_CD,
  ),
} satisfies Search;

function toRow(user: ActiveUser): UserActivityRow {
  // The last part is the system, all before it the device: 'A||B||C' gives 'A B' and 'C'. A text
  // without '||' counts as the system and leaves the device empty.
  const parts = user.device.split('||');
  return {
    USER_CD: user.userCode,
    USER_NAME: user.name,
    EMAIL: user.email,
    PICTURE_REFERENCE: user.picture ?? '',
    JOIN_TIME: utcTime(user.joinTime),
    LAST_ACTIVITY: utcTime(user.lastActivity),
    ACTIVITY: user.activities,
    ITEMS: user.items,
    TOTAL_ERRORS: user.errors,
    DEVICE: parts.slice(0, -1).join(' '),
    OS: parts.at(-1) ?? '',
    // No client tells.
    OS_VERSION: '',
    APPVERSION: user.clientVersion,
    LAT: user.lat ?? '',
    LNG: user.lng ?? '',
  };
}
