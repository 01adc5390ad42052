import type { Code } from '../../base/code.ts';
import { dispatch } from '../../base/registry.ts';
import type { MovementAnswer } from '../../core/protocol.ts';
import type { ClientAnswer } from '../../net/request.ts';
import { type Track, toKilometres } from './track.ts';

interface SentTrack extends Pick<Track, 'itemCode' | 'movementCode'> {
  distance: string;
  points: readonly object[];
}

/** Nobody waits for it. */
export function sendPoints(
  tracks: readonly SentTrack[],
  callback: (success: boolean, endedTrips?: readonly Code[]) => void,
): void {
  const entries = tracks.map(({ itemCode, movementCode, distance, points }) => {
    return [itemCode, { movementCode, distance, tracking: points }];
  });
  dispatch({
    controller: 'controllerApp',
    action: 'send',
    url: 'itemMovementData',
    params: { action: 'updateTracking', track: JSON.stringify(Object.fromEntries(entries)) },
    backgroundRequest: true,
    callbackFunction: ({ success, endedTrips }: MovementAnswer) => callback(success, endedTrips),
  });
}

/** Ends a trip: it is kept as an entry, or it is gone. */
export function sendEnd(
  track: Track,
  save: boolean,
  taskIndex: number,
  callbackFunction?: (answer: ClientAnswer) => void,
): void {
  const { itemCode, movementCode } = track;
  const trip = { itemCode, movementCode, distance: toKilometres(track), save, visible: false };
  dispatch({
    controller: 'controllerApp',
    action: 'send',
    url: 'itemMovementData',
    params: { action: 'finishTracking', ...trip, taskIndex, noSync: true },
    // The service ends it once, however often it is told.
    requestCnt: 1,
    callbackFunction,
  });
}
