import { getDistanceFromLatLonInKm } from '../../src/core/distance.ts';
import type { FoundPerson } from '../../src/core/protocol.ts';
import type { User } from '../accounts.ts';
import { isReserved, rememberFound } from '../acquaintances.ts';
import type { UserCall } from '../calls.ts';
import { type Search, toComparable } from '../search.ts';

/** People by a part of their name, the nearest first. */
export default {
  mode: 'user',
  pageSize: 25,
  find: (call, skip, limit) => {
    const people = findPeople(call).slice(skip, skip + limit);
    rememberFound(call.service.db, call.user.userCode, people);
    return people;
  },
} satisfies Search;

type Found = FoundPerson & Pick<User, 'userCode'>;

function findPeople({ params, user, service: { db } }: UserCall): Found[] {
  const searched = toComparable(params.text('s').trim());
  if (!searched) return [];
  const ignored = new Set([params.json('ignore')].flat().map(Number));
  const position = [params.number('pLat') ?? user.lat, params.number('pLng') ?? user.lng] as const;
  const sql = "SELECT * FROM users WHERE deleted = 0 AND name <> '' AND userCode <> ? ORDER BY userCode";
  return db
    .all<User>(sql, user.userCode)
    .filter(({ userCode, name }) => toComparable(name).includes(searched) && !ignored.has(userCode))
    .filter(({ userCode }) => !isReserved(userCode))
    .map((person) => toFound(person, position))
    .sort(
      (one, other) => (one.distance ?? Infinity) - (other.distance ?? Infinity) || one.name.localeCompare(other.name),
    );
}

/** Whole kilometres don't tell where somebody lives. */
function toFound(
  { userCode, name, picture, lat, lng }: User,
  [ownLat, ownLng]: readonly [number | null, number | null],
) {
  const found: Found = { userCode, name, picture, info: '' };
  if (lat === null || lng === null || ownLat === null || ownLng === null) return found;
  return { ...found, distance: Math.ceil(getDistanceFromLatLonInKm(ownLat, ownLng, lat, lng)) };
}
