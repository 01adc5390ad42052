/*
 * Checks two things in the list of notes: what stands before a note whose writer has no name, and
 * whether the button for a new note follows the item's settings without delay.
 */
import { expect, test } from 'vitest';
import { lookup } from '../../base/registry.ts';
import { registerFake } from '../../base/testing/registry-fake.ts';
import { until } from '../../base/testing/until.ts';
import { Item } from '../../model/item.ts';
import { User } from '../../model/user.ts';
import { client, showScreen } from '../../toolkit/testing/screen.ts';
import { ViewItemNotes } from './notes-list.ts';

test('the note of a member who is hidden is somebody’s', async () => {
  const itemObject = new Item({ itemCode: 5, name: 'Boat' });
  itemObject.setConfig('hasNotes', 1);
  const note = { noteCode: 4, itemCode: 5, userCode: 0, title: 'Keys', info: 'Below the mat' };
  itemObject.setNotes({ objectDirty: true, objectNotes: [note] } as never);
  // getUser hands out a user without a name, so the row has to fall back on the text for somebody,
  // here 'Someone'.
  registerFake('TreeStore', { ...lookup('TreeStore'), getItem: () => itemObject, getUser: () => new User(0) });
  const { el } = showScreen(ViewItemNotes, { itemObject });
  await until(() => expect(el.textContent).toContain('Someone: Below the mat'));
});

test('whoever may write notes from now on, or no longer, sees it at once', () => {
  const itemObject = new Item({ itemCode: 5, admin: 0 });
  const { el } = showScreen(ViewItemNotes, { itemObject });
  // With admin 0 the setting hasNotesAll decides. The button is looked at right after the event,
  // without waiting, so a change that came only later would fail here.
  const isOffered = [0, 1, 0].map((hasNotesAll) => {
    itemObject.setConfig('hasNotesAll', hasNotesAll);
    client.tree.fireEvent('AppStoreItemChanged', [itemObject]);
    return el.querySelector<HTMLElement>('[aria-label="New note"]')!.checkVisibility();
  });
  expect(isOffered).toEqual([false, true, false]);
});
