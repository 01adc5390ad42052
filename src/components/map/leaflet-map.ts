import 'leaflet/dist/leaflet.css';
import './map-ground.css';
import './leaflet-map.css';
import {
  type Coords,
  DivIcon,
  GridLayer,
  type LatLngTuple,
  Map as Leaflet,
  type LeafletEventHandlerFn,
  type LeafletMouseEvent,
  Marker,
  type PathOptions,
  Polygon,
  Polyline,
  Popup,
  TileLayer,
} from 'leaflet';
import { isMotionReduced } from '../../base/animation.ts';
import { Observable } from '../../base/observable.ts';
import { Position } from '../../model/location.ts';
import { type Bounds, LARGEST_ZOOM } from './geo.ts';
import type {
  Drawing,
  DrawingLook,
  InteractiveMap,
  InteractiveMapEvents,
  InteractiveMapOptions,
  Line,
  MapMarker,
  MapProvider,
  MarkerOptions,
} from './interactive-map.ts';
import { getTileAddress, LARGEST_TILE_ZOOM } from './tiles.ts';

/** A map whose tiles hang in a slow network can be used without them. */
const LONGEST_WAIT = 8000;
/** Stays free around an area, in pixels: a marker, which stands on its place, is seen whole. */
const EDGE = 56;

/** Draws maps with Leaflet. */
class LeafletMap extends Observable<InteractiveMapEvents> implements InteractiveMap {
  private readonly map: Leaflet;
  private readonly ground = new GroundLayer();
  private readonly tiles?: TileLayer;
  private isDrawn = false;
  /** What is to be seen as soon as the map has a size. */
  private wanted?: Parameters<InteractiveMap['fitBounds']>;
  /** Until the map stands still: its user hasn't asked for it. */
  private isMovedByClient = false;
  private isZooming = false;

  constructor(
    private readonly el: HTMLElement,
    { center, zoom, tileAddress }: InteractiveMapOptions,
  ) {
    super();
    const isStill = isMotionReduced();
    this.map = new Leaflet(el, {
      center: toPair(center),
      zoom,
      maxZoom: LARGEST_ZOOM,
      zoomControl: false,
      attributionControl: false,
      zoomAnimation: !isStill,
      fadeAnimation: !isStill,
      inertia: !isStill,
      // The copies of the world beside it would have no markers.
      worldCopyJump: true,
    });
    this.listenToPress();
    this.listenToMoves();
    if (tileAddress) this.tiles = this.showTiles(tileAddress);
    else this.showGround(true);
    const timer = setTimeout(() => this.setDrawn(), tileAddress ? LONGEST_WAIT : 0);
    this.own(() => clearTimeout(timer));
  }

  private listenToPress(): void {
    const { el, map } = this;
    map.on('click', ({ originalEvent }: LeafletMouseEvent) => {
      // Also where a marker stands, the finger means the place below it.
      const { lat, lng } = map.mouseEventToLatLng(originalEvent).wrap();
      this.fireEvent('press', new Position(lat, lng));
    });
    el.addEventListener('keydown', (event) => {
      if (event.key !== 'Enter' || event.target !== el) return;
      event.preventDefault();
      this.fireEvent('press', this.getCenter());
    });
    // What scrolls around the map leaves the finger to it.
    for (const name of ['dragstart', 'drag'] as const) el.addEventListener(name, (event) => event.preventDefault());
  }

  private listenToMoves(): void {
    this.map.on({
      dragend: () => this.fireEvent('usermove'),
      zoomstart: () => {
        this.isZooming = true;
      },
      zoomend: () => {
        this.isZooming = false;
        if (!this.isMovedByClient) this.fireEvent('usermove');
      },
      moveend: () => {
        this.isMovedByClient = false;
      },
    });
    this.map.on('zoom viewreset', () => {
      this.map.eachLayer((layer) => layer instanceof Pin && layer.setLatLng(layer.getLatLng()));
    });
  }

  private showTiles(tileAddress: string): TileLayer {
    const tiles = new Tiles(tileAddress, { maxNativeZoom: LARGEST_TILE_ZOOM, maxZoom: LARGEST_ZOOM });
    let loaded = 0;
    let failed = 0;
    tiles.on({
      loading: () => {
        loaded = 0;
        failed = 0;
      },
      tileload: () => loaded++,
      tileerror: () => failed++,
      load: () => {
        if (loaded + failed > 0) this.showGround(loaded === 0);
        this.setDrawn();
      },
    });
    return tiles.addTo(this.map);
  }

  /** Without tiles, a faint grid shows how the map moves. */
  private showGround(isPlain: boolean): void {
    if (this.map.hasLayer(this.ground) === isPlain) return;
    if (isPlain) this.ground.addTo(this.map);
    else this.ground.remove();
    this.fireEvent('tileschange', !isPlain);
  }

  private setDrawn(): void {
    if (this.isDrawn) return;
    this.isDrawn = true;
    this.fireEvent('tilesloaded');
  }

  getCenter(): Position {
    const { lat, lng } = this.map.getCenter().wrap();
    return new Position(lat, lng);
  }

  panTo(position: Position): void {
    this.wanted = undefined;
    this.map.panTo(toPair(position));
  }

  setZoom(zoom: number): void {
    this.isMovedByClient = true;
    this.map.setZoom(zoom);
  }

  fitBounds(bounds: Bounds, covers?: HTMLElement): void {
    const { south, west, north, east } = bounds;
    const { x: width, y: height } = this.map.getSize();
    this.wanted = width > 0 && height > 0 ? undefined : [bounds, covers];
    if (this.wanted) return;
    const corners: LatLngTuple[] = [
      [south, west],
      [north, east < west ? east + 360 : east],
    ];
    this.isMovedByClient = true;
    this.map.fitBounds(corners, {
      paddingTopLeft: [EDGE, EDGE],
      paddingBottomRight: [EDGE, EDGE + (covers?.offsetHeight ?? 0)],
      maxZoom: 16,
    });
  }

  addMarker({ position, el, draggable = false, onDragEnd }: MarkerOptions): MapMarker {
    const icon = new DivIcon({ html: el, className: 'mapMarker', iconSize: undefined });
    const marker = new Pin(toPair(position), { icon, draggable, keyboard: false, bubblingMouseEvents: true });
    if (onDragEnd) marker.on('dragend', onDragEnd);
    marker.addTo(this.map);
    let info: Popup | undefined;
    return {
      getPosition() {
        const { lat, lng } = marker.getLatLng().wrap();
        return new Position(lat, lng);
      },
      setPosition: (next) => void marker.setLatLng(toPair(next)),
      showInfo: (content) => {
        const offset = el.getBoundingClientRect().top - (marker.getElement()?.getBoundingClientRect().top ?? 0);
        info = new Popup({ closeButton: false, offset: [0, offset], maxWidth: 280 });
        info.setLatLng(marker.getLatLng()).setContent(content).openOn(this.map);
      },
      remove: () => {
        // It doesn't fade: its content is gone with the marker.
        const bubble = info?.getElement();
        info?.remove();
        bubble?.remove();
        marker.remove();
      },
    };
  }

  addArea(outline: readonly Position[], look?: DrawingLook): Drawing {
    const area = new Polygon(outline.map(toPair), { ...toStyle('mapArea', look), interactive: false });
    area.addTo(this.map);
    return area;
  }

  addLine(points: readonly Position[], look?: DrawingLook): Line {
    const line = new Polyline(points.map(toPair), { ...toStyle('mapLine', look), interactive: false });
    line.addTo(this.map);
    return { addPoint: (position) => void line.addLatLng(toPair(position)), remove: () => void line.remove() };
  }

  resize(): void {
    this.map.invalidateSize({ animate: false });
    if (this.wanted) this.fitBounds(...this.wanted);
  }

  reload(): void {
    this.tiles?.redraw();
  }

  override destroy(): void {
    if (this.isDestroyed) return;
    super.destroy();
    // Leaflet ends a zoom that has begun, for which it needs the map.
    if (this.isZooming) this.map.once('moveend', () => this.map.remove());
    else this.map.remove();
  }
}

export const createLeafletMap: MapProvider = (el, options) => new LeafletMap(el, options);

/** Leaflet looks through all listeners for each new one, which takes long with thousands: the map places its markers. */
class Pin extends Marker {
  override getEvents(): Record<string, LeafletEventHandlerFn> {
    return {};
  }
}

class Tiles extends TileLayer {
  constructor(
    private readonly pattern: string,
    options: ConstructorParameters<typeof TileLayer>[1],
  ) {
    super(pattern, options);
  }

  override getTileUrl({ x, y, z }: Coords): string {
    return getTileAddress(this.pattern, x, y, z);
  }
}

class GroundLayer extends GridLayer {
  protected override createTile(): HTMLElement {
    const tile = document.createElement('div');
    tile.className = 'mapGround';
    return tile;
  }
}

function toPair(position: Position): LatLngTuple {
  return [position.lat(), position.lng()];
}

/** A class gives drawings their usual look; what is given here wins over it. */
function toStyle(className: string, { color, opacity, width }: DrawingLook = {}): PathOptions {
  const style: PathOptions = { className: color ? '' : className };
  // Leaflet draws nothing when a value is there and undefined.
  if (color) style.color = color;
  if (opacity !== undefined) style.fillOpacity = opacity;
  if (width !== undefined) style.weight = width;
  return style;
}
