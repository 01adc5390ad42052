import { tellWithTyped } from '../core/returned-text.ts';
import { text, textMarkup } from '../core/texts.ts';

const told = new WeakSet<object>();

/**
 * The user is no longer in an item. Several screens and a refused request may want to say so: he is told once, and gets
 * back what he was writing there.
 */
export function tellRemoved(item: { name: string }, written?: string): void {
  if (told.has(item)) return;
  told.add(item);
  const msg = textMarkup('item.removed.alertText', [item.name]);
  tellWithTyped({ ui: 'decline', title: text('item.removed.alertTitle'), msg, typed: written });
}
