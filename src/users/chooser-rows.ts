/*
 * Turns contacts, people, items, groups and search results into rows of one shape for a chooser's
 * list. listRows decides from the view config which kinds take part, and a function for each kind
 * drops what is to be skipped and fills in the texts. The sorter strings rank groups (00) before
 * contacts (05), people (11), search results (12) and items (13), whatever the order in which the
 * rows are joined here. The sources are read anew at each call.
 */
import { lookup } from '../base/registry.ts';
import { joinNames, listSharedItems } from '../components/shared-items.ts';
import type { FoundPerson } from '../core/protocol.ts';
import { MandantConfig } from '../core/tenant.ts';
import { countText, text, writeLabel, writeOfApp } from '../core/texts.ts';
import type { Item } from '../model/item.ts';
import { User } from '../model/user.ts';
import type { UserGroupModel } from '../model/user-group.ts';
import { type Chooser, type ListedPerson, readCodeList } from './chooser-config.ts';
import { type ContactEntry, contacts } from './contacts.ts';
import { isMe, isServiceUser } from './people.ts';
import type { PersonInput } from './person-list.ts';

/**
 * Limits how many members of an item are considered for the names in its second line, not how many
 * are counted.
 */
const MAX_INFO_ITEMS = 10;

/** Everybody and everything that a chooser lists. */
export function listRows(chooser: Chooser): PersonInput[] {
  const { skip = {}, source, selectable } = chooser.viewConfig;
  const hasContacts = !MandantConfig.getConfigValue('isIsolated') && !source;
  const hasPeople = skip.users !== true;
  // This switch covers groups as well: with skip.items set to true, they are left out too. Mere
  // browsing lists neither, unless the source brings items.
  const hasItems = skip.items !== true && (Boolean(selectable) || Boolean(source?.items));
  return [
    ...(hasPeople && hasContacts ? listContacts(chooser) : []),
    ...(hasPeople ? listPeople(chooser) : []),
    ...(hasItems ? [...listItems(chooser), ...listGroups(chooser)] : []),
    ...(skip.serverSearch ? [] : listFound(chooser)),
  ];
}

function listContacts({ viewConfig: { skip = {}, selectable } }: Chooser): PersonInput[] {
  const left = readCodeList(skip.users);
  // A contact with an account is dropped if it is the user himself or a skipped code. One without
  // an account has no code to compare, so only nonAppUser can drop it.
  const isListed = ({ userCode }: ContactEntry): boolean =>
    userCode ? !isMe(userCode) && !left.has(userCode) : !skip.nonAppUser;
  // Without a code, the address takes its place in the row, and isNonAppUser tells the two apart.
  return (contacts.deviceContacts ?? []).filter(isListed).map(({ name, email, userCode, picture }) => ({
    userCode: userCode ?? email,
    name,
    picture,
    image: getPicture(name, picture),
    info: email,
    filterValues: `${name} ${email}`,
    group: text('app.friends.list.group.contacts'),
    sorter: '05',
    isNonAppUser: !userCode,
    selectable: Boolean(selectable),
    clickable: true,
  }));
}

function getPicture(name: string, picture?: string | null): string {
  return new User(undefined, name, picture).getPicture();
}

function listPeople(chooser: Chooser): PersonInput[] {
  const { skip = {}, source, selectable } = chooser.viewConfig;
  const tree = lookup('TreeStore');
  const left = readCodeList(skip.users);
  // Somebody without a code passes before any other test, so no skip rule reaches him. The user
  // himself is left out unless myUser is exactly false.
  const isListed = ({ userCode }: ListedPerson): boolean => {
    if (userCode === undefined) return true;
    if (isMe(userCode) && skip.myUser !== false) return false;
    if (isServiceUser(userCode) || left.has(String(userCode))) return false;
    return !skip.nonSharingUsers || tree.isUserActive(userCode);
  };
  const describe = (person: ListedPerson): PersonInput => {
    const { userCode, name = '', picture } = person;
    return {
      userCode,
      name,
      picture,
      image: getPicture(name, picture),
      info: describePerson(chooser, person),
      group: source?.groupHeader ?? text('app.friends.list.group.shared'),
      sorter: '11',
      selectable: Boolean(selectable),
      clickable: chooser.leaveView,
    };
  };
  // Without a source, the people of the tree are listed. A source that brings only items lists no
  // people at all.
  if (!source?.users) return source ? [] : tree.getUsers(true).filter(isListed).map(describe);
  // The person's own fields are spread last and replace the described ones, even where they are
  // undefined. That is why the name is set once more after them.
  return source
    .users()
    .filter(isListed)
    .map((person) => ({ ...describe(person), ...person, name: person.name ?? '' }));
}

/**
 * The caller's getListInfo is asked only about instances of User. Undefined falls back to the
 * shared items, whereas an empty string counts as an answer and stays.
 */
function describePerson(chooser: Chooser, person: ListedPerson): string {
  const info = person instanceof User ? chooser.viewConfig.getListInfo?.(chooser, person) : undefined;
  return info ?? listSharedItems(person.getSharedItems?.() ?? []);
}

function listItems({ viewConfig: { skip = {}, source, selectable } }: Chooser): PersonInput[] {
  const leftItems = readCodeList(skip.items);
  const leftPeople = readCodeList(skip.users);
  const items: readonly (Item & Pick<PersonInput, 'swipeConfig'>)[] =
    source?.items?.() ?? lookup('TreeStore').getMyItems();
  return items.flatMap((item) => {
    const members = item.getUsers(true, false, true);
    const isCounted = ({ userCode }: (typeof members)[number]): boolean => !leftPeople.has(String(userCode));
    const counted = members.filter(isCounted);
    // Skipped people don't count as members: an item in which only they are left is treated as
    // empty, and empty items are listed only if emptyItems is exactly false.
    if (leftItems.has(String(item.itemCode)) || (counted.length === 0 && skip.emptyItems !== false)) return [];
    // The total covers all counted members, but names come from the first ten before skipping. Of
    // 12 members with 2 skipped among those ten, the line counts 10 and has 8 names to draw on.
    // The filter values hold all the counted names, so that typing can also find members whom the
    // line doesn't name.
    return {
      itemCode: item.itemCode,
      name: item.name,
      image: item.getPicture(),
      info: count(counted.length, 'users', members.slice(0, MAX_INFO_ITEMS).filter(isCounted)),
      filterValues: [...counted, item].map(({ name }) => name).join(' '),
      group: source?.groupHeader ?? text('app.demo.viewItems.title'),
      sorter: '13',
      selectable: selectable === 'items',
      clickable: true,
      swipeConfig: item.swipeConfig,
    };
  });
}

function listGroups({ viewConfig }: Chooser): PersonInput[] {
  const { skip = {}, selectable, userGroupsSelectable } = viewConfig;
  if (!MandantConfig.getConfigValue('hasUserGroups') || skip.userGroups === true) return [];
  const left = readCodeList(skip.userGroups);
  return lookup('TreeStore')
    .getUserGroups()
    .flatMap((group) => {
      const { userGroupCode, name } = group.data;
      const kind = selectable === 'items' ? 'items' : 'users';
      const members = getGroupMembers(group, kind);
      // Users are counted by their codes, since the tree may not know all of them: a group of 5
      // codes with 3 known people counts 5 and has 3 names to show.
      const total = kind === 'items' ? members.length : group.getUserCodes().length;
      if (left.has(userGroupCode) || (total === 0 && skip.emptyUserGroups !== false)) return [];
      return {
        userGroupCode,
        name,
        info: count(total, kind, members),
        filterValues: [...members, { name }].map((member) => member.name).join(' '),
        group: text('usergroup.title'),
        sorter: '00',
        selectable: Boolean(userGroupsSelectable),
        clickable: true,
      };
    });
}

/** Those that the tree knows. */
function getGroupMembers(group: UserGroupModel, kind: 'items' | 'users'): { name: string }[] {
  // The list of users can have gaps, which have to go before anybody reads a name from it.
  return kind === 'items' ? group.getItems() : group.getUsers().filter((user) => user !== undefined);
}

/** "3 members: Anna, Ben, Omar" */
function count(total: number, kind: 'items' | 'users', named: readonly { name?: string }[]): string {
  // With a total of 0 the line stands alone, without a label's list of names behind it.
  const line = countText(total, `${kind}.count.single`, `${kind}.count.multi`);
  return total === 0 ? line : writeLabel(line, joinNames(named, total));
}

/** An organisation that keeps to itself shows nobody twice. */
function listFound({ viewConfig: { selectable }, store, leaveView }: Chooser): PersonInput[] {
  const isKnown = ({ userCode }: FoundPerson): boolean => lookup('TreeStore').getUser(userCode) !== undefined;
  const found = store.found as readonly FoundPerson[];
  const listed = MandantConfig.getConfigValue('isIsolated') ? found.filter((person) => !isKnown(person)) : found;
  // The city is cut at its first bracket, so "Bern (BE)" becomes "Bern". A missing distance
  // becomes infinity, greater than any known one, while a distance of 0 is kept.
  return listed.map(({ userCode, name, picture, city = '', distance }) => ({
    userCode,
    name,
    picture,
    image: getPicture(name, picture),
    info: city.replace(/\(.*/s, '').trim(),
    group: writeOfApp('users'),
    sorter: '12',
    sortName: distance ?? Number.POSITIVE_INFINITY,
    isServerSearchResult: true,
    selectable: Boolean(selectable),
    clickable: leaveView,
  }));
}
