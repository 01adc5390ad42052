/*
 * Keeps the state of one trip of an item and fires the item's events for it. A trip recorded by
 * this client goes through start or resume, then add for each position, beforeStop and stop.
 * Reports of the service arrive through mirror, which writes into the same fields and so has to
 * weigh them against what was recorded here. The status decides that: 'running' and 'stopping'
 * mark a recording of this client.
 */
import { today } from '../base/clock.ts';
import { type Code, sameCode } from '../base/code.ts';
import { type Markup, markup } from '../base/markup.ts';
import type { Observable } from '../base/observable.ts';
import { App } from '../core/app.ts';
import { formatDate } from '../core/dates.ts';
import { getStartOptions } from '../core/local-config.ts';
import type { ActiveTracking } from '../core/protocol.ts';

export interface TrackPoint {
  lat: number;
  lng: number;
  /** When the trip began. */
  timestamp?: string;
  mapMarkerInfo?: Markup;
}

export interface TrackedPosition {
  coords: Pick<GeolocationCoordinates, 'latitude' | 'longitude'> & Partial<GeolocationCoordinates>;
  /** Metres since the last one. */
  distanceDelta: number;
  /** Milliseconds */
  timeDelta?: number;
  /** km/h */
  speedDelta?: number;
}

interface TrackingEvents {
  TrackingStarted: unknown[];
  TrackingPointAdded: unknown[];
  TrackingStopping: [];
  TrackingStopped: [];
  ForeignItemTrackingActive: [];
  ForeignItemTrackingStopped: [];
}

/** The trip that is being recorded with an item, by the user or by another member. */
export class ItemTracking {
  status: 'stopped' | 'running' | 'stopping' | number = 'stopped';
  active = false;
  userCode?: Code;
  movementCode?: Code;
  /** Metres */
  distance = 0;
  points: TrackPoint[] = [];

  constructor(private item: Observable<TrackingEvents>) {}

  /**
   * Without a code anybody's trip counts. Once the service has ended a trip this says false, even
   * while the status is still 'running'.
   */
  isActive(userCode?: Code): boolean {
    return this.active && (!userCode || sameCode(this.userCode, userCode));
  }

  /** The client knows more of the trip than the service. */
  private get isRecordedHere(): boolean {
    return this.status === 'running' || this.status === 'stopping';
  }

  start(lat: number, lng: number, movementCode: Code): void {
    const { myUserCode } = App.config;
    const points = [{ lat, lng, timestamp: formatDate(today(), 'd.m.y H:i:s') }];
    Object.assign(this, { status: 'running', active: true, userCode: myUserCode, movementCode, distance: 0, points });
    this.item.fireEvent('TrackingStarted', lat, lng, myUserCode);
  }

  /** Goes on with a trip that was begun before the item was made. */
  resume(trip: Pick<ItemTracking, 'movementCode' | 'distance' | 'points'>): void {
    const { myUserCode } = App.config;
    // The trip's point list is taken over, not copied, so add pushes into the caller's array.
    Object.assign(this, { status: 'running', active: true, userCode: myUserCode, ...trip });
    const { lat, lng } = trip.points[0] ?? {};
    this.item.fireEvent('TrackingStarted', lat, lng, myUserCode);
  }

  add(position: TrackedPosition): void {
    const { latitude: lat, longitude: lng } = position.coords;
    const mapMarkerInfo = getStartOptions().dev ? describe(position) : undefined;
    // Added before the event, which carries the whole distance: 50 m so far and a delta of 120
    // give 170.
    this.distance += position.distanceDelta;
    this.points.push(mapMarkerInfo ? { lat, lng, mapMarkerInfo } : { lat, lng });
    this.item.fireEvent('TrackingPointAdded', lat, lng, this.distance, mapMarkerInfo, App.config.myUserCode);
  }

  beforeStop(): void {
    this.status = 'stopping';
    this.item.fireEvent('TrackingStopping');
  }

  stop(): void {
    // Listeners of TrackingStopped find the trip already empty; whoever needs its points must read
    // them before.
    this.reset();
    this.item.fireEvent('TrackingStopped');
  }

  private reset(): void {
    const empty = { active: false, userCode: undefined, movementCode: undefined, distance: 0, points: [] };
    Object.assign(this, { status: 'stopped', ...empty });
  }

  /** Follows what the service says of a running trip. Of one that is recorded here, it knows less. */
  mirror(trip?: ActiveTracking | null): void {
    if (trip) {
      const { userCode, movementCode, tracks = [] } = trip;
      const isSame = sameCode(movementCode, this.movementCode);
      const isRecordedHere = isSame && this.isRecordedHere;
      // For the same trip the longer list wins; with equal lengths the service's is taken.
      const points = isSame && this.points.length > tracks.length ? this.points : tracks;
      // The service counts in kilometres: its 0.05 is 50 m, so 120 m recorded here stay. For a
      // trip recorded elsewhere its figure stands alone, even if it is smaller than the last one.
      const distance = Math.max(trip.distance * 1000, isRecordedHere ? this.distance : 0);
      const status = isRecordedHere ? this.status : trip.status;
      Object.assign(this, { active: true, userCode, movementCode, status, distance, points });
      this.item.fireEvent('ForeignItemTrackingActive');
      return;
    }
    if (this.active && !this.isRecordedHere) {
      // Fired before the reset, so listeners can still read the trip that has ended.
      this.item.fireEvent('ForeignItemTrackingStopped');
      this.reset();
    }
    // A trip recorded here keeps its points, distance and status until stop; it only ceases to be
    // active, and no event tells of it.
    this.active = false;
  }
}

/** For developers, on the map. */
function describe({ coords, distanceDelta, timeDelta = 0, speedDelta }: TrackedPosition): Markup | undefined {
  // A speedDelta of 0 is still described; only a missing one leaves the point without info.
  if (speedDelta === undefined) return undefined;
  const names = ['altitude', 'accuracy', 'altitudeAccuracy', 'heading', 'speed'] as const;
  const lines = [
    ...names.map((name) => `${name}: ${coords[name]}`),
    `distanceDelta: ${distanceDelta.toFixed(0)}m`,
    `timeDelta: ${(timeDelta / 1000).toFixed(1)}s`,
    `speedDelta: ${speedDelta.toFixed(0)}km/h`,
  ];
  return markup`<div><b>Info</b>${lines.map((line) => markup`<br>${line}`)}</div>`;
}
