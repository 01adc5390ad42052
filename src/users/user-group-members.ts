/*
 * Builds the settings with which the people chooser lists, adds and removes the people or the
 * items of a group. Title and group code are read once, when the settings are made, while lists,
 * codes to skip and removals are functions that fetch the group from the store again at each call.
 * A swipe on a row goes through askAboutBalances before the chooser deletes it; the separate
 * remove action leaves its checks to the group's own methods and submits when they call back.
 */
import type { Code } from '../base/code.ts';
import { lookup } from '../base/registry.ts';
import { findOpenBalance } from '../components/open-balance.ts';
import { alert } from '../core/alert.ts';
import { text } from '../core/texts.ts';
import type { Item } from '../model/item.ts';
import type { SwipeButton } from '../model/list-records.ts';
import type { UserGroupModel } from '../model/user-group.ts';
import type { ListedPerson, UserChooserConfig } from './chooser-config.ts';
import { isMe } from './people.ts';

/**
 * The buttons sit on a copy of the item, made in listItems.
 */
type ListedItem = Item & { swipeConfig?: SwipeButton[] };

/** The group as the service has it now: others may change it meanwhile. */
function readGroup(group: UserGroupModel): UserGroupModel {
  // If the store doesn't hold the group, the one passed in serves instead, so callers always get a
  // group.
  return lookup('TreeStore').getUserGroup(group.data.userGroupCode) ?? group;
}

/** Those who belong to a group. Who looks after it can't take himself out by accident. */
function listUsers(group: UserGroupModel, hasButtons: boolean): ListedPerson[] {
  const tree = lookup('TreeStore');
  const swipeConfig = group.getSwipeConfig();
  // A code whose person the store doesn't know gives an empty array and drops out: of the codes 1,
  // 2 and 3 with 2 unknown, two rows remain. Spreading false adds nothing, so a row without
  // buttons has no swipeConfig at all.
  return readGroup(group)
    .getUserCodes()
    .flatMap((code) => tree.getUser(code) ?? [])
    .map((user) => ({
      userCode: user.userCode,
      name: user.name,
      picture: user.picture,
      getSharedItems: () => user.getSharedItems(),
      ...(hasButtons && !isMe(user.userCode) && { swipeConfig }),
    }));
}

/**
 * Object.assign writes into its first argument, so without the clone the buttons would end up on
 * the store's own item. When hasButtons is false it adds nothing. Items the store doesn't know are
 * left out, as with people.
 */
function listItems(group: UserGroupModel, hasButtons: boolean): ListedItem[] {
  const tree = lookup('TreeStore');
  const swipeConfig = group.getSwipeConfig();
  return readGroup(group)
    .getItemCodes()
    .flatMap((code) => tree.getItem(code) ?? [])
    .map((item) => Object.assign(item.clone(), hasButtons && { swipeConfig }));
}

/** Before people lose items through a group: whoever has lost one can't pay there any more. */
export function askAboutBalances(users: readonly Code[], items: readonly Code[], remove: () => void): void {
  // Keeps an item as soon as one of the users has an open balance in it, so each is named once
  // however many people are concerned. With no users or no items nothing is found, and the removal
  // goes ahead unasked.
  const open = items
    .flatMap((itemCode) => lookup('TreeStore').getItem(itemCode) ?? [])
    .filter((item) => users.some((userCode) => findOpenBalance(item, userCode)));
  // Here remove runs at once, before this function returns; otherwise it waits for the answer and
  // runs only on yes.
  if (open.length === 0) {
    remove();
    return;
  }
  alert({
    title: text('item.cost.transer.title'),
    msg: text('usergroup.remove.balances', [open.map(({ name }) => name).join(', ')]),
    ui: 'decline',
    returnFunction: { fn: (answer) => answer === 'yes' && remove() },
  });
}

/** The people chooser for those in a group: they are listed, added and removed. */
export function getGroupUsersConfig(group: UserGroupModel): UserChooserConfig {
  // These stay as they were when the chooser was opened, even if the group is renamed meanwhile.
  const { userGroupCode, name: top } = group.data;
  const groupHeader = text('usergroup.users.title');
  return {
    title: { top, bottom: groupHeader },
    hasBackButton: true,
    force: true,
    grouped: false,
    skip: { serverSearch: true, myUser: false },
    source: { users: () => listUsers(group, true), groupHeader },
    swipe: {
      handle: ['delete'],
      // One person leaves, so this person is checked against all items the group has at the moment
      // of the swipe.
      handler: (_name, row, chooser) =>
        askAboutBalances([row.data.userCode], readGroup(group).getItemCodes(), () => chooser.onDeleteAction(row)),
    },
    actionConfig: {
      defaults: { target: 'userGroup', params: { object: 'user', userGroupCode } },
      add: {
        force: true,
        skip: {
          nonSharingUsers: false,
          nonAppUser: true,
          userGroups: [userGroupCode],
          // A function and not a list, so that people added since the chooser opened are skipped
          // as well.
          users: () => readGroup(group).getUserCodes(),
          myUser: false,
        },
      },
      // Also people who are in no item yet.
      remove: {
        force: true,
        skip: { nonAppUser: true, userGroups: true, items: true, myUser: false, serverSearch: true },
        title: { top, bottom: text('usergroup.remove.user') },
        // Nothing is submitted until onRemoveUsers calls back. The arrow function keeps whatever
        // it passes along away from submit.
        onAction: (chosen, submit) => readGroup(group).onRemoveUsers(chosen, () => submit()),
        source: { users: () => listUsers(group, false), groupHeader },
      },
    },
  };
}

/** The same for the items that the people of the group share. */
export function getGroupItemsConfig(group: UserGroupModel): UserChooserConfig {
  const { userGroupCode, name: top } = group.data;
  const groupHeader = text('usergroup.items.title');
  return {
    title: { top, bottom: groupHeader },
    hasBackButton: true,
    force: true,
    grouped: false,
    skip: { serverSearch: true, userGroups: true, emptyItems: false, users: true },
    source: { items: () => listItems(group, true), groupHeader },
    swipe: {
      handle: ['delete'],
      // The other way round from the people: one item leaves, so it is checked against everybody
      // in the group.
      handler: (_name, row, chooser) =>
        askAboutBalances(readGroup(group).getUserCodes(), [row.data.itemCode as Code], () =>
          chooser.onDeleteAction(row),
        ),
    },
    actionConfig: {
      defaults: { target: 'userGroup', params: { object: 'item', userGroupCode } },
      add: {
        force: true,
        selectable: 'items',
        title: { top, bottom: text('add.item') },
        skip: {
          email: true,
          userGroups: [userGroupCode],
          emptyItems: false,
          serverSearch: true,
          // Read at each call too, so an item just added isn't offered a second time.
          items: () => readGroup(group).getItemCodes(),
          users: true,
        },
      },
      remove: {
        force: true,
        selectable: 'items',
        skip: { userGroups: true, users: true, emptyItems: false, serverSearch: true },
        title: { top, bottom: text('usergroup.remove.item') },
        // As with people, submitting waits for the group's method to call back.
        onAction: (chosen, submit) => readGroup(group).onRemoveItems(chosen, () => submit()),
        source: { items: () => listItems(group, false), groupHeader },
      },
    },
  };
}
