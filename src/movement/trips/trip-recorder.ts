import { getStartOptions } from '../../core/local-config.ts';
import { fireTrackingRunning, fireTrackingStopped } from '../../core/trip-signals.ts';
import { FixWait } from './fix-wait.ts';
import { BackgroundPositions } from './position-source.ts';
import { lockTrips, unlockTrips } from './trip-lock.ts';
import { logItemTracking, sendTripLog } from './trip-log.ts';
import { TripRun } from './trip-run.ts';

/** A run with what is switched on for it: the red bars, and positions while another app is shown. */
export class TripRecorder extends TripRun {
  private readonly background = new BackgroundPositions(this);
  /** The user sees that his position is looked for, or that it was found. */
  private wait?: FixWait;

  get isWaiting(): boolean {
    return this.wait !== undefined;
  }

  /** Looks for the first accurate position; with it the recording begins. */
  waitForFix(onEnd: (isFound: boolean) => void): void {
    lockTrips();
    this.background.enable(true);
    this.wait = new FixWait(this, (isFound) => {
      if (!isFound) {
        this.wait = undefined;
        onEnd(false);
        return;
      }
      fireTrackingRunning();
      this.trackingStory.running = true;
      onEnd(true);
      this.track();
      this.submitLater();
    });
    this.wait.start();
  }

  /** Runs when the user has seen that his position was found. */
  endWait(callback: () => void): void {
    const { wait } = this;
    if (!wait) {
      callback();
      return;
    }
    wait.finish(() => {
      this.wait = undefined;
      callback();
    });
  }

  override reset(): void {
    this.wait?.cancel();
    this.wait = undefined;
    this.background.enable(false);
    this.rest();
    if (getStartOptions().logTracking) {
      this.sendLog();
      logItemTracking.clearStore();
    }
    fireTrackingStopped();
    unlockTrips();
    super.reset();
  }

  sendLog(): void {
    sendTripLog(this.trackingStory.accuracyHistory);
  }
}
