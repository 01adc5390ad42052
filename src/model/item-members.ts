/*
 * Holds an item's members as a list in order and as a map by code, and answers questions about
 * them from these two. Both change together in `set`, through which adding and deleting go too.
 * News about a member is written into the object that is already there, and only an unknown code
 * gets a new one.
 */
import { type Code, sameCode } from '../base/code.ts';
import { lookup } from '../base/registry.ts';
import { App } from '../core/app.ts';
import type { MemberEntry } from '../core/protocol.ts';
import { ItemUser } from './item-user.ts';

/** The members of an item, and those who are invited or want to join. */
export class ItemMembers {
  list: ItemUser[] = [];
  /**
   * Keys are strings, so the codes 7 and '7' find the same member.
   */
  private byCode = new Map<string, ItemUser>();

  /**
   * If a code occurs twice, the list keeps both users, but `get` finds the last.
   */
  set(users: ItemUser[]): void {
    this.list = users;
    this.byCode = new Map(users.map((user) => [String(user.userCode), user]));
  }

  get(userCode?: Code): ItemUser | undefined {
    return this.byCode.get(String(userCode));
  }

  /** Takes over what the service says of a member. */
  update(entry: MemberEntry): void {
    const { userCode, name, invitation_accepted, request_accepted, costsReceiver, admin, picture, online } = entry;
    const member = this.get(userCode) ?? this.add(userCode, entry.messages);
    // Changes the member in place, so whoever holds it sees the news. Flags go through Number
    // first, because Boolean('0') would be true.
    Object.assign(member, {
      name,
      invitation_accepted,
      request_accepted,
      costsReceiver: Boolean(Number(costsReceiver)),
      admin,
      picture,
      online: Boolean(Number(online)),
      objectDirty: entry.objectDirty,
      removed: false,
    });
  }

  private add(userCode: Code, messages: unknown): ItemUser {
    const member = new ItemUser(userCode);
    member.setMessages(messages);
    // Builds a new list instead of pushing, so an array that was handed in or out before doesn't
    // grow.
    this.set([...this.list, member]);
    return member;
  }

  delete(userCode: Code): void {
    if (this.get(userCode)) this.set(this.list.filter((user) => !sameCode(user.userCode, userCode)));
  }

  /** Without those who have been removed. */
  find(withoutMe: boolean, onlyAccepted: boolean, withoutDeleted: boolean): ItemUser[] {
    const { myUserCode } = App.config;
    return this.list.filter((user) => {
      if (user.removed) return false;
      if (withoutMe && sameCode(user.userCode, myUserCode)) return false;
      if (onlyAccepted && !(user.request_accepted && user.invitation_accepted)) return false;
      return !(withoutDeleted && lookup('TreeStore').getUser(user.userCode)?.deleted);
    });
  }

  /** How many want to join. */
  countRequests(): number {
    return this.list.filter((user) => user.invitation_accepted && !user.request_accepted).length;
  }

  /**
   * The users are new objects, but values nested in them are shared with the originals.
   */
  copy(): ItemUser[] {
    return this.list.map((user) => Object.assign(new ItemUser(), user));
  }
}
