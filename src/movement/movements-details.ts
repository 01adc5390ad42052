/*
 * Gives the trips of one balance period as a sorted list that screens can share. For an item and
 * the start of a period, the store looks that period up in the item's movements per person and
 * takes its trips.
 */
import type { Item } from '../model/item.ts';
import { MovementDetailsModel } from '../model/movement.ts';
import { StorePeriodical } from '../model/paged-store.ts';
import { shareStore } from '../model/shared-stores.ts';
import { writeKind } from './movement-screen.ts';

/** All trips of a balance period of an item, the newest first. */
class MovementDetailsStore extends StorePeriodical<MovementDetailsModel, Item> {
  override model = MovementDetailsModel;
  override refreshListeners = ['UpdatedMovements', 'Destroy'];
  override sorters = [{ property: 'createTime', direction: 'DESC' as const }];

  override getDataFromItem(item: Item | undefined, periodStart?: Date): readonly MovementDetailsModel[] {
    // Without an item, or when no period is found for the start, the list is empty.
    return item?.getMovementPerPersonAsObject().getPeriod(periodStart)?.movements ?? [];
  }

  override getGroupString(): string {
    return this.itemObject ? writeKind(this.itemObject) : '';
  }
}

export const MovementDetails = shareStore(new MovementDetailsStore());
