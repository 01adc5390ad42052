import type { Anim } from '../base/animation.ts';
import { sameCode } from '../base/code.ts';
import type { ViewConfig } from '../base/panel-lifecycle.ts';
import { dispatch, lookup, registered } from '../base/registry.ts';
import { App } from '../core/app.ts';
import type { ModelShares } from '../model/booking.ts';
import type { Item } from '../model/item.ts';
import { Panel } from '../toolkit/panel.ts';

export const slideLeft: Anim = { type: 'slide', direction: 'left' };

/** The base of the screens about an item's bookings. When the item is gone, they lead home. */
export class BookingScreen extends Panel {
  override cls = 'kv-kind-booking';
  declare viewConfig: ViewConfig & { itemObject: Item };

  protected override initComponent(): void {
    super.initComponent();
    const tree = lookup('TreeStore');
    this.listenTo(tree, 'AppStoreItemRemoved', (item) => {
      if (this.isAbout(item)) dispatch({ controller: 'controllerApp', action: 'itemRemoved', item });
    });
    this.listenTo(tree, 'AppStoreItemSharesChanged', (items) => {
      if (!this.isGone && items.some((item) => this.isAbout(item))) this.onBookingsChanged();
    });
  }

  private isAbout({ itemCode }: Pick<Item, 'itemCode'>): boolean {
    return sameCode(itemCode, this.viewConfig.itemObject.itemCode);
  }

  /** Somebody has booked, or changed what is booked. */
  protected onBookingsChanged(): void {}

  /** The tree may have made it anew since the screen was opened. */
  getItem(): Item {
    const { itemObject } = this.viewConfig;
    return lookup('TreeStore').getItem(itemObject.itemCode as string) ?? itemObject;
  }

  /** How to come back to this screen. */
  protected getHistory(): { view: string; config: { viewConfig: ViewConfig } } {
    return { view: this.viewName, config: { viewConfig: this.viewConfig } };
  }

  /** Whether the user can book now. When not, he is told why, or asked to end his last booking first. */
  protected canBook(): boolean {
    return !this.mustCloseFirst() && this.getItem().changeableBooking();
  }

  protected mustCloseFirst(): boolean {
    return registered('itemOptions')?.showOpenToCloseBookings(this.getItem(), { force: true }) ?? false;
  }

  /** Opens a booking, or makes one of a free time. What belongs to others can only be read. */
  protected openBooking(data: ModelShares): void {
    const { userCode } = data.data;
    const disabled = Number(userCode) > -1 && !sameCode(userCode, App.config.myUserCode);
    this.showView('formShare', { data, disabled });
  }

  protected showView(view: string, values: object = {}): void {
    dispatch({
      controller: 'controllerViews',
      action: 'showView',
      view,
      anim: slideLeft,
      config: { viewConfig: { itemObject: this.getItem(), ...values } },
      history: this.getHistory(),
    });
  }
}
