import { MILES } from './protocol.ts';

/** Kilometres */
export const EARTH_RADIUS = 6371;
export const toRadians = (degrees: number): number => (degrees * Math.PI) / 180;

export function getDistanceFromLatLonInKm(lat1: number, lng1: number, lat2: number, lng2: number): number {
  const halfChord =
    Math.sin(toRadians(lat2 - lat1) / 2) ** 2 +
    Math.cos(toRadians(lat1)) * Math.cos(toRadians(lat2)) * Math.sin(toRadians(lng2 - lng1) / 2) ** 2;
  return 2 * EARTH_RADIUS * Math.asin(Math.min(1, Math.sqrt(halfChord)));
}

const MILES_PER_KILOMETRE = 0.621371;

/** By an item's setting `valueMovementUnit`. What counts hours has kilometres beside them. */
export function unitsPerKilometre(movementUnit: number): number {
  return movementUnit === MILES ? MILES_PER_KILOMETRE : 1;
}

/** Kilometres in an item's unit, as its trips are kept. */
export function toUnits(kilometres: number, movementUnit: number): number {
  return Math.round(kilometres * unitsPerKilometre(movementUnit) * 100) / 100;
}

export function toMetres(amount: number, movementUnit: number): number {
  return (amount / unitsPerKilometre(movementUnit)) * 1000;
}
