/*
 * Holds the clock at one moment and checks what rateFix makes of a position: first its grade, then
 * the reference that the next position is measured from. The table gives each case its own fix and
 * reference, while the last test feeds every returned reference into the next call, because the
 * count of jumps lives there and nowhere else.
 */
import { afterEach, beforeEach, expect, test } from 'vitest';
import { holdClock } from '../../base/clock.ts';
import { type Fix, GOOD, JUMP, OLD, type ReferenceFix, rateFix, STANDING, TOO_NEAR, VAGUE } from './accuracy.ts';

const NOW = Date.parse('2027-01-01T12:00:00Z');
const LIMITS = { positionMinTrashold: 10, positionAccuracyTrashold: 20 };
/**
 * Speeds are compared with these 40 km/h: 150 is 110 more and passes, 161 is 121 more and exceeds
 * the 120 that rateFix allows.
 */
const BEFORE: ReferenceFix = { lat: 52, lng: 13, timestamp: NOW - 5000, speedDelta: 40 };

beforeEach(() => holdClock(NOW));
afterEach(() => holdClock());

function find(accuracy: number, distanceDelta?: number, others: Partial<Fix> = {}): Fix {
  return { coords: { latitude: 52.1, longitude: 13, accuracy }, timestamp: NOW, distanceDelta, ...others };
}

test.each<[string, Fix, ReferenceFix | undefined, number]>([
  ['the first one', find(20), undefined, GOOD],
  ['a first one that is vague', find(30), undefined, VAGUE],
  ['one that is hardly away, however vague', find(99, 8), BEFORE, STANDING],
  ['a vague one', find(21, 50), BEFORE, VAGUE],
  ['an old one', find(5, 50, { timestamp: NOW - 11_000 }), BEFORE, OLD],
  ['one that is near and not quite exact', find(12, 15), BEFORE, TOO_NEAR],
  ['one that is near and exact', find(8, 15), BEFORE, GOOD],
  ['a fast one', find(8, 50, { speedDelta: 150 }), BEFORE, GOOD],
  ['one that is too fast', find(8, 50, { speedDelta: 161 }), BEFORE, JUMP],
  [
    'one that is somewhere else at the same moment',
    find(8, 50, { speedDelta: Number.POSITIVE_INFINITY }),
    BEFORE,
    JUMP,
  ],
  [
    'the next one after that',
    find(8, 50, { speedDelta: 36 }),
    { ...BEFORE, speedDelta: Number.POSITIVE_INFINITY },
    GOOD,
  ],
])('judges a position: %s', (_, fix, reference, expected) => {
  expect(rateFix(fix, reference, LIMITS).accuracy).toBe(expected);
});

test('the place stays while the device stands, but its time goes on', () => {
  // 8 m are less than the nearest distance of 10, so lat and lng stay those of BEFORE and slow
  // creeping can still add up to a real distance.
  expect(rateFix(find(5, 8, { speedDelta: 6 }), BEFORE, LIMITS).reference).toEqual({
    ...BEFORE,
    timestamp: NOW,
    speedDelta: 6,
  });
});

test('of jumps in a row, the fourth is believed', () => {
  let reference: ReferenceFix | undefined = BEFORE;
  const jump = find(5, 5000, { speedDelta: 900 });
  // The vague one hands the reference on unchanged, so the count stays at 1, reaches 3 with the
  // fourth position and lets the fifth through.
  const rated = [jump, find(50, 5000), jump, jump, jump].map((fix) => {
    const { accuracy, reference: next } = rateFix(fix, reference, LIMITS);
    reference = next;
    return accuracy;
  });
  expect(rated).toEqual([JUMP, VAGUE, JUMP, JUMP, GOOD]);
  expect(reference).toMatchObject({ lat: 52.1 });
});
