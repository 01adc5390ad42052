/*
 * Draws a trip as a line with a marker at its end, and keeps drawing while the trip goes on.
 * showPlaces tells apart a trip recorded here, a given track that is still running and one of the
 * past, and for the first two listens to the item. Points recorded here come one by one with the
 * item's events; for a followed track the whole line is requested again and replaces the drawing.
 * Two flags steer the camera: whether it follows at all, and whether it shows the whole way or the
 * last point.
 */
import './track-map.css';
import { Button } from '../../base/button.ts';
import { type Code, sameCode } from '../../base/code.ts';
import { type MarkupValue, setContent } from '../../base/markup.ts';
import { lookup } from '../../base/registry.ts';
import { App } from '../../core/app.ts';
import { checkDemo } from '../../core/demo-guard.ts';
import { getStartOptions } from '../../core/local-config.ts';
import { text } from '../../core/texts.ts';
import type { Item } from '../../model/item.ts';
import { writeMetres } from '../../model/item-prices.ts';
import { Position } from '../../model/location.ts';
import { getBounds } from './geo.ts';
import type { Line } from './interactive-map.ts';
import { CustomMarker } from './markers.ts';
import { type MapViewConfig, PlacesMap } from './places-map.ts';
import { requestTrack, type Track } from './track-request.ts';

/**
 * With a track given, tracking has no effect: the track is what is drawn.
 */
export interface TrackMapConfig extends MapViewConfig {
  /** Whose trip it is. */
  itemObject?: Item;
  /** The trip that the user records, or may begin here. */
  tracking?: boolean;
  /** A trip that was recorded; or that another device records, and then the map follows it. */
  track?: Track;
}

/** Fewer points are no way that is worth to be seen whole. */
const WAY = 3;

/** The map that also shows trips: those of the past, and those that go on. */
export class TrackMap extends PlacesMap {
  declare viewConfig: TrackMapConfig;
  /** The map goes along with the trip, until the user moves it. */
  private autoCenterMap = true;
  /** It shows the whole way, and not only where it ends. */
  private autoCenterBounds = true;
  private trackButton!: Button;
  private way: Position[] = [];
  private line?: Line;
  private driver?: CustomMarker;
  /** For developers: how the last point was found. */
  private info?: MarkupValue;
  /** Ends with what is shown. */
  private endShow?: () => void;

  protected override initComponent(): void {
    super.initComponent();
    // Looked up at the end and not now, since showPlaces puts another function here for each trip
    // that it follows.
    this.own(() => this.endShow?.());
    this.listenTo(App, 'resume', () => {
      if (this.way.length >= WAY) this.centerBounds();
    });
    this.addListener('maprender', (map) => {
      map.addListener('usermove', () => {
        this.autoCenterMap = false;
      });
    });
  }

  protected override createButtons(): Button[] {
    this.trackButton = Button.create({ cls: 'mapWideButton', handler: () => this.onButtonTrackingPressed() });
    return [...super.createButtons(), this.trackButton];
  }

  override showPlaces(viewConfig: TrackMapConfig): void {
    const { itemObject: item, tracking, track } = viewConfig;
    const isLive = item !== undefined && tracking === true && !track;
    this.autoCenterMap = true;
    this.autoCenterBounds = true;
    // A given track is followed while it is still the item's running trip; a past one, say 4 while
    // 5 runs, stays as it was drawn.
    const isFollowed = item !== undefined && track !== undefined && isRunning(item, track);
    this.trackButton.setVisible(isLive || (isFollowed && item.isTracking(App.config.myUserCode)));
    super.showPlaces(viewConfig);
    // The listeners of the former item go first, or two trips would draw on one map.
    this.endShow?.();
    this.endShow = undefined;
    if (isLive) this.endShow = this.followOwnTrip(item);
    else if (isFollowed) this.endShow = this.followTrip(item, track);
    // Comes after setVisible, because a hidden button counts as not driving.
    this.updateButtons();
  }

  /**
   * A given track may be shown whole, a trip being recorded is centred on its last point. Before
   * this moment setTrack would have drawn nothing, as it needs the map.
   */
  protected override onMapRendered(): void {
    super.onMapRendered();
    const { itemObject: item, tracking, track } = this.viewConfig;
    if (track) this.setTrack(track);
    else if (tracking && item?.isTracking()) this.setTrack(item.tracking, false);
  }

  // ------------------------------------------------------------------------------------------------- trips that go on

  private followOwnTrip(item: Item): () => void {
    return item.addListener({
      TrackingStarted: () => {
        this.trackButton.setLoading(false);
        // Without a point yet, this draws nothing; the line then begins with the first point that
        // is added.
        this.setTrack(item.tracking, false);
        this.updateButtons();
      },
      TrackingPointAdded: (lat, lng, _distance, info, userCode) => {
        this.onTrackingPointAdded(new Position(Number(lat), Number(lng)), userCode as Code, info as MarkupValue);
        // The whole way is shown until centerMap is called, then just the newest point. Neither
        // call moves the camera while autoCenterMap is off.
        if (this.autoCenterBounds) this.centerBounds();
        else this.centerLast();
        this.updateButtons();
      },
      TrackingStopping: () => void this.trackButton.setLoading(true),
      TrackingStopped: () => {
        this.trackButton.setLoading(false);
        this.clearMarkers();
        // It may have been locked while the trip went on.
        if (item.isOn('isLocked') && !item.admin) this.trackButton.hide();
        this.updateButtons();
      },
    });
  }

  /** Each synchronisation that tells of the trip may have new points. */
  private followTrip(item: Item, { movementCode }: Track): () => void {
    return item.addListener({
      ForeignItemTrackingActive: () => {
        // The item may have gone on to another trip, whose points don't belong here.
        if (!sameCode(item.tracking.movementCode, movementCode)) return;
        this.updateButtons();
        requestTrack({ itemCode: item.itemCode, movementCode, backgroundRequest: true }, (track) => {
          // The answer comes later: by then the map may be destroyed or show another item. The
          // camera goes to the last point instead of being fitted anew.
          if (track && !this.isDestroyed && this.viewConfig.itemObject === item) this.setTrack(track, false);
        });
      },
      // The way stays on the map, and there is nothing to end any more.
      ForeignItemTrackingStopped: () => {
        this.trackButton.hide();
        this.updateButtons();
      },
    });
  }

  /** While the user drives, the buttons are large. */
  private updateButtons(): void {
    const { itemObject: item } = this.viewConfig;
    // Somebody else's trip doesn't count, and neither does the user's own where the button is
    // hidden.
    const isDriving = Boolean(!this.trackButton.hidden && item?.isTracking(App.config.myUserCode));
    for (const button of [this.closeButton, this.locateButton]) button.el.classList.toggle('kv-double-size', isDriving);
    this.trackButton.el.classList.toggle('kv-button-decline', isDriving);
    this.trackButton.el.classList.toggle('kv-button-confirm', !isDriving);
    // A distance of 1110 can read “End (1.11 km)”. When not driving, the text is empty and the
    // label for recording takes its place.
    const written = item && isDriving ? `${text('end')} (${writeMetres(item, item.tracking.distance)})` : '';
    this.trackButton.setText(written || text('item.position.record'));
  }

  private onButtonTrackingPressed(): void {
    const { itemObject: item } = this.viewConfig;
    if (!item || checkDemo(false, item.itemCode)) return;
    if (item.isTracking(App.config.myUserCode)) {
      lookup('itemOptions').showItemOptions({ item });
      return;
    }
    // Stays loading until the callback or one of the item's events ends it.
    this.trackButton.setLoading(true);
    const callback = (isStarted: boolean): void => {
      if (this.isDestroyed) return;
      this.trackButton.setLoading(false);
      if (isStarted) {
        this.autoCenterBounds = true;
        this.autoCenterMap = true;
      }
      this.updateButtons();
    };
    lookup('itemOptions').initializeTracking(item, { callback });
  }

  // --------------------------------------------------------------------------------------------------- drawing a trip

  /** Draws a whole trip in place of everything else. */
  setTrack({ points, userCode }: Track, isFitted = true): void {
    // Leaves the present drawing alone if there is no map yet or the track is empty.
    if (!this.map || points.length === 0) return;
    this.clearMarkers();
    this.way = points.map(({ lat, lng }) => new Position(Number(lat), Number(lng)));
    this.line = this.map.addLine(this.way);
    this.showDriver(userCode, points.at(-1)?.mapMarkerInfo);
    this.centerLast();
    // With two points the map stays centred on the last; from three on, the whole way is fitted,
    // if the flags allow it.
    if (isFitted && this.way.length >= WAY) this.centerBounds();
  }

  private onTrackingPointAdded(position: Position, userCode?: Code, info?: MarkupValue): void {
    if (!this.map) return;
    this.way.push(position);
    this.line ??= this.map.addLine([]);
    this.line.addPoint(position);
    this.showDriver(userCode, info);
  }

  /** Stands where the trip has come to. */
  private showDriver(userCode?: Code, info?: MarkupValue): void {
    const position = this.way.at(-1);
    if (!this.map || !position) return;
    this.info = info;
    if (this.driver) {
      // The marker keeps the user and label it was made with and just moves. The info was stored
      // before, so a click tells of the newest point.
      this.driver.setPosition(position);
      return;
    }
    const click = getStartOptions().dev ? () => this.showInfo() : undefined;
    const label = lookup('TreeStore').getUser(userCode)?.name;
    this.driver = new CustomMarker(this.map, position, { userCode, label, click });
  }

  private showInfo(): void {
    if (!this.info) return;
    const content = document.createElement('div');
    setContent(content, this.info);
    this.driver?.showInfo(content);
  }

  override clearMarkers(): void {
    super.clearMarkers();
    this.line?.remove();
    this.driver?.remove();
    // Forgotten as well as removed: otherwise the next point would go to a line and a marker that
    // were already taken off the map.
    this.line = undefined;
    this.driver = undefined;
    this.way = [];
  }

  // --------------------------------------------------------------------------------------------------------- the camera

  override centerMap(ask: boolean): Promise<void> {
    // Follows again, even after the user moved the map, but from now on by the last point and no
    // longer by the whole way.
    this.autoCenterBounds = false;
    this.autoCenterMap = true;
    return super.centerMap(ask);
  }

  private centerLast(): void {
    const last = this.way.at(-1);
    if (last && this.autoCenterMap) this.setLocation(last);
  }

  private centerBounds(): void {
    if (this.autoCenterMap && this.autoCenterBounds && this.way.length > 0) this.map?.fitBounds(getBounds(this.way));
  }
}

function isRunning(item: Item, { movementCode }: Track): boolean {
  return item.tracking.status === 10 && item.isTracking() && sameCode(item.tracking.movementCode, movementCode);
}
