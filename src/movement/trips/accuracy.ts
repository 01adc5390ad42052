import { now } from '../../base/clock.ts';

/** Where the device is, and how that lies to the last position that counted. */
export interface Fix {
  coords: Pick<GeolocationCoordinates, 'latitude' | 'longitude' | 'accuracy'> & Partial<GeolocationCoordinates>;
  timestamp: number;
  /** Metres */
  distanceDelta?: number;
  /** Milliseconds */
  timeDelta?: number;
  /** km/h */
  speedDelta?: number;
}

/** The last position that counted. Distances are measured from there. */
export interface ReferenceFix {
  lat: number;
  lng: number;
  timestamp: number;
  speedDelta?: number;
  /** How often in a row a position lay impossibly far away. */
  needsSpeedconfirmation?: number;
}

export interface AccuracyLimits {
  positionMinTrashold: number;
  positionAccuracyTrashold: number;
}

/** What a position is worth. Only a good one becomes part of the trip. */
export const STANDING = 0;
export const GOOD = 1;
export const VAGUE = 2;
export const OLD = 3;
export const JUMP = 4;
export const TOO_NEAR = 5;
export type Accuracy = 0 | 1 | 2 | 3 | 4 | 5;

const OLDEST = 10_000;
/** km/h between one position and the next. */
const LARGEST_JUMP = 120;
/** The device may be right after all. */
const MOST_JUMPS = 3;

/** Judges a position; answers also what the next one is measured from. */
export function rateFix(
  fix: Fix,
  reference: ReferenceFix | undefined,
  limits: AccuracyLimits,
): { accuracy: Accuracy; reference?: ReferenceFix } {
  const { positionMinTrashold: nearest, positionAccuracyTrashold: vaguest } = limits;
  const { coords, timestamp, distanceDelta = 0, speedDelta } = fix;
  const standing = reference && { lat: reference.lat, lng: reference.lng, timestamp, speedDelta };
  if (standing && distanceDelta < nearest) return { accuracy: STANDING, reference: standing };
  if (coords.accuracy > vaguest) return { accuracy: VAGUE, reference };
  if (timestamp && timestamp < now() - OLDEST) return { accuracy: OLD, reference };
  if (standing && distanceDelta < 2 * nearest && coords.accuracy > vaguest / 2) {
    return { accuracy: TOO_NEAR, reference: standing };
  }
  const jumps = reference?.needsSpeedconfirmation ?? 0;
  if (reference && jumps < MOST_JUMPS && isJump(speedDelta, reference.speedDelta)) {
    return { accuracy: JUMP, reference: { ...reference, needsSpeedconfirmation: jumps + 1 } };
  }
  return { accuracy: GOOD, reference: { lat: coords.latitude, lng: coords.longitude, timestamp, speedDelta } };
}

/** A step that took no time was infinitely fast, which says nothing of the next one. */
function isJump(speed = 0, before = 0): boolean {
  return speed !== 0 && Math.abs(speed - (Number.isFinite(before) ? before : 0)) > LARGEST_JUMP;
}
