import { sameCode } from '../../base/code.ts';
import { lookup } from '../../base/registry.ts';
import { type AlertOptions, type Answer, alert, takeAnswer } from '../../core/alert.ts';
import { App } from '../../core/app.ts';
import { tellOffline } from '../../core/life-cycle.ts';
import { getStartOptions } from '../../core/local-config.ts';
import { PermissionHelper } from '../../core/permissions.ts';
import { text } from '../../core/texts.ts';
import { dropLostTrips } from './lost-trips.ts';
import { readStoredRun } from './stored-run.ts';
import { findItem, findTravelling } from './track.ts';
import { endTrips } from './trip-end.ts';
import { unlessLocked } from './trip-lock.ts';
import type { TripRecorder } from './trip-recorder.ts';

/**
 * For a log-in: the end of the page or of the log-in before may have cut a trip off. What another tab records isn't, also
 * when it has begun while the question was open.
 */
export function resumeTrips(recorder: TripRecorder): void {
  unlessLocked(() => offerToResume(recorder));
}

function offerToResume(recorder: TripRecorder): void {
  const stored = readStoredRun();
  const own = (lookup('TreeStore').getItemsRunningTracking(true) || []).map(({ itemCode }) => itemCode);
  const unknown = own.filter((itemCode) => !stored?.tracks[String(itemCode)]);
  dropLostTrips(recorder, unknown);
  if (!stored) return;
  const goOn = (isWanted: boolean): void => unlessLocked(() => (isWanted ? resume(recorder) : giveUp(recorder)));
  // Closed without an answer, it comes again with the next log-in.
  ask('item.position.recording.resume.text', (given) => {
    if (given === 'no') goOn(false);
    // Whoever refuses his position is asked whether to save the trip, since it can't be found.
    else PermissionHelper.handleLocationPermission({ callCallbackOnTrue: true, callback: () => goOn(true) });
  });
}

function ask(question: string, fn: (given: Answer) => void, onCreateCallback?: AlertOptions['onCreateCallback']): void {
  const title = text('item.tracking.record.overview.message.title');
  alert({ force: true, ui: 'decline', title, msg: text(question), onCreateCallback, returnFunction: { fn } });
}

/** Without a connection, the service hears of it later. */
function giveUp(recorder: TripRecorder): void {
  restore(recorder);
  // He is recorded no further, even if a pause drops the question.
  recorder.trackingStory.running = false;
  const isSilent = !App.config.hasConnection;
  const end = (): void => endTrips(recorder, recorder.getRunning(), { isSilent });
  for (const track of recorder.getRunning()) findTravelling(track)?.beforeStopTracking();
  // What has ended meanwhile stays as it is, and the user reads that it has.
  if (recorder.isNeeded && !isSilent) askForEnded(recorder, end);
  else end();
}

/** What a pause drops is asked again when the user is back. */
function askForEnded(recorder: TripRecorder, callback: () => void): void {
  let isAnswered = false;
  const onAnswer = (): void => {
    if (isAnswered) return;
    isAnswered = true;
    stopListening();
    callback();
  };
  const ask = (): void => {
    recorder.trackingStory.rollerSubmitEventTime = 0;
    recorder.submitTracks(recorder.getRunning(), onAnswer);
  };
  const stopListening = App.addListener('resume', ask);
  ask();
}

/** Another device may have ended them meanwhile: the service is asked before the user drives on. */
function resume(recorder: TripRecorder): void {
  restore(recorder);
  recorder.submit();
  if (recorder.isNeeded) searchAgain(recorder);
  else endTrips(recorder, []);
}

function searchAgain(recorder: TripRecorder): void {
  recorder.waitForFix((isFound) => {
    if (isFound) {
      recorder.endWait(() => {});
      return;
    }
    const { answer, onCreateCallback } = takeAnswer((isYes) => {
      if (isYes) save(recorder);
      else if (recorder.isNeeded) searchAgain(recorder);
    });
    ask('item.position.recording.resume.repeat.text', (given) => answer(given === 'yes'), onCreateCallback);
  });
}

function save(recorder: TripRecorder): void {
  const isOffline = !App.config.hasConnection;
  endTrips(recorder, recorder.getRunning(), { isKept: true, isSilent: isOffline });
  if (isOffline) tellOffline(text('item.tracking.record.stop.offline.trip'));
}

function restore(recorder: TripRecorder): void {
  const stored = readStoredRun();
  if (!stored) return;
  recorder.reset();
  recorder.trackingStory.running = true;
  recorder.trackingStory.trackHistory = stored.trackHistory;
  for (const [itemCode, track] of Object.entries(stored.tracks)) {
    if (findItem({ itemCode })) recorder.tracks.set(itemCode, { ...track, itemCode, running: true });
  }
  showOnItems(recorder);
  const last = stored.trackHistory.at(-1);
  if (getStartOptions().randomGeo && last) App.config.randomGeoLatestPoint = { lat: last.lat, lng: last.lng };
}

/** Items that are new in the tree know nothing of the way so far. Where another trip has begun, this one is over. */
export function showOnItems(recorder: TripRecorder): void {
  for (const track of recorder.getRunning()) {
    const { startIndex, distance, movementCode } = track;
    const tracking = findItem(track)?.tracking;
    if (!tracking || tracking.status === 'running') continue;
    if (tracking.active && !sameCode(tracking.movementCode, movementCode)) continue;
    const way = recorder.trackingStory.trackHistory.slice(Math.max(0, startIndex - 1));
    tracking.resume({ movementCode, distance, points: way.map(({ lat, lng }) => ({ lat, lng })) });
  }
}
