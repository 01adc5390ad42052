/*
 * Builds what a sync tells a client about its user and the people around him. Both entry functions
 * compare revisions with the request's since and answer an empty list when nothing is newer. A
 * change of settings or position counts by settingsRev, so it renews the user's own entry but not
 * the list of people.
 */
import type { Flag, SyncEntry, Tenant, UserConfig, UserEntry } from '../src/core/protocol.ts';
import { getUser, type User } from './accounts.ts';
import type { Database } from './database.ts';
import { haveGroupsChanged, listGroups } from './items/groups.ts';
import type { SyncRequest } from './sync-subject.ts';
import { utcTime } from './times.ts';

/** What a user may set, and to what. Without a value, the client decides by the device. */
export const userSettings: Record<string, (string | number)[]> = {
  inAppNotification: [0, 1],
  inAppNotificationSound: [0, 1],
  locationTracking: [0, 1],
  demo: [0, 1],
  promo: [0, 1],
  business: [0, 1],
  formatDate: ['dd.MM.yy', 'dd/MM/yy', 'M/d/yy'],
  formatTime: ['HH:mm', 'h:mm a'],
};

/**
 * Holds for a setting that isn't stored. The two formats have no default, so they are missing
 * until the user chooses.
 */
const DEFAULTS = {
  inAppNotification: 1 as Flag,
  inAppNotificationSound: 1 as Flag,
  locationTracking: 1 as Flag,
  demo: 1 as Flag,
  promo: 0 as Flag,
  business: 0 as Flag,
};

/**
 * The later spread wins: stored settings of {"promo":1} give promo 1, while {} leaves it at 0. A
 * position needs both coordinates; they are compared with null, so that a 0 counts as one.
 */
export function userConfig(user: User): UserConfig {
  return {
    userCode: user.userCode,
    name: user.name,
    email: user.email ?? '',
    picture: user.picture,
    joinTime: utcTime(user.joinTime),
    objectDirty: true,
    superUser: user.superUser === 1,
    guiStyle: 0,
    toolbarDocked: 'top',
    p: user.lat === null || user.lng === null ? null : [user.lat, user.lng],
    mandant: tenantOf(user),
    ...DEFAULTS,
    ...JSON.parse(user.settings),
  };
}

/** Everybody belongs to the service's own organisation. */
function tenantOf({ tenantAdmin }: User): Tenant {
  return { isKorvalta: true, isMandantAdmin: tenantAdmin === 1 };
}

/** The user's own settings: always whole. */
export function userConfigEntry(db: Database, { userCode, since }: SyncRequest): SyncEntry[] {
  const user = getUser(db, userCode)!;
  // With rev 12 and settingsRev 15, a client at 14 gets the entry and one at 15 doesn't.
  return Math.max(user.rev, user.settingsRev) > since ? [{ code: 0, object: userConfig(user) }] : [];
}

/** The people whom the user has to do with, where somebody's name or picture has changed, and always all groups. */
export function usersEntry(db: Database, request: SyncRequest): SyncEntry[] {
  const { userCode, since } = request;
  // The acquaintance's own revision counts, too: somebody met at 20 is sent to a client at 10,
  // even if his user row is still at 5.
  const sql = `SELECT users.* FROM acquaintances JOIN users ON users.userCode = otherCode
    WHERE acquaintances.userCode = ? AND max(users.rev, acquaintances.rev) > ?`;
  const self = getUser(db, userCode)!;
  const others = db.all<User>(sql, userCode, since);
  const changed = self.rev > since ? [self, ...others] : others;
  // A first sync, with since at 0, gets the entry even when there is nobody to list.
  if (since > 0 && changed.length === 0 && !haveGroupsChanged(db, request)) return [];
  const userGroups = listGroups(db, userCode, self.tenantAdmin === 1);
  return [{ code: 2, object: { modifiedObjects: changed.map(userEntry), deletedObjects: [], userGroups } }];
}

/**
 * Deleted people travel among the modified ones, marked by the flag; deletedObjects stays empty.
 */
function userEntry({ userCode, name, picture, deleted }: User): UserEntry {
  return { userCode, name, picture, online: 0, deleted: deleted === 1 ? 1 : 0, objectDirty: true };
}
