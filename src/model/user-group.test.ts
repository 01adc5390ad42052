/*
 * Checks a user group against a fake tree: which members it lists and counts, what it asks before
 * a deletion, and how it shows up in a search. The fakes are registered anew before each test, and
 * the tree's copy of the group can be swapped within a test.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { markup } from '../base/markup.ts';
import { registerFake } from '../base/testing/registry-fake.ts';
import { SearchHelper } from '../core/search-helper.ts';
import { AppRes } from '../core/texts.ts';
import { UserGroupModel } from './user-group.ts';

/**
 * Item 2 has a falsy value and item 3 is unknown to the fake tree, which separates being listed,
 * being held and being found.
 */
const group = new UserGroupModel({
  userGroupCode: 5,
  name: 'Crew',
  users: { 47: {}, 48: {} },
  items: { 1: 1, 2: 0, 3: 1 },
});
const users: Record<string, { name: string }> = { 47: { name: 'Anna <3' }, 48: { name: 'Ben' } };
const items: Record<string, { name: string; info: string }> = {
  1: { name: 'Boat', info: 'on the lake' },
  2: { name: 'Van', info: '' },
};
const removeUserGroup = vi.fn();
const showMessages = vi.fn();
/**
 * The fake tree reads this at the time of the call, so a test can still change it after the setup.
 */
let inTree: UserGroupModel | undefined;

beforeEach(() => {
  inTree = group;
  vi.resetAllMocks();
  vi.spyOn(console, 'warn').mockImplementation(() => {});
  const lang = { 'usergroup.items.remove.alert.text': '{0} items, {1} people', 'alert.entry.delete': 'Delete?' };
  const others = ['deleteEntry', 'yes.delete', 'no', 'delete'].map((key) => [key, key]);
  AppRes.load({ lang: { ...lang, ...Object.fromEntries(others) }, langCode: 1, version: '1' });
  registerFake('controllerInstructions', { showMessages });
  registerFake('InlineInfo', { getMarkup: ({ type, value }) => markup`[${type} ${String(value)}]` });
  registerFake('TreeStore', {
    getUser: (code: string) => users[code],
    getItem: (code: string) => items[code],
    getUserGroup: () => inTree,
    removeUserGroup,
  });
});

test('knows its members, except items that the tree has lost', () => {
  expect(group.getItems().map(({ name }) => name)).toEqual(['Boat', 'Van']);
  expect(console.warn).toHaveBeenCalledWith('ModelUserGroup is not uptodate: ItemCode: 3 is missing.');
  // Item 2 is a key of the group, but its value 0 makes hasItem answer false, although getItems
  // lists it.
  expect([group.hasItem(1), group.hasItem('2'), group.hasItem(9)]).toEqual([true, false, false]);
  expect([group.getItemCount(), group.getUserCount()]).toEqual([3, 2]);
});

// The counts come from the tree's copy. If one of them is 0, as with no users or no group at all,
// the plain question appears; given counts win over the number of keys, hence 3 people with one
// user listed.
test.each([
  { tree: group, message: '3 items, 2 people' },
  { tree: new UserGroupModel({ items: { 1: 1 } }), message: 'Delete?' },
  // The user is in none of its items.
  {
    tree: new UserGroupModel({ users: { 47: {} }, items: {}, userCount: 3, itemCount: 2 }),
    message: '2 items, 3 people',
  },
  { tree: undefined, message: 'Delete?' },
])('asks "$message" before it is deleted', ({ tree, message }) => {
  inTree = tree;
  const callback = vi.fn();
  group.remove(callback);
  const [{ text, buttonConfig }] = showMessages.mock.calls[0]![0].messages;
  expect(text).toBe(message);
  // Button 1 declines: the callback hears false at once. Button 0 hands the callback on to the
  // tree, which would report the result.
  buttonConfig[1].callback();
  expect(callback).toHaveBeenCalledWith(false);
  expect(removeUserGroup).not.toHaveBeenCalled();
  buttonConfig[0].callback();
  expect(removeUserGroup).toHaveBeenCalledWith('5', callback);
});

test('is found by its people and items, which show as they are written', () => {
  const find = (searchText: string) =>
    group
      .search({ searchInstance: new SearchHelper({ searchText }), search: 'text' })
      .map(({ data }) => String(data.description));
  // The match comes from the item's info, but just the name is shown, so nothing in it is
  // highlighted.
  expect(find('LAKE')).toEqual(['[items 1]\u00a0Boat ']);
  expect(find('an')[0]).toBe(
    '[people 1]\u00a0<strong class="highlight">An</strong>na &lt;3 [items 1]\u00a0V<strong class="highlight">an</strong> ',
  );
  expect(find('zebra')).toEqual([]);
  expect(group.search({ search: 'text' })).toEqual([]);
});
