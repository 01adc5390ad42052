import { getDistanceFromLatLonInKm } from '../../src/core/distance.ts';
import type { FoundItem } from '../../src/core/protocol.ts';
import type { User } from '../accounts.ts';
import type { UserCall } from '../calls.ts';
import type { Database } from '../database.ts';
import { readSearched, type Search, toComparable } from '../search.ts';
import type { Position } from './input.ts';
import { IS_FULL, type ItemRow, isBanned, settingsOf } from './item.ts';
import { isReleased, previewItem } from './preview.ts';
import { type ItemSettings, priceOf } from './settings.ts';

interface Candidate {
  item: ItemRow;
  settings: ItemSettings;
  /** Kilometres; infinitely far when one of the two places isn't known. */
  distance: number;
}

const EVERYWHERE = -1;

/** Things that strangers share, or wish to share, the nearest first. Each can be found as far away as its owner wants. */
export function searchPublicItems(mode: 'item' | 'wish'): Search {
  return {
    mode,
    pageSize: 25,
    find: (call, skip, limit) =>
      findCandidates(call, mode === 'wish')
        .slice(skip, skip + limit)
        .map((candidate) => toFoundItem(call, candidate)),
    tell: ({ user, service: { db } }) => ({ roughPosition: guessPlace(db, user) }),
  };
}

function findCandidates({ params, user, service: { db } }: UserCall, isWish: boolean): Candidate[] {
  const words = readSearched(params).split(/\s+/).filter(Boolean);
  const [lat, lng] = [params.number('pLat'), params.number('pLng')];
  const place = lat === undefined || lng === undefined ? guessPlace(db, user) : { lat, lng };
  return db
    .all<ItemRow>("SELECT * FROM items WHERE json_extract(config, '$.isPublic') <> 0")
    .map((item) => ({ item, settings: settingsOf(item), distance: getDistance(item, place) }))
    .filter(({ settings }) => isReleased(settings) && (settings.isWish === 1) === isWish)
    .filter(({ settings: { isPublic }, distance }) => isPublic === EVERYWHERE || distance <= isPublic)
    .filter(({ item: { name, info }, settings: { itemTags } }) => {
      const searched = toComparable([name, info, ...itemTags].join(' '));
      return words.every((word) => searched.includes(word));
    })
    .filter(({ item }) => !isBanned(db, item.itemCode, user))
    .sort((one, other) => compare(one.distance, other.distance) || other.item.itemCode - one.item.itemCode);
}

export function getDistance({ lat, lng }: Pick<ItemRow, 'lat' | 'lng'>, place?: Position): number {
  if (lat === null || lng === null || !place) return Number.POSITIVE_INFINITY;
  return getDistanceFromLatLonInKm(place.lat, place.lng, lat, lng);
}

/** Infinite ones have no difference. */
const compare = (one: number, other: number): number => (one === other ? 0 : one - other);

function toFoundItem({ user, service: { db } }: UserCall, { item, settings }: Candidate): FoundItem {
  const { valueCurrency, valueMovementUnit, wishPrice, wishPersons, hasMovement } = settings;
  return {
    ...previewItem(db, item.itemCode, user),
    valuePricePer: settings.hasPricePer ? 1 : 0,
    valueCurrency,
    valuePricePerHour: priceOf(settings, 'valuePricePerHour'),
    // A car that has become a flat keeps the price of its trips, which nobody makes any more.
    valuePricePerDistance: hasMovement ? priceOf(settings, 'valuePricePerDistance') : 0,
    valueMovementUnit,
    wishPrice,
    wishPersons,
  };
}

/** Where the user was last or, when he has never told, where something is that he shares. */
export function guessPlace(db: Database, { userCode, lat, lng }: User): Position | undefined {
  if (lat !== null && lng !== null) return { lat, lng };
  const sql = `SELECT lat, lng FROM items JOIN members USING (itemCode)
    WHERE members.userCode = ? AND ${IS_FULL} AND lat IS NOT NULL
    ORDER BY locationRev DESC LIMIT 1`;
  return db.get<Position>(sql, userCode);
}
