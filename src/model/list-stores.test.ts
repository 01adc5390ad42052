/*
 * Checks what the shared list stores make of rows and answers: order and headings of the home
 * list, the reading of a chat line's object, and the paging of a user search. The stores live as
 * long as the module, so each test starts by loading the texts and resetting them. Requests end in
 * a fake controller that answers from a queue.
 */
import { beforeEach, expect, test } from 'vitest';
import { registerFake } from '../base/testing/registry-fake.ts';
import { answerRequest } from '../base/testing/requests.ts';
import { AppRes } from '../core/texts.ts';
import { UserChatModel } from './list-records.ts';
import { stores } from './list-stores.ts';
import { emptySharedStores } from './shared-stores.ts';

beforeEach(() => {
  // Most texts are their own keys here, so a heading can be compared with the key it was looked up
  // by.
  const keys = ['items', 'item.button.notes', 'search.users.group.around', 'available', 'notAvailable'];
  const lang = Object.fromEntries(keys.map((key) => [key, key]));
  AppRes.load({ lang: { ...lang, 'search.resultText': 'Found for {0}' }, langCode: 1, version: '1' });
  emptySharedStores();
});

test('available items stand first, each kind under its heading', () => {
  const row = (name: string, sorter: string, sorter2: string, id?: string) => ({
    name,
    sorter,
    sorter2,
    group: { id },
  });
  // "sorter" runs downwards and "sorter2" upwards, so Boat comes before Van within 99. Every
  // object inherits "constructor", which must not pass for a kind: that row gets an empty heading.
  stores.MessagesList.initData(undefined, [
    row('Tent', '98', 'a', 'notAvailable'),
    row('Van', '99', 'b', 'available'),
    row('Boat', '99', 'a', 'available'),
    row('Else', '01', 'a', 'constructor'),
  ]);
  const groups = stores.MessagesList.getGroups();
  expect(groups.map(({ name, children }) => [name, children.map(({ data }) => data.name)])).toEqual([
    ['available', ['Boat', 'Van']],
    ['notAvailable', ['Tent']],
    ['', ['Else']],
  ]);
});

test('what a chat line is about is read where it is JSON', () => {
  const objects = ['{"t":"b"}', 'booking||12', ''].map((object) => new UserChatModel({ object }).data.object);
  expect(objects).toEqual([{ t: 'b' }, 'booking||12', '']);
});

test('the next page of a search is added, unless it failed or another search has begun', async () => {
  const store = stores.searchedUsers;
  const answers = [
    { success: true, object: { searchResults: [{ name: 'Boat' }], hasMore: true } },
    { success: false, object: { searchResults: [{ name: 'no' }], hasMore: false } },
    { success: true, object: { searchResults: [{ name: 'late' }], hasMore: false } },
  ];
  const pages: unknown[] = [];
  registerFake('controllerApp', {
    send(request) {
      expect(request).toMatchObject({ url: 'search', params: { action: 'nextPage', mode: 'user' } });
      pages.push(request.params?.pageId);
      // Answering in a microtask leaves the third request open long enough for the search value to
      // change below.
      queueMicrotask(() => answerRequest(request, answers.shift()));
    },
  });
  store.activeSearchValue = 'lake';
  await store.nextPage();
  await store.nextPage();
  const late = store.nextPage();
  store.activeSearchValue = '';
  await late;
  // Neither the failed page nor the late one leaves a row, and their "hasMore: false" doesn't
  // count either.
  expect(store.records.map(({ data }) => data.name)).toEqual(['Boat']);
  expect(store.hasMore).toBe(true);
  expect(store.getGroups()[0]?.name).toBe('search.users.group.around');
  // What has failed is asked for again.
  expect([pages[0] === pages[1], pages[1] === pages[2]]).toEqual([false, true]);
});
