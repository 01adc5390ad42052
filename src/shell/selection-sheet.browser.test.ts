/*
 * Opens real selection sheets, for members of an item and for plain rows, and works them by clicks
 * as a user would. Each test opens one through `chooseUsers` or `chooseRows`, taps rows by their
 * title, and checks what reaches the shared `callback` after "Done". Changes to the item come as
 * events from the fake tree store. The variable `sheet` holds the sheet opened last, which the
 * helpers read and the clean-up destroys.
 */
import { afterEach, beforeAll, beforeEach, expect, it, vi } from 'vitest';
import '../core/screen-services.ts';
import '../net/controller-app.ts';
import { userEvent } from 'vitest/browser';
import { Observable } from '../base/observable.ts';
import { registerFake } from '../base/testing/registry-fake.ts';
import { until } from '../base/testing/until.ts';
import { App } from '../core/app.ts';
import { AppRes } from '../core/texts.ts';
import { Item } from '../model/item.ts';
import { ItemUser } from '../model/item-user.ts';
import type { TreeEvents } from '../net/tree-events.ts';
import { type RowSelectionOptions, ViewSheetSelection } from './row-selection.ts';
import { type UserSelectionOptions, ViewSheetUserSelection } from './user-selection.ts';

const callback = vi.fn();
const tree = new Observable<Pick<TreeEvents, 'AppStoreItemChanged' | 'AppStoreItemUserRemoved'>>();
const item = new Item({ itemCode: 5 });
let sheet: ViewSheetSelection | ViewSheetUserSelection;

beforeAll(() => {
  const names = { 'item.activeUsers': 'Members', 'item.inactiveUsers': 'Invited', 'item.deletedUsers': 'Gone' };
  AppRes.load({ lang: { ...names, all: 'All', finish: 'Done' }, langCode: 1, version: '1' });
  registerFake('TreeStore', {
    addListener: tree.addListener.bind(tree) as never,
    // Knows only codes 1 and 9: Tom can still be named after he has left, Ruth without being a
    // member, and 77 not at all.
    getUser: (code: unknown) => ({ 1: { userCode: 1, name: 'Tom' }, 9: { userCode: 9, name: 'Ruth' } })[String(code)],
  });
  // Makes Zoe the user of the client, so she is listed only with `hasMe`.
  App.config.myUserCode = 3;
  item.setUsers([
    new ItemUser('1', 'Tom', true, true),
    new ItemUser('2', '<b>Anna</b>', true, true),
    new ItemUser('3', 'Zoe', true, true),
    new ItemUser('4', 'Ben', false, true),
    new ItemUser('5', 'Wants to join', true, false),
  ]);
});

beforeEach(() => callback.mockReset());
afterEach(() => sheet.destroy());

async function show(opened: typeof sheet): Promise<void> {
  sheet = opened;
  sheet.show(false);
  // The list and its first choice exist only once the view is ready; a tap or "Done" before that
  // would find no rows.
  await until(() => expect(sheet.viewReady).toBe(true));
}

const chooseUsers = (config: UserSelectionOptions) =>
  show(ViewSheetUserSelection.create({ viewConfig: { itemObject: item, returnModel: false, callback, ...config } }));
const chooseRows = (config: RowSelectionOptions) =>
  show(ViewSheetSelection.create({ viewConfig: { returnModel: false, callback, ...config } }));

/**
 * Reads the text as shown: had the name `<b>Anna</b>` been taken for markup, it would come out as
 * "Anna".
 */
const texts = (selector: string) => [...sheet.el.querySelectorAll(selector)].map((el) => el.textContent);
const tap = (name: string) =>
  userEvent.click([...sheet.el.querySelectorAll('.ux-standard-list-title')].find((el) => el.textContent === name)!);
const accept = () => userEvent.click(sheet.el.querySelector('.toolbarRight .kv-button')!);
const accepted = (...args: unknown[]) => until(() => expect(callback).toHaveBeenCalledExactlyOnceWith(...args));

it('lists the members by their state, and whoever has left but is chosen', async () => {
  // Mixes a former member, an unknown code that gets no row, and a code given as a string.
  await chooseUsers({ hasMe: true, multiSelect: true, selectedItem: [9, 77, '2'] });
  expect(texts('.x-list-rows .x-list-header, .x-list-rows .ux-standard-list-title')).toEqual([
    'Members',
    'Zoe',
    '<b>Anna</b>',
    'Tom',
    'Invited',
    'Ben',
    'Gone',
    'Ruth',
  ]);
  await tap('Ben');
  await accept();
  // The codes come in the order of choosing: 9 and 2 from the start, then the tapped 4. The second
  // argument is false because 3 of the 5 rows are chosen.
  await accepted(['9', '2', '4'], false);
  await until(() => expect(sheet.isDestroyed).toBe(true));
});

it('chooses all and none with one row, except who is chosen for good', async () => {
  await chooseUsers({ hasMe: true, hasAll: true, multiSelect: true, fixedSelected: [3] });
  const codes = () => sheet.list.getSelectedRecords().map(({ data }) => data.userCode);
  await tap('Zoe');
  // The sheet refuses to deselect a fixed row, so tapping Zoe changes nothing.
  expect(codes()).toEqual(['3']);
  await tap('All');
  // Zoe, Anna, Tom and Ben; the second tap on "All" then takes away all but the fixed Zoe.
  expect(codes()).toHaveLength(4);
  expect(sheet.el.querySelector('.selectAll')!.getAttribute('aria-checked')).toBe('true');
  await tap('All');
  expect(codes()).toEqual(['3']);
  await tap('All');
  await accept();
  await accepted(expect.any(Array), true);
});

it.each([
  [
    'stays chosen among the former ones',
    {},
    ['Members', 'Zoe', '<b>Anna</b>', 'Invited', 'Ben', 'Gone', 'Tom'],
    ['2', '1'],
  ],
  [
    'is gone from a choice for what is to come',
    { onlyMembers: true },
    ['Members', 'Zoe', '<b>Anna</b>', 'Invited', 'Ben'],
    ['2'],
  ],
])('a member who leaves meanwhile %s', async (_case, config, rows, chosen) => {
  await chooseUsers({ hasMe: true, multiSelect: true, selectedItem: [2], ...config });
  await tap('Tom');
  const names = '.x-list-rows .x-list-header, .x-list-rows .ux-standard-list-title';
  // Anna's code, but for item 6: the sheet shows item 5 and must not react.
  tree.fireEvent('AppStoreItemUserRemoved', [{ item: new Item({ itemCode: 6 }), userCode: 2 }]);
  expect(texts(names)).toContain('<b>Anna</b>');
  tree.fireEvent('AppStoreItemUserRemoved', [{ item, userCode: 1 }]);
  // Checked without waiting, so the rows have to be rebuilt while the event is being fired.
  expect(texts(names)).toEqual(rows);
  await accept();
  await accepted(chosen, false);
});

it('tells whoever shows in the rows what the choice means when the item has changed', async () => {
  const onListSelectionChanged = vi.fn();
  await chooseUsers({ multiSelect: true, onListSelectionChanged });
  // The first choice has already been reported when the view became ready; forgetting it leaves
  // only the calls that the events cause.
  onListSelectionChanged.mockClear();
  tree.fireEvent('AppStoreItemChanged', [new Item({ itemCode: 6 })]);
  expect(onListSelectionChanged).not.toHaveBeenCalled();
  tree.fireEvent('AppStoreItemChanged', [item]);
  expect(onListSelectionChanged).toHaveBeenCalledOnce();
});

it.each<[UserSelectionOptions, boolean]>([
  [{ hasAll: true }, true],
  [{ hasAll: true, disabled: true }, false],
  [{ hasAll: true, fixedSelected: [1, 2, 3, 4, 5] }, false],
  [{}, false],
])('with %o there is a row for all: %s', async (config, expected) => {
  await chooseUsers(config);
  expect(texts('.selectAll')).toHaveLength(expected ? 1 : 0);
  expect(texts('.ux-standard-list-title')).not.toContain('Zoe');
});

it('hands over one row of any kind, and nothing when it is closed in another way', async () => {
  const items = [
    { text: 'Euro', value: 0 },
    { text: 'Franc', value: 1 },
  ];
  // The value 0 is a real id here: Euro must be chosen at first although 0 is falsy.
  const config = { items, mapping: { title: 'text', id: 'value' }, selectedItem: 0 };
  const onListSelectionChanged = vi.fn();
  await chooseRows({ ...config, onListSelectionChanged });
  expect(sheet.list.getSelectedRecords()[0]?.data.id).toBe(0);
  await tap('Franc');
  // Going from Euro to Franc is reported once, not once for the row that loses the choice and
  // again for the one that gains it.
  expect(onListSelectionChanged.mock.calls.map(([, , initial]) => initial)).toEqual([true, false]);
  await accept();
  await accepted([expect.objectContaining({ text: 'Franc', value: 1 })], sheet);

  // The next call overwrites `sheet`, and the clean-up destroys only the latest one, so the first
  // must be gone before.
  await until(() => expect(sheet.isDestroyed).toBe(true));
  callback.mockReset();
  // The lock is set after the first choice has been made, so Euro is chosen and the tap on Franc
  // has no effect.
  await chooseRows({ ...config, disabled: true });
  await tap('Franc');
  expect(sheet.list.getSelectedRecords().map(({ data }) => data.id)).toEqual([0]);
  sheet.hide(false);
  expect(callback).not.toHaveBeenCalled();
});
