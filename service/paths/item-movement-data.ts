import type { MovementAnswer } from '../../src/core/protocol.ts';
import { saveOnce } from '../additions.ts';
import { Refused, type UserCall } from '../calls.ts';
import { readChangedFields, readFlag, readNumber, readPosition } from '../items/input.ts';
import { changeableItem, getMember, memberItem, refuseLocked } from '../items/item.ts';
import { addMovement, changeMovement, getMovement, type MovementForm, removeMovement } from '../items/movements.ts';
import { continueTrip, discardLostTrip, finishTrip, listTrack, startTrip, type TrackPoint } from '../items/trips.ts';
import { userPath } from '../path.ts';
import { explained } from '../refusals.ts';

/** How far items have been moved: entered by hand, or recorded on the way. */
export default userPath('itemMovementData', {
  insert: explained(insert, ({ lastReading }) => lastReading !== undefined),
  update,
  delete: remove,
  getTrack,
  startTracking,
  updateTracking,
  finishTracking,
});

function insert(call: UserCall): MovementAnswer {
  return save(call);
}

function update(call: UserCall): MovementAnswer {
  return save(call, readNumber(call.params.value('movementCode')));
}

/** What comes again is answered as before, also when the item is locked by now. */
function save(call: UserCall, movementCode?: number): MovementAnswer {
  const { params, user, service } = call;
  const { db } = service;
  const membership = memberItem(db, params.number('itemCode'), user);
  const { distance, reading, ...form } = readForm(call);
  // What was read says how far it was, once: by now the meter has moved on.
  const said = { ...form, ...(reading === undefined ? { distance } : { reading }) };
  const find = (code: number) => getMovement(db, membership.item.itemCode, code);
  saveOnce(call, params.value('insertId'), said, find, ({ changedFields }, known) => {
    refuseLocked(membership);
    const isRead = known === undefined || (readChangedFields({ changedFields })?.includes('reading') ?? true);
    const news = { ...form, distance, reading: isRead ? reading : undefined, changedFields };
    const code = known ?? movementCode;
    if (code === undefined) return addMovement(db, membership, news);
    changeMovement(db, membership, code, news);
    return code;
  });
  return { success: true };
}

function remove({ params, user, service: { db } }: UserCall): MovementAnswer {
  const membership = changeableItem(db, params.number('itemCode'), user);
  removeMovement(db, membership, readNumber(params.value('movementCode')));
  return { success: true };
}

function readForm({ params }: UserCall): MovementForm {
  return {
    distance: params.value('distance'),
    info: params.text('info'),
    split: params.json('split'),
    reading: params.value('reading'),
    counterChange: params.flag('counterChange'),
    changedFields: params.value('changedFields'),
  };
}

/** Where somebody has been is for those who may know who it was. */
function getTrack({ params, user, service: { db } }: UserCall): MovementAnswer {
  const { item, isAnonymized } = memberItem(db, params.number('itemCode'), user);
  const movement = getMovement(db, item.itemCode, readNumber(params.value('movementCode')));
  if (!movement) throw new Refused();
  const { movementCode, userCode } = movement;
  const isHidden = isAnonymized && userCode !== user.userCode && getMember(db, item.itemCode, userCode)?.admin !== 1;
  if (isHidden) throw new Refused();
  return { success: true, userCode, track: listTrack(db, movementCode) };
}

function startTracking({ params, user, login, service: { db } }: UserCall): MovementAnswer {
  const membership = changeableItem(db, params.number('itemCode'), user);
  const start = readPoint(params.json('track'));
  return { success: true, movementCode: startTrip(db, membership, login.loginCode, start) };
}

/** New points of all trips that the client records. It hears which of them are over. */
function updateTracking({ params, login, service: { db } }: UserCall): MovementAnswer {
  const trips = Object.entries((params.json('track') ?? {}) as Record<string, Record<string, unknown> | null>);
  const endedTrips = db.change(() => {
    const ended = trips.filter(([itemCode, trip]) => {
      const { movementCode, distance, tracking } = trip ?? {};
      const points = Array.isArray(tracking) ? tracking.map(readPoint) : [];
      const state = { movementCode: readNumber(movementCode), distance: readNumber(distance) };
      return !continueTrip(db, login, { itemCode: Number(itemCode), ...state }, points);
    });
    return ended.map(([itemCode]) => itemCode);
  });
  return { success: true, ...(endedTrips.length > 0 && { endedTrips }) };
}

/**
 * Also in an item that was locked meanwhile: nobody loses the trip that he is on. A client that has lost a trip doesn't
 * know its distance.
 */
function finishTracking({ params, user, login, service: { db } }: UserCall): MovementAnswer {
  const membership = memberItem(db, params.number('itemCode'), user);
  const movementCode = readNumber(params.value('movementCode'));
  const isKept = readFlag(params.value('save')) === 1;
  if (params.has('distance') || isKept) {
    finishTrip(db, membership, movementCode, readNumber(params.value('distance')), isKept);
  } else {
    discardLostTrip(db, login, membership.item.itemCode, movementCode);
  }
  return { success: true };
}

function readPoint(value: unknown): TrackPoint {
  return { id: Math.trunc(readNumber((value as TrackPoint | null)?.id)), ...readPosition(value) };
}
