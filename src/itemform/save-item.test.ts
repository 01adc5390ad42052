/*
 * Checks what `saveItem` sends and what it tells the user, with fakes in the registry in place of
 * the tree store and the controllers. Both ways of sending end in `receive`, which notes the
 * request in `sent` and answers at once with the current `answer`. The tests set `answer`, run
 * `save` and then look at `sent`, at the messages and at the active item. `beforeEach` resets this
 * shared state except for `view`, so a test that sets `view.isLeft` has to set it back.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { registerFake } from '../base/testing/registry-fake.ts';
import { App } from '../core/app.ts';
import { SAMPLE_ITEM_CODE } from '../core/protocol.ts';
import { Item } from '../model/item.ts';
import type { ClientAnswer, ServerRequest } from '../net/request.ts';
import type { ItemFormPage } from './item-form-page.ts';
import { type SavedItem, type SaveRequest, saveItem } from './save-item.ts';

const sent: Record<string, unknown>[] = [];
/**
 * Read when a request arrives, so a test can have the first save refused and the next one
 * accepted.
 */
let answer: ClientAnswer & { itemCode?: number };
const showMessages = vi.fn();
const setLoading = vi.fn();
const view = { saveButton: { setLoading }, isLeft: false, isSaving: false, rememberSent() {} };

const receive = ({ url, params, callbackFunction }: ServerRequest): void => {
  sent.push({ url, ...params });
  callbackFunction?.(answer, undefined, params ?? {});
};
/**
 * Resolves with the saved item through `onSaved`, or with undefined once the button stops loading.
 * The timeout matters: `saveItem` resets the button before it shows its message, and the message
 * has to be there when the test goes on.
 */
const save = (item: Item, files?: SaveRequest['files']): Promise<SavedItem | undefined> =>
  new Promise((resolve) => {
    // Where nothing was saved, the button can be tapped again.
    setLoading.mockImplementation(() => setTimeout(resolve));
    saveItem({ view: view as unknown as ItemFormPage, item, files }, resolve);
  });

beforeEach(() => {
  // Emptied in place, since `receive` and the tests hold on to this same array.
  sent.length = 0;
  answer = { success: true, itemCode: 7 };
  App.config.appStatus = 2;
  App.config.activeItemCode = undefined;
  registerFake('TreeStore', { synchronize: receive, rotate: vi.fn(), getItem: () => undefined });
  registerFake('controllerApp', { send: receive, showWait() {}, hideWait() {}, hideProgress() {} });
  registerFake('controllerInstructions', { showMessages });
  showMessages.mockClear();
  setLoading.mockClear();
});

test('a new item that was refused is sent again as the same one, then its tree is loaded', async () => {
  const item = new Item({ name: 'Boat' });
  answer = { success: false };
  expect(await save(item)).toBeUndefined();
  expect([showMessages.mock.calls.length, setLoading.mock.calls]).toEqual([1, [[false]]]);
  answer = { success: true, itemCode: 7 };
  expect(await save(item)).toEqual({ itemCode: 7, isNew: true, hasPictures: true });
  // The refused entry, its repetition, the pictures and the tree. The refusal itself causes no
  // loading of the tree, because the store had no such item before.
  const [first, second, pictures, tree] = sent;
  // -1 as the code marks a new item, and -1 for `hasPicture` says that no pictures were passed
  // along.
  expect(second).toMatchObject({ data: 'itemEntry', itemCode: -1, itemName: 'Boat', hasPicture: -1, noSync: true });
  expect(second?.insertId).toBe(first?.insertId);
  expect([pictures?.action, tree?.url, App.config.activeItemCode]).toEqual(['setDisplayPicture', 'treeData', 7]);
});

test('whoever has left a new item while it was saved is asked whether to send the same one again', async () => {
  view.isLeft = true;
  answer = { success: false, noAnswer: true };
  await save(new Item({ name: 'Boat' }));
  answer = { success: true, itemCode: 7 };
  // Meanwhile he looks at the sample item, where nothing is saved.
  App.config.activeItemCode = SAMPLE_ITEM_CODE;
  // Does what a tap on the first button of the message does. The fake notes a request as soon as
  // it is sent, so the second entry can be checked without waiting.
  showMessages.mock.lastCall?.[0].messages[0].buttonConfig[0].callback();
  view.isLeft = false;
  const [first, second] = sent;
  expect(second).toMatchObject({ data: 'itemEntry', insertId: first?.insertId });
  expect(showMessages).toHaveBeenCalledOnce();
});

// The columns are the item's code, whether the form was left, and the active item expected
// afterwards. Item 3 is active before, so 3 means that the save left it alone.
test.each([
  ['the one that the user has just made', undefined, false, 7],
  ['not a new one whose form he has left', undefined, true, 3],
  ['not one that was only changed', 7, false, 3],
])('the item that the user works in after a save: %s', async (_, itemCode, isLeft, active) => {
  App.config.activeItemCode = 3;
  view.isLeft = isLeft;
  await save(new Item({ itemCode, name: 'Boat' }));
  view.isLeft = false;
  expect(App.config.activeItemCode).toBe(active);
});

// The numbers are the category, the unit before and the unit after. A boat (2) with unit 0 gets 2,
// motor hours; a car (1) keeps its miles, 1; category 1 with motor hours left over falls back to
// 0.
test.each([
  ['hours for a boat', 2, 0, 2],
  ['miles for a car', 1, 1, 1],
  ['kilometres for what was a boat', 1, 2, 0],
])('distances are counted in %s', async (_, category, before, after) => {
  const item = new Item({ itemCode: 7, name: 'Item' });
  item.setConfig('category', category);
  item.setConfig('valueMovementUnit', before);
  await save(item);
  // A changed item without pictures takes a single request, with neither an upload nor a loading
  // of the tree.
  expect(sent).toHaveLength(1);
  expect(JSON.parse(String(sent[0]?.config)).valueMovementUnit).toBe(after);
});

test('of an item that is there, what was changed is sent', async () => {
  const item = new Item({ itemCode: 7, name: 'Car', info: 'Red', tag1: 'old' });
  // With true as the third argument the value doesn't count as a change, which is why the counter
  // is missing from what is sent below.
  item.setConfig('valueMovementCounter', 1000, true);
  const copy = item.clone();
  // Others have changed the item since.
  item.takeOwnFields({ name: 'Van' });
  // The copy still has the name "Car" while the item is now "Van", yet it counts as equal, because
  // nothing was edited in it. So the name isn't sent either, and the other user's "Van" survives.
  expect(copy.isEqual(item)).toBe(true);
  copy.setConfig('itemLocation', [47.4, 8.5]);
  copy.setConfig('hasNotes', 0);
  copy.updateValue('info', '');
  copy.updateValue('tag2', 'new');
  await save(copy);
  // An emptied text is sent as '', which differs from undefined, the sign for unchanged.
  expect(sent[0]).toMatchObject({ itemCode: 7, itemName: undefined, itemInfo: '' });
  // The tags travel together as a list of five, even if a single one was changed.
  const config = { hasNotes: 0, itemTags: ['old', 'new', '', '', ''], itemLocation: [47.4, 8.5] };
  expect(JSON.parse(String(sent[0]?.config))).toEqual(config);
});

// The last column is the `itemLocation` expected in the request. A place that was merely found
// goes along if the item is public; otherwise a changed item sends none and a new one an empty
// list.
test.each([
  ['a private item', 7, 0, undefined],
  ['a public item', 7, 2.5, [47.4, 8.5]],
  ['a new private item', undefined, 0, []],
  ['a new public item', undefined, 2.5, [47.4, 8.5]],
])('where the user happens to be, when he looks at who can find an item: %s', async (_, itemCode, isPublic, place) => {
  const item = new Item({ itemCode, name: 'Car' });
  // An existing item is edited in a clone, so that there is an original to compare with; a new one
  // is edited directly.
  const form = itemCode ? item.clone() : item;
  form.setConfig('itemLocation', [47.4, 8.5], true);
  form.hasFoundPlace = true;
  if (itemCode) expect(form.isEqual(item)).toBe(true);
  form.setConfig('isPublic', isPublic);
  await save(form);
  expect(JSON.parse(String(sent[0]?.config)).itemLocation).toEqual(place);
});

test('whoever is no longer an administrator is told so', async () => {
  answer = { success: false, error: { errorCode: 2 } };
  expect(await save(new Item({ itemCode: 7 }))).toBeUndefined();
  expect(JSON.stringify(showMessages.mock.calls)).toContain('item.admin.lost.text');
});

test('whoever saves pictures of an item that is gone hears that it is', async () => {
  answer = { success: false };
  // Has the item until the tree has been asked for, and then no longer, as if someone had removed
  // it in the meantime.
  const getItem = () => (sent.some(({ url }) => url === 'treeData') ? undefined : new Item({ name: 'Boat' }));
  registerFake('TreeStore', { synchronize: receive, getItem });
  // Even an empty object counts as passed pictures, and that is what makes `saveItem` load the
  // tree after the refusal.
  expect(await save(new Item({ itemCode: 7 }), {})).toBeUndefined();
  expect(showMessages).toHaveBeenCalledOnce();
  expect(JSON.stringify(showMessages.mock.calls)).toContain('item.removed.alertTitle');
});

test('nothing is sent of the sample item', async () => {
  App.config.activeItemCode = 216;
  expect(await save(new Item({ itemCode: 216 }))).toBeUndefined();
  // The button is released although nothing was sent; otherwise it would go on loading.
  expect([sent, setLoading.mock.calls]).toEqual([[], [[false]]]);
});
