/*
 * Brings one envelope of the service into the tree. applyEnvelope hands the entries on by their
 * code and gathers in Pending what has to wait; finishUpdate then fires events, shows the notes
 * and takes the time of the answer. The objectDirty marks carry a change from the entries into the
 * models, where fireItemEvents and finishUpdate read and clear them, so clearing them earlier
 * would swallow events. With a callback the items are applied after the other entries, and
 * finishUpdate waits for the last of them.
 */
import { type Code, sameCode } from '../base/code.ts';
import { App } from '../core/app.ts';
import { clone } from '../core/helpers.ts';
import { logDebug, logError, logInfo } from '../core/log.ts';
import type {
  ItemEntry,
  ItemsEntry,
  MemberEntry,
  MessagesEntry,
  SyncEnvelope,
  SyncParameters,
  UserConfig,
  UserEntry,
  UsersEntry,
} from '../core/protocol.ts';
import { Item } from '../model/item.ts';
import { Messages } from '../model/messages.ts';
import { User } from '../model/user.ts';
import { UserGroupModel } from '../model/user-group.ts';
import { type ChatNews, processInAppMessages } from './in-app-messages.ts';
import { type InAppNote, makeInvitationNote, makeJoinRequestNote } from './in-app-notes.ts';
import { offlineCopy } from './offline-copy.ts';
import type { SyncedTree } from './synced-tree.ts';
import { fireItemEvents } from './tree-changes.ts';
import { setUserConfiguration } from './user-configuration.ts';

/** What the entries of one envelope leave for its end. */
interface Pending {
  /**
   * Kept for fireItemEvents, which looks up the changed items by the codes in it.
   */
  items?: ItemsEntry;
  users?: UsersEntry;
  haveGroupsChanged?: boolean;
  messages: ChatNews[];
  parameters?: SyncParameters;
  /**
   * Invitations and join requests, shown at the end unless the envelope is forced.
   */
  notes: InAppNote[];
  /** As it came, where it is kept. */
  copy?: SyncEnvelope;
}

/**
 * Applies what the service says has changed, in the order of its entries. With a callback the items come one at a
 * time, so that the page can show how far it is; without one everything stands when this returns.
 */
export function applyEnvelope(tree: SyncedTree, envelope: SyncEnvelope, callback?: (success: boolean) => void): void {
  // Cloned before anything is applied, because the entries themselves are handed to the models.
  const copy = offlineCopy.isEnabled() ? clone(envelope) : undefined;
  const pending: Pending = { messages: [], notes: [], copy };
  for (const { code, object } of envelope.data) {
    if (code === 0) applyUserConfiguration(tree, object);
    else if (code === 1) pending.items = object;
    else if (code === 2) {
      pending.users = object;
      pending.haveGroupsChanged = applyUsers(tree, object);
    } else if (code === 3) pending.messages = applyMessages(tree, object);
    else if (code === 4 && object.length > 0) tree.messagesList.setRead(object);
    else if (code === 5 && object.checklists) tree.checkLists = object.checklists;
    else if (code === 13) setItemUserSettings(tree, object);
    else if (code === 121) tree.getItemUser(object.itemCode, object.chatUserCode)?.setMessages(object.messages);
    else if (code === 99) pending.parameters = object;
    // Done inside the loop so that later entries meet the changed items: when an answer hides the
    // members and brings messages, the old messages are forgotten first and the new ones stay.
    if (code === 1 && !callback) applyItems(tree, object, pending);
  }
  const finish = (): void => {
    finishUpdate(tree, envelope, pending);
    callback?.(true);
  };
  // Without an items entry there is nothing to step through, and the callback runs before
  // applyEnvelope returns.
  if (callback && pending.items) applyItemsInSteps(tree, pending.items, pending, finish);
  else finish();
}

function applyUserConfiguration(tree: SyncedTree, configuration: UserConfig): void {
  const me = setUserConfiguration(configuration);
  const { userCode, name, picture, objectDirty } = me;
  // The user is listed among the people too. Without a mark he counts as changed, since setUser
  // passes over a known person who isn't marked.
  setUser(tree, {
    userCode: userCode as Code,
    name,
    picture: picture ?? null,
    online: 1,
    deleted: 0,
    objectDirty: objectDirty ?? true,
  });
  // Kept by a call of its own, because bringsNews doesn't count this kind of entry.
  offlineCopy.addConfigUpdate(configuration);
  tree.fireEvent('AppStoreMyUserChanged');
}

// ------------------------------------------------------------------------------------------------------ items

function applyItems(tree: SyncedTree, { modifiedObjects, deletedObjects }: ItemsEntry, pending: Pending): void {
  logDebug(`synchronizing ${modifiedObjects.length} object(s)...`);
  for (const entry of modifiedObjects) applyItem(tree, entry, pending);
  for (const { itemCode } of deletedObjects) tree.removeItem(itemCode);
}

/** One item that can't be applied must not cost the others. */
function applyItem(tree: SyncedTree, entry: ItemEntry, pending: Pending): void {
  try {
    // If setItem throws, nothing is pushed, so a failed item leaves no note behind.
    pending.notes.push(...setItem(tree, entry));
  } catch (error) {
    logError(`Item ${entry.itemCode} could not be applied`, error);
  }
}

function applyItemsInSteps(tree: SyncedTree, entry: ItemsEntry, pending: Pending, finish: () => void): void {
  const { modifiedObjects, deletedObjects } = entry;
  // Removals take no steps; they are done before the first message is posted.
  for (const { itemCode } of deletedObjects) tree.removeItem(itemCode);
  const { port1, port2 } = new MessageChannel();
  let done = 0;
  // Timers wait some milliseconds, in a hidden page a whole second; a message comes at once.
  port1.onmessage = () => {
    // With 4 items the values are 50, 62.5, 75, 87.5 and 100; without items 100 comes at once.
    App.fireEvent('ProgressChanged', modifiedObjects.length > 0 ? 50 + 50 * (done / modifiedObjects.length) : 100);
    // Past the last item this is undefined, which ends the chain. The counter moves on before the
    // item is applied, so one that fails isn't tried again.
    const next = modifiedObjects[done++];
    if (next) {
      applyItem(tree, next, pending);
      // Posted when the item is done, which gives the page a turn before the next one.
      port2.postMessage(null);
    } else {
      port1.close();
      finish();
    }
  };
  port2.postMessage(null);
}

/** Takes an item's entry over; answers what the user should be told. */
export function setItem(tree: SyncedTree, entry: ItemEntry): InAppNote[] {
  const known = tree.getItem(entry.itemCode);
  // Removed and invited anew since the last answer, he keeps nothing of it.
  const isRemoved = known && isMember(known) && !isMember(entry);
  if (isRemoved) tree.removeItem(entry.itemCode);
  if (!known || isRemoved) return addItem(tree, entry);
  // Read beforehand, because updateItem changes the known item in place.
  const wasAnonymized = known.isAnonymized();
  const notes = updateItem(known, entry);
  // What was received came under the old setting, so a switch in either direction drops it.
  if (known.isAnonymized() !== wasAnonymized) tree.messagesList.getMessages(known.itemCode)?.forgetReceived();
  return notes;
}

/**
 * Both have to be accepted; an open invitation or an open request is enough for false.
 */
function isMember({ invitation_accepted, request_accepted }: Item | ItemEntry): boolean {
  return invitation_accepted && request_accepted;
}

function addItem(tree: SyncedTree, entry: ItemEntry): InAppNote[] {
  logInfo(`Add item: ${entry.name}`);
  const item = new Item(entry);
  for (const member of entry.users?.modifiedObjects ?? []) item.setUser(member);
  // As long as the request is open the item gets none of these contents; collectChanges asks the
  // same before it tells of shares, costs and notes.
  if (entry.request_accepted) {
    item.setMovement(entry.location?.objectMovement);
    item.setShares(entry.shares);
    item.setMessages(entry.messages);
    item.setCosts(entry.costs);
    item.setNotes(entry.notes);
  }
  item.setLocation(entry.location);
  item.setConfig(entry.config, undefined, true);
  item.setModifyTime(entry.modifyTime);
  // Added once it is filled, so that an entry on which a setter fails leaves no half-made item in
  // the tree.
  tree.addItem(item);
  // An item under the user's own code is no invitation, even if invitation_accepted is false.
  const isInvitation = !item.invitation_accepted && !sameCode(item.userCode, App.config.myUserCode);
  item.finishUpdate();
  return isInvitation ? makeNote(item, () => makeInvitationNote(item)) : [];
}

function updateItem(item: Item, entry: ItemEntry): InAppNote[] {
  logInfo(`Update item: ${entry.name}`);
  const notes: InAppNote[] = [];
  // Its listeners hear of everything when everything stands.
  item.suspendEvents(true);
  try {
    // Comes before the members, because isNewRequest goes by item.admin, which may change with
    // these fields.
    if (entry.objectDirty) item.takeOwnFields(entry);
    item.activeUsers = entry.activeUsers;
    for (const member of entry.users?.modifiedObjects ?? []) {
      if (!member.objectDirty) continue;
      // Asked before setUser, which makes the member known and would turn a new request into a
      // waiting one.
      const isRequest = isNewRequest(item, member);
      item.setUser(member);
      if (isRequest) notes.push(...makeNote(item, () => makeJoinRequestNote(item, member)));
    }
    // The member stays in item.users, marked as removed, until collectChanges has noted it and
    // deletes him.
    for (const { userCode } of entry.users?.deletedObjects ?? []) item.removeUser(userCode);
    const { location, shares, costs } = entry;
    if (location?.objectDirty) item.setLocation(location);
    const movement = location?.objectMovement;
    if (movement?.objectDirty || movement?.objectTrackingDirty) item.setMovement(movement);
    if (shares?.objectDirty) item.setShares(shares);
    if (costs?.objectDirty) item.setCosts(costs);
    // Unlike shares and costs, notes that are missing from the entry are passed on too.
    if (!entry.notes || entry.notes.objectDirty) item.setNotes(entry.notes);
    item.setConfig(entry.config, undefined, true);
    item.setModifyTime(entry.modifyTime);
    item.finishUpdate();
  } finally {
    // Also after a failure, or the item would stay silent.
    item.resumeEvents();
  }
  return notes;
}

/** Somebody wants to join, and the user can let him in. Who waits already may only have another name now. */
function isNewRequest(item: Item, { userCode, request_accepted }: MemberEntry): boolean {
  if (item.admin !== 1) return false;
  const known = item.getUser(userCode);
  // Somebody who was removed and asks again isn't waiting, so he is announced anew.
  const isWaiting = known && !known.removed && !known.request_accepted;
  return !request_accepted && !isWaiting && !sameCode(userCode, App.config.myUserCode);
}

/**
 * Answers a list that callers can spread: the note, or nothing if making it fails, which must not
 * stop the update of the item.
 */
function makeNote({ itemCode }: Item, make: () => InAppNote): InAppNote[] {
  try {
    return [make()];
  } catch (error) {
    logError(`Cannot add new item (${itemCode}) to inAppNotifiacationList`, String(error));
    return [];
  }
}

function setItemUserSettings(
  tree: SyncedTree,
  { itemCode, settings }: { itemCode: Code; settings: Item['settings'] },
): void {
  const item = tree.getItem(itemCode);
  if (item) item.settings = settings;
}

// ------------------------------------------------------------------------------------------------------ people

/** Answers whether there are other groups now, or others in them. */
function applyUsers(tree: SyncedTree, entry: UsersEntry): boolean {
  for (const user of entry.modifiedObjects) setUser(tree, user);
  const before = describeGroups(tree);
  // The groups are built anew from each users entry, and an entry without userGroups leaves none.
  // As the objects are new even when nothing changed, their data is compared as text, and the old
  // text has to be taken before this line.
  tree.userGroups = Object.entries(entry.userGroups ?? {}).map(
    ([userGroupCode, group]) => new UserGroupModel({ ...group, userGroupCode }),
  );
  return describeGroups(tree) !== before;
}

function describeGroups({ userGroups }: SyncedTree): string {
  return JSON.stringify(userGroups.map(({ data }) => data));
}

export function setUser(tree: SyncedTree, entry: UserEntry): void {
  const { userCode, picture, objectDirty } = entry;
  const name = entry.name ?? '';
  // Takes 1 as a number or as text.
  const online = Number(entry.online) === 1;
  const known = tree.getUser(userCode);
  if (!known) {
    const user = new User(userCode, name, picture, online, objectDirty);
    user.setDeleted(Number(entry.deleted) === 1);
    tree.addUser(user);
  } else if (objectDirty) {
    // The mark goes along, so that finishUpdate tells of the change.
    Object.assign(known, { name, picture, online, objectDirty, deleted: Number(entry.deleted) === 1 });
  }
}

// ---------------------------------------------------------------------------------------------------- messages

/** Answers what was written since the last answer. */
function applyMessages(tree: SyncedTree, entry: MessagesEntry): ChatNews[] {
  const { newMessages, tempKey, key, oldMessages = false } = entry;
  if (Object.keys(newMessages).length === 0 && !tempKey) return [];
  const { messagesList } = tree;
  const news = Object.values(newMessages).map((received) => {
    const known = messagesList.getMessages(received.itemCode, received.toUserCode);
    if (known && oldMessages) known.setHasMore(received.hasMore);
    const conversation = known ?? new Messages(received);
    const { badges } = received;
    // For a known conversation the news is what addMessages answers; for a new one it is
    // everything it was built with.
    const messages = known?.addMessages(received.messages, false, oldMessages, badges) ?? conversation.messages;
    // The user has read them on another device.
    const isRead = known && !oldMessages && received.messages.length === 0;
    // Can lower the count but not raise it: 3 unread here and 1 there give 1, while 5 there leaves
    // 3.
    if (isRead) known.setBadges(Math.min(known.badges, badges));
    // With nothing left to read, the messages aren't announced.
    return { conversation, isNew: !known, messages: badges === 0 ? [] : messages };
  });
  if (tempKey) messagesList.messages[tempKey.messagesObjectKey]?.confirmMessage(tempKey.oldKey, tempKey.newKey);
  if (key) messagesList.setKey(key);
  return oldMessages ? [] : news;
}

// ------------------------------------------------------------------------------------------------------ the end

function finishUpdate(tree: SyncedTree, { force }: SyncEnvelope, pending: Pending): void {
  const { items, users, haveGroupsChanged, messages, parameters, notes, copy } = pending;
  if (items) fireItemEvents(tree, items);
  for (const { userCode } of users?.modifiedObjects ?? []) {
    const user = tree.getUser(userCode);
    if (!user?.objectDirty) continue;
    tree.fireEvent('AppStoreUserChanged', user);
    // Cleared after the event, or the next answer that names him would tell it again.
    user.objectDirty = false;
  }
  if (haveGroupsChanged) tree.fireEvent('AppStoreUserGroupsChanged');
  for (const { conversation, isNew } of messages) {
    // A known conversation tells of its badges itself while its messages are applied.
    if (!isNew || !conversation.isDirectChat()) continue;
    tree.fireEventInternal('AppStoreBadgesChanged', [conversation, conversation.badges]);
  }
  if (!force) processInAppMessages({ messages, items: notes });
  // setSyncTime also confirms the answer to the service, so for an answer that has to be kept this
  // is handed to addUpdate instead of being run here.
  const takeTime = (): void => {
    if (parameters && 'sy_ts' in parameters) tree.setSyncTime(parameters.sy_ts);
  };
  if (copy && bringsNews(copy)) offlineCopy.addUpdate(copy, takeTime);
  else takeTime();
}

/** Older messages that were asked for aren't kept. */
function bringsNews({ data }: SyncEnvelope): boolean {
  return data.some(({ code, object }) => {
    if (code === 3) return !object.oldMessages && Object.keys(object.newMessages).length > 0;
    // An answer that brings just the time isn't kept, and its time is taken at once.
    return (code === 1 || code === 2) && object.modifiedObjects.length + object.deletedObjects.length > 0;
  });
}
