import { dispatch, lookup } from '../base/registry.ts';
import { ItemScreen } from '../components/item-screen.ts';
import type { Item } from '../model/item.ts';
import type { OptionRow } from '../toolkit/option-row.ts';
import { deleteItem } from './item-operations.ts';

/** The base of the screens that delete the item that they tell of, or take the user out of it. */
export class RemovableItemScreen extends ItemScreen {
  /** The user is doing it: nobody has to tell him that the item is gone. */
  private isLeaving = false;

  protected override onItemRemoved(item: Item): void {
    if (!this.isLeaving) super.onItemRemoved(item);
  }

  protected leaveItem(row: OptionRow): void {
    const item = this.getItem();
    this.isLeaving = true;
    row.setLoading(true);
    deleteItem(item, (success) => {
      this.isLeaving = false;
      if (this.isDestroyed) return;
      row.setLoading(false);
      // Somebody else may have been faster.
      if (!success && lookup('TreeStore').getItem(item.itemCode)) return;
      dispatch({ controller: 'controllerApp', action: 'itemRemoved', item, selfDeleting: success });
    });
  }
}
