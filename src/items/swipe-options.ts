/*
 * Decides which buttons lie behind an item's row. The item's state comes first, then its settings,
 * and a button that needs a controller is added only if that is registered. The order of the
 * pushes is the order of the result: removal, then what can be started, then at most one button
 * that ends a use.
 */
import { sameCode } from '../base/code.ts';
import { isRegistered } from '../base/registry.ts';
import { App } from '../core/app.ts';
import { device } from '../core/device/device.ts';
import { getStartOptions } from '../core/local-config.ts';
import { MandantConfig } from '../core/tenant.ts';
import { text } from '../core/texts.ts';
import { getImageUrl } from '../core/urls.ts';
import { BLOCKED } from '../model/booking.ts';
import type { Item } from '../model/item.ts';
import type { SwipeButton } from '../model/list-records.ts';
import { canRemoveItem } from './rights.ts';

const ENDING = { background: 'var(--kv-red-strong)' };

/** The short cuts behind an item's row, as far as there is somebody who answers them. Those at the end show first. */
export function getSwipeOtions(item: Item): SwipeButton[] {
  const buttons: SwipeButton[] = [];
  // With status 1 the tenant's rules in canRemoveItem are not asked.
  if (item.status === 1 || canRemoveItem(item)) buttons.push(button('delete', 'delete', 'trash', { style: ENDING }));
  // An item that is deleted, locked or still waiting for an answer gets no more than 'delete'.
  if (!item.isActive(true)) return buttons;
  const canTrack = device.deviceReady || getStartOptions().dev;
  if (
    canTrack &&
    !item.isTracking() &&
    item.isOn('hasMovement') &&
    !item.hasMotorHours() &&
    isRegistered('controllerItemTracking')
  ) {
    buttons.push(button('tracking', 'tracking', 'kv_location', { cls: 'iconLocation' }));
  }
  if (item.mayAddCosts() && isRegistered('controllerCosts')) {
    buttons.push(button('cost', 'expense', 'kv_costs', { cls: 'iconExpense' }));
  }
  if (item.isOn('hasBookings') && isRegistered('controllerCalendarForm') && isFree(item)) {
    buttons.push(button('book', 'book', 'kv_calendar', { cls: 'iconBooking' }));
  }
  if (!isRegistered('itemOptions')) return buttons;
  // Only this one booking is looked at, so 'endbook' depends on whose it is and whether it runs
  // now.
  const booking = item.getFirstShare();
  const isMine = booking && sameCode(booking.data.userCode, App.config.myUserCode);
  // A blocked time has nothing to end here. If the user has both a running booking and a recorded
  // trip, the booking wins and 'endMovement' is left out.
  if (isMine && booking.isRunning() && booking.data.bookingType !== BLOCKED) {
    buttons.push(button('endbook', 'end', 'kv_calendar', { style: ENDING }));
  } else if (item.isTracking(App.config.myUserCode)) {
    // Asked with the user's code, while the check for 'tracking' above takes anybody's trip. While
    // Anna drives, the user therefore sees neither button.
    buttons.push(button('endMovement', 'end', 'kv_location', { style: ENDING }));
  }
  return buttons;
}

function button(name: string, key: string, icon: string, look: Partial<SwipeButton>): SwipeButton {
  return { name, text: text(key), icon: getImageUrl(`Button_${icon}.png`), ...look };
}

/** The tenant may want a booking closed before the next one is made. */
function isFree(item: Item): boolean {
  // Where this isn't allowed, a finished booking that is still listed is enough to hide 'book',
  // and so is a running or coming one.
  if (MandantConfig.getConfigValue('isBookOnBookingNotClosedAllowed')) return true;
  return item.getFinishedBookings(true).length === 0 && !item.getFirstShare();
}
