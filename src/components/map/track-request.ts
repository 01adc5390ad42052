/*
 * Turns the service's answer to a getTrack request into a Track, and hands it to a callback.
 */
import type { Code } from '../../base/code.ts';
import { dispatch } from '../../base/registry.ts';
import type { MovementAnswer } from '../../core/protocol.ts';
import type { TrackPoint } from '../../model/item-tracking.ts';

/** Where somebody went. */
export interface Track {
  movementCode?: Code;
  userCode?: Code;
  points: readonly TrackPoint[];
}

/** Asks the service for the line of a trip. */
export function requestTrack(
  trip: { itemCode?: Code; movementCode?: Code; backgroundRequest?: boolean },
  callback: (track?: Track) => void,
): void {
  const { itemCode, movementCode, backgroundRequest } = trip;
  dispatch({
    controller: 'controllerApp',
    action: 'send',
    url: 'itemMovementData',
    params: { action: 'getTrack', itemCode, movementCode },
    backgroundRequest,
    requestCnt: 1,
    // A failed request gives undefined, while a trip without points gives an empty list, so the
    // callback can tell them apart. The movementCode is that of the request.
    callbackFunction: ({ success, userCode, track = [] }: MovementAnswer) =>
      callback(success ? { movementCode, userCode, points: track } : undefined),
  });
}
