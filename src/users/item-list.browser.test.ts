/*
 * Drives the item list in both its modes: marking items for a callback, and leading from an item
 * to its members, who are then invited to the active item. `getUser` of the shared tree is
 * replaced, so that member codes lead to the people defined here.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { lookup } from '../base/registry.ts';
import { until } from '../base/testing/until.ts';
import { getView } from '../base/views.ts';
import { App } from '../core/app.ts';
import { Item } from '../model/item.ts';
import { ItemUser } from '../model/item-user.ts';
import { User } from '../model/user.ts';
import { answer, client, press, showScreen } from '../toolkit/testing/screen.ts';
import { ViewItemList } from './item-list.ts';

/**
 * Mia has the code set as `myUserCode` below, and she is missing from the people invited at the
 * end.
 */
const people = [new User(1, 'Mia'), new User(7, 'Ben'), new User(12, 'Anna')];

function createItem(itemCode: number, name: string): Item {
  const item = new Item({ itemCode, name } as never);
  item.setUsers(people.map(({ userCode, name: user }) => new ItemUser(userCode, user, true, true)));
  return item;
}

beforeEach(() => {
  App.config.myUserCode = 1;
  Object.assign(lookup('TreeStore'), {
    getUser: (code: unknown) => people.find(({ userCode }) => String(userCode) === String(code)),
  });
});

const rows = (el: HTMLElement): HTMLElement[] => [...el.querySelectorAll<HTMLElement>('.x-list-item')];

test('all items are marked at first, and handed over in the order of marking', async () => {
  const callback = vi.fn();
  // Given as Van, Boat but shown by name, so Boat is the first row and the codes arrive as 3, 4.
  const items = [createItem(4, 'Van'), createItem(3, 'Boat')];
  const { el } = showScreen(ViewItemList, { items, selectable: { callback } });
  expect(el.querySelector('.x-list-item')?.textContent).toContain('Boat');
  await until(() => press('Send 2 invitations'));
  await until(() => expect(callback).toHaveBeenCalledOnce());
  const [screen, codes] = callback.mock.calls[0]!;
  expect(codes).toEqual([3, 4]);
  // The screen stays busy until the callback's owner ends it, so the test does that before it
  // marks again.
  screen.setInviting(false);
  // The row was marked, so this click takes the mark from Boat and leaves Van with its code 4.
  rows(el)[0]!.click();
  await until(() => press('Send invitation'));
  await until(() => expect(callback.mock.lastCall?.[1]).toEqual([4]));
});

test('without marks, an item leads to its members, who are invited to the active one', async () => {
  const { el } = showScreen(ViewItemList, { items: [createItem(4, 'Van')] });
  rows(el)[0]!.click();
  await until(() => expect(client.shown).toMatchObject([{ view: 'panelUserList' }]));
  // The members come from item 4, but the request must name item 3.
  App.config.activeItemCode = 3;
  Object.assign(lookup('StoreViewHistory'), { retrieveHistory: () => null });
  // The member screen isn't exported, so it is fetched by its registered name and gets the very
  // config that the tap passed on.
  showScreen(getView('panelUserList') as typeof ViewItemList, client.shown[0]!.viewConfig);
  await until(() => press('Send 2 invitations'));
  await until(() => answer());
  // Anna comes before Ben by name, hence 12 before 7.
  expect(client.requests).toMatchObject([
    { action: 'add', itemCode: 3, users: '[{"userCode":"12"},{"userCode":"7"}]' },
  ]);
  expect(client.goBack).toHaveBeenCalledOnce();
});
