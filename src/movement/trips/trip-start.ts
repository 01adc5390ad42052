import type { Code } from '../../base/code.ts';
import { lookup } from '../../base/registry.ts';
import { alert } from '../../core/alert.ts';
import { tellFailure, tellNotSaved } from '../../core/failures.ts';
import type { MovementAnswer } from '../../core/protocol.ts';
import { text } from '../../core/texts.ts';
import { fireTrackingRunning } from '../../core/trip-signals.ts';
import { type ClientAnswer, isAnswered } from '../../net/request.ts';
import { hasLateTrip, sendLateTrips } from './late-trips.ts';
import { dropLostTrips } from './lost-trips.ts';
import { findItem, type Track, type TripPoint, toRequestPoint } from './track.ts';
import type { TripRecorder } from './trip-recorder.ts';

type StartAnswer = Pick<ClientAnswer & MovementAnswer, 'success' | 'movementCode'>;

/** Begins trips: alone, or along with the one that is running. */
export function startTrips(
  recorder: TripRecorder,
  itemCodes: readonly Code[],
  successCallback: Track['successCallback'],
) {
  const tracks = itemCodes.map((itemCode): Track => {
    return { itemCode, running: false, distance: 0, startIndex: 0, successCallback };
  });
  for (const track of tracks) recorder.tracks.set(String(track.itemCode), track);
  if (recorder.trackingStory.running) {
    for (const track of tracks) requestStart(recorder, track);
  } else if (!recorder.isWaiting) {
    recorder.reset();
    recorder.waitForFix((isFound) => onFirstFix(recorder, isFound));
  }
}

function onFirstFix(recorder: TripRecorder, isFound: boolean): void {
  const waiting = [...recorder.tracks.values()].filter(({ successCallback }) => successCallback);
  if (isFound) {
    for (const track of waiting) requestStart(recorder, track);
    return;
  }
  recorder.reset();
  for (const track of waiting) refuse(recorder, track);
}

function refuse(recorder: TripRecorder, track: Track): void {
  recorder.tracks.delete(String(track.itemCode));
  const item = findItem(track);
  // The refusal may have brought the trip that is running.
  if (!item?.isTracking()) item?.stopTracking();
  track.successCallback?.(false);
}

/**
 * It begins at the last point or, where the device can't be found, at the next one. A trip of before that the service
 * doesn't know whole would be lost with the start of the next trip.
 */
function requestStart(recorder: TripRecorder, track: Track): void {
  track.startIndex = recorder.trackingStory.trackHistory.length + (recorder.isLost ? 1 : 0);
  if (!hasLateTrip(track.itemCode)) {
    sendStart(recorder, track);
    return;
  }
  sendLateTrips(() => {
    if (!recorder.has(track)) return;
    if (!hasLateTrip(track.itemCode)) {
      sendStart(recorder, track);
      return;
    }
    tellNotSaved();
    recorder.endWait(() => complete(recorder, track, { success: false }));
  });
}

function sendStart(recorder: TripRecorder, track: Track): void {
  const id = track.startIndex - 1;
  const start = findStart(recorder, track);
  if (!start) return;
  lookup('TreeStore').synchronize({
    url: 'itemMovementData',
    params: { action: 'startTracking', itemCode: track.itemCode, track: JSON.stringify(toRequestPoint(start, id)) },
    // The service begins one trip, however often it is asked.
    requestCnt: 1,
    callbackFunction: (answer) => onAnswer(recorder, track, answer),
  });
}

/** Until the next point is there, which then takes its place, also for the service, it's the last one. */
function findStart({ trackingStory: { trackHistory } }: TripRecorder, { startIndex }: Track): TripPoint | undefined {
  return trackHistory[startIndex - 1] ?? trackHistory.at(-1);
}

function onAnswer(recorder: TripRecorder, track: Track, answer: ClientAnswer & MovementAnswer): void {
  if (!recorder.has(track)) return;
  lookup('TreeStore').synchronize({
    url: 'treeData',
    params: { renewSessionId: true },
    callbackFunction: () => {
      // The service may have begun what nobody records.
      if (!isAnswered(answer)) dropLostTrips(recorder, [track.itemCode]);
    },
  });
  recorder.endWait(() => {
    if (!answer.success && recorder.has(track)) tellRefusal(answer);
    complete(recorder, track, answer);
  });
}

function complete(recorder: TripRecorder, track: Track, answer: StartAnswer): void {
  if (!recorder.has(track)) return;
  const { success, movementCode } = answer;
  if (!success) {
    refuse(recorder, track);
    if (!recorder.isNeeded) recorder.reset();
    return;
  }
  const { successCallback } = track;
  const start = findStart(recorder, track);
  Object.assign(track, { running: true, movementCode, successCallback: undefined });
  if (start) findItem(track)?.startTracking(start.lat, start.lng, movementCode as Code);
  recorder.store();
  // Only now it's known which item is on its way.
  fireTrackingRunning();
  successCallback?.(true);
}

function tellRefusal(answer: ClientAnswer & MovementAnswer): void {
  const { trackingAlreadyActive } = answer;
  if (!trackingAlreadyActive) {
    tellFailure(answer, { isRepeatable: false });
    return;
  }
  const key = 'item.position.record.alreadyRunning';
  const name = lookup('TreeStore').getUser(trackingAlreadyActive[0]?.userCode)?.name || text('somebody');
  alert({ ui: 'decline', title: text(`${key}.title`), msg: text(`${key}.text`, [name]) });
}
