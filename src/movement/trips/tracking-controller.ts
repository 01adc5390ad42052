import { type Code, sameCode } from '../../base/code.ts';
import { dispatch, lookup, register } from '../../base/registry.ts';
import { openMap } from '../../components/map/open-map.ts';
import { type Answer, alert, tellNotSaved } from '../../core/alert.ts';
import { App } from '../../core/app.ts';
import { getStartOptions } from '../../core/local-config.ts';
import { logError } from '../../core/log.ts';
import { PermissionHelper } from '../../core/permissions.ts';
import type { MovementAnswer } from '../../core/protocol.ts';
import { text } from '../../core/texts.ts';
import { fireTrackingRunning, fireTrackingStopped } from '../../core/trip-signals.ts';
import type { Item } from '../../model/item.ts';
import { type ClientAnswer, isAnswered } from '../../net/request.ts';
import { unsentTrips } from '../../net/unsent-trips.ts';
import { HIDDEN_TRIP } from '../tracking-row.ts';
import { FixWait } from './fix-wait.ts';
import { hasLateTrip, isHeard, sendLateTrips } from './late-trips.ts';
import { BackgroundPositions } from './position-source.ts';
import { chooseTrip } from './running-trips.ts';
import { readStoredRun, removeStoredRun } from './stored-run.ts';
import { findItem, type Track, toKilometres, toRequestPoint } from './track.ts';
import { logItemTracking, logTrip, sendTripLog } from './trip-log.ts';
import { sendEnd } from './trip-requests.ts';
import { TripRun } from './trip-run.ts';

declare module '../../base/registry.ts' {
  interface Controllers {
    controllerItemTracking: ItemTrackingController;
  }
}

interface StartOptions {
  params: { itemCode: Code | Code[]; successCallback: (started: boolean) => void };
}

interface StopOptions {
  params: {
    /** A log-out: nothing is kept. */
    abortAll?: boolean;
    itemCode?: Code;
    /** Asks nothing: the trip is kept when it names "movement". */
    silent?: string[];
  };
}

/** Records the trips of the user's items while he travels with them. */
class ItemTrackingController {
  private readonly run = new TripRun();
  private readonly background = new BackgroundPositions(this.run);
  private wait?: FixWait;
  private isListening = false;

  /** Runs at every log-in. */
  initComponent(): void {
    this.reset();
    if (!App.config.resuming) sendLateTrips();
    if (this.isListening) return;
    this.isListening = true;
    App.addListener({
      pause: () => this.onPause(),
      resume: () => this.onResume(),
      online: () => this.logEvent('online'),
      offline: () => this.logEvent('offline'),
      initializeServerDone: (success) => this.onServerInitialized(success),
    });
  }

  private reset(): void {
    const { run } = this;
    this.wait?.cancel();
    this.wait = undefined;
    if (getStartOptions().logTracking) {
      this.sendLogsToServer();
      logItemTracking.clearStore();
    }
    fireTrackingStopped();
    this.background.enable(false);
    run.reset();
  }

  /** For developers */
  sendLogsToServer(): void {
    sendTripLog(this.run.trackingStory.accuracyHistory);
  }

  // ------------------------------------------------------------------------------------------------- beginning a trip

  /** Items that begin together, or join a running trip, share its way. */
  startTracking(options: StartOptions): void {
    const { itemCode, successCallback } = options.params;
    const isGranted = PermissionHelper.handleLocationPermission({
      callback: (granted) => (granted ? this.startTracking(options) : successCallback(false)),
    });
    if (!isGranted) return;
    const { run } = this;
    const tracks = [itemCode].flat().map((code): Track => {
      return { itemCode: code, running: false, distance: 0, startIndex: 0, successCallback };
    });
    for (const track of tracks) run.tracks.set(String(track.itemCode), track);
    if (run.trackingStory.running) {
      for (const track of tracks) this.requestStart(track);
    } else if (!this.wait) {
      run.reset();
      this.background.enable(true);
      this.waitForFix((isFound) => this.onFirstFix(isFound));
    }
  }

  private waitForFix(onEnd: (isFound: boolean) => void): void {
    const { run } = this;
    this.wait = new FixWait(run, (isFound) => {
      if (!isFound) {
        this.wait = undefined;
        onEnd(false);
        return;
      }
      fireTrackingRunning();
      run.trackingStory.running = true;
      this.background.enable(true);
      onEnd(true);
      run.track();
      run.submitLater();
    });
    this.wait.start();
  }

  private onFirstFix(isFound: boolean): void {
    const waiting = [...this.run.tracks.values()].filter(({ successCallback }) => successCallback);
    if (isFound) {
      for (const track of waiting) this.requestStart(track);
      return;
    }
    this.reset();
    for (const track of waiting) this.refuse(track);
  }

  private refuse(track: Track): void {
    this.run.tracks.delete(String(track.itemCode));
    findItem(track)?.stopTracking();
    track.successCallback?.(false);
  }

  /** A trip of before that the service doesn't know whole would be lost with the start of the next one. */
  private requestStart(track: Track): void {
    const { trackHistory } = this.run.trackingStory;
    track.startIndex = trackHistory.length;
    if (!hasLateTrip(track.itemCode)) {
      this.sendStart(track);
      return;
    }
    sendLateTrips(() => {
      if (!hasLateTrip(track.itemCode)) {
        this.sendStart(track);
        return;
      }
      tellNotSaved();
      this.completeStart(track, { success: false });
    });
  }

  private sendStart(track: Track): void {
    const id = track.startIndex - 1;
    const start = this.run.trackingStory.trackHistory[id];
    if (!start) return;
    lookup('TreeStore').synchronize({
      url: 'itemMovementData',
      params: {
        action: 'startTracking',
        itemCode: track.itemCode,
        track: JSON.stringify(toRequestPoint(start, id)),
      },
      // The service begins one trip, however often it is asked.
      requestCnt: 1,
      callbackFunction: (answer) => this.onStartAnswer(track, answer),
    });
  }

  private onStartAnswer(track: Track, answer: ClientAnswer & MovementAnswer): void {
    if (!this.isKnown(track)) return;
    lookup('TreeStore').synchronize({
      url: 'treeData',
      params: { renewSessionId: true },
      callbackFunction: () => {
        // The service may have begun what nobody records.
        if (!isAnswered(answer)) this.dropLostTrips([track.itemCode]);
      },
    });
    const complete = (): void => {
      if (this.isKnown(track)) this.completeStart(track, answer);
    };
    if (this.wait) this.wait.finish(complete);
    else complete();
  }

  private isKnown(track: Track): boolean {
    return this.run.tracks.get(String(track.itemCode)) === track;
  }

  private completeStart(
    track: Track,
    answer: Pick<ClientAnswer & MovementAnswer, 'success' | 'movementCode' | 'trackingAlreadyActive'>,
  ): void {
    const { run } = this;
    const { success, movementCode, trackingAlreadyActive } = answer;
    this.wait = undefined;
    if (!success) {
      if (trackingAlreadyActive) tellWhoRecords(trackingAlreadyActive[0]?.userCode);
      this.refuse(track);
      if (!run.isNeeded) this.reset();
      return;
    }
    const { successCallback } = track;
    const start = run.trackingStory.trackHistory[track.startIndex - 1];
    Object.assign(track, { running: true, movementCode, successCallback: undefined });
    if (start) findItem(track)?.startTracking(start.lat, start.lng, movementCode as Code);
    run.store();
    successCallback?.(true);
  }

  // --------------------------------------------------------------------------------------------------- ending trips

  /**
   * Ends the trip of one item, or all at a log-out. Without either, it shows what is being recorded. Answers whether
   * the trip was recorded here.
   */
  stopTracking({ params: { abortAll, itemCode, silent } }: StopOptions): boolean {
    if (abortAll) {
      this.abortAll();
      return true;
    }
    if (itemCode === undefined) {
      this.showRunningTrips();
      return true;
    }
    const track = this.run.tracks.get(String(itemCode));
    const item = lookup('TreeStore').getItem(itemCode);
    if (!track) return false;
    if (!track.running) item?.stopTracking();
    else if (this.run.trackingStory.trackHistory.length <= track.startIndex) this.stop([track], false, false);
    else if (silent) this.stop([track], silent.includes('movement'), true);
    else if (item) lookup('itemOptions').showItemOptions({ item });
    return true;
  }

  /** Nobody is there any more to whom an answer would matter. */
  private abortAll(): void {
    const { run } = this;
    const tracks = run.getRunning();
    this.leave(tracks);
    for (const [taskIndex, track] of tracks.entries()) sendEnd(track, false, taskIndex);
    run.tracks.clear();
    removeStoredRun();
    this.reset();
    for (const track of tracks) findItem(track)?.stopTracking();
  }

  /** The service gets the last points with the end, in any order. */
  private stop(tracks: Track[], isKept: boolean, isSilent: boolean): void {
    const { run } = this;
    logTrip(
      '_stopItemTracking',
      `Options: ${isKept ? '["movement"]' : '[]'} Items: `,
      tracks.map(({ itemCode }) => itemCode),
    );
    if (isKept) {
      const points = run.getUnsentPoints();
      for (const track of tracks) {
        const { itemCode, movementCode } = track;
        unsentTrips.add({ itemCode, movementCode, distance: toKilometres(track), points });
      }
    }
    this.leave(tracks);
    if (tracks.length === 0) this.reset();
    let open = tracks.length;
    const onAnswer = (track: Track, answer: ClientAnswer): void => {
      if (isKept && isHeard(answer)) unsentTrips.confirm(track.movementCode, { isEnded: true });
      if (--open > 0) return;
      if (isSilent) this.complete(tracks);
      else refreshTree(() => this.complete(tracks));
    };
    // Whoever asks nothing tells the user by himself that there is no connection.
    const isHopeless = isSilent && !App.config.hasConnection;
    for (const [taskIndex, track] of tracks.entries()) {
      if (isHopeless) onAnswer(track, { success: false, noAnswer: true });
      else sendEnd(track, isKept, taskIndex, (answer) => onAnswer(track, answer));
    }
  }

  /** They take no part in what is recorded from now on. */
  private leave(tracks: Track[]): void {
    const { run } = this;
    for (const track of tracks) {
      track.running = false;
      findItem(track)?.beforeStopTracking();
    }
    run.submitTracks(tracks, (success) => {
      if (success) for (const { movementCode } of tracks) unsentTrips.confirm(movementCode, { points: [] });
    });
    run.store();
    if (run.getRunning().length === 0) run.trackingStory.running = false;
  }

  private complete(tracks: Track[]): void {
    const { run } = this;
    for (const track of tracks) {
      if (!this.isKnown(track)) continue;
      run.tracks.delete(String(track.itemCode));
      findItem(track)?.stopTracking();
    }
    if (run.isNeeded) return;
    removeStoredRun();
    this.reset();
  }

  // -------------------------------------------------------------------------------------------------- showing trips

  private showRunningTrips(): void {
    const trips = this.run.getRunning().flatMap((track) => {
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
    if (!itemObject.isTracking() || this.run.tracks.has(String(itemCode))) {
      openMap({ itemObject, centerMap: true, tracking: true });
      callback?.();
    } else if (status === HIDDEN_TRIP) {
      alert({ ui: 'decline', title: text('item.tracking'), msg: text('item.tracking.foreign.unavailable.text') });
      callback?.();
    } else {
      dispatch({ controller: 'controllerMovement', action: 'showTrack', itemCode, movementCode, callback });
    }
  }

  // ------------------------------------------------------------------------------------------- going on after a start

  /** Runs once in each start of the client: a trip may have been cut off by the end of the one before. */
  resumTracking(): void {
    const stored = readStoredRun();
    const lost = lookup('TreeStore').getItemsRunningTracking(true) || [];
    this.dropLostTrips(lost.map(({ itemCode }) => itemCode).filter((itemCode) => !stored?.tracks[String(itemCode)]));
    if (!stored || App.config.locationTracking.resumeChecked) return;
    App.config.locationTracking.resumeChecked = true;
    this.ask('item.position.recording.resume.text', (answer) => {
      if (answer === 'no') this.giveUp();
      else {
        PermissionHelper.handleLocationPermission({
          callCallbackOnTrue: true,
          callback: (granted) => (granted ? this.resume() : this.giveUp()),
        });
      }
    });
  }

  private ask(question: string, fn: (answer: Answer) => void): void {
    const title = text('item.tracking.record.overview.message.title');
    alert({ force: true, ui: 'decline', title, msg: text(question), returnFunction: { fn } });
  }

  /** The service has trips of this user that nothing here knows of. It ends them, unless another device records them. */
  private dropLostTrips(itemCodes: readonly Code[]): void {
    const items = itemCodes.flatMap((itemCode) => lookup('TreeStore').getItem(itemCode) ?? []);
    const lost = items.filter(({ itemCode, tracking }) => {
      const isLate = unsentTrips.getAll().some((trip) => sameCode(trip.movementCode, tracking.movementCode));
      return tracking.isActive(App.config.myUserCode) && !isLate && !this.run.tracks.has(String(itemCode));
    });
    if (lost.length === 0) return;
    logError(`ItemTracking :: Lost trackings found for items: ${lost.map(({ itemCode }) => itemCode)}`);
    for (const item of lost) {
      const { itemCode, tracking } = item;
      const params = { action: 'finishTracking', itemCode, movementCode: tracking.movementCode, save: false };
      dispatch({
        controller: 'controllerApp',
        action: 'send',
        url: 'itemMovementData',
        params,
        backgroundRequest: true,
      });
      item.stopTracking();
    }
  }

  private giveUp(): void {
    if (!App.config.hasConnection) {
      removeStoredRun();
      return;
    }
    this.restore();
    this.stop(this.run.getRunning(), false, false);
  }

  private resume(): void {
    this.restore();
    if (this.run.isNeeded) this.searchAgain();
    else this.stop([], false, false);
  }

  private searchAgain(): void {
    this.waitForFix((isFound) => {
      if (isFound) {
        this.wait?.finish(() => {
          this.wait = undefined;
        });
        return;
      }
      this.ask('item.position.recording.resume.repeat.text', (answer) => {
        if (answer === 'yes') this.stop(this.run.getRunning(), false, false);
        else this.searchAgain();
      });
    });
  }

  private restore(): void {
    const { run } = this;
    const stored = readStoredRun();
    if (!stored) return;
    run.reset();
    run.trackingStory.running = true;
    run.trackingStory.trackHistory = stored.trackHistory;
    for (const [itemCode, track] of Object.entries(stored.tracks)) {
      if (findItem({ itemCode })) run.tracks.set(itemCode, { ...track, itemCode, running: true });
    }
    this.showOnItems();
    const last = stored.trackHistory.at(-1);
    if (getStartOptions().randomGeo && last) App.config.randomGeoLatestPoint = { lat: last.lat, lng: last.lng };
  }

  /** Items that are new in the tree know nothing of the way so far. */
  private showOnItems(): void {
    for (const track of this.run.getRunning()) {
      const { startIndex, distance, movementCode } = track;
      const tracking = findItem(track)?.tracking;
      if (!tracking || tracking.status === 'running') continue;
      const points = this.run.trackingStory.trackHistory.slice(Math.max(0, startIndex - 1));
      tracking.resume({ movementCode, distance, points: points.map(({ lat, lng }) => ({ lat, lng })) });
    }
  }

  private onServerInitialized(success: boolean): void {
    if (!success) return;
    this.showOnItems();
    sendLateTrips();
  }

  // ------------------------------------------------------------------------------------------------- in the background

  private onPause(): void {
    if (!this.logEvent('pause')) return;
    this.run.rest();
  }

  private onResume(): void {
    if (!this.logEvent('resume')) return;
    this.run.roll();
    this.run.submitLater();
  }

  /** Answers whether it matters. */
  private logEvent(name: string): boolean {
    const { running } = this.run.trackingStory;
    if (running) logTrip('_logAppEvents', `Got a ${name} event`);
    return running;
  }
}

function tellWhoRecords(userCode?: Code): void {
  const key = 'item.position.record.alreadyRunning';
  const name = lookup('TreeStore').getUser(userCode)?.name ?? '';
  alert({ ui: 'decline', title: text(`${key}.title`), msg: text(`${key}.text`, [name]) });
}

function refreshTree(callbackFunction: () => void): void {
  lookup('TreeStore').synchronize({ url: 'treeData', params: { renewSessionId: true }, callbackFunction });
}

register('controllerItemTracking', new ItemTrackingController());
