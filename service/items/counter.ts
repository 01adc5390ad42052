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
 * An entry that has moved the meter goes another distance, or none. The meter goes along as long as it stands where the
 * entry has left it: otherwise somebody has read it since.
 */
export function correctCounter(db: Database, movement: MovementRow, distance: number): void {
  const { itemCode, movementCode, counterBefore, counterAfter } = movement;
  if (counterBefore === null || readCounter(db, itemCode) !== counterAfter) return;
  const after = setCounter(db, itemCode, counterBefore + distance);
  db.run('UPDATE movements SET counterAfter = ? WHERE movementCode = ?', after, movementCode);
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
