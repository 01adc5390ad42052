/*
 * Turns the marks of change on the items of one answer into events. fireItemEvents first gathers
 * the marked items, notes and members of the whole answer into lists, clearing marks on the way,
 * and fires afterwards, so that listeners hear of an item when its marks have been dealt with. It
 * has to run after the entries have been applied, as it reads the items in the tree and takes no
 * more than their codes from the answer.
 */
import type { Code } from '../base/code.ts';
import type { ItemsEntry } from '../core/protocol.ts';
import type { Item } from '../model/item.ts';
import type { ItemNotes } from '../model/item-notes.ts';
import type { NoteDetailsModel } from '../model/note.ts';
import type { SyncedTree } from './synced-tree.ts';
import type { MemberChange, TreeEventName } from './tree-events.ts';

/** What changed, by event, in the order in which the events are fired. */
class Changes {
  /**
   * The field names are the event names, and Object.entries walks them as declared here, so moving
   * a field changes the firing order.
   */
  AppStoreItemChanged: Item[] = [];
  AppStoreItemsChanged: Item[][] = [];
  AppStoreItemLocationChanged: Item[] = [];
  AppStoreItemMovementChanged: Item[] = [];
  AppStoreItemSharesChanged: Item[] = [];
  AppStoreItemCostsChanged: Item[] = [];
  AppStoreItemNotesChanged: NoteDetailsModel[] = [];
  AppStoreItemNoteDetailsChanged: NoteDetailsModel[] = [];
  AppStoreItemUserRemoved: MemberChange[] = [];
  AppStoreItemUserChanged: MemberChange[] = [];
}

/** Tells once of each kind of change that an answer brought, with everything that changed in that way. */
export function fireItemEvents(tree: SyncedTree, { modifiedObjects }: ItemsEntry): void {
  const changes = new Changes();
  for (const { itemCode } of modifiedObjects) {
    const item = tree.getItem(itemCode);
    if (item) collectChanges(item, changes);
  }
  // The list goes in as a single entry: items 10 and 11 are fired as [[10, 11]].
  if (changes.AppStoreItemChanged.length > 0) changes.AppStoreItemsChanged.push(changes.AppStoreItemChanged);
  for (const [event, list] of Object.entries(changes)) {
    if (list.length > 0) tree.fireEventInternal(event as TreeEventName, [list]);
  }
}

function collectChanges(item: Item, changes: Changes): void {
  const { location, shares, costs, notes } = item;
  if (item.objectDirty) changes.AppStoreItemChanged.push(item);
  if (location.objectDirty) changes.AppStoreItemLocationChanged.push(item);
  if (location.objectMovement?.objectDirty) changes.AppStoreItemMovementChanged.push(item);
  if (item.request_accepted) {
    if (shares.objectDirty) changes.AppStoreItemSharesChanged.push(item);
    if (costs.objectDirty) changes.AppStoreItemCostsChanged.push(item);
    if (notes.objectDirty) collectNotes(notes, changes);
    for (const node of [shares, costs, notes]) node.objectDirty = false;
  }
  item.objectDirty = false;
  location.objectDirty = false;
  if (location.objectMovement) location.objectMovement.objectDirty = false;
  // Copied first, because deleteUser is called while the members are walked.
  for (const member of [...item.users]) {
    if (!member.objectDirty) continue;
    const change = { item, userCode: member.userCode as Code };
    (member.removed ? changes.AppStoreItemUserRemoved : changes.AppStoreItemUserChanged).push(change);
    // A removed member stays in the item up to here so that his leaving can be told.
    if (member.removed) item.deleteUser(change.userCode);
    member.objectDirty = false;
  }
}

function collectNotes({ objectNotes, deleted }: ItemNotes, changes: Changes): void {
  changes.AppStoreItemNotesChanged.push(...deleted);
  for (const note of objectNotes) {
    // A note that has changed itself is told once, even if noteChatDirty is set too.
    if (note.data.objectDirty) changes.AppStoreItemNotesChanged.push(note);
    else if (note.data.noteChatDirty) changes.AppStoreItemNoteDetailsChanged.push(note);
  }
}
