/*
 * Tests the chooser through its registered screens, as a user meets it: by rows, fields and
 * buttons. A fake tree supplies two people, and a fake client keeps the requests and messages. The
 * helpers read the rows by their titles and imitate a search by Enter. The tests answer requests
 * by hand, which lets them put failures and late answers exactly where they matter.
 */
import './chooser-screens.ts';
import { beforeEach, expect, test } from 'vitest';
import type { PanelLifecycle } from '../base/panel-lifecycle.ts';
import { lookup } from '../base/registry.ts';
import { registerFake } from '../base/testing/registry-fake.ts';
import { until } from '../base/testing/until.ts';
import { getView } from '../base/views.ts';
import { App } from '../core/app.ts';
import { User } from '../model/user.ts';
import { answer, client, press, showScreen, type } from '../toolkit/testing/screen.ts';
import type { UserChooserConfig } from './chooser-config.ts';

const people = [new User(7, 'Ben'), new User(12, 'Anna')];
// Nobody shares anything, so the tests start from plain people without items.
for (const user of people) user.getSharedItems = () => [];

beforeEach(() => {
  App.config.myUserCode = 1;
  registerFake('TreeStore', {
    // Changes to the tree are noted in the same flat form as other requests, so one list shows all
    // in their order. The callback isn't called: a deletion stays unanswered.
    synchronize: ({ url, params }) => client.requests.push({ url, ...params }),
    addListener: () => () => {},
    getUsers: () => people,
    // Codes are compared as strings, because the people here have numbers while a row may carry
    // '12'.
    getUser: (code) => people.find(({ userCode }) => String(userCode) === String(code)),
    getMyItems: () => [],
    getUserGroups: () => [],
  });
});

type ScreenClass = typeof PanelLifecycle & (new () => PanelLifecycle);

const open = (viewConfig: UserChooserConfig): HTMLElement =>
  showScreen(getView('panelSheetServerUser') as ScreenClass, viewConfig).el;

const rows = (el: HTMLElement): HTMLElement[] => [...el.querySelectorAll<HTMLElement>('.x-list-item')];
const names = (el: HTMLElement): string[] =>
  rows(el).map((row) => row.querySelector('.ux-standard-list-title')?.textContent ?? '');
const find = (el: HTMLElement, name: string): HTMLElement => rows(el)[names(el).indexOf(name)] as HTMLElement;

/** As on Enter. */
function search(el: HTMLElement, searched: string): void {
  const input = el.querySelector<HTMLInputElement>('input[type="search"]')!;
  input.value = searched;
  // The events don't bubble, so they reach listeners on the field itself and not the one that the
  // chooser has on the document.
  for (const name of ['keydown', 'keyup']) input.dispatchEvent(new KeyboardEvent(name, { key: 'Enter' }));
}

const searched = () => client.requests.filter(({ url }) => url === 'search').map(({ s }) => s);

test('marks stay while other people are searched for, and are sent together', async () => {
  const defaults = { target: 'itemUser', params: { itemCode: 3 } } as const;
  const el = open({ selectable: true, action: 'add', actionConfig: { defaults }, skip: { users: [12] } });
  expect(names(el)).toEqual(['Ben']);
  find(el, 'Ben').click();
  type('email', 'tom@example.org');
  type('email', 'tim@example.org');
  await until(() => expect(el.querySelectorAll('.chosenRow')).toHaveLength(2));

  search(el, 'noor');
  await until(() => expect(searched()).toEqual(['noor']));
  // Anna is skipped here, and the service is told to leave her out as well.
  expect(client.requests.at(-1)).toMatchObject({ mode: 'user', ignore: '["12"]' });
  answer({ object: { searchResults: [{ userCode: 20, name: 'Noor', picture: null, info: '' }], hasMore: false } });
  expect(names(el)).toEqual(['Noor']);
  find(el, 'Noor').click();
  await until(() => press('Add people (3)'));
  await until(() => expect(client.messages).toHaveLength(1));
});

test('a search that fails can be tried again, and a late answer changes nothing', async () => {
  const el = open({});
  for (const count of [1, 2]) {
    search(el, 'noor');
    await until(() => expect(searched()).toHaveLength(count));
    // After the failure the same text is sent once more. This second request stays open, to be
    // overtaken by the next search.
    if (count === 1) answer({ success: false });
  }
  search(el, 'yuki');
  await until(() => expect(searched()).toEqual(['noor', 'noor', 'yuki']));
  // The latest request is answered first, then the older one for 'noor', whose people mustn't
  // replace Yuki.
  answer({ object: { searchResults: [{ userCode: 21, name: 'Yuki', info: '' }], hasMore: false } });
  answer({ object: { searchResults: [{ userCode: 20, name: 'Noor', info: '' }], hasMore: false } });
  expect(names(el)).toEqual(['Yuki']);
});

test('what belongs to something is found while typing, and taken out at once', async () => {
  const defaults = { target: 'userGroup', params: { userGroupCode: 4 } } as const;
  const swipeConfig = [{ name: 'delete', text: 'Delete' }];
  // Only Anna has asked to be let in, which is why her removal is sent with `onlyRequest` set to
  // true.
  const users = () => people.map(({ userCode, name }) => ({ userCode, name, swipeConfig, hasAsked: name === 'Anna' }));
  const el = open({ source: { users }, skip: { serverSearch: true }, actionConfig: { defaults } });
  const input = el.querySelector<HTMLInputElement>('input[type="search"]')!;
  input.value = 'ann';
  // Typing is enough here, without Enter, since the list filters itself when no search of the
  // service is wanted.
  input.dispatchEvent(new Event('input'));
  expect(names(el)).toEqual(['Anna']);
  expect(searched()).toEqual([]);
  el.querySelector<HTMLElement>('.ux-list-button-swipeIndicator')!.click();
  await until(() => el.querySelector<HTMLElement>('[name="delete"]')!.click());
  await until(() =>
    expect(client.requests.at(-1)).toEqual({
      url: 'userGroupData',
      action: 'delete',
      users: '["12"]',
      // Another administrator may have let her in meanwhile.
      onlyRequest: true,
      userGroupCode: 4,
    }),
  );
});

test('where only those listed can be chosen, a search in the list of an item’s members finds no others', async () => {
  const van = { itemCode: 3, name: 'Van', getUsers: () => people, getPicture: () => '' };
  Object.assign(lookup('TreeStore'), { getMyItems: () => [van], getItem: () => van });
  const el = open({ selectable: true, action: 'delete', skip: { serverSearch: true } });
  find(el, 'Van').click();
  // The list of members slides in over the first one, which stays in the page: the first element
  // is the main list, the second the members.
  const lists = await until(() => {
    const shown = [...el.querySelectorAll<HTMLElement>('.ux-list')];
    expect(shown).toHaveLength(2);
    return shown as [HTMLElement, HTMLElement];
  });
  search(lists[1], 'anna');
  expect(searched()).toEqual([]);
  // The text typed over the members narrows the main list, where Ben is missing afterwards and Van
  // stays. The members themselves are still both there.
  expect(lists.map(names)).toEqual([
    ['Anna', 'Van'],
    ['Anna', 'Ben'],
  ]);
});

test('a list that opens the invitation at once leaves the hints to it', () => {
  App.config.userConfig = { demo: 1 } as typeof App.config.userConfig;
  const show = (autoAdd: boolean): number => {
    const view = getView('panelViewServerUserInvite') as ScreenClass;
    // `add` may be empty but has to be there, because without it no second chooser would open.
    showScreen(view, { autoAdd, actionConfig: { add: {} } } as UserChooserConfig);
    return client.messages.length;
  };
  // The case without a message comes first, as the test doesn't empty the messages between the
  // two.
  expect(show(true)).toBe(0);
  expect(show(false)).toBe(1);
});
