import { sameCode } from '../base/code.ts';
import type { ViewConfig } from '../base/panel-lifecycle.ts';
import { dispatch, lookup } from '../base/registry.ts';
import type { Item } from '../model/item.ts';
import { Panel } from '../toolkit/panel.ts';

/** The base of the screens about an item's bookings, costs and trips. When the item is gone, they lead home. */
export class ItemRecordsScreen extends Panel {
  declare viewConfig: ViewConfig & { itemObject: Item };

  protected override initComponent(): void {
    super.initComponent();
    this.listenTo(lookup('TreeStore'), 'AppStoreItemRemoved', (item) => {
      if (this.isAbout(item)) dispatch({ controller: 'controllerApp', action: 'itemRemoved', item });
    });
  }

  protected isAbout({ itemCode }: Pick<Item, 'itemCode'>): boolean {
    return sameCode(itemCode, this.viewConfig.itemObject.itemCode);
  }

  /** The tree may have made it anew since the screen was opened. */
  getItem(): Item {
    const { itemObject } = this.viewConfig;
    return lookup('TreeStore').getItem(itemObject.itemCode) ?? itemObject;
  }

  /** How to come back to this screen. */
  protected getHistory(): { view: string; config: { viewConfig: ViewConfig } } {
    return { view: this.viewName, config: { viewConfig: this.viewConfig } };
  }
}
