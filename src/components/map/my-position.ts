import { now } from '../../base/clock.ts';
import { dispatch } from '../../base/registry.ts';
import { App, type LatLng } from '../../core/app.ts';
import { device } from '../../core/device/device.ts';
import { getStartOptions } from '../../core/local-config.ts';
import { PermissionHelper } from '../../core/permissions.ts';
import { Position } from '../../model/location.ts';
import { findCountry } from './country.ts';
import { getRandomGeo, simulatedWalk } from './simulated-walk.ts';

export interface MyPositionOptions {
  /** Gets the position, or false, with what the device says of it. */
  callback?: (position: Position | false, fix?: Partial<GeolocationPosition> | unknown) => void;
  /**
   * Asks the user for the permission where it is missing, and says so when there is no position. "device": the user has
   * just wished for it, so only the device asks, and the caller says what comes of it.
   */
  ask?: boolean | 'device' | { notifyOnDecline?: boolean };
  /** The position becomes the user's own, and the service hears of it. */
  report?: boolean;
  /** false saves power. */
  highAccuracy?: boolean;
}

const LONDON = { lat: 51.50354, lng: -0.120898 };

/** Where a map begins that has nothing to show. */
export function getNearByLocation(): Position {
  return toPosition(App.config.spot ?? LONDON);
}

/** Finds out where the user is. Without the permission, that is where the user was last. */
export function getMyPosition(options: MyPositionOptions = {}): void {
  const { callback, ask, report } = options;
  const isGranted = ask === 'device' || PermissionHelper.handleLocationPermission({ alert: false });
  if (isGranted) {
    readDevice(options);
  } else if (ask) {
    PermissionHelper.handleLocationPermission({
      callback: (granted, found) => (granted ? readDevice({ ...options, ask: true }, found) : callback?.(false)),
    });
  } else {
    const known = getLastPosition();
    if (report && known) keepMyPosition(known);
    callback?.(known);
  }
}

function getLastPosition(): Position | false {
  const { p } = App.config.userConfig ?? {};
  return p ? new Position(Number(p[0]), Number(p[1])) : false;
}

/** Asks the device, unless it has just answered. */
async function readDevice(options: MyPositionOptions, known?: GeolocationPosition): Promise<void> {
  const { callback, ask, report, highAccuracy } = options;
  let position: Position | false = false;
  let fix: unknown;
  try {
    const wish = { maximumAge: 5000, timeout: 15_000, enableHighAccuracy: highAccuracy !== false };
    const found = known ?? (await device.getPosition(wish));
    fix = found;
    position = new Position(found.coords.latitude, found.coords.longitude);
  } catch (error) {
    fix = error;
    const isTold = ask === true || (typeof ask === 'object' && ask.notifyOnDecline !== false);
    if (isTold) PermissionHelper.showPermissionDeniedMessage({ preset: 'location' });
  }
  if (ask === 'device') PermissionHelper.rememberLocation(position ? undefined : fix);
  if (getStartOptions().randomGeo) {
    const simulated = simulatePosition();
    fix = simulated;
    position = new Position(simulated.coords.latitude, simulated.coords.longitude);
  } else if (report && position) {
    sendPosition(position);
  }
  if (position) keepMyPosition(position);
  callback?.(position, fix);
}

/** Nobody waits for it. */
function sendPosition(position: Position): void {
  dispatch({
    controller: 'controllerApp',
    action: 'send',
    url: 'userData',
    params: { action: 'position', lat: position.lat(), lng: position.lng() },
    backgroundRequest: true,
  });
}

/** Keeps the position that the client measures distances from; without one, it looks for it first. */
export function refreshMyPosition(position?: Position | false): void {
  if (position) keepMyPosition(position);
  else if (position === undefined) getMyPosition();
}

function keepMyPosition(position: Position): void {
  App.config.myPosition = { lat: position.lat(), lng: position.lng() };
  App.config.myLocation ??= { country: findCountry() };
}

function simulatePosition(): Pick<GeolocationPosition, 'coords' | 'timestamp'> {
  const { lat, lng } = nextPoint();
  const coords = {
    latitude: lat,
    longitude: lng,
    accuracy: 40,
    altitude: 0,
    altitudeAccuracy: 0,
    heading: 0,
    speed: 0,
  };
  return { coords: { ...coords, toJSON: () => coords }, timestamp: now() };
}

function nextPoint(): LatLng {
  const { randomGeoLatestPoint: latest } = App.config;
  if (!latest) {
    const start = App.config.spot ?? LONDON;
    if (simulatedWalk.randomMovement) App.config.randomGeoLatestPoint = start;
    return start;
  }
  const next = getRandomGeo(latest.lat, latest.lng);
  App.config.randomGeoLatestPoint = next;
  return next;
}

function toPosition({ lat, lng }: LatLng): Position {
  return new Position(Number(lat), Number(lng));
}
