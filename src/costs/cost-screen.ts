import type { Anim } from '../base/animation.ts';
import type { Button } from '../base/button.ts';
import { sameCode } from '../base/code.ts';
import type { ViewConfig } from '../base/panel-lifecycle.ts';
import { dispatch, isRegistered, lookup } from '../base/registry.ts';
import { text } from '../core/texts.ts';
import { BOOKING_COST, type CostData, MOVEMENT_COST } from '../model/cost.ts';
import type { Item } from '../model/item.ts';
import { createBarButton } from '../toolkit/bar-button.ts';
import { Panel } from '../toolkit/panel.ts';

export const slideLeft: Anim = { type: 'slide', direction: 'left' };

/** The base of the screens about an item's costs. When the item is gone, they lead home. */
export class CostScreen extends Panel {
  override cls = 'kv-kind-costs';
  declare viewConfig: ViewConfig & { itemObject: Item };

  protected override initComponent(): void {
    super.initComponent();
    this.listenTo(lookup('TreeStore'), 'AppStoreItemRemoved', (item) => {
      if (!sameCode(item.itemCode, this.viewConfig.itemObject.itemCode)) return;
      dispatch({ controller: 'controllerApp', action: 'itemRemoved', item });
    });
  }

  /** The tree may have made it anew since the screen was opened. */
  getItem(): Item {
    const { itemObject } = this.viewConfig;
    return lookup('TreeStore').getItem(itemObject.itemCode) ?? itemObject;
  }

  protected createAddButton(): Button {
    const item = this.getItem();
    const button = createBarButton('buttonPlus.png', text('item.costs.form.add.title'), () =>
      this.onAddIntervalCostsAction(),
    );
    const mayAdd = item.admin !== 0 || Number(item.getConfig('hasCostsAll', true)) !== 0;
    button.setVisible(Number(item.getConfig('hasCosts')) !== 0 && mayAdd, false);
    return button;
  }

  onAddIntervalCostsAction(): void {
    const item = this.getItem();
    if (!item.changeable()) return;
    lookup('StoreViewHistory').add(this.getHistory());
    dispatch({ controller: 'controllerCosts', action: 'newForm', item });
  }

  /** How to come back to this screen. */
  protected getHistory(): { view: string; config: { viewConfig: ViewConfig } } {
    return { view: this.viewName, config: { viewConfig: this.viewConfig } };
  }

  /** Opens what an entry comes from: a trip, a booking, or what somebody has entered. */
  protected openEntry(data: CostData): void {
    const itemObject = this.getItem();
    const { costType, movementCode, bookingCode } = data;
    if (costType === MOVEMENT_COST) {
      this.openForm('controllerMovement', movementCode && itemObject.getMovement(movementCode)?.data);
    } else if (costType === BOOKING_COST) {
      this.openForm('controllerCalendarForm', bookingCode && itemObject.getBooking(bookingCode)?.data);
    } else {
      this.openForm('controllerCosts', data);
    }
  }

  private openForm(controller: string, data: unknown): void {
    // What the entry came from may be gone.
    if (!data || !isRegistered(controller as never)) return;
    const config = { viewConfig: { data, itemObject: this.getItem() } };
    dispatch({ controller, action: 'editForm', config, history: this.getHistory() } as never);
  }
}
