import { slideLeft } from '../base/animation.ts';
import { sameCode } from '../base/code.ts';
import type { ViewConfig } from '../base/panel-lifecycle.ts';
import { dispatch, lookup } from '../base/registry.ts';
import type { Item } from '../model/item.ts';
import type { OptionRow } from '../toolkit/option-row.ts';
import { Panel } from '../toolkit/panel.ts';
import { deleteItem } from './item-operations.ts';

/** The base of the screens that tell of one item. When it is gone, they lead home. */
export class ItemScreen extends Panel {
  declare viewConfig: ViewConfig & { itemObject: Item };
  /** The user is deleting the item, or leaving it: nobody has to tell him that it is gone. */
  private isLeaving = false;

  protected override initComponent(): void {
    super.initComponent();
    this.listenTo(lookup('TreeStore'), 'AppStoreItemRemoved', (item) => {
      if (!this.isLeaving && sameCode(item.itemCode, this.viewConfig.itemObject?.itemCode)) this.goHome(item);
    });
  }

  /** The tree may have made it anew since the screen was opened. */
  getItem(): Item {
    const { itemObject } = this.viewConfig;
    return lookup('TreeStore').getItem(itemObject.itemCode) ?? itemObject;
  }

  /** How to come back to this screen. */
  protected getHistory(): { config: { viewConfig: ViewConfig } } {
    return { config: { viewConfig: this.viewConfig } };
  }

  /** Opens another screen, about the item unless it is told something else. */
  protected openView(
    view: string,
    viewConfig: ViewConfig = { itemObject: this.getItem() },
    options: { showRendered?: false } = {},
  ): void {
    dispatch({
      controller: 'controllerViews',
      action: 'showView',
      view,
      config: { viewConfig },
      anim: slideLeft,
      history: this.getHistory(),
      ...options,
    });
  }

  /** What a row does that deletes the item, or takes the user out of it. */
  protected leaveItem(row: OptionRow): void {
    const item = this.getItem();
    this.isLeaving = true;
    row.setLoading(true);
    deleteItem(item, (success) => {
      this.isLeaving = false;
      if (this.isDestroyed) return;
      row.setLoading(false);
      // Somebody else may have been faster.
      if (success || !lookup('TreeStore').getItem(item.itemCode)) this.goHome(item, success);
    });
  }

  private goHome(item: Item, selfDeleting = false): void {
    dispatch({ controller: 'controllerApp', action: 'itemRemoved', item, selfDeleting });
  }
}
