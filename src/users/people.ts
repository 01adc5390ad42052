import type { Code } from '../base/code.ts';
import { sameCode } from '../base/code.ts';
import { App } from '../core/app.ts';
import { countText, writeLabel } from '../core/texts.ts';
import type { Item } from '../model/item.ts';

/** Accounts of the service itself: nobody, and those of the sample item. */
const SERVICE_USERS: readonly unknown[] = ['0', '193', '195', '196'];
const MAX_NAMES = 10;

export function isServiceUser(userCode: unknown): boolean {
  return SERVICE_USERS.includes(String(userCode));
}

export function isMe(userCode: Code | undefined): boolean {
  return sameCode(userCode, App.config.myUserCode);
}

/** The second line of a person: what both share. */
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
