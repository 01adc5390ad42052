import type { Anim } from '../base/animation.ts';
import { sameCode } from '../base/code.ts';
import type { ViewConfig } from '../base/panel-lifecycle.ts';
import { dispatch, lookup } from '../base/registry.ts';
import { formatMoney } from '../core/numbers.ts';
import { text } from '../core/texts.ts';
import type { Item } from '../model/item.ts';
import { Panel } from '../toolkit/panel.ts';

export const slideLeft: Anim = { type: 'slide', direction: 'left' };

/** The base of the screens about where an item is and how far it went. When the item is gone, they lead home. */
export class MovementScreen extends Panel {
  override cls = 'kv-kind-location';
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

  protected addMovement(): void {
    const item = this.getItem();
    if (!item.changeable()) return;
    lookup('StoreViewHistory').add(this.getHistory());
    dispatch({ controller: 'controllerMovement', action: 'newForm', item });
  }
}

/** Some items count how far they go, others how long their motor runs. */
export function writeKind(item: Item, key = ''): string {
  return text(`item.${item.hasMotorHours() ? 'motorhours' : 'movement'}${key}`);
}

/** A distance or motor hours, as they are counted for the item. */
export function writeDistance(distance: number, item: Item): string {
  return `${formatMoney(distance, 2, '.', ',')}\u00a0${item.getDistanceUnit()}`;
}
