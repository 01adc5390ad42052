import { MOST_LETTERS } from '../../src/core/text-lengths.ts';
import { Refused } from '../calls.ts';
import { ADDED, type CardStatus, CHANGED, DELETED, movementCard } from '../chat/cards.ts';
import { postEvent } from '../chat/post.ts';
import { type Database, seconds } from '../database.ts';
import { noteAdded } from '../events.ts';
import { correctCounter, distanceTo, moveCounter } from './counter.ts';
import { isChanged, readNumber, readSharers, readText, withStored } from './input.ts';
import { type ItemRow, type Membership, noteChange, receiversOf, settingsOf } from './item.ts';
import type { MovementRow } from './lists.ts';
import { priceOf } from './settings.ts';
import { watchSums } from './settlement.ts';

/** A trip, or hours of a motor, as the form sends it. */
export interface MovementForm {
  distance: unknown;
  info: unknown;
  split: unknown;
  /** What the item's meter shows. It counts in place of the distance, which may follow from an older reading. */
  reading?: unknown;
  /** The distance was read from the meter, but the client says only how far it went. */
  counterChange?: boolean;
  changedFields?: unknown;
}

/** Where members are hidden from each other, an entry can be corrected for as long. */
const CORRECTION_TIME = 300;

export function addMovement(db: Database, membership: Membership, form: MovementForm): number {
  const { item, settings, member } = membership;
  if (!settings.hasMovement) throw new Refused();
  const movement = { ...readMovement(db, membership, form), ...newMovement(item, member.userCode) };
  return reportMovement(db, membership, ADDED, undefined, () => {
    noteAdded(db, 'movements', member.userCode);
    const movementCode = db.insert('movements', movement);
    if (isRead(form)) moveCounter(db, item.itemCode, movementCode, movement.distance);
    return movementCode;
  });
}

/** What it costs is decided by the day on which it was made. */
export function newMovement(item: ItemRow, userCode: number) {
  const settings = settingsOf(item);
  return {
    itemCode: item.itemCode,
    userCode,
    movementType: 0,
    splitReceiver: JSON.stringify(receiversOf(item, settings)),
    costsPer: priceOf(settings, 'valuePricePerDistance'),
    createTime: seconds(),
    modifyTime: seconds(),
  };
}

export function changeMovement(db: Database, membership: Membership, movementCode: number, form: MovementForm): void {
  const movement = findMovement(db, membership, movementCode);
  if (movement.userCode !== membership.member.userCode) throw new Refused();
  const stored = { distance: movement.distance, info: movement.info, split: JSON.parse(movement.split) };
  const changes = readMovement(db, membership, withStored(form, stored), movement);
  const isNewlyRead = isRead(form) && movement.counterBefore === null;
  if (!isNewlyRead && !isChanged(movement, changes)) return;
  reportMovement(db, membership, CHANGED, movement, () => {
    db.update('movements', { movementCode }, { ...changes, modifyTime: seconds() });
    if (isNewlyRead) moveCounter(db, membership.item.itemCode, movementCode, changes.distance);
    else correctCounter(db, movement, changes.distance);
    return movementCode;
  });
}

/** Deletes an entry. One that is gone already is deleted. */
export function removeMovement(db: Database, membership: Membership, movementCode: number): void {
  if (!getMovement(db, membership.item.itemCode, movementCode)) return;
  const movement = findMovement(db, membership, movementCode);
  if (movement.userCode !== membership.member.userCode && !membership.isAdmin) throw new Refused();
  reportMovement(db, membership, DELETED, undefined, () => {
    correctCounter(db, movement, 0);
    db.run('DELETE FROM movements WHERE movementCode = ?', movementCode);
    return movement;
  });
}

/** An entry, or a trip that is being recorded. */
export function getMovement(db: Database, itemCode: number, movementCode: number): MovementRow | undefined {
  const sql = 'SELECT * FROM movements WHERE movementCode = ? AND itemCode = ?';
  return db.get<MovementRow>(sql, movementCode, itemCode);
}

function findMovement(db: Database, { item, isAnonymized }: Membership, movementCode: number): MovementRow {
  const sql = 'SELECT * FROM movements WHERE movementCode = ? AND itemCode = ? AND movementType = 0 AND tracking = 0';
  const movement = db.get<MovementRow>(sql, movementCode, item.itemCode);
  if (!movement || (isAnonymized && movement.createTime < seconds() - CORRECTION_TIME)) throw new Refused();
  return movement;
}

function isRead({ reading, counterChange }: MovementForm): boolean {
  return reading !== undefined || counterChange === true;
}

function readMovement(db: Database, { item, member }: Membership, form: MovementForm, before?: MovementRow) {
  const stored = before ? (JSON.parse(before.split) as number[]) : [];
  const others = (): number[] => (stored.length > 0 ? stored : [member.userCode]);
  const { itemCode } = item;
  const isTyped = form.reading === undefined;
  const distance = isTyped ? readNumber(form.distance) : distanceTo(db, itemCode, readNumber(form.reading), before);
  if (distance <= 0) throw new Refused();
  const split = JSON.stringify(readSharers(db, itemCode, form.split, stored, others));
  return { distance, info: readText(form.info, MOST_LETTERS.recordInfo), split };
}

/** Makes a change and lets the members hear of it. `write` answers the trip's code, or the trip when it's gone. */
export function reportMovement(
  db: Database,
  { item: { itemCode }, member, isAdmin }: Membership,
  status: CardStatus,
  former: MovementRow | undefined,
  write: () => number | MovementRow,
): number {
  return db.change((rev) => {
    const changes = watchSums(db, itemCode);
    const written = write();
    noteChange(db, itemCode, rev, 'movement');
    const sql = 'SELECT * FROM movements WHERE movementCode = ?';
    const movement = typeof written === 'number' ? db.get<MovementRow>(sql, written)! : written;
    // A recorded trip may shorten another member's, too.
    const forUser = isAdmin && movement.userCode !== member.userCode ? movement.userCode : undefined;
    const { balance, distance } = changes();
    postEvent(db, itemCode, member.userCode, movementCard({ status, balance, forUser }, distance, movement, former));
    return movement.movementCode;
  });
}
