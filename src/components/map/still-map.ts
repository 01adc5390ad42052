import './map-ground.css';
import './still-map.css';
import { Component } from '../../base/component.ts';
import { App } from '../../core/app.ts';
import { buildSettings } from '../../core/build-settings.ts';
import type { Position } from '../../model/location.ts';
import { getCirclePoints, getZoomLevelByRadius, project, TILE_SIZE } from './geo.ts';
import { createMapNote } from './map-notes.ts';
import { createPin } from './markers.ts';
import { getTileAddress, LARGEST_TILE_ZOOM } from './tiles.ts';

const USUAL_ZOOM = 15;
const SVG = 'http://www.w3.org/2000/svg';

export interface MapPicture {
  /** The middle. Without it, there is only the ground. */
  location?: Position;
  /** By default the largest that shows the whole circle. */
  zoom?: number;
  /** Kilometres around the location; 0: none. */
  circle?: number;
  marker?: boolean;
}

/**
 * A map that is only looked at: in a form, a list, a chat. It fills the room that it is given, needs none of the code
 * of a map that moves, and where tiles are missing it shows the same on a plain ground.
 */
export class StillMap extends Component implements MapPicture {
  override baseCls = 'stillMap mapGround';
  location?: Position;
  zoom?: number;
  circle = 0;
  marker = true;
  /** Pattern of the tiles' addresses. */
  tileAddress = buildSettings.tileAddress;

  protected override initComponent(): void {
    super.initComponent();
    this.listenTo(App, 'online', () => this.draw());
    this.listenTo(App, 'offline', () => this.draw());
    const observer = new ResizeObserver(() => this.draw());
    observer.observe(this.el);
    this.own(() => observer.disconnect());
  }

  /** Shows something else; what isn't given is as it is by default. */
  setPicture({ location, zoom, circle = 0, marker = true }: MapPicture): void {
    Object.assign(this, { location, zoom, circle, marker });
    this.draw();
  }

  private draw(): void {
    const { location, circle, el } = this;
    const { clientWidth: width, clientHeight: height } = el;
    el.replaceChildren();
    if (!location || width === 0 || height === 0) return;
    const zoom = this.chooseZoom(location);
    const centre = document.createElement('div');
    centre.className = 'stillMapCentre';
    if (this.tileAddress) centre.append(...this.createTiles(location, zoom));
    if (circle > 0) centre.append(createCircle(location, circle, zoom));
    if (this.marker) centre.append(createMarker());
    el.append(centre, createMapNote(App.config.hasConnection && this.tileAddress !== ''));
  }

  private chooseZoom(location: Position): number {
    const { zoom, circle, el } = this;
    const size = { width: el.clientWidth, height: el.clientHeight };
    const wanted =
      zoom ?? (circle > 0 ? getZoomLevelByRadius(location.lat(), location.lng(), circle, size) : USUAL_ZOOM);
    return Math.min(wanted, LARGEST_TILE_ZOOM);
  }

  private createTiles(location: Position, zoom: number): HTMLImageElement[] {
    const { x, y } = project(location, zoom);
    const count = 2 ** zoom;
    const tiles: HTMLImageElement[] = [];
    const [left, right] = tileRange(x, this.el.clientWidth);
    const [top, bottom] = tileRange(y, this.el.clientHeight);
    for (let row = Math.max(0, top); row <= Math.min(bottom, count - 1); row++) {
      for (let column = left; column <= right; column++) {
        const tile = createImage(getTileAddress(this.tileAddress, ((column % count) + count) % count, row, zoom));
        tile.style.left = `${Math.round(column * TILE_SIZE - x)}px`;
        tile.style.top = `${Math.round(row * TILE_SIZE - y)}px`;
        tile.width = TILE_SIZE;
        tile.height = TILE_SIZE;
        tile.addEventListener('error', () => this.onTileMissing(tile));
        tiles.push(tile);
      }
    }
    return tiles;
  }

  private onTileMissing(tile: HTMLElement): void {
    const centre = tile.parentElement;
    tile.remove();
    if (!centre?.isConnected || centre.querySelector('img')) return;
    this.el.lastElementChild?.replaceWith(createMapNote(false));
  }
}

/** The first and the last tile that a picture around this pixel needs. */
function tileRange(middle: number, length: number): [first: number, last: number] {
  return [Math.floor((middle - length / 2) / TILE_SIZE), Math.floor((middle + length / 2) / TILE_SIZE)];
}

function createCircle(location: Position, radius: number, zoom: number): Element {
  const middle = project(location, zoom);
  const points = getCirclePoints(location.lat(), location.lng(), radius).map((point) => {
    const { x, y } = project(point, zoom);
    return `${x - middle.x},${y - middle.y}`;
  });
  const svg = document.createElementNS(SVG, 'svg');
  const area = document.createElementNS(SVG, 'polygon');
  area.setAttribute('class', 'mapArea');
  area.setAttribute('points', points.join(' '));
  svg.append(area);
  return svg;
}

function createMarker(): HTMLElement {
  const marker = createPin('maps_marker_red.png');
  marker.classList.add('stillMapMarker');
  return marker;
}

function createImage(address: string): HTMLImageElement {
  const image = document.createElement('img');
  image.src = address;
  image.alt = '';
  image.draggable = false;
  return image;
}
