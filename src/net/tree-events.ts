/*
 * Lays down which arguments a listener gets, as one tuple under the name of the event. The item
 * events that tree-changes.ts fires carry a list for the whole answer, so a listener has to go
 * through it, whereas AppStoreItemRemoved comes for a single item.
 */
import type { Code } from '../base/code.ts';
import type { Item } from '../model/item.ts';
import type { ChatCode, Message } from '../model/message.ts';
import type { Messages } from '../model/messages.ts';
import type { NoteDetailsModel } from '../model/note.ts';
import type { User } from '../model/user.ts';

/**
 * The code stands in for the member, who is already out of the item when his removal is told.
 */
export interface MemberChange {
  item: Item;
  userCode: Code;
}

/** What screens hear of the synchronised data. */
export interface TreeEvents {
  AppStoreItemChanged: [items: Item[]];
  /** Once for all items of an answer. */
  AppStoreItemsChanged: [lists: Item[][]];
  AppStoreItemLocationChanged: [items: Item[]];
  AppStoreItemMovementChanged: [items: Item[]];
  AppStoreItemSharesChanged: [items: Item[]];
  AppStoreItemCostsChanged: [items: Item[]];
  AppStoreItemNotesChanged: [notes: NoteDetailsModel[]];
  AppStoreItemNoteDetailsChanged: [notes: NoteDetailsModel[]];
  AppStoreItemUserRemoved: [changes: MemberChange[]];
  AppStoreItemUserChanged: [changes: MemberChange[]];
  AppStoreItemRemoved: [item: Item];
  AppStoreMyUserChanged: [];
  AppStoreUserChanged: [user: User];
  AppStoreUserGroupRemoved: [userGroupCode: Code];
  /** Somebody has changed groups, or what is in them. */
  AppStoreUserGroupsChanged: [];
  AppStoreMessagesChanged: [conversation: Messages, messages: Message[], older: boolean];
  AppStoreBadgesChanged: [conversation: Messages, badges: number];
  AppStoreMessageSent: [conversation: Messages, message: Message];
  AppStoreReadMessages: [conversation: Messages, chatCodes: ChatCode[]];
}

export type TreeEventName = keyof TreeEvents;
