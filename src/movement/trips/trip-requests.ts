import type { Code } from '../../base/code.ts';
import { dispatch } from '../../base/registry.ts';
import type { MovementAnswer } from '../../core/protocol.ts';
import type { ClientAnswer } from '../../net/request.ts';
import { type Track, toKilometres } from './track.ts';

interface SentTrack extends Pick<Track, 'itemCode' | 'movementCode'> {
  distance: string;
  points: readonly object[];
}

/** Of all items together. The service reads no form of more than some megabytes. */
const MOST_POINTS = 2000;

/** Nobody waits for it. Many points go in portions; the callback hears when the service has them all. */
export function sendPoints(
  tracks: readonly SentTrack[],
  callback: (success: boolean, endedTrips?: readonly Code[]) => void,
): void {
  const portion = Math.ceil(MOST_POINTS / tracks.length);
  const entries = tracks.map(({ itemCode, movementCode, distance, points }) => {
    return [itemCode, { movementCode, distance, tracking: points.slice(0, portion) }];
  });
  const rest = tracks.map((track) => ({ ...track, points: track.points.slice(portion) }));
  dispatch({
    controller: 'controllerApp',
    action: 'send',
    url: 'itemMovementData',
    params: { action: 'updateTracking', track: JSON.stringify(Object.fromEntries(entries)) },
    backgroundRequest: true,
    callbackFunction: ({ success, endedTrips }: MovementAnswer) => {
      if (success && rest.some(({ points }) => points.length > 0)) sendPoints(rest, callback);
      else callback(success, endedTrips);
    },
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
