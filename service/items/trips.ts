import { toUnits } from '../../src/core/distance.ts';
import { Refused } from '../calls.ts';
import { ADDED, CHANGED } from '../chat/cards.ts';
import { DAY, type Database, seconds } from '../database.ts';
import { noteAdded } from '../events.ts';
import type { Login } from '../sessions.ts';
import { correctCounter, findReader, moveCounter, moveReader } from './counter.ts';
import { getMember, isFull, type Membership, memberItem, noteChange } from './item.ts';
import type { MovementRow } from './lists.ts';
import { getMovement, newMovement, reportMovement } from './movements.ts';

export interface TrackPoint {
  id: number;
  lat: number;
  lng: number;
}

/** The trip that is being recorded with an item. */
export function getTrip(db: Database, itemCode: number): MovementRow | undefined {
  return db.get<MovementRow>('SELECT * FROM movements WHERE itemCode = ? AND tracking = 1', itemCode);
}

/** What a member sees of it. Of one that has been silent for a day, only its driver knows whether it goes on. */
export function getShownTrip(db: Database, itemCode: number, userCode: number): MovementRow | undefined {
  const trip = getTrip(db, itemCode);
  return trip && (trip.userCode === userCode || !isSilent(trip)) ? trip : undefined;
}

function isSilent({ pointTime }: MovementRow, time = seconds()): boolean {
  return pointTime < time - DAY;
}

/** The others hear that they can record trips again. */
export function hideSilentTrips(db: Database): void {
  const sql = `SELECT itemCode FROM movements JOIN items USING (itemCode)
    WHERE tracking = 1 AND pointTime < ? AND trackingRev < pointTime + ${DAY}`;
  for (const { itemCode } of db.all<{ itemCode: number }>(sql, seconds() - DAY)) {
    db.change((rev) => noteChange(db, itemCode, rev, 'tracking'));
  }
}

export function listTrack(db: Database, movementCode: number): Omit<TrackPoint, 'id'>[] {
  const sql = 'SELECT lat, lng FROM trackPoints WHERE movementCode = ? ORDER BY id';
  return db.all<TrackPoint>(sql, movementCode);
}

/** Begins to record a trip in this log-in, and answers its code. There is one at a time. */
export function startTrip(db: Database, membership: Membership, loginCode: number, start: TrackPoint): number {
  const { item, settings, member } = membership;
  if (!settings.hasMovement) throw new Refused();
  return db.change((rev) => {
    makeRoom(db, membership, loginCode);
    const trip = { ...newMovement(item, member.userCode), tracking: 1, distance: 0, info: '', loginCode };
    const split = JSON.stringify([member.userCode]);
    noteAdded(db, 'movements', member.userCode);
    const movementCode = db.insert('movements', { ...trip, split, pointTime: seconds() });
    addPoints(db, movementCode, [start]);
    noteChange(db, item.itemCode, rev, 'tracking');
    return movementCode;
  });
}

/**
 * There is one trip at a time. A log-in that begins another one has lost its own, or had no answer to its start; and
 * nobody waits for one that has been silent for a day.
 */
function makeRoom(db: Database, { item, member, isAnonymized }: Membership, loginCode: number): void {
  const running = getTrip(db, item.itemCode);
  if (!running) return;
  const isOwn = running.userCode === member.userCode;
  if (!(isOwn && running.loginCode === loginCode) && !isSilent(running)) {
    throw new Refused({ trackingAlreadyActive: [{ userCode: isAnonymized && !isOwn ? 0 : running.userCode }] });
  }
  keepTrip(db, running);
}

/** For how long the last points of a trip may come when it has ended. How far it went may be said later, too. */
const LATE = 60 * 60;

/**
 * What has been recorded of a trip since the last time. Whoever has left the item leaves his trips as they are. Answers
 * whether the trip goes on.
 */
export function continueTrip(
  db: Database,
  { userCode, loginCode }: Pick<Login, 'userCode' | 'loginCode'>,
  trip: { itemCode: number; movementCode: number; distance: number },
  points: readonly TrackPoint[],
): boolean {
  const sql = 'SELECT * FROM movements WHERE movementCode = ? AND itemCode = ? AND userCode = ?';
  const stored = db.get<MovementRow>(sql, trip.movementCode, trip.itemCode, userCode);
  const member = getMember(db, trip.itemCode, userCode);
  if (!stored || !member || !isFull(member)) return false;
  db.change((rev) => {
    if (stored.tracking || !isTooLate(stored)) {
      addOwnPoints(db, trip.movementCode, points);
      noteChange(db, trip.itemCode, rev, stored.tracking === 1 ? 'track' : 'movement');
    }
    if (stored.tracking === 1) {
      const change = 'UPDATE movements SET distance = ?, loginCode = ?, pointTime = ? WHERE movementCode = ?';
      db.run(change, trip.distance, loginCode, seconds(), trip.movementCode);
    } else {
      finishTrip(db, memberItem(db, trip.itemCode, member), trip.movementCode, trip.distance, true);
    }
  });
  return stored.tracking === 1;
}

/** Items that travel together send all points, also those from before this one came along. */
function addOwnPoints(db: Database, movementCode: number, points: readonly TrackPoint[]): void {
  const start = db.get<{ id: number }>('SELECT min(id) AS id FROM trackPoints WHERE movementCode = ?', movementCode);
  addPoints(
    db,
    movementCode,
    points.filter(({ id }) => id >= (start?.id ?? 0)),
  );
}

/** A trip that ended without its driver, since nobody had heard of it for a day, is still as long as he says. */
function isTooLate(ended: MovementRow): boolean {
  return ended.createTime < seconds() - LATE && !isSilent(ended, ended.createTime);
}

/**
 * Ends a trip and keeps it as an entry, or drops it. The device that ends it may know less of it than the one that has
 * recorded it, so the longer way counts. Where none is known yet, the entry waits for it.
 */
export function finishTrip(
  db: Database,
  membership: Membership,
  movementCode: number,
  kilometres: number,
  isKept: boolean,
): void {
  const { item, settings, member } = membership;
  const trip = getMovement(db, item.itemCode, movementCode);
  if (trip?.userCode !== member.userCode) return;
  if (!trip.tracking) {
    if (isKept) lengthenEntry(db, membership, trip, kilometres);
    return;
  }
  if (!isKept) {
    discardTrip(db, trip);
    return;
  }
  const distance = toUnits(Math.max(kilometres, trip.distance), settings.valueMovementUnit);
  if (distance <= 0) {
    db.change((rev) => {
      db.run('UPDATE movements SET tracking = 2 WHERE movementCode = ?', movementCode);
      // Whoever reads the meter from now on enters this way, too.
      if (settings.hasMovementCounter && trip.tracking === 1) moveCounter(db, item.itemCode, movementCode, 0);
      noteChange(db, item.itemCode, rev, 'tracking');
    });
    return;
  }
  if (isEnteredByHand(db, trip, distance)) return;
  // Its price is today's, as its driver has seen it at the end.
  const { splitReceiver, costsPer, createTime } = newMovement(item, member.userCode);
  db.change((rev) => {
    noteChange(db, item.itemCode, rev, 'tracking');
    reportMovement(db, membership, ADDED, undefined, () => {
      const sql = `UPDATE movements SET tracking = 0, distance = ?, recordedDistance = ?, splitReceiver = ?,
        costsPer = ?, createTime = ?, modifyTime = ? WHERE movementCode = ?`;
      db.run(sql, distance, distance, splitReceiver, costsPer, createTime, createTime, movementCode);
      if (trip.counterBefore !== null) correctCounter(db, trip, distance);
      else if (settings.hasMovementCounter) moveCounter(db, item.itemCode, movementCode, distance);
      return movementCode;
    });
    giveBack(db, membership, trip, distance);
  });
}

/** What the service knows of a trip becomes its driver's entry. */
export function keepTrip(db: Database, { itemCode, userCode, movementCode, distance }: MovementRow): void {
  finishTrip(db, memberItem(db, itemCode, { userCode }), movementCode, distance, true);
}

/** Another device has ended the trip. A distance that its driver has corrected since stays. */
function lengthenEntry(db: Database, membership: Membership, entry: MovementRow, kilometres: number): void {
  const distance = toUnits(kilometres, membership.settings.valueMovementUnit);
  if (distance <= entry.distance || entry.distance !== entry.recordedDistance) return;
  if (isEnteredByHand(db, entry, distance - entry.distance)) return;
  reportMovement(db, membership, CHANGED, entry, () => {
    const sql = 'UPDATE movements SET distance = ?, recordedDistance = ? WHERE movementCode = ?';
    db.run(sql, distance, distance, entry.movementCode);
    correctCounter(db, entry, distance);
    return entry.movementCode;
  });
  giveBack(db, membership, entry, distance - entry.distance);
}

/** Somebody has read the meter since, and by that there was no further way than he has entered. */
function isEnteredByHand(db: Database, trip: MovementRow, missing: number): boolean {
  const reader = findReader(db, trip);
  return reader !== undefined && reader.distance <= missing;
}

/** Whoever has read the meter since has entered a way that wasn't his. */
function giveBack(db: Database, membership: Membership, trip: MovementRow, missing: number): void {
  const reader = findReader(db, trip);
  if (!reader) return;
  reportMovement(db, membership, CHANGED, reader, () => {
    moveReader(db, trip, missing);
    return reader.movementCode;
  });
}

/**
 * A client starts and knows nothing of a trip of its user. It is lost if this log-in has recorded it; another device may
 * be at it still, also when it has had no connection for days.
 */
export function discardLostTrip(db: Database, login: Login, itemCode: number, movementCode: number): void {
  const trip = getTrip(db, itemCode);
  if (trip?.movementCode !== movementCode || trip.userCode !== login.userCode) return;
  if (trip.loginCode === login.loginCode) {
    discardTrip(db, trip);
  } else {
    // Older clients believe it to be over.
    db.change((rev) => noteChange(db, itemCode, rev, 'tracking'));
  }
}

/** Nobody records the trips of a log-in that has ended. */
export function discardTripsOf(db: Database, { loginCode }: Login): void {
  const sql = 'SELECT * FROM movements WHERE loginCode = ? AND tracking = 1';
  for (const trip of db.all<MovementRow>(sql, loginCode)) discardTrip(db, trip);
}

/** Only while it is recorded: once it was saved, it is kept. */
function discardTrip(db: Database, { itemCode, movementCode }: MovementRow): void {
  const sql = 'DELETE FROM movements WHERE movementCode = ? AND tracking = 1';
  db.change((rev) => {
    if (db.run(sql, movementCode) > 0) noteChange(db, itemCode, rev, 'tracking');
  });
}

/** A point that comes twice is kept once. */
function addPoints(db: Database, movementCode: number, points: readonly TrackPoint[]): void {
  for (const { id, lat, lng } of points)
    db.run('REPLACE INTO trackPoints VALUES (?, ?, ?, ?)', movementCode, id, lat, lng);
}
