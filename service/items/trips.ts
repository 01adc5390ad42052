import type { Database } from '../database.ts';
import type { MovementRow } from './lists.ts';

export interface TrackPoint {
  lat: number;
  lng: number;
}

/** The trip that is being recorded with an item. */
export function getTrip(db: Database, itemCode: number): MovementRow | undefined {
  return db.get<MovementRow>('SELECT * FROM movements WHERE itemCode = ? AND tracking = 1', itemCode);
}

export function listTrack(db: Database, movementCode: number): TrackPoint[] {
  return db.all<TrackPoint>('SELECT lat, lng FROM trackPoints WHERE movementCode = ? ORDER BY id', movementCode);
}

/** Adds points to a track. A point that comes twice is kept once. */
export function addTrack(db: Database, movementCode: number, points: (TrackPoint & { id: number })[]): void {
  const sql = 'REPLACE INTO trackPoints VALUES (?, ?, ?, ?)';
  for (const { id, lat, lng } of points) db.run(sql, movementCode, id, lat, lng);
}
