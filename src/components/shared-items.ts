import { countText, writeLabel } from '../core/texts.ts';
import type { Item } from '../model/item.ts';

const MAX_NAMES = 10;

/** The second line of a person in a list: what both share. */
export function listSharedItems(items: readonly Item[]): string {
  if (items.length === 0) return '';
  const count = countText(items.length, 'app.friends.list.sharedItem', 'app.friends.list.sharedItems');
  return writeLabel(count, joinNames(items));
}

/** The first names of a list. */
export function joinNames(named: readonly { name?: string }[], total = named.length): string {
  const names = named.slice(0, MAX_NAMES).map(({ name }) => name);
  return `${names.join(', ')}${total > MAX_NAMES ? '...' : ''}`;
}
