import type { Observable } from '../../base/observable.ts';
import type { Position } from '../../model/location.ts';
import type { Bounds } from './geo.ts';

/** All that the client asks of a map that can be moved. Nobody else knows who draws it. */
export interface InteractiveMap extends Observable<InteractiveMapEvents> {
  getCenter(): Position;
  panTo(position: Position): void;
  setZoom(zoom: number): void;
  /** `covers` stands over the lower end of the map: the area is shown above it. */
  fitBounds(bounds: Bounds, covers?: HTMLElement): void;
  addMarker(marker: MarkerOptions): MapMarker;
  /** An area in the usual colour, or in one of its own. */
  addArea(outline: readonly Position[], look?: DrawingLook): Drawing;
  addLine(points: readonly Position[], look?: DrawingLook): Line;
  /** The element around it has another size. */
  resize(): void;
  /** Asks for the tiles again that could not be loaded. */
  reload(): void;
  destroy(): void;
}

export interface InteractiveMapEvents {
  /** Somebody has tapped the map, or has pressed Enter on it: that means its middle. */
  press: [position: Position];
  /** The map as it was at first is drawn: with its tiles, or without those that don't come. */
  tilesloaded: [];
  /** Whether there are tiles or only the plain ground. */
  tileschange: [hasTiles: boolean];
  /** Somebody has moved the map or zoomed it by hand. */
  usermove: [];
}

export interface Drawing {
  remove(): void;
}

export interface Line extends Drawing {
  /** The line goes on to there. */
  addPoint(position: Position): void;
}

export interface DrawingLook {
  color?: string;
  /** Of the fill, or of the line. */
  opacity?: number;
  /** Of the line, in pixels. */
  width?: number;
}

export interface MarkerOptions {
  position: Position;
  /** The element hangs from the position by its upper left corner. */
  el: HTMLElement;
  draggable?: boolean;
  onDragEnd?: () => void;
}

export interface MapMarker extends Drawing {
  getPosition(): Position;
  setPosition(position: Position): void;
  /** Opens a window above the marker; an open one closes. */
  showInfo(content: HTMLElement): void;
}

export interface InteractiveMapOptions {
  center: Position;
  zoom: number;
  /** Pattern of the tiles' addresses; empty: the plain ground. */
  tileAddress: string;
}

export type MapProvider = (el: HTMLElement, options: InteractiveMapOptions) => InteractiveMap;
