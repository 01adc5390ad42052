import type { Database } from '../database.ts';
import { writeOnce } from '../written-lists.ts';
import type { ItemRow } from './item.ts';

/** Reads a list of an item, unless somebody who sees the same has just got it. */
export type ListSharing = <Row>(name: 'shares' | 'costs' | 'movement', read: () => Row[]) => Row[];

/** Those that were asked for last. Somebody's new name changes three in each of his items, and everybody asks for all. */
const MOST_LISTS = 200;
const known = new WeakMap<Database, Map<string, { rev: number; list: unknown[] }>>();

/** For all who see everything in an item: until it changes, its list is read, written and packed once. */
export function shareList<Row>(
  db: Database,
  item: ItemRow,
  name: Parameters<ListSharing>[0],
  read: () => Row[],
): Row[] {
  const lists = known.get(db) ?? new Map<string, { rev: number; list: unknown[] }>();
  known.set(db, lists);
  const key = `${item.itemCode} ${name}`;
  const rev = item[`${name}Rev`];
  const last = lists.get(key);
  const list = last?.rev === rev ? (last.list as Row[]) : writeOnce(read());
  lists.delete(key);
  lists.set(key, { rev, list });
  if (lists.size > MOST_LISTS) lists.delete(lists.keys().next().value!);
  return list;
}
