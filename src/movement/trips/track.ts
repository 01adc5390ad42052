import { type Code, sameCode } from '../../base/code.ts';
import { lookup } from '../../base/registry.ts';
import { App } from '../../core/app.ts';
import { formatDate, SERVER_FORMAT } from '../../core/dates.ts';
import type { Item } from '../../model/item.ts';

/** A point of the way. Items that travel together share it. */
export interface TripPoint {
  lat: number;
  lng: number;
  timestamp: number;
  /** The service has it. */
  submitted?: boolean;
}

/** The trip of one item. */
export interface Track {
  itemCode: Code;
  /** From the service's word until the user ends it. */
  running: boolean;
  /** Metres */
  distance: number;
  /** Where in the way its own part begins; the point before that is its start. */
  startIndex: number;
  movementCode?: Code;
  /** Until the service has answered. */
  successCallback?: (started: boolean) => void;
}

/** The tree may have made it anew since the trip began. */
export function findItem({ itemCode }: Pick<Track, 'itemCode'>): Item | undefined {
  return lookup('TreeStore').getItem(itemCode);
}

/** The same while it shows this trip. The tree may have heard of the next one already: then this one is over. */
export function findTravelling(track: Track): Item | undefined {
  const item = findItem(track);
  return item && sameCode(item.tracking.movementCode, track.movementCode) ? item : undefined;
}

export function toRequestPoint({ lat, lng, timestamp }: TripPoint, id: number) {
  const time = formatDate(new Date(timestamp), SERVER_FORMAT);
  return { id, lat, lng, timestamp: time, serverTimeDiff: App.config.serverTimeDiff };
}

/** As requests tell it. */
export function toKilometres({ distance }: Pick<Track, 'distance'>): string {
  return (distance / 1000).toFixed(2);
}
