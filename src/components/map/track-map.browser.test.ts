/*
 * Mounts a real map in the page without tiles, drives trips through the item, and reads the
 * outcome from the buttons, the marker and the middle of the map. A fake controllerApp takes the
 * requests, so that a test can count them though no answer comes back. Before each test the item
 * is new and the count is cleared. show() has to be awaited, as the map object appears some time
 * after rendering.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import '../../net/tree.ts';
import { middle, swipe } from '../../base/testing/finger.ts';
import { registerFake } from '../../base/testing/registry-fake.ts';
import { until } from '../../base/testing/until.ts';
import { App } from '../../core/app.ts';
import { loadTexts } from '../../core/testing/texts.ts';
import { Item } from '../../model/item.ts';
import { TrackMap, type TrackMapConfig } from './track-map.ts';

const ME = 1;
const BEN = 2;
const WAY = [47, 47.001, 47.002].map((lat) => ({ lat, lng: 8 }));

const send = vi.fn();
let map: TrackMap;
let item: Item;

beforeEach(() => {
  send.mockClear();
  loadTexts();
  App.config.myUserCode = ME;
  registerFake('controllerApp', { send });
  item = new Item({ itemCode: 10, name: 'Van' });
});
afterEach(() => map.destroy());

async function show(viewConfig: TrackMapConfig): Promise<void> {
  map = TrackMap.create({ viewConfig: { itemObject: item, ...viewConfig }, tileAddress: '', width: 390, height: 600 });
  map.el.style.position = 'absolute';
  map.render(document.body);
  await until(() => expect(map.map).toBeDefined());
}

const marker = () => map.el.querySelector<HTMLElement>('.customMarker');
const button = () => [...map.el.querySelectorAll('.mapWideButton:not(.x-hidden-display)')].map((el) => el.textContent);
const latitude = (): number => map.map!.getCenter().lat();

test('the map goes along with a trip until the user moves it; with its end, it is empty', async () => {
  await show({ tracking: true });
  expect(button()).toEqual(['Record trip']);
  item.startTracking(47, 8, 5);
  item.addTrack({ coords: { latitude: 47.01, longitude: 8 }, distanceDelta: 1110 });
  expect(button()).toEqual(['End (1.11 km)']);
  // The middle lies halfway between 47 and 47.01, so the whole way is in view and not just its
  // last point.
  await until(() => expect(latitude()).toBeCloseTo(47.005, 3));
  await until(() => expect(map.el.querySelector('.leaflet-zoom-anim')).toBeNull());
  const [x, y] = middle(map.el);
  await swipe([x, y], [x, y - 30], [x, y - 90]);
  await until(() => expect(latitude()).toBeLessThan(47.004));
  const before = latitude();
  // Dragging has switched the following off: a point at 47.1 joins the way, but the middle stays.
  item.addTrack({ coords: { latitude: 47.1, longitude: 8 }, distanceDelta: 10_000 });
  expect(latitude()).toBeCloseTo(before, 3);
  item.stopTracking();
  expect([marker(), button()]).toEqual([null, ['Record trip']]);

  item.startTracking(47, 8, 6);
  // Locked while the trip goes on, the item loses its button when the trip stops.
  item.setConfig('isLocked', 1);
  item.stopTracking();
  expect(button()).toEqual([]);
});

test('whoever was a moment too late isn’t offered to end somebody else’s trip', async () => {
  item.tracking.mirror({ userCode: BEN, movementCode: 5, status: 10, distance: 0 });
  await show({ tracking: true });
  expect(button()).toEqual(['Record trip']);
});

test.each([
  ['the trip that goes on is followed', 5, 1],
  ['one of the past stays, whoever drives now', 4, 0],
])('%s', async (_, movementCode, requests) => {
  const running = { userCode: BEN, movementCode: 5, status: 10 as const, distance: 1 };
  item.tracking.mirror(running);
  await show({ track: { movementCode, userCode: BEN, points: WAY } });
  expect(marker()).not.toBeNull();
  item.tracking.mirror(running);
  // The first mirror came before the map listened, so just the second can cause a request: for
  // trip 5, which is running, and not for trip 4.
  expect(send).toHaveBeenCalledTimes(requests);
});
