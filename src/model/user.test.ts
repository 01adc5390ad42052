/*
 * Pins which picture a user gets, how his name is escaped, and which items he shares or owns.
 */
import { expect, test } from 'vitest';
import { registerFake } from '../base/testing/registry-fake.ts';
import { User } from './user.ts';

test('has a picture in any case', () => {
  // Only the base64 layer is undone here, so the expected letters are still percent-encoded: É
  // comes out as %C3%89.
  const letter = (name: string): string => atob(new User(1, name).getPicture().split('alpha=')[1] ?? '');
  expect(new User(1, 'Anna', 'a b&c.jpg').getPicture(true)).toMatch(/kvi\/user\/large\/a%20b%26c\.jpg$/);
  expect(['Anna', 'Élodie', '😀 Max'].map(letter)).toEqual(['A', '%C3%89', '%F0%9F%98%80']);
  expect(new User().getPicture()).toMatch(/images\/individual\.png$/);
});

test('shows a name as the text it is', () => {
  expect(new User(1, '<b>Anna</b>').getHeaderElement('Entry of').html).toContain('&lt;b&gt;Anna&lt;/b&gt;');
});

test('finds the items that are shared with a person', () => {
  const item = (userCode: number, ...members: number[]) => ({
    userCode,
    getUser: (code: unknown) => members.includes(Number(code)),
  });
  const itemList = [item(1, 1, 2), item(2, 1, 2), item(3, 1, 3)];
  registerFake('TreeStore', { itemList });
  expect(new User('2').getSharedItems()).toEqual([itemList[0], itemList[1]]);
  // The first item is shared with user 2 as well, but its owner is 1, so it drops out.
  expect(new User('2').getSharedItems(true)).toEqual([itemList[1]]);
});
