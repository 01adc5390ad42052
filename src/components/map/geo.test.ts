/*
 * Checks distances and map geometry with known values and against each other: the circle's points
 * are measured with the distance function, and the chosen zoom is tested by projecting the
 * circle's edges.
 */
import { expect, test } from 'vitest';
import { getDistanceFromLatLonInKm } from '../../core/distance.ts';
import { Position } from '../../model/location.ts';
import { getBounds, getCirclePoints, getMapLinkSize, getZoomLevel, getZoomLevelByRadius, project } from './geo.ts';

test('measures the way between two places', () => {
  expect(getDistanceFromLatLonInKm(52.52, 13.405, 48.8566, 2.3522)).toBeCloseTo(877.5, 0);
  // Across the date line, this is one degree on the equator and not 359.
  expect(getDistanceFromLatLonInKm(0, 179.5, 0, -179.5)).toBeCloseTo(111.2, 1);
});

test('draws a closed circle whose points all have its radius', () => {
  const points = getCirclePoints(60, 10, 100);
  // Steps of 8 degrees from 0 to 360 make 45 points and the closing one.
  expect(points).toHaveLength(46);
  expect(points.at(-1)?.lng()).toBeCloseTo(points[0]!.lng());
  for (const point of points) expect(getDistanceFromLatLonInKm(60, 10, point.lat(), point.lng())).toBeCloseTo(100);
});

test.each([
  [800, 300, 640, 240],
  [320.7, 160.4, 320, 160],
])('a still map with room for %f by %f pixels has %i by %i', (width, height, ...size) => {
  // 800 pixels shrink to 640, so 300 become 240; a width up to 640 only loses its fraction.
  expect(Object.values(getMapLinkSize({ width, height }))).toEqual(size);
});

test('chooses the largest zoom that shows all of a circle', () => {
  const size = { width: 358, height: 200 };
  const heightAt = (zoom: number): number => {
    const { north, south, west } = getBounds(getCirclePoints(47.4, 8.5, 2.5));
    return project(new Position(south, west), zoom).y - project(new Position(north, west), zoom).y;
  };
  const zoom = getZoomLevelByRadius(47.4, 8.5, 2.5, size);
  expect(heightAt(zoom)).toBeLessThanOrEqual(200);
  expect(heightAt(zoom + 1)).toBeGreaterThan(200);
});

test.each([
  ['one point', { north: 5, south: 5, east: 5, west: 5 }, 21],
  ['more than the world', { north: 85, south: -85, east: 180, west: -180 }, 0],
  ['across the date line', { north: 1, south: -1, east: -179, west: 179 }, 7],
])('zooms to %s', (_name, bounds, zoom) => {
  // One point takes up no part of the world, which gives an infinite zoom, cut to 21. Two degrees
  // across the date line give log2(200 / 256 / (2 / 360)), about 7.1, so 7.
  expect(getZoomLevel(bounds, { width: 200, height: 200 })).toBe(zoom);
});
