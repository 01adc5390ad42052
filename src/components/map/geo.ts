import { EARTH_RADIUS, toRadians } from '../../core/distance.ts';
import { Position } from '../../model/location.ts';

/** Pixels */
export interface Size {
  width: number;
  height: number;
}

/** The edges of an area, in degrees. One that spans the date line has its east below its west. */
export interface Bounds {
  north: number;
  east: number;
  south: number;
  west: number;
}

/** Pixels of the whole world at zoom 0; each further zoom doubles it. */
export const TILE_SIZE = 256;
export const LARGEST_ZOOM = 21;
const WIDEST_PICTURE = 640;

const toDegrees = (radians: number): number => (radians * 180) / Math.PI;

/** Takes a pair as settings store it. */
export function getLocationObject([latitude, longitude]: readonly [unknown, unknown]): Position {
  return new Position(Number(latitude), Number(longitude));
}

/** The outline of a circle, with a point every so many degrees. The last point is the first one again. */
export function getCirclePoints(latitude: number, longitude: number, radius: number, step = 8): Position[] {
  const distance = radius / EARTH_RADIUS;
  const lat = toRadians(latitude);
  const points: Position[] = [];
  for (let degrees = 0; degrees <= 360; degrees += step) {
    const bearing = toRadians(degrees);
    const sine = Math.sin(lat) * Math.cos(distance) + Math.cos(lat) * Math.sin(distance) * Math.cos(bearing);
    const way = Math.atan2(
      Math.sin(bearing) * Math.sin(distance) * Math.cos(lat),
      Math.cos(distance) - Math.sin(lat) * sine,
    );
    points.push(new Position(toDegrees(Math.asin(sine)), longitude + toDegrees(way)));
  }
  return points;
}

export function getBounds(positions: readonly Position[]): Bounds {
  const latitudes = positions.map((position) => position.lat());
  const longitudes = positions.map((position) => position.lng());
  return {
    north: Math.max(...latitudes),
    east: Math.max(...longitudes),
    south: Math.min(...latitudes),
    west: Math.min(...longitudes),
  };
}

/** The largest zoom at which an area fits a picture. */
export function getZoomLevel({ north, east, south, west }: Bounds, { width, height }: Size): number {
  const degrees = east < west ? east - west + 360 : east - west;
  const levels = [zoomFor(height, mercator(north) - mercator(south)), zoomFor(width, degrees / 360), LARGEST_ZOOM];
  return Math.max(0, Math.min(...levels));
}

/** The zoom at which so many pixels show this part of the world's width or height. */
function zoomFor(pixels: number, part: number): number {
  return Math.floor(Math.log2(pixels / TILE_SIZE / part));
}

export function getZoomLevelByRadius(latitude: number, longitude: number, radius: number, size: Size): number {
  return getZoomLevel(getBounds(getCirclePoints(latitude, longitude, radius)), size);
}

export function getZoomLevelByPoints(points: readonly Position[], size: Size): number {
  return getZoomLevel(getBounds(points), size);
}

/** The size of a still map that is given this room. */
export function getMapLinkSize({ width, height }: Size): Size {
  if (width <= WIDEST_PICTURE) return { width: Math.floor(width), height: Math.floor(height) };
  return { width: WIDEST_PICTURE, height: Math.floor((WIDEST_PICTURE / width) * height) };
}

/** Where a position lies in the picture of the whole world, in pixels from its upper left corner. */
export function project(position: Position, zoom: number): { x: number; y: number } {
  const world = TILE_SIZE * 2 ** zoom;
  return { x: (position.lng() / 360 + 0.5) * world, y: (0.5 - mercator(position.lat())) * world };
}

/** How far north of the equator a latitude is drawn: half the world's height at its upper edge. */
function mercator(latitude: number): number {
  const sine = Math.sin(toRadians(latitude));
  const height = Math.log((1 + sine) / (1 - sine)) / 2;
  return Math.max(Math.min(height, Math.PI), -Math.PI) / 2 / Math.PI;
}
