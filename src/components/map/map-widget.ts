import './map-widget.css';
import { animate } from '../../base/animation.ts';
import type { Code } from '../../base/code.ts';
import { Container } from '../../base/container.ts';
import { App } from '../../core/app.ts';
import { Position } from '../../model/location.ts';
import { User } from '../../model/user.ts';
import type { InteractiveMap } from './interactive-map.ts';
import { MapView } from './map-view.ts';
import { CustomMarker, type CustomMarkerOptions, createPictureMarker } from './markers.ts';

export interface MapEntry {
  lat: number | string;
  lng: number | string;
  /** Address of a picture. */
  img?: string;
  id?: Code;
  /** Accessible name. */
  label?: string;
}

/** Entries alone, or with options for the markers of all of them. */
export type MapMarkers = readonly MapEntry[] | { markers: readonly MapEntry[]; markerConfig?: CustomMarkerOptions };

/** The first tiles are followed by others, and by the markers. */
const DRAWN_DELAY = 2000;

/** So many markers of one place stand beside each other, the others above them. */
const IN_ROW = 3;
const MARKER_ROOM = 52;

/** Where strangers' things are is only known roughly: those at the same place would cover each other. */
function moveAside({ el }: CustomMarker, rank: number): void {
  el.style.left = `${(rank % IN_ROW) * MARKER_ROOM}px`;
  el.style.bottom = `${Math.floor(rank / IN_ROW) * MARKER_ROOM}px`;
}

/** The map that a screen places among its items: it begins where the user is and shows things by their pictures. */
export class MapWidget extends MapView {
  override cls = 'mapClass noTabletPadding';
  defaultZoom = 12;
  /** false: the loading panel stays until somebody hides it. */
  autoHideLoading = true;
  /** Asks for the position at the beginning where the user hasn't allowed it yet. */
  positionPermissionAlert = true;
  autoCenterMap = true;
  /** Wait for the map. */
  markers?: MapMarkers;

  /** The first tiles are there, and what follows them. */
  mapRendered = false;
  private placed: CustomMarker[] = [];
  private loadingPanel?: HTMLElement;

  override enableGoogleMaps(): boolean {
    if (!App.config.hasConnection) this.hideLoadingPanel();
    return super.enableGoogleMaps();
  }

  protected override onMapRendered(_map: InteractiveMap): void {
    if (this.autoCenterMap) this.centerMap(this.positionPermissionAlert);
    if (App.config.hasConnection) this.showLoadingPanel();
    this.add(
      Container.create({
        cls: 'floatingButtons icons noBackDrop',
        items: [this.locateButton],
      }),
    );
    if (this.markers) this.setMarkers(this.markers);
    this.addListener('tilesloaded', () => this.later(DRAWN_DELAY, () => this.onDrawn()), { single: true });
  }

  private onDrawn(): void {
    this.mapRendered = true;
    if (this.autoHideLoading) this.hideLoadingPanel();
  }

  /** For a position that is only a guess: it counts where no other one is known. */
  setAlternativeLocation(position: Position): void {
    if (this.activePosition) return;
    this.setLocation(position);
    this.setZoom(this.defaultZoom);
  }

  setMarkers(markers: MapMarkers, clear = false): void {
    const { map } = this;
    if (!map) {
      this.markers = markers;
      return;
    }
    this.markers = undefined;
    if (clear) this.clearMarkers();
    const { markers: entries, markerConfig } = 'markers' in markers ? markers : { markers, markerConfig: {} };
    const taken = new Map<string, number>();
    for (const { lat, lng, img, id, label } of entries) {
      const options = { picture: img, id, label, ...markerConfig };
      const marker = new CustomMarker(map, new Position(Number(lat), Number(lng)), options);
      const place = `${lat},${lng}`;
      const rank = taken.get(place) ?? 0;
      taken.set(place, rank + 1);
      moveAside(marker, rank);
      this.placed.push(marker);
    }
  }

  clearMarkers(): void {
    for (const marker of this.placed) marker.remove();
    this.placed = [];
  }

  // ---------------------------------------------------------------------------------------------- until it is drawn

  private showLoadingPanel(): void {
    const { userCode, name, picture } = App.config.userConfig ?? {};
    const marker = createPictureMarker(picture ? new User(userCode, name, picture).getPicture() : undefined);
    marker.classList.add('startPing');
    this.loadingPanel = document.createElement('div');
    this.loadingPanel.className = 'mapLoadingPanel';
    this.loadingPanel.append(marker);
    this.el.append(this.loadingPanel);
  }

  /** At once where the map is drawn, else as soon as it is. */
  hideLoadingPanel(): void {
    const { loadingPanel } = this;
    if (!this.mapRendered && App.config.hasConnection) {
      this.autoHideLoading = true;
      return;
    }
    this.loadingPanel = undefined;
    if (loadingPanel) animate(loadingPanel, { type: 'fade', after: () => loadingPanel.remove() }, true);
  }

  protected override onDestroy(): void {
    this.clearMarkers();
    super.onDestroy();
  }
}
