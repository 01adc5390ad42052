/*
 * Checks which rows the preview of an item offers to whom, and how it follows changes from the
 * store. Rows are recognised by their ids or by their labels. The flag of the super user lies in
 * the shared App.config, so it is reset after each test.
 */
import { afterEach, expect, test } from 'vitest';
import '../net/tree.ts';
import { lookup } from '../base/registry.ts';
import { registerView } from '../base/views.ts';
import { App } from '../core/app.ts';
import { Item } from '../model/item.ts';
import { Panel } from '../toolkit/panel.ts';
import { showScreen } from '../toolkit/testing/screen.ts';
import { PanelItemPreview } from './item-preview-screen.ts';

const [WAITING, DECLINED] = [0, 2];
// The screen offers these rows only if their views are registered. With both names known, a row
// that is absent must be due to the user or the item.
for (const name of ['panelItemApproval', 'panelUserActivity']) registerView(name as never, Panel as never);

afterEach(() => {
  App.config.superUser = false;
});

test.each([WAITING, DECLINED])(
  'a super user can approve an item, and do nothing else with it, in the state %i',
  (state) => {
    const itemObject = new Item({ itemCode: 10, name: 'Van' });
    itemObject.setConfig('isApproved', state, true);
    const rows = (): string[] => {
      const { el } = showScreen(PanelItemPreview, { itemObject });
      return [...el.querySelectorAll('[id^="item"]')].map(({ id }) => id);
    };
    expect(rows()).toEqual([]);
    App.config.superUser = true;
    expect(rows()).toEqual(['itemApproval']);
  },
);

test('whoever is handed an item meanwhile is no longer offered to leave it', () => {
  Object.assign(App.config, { appStatus: 2, myUserCode: 1 });
  const itemObject = new Item({
    itemCode: 10,
    name: 'Boat',
    userCode: 7,
    invitation_accepted: true,
    request_accepted: true,
  });
  const { el } = showScreen(PanelItemPreview, { itemObject });
  expect(el.textContent).toContain('Leave item');
  // The same object is changed and then announced. Its userCode now equals myUserCode, so the row
  // is built with the owner's label.
  itemObject.userCode = 1;
  lookup('TreeStore').fireEvent('AppStoreItemChanged', [itemObject]);
  expect(el.textContent).toContain('Delete item');
  expect(el.textContent).not.toContain('Leave item');
});

test('news that come before its content show nothing twice', () => {
  const itemObject = new Item({ itemCode: 10, name: 'Boat' });
  // Created but not shown, so the view isn't ready: the event must add nothing, and the call below
  // adds the one preview.
  const screen = PanelItemPreview.create<PanelItemPreview>({ viewConfig: { itemObject } });
  lookup('TreeStore').fireEvent('AppStoreItemChanged', [itemObject]);
  screen.initComponentContent();
  expect(screen.el.querySelectorAll('.itemPreview')).toHaveLength(1);
  screen.destroy();
});
