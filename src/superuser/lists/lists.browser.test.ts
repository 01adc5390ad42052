import { afterEach, expect, test, vi } from 'vitest';
import { registerFake } from '../../base/testing/registry-fake.ts';
import { until } from '../../base/testing/until.ts';
import { App } from '../../core/app.ts';
import { emptySharedStores } from '../../model/shared-stores.ts';
import { answer, client, press, showScreen } from '../../toolkit/testing/screen.ts';
import { ViewActivity } from './activity-details.ts';
import { getLogAddress, ViewSearchUserActivity } from './activity-log.ts';
import { ItemActivity } from './item-activity.ts';
import { ViewItemApproval } from './item-approval.ts';
import { ViewUserActivity } from './user-activity.ts';

const NOW = new Date(2027, 4, 20, 12);
const ago = (minutes: number): string =>
  `${new Date(NOW.getTime() - minutes * 60_000).toISOString().slice(0, 19).replace('T', ' ')} UTC`;

vi.useFakeTimers({ now: NOW, toFake: ['Date'] });
afterEach(() => emptySharedStores());

const rows = ({ el }: { el: HTMLElement }): string[] =>
  [...el.querySelectorAll('.x-list-item')].map((row) => row.textContent.replace(/\s+/g, ' ').trim());
const found = (searchResults: object[], hasMore = false) => answer({ object: { searchResults, hasMore } });
const user = (changes: object) => ({
  USER_CD: 47,
  USER_NAME: 'Mia',
  LAST_ACTIVITY: ago(5),
  TOTAL_ERRORS: 0,
  ...changes,
});

test('who joined less than a day ago is marked, on later pages too, and errors stand out', async () => {
  const screen = showScreen(ViewUserActivity);
  found([user({ JOIN_TIME: ago(24 * 60) }), user({ JOIN_TIME: ago(24 * 60 - 1), TOTAL_ERRORS: 3 })], true);
  screen.el.querySelector<HTMLElement>('.x-list-paging')!.click();
  await until(() => expect(client.requests.at(-1)).toMatchObject({ action: 'nextPage', mode: 'userActivity' }));
  found([user({ JOIN_TIME: ago(1) })]);
  expect(rows(screen).map((row) => row.startsWith('⭐️Mia'))).toEqual([false, true, true]);
  expect([...screen.el.querySelectorAll('.activityBadge')].map((el) => el.textContent)).toEqual(['3']);
});

test('a list that could not be fetched does not look empty', () => {
  const screen = showScreen(ViewActivity);
  const note = (): string | undefined => screen.el.querySelector('.emptyTextInList')?.textContent;
  answer({ success: false });
  expect(note()).toMatch(/went wrong/);
  screen.search();
  found([]);
  expect(note()).toBe('Nothing found');
});

test('the users of another item are asked for anew, those that are here are not; a failed search leaves them', () => {
  const show = (itemCode?: number) => showScreen(ViewUserActivity, { itemCode, users: itemCode && '[47]' });
  show();
  found([user({})]);
  expect(rows(show())).toHaveLength(1);
  expect(client.requests).toHaveLength(1);
  const screen = show(5);
  expect(client.requests.at(-1)).toMatchObject({ mode: 'userActivity', users: '[47]' });
  answer({ success: false });
  expect(rows(screen)).toHaveLength(1);
  expect(screen.isWaiting).toBe(false);
});

const entry = (ID: number, minutes: number, changes: object = {}) => ({
  ID,
  TYPE: '0',
  TEXT: 'UserPath||items',
  IP: '192.0.2.1',
  CREATE_TIME: ago(minutes),
  USER_NAME: 'Mia',
  USER_CD: 47,
  ...changes,
});

test('a log tells the time from entry to entry, and of errors what they were', async () => {
  const screen = showScreen(ViewSearchUserActivity, { userCode: 47 });
  expect(client.requests).toMatchObject([{ mode: 'userActivityDetails', userCode: 47 }]);
  found([entry(3, 2), entry(2, 62, { TYPE: '1', TEXT: '<b>x</b>', IP: '' })], true);
  expect(rows(screen)).toMatchObject([
    expect.stringMatching(/^items .*2 minutes, IP: 192\.0\.2\.1$/),
    expect.stringMatching(/^CLIENT_ERROR .*1 hour, IP: <b>x<\/b>$/),
  ]);
  screen.el.querySelector<HTMLElement>('.x-list-paging')!.click();
  await until(() => expect(client.requests).toHaveLength(2));
  found([entry(1, 65, { TYPE: '10', TEXT: 'pause' })]);
  expect(rows(screen)[2]).toMatch(/^pause .*3 minutes, IP: 192\.0\.2\.1 pause$/);
});

test.each([
  ['0', 1, 'client.log#E_9'],
  ['3', 1, 'server.log#E_9'],
  ['2', 3 * 24 * 60, 'client_202705170000.log#E_9'],
])('an entry of type %s has its place in the log of its day', (TYPE, minutes, file) => {
  const CREATE_TIME = new Date(NOW.getTime() - minutes * 60_000);
  const address = getLogAddress({ TYPE, CREATE_TIME, ID: 9 });
  expect(address).toBe(`${location.origin}/server/common/bin/logger.php?f=${file}`);
});

test('an address that could be markup is text', () => {
  const screen = showScreen(ViewActivity);
  found([entry(1, 1, { IP: '"><img src=x>' })]);
  expect(screen.el.querySelector('a')?.textContent).toBe('"><img src=x>');
});

test('items are found by any characters, and by who may find them', () => {
  const screen = showScreen(ItemActivity);
  const item = (ITEM_CD: number, ITEM_NAME: string, VISIBILITY = 0) => ({
    ...{ ITEM_CD, ITEM_NAME, VISIBILITY, STATUS: 0, APPROVED: 1, LAST_ACTIVITY: ago(1), CREATE_TIME: ago(9999) },
  });
  found([item(1, 'Van (blue)'), item(2, 'Boat', 5)], true);
  const search = (text: string) => {
    screen.onSearchFieldInput(text);
    const titles = [...screen.el.querySelectorAll('.x-list-item .ux-standard-list-title')];
    return titles.map((title) => title.textContent.slice(0, 3));
  };
  expect(['(B', 'public5', 'Appr1', '.', ''].map(search)).toEqual([
    ['Van'],
    ['Boa'],
    ['Van', 'Boa'],
    [],
    ['Van', 'Boa'],
  ]);
});

test('what waits is decided for the chosen rows, and searched anew', async () => {
  const waiting = [1, 2].map((code) => ({ code, name: `Item ${code}`, info: '', group: 'Mia', sortAndGroupBy: 'Mia' }));
  const searchFn = vi.fn((callback: (answer: object) => void) => callback({ success: true, itemsToApprove: waiting }));
  const screen = showScreen(ViewItemApproval, { approvalType: 'approveItem', searchFn, title: { bottom: 'Approval' } });
  const isEnabled = (name: string): boolean =>
    ![...screen.el.querySelectorAll<HTMLButtonElement>('.approvalActions button')]
      .find((el) => el.textContent === name)!
      .matches('.x-item-disabled');
  expect(['Approve', 'Decline', 'Category'].map(isEnabled)).toEqual([false, false, false]);
  screen.list.getSelectionModel().select(screen.list.store.records);
  expect(['Approve', 'Decline', 'Category'].map(isEnabled)).toEqual([true, true, true]);
  press('Approve');
  await until(() => expect(client.requests).toHaveLength(1));
  const approvalItems = '[{"code":"1","group":"Mia"},{"code":"2","group":"Mia"}]';
  expect(client.requests).toEqual([
    { url: 'itemData', action: 'approveItem', approvalCode: 1, reason: '', approvalItems },
  ]);
  answer();
  expect(searchFn).toHaveBeenCalledTimes(2);
  expect(isEnabled('Approve')).toBe(false);
});

test('in the sample item nothing is decided', async () => {
  registerFake('controllerViews', {});
  App.config.activeItemCode = 216;
  const listItems = [{ code: 216, name: 'Sample', info: '', picture: '' }];
  const screen = showScreen(ViewItemApproval, { approvalType: 'approveItem', listItems });
  screen.list.getSelectionModel().select(screen.list.store.records);
  press('Approve');
  await until(() => expect(client.goBack).toHaveBeenCalled());
  expect(client.messages).toHaveLength(1);
  expect(client.requests).toEqual([]);
  App.config.activeItemCode = undefined;
});
