import './places-map.css';
import { Button } from '../../base/button.ts';
import type { Component } from '../../base/component.ts';
import { Container } from '../../base/container.ts';
import { endSignal } from '../../base/end-signal.ts';
import type { ViewConfig } from '../../base/panel-lifecycle.ts';
import { dispatch } from '../../base/registry.ts';
import { getDemoConfig } from '../../core/hints.ts';
import type { InstructionMessage, MessageTarget } from '../../core/instruction-message.ts';
import { text, textMarkup } from '../../core/texts.ts';
import { changeable, type UsableItem } from '../../model/item-status.ts';
import type { Position } from '../../model/location.ts';
import { hideWait, showWait } from '../../net/wait-mask.ts';
import { getBounds, getCirclePoints } from './geo.ts';
import type { Drawing, DrawingLook, MapMarker } from './interactive-map.ts';
import { MapView, type MapViewEvents } from './map-view.ts';
import { createPin, onMarkerTap } from './markers.ts';

/** A radius in kilometres, or with a look of its own. */
export type MapCircle = number | ({ radius: number } & DrawingLook);

export interface PlaceMarker {
  position: Position;
  draggable?: boolean;
  /** File name of its picture. */
  src?: string;
  info?: PlaceInfo;
  circle?: MapCircle;
}

/** Opens above a marker when it is tapped. */
export interface PlaceInfo {
  /** What the marker is called for those who can't see it. */
  label: string;
  /** Made with the first tap, since a map can have thousands of markers. It ends with the marker. */
  create: () => Component;
}

/** Markers alone, or with the wish to see all of them. */
export type PlaceMarkers = readonly PlaceMarker[] | { markers: readonly PlaceMarker[]; zoom?: unknown };

/** What the map shows. With a callback, the user picks a place. */
export interface MapViewConfig extends ViewConfig {
  location?: Position;
  zoom?: number;
  /** Around the location. */
  circle?: MapCircle;
  markers?: PlaceMarkers;
  callback?: (position: Position) => void;
  /** The place of this item can only be changed by those who may change the item. */
  item?: UsableItem;
  /** Begins where the user is. */
  centerMap?: boolean;
  /** Stand below the map's own buttons. */
  controls?: Component[];
  /** False where the places aren't those of an item: the hints are about that. */
  hasHints?: boolean;
}

interface PlacesMapEvents extends MapViewEvents {
  close: [];
}

const USUAL_ZOOM = 16;

/** The map that fills a screen: it shows places, or lets the user pick one. */
export class PlacesMap extends MapView {
  declare readonly Events: PlacesMapEvents;
  override cls = 'placesMap';
  viewConfig: MapViewConfig = {};

  private markers: MapMarker[] = [];
  private circles: Drawing[] = [];
  protected closeButton!: Button;
  private setButton!: Button;
  private saveButton!: Button;
  private controls!: Container;
  /** Given before there was a map to put them on. */
  private waiting: PlaceMarkers[] = [];
  /** The next tap on the map is the place. */
  private isPicking = false;
  /** Ends what was placed with it. */
  private placed = new AbortController();
  /** The map begins where the user is, as soon as that is known. */
  private located?: Promise<void>;
  /** What has opened above the markers. */
  private infos: Component[] = [];

  protected override initComponent(): void {
    super.initComponent();
    this.closeButton = Button.create({
      cls: 'mapButton mapClose',
      ariaLabel: text('back'),
      handler: () => void this.fireEvent('close'),
    });
    this.setButton = Button.create({
      cls: 'mapWideButton',
      text: text('map.setPosition'),
      handler: () => this.onSetPosition(),
    });
    this.saveButton = Button.create({
      cls: 'mapWideButton',
      ui: 'confirm',
      text: text('save'),
      handler: () => this.onButtonDonePressed(),
    });
    this.controls = Container.create({ cls: 'mapControls' });
    this.add(
      this.closeButton,
      Container.create({ cls: 'mapButtons', items: [...this.createButtons(), this.controls] }),
    );
    this.addListener('press', (position) => this.onPress(position));
    this.addListener('maprender', () => void this.showWaiting());
    this.own(() => this.endPlaced());
    this.showPlaces(this.viewConfig);
  }

  /** One above the other, at the lower edge. */
  protected createButtons(): Button[] {
    return [this.locateButton, this.setButton, this.saveButton];
  }

  /** Begins anew with something else to show. */
  showPlaces(viewConfig: MapViewConfig): void {
    const { location, zoom = USUAL_ZOOM, markers = [], callback, controls = [], centerMap } = viewConfig;
    this.viewConfig = viewConfig;
    this.setPicking(false);
    this.setButton.setVisible(callback !== undefined);
    this.saveButton.setVisible(callback !== undefined);
    this.saveButton.disable();
    this.controls.removeAll();
    this.controls.add(...controls);
    this.setZoom(zoom);
    if (location) this.setLocation(location);
    this.clearMarkers();
    this.waiting.push(markers);
    if (this.map) this.onMapRendered();
    if (centerMap) this.located = this.centerMap(false);
  }

  /** Until it is seen what the map shows. */
  private async showWaiting(): Promise<void> {
    showWait({ target: this.canvas });
    await new Promise<void>((resolve) => this.addListener('tilesloaded', resolve, { single: true }));
    await this.located;
    hideWait(this.canvas);
  }

  protected override onMapRendered(): void {
    const { location, circle } = this.viewConfig;
    if (location && circle) this.setCircle(location, circle);
    for (const markers of this.waiting.splice(0)) this.addMarkersToMap(markers);
  }

  // ---------------------------------------------------------------------------------------------- markers and circles

  clearMarkers(): void {
    this.endPlaced();
    this.placed = new AbortController();
    for (const drawing of [...this.markers, ...this.circles]) drawing.remove();
    this.markers = [];
    this.circles = [];
    this.waiting = [];
  }

  private endPlaced(): void {
    endSignal(this.placed);
    for (const info of this.infos.splice(0)) info.destroy();
  }

  addMarkersToMap(markers: PlaceMarkers = []): void {
    if (!this.map) {
      this.waiting.push(markers);
      return;
    }
    const isWhole = 'markers' in markers;
    const list = isWhole ? markers.markers : markers;
    for (const marker of list) {
      this.addMarkerToMap(marker);
      if (marker.circle) this.setCircle(marker.position, marker.circle);
    }
    if (!isWhole || !markers.zoom || list.length === 0) return;
    this.map.fitBounds(getBounds(list.map(({ position }) => position)), this.controls.el);
  }

  private addMarkerToMap({ position, draggable, src, info }: PlaceMarker): void {
    const { map } = this;
    if (!map) return;
    const el = createPin(src ?? (this.viewConfig.callback ? 'maps_marker_red.png' : undefined));
    const marker = map.addMarker({ position, el, draggable, onDragEnd: () => this.saveButton.enable() });
    this.markers.push(marker);
    if (!info) return;
    el.ariaLabel = info.label;
    let content: Component | undefined;
    onMarkerTap(el, this.placed.signal, () => {
      if (!content) {
        content = info.create();
        this.infos.push(content);
      }
      marker.showInfo(content.el);
      content.markRendered();
    });
  }

  setCircle(position: Position, circle: MapCircle): void {
    const { radius, ...look } = typeof circle === 'number' ? { radius: circle } : circle;
    const outline = getCirclePoints(position.lat(), position.lng(), radius);
    if (this.map) this.circles.push(this.map.addArea(outline, look));
  }

  // -------------------------------------------------------------------------------------------------- picking a place

  private onSetPosition(): void {
    const { item } = this.viewConfig;
    if (!item || changeable(item)) this.setPicking(true);
  }

  private setPicking(isPicking: boolean): void {
    this.isPicking = isPicking;
    this.setButton.setText(text(isPicking ? 'map.tapMap' : 'map.setPosition'));
    this.setButton.setDisabled(isPicking);
  }

  private onPress(position: Position): void {
    if (!this.isPicking) return;
    this.setPicking(false);
    this.placeMarker(position);
  }

  private placeMarker(position: Position): void {
    this.clearMarkers();
    this.addMarkerToMap({ position, draggable: true });
    this.saveButton.enable();
    this.setLocation(position);
  }

  private onButtonDonePressed(): void {
    const position = this.markers.at(-1)?.getPosition();
    const { callback } = this.viewConfig;
    this.fireEvent('close');
    if (position) callback?.(position);
  }

  override centerMap(ask: boolean): Promise<void> {
    this.setZoom(USUAL_ZOOM);
    return super.centerMap(ask);
  }

  // ------------------------------------------------------------------------------------------------------------ hints

  showHints(): void {
    if (this.viewConfig.hasHints === false) return;
    const hint = (number: number, showByEl?: MessageTarget): InstructionMessage => ({
      title: { text: textMarkup(`app.demo.viewItemLocation${number}.title`) },
      text: textMarkup(`app.demo.viewItemLocation${number}.msg`),
      showByEl,
    });
    const messages: InstructionMessage[] = [];
    if (!getDemoConfig('viewItemLocation')) {
      messages.push(hint(1), hint(2, { el: this.locateButton, highlight: 'mask' }));
    }
    if (this.viewConfig.callback && !getDemoConfig('viewItemLocationChange')) {
      messages.push(hint(3, { el: this.setButton, highlight: 'box' }));
    }
    if (messages.length === 0) return;
    dispatch({
      controller: 'controllerInstructions',
      action: 'showMessages',
      messages,
      defaults: { ui: 'confirm' },
    });
  }
}
