import './map-view.css';
// Comes with the code, so that it is there without a connection, too.
import locateIcon from '@phosphor-icons/core/assets/regular/crosshair.svg?inline';
import { Button } from '../../base/button.ts';
import type { ComponentEvents } from '../../base/component.ts';
import { Container } from '../../base/container.ts';
import { App } from '../../core/app.ts';
import { buildSettings } from '../../core/build-settings.ts';
import { text } from '../../core/texts.ts';
import type { Position } from '../../model/location.ts';
import { createFullScreenButton } from './full-screen-button.ts';
import type { InteractiveMap } from './interactive-map.ts';
import { createMapNote } from './map-notes.ts';
import { getMapProvider, loadMapProvider } from './map-provider.ts';
import { getMyPosition, getNearByLocation } from './my-position.ts';

export interface MapViewEvents extends ComponentEvents {
  /** The map is there and can be drawn on. */
  maprender: [map: InteractiveMap];
  /** It shows something. */
  tilesloaded: [];
  /** The user wanted to know where he is. */
  located: [position: Position];
  /** Somebody has tapped the map. */
  press: [position: Position];
}

/**
 * An interactive map in the page, with whatever stands over it. It can be told where to look before it is there. Where
 * tiles are missing, it goes on over a plain ground and says so.
 */
export class MapView extends Container {
  declare readonly Events: MapViewEvents;
  override baseCls = 'mapView';
  /** Where the map begins. */
  center: Position = getNearByLocation();
  zoom = 16;
  /** Pattern of the tiles' addresses. */
  tileAddress = buildSettings.tileAddress;
  map?: InteractiveMap;
  /** Where the map was moved to last. */
  activePosition?: Position;

  /** For the subclass to place. */
  protected locateButton!: Button;
  protected readonly canvas = document.createElement('div');
  private note?: HTMLElement;
  /** As far as is known. */
  private hasTiles = true;

  protected override initComponent(): void {
    this.canvas.className = 'mapCanvas';
    this.canvas.ariaLabel = text('app.demo.viewItemLocation1.title');
    this.canvas.setAttribute('role', 'application');
    this.el.append(this.canvas);
    this.locateButton = this.createLocateButton();
    super.initComponent();
    this.add(...createFullScreenButton(this.el));
    this.listenTo(App, 'googleInitialized', () => void this.enableGoogleMaps());
    this.listenTo(App, 'offline', () => void this.enableGoogleMaps());
    this.listenTo(App, 'online', () => this.onOnline());
    const observer = new ResizeObserver(() => this.map?.resize());
    observer.observe(this.el);
    this.own(() => observer.disconnect());
    this.own(() => this.map?.destroy());
  }

  protected override afterRender(): void {
    super.afterRender();
    this.load();
  }

  private async load(): Promise<void> {
    if (this.enableGoogleMaps()) return;
    if (await loadMapProvider()) return;
    this.hasTiles = false;
    this.updateNote();
  }

  /** Draws the map where that can be done by now, and answers whether it can. */
  enableGoogleMaps(): boolean {
    const createMap = getMapProvider();
    if (createMap && this.rendered && !this.map) {
      const { center, zoom, tileAddress } = this;
      this.map = createMap(this.canvas, { center, zoom, tileAddress });
      this.hasTiles = tileAddress !== '';
      this.map.addListener({
        press: (position) => this.fireEvent('press', position),
        tilesloaded: () => this.fireEvent('tilesloaded'),
        tileschange: (hasTiles) => {
          this.hasTiles = hasTiles;
          this.updateNote();
        },
      });
      this.onMapRendered(this.map);
      this.fireEvent('maprender', this.map);
    }
    this.updateNote();
    return createMap !== undefined;
  }

  protected onMapRendered(_map: InteractiveMap): void {}

  private onOnline(): void {
    this.map?.reload();
    this.load();
  }

  private updateNote(): void {
    this.note?.remove();
    this.note = createMapNote(App.config.hasConnection && this.hasTiles, true);
    this.el.append(this.note);
  }

  setLocation(position: Position): void {
    this.activePosition = position;
    this.center = position;
    this.map?.panTo(position);
  }

  setZoom(zoom: number): void {
    this.zoom = zoom;
    this.map?.setZoom(zoom);
  }

  /** Moves to where the user is, when that can be found out. Resolves when it has been tried. */
  centerMap(ask: boolean): Promise<void> {
    const { locateButton } = this;
    locateButton.setTurning(true);
    return new Promise((resolve) => {
      const callback = (position: Position | false): void => {
        if (this.isDestroyed) return;
        locateButton.setTurning(false);
        resolve();
        if (!position) return;
        this.setLocation(position);
        if (ask) this.fireEvent('located', position);
      };
      getMyPosition({ callback, ask, report: true });
    });
  }

  private createLocateButton(): Button {
    return Button.create({
      cls: 'mapButton',
      ariaLabel: text('app.demo.viewItemLocation2.title'),
      icon: locateIcon,
      iconMask: true,
      handler: () => void this.centerMap(true),
    });
  }
}
