import { markup } from '../base/markup.ts';
import { alert } from '../core/alert.ts';
import { text, textMarkup } from '../core/texts.ts';

const told = new WeakSet<object>();

/**
 * The user is no longer in an item. Several screens and a refused request may want to say so: he is told once. What he
 * was writing there is quoted.
 */
export function tellRemoved(item: { name: string }, written?: string): void {
  if (told.has(item)) return;
  told.add(item);
  const message = textMarkup('item.removed.alertText', [item.name]);
  alert({
    ui: 'decline',
    title: text('item.removed.alertTitle'),
    msg: written ? markup`<p>${message}</p><p><q>${written}</q></p>` : message,
  });
}
