import { Refused } from '../calls.ts';
import type { Database } from '../database.ts';
import { getItem, noteChange, settingsOf } from './item.ts';
import type { MovementRow } from './lists.ts';

/** How far an item went since its meter was read last, or since an entry that is corrected. */
export function distanceTo(db: Database, itemCode: number, reading: number, before?: MovementRow): number {
  const lastReading = before?.counterBefore ?? readCounter(db, itemCode);
  const distance = toHundredths(reading - lastReading);
  if (distance <= 0) throw new Refused({ lastReading });
  return distance;
}

/** The item's meter moves on with an entry, which remembers from where to where. */
export function moveCounter(db: Database, itemCode: number, movementCode: number, distance: number): void {
  const before = readCounter(db, itemCode);
  const sql = 'UPDATE movements SET counterBefore = ?, counterAfter = ? WHERE movementCode = ?';
  db.run(sql, before, setCounter(db, itemCode, before + distance), movementCode);
}

/**
 * An entry that has moved the meter goes another distance, or none. The meter goes along, and so do trips that were
 * recorded since: nobody has looked at it for them. Where somebody has read it since, it stays.
 */
export function correctCounter(db: Database, movement: MovementRow, distance: number): void {
  const { itemCode, movementCode, counterBefore, counterAfter } = movement;
  if (counterBefore === null || counterAfter === null) return;
  const since = 'itemCode = ? AND movementCode <> ? AND counterBefore >= ?';
  const later = db.all<MovementRow>(`SELECT * FROM movements WHERE ${since}`, itemCode, movementCode, counterAfter);
  const last = later.reduce((reading, trip) => reading + trip.distance, counterAfter);
  const isRead = later.some((trip) => trip.distance !== trip.recordedDistance);
  if (isRead || readCounter(db, itemCode) !== toHundredths(last)) return;
  const change = counterBefore + distance - counterAfter;
  const move = `UPDATE movements SET counterBefore = round(counterBefore + ?, 2), counterAfter = round(counterAfter + ?, 2)
    WHERE ${since}`;
  db.run(move, change, change, itemCode, movementCode, counterAfter);
  const after = toHundredths(counterAfter + change);
  db.run('UPDATE movements SET counterAfter = ? WHERE movementCode = ?', after, movementCode);
  setCounter(db, itemCode, last + change);
}

function readCounter(db: Database, itemCode: number): number {
  return settingsOf(getItem(db, itemCode)!).valueMovementCounter;
}

function setCounter(db: Database, itemCode: number, value: number): number {
  const reading = toHundredths(value);
  db.change((rev) => {
    const sql = "UPDATE items SET config = json_set(config, '$.valueMovementCounter', ?) WHERE itemCode = ?";
    db.run(sql, reading, itemCode);
    noteChange(db, itemCode, rev);
  });
  return reading;
}

function toHundredths(value: number): number {
  return Math.round(value * 100) / 100;
}
