/*
 * Checks that a screen built on ItemScreen renews the name in its title bar when the tree reports
 * its own item as changed, and keeps the line below it.
 */
import { expect, test } from 'vitest';
import { Item } from '../model/item.ts';
import { client, showScreen } from '../toolkit/testing/screen.ts';
import { ItemScreen } from './item-screen.ts';

test('an item that gets another name has it in the title of every screen about it', () => {
  class Notes extends ItemScreen {
    protected override initComponent(): void {
      super.initComponent();
      this.addTitleBar('Notes');
    }
  }
  const itemObject = new Item({ itemCode: 5, name: 'Van' });
  const { el } = showScreen(Notes, { itemObject });
  itemObject.name = 'Camper van';
  // Item 6 isn't the one shown, so the bar keeps "Van" although the name of item 5 has already
  // changed.
  client.tree.fireEvent('AppStoreItemChanged', [new Item({ itemCode: 6, name: 'Boat' })]);
  const lines = (): unknown[] => [...el.querySelectorAll('.titleComponent > *')].map(({ textContent }) => textContent);
  expect(lines()).toEqual(['Van', 'Notes']);
  client.tree.fireEvent('AppStoreItemChanged', [itemObject]);
  expect(lines()).toEqual(['Camper van', 'Notes']);
});
