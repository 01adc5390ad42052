/*
 * Checks what an open settings form does when the tree reports that another administrator has
 * renamed the item and now owns it. The original is altered in place, then AppStoreItemChanged is
 * fired. Without a local change the form takes the new name, with one it keeps its own; either way
 * the owner's rows must be out of sight.
 */
import { expect, test } from 'vitest';
import { lookup } from '../base/registry.ts';
import { registerFake } from '../base/testing/registry-fake.ts';
import { App } from '../core/app.ts';
import { Item } from '../model/item.ts';
import { client, showScreen } from '../toolkit/testing/screen.ts';
import { FormItem } from './item-form.ts';

const ME = 1;
const ANNA = 2;

test.each([
  ['shows what another administrator has changed', false, 'Van of Anna'],
  ['keeps what its user has changed himself', true, 'Our van'],
])('an item’s settings: the form %s', (_case, isChangedHere, shown) => {
  Object.assign(App.config, { myUserCode: ME, appStatus: 2 });
  const original = new Item({ itemCode: 5, name: 'Van', userCode: ME });
  registerFake('TreeStore', { ...lookup('TreeStore'), getItem: () => original });
  const copy = original.clone();
  if (isChangedHere) copy.name = 'Our van';
  const form = showScreen(FormItem, { itemObject: copy, originalItem: original } as never);
  // The form reloads only as the active view, so this fake has to name it and can't be registered
  // before the form exists.
  registerFake('controllerViews', { getActiveParams: () => ({ viewObject: form }) as never });
  const texts = (): string => form.el.textContent ?? '';
  expect(texts()).toContain('Delete item');
  Object.assign(original, { name: 'Van of Anna', userCode: ANNA });
  client.tree.fireEvent('AppStoreItemChanged', [original]);
  expect(texts()).toContain(shown);
  // Hidden rows stay in the document, so visibility is checked rather than presence.
  const owner = [...form.el.querySelectorAll<HTMLElement>('#itemFormDelete')].filter((row) => row.checkVisibility());
  expect(owner, 'what only the owner can do').toEqual([]);
});
