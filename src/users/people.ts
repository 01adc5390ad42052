import type { Code } from '../base/code.ts';
import { sameCode } from '../base/code.ts';
import { lookup } from '../base/registry.ts';
import { App } from '../core/app.ts';
import { text } from '../core/texts.ts';
import type { User } from '../model/user.ts';
import type { UserGroupModel } from '../model/user-group.ts';
import type { PersonInput } from './person-list.ts';

/** Accounts of the service itself: nobody, and those of the sample item. */
const SERVICE_USERS: readonly unknown[] = ['0', '193', '195', '196'];
const MAX_NAMES = 10;

export function isServiceUser(userCode: unknown): boolean {
  return SERVICE_USERS.includes(String(userCode));
}

export function isMe(userCode: Code | undefined): boolean {
  return sameCode(userCode, App.config.myUserCode);
}

export function isTenantAdmin(): boolean {
  const { mandant } = App.config.userConfig ?? {};
  return typeof mandant === 'object' && Boolean(mandant.isMandantAdmin);
}

/** The people whom the user has met here, without those given. */
export function listKnownPeople(
  without: readonly Code[] = [],
  getInfo: (user: User) => string = listSharedItems,
): PersonInput[] {
  const left = new Set(without.map(String));
  return lookup('TreeStore')
    .getUsers(true)
    .filter(({ userCode }) => !isMe(userCode) && !isServiceUser(userCode) && !left.has(String(userCode)))
    .map((user) => ({
      userCode: user.userCode,
      name: user.name,
      picture: user.picture,
      image: user.getPicture(),
      info: getInfo(user),
      group: text('app.friends.list.group.shared'),
      sorter: '11',
    }));
}

function listSharedItems(user: User): string {
  const items = user.getSharedItems();
  if (items.length === 0) return '';
  const key = items.length === 1 ? 'app.friends.list.sharedItem' : 'app.friends.list.sharedItems';
  return `${text(key, [items.length])}: ${joinNames(items)}`;
}

/** A group with the first of its people. */
export function describeGroup(group: UserGroupModel): PersonInput {
  const people = group.getUsers().filter((user) => user !== undefined);
  const count = `${group.getUserCodes().length} ${text('users')}`;
  return {
    userGroupCode: group.data.userGroupCode,
    name: group.data.name,
    info: people.length > 0 ? `${count}: ${joinNames(people)}` : count,
    group: text('usergroup.title'),
    sorter: '00',
  };
}

function joinNames(named: readonly { name: string }[]): string {
  const names = named.slice(0, MAX_NAMES).map(({ name }) => name);
  return `${names.join(', ')}${named.length > MAX_NAMES ? '...' : ''}`;
}
