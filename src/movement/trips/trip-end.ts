import { lookup } from '../../base/registry.ts';
import { App } from '../../core/app.ts';
import { fireTrackingRunning } from '../../core/trip-signals.ts';
import type { ClientAnswer } from '../../net/request.ts';
import { unsentTrips } from '../../net/unsent-trips.ts';
import { isHeard } from './late-trips.ts';
import { removeStoredRun } from './stored-run.ts';
import { findItem, findTravelling, type Track, toKilometres } from './track.ts';
import { logTrip } from './trip-log.ts';
import type { TripRecorder } from './trip-recorder.ts';
import { sendEnd } from './trip-requests.ts';

interface EndOptions {
  /** As an entry; otherwise the trip is gone. */
  isKept?: boolean;
  /** Whoever ends it asks for the news, and tells the user when there is no connection. */
  isSilent?: boolean;
}

/** Ends trips of one run. The service gets the last points with the end, in any order. */
export function endTrips(
  recorder: TripRecorder,
  tracks: readonly Track[],
  { isKept = false, isSilent }: EndOptions = {},
) {
  const itemCodes = tracks.map(({ itemCode }) => itemCode);
  logTrip('_stopItemTracking', `Options: ${isKept ? '["movement"]' : '[]'} Items: `, itemCodes);
  keepUntilKnown(recorder, tracks, !isKept);
  leave(recorder, tracks);
  let open = tracks.length;
  if (open === 0) recorder.reset();
  const onAnswer = (track: Track, answer: ClientAnswer): void => {
    if (isHeard(answer)) unsentTrips.confirm(track.movementCode, { isEnded: true });
    if (--open > 0) return;
    if (isSilent) forgetTrips(recorder, tracks);
    else refreshTree(() => forgetTrips(recorder, tracks));
  };
  for (const [taskIndex, track] of tracks.entries()) {
    if (isSilent && !App.config.hasConnection) onAnswer(track, { success: false, noAnswer: true });
    else sendEnd(track, isKept, taskIndex, (answer) => onAnswer(track, answer));
  }
}

/** For a log-out: nobody is there any more to whom an answer would matter, and nothing is kept. */
export function abortTrips(recorder: TripRecorder): void {
  const tracks = recorder.getRunning();
  leave(recorder, tracks);
  for (const [taskIndex, track] of tracks.entries()) sendEnd(track, false, taskIndex);
  // A start that is confirmed later begins nothing.
  recorder.tracks.clear();
  removeStoredRun();
  recorder.reset();
  for (const track of tracks) findItem(track)?.stopTracking();
}

/** The log-in has ended without the user's will. The device keeps his trips, and the next log-in offers to go on. */
export function interruptTrips(recorder: TripRecorder): void {
  const tracks = recorder.getRunning();
  if (tracks.length > 0) recorder.store();
  recorder.tracks.clear();
  recorder.reset();
  for (const track of tracks) findItem(track)?.stopTracking();
}

function keepUntilKnown(recorder: TripRecorder, tracks: readonly Track[], isDropped: boolean): void {
  const points = isDropped ? [] : recorder.getUnsentPoints();
  for (const track of tracks) {
    const { itemCode, movementCode } = track;
    unsentTrips.add({ itemCode, movementCode, distance: toKilometres(track), points, isDropped });
  }
}

/** They take no part in what is recorded from now on. */
function leave(recorder: TripRecorder, tracks: readonly Track[]): void {
  for (const track of tracks) {
    track.running = false;
    findTravelling(track)?.beforeStopTracking();
  }
  recorder.submitTracks(tracks, (success) => {
    if (success) for (const { movementCode } of tracks) unsentTrips.confirm(movementCode, { points: [] });
  });
  recorder.store();
  if (recorder.getRunning().length === 0) recorder.trackingStory.running = false;
}

/** Each end looks after its own items: the next one may have begun meanwhile. */
export function forgetTrips(recorder: TripRecorder, tracks: readonly Track[]): void {
  for (const track of tracks) {
    if (!recorder.has(track)) continue;
    recorder.tracks.delete(String(track.itemCode));
    findTravelling(track)?.stopTracking();
  }
  if (recorder.isNeeded) {
    // With other items than before
    if (recorder.trackingStory.running) fireTrackingRunning();
    return;
  }
  removeStoredRun();
  recorder.reset();
}

function refreshTree(callbackFunction: () => void): void {
  lookup('TreeStore').synchronize({ url: 'treeData', params: { renewSessionId: true }, callbackFunction });
}
