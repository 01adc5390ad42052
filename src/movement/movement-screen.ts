import { dispatch, lookup } from '../base/registry.ts';
import { ItemScreen } from '../components/item-screen.ts';
import { writeAmount } from '../core/numbers.ts';
import { text } from '../core/texts.ts';
import type { Item } from '../model/item.ts';

/** The base of the screens about where an item is and how far it went. */
export class MovementScreen extends ItemScreen {
  override cls = 'kv-kind-location';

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
  return `${writeAmount(distance)}\u00a0${item.getDistanceUnit()}`;
}
