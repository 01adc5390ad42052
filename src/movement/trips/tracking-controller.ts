import type { Code } from '../../base/code.ts';
import { DelayedTask } from '../../base/delayed-task.ts';
import { dispatch, lookup, register } from '../../base/registry.ts';
import { openMap } from '../../components/map/open-map.ts';
import { alert } from '../../core/alert.ts';
import { App } from '../../core/app.ts';
import { PermissionHelper } from '../../core/permissions.ts';
import { HIDDEN_TRIP } from '../../core/protocol.ts';
import { text } from '../../core/texts.ts';
import type { Item } from '../../model/item.ts';
import { sendLateTrips, sendLateTripsLater } from './late-trips.ts';
import { chooseTrip } from './running-trips.ts';
import { findItem, type Track } from './track.ts';
import { abortTrips, endTrips, forgetTrips, interruptTrips } from './trip-end.ts';
import { logTrip } from './trip-log.ts';
import { TripRecorder } from './trip-recorder.ts';
import { resumeTrips, showOnItems } from './trip-resume.ts';
import { startTrips } from './trip-start.ts';

declare module '../../base/registry.ts' {
  interface Controllers {
    controllerItemTracking: ItemTrackingController;
  }
}

interface StartOptions {
  /** Items that begin together, or join a running trip, share its way. */
  params: { itemCode: Code | Code[]; successCallback: (started: boolean) => void };
}

interface StopOptions {
  params: {
    /** A log-out: nothing is kept. */
    abortAll?: boolean;
    /** A log-in that the service has ended: its user can go on after the next one. */
    interruptAll?: boolean;
    itemCode?: Code;
    /** Asks nothing: the trip is kept when it names "movement". */
    silent?: string[];
  };
}

const PATIENCE = 5000;

/** Records the trips of the user's items while he travels with them. */
class ItemTrackingController {
  private readonly recorder = new TripRecorder();
  private isListening = false;

  /** Runs at every log-in. */
  initComponent(): void {
    this.recorder.reset();
    // A start reports its end; a log-in doesn't.
    if (!App.config.resuming) sendLateTrips();
    if (this.isListening) return;
    this.isListening = true;
    this.recorder.onEnded = (tracks) => this.onEnded(tracks);
    App.addListener({
      pause: () => this.onPause(),
      resume: () => this.onResume(),
      online: () => this.logEvent('online'),
      offline: () => this.logEvent('offline'),
      initializeServerDone: (success) => this.onServerInitialized(success),
    });
  }

  startTracking(options: StartOptions): void {
    const { itemCode, successCallback } = options.params;
    const isGranted = PermissionHelper.handleLocationPermission({
      callback: (granted) => (granted ? this.startTracking(options) : successCallback(false)),
    });
    if (isGranted) startTrips(this.recorder, [itemCode].flat(), successCallback);
  }

  /**
   * Ends the trip of one item, or all at a log-out. Without either, it shows what is being recorded. Answers whether
   * the trip was recorded here.
   */
  stopTracking({ params: { abortAll, interruptAll, itemCode, silent } }: StopOptions): boolean {
    if (abortAll) abortTrips(this.recorder);
    else if (interruptAll) interruptTrips(this.recorder);
    else if (itemCode === undefined) this.showRunningTrips();
    else return this.stopItem(itemCode, silent);
    return true;
  }

  /**
   * Whoever ends his trip as soon as he unlocks the phone ends the whole of it: the callback runs when the phone knows
   * again where it is, or doesn't find out soon.
   */
  catchUp(callback: () => void): void {
    if (!this.recorder.isLost) {
      callback();
      return;
    }
    const goOn = new DelayedTask(callback);
    goOn.delay(PATIENCE);
    this.recorder.track(() => goOn.pending && goOn.delay(0));
  }

  private stopItem(itemCode: Code, silent?: string[]): boolean {
    const { recorder } = this;
    const track = recorder.tracks.get(String(itemCode));
    if (!track) return false;
    const item = findItem(track);
    const hasMoved = recorder.trackingStory.trackHistory.length > track.startIndex;
    const isTold = silent !== undefined && !App.config.hasConnection;
    if (!track.running) item?.stopTracking();
    else if (!hasMoved) endTrips(recorder, [track], { isSilent: isTold });
    else if (silent) endTrips(recorder, [track], { isKept: silent.includes('movement'), isSilent: true });
    else if (item) lookup('itemOptions').showItemOptions({ item });
    return true;
  }

  /** Runs at every log-in, when the user's items are there. */
  resumTracking(): void {
    resumeTrips(this.recorder);
  }

  /** For developers */
  sendLogsToServer(): void {
    this.recorder.sendLog();
  }

  // -------------------------------------------------------------------------------------------------- showing trips

  private showRunningTrips(): void {
    const trips = this.recorder.getRunning().flatMap((track) => {
      const item = findItem(track);
      return item ? { item, distance: track.distance } : [];
    });
    const show = ({ itemCode }: Item): void => this.showTrackingMap({ itemCode: itemCode as Code });
    const [first, ...others] = trips;
    if (first && others.length === 0) show(first.item);
    else if (first) chooseTrip(trips, show);
  }

  /** Shows the trip that is being recorded with an item, or lets one begin. */
  showTrackingMap({ itemCode, callback }: { itemCode: Code; callback?: () => void }): void {
    const itemObject = lookup('TreeStore').getItem(itemCode);
    if (!itemObject) return;
    const { movementCode, status } = itemObject.tracking;
    if (!itemObject.isTracking() || this.recorder.tracks.has(String(itemCode))) {
      openMap({ itemObject, centerMap: true, tracking: true });
      callback?.();
    } else if (status === HIDDEN_TRIP) {
      alert({ ui: 'decline', title: text('item.tracking'), msg: text('item.tracking.foreign.unavailable.text') });
      callback?.();
    } else {
      dispatch({ controller: 'controllerMovement', action: 'showTrack', itemCode, movementCode, callback });
    }
  }

  // ------------------------------------------------------------------------------------------------- what happens to it

  private onServerInitialized(success: boolean): void {
    // Whoever keeps the page open neither starts nor resumes it again.
    if (!success) {
      sendLateTripsLater();
      return;
    }
    showOnItems(this.recorder);
    sendLateTrips();
  }

  /** Nobody drives on in the belief that his trip is recorded. */
  private onEnded(tracks: Track[]): void {
    forgetTrips(this.recorder, tracks);
    const key = 'item.position.recording.ended';
    for (const { name } of tracks.flatMap((track) => findItem(track) ?? [])) {
      alert({ force: true, ui: 'decline', title: text(`${key}.title`), msg: text(`${key}.text`, [name]) });
    }
  }

  private onPause(): void {
    if (this.logEvent('pause')) this.recorder.rest();
  }

  private onResume(): void {
    if (!this.logEvent('resume')) return;
    // Whoever has arrived may end his trip at once.
    this.recorder.track();
    this.recorder.submitLater();
  }

  /** Answers whether it matters. */
  private logEvent(name: string): boolean {
    const { running } = this.recorder.trackingStory;
    if (running) logTrip('_logAppEvents', `Got a ${name} event`);
    return running;
  }
}

register('controllerItemTracking', new ItemTrackingController());
