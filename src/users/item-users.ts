/*
 * Describes an item's members, and the groups that have it, as a configuration for the people
 * chooser. The chooser calls back for the rows and reports taps and swipes; single members are
 * then handled by MemberActions, while a removal that needs no question of its own goes back to
 * the chooser. For administrators the configuration also contains a second one for adding people,
 * which getInvitation turns into a screen of its own. Rows carry the flags that onButton relies on
 * later, so the two have to change together.
 */
import type { Code } from '../base/code.ts';
import { dispatch, lookup } from '../base/registry.ts';
import { findOpenBalance } from '../components/open-balance.ts';
import { isTenantAdmin, MandantConfig } from '../core/tenant.ts';
import { text } from '../core/texts.ts';
import { getImageUrl } from '../core/urls.ts';
import type { Item } from '../model/item.ts';
import type { ItemUser } from '../model/item-user.ts';
import type { SwipeButton } from '../model/list-records.ts';
import { ServerUserStore } from '../model/list-stores.ts';
import type { Params } from '../net/request.ts';
import type { Chooser, ListedPerson, UserChooserConfig } from './chooser-config.ts';
import { showDirectChat } from './direct-chat.ts';
import type { Selection } from './marks.ts';
import { isRequest, MemberActions } from './member-actions.ts';
import { isMe } from './people.ts';
import type { PersonRecord } from './person-list.ts';
import { askAboutBalances } from './user-group-members.ts';

/** Who shares an item, by role. Its administrators invite people, answer requests to join, and remove members. */
export class ItemUsers {
  /**
   * Gets a way to find the item instead of the item itself, so its checks see the object the tree
   * holds when they run.
   */
  private readonly actions: MemberActions;

  constructor(
    private readonly itemObject: Item,
    /** The user acts as an administrator of the item. */
    private readonly admin: boolean,
  ) {
    this.actions = new MemberActions(() => this.getItem(), admin);
  }

  /** The tree may hold another object for it by now. */
  private getItem(): Item {
    return lookup('TreeStore').getItem(this.itemObject.itemCode) ?? this.itemObject;
  }

  /** What the people chooser shows of them. */
  getConfig(autoAdd = false): UserChooserConfig {
    const { itemObject, admin } = this;
    const getName = (): string => this.getItem().name;
    return {
      itemObject,
      autoAdd,
      hasBackButton: true,
      title: {
        // A getter, so that a renamed item shows its new name whenever the title is read again.
        // Copying this object by a spread would freeze the name.
        get top() {
          return getName();
        },
        bottom: text('users'),
      },
      store: ServerUserStore.create(),
      source: { users: () => this.listUsers() },
      skip: { myUser: false, serverSearch: true },
      swipe: { handle: ['add', 'chat', 'delete'], handler: (name, row, chooser) => this.onButton(name, row, chooser) },
      onPersonTap: (row, chooser) => this.actions.showOptions(row.data, chooser, () => chooser.openProfile(row)),
      actionConfig: {
        add: admin ? this.getAddConfig() : undefined,
        defaults: { target: 'itemUser', params: { itemCode: itemObject.itemCode } },
      },
    };
  }

  /** The chooser that invites others, as a screen of its own. */
  getInvitation(): UserChooserConfig {
    // Reuses the part for adding from getConfig together with its defaults, so that the target and
    // the item code are stated in one place. Without administrator rights there is no such part,
    // and the spread adds nothing.
    const { add, defaults } = this.getConfig().actionConfig ?? {};
    return { ...add, selectable: true, action: 'add', actionConfig: { defaults } };
  }

  private getAddConfig(): UserChooserConfig {
    const { itemCode } = this.itemObject;
    return {
      force: true,
      title: { top: this.getItem().name, bottom: text('item.user.add.title') },
      whatsAppInviation: MandantConfig.getConfigValue('hasWhatsAppInvitation') ? this.itemObject : undefined,
      userGroupsSelectable: true,
      skip: {
        nonSharingUsers: false,
        emptyUserGroups: false,
        items: [itemCode as Code],
        // Members and groups are given as functions, so whoever joined after the chooser was
        // configured is left out as well; the item's own code can't change and is given directly.
        users: () => this.getItem().getUserCodes(),
        userGroups: () => this.listLeftGroups(),
      },
      onAction: isTenantAdmin() ? askForGroups : undefined,
    };
  }

  /** Groups that have the item already, and those that only administrators of the organisation give items to. */
  private listLeftGroups(): string[] {
    const tree = lookup('TreeStore');
    // An administrator of the organisation has no private groups withheld. For others a private
    // group that has the item already may be listed twice.
    const privateGroups = isTenantAdmin() ? [] : tree.getUserGroups({ isPublic: false });
    const groups = [...tree.getUserGroupForItem(this.itemObject.itemCode as Code), ...privateGroups];
    return groups.map(({ data }) => data.userGroupCode);
  }

  // ------------------------------------------------------------------------------------------------- the rows

  private listUsers(): ListedPerson[] {
    const item = this.getItem();
    const groups = lookup('TreeStore').getUserGroupForItem(item.itemCode as Code);
    // The groups' sorter '03' puts them after the invited with '02' and before ordinary members
    // with '04'. They have no user code, so onButton tells them from people by their group code.
    return [
      ...item.getUsers().map((member) => this.describeMember(member)),
      ...groups.map(({ data: { userGroupCode, name } }) => ({
        userGroupCode,
        name,
        image: undefined,
        group: text('usergroup.title'),
        sorter: '03',
        clickable: true,
        ...(this.admin && { swipeConfig: [createSwipeButton('delete', 'Button_trash.png')] }),
      })),
    ];
  }

  private describeMember(member: ItemUser): ListedPerson {
    const { userCode, name, picture } = member;
    const { sorter, heading } = getRole(member);
    // The row everybody gets; what follows only adds to it for administrators.
    const row = { userCode, name, picture, group: text(heading), sorter, clickable: this.actions.hasOptions(userCode) };
    // No swipe buttons on the user's own row, not even for an administrator.
    if (!this.admin || isMe(userCode)) return row;
    // The item's owner ends up with an empty list, as mayRemove refuses him.
    const swipeConfig = this.actions.mayRemove(userCode) ? [createSwipeButton('delete', 'Button_trash.png')] : [];
    if (!isRequest(member)) return { ...row, swipeConfig };
    // Somebody who asked to join gets a button to accept and a swipe to chat besides the delete
    // button. The hasAsked flag lets onButton skip the question about balances for him.
    return {
      ...row,
      hasAsked: true,
      swipeConfig: [createSwipeButton('chat', 'Button_chat.png'), ...swipeConfig],
      button: { id: 'add', name: text('add') },
    };
  }

  // ------------------------------------------------------------------------------------------- what can be done

  private onButton(name: string, row: PersonRecord, chooser: Chooser): void {
    const { data } = row;
    const group = data.userGroupCode && lookup('TreeStore').getUserGroup(data.userGroupCode);
    // Leaves the removal to the chooser, which has the target and item code from the defaults in
    // actionConfig.
    const remove = (): void => chooser.onDeleteAction(row);
    // Whatever is neither 'add' nor 'chat' is a removal. A group is checked for open balances of
    // its people in this item first. A member with an open balance goes through the question of
    // MemberActions, which sends the removal itself; a member who is quits is removed at once.
    if (name === 'add') this.actions.accept(data, chooser);
    else if (name === 'chat') showDirectChat(data, chooser.getHistory());
    else if (group) askAboutBalances(group.getUserCodes(), [this.itemObject.itemCode as Code], remove);
    else if (!data.hasAsked && findOpenBalance(this.getItem(), data.userCode)) this.actions.askToRemove(data, chooser);
    else remove();
  }
}

/**
 * The sorter orders the sections and the heading is a text key. A request is tested first, so an
 * accepted invitation with an unanswered request gives '01' even if the entry is marked as
 * administrator.
 */
function getRole(member: ItemUser): { sorter: string; heading: string } {
  if (isRequest(member)) return { sorter: '01', heading: 'requested' };
  if (Number(member.admin) === 1) return { sorter: '00', heading: 'admin' };
  if (member.request_accepted && !member.invitation_accepted) return { sorter: '02', heading: 'invited' };
  return { sorter: '04', heading: 'users' };
}

/**
 * The name comes back as the first argument of the swipe handler, so it must be one that onButton
 * tells apart.
 */
function createSwipeButton(name: 'chat' | 'delete', image: string): SwipeButton {
  const label = text(name === 'chat' ? 'item.button.chat' : 'delete');
  const background = name === 'chat' ? 'var(--kv-accent)' : 'var(--kv-red-strong)';
  return { name, text: label, icon: getImageUrl(image), style: { background } };
}

/** A group can get the item itself, so that those who join the group later have it too. */
function askForGroups({ userGroupCode }: Selection, submit: (extra?: { params: Params }) => void): false | undefined {
  // With no group marked there is nothing to ask: false is returned and submit isn't called.
  // Otherwise undefined is returned at once and submit waits for the user's choice.
  if (Object.keys(userGroupCode).length === 0) return false;
  // The number becomes part of the text key, as in option1 and option2.
  const option = (number: 1 | 2): string => text(`usergroup.users.add.admin.alert.option${number}.text`);
  // The first choice submits as is, the second adds addItemToGroup to the parameters, and aborting
  // has no callback, so nothing is submitted.
  dispatch({
    controller: 'controllerInstructions',
    action: 'showMessages',
    defaults: { highlight: 'box', ui: 'confirm' },
    messages: {
      title: { text: text('item.user.add.title') },
      text: text('usergroup.users.add.admin.alert.text'),
      hideOnMaskTap: false,
      buttonConfig: [
        { text: option(1), callback: () => submit() },
        { text: option(2), callback: () => submit({ params: { addItemToGroup: 1 } }) },
        { text: text('abort') },
      ],
    },
  });
  return undefined;
}
