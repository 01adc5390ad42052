import { toUnits } from '../../src/core/distance.ts';
import type { Database } from '../database.ts';
import { endBooking, hasBooking, isOwnUse } from './bookings.ts';
import { type Position, readNumber, readPosition } from './input.ts';
import type { Membership } from './item.ts';
import { addMovement, getMovement } from './movements.ts';
import { moveItem } from './places.ts';
import { finishTrip } from './trips.ts';

/** What a member has ticked when he is done with an item, as the dialog sends it. */
export interface EndOfUse {
  booking?: { c?: unknown };
  /**
   * A distance that was typed, in kilometres, with what the meter shows where that was typed; or a trip that was
   * recorded, in metres.
   */
  movement?: { c?: unknown; d?: unknown; reading?: unknown };
  position?: { latLng?: unknown };
}

/**
 * Nobody loses the trip that he is on, or pays for longer than he has used the item, whatever has become of it meanwhile.
 * What its meter shows by then belongs to his booking.
 */
export function isOnlyOwnUse(db: Database, membership: Membership, { booking, movement, position }: EndOfUse): boolean {
  if (position || (booking && !isOwnUse(db, membership, readNumber(booking.c)))) return false;
  if (!movement) return true;
  const recorded = readTrip(movement);
  if (recorded === undefined) return booking !== undefined;
  const { item, member } = membership;
  return getMovement(db, item.itemCode, recorded)?.userCode === member.userCode;
}

/** Carries out all of it or nothing. Answers the booking that has ended, else the trip that was added. */
export function endUse(db: Database, membership: Membership, { booking, movement, position }: EndOfUse) {
  const place: Position | undefined = position && readPosition(position.latLng);
  return db.change(() => {
    const movementCode = movement && keepMovement(db, membership, movement);
    if (place) moveItem(db, membership, place);
    const shareCode = booking && readNumber(booking.c);
    // Somebody may have deleted it meanwhile: its use has ended, and the rest is still to be kept.
    if (!shareCode || !hasBooking(db, membership.item.itemCode, shareCode)) return movementCode;
    return endBooking(db, membership, shareCode);
  });
}

type EndedTrip = NonNullable<EndOfUse['movement']>;

function readTrip({ c }: EndedTrip): number | undefined {
  return c === undefined || c === null ? undefined : readNumber(c);
}

function keepMovement(db: Database, membership: Membership, movement: EndedTrip): number | undefined {
  const { item, settings } = membership;
  const { d } = movement;
  const reading = movement.reading ?? undefined;
  const recorded = readTrip(movement);
  const kilometres = recorded === undefined ? readNumber(d) : readNumber(d) / 1000;
  if (recorded !== undefined) {
    finishTrip(db, membership, recorded, kilometres, true);
    if (getMovement(db, item.itemCode, recorded)) return recorded;
  }
  const distance = toUnits(kilometres, settings.valueMovementUnit);
  if (distance <= 0 && reading === undefined) return undefined;
  const counterChange = settings.hasMovementCounter === 1;
  return addMovement(db, membership, { distance, reading, info: '', split: undefined, counterChange });
}
