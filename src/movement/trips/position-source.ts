/*
 * Feeds a run with positions while the app is in the background, from the device's own source
 * where there is one and otherwise from a timer that reads the position again and again. Both
 * leave what they find in run.latestPosition. The device's source also makes the run track at once
 * and submit when the last submission is long enough ago; the timer does neither.
 */
import { now } from '../../base/clock.ts';
import { DelayedTask } from '../../base/delayed-task.ts';
import { App } from '../../core/app.ts';
import type { PositionSource } from '../../core/device/bridge.ts';
import { device } from '../../core/device/device.ts';
import { getStartOptions } from '../../core/local-config.ts';
import { logTrip } from './trip-log.ts';
import { readFix, type TripRun } from './trip-run.ts';

/** Tells a run where the device is while another app is shown. */
export class BackgroundPositions {
  private bgLocationServices?: PositionSource;

  constructor(private readonly run: TripRun) {}

  enable(isOn: boolean): void {
    logTrip('_enableBackgroundLocation', `Enabled: ${isOn}`);
    if (isOn) {
      // Made once and then reused, so the limits that count are those of the first time it is
      // switched on.
      this.bgLocationServices ??= this.createSource();
      this.bgLocationServices.start();
    } else {
      this.bgLocationServices?.stop();
    }
  }

  private createSource(): PositionSource {
    const { run } = this;
    const { positionAccuracyTrashold, positionMinTrashold, trackingPositionInterval } = run.limits;
    const settings = {
      desiredAccuracy: positionAccuracyTrashold,
      distanceFilter: positionMinTrashold,
      interval: trackingPositionInterval,
      notificationTitle: 'Background tracking',
      notificationText: 'enabled',
    };
    logTrip('_enableBackgroundLocation', 'bgLocation initialized, config: ', settings);
    if (!device.createPositionSource || getStartOptions().randomGeo) return new PositionTimer(run);
    return device.createPositionSource(settings, {
      onPosition: (coords) => this.onPosition(coords),
      onError: (error) => logTrip('Location update', 'No position available: ', error),
    });
  }

  private onPosition(coords: { latitude: number; longitude: number; accuracy: number }): void {
    const { run } = this;
    // track takes no argument, so the position has to lie in the run before it is called. Its time
    // is that of its arrival here.
    run.latestPosition = {
      coords: { ...coords, altitude: 0, altitudeAccuracy: 0, heading: 0, speed: 0 },
      timestamp: now(),
    };
    logTrip('Location update from bgLocation', 'New position: ', coords);
    run.track();
    if (now() - run.trackingStory.rollerSubmitEventTime > run.limits.submittingPositionInterval) run.submit();
  }
}

/**
 * Browsers tell nothing by themselves, so they are asked for as long as the page is hidden. Few answer then: the screen
 * stays on while a trip is recorded.
 */
class PositionTimer implements PositionSource {
  private letSleep?: () => void;
  private readonly next = new DelayedTask(() => this.read());

  constructor(private readonly run: TripRun) {}

  start(): void {
    // A second start without a stop keeps the hold it has; another one would overwrite the
    // function that releases the first.
    this.letSleep ??= device.keepAwake?.();
    this.readLater();
  }

  stop(): void {
    this.letSleep?.();
    this.letSleep = undefined;
    this.next.cancel();
  }

  private readLater(): void {
    this.next.delay(this.run.limits.trackingPositionInterval);
  }

  private read(): void {
    // Set up again before reading, so that the chain goes on whatever the reading brings. It also
    // makes pending tell whether stop was called meanwhile: then a late position is dropped.
    this.readLater();
    if (!App.config.pausing) return;
    readFix((fix) => {
      if (fix && this.next.pending) {
        this.run.latestPosition = { coords: { ...fix.coords, accuracy: 10 }, timestamp: now() };
      }
    });
  }
}
