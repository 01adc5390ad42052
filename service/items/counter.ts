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

/** An entry that has moved the meter. */
type MeteredRow = MovementRow & { counterBefore: number; counterAfter: number };

function isMetered(movement: MovementRow): movement is MeteredRow {
  return movement.counterBefore !== null && movement.counterAfter !== null;
}

/**
 * An entry goes another distance, or none. The meter goes along, and so do the trips that were recorded since: nobody has
 * looked at it for them. Where somebody has read it since, it stays.
 */
export function correctCounter(db: Database, movement: MovementRow, distance: number): void {
  if (!isMetered(movement)) return;
  const { recorded, reader, reading } = followCounter(db, movement);
  if (reader || reading !== readCounter(db, movement.itemCode)) return;
  const change = movement.counterBefore + distance - movement.counterAfter;
  moveEntries(db, [movement, ...recorded], change);
  setCounter(db, movement.itemCode, reading + change);
}

/** The entry of whoever has read the meter after another one, and so has entered all that was unknown until then. */
export function findReader(db: Database, movement: MovementRow): MeteredRow | undefined {
  return isMetered(movement) ? followCounter(db, movement).reader : undefined;
}

/** An entry turns out to go further than was known when the meter was read: the reader's way begins later. */
export function moveReader(db: Database, movement: MovementRow, change: number): void {
  if (!isMetered(movement)) return;
  const { recorded, reader } = followCounter(db, movement);
  if (!reader) return;
  moveEntries(db, [movement, ...recorded], change);
  const sql = 'UPDATE movements SET distance = ?, counterBefore = ? WHERE movementCode = ?';
  const { distance, counterBefore, movementCode } = reader;
  db.run(sql, toHundredths(distance - change), toHundredths(counterBefore + change), movementCode);
}

/** What has moved the meter on from where an entry has left it: recorded trips, until somebody has read it. */
function followCounter(db: Database, { itemCode, movementCode, counterAfter }: MeteredRow) {
  const sql = `SELECT *, EXISTS (SELECT 1 FROM trackPoints WHERE movementCode = movements.movementCode) AS hasTrack
    FROM movements WHERE itemCode = ? AND movementCode <> ? AND counterBefore >= ? ORDER BY counterBefore, movementCode`;
  const recorded: MeteredRow[] = [];
  let reading = counterAfter;
  for (const next of db.all<MeteredRow & { hasTrack: number }>(sql, itemCode, movementCode, counterAfter)) {
    // An administrator has set it.
    if (next.counterBefore !== reading) break;
    if (!next.hasTrack) return { recorded, reader: next, reading };
    recorded.push(next);
    reading = next.counterAfter;
  }
  return { recorded, reading };
}

/** The first one begins where it did. */
function moveEntries(db: Database, [first, ...others]: MeteredRow[], change: number): void {
  const sql = 'UPDATE movements SET counterBefore = ?, counterAfter = ? WHERE movementCode = ?';
  const move = ({ movementCode, counterAfter }: MeteredRow, before: number): void =>
    void db.run(sql, before, toHundredths(counterAfter + change), movementCode);
  if (first) move(first, first.counterBefore);
  for (const other of others) move(other, toHundredths(other.counterBefore + change));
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
