/*
 * Drives the two screens that invite people to the active item: one marks contacts of the device
 * in a list, the other takes a typed address. Each test shows a screen, presses its button,
 * answers the request through the shared `client` and compares what was sent. The active item and
 * the contacts are module state that the screens read, so both are set again before each test.
 */
import { beforeEach, expect, test } from 'vitest';
import { until } from '../base/testing/until.ts';
import { App } from '../core/app.ts';
import { answer, client, press, showScreen, type } from '../toolkit/testing/screen.ts';
import { ViewItemUsersFormSingle } from './address-invitation.ts';
import { ViewItemUsersForm } from './contact-invitations.ts';
import { contacts } from './contacts.ts';

beforeEach(() => {
  App.config.activeItemCode = 3;
  contacts.deviceContacts = [
    { id: 0, name: 'Priya Raman', email: 'priya@example.net' },
    { id: 1, name: 'omar Haddad', email: 'omar@example.org', userCode: '12' },
    { id: 2, name: 'Olga Raman', email: 'olga@example.net' },
  ];
});

const listed = (el: HTMLElement): (string | null)[] =>
  [...el.querySelectorAll('.x-list-item .ux-standard-list-title')].map(({ textContent }) => textContent);

test('contacts are found by words of their names and addresses, and invited together', async () => {
  const { el, list } = showScreen(ViewItemUsersForm);
  // The lower-case omar stands between Olga and Priya because `showInStore` gives each record an
  // upper-case key for sorting.
  expect(listed(el)).toEqual(['Olga Raman', 'omar Haddad', 'Priya Raman']);
  const search = (searched: string): void => {
    list.setSearchFieldValue(searched);
    list.onSearchFieldInput();
  };
  // The order of the cases counts. 'raman  olga' with two blanks contains an empty word, so the
  // result of the case before stays; with one blank, Olga alone is left.
  const cases: [searched: string, found: string[]][] = [
    ['raman .NET', ['Olga Raman', 'Priya Raman']],
    ['raman  olga', ['Olga Raman', 'Priya Raman']],
    ['raman olga', ['Olga Raman']],
  ];
  for (const [searched, found] of cases) {
    search(searched);
    expect(listed(el), searched).toEqual(found);
  }
  el.querySelector<HTMLElement>('.x-list-item')!.click();
  // An empty search brings everybody back, and Olga stays marked: omar, clicked below as the
  // second row, makes it two invitations.
  search('');
  await until(() => press('Send invitation'));
  // A failed answer keeps the screen and its marks, so the next attempt builds on them.
  await until(() => answer({ success: false }));
  el.querySelectorAll<HTMLElement>('.x-list-item')[1]!.click();
  await until(() => press('Send 2 invitations'));
  await until(() => answer());
  const { users, ...params } = client.requests.at(-1)!;
  expect(params).toMatchObject({ url: 'itemUserData', action: 'add', itemCode: 3 });
  expect(JSON.parse(String(users))).toEqual([
    { name: 'Olga Raman', id: 'olga@example.net', userCode: '' },
    { name: 'omar Haddad', id: 'omar@example.org', userCode: '12' },
  ]);
  expect(client.goBack).toHaveBeenCalledOnce();
});

test('an address is invited when it is complete, and never into the sample item', async () => {
  const { buttonInvite } = showScreen(ViewItemUsersFormSingle);
  const isOffered = (address: string): boolean => {
    type('email', address);
    return !buttonInvite.disabled;
  };
  expect(['tom', 'tom+a@example.org', 'tom@example.o', 'tom@example.org'].filter(isOffered)).toEqual([
    'tom@example.org',
  ]);
  press('Send invitation');
  await until(() => answer({ success: false }));
  expect(client.requests).toMatchObject([{ users: '[{"name":"tom","id":"tom@example.org"}]' }]);
  // This time the screen goes back without a request, so the count below is still that of the
  // failed attempt.
  App.config.activeItemCode = 216;
  press('Send invitation');
  await until(() => expect(client.goBack).toHaveBeenCalledOnce());
  expect(client.requests).toHaveLength(1);
});
