import { HOUR, MINUTE, now } from '../../base/clock.ts';
import { type Code, sameCode } from '../../base/code.ts';
import { DelayedTask } from '../../base/delayed-task.ts';
import { getMyPosition } from '../../components/map/my-position.ts';
import { switchRandomDirection } from '../../components/map/simulated-walk.ts';
import { App } from '../../core/app.ts';
import { device } from '../../core/device/device.ts';
import { getDistanceFromLatLonInKm } from '../../core/distance.ts';
import { getStartOptions } from '../../core/local-config.ts';
import { logError, logObject } from '../../core/log.ts';
import { type Accuracy, type Fix, GOOD, type ReferenceFix, rateFix } from './accuracy.ts';
import { removeStoredRun, storeRun } from './stored-run.ts';
import { findTravelling, type Track, type TripPoint, toKilometres, toRequestPoint } from './track.ts';
import { logTrip, type RatedFix } from './trip-log.ts';
import { sendPoints } from './trip-requests.ts';

/** What is recorded from the first accurate position until the last item has arrived. */
function createStory() {
  return {
    /** "init" while the first accurate position is looked for. */
    status: 'stopped' as 'stopped' | 'init' | 'abort',
    running: false,
    latestGeo: undefined as ReferenceFix | undefined,
    trackHistory: [] as TripPoint[],
    accuracyHistory: [] as RatedFix[],
    /** How often the first accurate position was looked for in vain. */
    initRequestCount: 0,
    /** The first point that the service may not have. */
    startIndexNotSubmitted: 0,
    rollerSubmitEventTime: 0,
  };
}

/** For a service that doesn't say how to record. */
const USUAL_LIMITS = {
  positionMinTrashold: 20,
  positionAccuracyTrashold: 50,
  maxInitializeAccuratePositionRequests: 10,
  trackingPositionInterval: 5000,
  submittingPositionInterval: 30_000,
};

/** Records where the device goes, and tells the items that travel with it and the service. */
export class TripRun {
  readonly tracks = new Map<string, Track>();
  trackingStory = createStory();
  /** What the phone has told while another app was shown. */
  latestPosition?: Fix;
  /** Hears of trips that are over for the service: another device has ended them, or their item is gone. */
  onEnded?: (tracks: Track[]) => void;
  private readonly roller = new DelayedTask(() => {
    logTrip('_roll', 'Calling _track');
    this.track();
  });
  private readonly rollerSubmit = new DelayedTask(() => this.submit());

  get limits(): typeof USUAL_LIMITS {
    return { ...USUAL_LIMITS, ...App.config.locationTracking };
  }

  /** In the order of their codes. */
  getRunning(): Track[] {
    const running = [...this.tracks.values()].filter((track) => track.running);
    return running.sort((first, second) => Number(first.itemCode) - Number(second.itemCode));
  }

  /** Another trip of the item may have taken its place. */
  has(track: Track): boolean {
    return this.tracks.get(String(track.itemCode)) === track;
  }

  /** Something is recorded, or will be when the service has answered. */
  get isNeeded(): boolean {
    return [...this.tracks.values()].some(({ running, successCallback }) => running || successCallback);
  }

  /** The device hasn't been found for a while: by now it may be far from its last point. */
  get isLost(): boolean {
    return (this.trackingStory.latestGeo?.timestamp ?? 0) < now() - MINUTE;
  }

  reset(): void {
    this.rest();
    this.trackingStory = createStory();
    this.latestPosition = undefined;
  }

  /** Until `roll` and `submitLater` begin again. */
  rest(): void {
    if (this.roller.pending) logTrip('_logAppEvents', 'stop roller...');
    if (this.rollerSubmit.pending) logTrip('_logAppEvents', 'stop submitting...');
    this.roller.cancel();
    this.rollerSubmit.cancel();
  }

  // ------------------------------------------------------------------------------------------------------ sampling

  /** Notes where the device is, and does so again after a while. The callback hears when it has tried. */
  track(callback?: () => void): void {
    const story = this.trackingStory;
    if (!story.running) {
      logTrip('_track', `Stop rolling: ${logObject(story)}`);
      callback?.();
      return;
    }
    this.getPosition((fix) => {
      if (story === this.trackingStory && story.running) this.note(fix);
      callback?.();
    });
  }

  private note(fix?: Fix): void {
    try {
      if (fix) this.takeFix(fix);
      else logTrip('_track', 'No position available');
    } catch (error) {
      logError(`Tracking position error: ${error}`);
    }
    this.roll();
  }

  /** Without another app in front of it, the client asks for itself. */
  roll(): void {
    if (App.config.pausing || !this.trackingStory.running) return;
    logTrip('_roll', 'rolling location updates');
    this.roller.delay(this.limits.trackingPositionInterval);
  }

  private getPosition(callback: (fix?: Fix) => void): void {
    const isTold = App.config.pausing && (device.deviceReady || getStartOptions().randomGeo);
    if (!isTold) {
      readFix(callback);
      return;
    }
    const fix = this.latestPosition;
    this.latestPosition = undefined;
    if (fix) logTrip('_getPosition', 'Took position from bgLocation', fix);
    callback(fix);
  }

  private takeFix(found: Fix): void {
    const fix = measure(found, this.trackingStory.latestGeo);
    const accuracy = this.rate(fix);
    const foreground = `(Foreground: '${!App.config.pausing}')`;
    if (accuracy !== GOOD) {
      logTrip('_track', `accuracy is bad (${accuracy}) ${foreground}.`, fix);
      return;
    }
    for (const track of this.getRunning()) this.moveOn(track, fix);
    logTrip('_track', `track added (accuracy: ${accuracy})`, fix);
  }

  private moveOn(track: Track, fix: Fix & { distanceDelta: number }): void {
    const item = findTravelling(track);
    // It has joined where the device couldn't be found: the way to here isn't its own.
    if (track.startIndex === this.trackingStory.trackHistory.length) {
      item?.startTracking(fix.coords.latitude, fix.coords.longitude, track.movementCode as Code);
      return;
    }
    track.distance += fix.distanceDelta;
    item?.addTrack(fix);
  }

  /** A good position is the next point of the way. */
  rate(fix: Fix): Accuracy {
    const story = this.trackingStory;
    const { accuracy, reference } = rateFix(fix, story.latestGeo, this.limits);
    const { coords, timestamp } = fix;
    story.latestGeo = reference;
    story.accuracyHistory.push({ accuracy, timestamp });
    if (accuracy === GOOD) story.trackHistory.push({ lat: coords.latitude, lng: coords.longitude, timestamp });
    return accuracy;
  }

  // ------------------------------------------------------------------------------------------- telling the service

  submitLater(): void {
    this.rollerSubmit.delay(this.limits.submittingPositionInterval);
  }

  /** Sends the points that the service doesn't have, again and again while something is recorded. */
  submit(): void {
    logTrip('_submitTrackingData');
    if (!this.trackingStory.running) return;
    this.submitTracks(this.getRunning());
    this.submitLater();
  }

  submitTracks(tracks: readonly Track[], callback?: (success: boolean) => void): void {
    const story = this.trackingStory;
    const points = this.getUnsentPoints();
    const end = story.trackHistory.length;
    // Only what the service has begun to record has a code.
    const known = tracks.filter(({ movementCode }) => movementCode !== undefined);
    // Another device may have ended one: the tree has heard so, or the service hasn't been asked since the page is there.
    const isUnheard = story.rollerSubmitEventTime === 0;
    const isDoubtful = known.some((track) => track.running && (isUnheard || !findTravelling(track)?.isTracking()));
    if (known.length === 0 || (points.length === 0 && !isDoubtful)) return;
    logTrip('_submitTrackingData', `sending trackings ${story.startIndexNotSubmitted} to ${end} to server`);
    story.rollerSubmitEventTime = now();
    switchRandomDirection();
    sendPoints(
      known.map((track) => ({ ...track, distance: toKilometres(track), points })),
      (success, endedTrips = []) => {
        logTrip('_submitTrackingData', `server success: ${success}`);
        if (story === this.trackingStory && this.getRunning().length > 0) {
          if (success) {
            for (const point of story.trackHistory.slice(0, end)) point.submitted = true;
            story.startIndexNotSubmitted = end;
          }
          const isOver = ({ itemCode, running }: Track) =>
            running && endedTrips.some((code) => sameCode(code, itemCode));
          const ended = known.filter(isOver);
          if (ended.length > 0) this.onEnded?.(ended);
          this.store();
        }
        callback?.(success);
      },
    );
  }

  /** As requests tell them. */
  getUnsentPoints(): object[] {
    const { trackHistory, startIndexNotSubmitted: first } = this.trackingStory;
    return trackHistory.flatMap((point, id) => (id < first || point.submitted ? [] : toRequestPoint(point, id)));
  }

  // ------------------------------------------------------------------------------------- surviving the client's end

  store(): void {
    const tracks = this.getRunning();
    if (tracks.length > 0) storeRun({ trackHistory: this.trackingStory.trackHistory, tracks });
    else removeStoredRun();
  }
}

/** Asks the device, not the user. Nothing means that it doesn't know. */
export function readFix(callback: (fix?: Fix) => void): void {
  getMyPosition({
    callback: (position, fix) => {
      const { coords, timestamp = now() } = (fix ?? {}) as Partial<GeolocationPosition>;
      if (!position || !coords) {
        callback();
        return;
      }
      const { latitude, longitude, accuracy, altitude, altitudeAccuracy, heading, speed } = coords;
      const copy = { latitude, longitude, accuracy, altitude, altitudeAccuracy, heading, speed };
      callback({ coords: copy, timestamp });
    },
  });
}

/** How far it is from the last position that counted, and how fast the device came from there. */
function measure(fix: Fix, reference?: ReferenceFix): Fix & { distanceDelta: number } {
  if (!reference) return { ...fix, distanceDelta: 0, timeDelta: 0, speedDelta: 0 };
  const { latitude, longitude } = fix.coords;
  const kilometres = getDistanceFromLatLonInKm(reference.lat, reference.lng, latitude, longitude);
  const timeDelta = fix.timestamp - reference.timestamp;
  const speedDelta = kilometres / (timeDelta / HOUR) || 0;
  return { ...fix, distanceDelta: kilometres * 1000, timeDelta, speedDelta };
}
