/*
 * Tests the public search screen in the browser, with a fake device for the position and answers
 * given by hand. The result stores, App.config and the local storage outlive a screen, so the
 * stores are emptied before each test and changed settings are put back. Most tests start with
 * showSearch, which leaves the first search open until the test answers it.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { lookup } from '../base/registry.ts';
import { until } from '../base/testing/until.ts';
import { App } from '../core/app.ts';
import { useDevice } from '../core/device/device.ts';
import { StoreLocalStorage } from '../core/storage.ts';
import { FakeDevice } from '../core/testing/fake-device.ts';
import { stores } from '../model/list-stores.ts';
import { emptySharedStores } from '../model/shared-stores.ts';
import { answer, client, press, showScreen } from '../toolkit/testing/screen.ts';
import { ViewSearch } from './public-search.ts';

/**
 * The name contains markup to show that it is displayed as text. Only Noor counts as a member,
 * since the second user's request isn't accepted.
 */
const drill = {
  itemCode: 7,
  name: '<b>Drill</b>',
  info: '',
  picture: null,
  users: [
    { userCode: 2, name: 'Noor', invitation_accepted: true, request_accepted: true },
    { userCode: 3, name: '', invitation_accepted: true, request_accepted: false },
  ],
  config: [{ name: 'category', value: 4 }],
  location: { object: { itemLocationLat: 52, itemLocationLng: 9 } },
};
const found = { object: { searchResults: [drill], hasMore: false } };

beforeEach(() => {
  emptySharedStores();
  // With a limit of 0 nobody has to share something first. Otherwise the item search would be
  // stopped before it sends.
  App.config.publicSearchLimitPublicItems = 0;
  // Whoever is new waits for the first search.
  StoreLocalStorage.setItem('vexa.com.app.config.devicePermission', { geo: false });
});
afterEach(() => {
  App.config.publicSearchLimitPublicItems = undefined;
});

/**
 * Returns once the first search has been sent. It isn't answered yet, which the tests need to
 * choose the answer.
 */
async function showSearch(): Promise<ViewSearch> {
  const screen = showScreen(ViewSearch);
  await until(() => expect(client.requests).toHaveLength(1));
  return screen;
}

/**
 * The invitation is drawn as a card too, so its title comes first in the list.
 */
const rows = ({ el }: ViewSearch): (string | null)[] =>
  [...el.querySelectorAll('.resultCardTitle')].map(({ textContent }) => textContent);

test('whoever finds nothing near him, as nobody knows where he is, reads why, and can allow it', async () => {
  App.config.myPosition = undefined;
  const screen = await showSearch();
  const notice = (): HTMLElement => screen.el.querySelector<HTMLElement>('.placeNotice')!;
  // Before the first answer nobody can say that something is missing, so the notice takes no room.
  expect(notice().offsetHeight).toBe(0);
  // Results with a rough position count as near enough, so no notice is shown.
  answer({ ...found, roughPosition: { lat: 52, lng: 9 } } as object);
  expect(notice().offsetHeight).toBe(0);
  screen.search('drill');
  // What is offered everywhere is found.
  answer(found);
  // The drill is found, but neither the user nor the service knows a place, so the results may be
  // from anywhere.
  expect(notice().offsetHeight).toBeGreaterThan(0);
  screen.search('saw');
  answer({ object: { searchResults: [], hasMore: false } });
  expect(notice().offsetHeight).toBeGreaterThan(0);
  const phone = new FakeDevice();
  // The promise is held open, so that the test can see the button busy before the position
  // arrives.
  let findPosition = (_found: GeolocationPosition): void => {};
  phone.getPosition = () => new Promise((resolve) => (findPosition = resolve));
  useDevice(phone);
  press('Use my position');
  await until(() => expect(notice().querySelector('[aria-busy]')).not.toBeNull());
  findPosition({ coords: { latitude: 52, longitude: 9 } } as GeolocationPosition);
  const searches = () => client.requests.filter(({ url }) => url === 'search');
  // The first three searches went out without a position. Finding one sends the last text again,
  // now with the place.
  await until(() => expect(searches()).toMatchObject([{}, {}, {}, { pLat: 52, pLng: 9 }]));
  expect(notice().querySelector('[aria-busy]')).toBeNull();

  // He has travelled on.
  answer({ object: { searchResults: [], hasMore: false } });
  // From latitude 52 to 48 is well over 400 km, far more than the half kilometre that counts as
  // near, so a new search has to follow.
  useDevice(Object.assign(new FakeDevice(), { position: { latitude: 48, longitude: 9 } }));
  screen.map.centerMap(true);
  await until(() => expect(searches().at(-1)).toMatchObject({ pLat: 48 }));
  App.config.myPosition = undefined;
});

test('whoever finds nothing near the place where he was last can tell where he is now', async () => {
  App.config.myPosition = { lat: 52, lng: 9 };
  const screen = await showSearch();
  answer({ object: { searchResults: [], hasMore: false } });
  const notice = screen.el.querySelector<HTMLElement>('.placeNotice')!;
  expect(notice.offsetHeight).toBeGreaterThan(0);
  // The device reports the very place of the last search. Nothing new has to be asked: the place
  // is now certain, and the notice goes.
  useDevice(Object.assign(new FakeDevice(), { position: { latitude: 52, longitude: 9 } }));
  press('Use my position');
  await until(() => expect(notice.offsetHeight).toBe(0));
  App.config.myPosition = undefined;
});

test('the results stay for the next time, and the same text isn’t searched for again unless it failed', async () => {
  const screen = await showSearch();
  expect(client.requests).toMatchObject([{ url: 'search', mode: 'item', s: '' }]);
  answer(found);
  expect(rows(screen)).toEqual(['New public item', '<b>Drill</b>']);
  expect(screen.el.querySelector('.people')?.textContent, 'without those who have only asked to join').toBe('1');

  // The empty text has been answered already, so no second request goes out.
  screen.search('');
  expect(client.requests).toHaveLength(1);
  screen.search('saw');
  // A failed search leaves the old results and the old text in place. That is why 'saw' differs
  // from it and is sent again.
  answer({ success: false });
  expect(rows(screen)).toContain('<b>Drill</b>');
  screen.search('saw');
  answer({ object: { searchResults: [], hasMore: false } });
  expect(client.requests.map(({ s }) => s)).toEqual(['', 'saw', 'saw']);
  expect(screen.el.querySelector('.titleBarTop')?.textContent).toBe('Nothing found for ‘saw’');

  screen.search('drill');
  answer(found);
  // A second screen uses the same store: two rows and the text 'drill' are there, while the number
  // of requests stays at 4.
  const again = showScreen(ViewSearch);
  expect([rows(again).length, client.requests.length]).toEqual([2, 4]);
  expect(again.el.querySelector('input')?.value).toBe('drill');
});

test('only the answer to the latest search counts', async () => {
  const screen = await showSearch();
  screen.search('drill');
  // This answers 'drill', the newest request. The next answer belongs to the first search and must
  // not replace the result.
  answer(found);
  answer({ object: { searchResults: [], hasMore: false } });
  expect([rows(screen).length, stores.searchedItems.activeSearchValue]).toEqual([2, 'drill']);
});

test('items and wishes are shown as they were last, each as a list or on the map', async () => {
  const screen = await showSearch();
  answer(found);
  press('On the map');
  await until(() => expect(screen.map.el.querySelector('.customMarker')?.ariaLabel).toBe('<b>Drill</b>'));
  const onItemtap = vi.fn();
  // The viewport is real enough to open nothing here: the test only records the tap on the menu
  // entry and opens the next screen itself.
  Object.assign(lookup('viewport'), { onItemtap });
  press('Wishes');
  await until(() => expect(onItemtap).toHaveBeenCalledWith(3, true));
  const wishes = showScreen(ViewSearch);
  // Wishes have a store of their own, so the drill doesn't show up among them.
  expect(rows(wishes)).toEqual(['New wish']);
  await until(() => expect(client.requests.at(-1)).toMatchObject({ mode: 'wish' }));
});

test('the map can be chosen before the screen is complete', () => {
  const screen = ViewSearch.create<ViewSearch>({ viewConfig: {}, width: 390, height: 844 });
  // There are no cards yet, so the choice is only stored. Building the content reads it back and
  // opens the map.
  screen.switchToMap();
  screen.initComponentContent();
  screen.render(document.body);
  expect([screen.map.el.checkVisibility(), screen.list.el.checkVisibility()]).toEqual([true, false]);
  screen.destroy();
});

test('who has to share something first is told so, and isn’t offered anything', async () => {
  App.config.publicSearchLimitPublicItems = 1;
  // showSearch can't be used here, as it waits for a request that must not be sent.
  const screen = showScreen(ViewSearch);
  await until(() => expect(screen.list.el.textContent).toContain('make some of your own items public'));
  expect([rows(screen), client.requests]).toEqual([[], []]);
  expect(client.messages.at(-1)?.text).toContain('make some of your own items public');
});
