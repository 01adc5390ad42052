import { sameCode } from '../base/code.ts';
import { dispatch, lookup, registered } from '../base/registry.ts';
import { openView } from '../base/views.ts';
import { ItemScreen } from '../components/item-screen.ts';
import { App } from '../core/app.ts';
import type { ModelShares } from '../model/booking.ts';

/** The base of the screens about an item's bookings. */
export class BookingScreen extends ItemScreen {
  override cls = 'kv-kind-booking';

  protected override initComponent(): void {
    super.initComponent();
    this.listenTo(lookup('TreeStore'), 'AppStoreItemSharesChanged', (items) => {
      if (!this.isGone && items.some((item) => this.isAbout(item))) this.onBookingsChanged();
    });
  }

  /** Somebody has booked, or changed what is booked. */
  protected onBookingsChanged(): void {}

  /** Whether the user can book now. When not, he is told why, or asked to end his last booking first. */
  protected canBook(): boolean {
    return !this.mustCloseFirst() && this.getItem().changeableBooking();
  }

  protected mustCloseFirst(): boolean {
    return registered('itemOptions')?.showOpenToCloseBookings(this.getItem(), { force: true }) ?? false;
  }

  protected addBooking(): void {
    if (!this.canBook()) return;
    this.setActiveElement(null, '', this.list?.scroller);
    lookup('StoreViewHistory').add(this.getHistory());
    dispatch({
      controller: 'controllerCalendarForm',
      action: 'showNewDateTimePicker',
      itemCode: this.getItem().itemCode,
    });
  }

  /** Opens a booking, or makes one of a free time. What belongs to others can only be read. */
  protected openBooking(data: ModelShares): void {
    const { userCode } = data.data;
    const disabled = Number(userCode) > -1 && !sameCode(userCode, App.config.myUserCode);
    openView('formShare', { itemObject: this.getItem(), data, disabled });
  }
}
