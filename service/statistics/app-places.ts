import { setImmediate } from 'node:timers/promises';
import type { AppDataAnswer, ItemPlace, UserPlace } from '../../src/core/protocol.ts';
import type { Database } from '../database.ts';
import { utcTime } from '../times.ts';
import { type ActiveItem, listActiveItems } from './item-activity.ts';
import { type ActiveUser, findActiveUsers, listActiveUsers } from './user-activity.ts';

type Placed<T> = T & { lat: number; lng: number };

/** So many users are counted up at once: others are answered in between. */
const PORTION = 200;

/** Where users and items are, as far as that is known. */
export async function listPlaces(db: Database): Promise<NonNullable<AppDataAnswer['locations']>> {
  const codes = findActiveUsers(db);
  const users: ActiveUser[] = [];
  for (let start = 0; start < codes.length; start += PORTION) {
    users.push(...listActiveUsers(db, JSON.stringify(codes.slice(start, start + PORTION))));
    await setImmediate();
  }
  return {
    users: users.filter(isPlaced).map(toUserPlace),
    items: listActiveItems(db).filter(isPlaced).map(toItemPlace),
  };
}

function isPlaced<T extends { lat: number | null; lng: number | null }>(thing: T): thing is Placed<T> {
  return thing.lat !== null && thing.lng !== null;
}

function toUserPlace(user: Placed<ActiveUser>): UserPlace {
  return {
    USER_CD: user.userCode,
    NAME: user.name,
    LAT: user.lat,
    LNG: user.lng,
    JOIN_TIME: utcTime(user.joinTime),
    MODIFY_TIME: utcTime(user.lastActivity),
    ACTIVITIES: user.activities,
    ERRORS: user.errors,
    ALL_ITEMS: user.items,
    CREATE_ITEMS: user.ownItems,
  };
}

function toItemPlace(item: Placed<ActiveItem>): ItemPlace {
  return {
    USER_CD: item.userCode,
    ITEM_CD: item.itemCode,
    NAME: item.name,
    LAT: item.lat,
    LNG: item.lng,
    JOIN_TIME: utcTime(item.createTime),
    MODIFY_TIME: utcTime(item.lastActivity),
    ACTIVITIES: item.activities,
    USER_COUNT: item.members,
    PUBLIC: item.isPublic,
  };
}
