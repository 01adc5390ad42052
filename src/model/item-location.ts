/*
 * Keeps where an item is now beside the places it has been, and gives its owner to a store of
 * movements. A new node replaces both position and history at once.
 */
import type { ItemPosition, LocationNode, MovementNode } from '../core/protocol.ts';
import type { StoreOwner } from './item-store.ts';
import { LocationModel, Position } from './location.ts';
import type { LoggedMovement } from './logged-movement.ts';
import { ItemStoreMovement } from './movement-store.ts';

/** Where an item is, where it has been, and how far it went. */
export class ItemLocation {
  object?: ItemPosition | null;
  /** Newest first. */
  objectHist: LocationModel[] = [];
  objectDirty = false;

  readonly storeMovement: ItemStoreMovement;
  /** What was last said of its trips. */
  objectMovement?: MovementNode;
  movementsPerUserObject?: LoggedMovement;

  constructor(itemObject: StoreOwner) {
    this.storeMovement = new ItemStoreMovement({ itemObject });
  }

  /**
   * A node without a history empties the old one. The places aren't sorted here, so `getNewest`
   * relies on receiving them newest first.
   */
  set({ object, objectHist = [] }: LocationNode): void {
    this.object = object;
    this.objectHist = objectHist.map((place) => new LocationModel(place));
    this.objectDirty = true;
  }

  /**
   * Makes a new `Position` at each call. Coordinates that are no numbers become NaN, not
   * undefined.
   */
  get(): Position | undefined {
    if (!this.object) return undefined;
    return new Position(Number(this.object.itemLocationLat), Number(this.object.itemLocationLng));
  }

  getNewest(): LocationModel | undefined {
    return this.objectHist[0];
  }
}
