import type { ItemPosition, LocationNode } from '../core/protocol.ts';
import { LocationModel, Position } from './location.ts';

/** Where an item is and where it has been. */
export class ItemLocation {
  object?: ItemPosition | null;
  /** Newest first. */
  objectHist: LocationModel[] = [];
  objectDirty = false;
  /** The list of trips has changed. */
  movementDirty = false;

  set({ object, objectHist = [] }: LocationNode): void {
    this.object = object;
    this.objectHist = objectHist.map((place) => new LocationModel(place));
    this.objectDirty = true;
  }

  get(): Position | undefined {
    if (!this.object) return undefined;
    return new Position(Number(this.object.itemLocationLat), Number(this.object.itemLocationLng));
  }

  getNewest(): LocationModel | undefined {
    return this.objectHist[0];
  }
}
