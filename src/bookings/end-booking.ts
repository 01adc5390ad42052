import { dispatch, registered } from '../base/registry.ts';
import type { ModelShares } from '../model/booking.ts';
import type { Item } from '../model/item.ts';
import type { ClientAnswer } from '../net/request.ts';

/**
 * Ends the use of an item. The item's own dialog asks for everything else that belongs to it, such as a trip; where
 * there is none, only the booking ends.
 */
export function endBooking(
  item: Item,
  booking: ModelShares,
  callback: (success: boolean, answer: ClientAnswer) => void,
): void {
  const { itemCode } = item;
  const dialog = registered('itemOptions');
  if (dialog) {
    const { shareCode: bookingCode } = booking.data;
    dialog.showItemOptions({ item, mode: 'endbook', bookingCode, callback });
    return;
  }
  dispatch({
    controller: 'controllerCalendarForm',
    action: 'saveBooking',
    params: { itemCode, activeShare: booking.copy(), mode: 'endBooking' },
    callback: (answer) => callback(answer.success, answer),
  });
}
