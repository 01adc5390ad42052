/*
 * Holds trips as records ordered by their creation time, finds them by code and hands them to
 * sumMovement, which works out the totals anew at each call.
 */
import type { Code } from '../base/code.ts';
import { ItemStore, type ItemStoreConfig } from './item-store.ts';
import { type LoggedMovement, sumMovement } from './logged-movement.ts';
import { MovementDetailsModel } from './movement.ts';

/** An item's trips. */
export class ItemStoreMovement extends ItemStore<MovementDetailsModel> {
  constructor(config: ItemStoreConfig = {}) {
    super(MovementDetailsModel, [{ property: 'createTime' }], config);
    if (config.data) this.updateData(config.data);
  }

  getMovementPerPersonAsObject(): LoggedMovement {
    return sumMovement(this.items);
  }

  getMovement(movementCode: Code): MovementDetailsModel | undefined {
    return this.getBy('movementCode', movementCode);
  }

  getAllMovements(): MovementDetailsModel[] {
    // A new array, so callers can reorder it without disturbing the store.
    return [...this.items];
  }
}
