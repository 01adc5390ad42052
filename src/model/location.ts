import { type DataOf, DataRecord, dateField, numberField, textField } from '../base/record.ts';
import type { ItemPosition } from '../core/protocol.ts';
import { readServerTime } from '../core/server-time.ts';

const locationFields = {
  userCode: textField(),
  lat: numberField(),
  lng: numberField(),
  createTime: dateField(readServerTime),
};

/** A place where an item was left. The history has the place in `latLng`. */
export class LocationModel extends DataRecord<DataOf<typeof locationFields> & { latLng?: ItemPosition }> {
  static override readonly fields = locationFields;
}

/** A latitude and a longitude, read as maps do. */
export class Position {
  constructor(
    private latitude: number,
    private longitude: number,
  ) {}

  lat(): number {
    return this.latitude;
  }

  lng(): number {
    return this.longitude;
  }
}

/** Kilometres */
export const EARTH_RADIUS = 6371;
export const toRadians = (degrees: number): number => (degrees * Math.PI) / 180;

export function getDistanceFromLatLonInKm(lat1: number, lng1: number, lat2: number, lng2: number): number {
  const halfChord =
    Math.sin(toRadians(lat2 - lat1) / 2) ** 2 +
    Math.cos(toRadians(lat1)) * Math.cos(toRadians(lat2)) * Math.sin(toRadians(lng2 - lng1) / 2) ** 2;
  return 2 * EARTH_RADIUS * Math.asin(Math.min(1, Math.sqrt(halfChord)));
}
