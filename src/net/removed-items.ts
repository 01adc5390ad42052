import { alert } from '../core/alert.ts';
import { text, textMarkup } from '../core/texts.ts';

const told = new WeakSet<object>();

/** The user is no longer in an item. Several screens and a refused request may want to say so: he is told once. */
export function tellRemoved(item: { name: string }): void {
  if (told.has(item)) return;
  told.add(item);
  alert({
    ui: 'decline',
    title: text('item.removed.alertTitle'),
    msg: textMarkup('item.removed.alertText', [item.name]),
  });
}
