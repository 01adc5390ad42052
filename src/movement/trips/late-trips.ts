import { type Code, sameCode } from '../../base/code.ts';
import { DelayedTask } from '../../base/delayed-task.ts';
import { lookup } from '../../base/registry.ts';
import { App } from '../../core/app.ts';
import type { ClientAnswer } from '../../net/request.ts';
import { isAnswered, isLogInRefused } from '../../net/request.ts';
import { type UnsentTrip, unsentTrips } from '../../net/unsent-trips.ts';
import { sendPoints } from './trip-requests.ts';

const RETRY_PAUSE = 30_000;
const nextTry = new DelayedTask(() => sendLateTrips());
/** Those who wait until it was tried. A pause drops what is on its way: then the next try counts. */
const waiting: (() => void)[] = [];

/** Whether the service has said something on the matter, and not only that it knows no log-in. */
export function isHeard(answer: ClientAnswer): boolean {
  return isAnswered(answer) && !isLogInRefused(answer);
}

export function hasLateTrip(itemCode: Code): boolean {
  return unsentTrips.getAll().some((trip) => sameCode(trip.itemCode, itemCode));
}

/** For a bad line. */
export function sendLateTripsLater(): void {
  nextTry.delay(RETRY_PAUSE);
}

/** Tells the service of trips that were ended while it couldn't be reached. Runs the callback when it has tried. */
export function sendLateTrips(callback?: () => void): void {
  if (callback) waiting.push(callback);
  const count = waiting.length;
  const report = (): void => {
    for (const next of waiting.splice(0, count)) next();
  };
  const { hasConnection, pausing, appStatus } = App.config;
  const trips = unsentTrips.getAll();
  nextTry.cancel();
  if (trips.length === 0 || !hasConnection || pausing || appStatus < 2) {
    report();
    return;
  }
  let open = trips.length;
  const onEnd = (): void => {
    if (--open > 0) return;
    if (unsentTrips.getAll().length > 0) sendLateTripsLater();
    report();
  };
  for (const trip of trips) sendTrip(trip, onEnd);
}

/** The points first, so that the trip has its whole track when it appears. */
function sendTrip(trip: UnsentTrip, onEnd: () => void): void {
  const { movementCode, points, isEnded } = trip;
  const finish = (): void => {
    if (isEnded) onEnd();
    else sendEnd(trip, onEnd);
  };
  if (points.length === 0) {
    finish();
    return;
  }
  sendPoints([trip], (success) => {
    if (success) unsentTrips.confirm(movementCode, { points: [] });
    if (success) finish();
    else onEnd();
  });
}

/** Where the item stands and whether its booking has ended isn't told: by now that may be wrong. */
function sendEnd({ itemCode, movementCode, distance, isDropped }: UnsentTrip, onEnd: () => void): void {
  lookup('TreeStore').synchronize({
    url: 'itemMovementData',
    params: { action: 'finishTracking', itemCode, movementCode, distance, save: !isDropped, visible: false },
    backgroundRequest: true,
    requestCnt: 1,
    callbackFunction: (answer) => {
      if (isHeard(answer)) unsentTrips.confirm(movementCode, { isEnded: true });
      onEnd();
    },
  });
}
