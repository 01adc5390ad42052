/*
 * Finds people whose name contains the searched text and tells roughly how far away they are.
 * findPeople reads, filters and sorts all candidates anew for each page; `find` cuts out the page
 * and records it as found by the one who asks. Places pass through toFound, which rounds them
 * before anything is derived from them.
 */
import { getDistanceFromLatLonInKm } from '../../src/core/distance.ts';
import type { FoundPerson } from '../../src/core/protocol.ts';
import type { User } from '../accounts.ts';
import { isReserved, rememberFound } from '../acquaintances.ts';
import { findCity } from '../address-places.ts';
import type { UserCall } from '../calls.ts';
import { readSearched, type Search, toComparable } from '../search.ts';

/** People by a part of their name, the nearest first. */
export default {
  mode: 'user',
  pageSize: 25,
  find: (call, skip, limit) => {
    const people = findPeople(call).slice(skip, skip + limit);
    // Only the people on this page are remembered, not all who matched.
    rememberFound(call.service.db, call.user.userCode, people);
    return people;
  },
} satisfies Search;

type Found = FoundPerson & Pick<User, 'userCode'>;

function findPeople({ params, user, service: { db } }: UserCall): Found[] {
  const searched = readSearched(params);
  // Every name contains the empty text, so without this line everybody would be found.
  if (!searched) return [];
  // flat() lets `ignore` be a single code or a list of them.
  const ignored = new Set([params.json('ignore')].flat().map(Number));
  const position = [params.number('pLat') ?? user.lat, params.number('pLng') ?? user.lng] as const;
  // Who was only invited has never agreed to be found.
  const sql = `SELECT * FROM users WHERE deleted = 0 AND invitedKey IS NULL AND name <> '' AND userCode <> ?
    ORDER BY userCode`;
  // Whoever has no distance counts as infinitely far and comes last. Between two of them Infinity
  // - Infinity is NaN, which is falsy just like 0, so the name decides.
  return db
    .all<User>(sql, user.userCode)
    .filter(({ userCode, name }) => toComparable(name).includes(searched) && !ignored.has(userCode))
    .filter(({ userCode }) => !isReserved(userCode))
    .map((person) => toFound(person, position))
    .sort(
      (one, other) => (one.distance ?? Infinity) - (other.distance ?? Infinity) || one.name.localeCompare(other.name),
    );
}

/** Degrees. Distances from many points would tell an exact place, however they are rounded. */
const GRID = 0.05;

function toFound(
  { userCode, name, picture, lat, lng }: User,
  [ownLat, ownLng]: readonly [number | null, number | null],
) {
  const person: Found = { userCode, name, picture, info: '' };
  if (lat === null || lng === null) return person;
  // 48.02 / 0.05 is 960.4, rounded to 960, which makes 48. City and distance must both come from
  // these values, not from the exact ones.
  const [roughLat, roughLng] = [lat, lng].map((degrees) => Math.round(degrees / GRID) * GRID) as [number, number];
  const city = findCity(roughLat, roughLng);
  const isKnown = ownLat !== null && ownLng !== null;
  const distance = isKnown ? Math.ceil(getDistanceFromLatLonInKm(ownLat, ownLng, roughLat, roughLng)) : undefined;
  return { ...person, city, info: city ?? '', distance };
}
