import type { CheckList, SyncEntry } from '../../src/core/protocol.ts';
import { MOST_LETTERS } from '../../src/core/text-lengths.ts';
import { Refused } from '../calls.ts';
import type { Database } from '../database.ts';
import type { SyncRequest } from '../sync-subject.ts';
import { readText, readTitle, withStored } from './input.ts';
import {
  getMember,
  haveMembershipsChanged,
  IS_FULL,
  type ItemRow,
  type Membership,
  noteChange,
  settingsOf,
} from './item.ts';

interface CheckListRow {
  id: number;
  userCode: number;
  name: string;
  list: string;
}

/** What an item's members go through when they have finished with it, as the editor sends it. */
export interface CheckListForm {
  id?: unknown;
  /** Missing: the check list stays as it is. */
  name?: unknown;
  list?: unknown;
  /** The texts of the entries that have come in the editor, and of those that have gone: somebody else may edit it, too. */
  added?: unknown;
  removed?: unknown;
  changedFields?: unknown;
}

/**
 * Gives an item a check list: a known one, a changed one or, with the id -1, a new one. Answers its id. Who administers
 * all items that use a list changes it for all of them; anybody else's change becomes a list of its own for his item.
 */
export function setCheckList(db: Database, { item, member }: Membership, form: CheckListForm): number {
  const { userCode } = member;
  const known = findCheckList(db, userCode, Number(form.id));
  if (!known && Number(form.id) !== -1) throw new Refused();
  return db.change((rev) => {
    let id = known?.id ?? 0;
    if (!known || form.name !== undefined) {
      const { name } = known ? withStored(form, { name: known.name }) : form;
      const list = mergeEntries(known ? JSON.parse(known.list) : [], form);
      const texts = { userCode, name: readTitle(name, MOST_LETTERS.checkListName), list: JSON.stringify(list) };
      if (known && administersAll(db, id, userCode)) {
        db.update('checklists', { id }, texts);
      } else {
        id = db.insert('checklists', texts);
      }
    }
    writeSetting(db, item, id, rev);
    return id;
  });
}

/** Takes an item's check list away. One that no other item uses is gone. */
export function removeCheckList(db: Database, { item }: Membership): void {
  const id = Number(settingsOf(item).checkList);
  db.change((rev) => {
    writeSetting(db, item, 0, rev);
    if (itemsWith(db, id).length === 0) db.run('DELETE FROM checklists WHERE id = ?', id);
  });
}

/** Those of the user's items, and those that he was the last to write and no item uses: always all of them. */
export function checklistsEntry(db: Database, { userCode, since }: SyncRequest): SyncEntry[] {
  const { checklistsRev } = db.get<{ checklistsRev: number }>('SELECT checklistsRev FROM clock')!;
  const isNews = checklistsRev > since || (checklistsRev > 0 && haveMembershipsChanged(db, userCode, since));
  if (since > 0 && !isNews) return [];
  const lists = listFor(db, userCode).map(({ id, name, list }): [number, CheckList] => {
    return [id, { id, name, list: JSON.parse(list) }];
  });
  return [{ code: 5, object: { checklists: Object.fromEntries(lists) } }];
}

const CHECKLIST_OF = "CAST(json_extract(config, '$.checkList') AS INTEGER)";

function listFor(db: Database, userCode: number): CheckListRow[] {
  const own = `SELECT ${CHECKLIST_OF} FROM items JOIN members USING (itemCode) WHERE members.userCode = ?
    AND ${IS_FULL}`;
  const sql = `SELECT * FROM checklists WHERE id IN (${own})
    OR userCode = ? AND NOT EXISTS (SELECT 1 FROM items WHERE ${CHECKLIST_OF} = id) ORDER BY id`;
  return db.all<CheckListRow>(sql, userCode, userCode);
}

export function findCheckList(db: Database, userCode: number, id: number): CheckListRow | undefined {
  return listFor(db, userCode).find((list) => list.id === id);
}

function administersAll(db: Database, id: number, userCode: number): boolean {
  return itemsWith(db, id).every(({ itemCode }) => getMember(db, itemCode, userCode)?.admin === 1);
}

function itemsWith(db: Database, id: number): ItemRow[] {
  return db.all<ItemRow>(`SELECT * FROM items WHERE ${CHECKLIST_OF} = ?`, id);
}

function writeSetting(db: Database, { itemCode }: ItemRow, checkList: number, rev: number): void {
  db.run("UPDATE items SET config = json_set(config, '$.checkList', ?) WHERE itemCode = ?", checkList, itemCode);
  db.run('UPDATE clock SET checklistsRev = ?', rev);
  noteChange(db, itemCode, rev);
}

/** In the order of the form; what somebody else has added meanwhile stands at the end. */
function mergeEntries(stored: Entry[], { list, added, removed }: CheckListForm): Entry[] {
  const entries = readEntries(list);
  if (!Array.isArray(added) || !Array.isArray(removed)) return entries;
  const [others, come, gone] = [stored.map(({ text }) => text), [...added], [...removed]];
  const kept = entries.filter(({ text }) => take(others, text) || take(come, text));
  const merged = [...kept, ...others.filter((text) => !take(gone, text)).map((text) => ({ text }))];
  return merged.length > 0 ? readEntries(merged) : entries;
}

/** An entry may be there twice. */
function take(texts: unknown[], text: string): boolean {
  const place = texts.indexOf(text);
  if (place >= 0) texts.splice(place, 1);
  return place >= 0;
}

interface Entry {
  text: string;
}

function readEntries(list: unknown): Entry[] {
  if (!Array.isArray(list) || list.length === 0 || list.length > 100) throw new Refused();
  return list.map((entry) => ({
    text: readText((entry as { text?: unknown } | null)?.text, MOST_LETTERS.checkListEntry),
  }));
}
