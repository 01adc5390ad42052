import type { Button } from '../base/button.ts';
import { dispatch, isRegistered, lookup } from '../base/registry.ts';
import { ItemScreen } from '../components/item-screen.ts';
import { text } from '../core/texts.ts';
import { BOOKING_COST, type CostData, MOVEMENT_COST } from '../model/cost.ts';
import { createBarButton } from '../toolkit/bar-button.ts';

/** The base of the screens about an item's costs. */
export abstract class CostScreen extends ItemScreen {
  override cls = 'kv-kind-costs';
  protected addButton!: Button;

  protected override initComponent(): void {
    super.initComponent();
    this.addButton = createBarButton('buttonPlus.png', text('item.costs.form.add.title'), () =>
      this.onAddIntervalCostsAction(),
    );
    this.onItemChanged();
  }

  protected override onItemChanged(): void {
    this.addButton.setVisible(this.getItem().mayAddCosts(), false);
    this.refreshList();
  }

  /** An empty list has the button, too. */
  abstract refreshList(): void;

  onAddIntervalCostsAction(): void {
    const item = this.getItem();
    if (!item.changeable()) return;
    lookup('StoreViewHistory').add(this.getHistory());
    dispatch({ controller: 'controllerCosts', action: 'newForm', item });
  }

  /** Opens what an entry comes from: a trip, a booking, or what somebody has entered. */
  protected openEntry(data: CostData): void {
    const itemObject = this.getItem();
    const { costType, movementCode, bookingCode, valuta } = data;
    if (costType === MOVEMENT_COST) {
      this.openForm('controllerMovement', movementCode && itemObject.getMovement(movementCode)?.data);
    } else if (costType === BOOKING_COST) {
      // Each time of a series costs something from its end on.
      const running = new Date(Number(valuta) - 1);
      this.openForm('controllerCalendarForm', bookingCode && itemObject.getBookingAt(bookingCode, running)?.data);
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
