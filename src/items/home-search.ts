/*
 * Searches the user's items and contacts and opens the result that he picks. The generator works
 * through SEARCHED_PARTS and yields finished rows, so a consumer that stops pulling also spares
 * itself the parts that would follow. A row carries a group and codes; opening it turns these into
 * entries of the view history and a dispatch to the controller for that kind of record. The item
 * becomes the active one before its record is opened, and an exception on the way undoes both the
 * history and the active item.
 */
import { today } from '../base/clock.ts';
import type { Code } from '../base/code.ts';
import { sortBy } from '../base/collection.ts';
import { dispatch, lookup } from '../base/registry.ts';
import { setActiveItemCode } from '../core/active-item.ts';
import { logError } from '../core/log.ts';
import { SearchHelper } from '../core/search-helper.ts';
import type { Item } from '../model/item.ts';
import { showProfile } from '../shell/open-profile.ts';
import type { HistoryEntry } from '../shell/view-request.ts';
import { getItemChat } from './item-chat.ts';
import { createFoundRow, type Found, type FoundRow, newestFirst, SEARCHED_PARTS, searchItem } from './item-search.ts';

/** A person in the results. */
export interface PersonRow {
  name: string;
  userCode: Code;
  picture?: string;
  group: { id: 'user'; code: Code };
  /**
   * The word "user", a space and the code, for example "user 7".
   */
  key: string;
  /**
   * Declared although a person has none, so that the union with FoundRow can be destructured for
   * it.
   */
  itemCode?: undefined;
}

/** What the user's items hold, kind by kind, and the people whom he knows: each is looked for when its turn comes. */
export function* searchEverything(searchText: string): Generator<FoundRow | PersonRow, void, void> {
  const searchInstance = new SearchHelper({ searchText });
  const tree = lookup('TreeStore');
  const sorter = '98_';
  for (const part of SEARCHED_PARTS) {
    // The matches of all items are collected before the sort, so newestFirst orders one part
    // across items, not item by item.
    const matches = tree.getItems().flatMap((item) => searchItem(item, part, searchInstance));
    for (const match of matches.sort(newestFirst)) yield createFoundRow(match, searchInstance);
    if (part !== 'item') continue;
    const people = sortBy(tree.searchUsers({ searchInstance, sorter }), [{ property: 'name' }]);
    // The list keeps them in this order, however many pages there are.
    yield* people.map((person) => ({ ...person, key: `user ${person.userCode}`, sorter, sorter2: person.name }));
  }
}

/** Opens what was found. The way back leads over the item's list of such records and the item to the search. */
export function openFound({ group, itemCode }: FoundRow | PersonRow, home: HistoryEntry) {
  const history = lookup('StoreViewHistory');
  try {
    if (group.id === 'user') {
      // A person has no itemCode, so this has to leave before the item is looked up.
      showProfile(group.code, home);
      return;
    }
    const item = lookup('TreeStore').getItem(itemCode);
    if (!item) throw new Error(`There is no item ${itemCode}`);
    history.add(home);
    setActiveItemCode(itemCode);
    // For a chat, openRecord hands over the panelItem entry itself; added here as well, the item
    // would be named twice.
    if (group.id !== 'chat') history.add(toEntry('panelItem', item));
    openRecord(group, item);
  } catch (error) {
    history.clearHistory();
    setActiveItemCode();
    logError('Try to open searchItem failed', String(error));
  }
}

function toEntry(view: string, itemObject: Item, viewConfig: object = {}): HistoryEntry {
  return { view, config: { viewConfig: { itemObject, ...viewConfig } } };
}

/**
 * Without a noteCode, the code itself is taken as the note's. For a "notechat" the two differ:
 * noteCode picks the note, code the message in it.
 */
function openRecord({ id, code, noteCode = code, costsIntervalCode = 0 }: Found, itemObject: Item): void {
  if (id === 'note' || id === 'notechat') {
    dispatch({
      controller: 'controllerNotes',
      action: 'showNote',
      note: noteCode,
      itemCode: itemObject.itemCode,
      activeElement: { byId: 'chatCode', activeId: id === 'notechat' ? code : undefined },
      history: toEntry('panelItemNotes', itemObject, { activeElement: { activeId: noteCode, byId: 'noteCode' } }),
    });
  } else if (id === 'chat') {
    dispatch({
      controller: 'controllerChat',
      action: 'showChat',
      chat: getItemChat(itemObject),
      activeElement: { byId: 'chatCode', activeId: code },
      history: toEntry('panelItem', itemObject),
    });
  } else if (id === 'cost') {
    // A cost with code 0, as number or as text, is found by its interval code instead.
    const cost = Number(code) === 0 ? itemObject.getCostInterval(costsIntervalCode) : itemObject.getCost(code);
    dispatch({
      controller: 'controllerCosts',
      action: 'editForm',
      config: { viewConfig: { data: exists(cost).data, itemObject } },
      history: toEntry('panelItemCosts', itemObject),
    });
  } else if (id === 'movement') {
    dispatch({
      controller: 'controllerMovement',
      action: 'editForm',
      config: { viewConfig: { data: exists(itemObject.getMovement(code)).data, itemObject } },
      history: toEntry('panelItemPosition', itemObject),
    });
  } else if (id === 'booking') {
    dispatch({
      controller: 'controllerCalendarForm',
      action: 'editForm',
      config: { viewConfig: { data: exists(itemObject.getBookingAt(code, today())), itemObject } },
      history: toEntry('panelItemBookings', itemObject),
    });
  }
}

/**
 * Runs while the arguments of dispatch are built, so a missing record throws before any form is
 * asked for, and openFound catches it.
 */
function exists<R>(record: R | undefined): R {
  if (!record) throw new Error('The record is gone');
  return record;
}
