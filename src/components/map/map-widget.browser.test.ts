/*
 * Puts MapWidget instances into a real page and checks markers, starting place and loading panel
 * by the DOM that comes of them. Each test builds its widgets with create, which also notes them
 * in maps for afterEach to destroy, and then renders them with show. What a widget is told before
 * show is kept in its fields and takes effect when the map is made; what it is told afterwards
 * goes straight to the map.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { middle, swipe } from '../../base/testing/finger.ts';
import { registerFake } from '../../base/testing/registry-fake.ts';
import { until } from '../../base/testing/until.ts';
import { App } from '../../core/app.ts';
import { Position } from '../../model/location.ts';
import { MapWidget } from './map-widget.ts';

/**
 * The longitude is fixed, so two entries share a place exactly when their latitudes are equal.
 */
const entry = (id: number, lat: number) => ({ id, lat, lng: 8.5, img: 'data:,' });
const maps: MapWidget[] = [];

beforeEach(() => {
  App.config.hasConnection = true;
  registerFake('controllerInstructions', { showMessages: vi.fn() });
});
afterEach(() => {
  // splice(0) empties the list as it hands it over, so the next test starts without maps that are
  // already destroyed.
  for (const map of maps.splice(0)) map.destroy();
});

function create(config: Parameters<typeof MapWidget.create<MapWidget>>[0] = {}): MapWidget {
  // With autoCenterMap on, drawing the map would call centerMap, and a position found there could
  // move the map away from what the test has set.
  const map = MapWidget.create({ autoCenterMap: false, tileAddress: '', height: 300, ...config });
  maps.push(map);
  return map;
}

async function show(map: MapWidget): Promise<void> {
  map.render(document.body);
  await until(() => expect(map.map).toBeDefined());
}

const markers = (map: MapWidget): string[] =>
  [...map.el.querySelectorAll('.mapMarker > .customMarker')].map(({ id }) => id);

test('what it was told before it was there holds', async () => {
  const map = create();
  map.setMarkers([entry(1, 47)]);
  // Before the map is there, setMarkers only stores its argument, so this call replaces the first
  // one and marker 1 is never made.
  map.setMarkers([entry(2, 47), entry(3, 47.001)]);
  map.setLocation(new Position(47, 8.5));
  // Ignored, because setLocation has already set activePosition; otherwise the centre would be 0,
  // 0.
  map.setAlternativeLocation(new Position(0, 0));
  await show(map);
  expect(markers(map)).toEqual(['customMarkerId_2', 'customMarkerId_3']);
  const center = map.map!.getCenter();
  expect([center.lat(), center.lng()]).toEqual([expect.closeTo(47), expect.closeTo(8.5)]);
});

test('each map has its own markers, which can be tapped', async () => {
  const click = vi.fn();
  const [first, second] = [create({ center: new Position(47, 8.5) }), create()];
  await Promise.all([show(first), show(second)]);
  first.setMarkers({ markers: [entry(1, 47)], markerConfig: { click } });
  second.setMarkers([entry(2, 47)]);
  second.setMarkers([entry(3, 47)], true);
  expect([markers(first), markers(second)]).toEqual([['customMarkerId_1'], ['customMarkerId_3']]);
  await swipe(middle(first.el.querySelector('.mapMarker > .customMarker')!));
  await until(() => expect(click).toHaveBeenCalledExactlyOnceWith(1, expect.any(HTMLElement)));
  second.clearMarkers();
  expect([markers(first), markers(second)]).toEqual([['customMarkerId_1'], []]);
});

test('things at the same place don’t cover each other', async () => {
  const map = create({ center: new Position(47, 8.5) });
  await show(map);
  // Three stand in a row, so the fourth is the first to need a second one: ranks 0 to 3 are moved
  // by 0, 52, 104 and again 0 pixels across, the last also 52 up.
  map.setMarkers([1, 2, 3, 4].map((id) => entry(id, 47)));
  const boxes = [...map.el.querySelectorAll('.mapMarker > .customMarker')].map((el) => el.getBoundingClientRect());
  const isCovered = (box: DOMRect): boolean =>
    boxes.some((other) => {
      const [across, down] = [Math.abs(other.left - box.left), Math.abs(other.top - box.top)];
      return other !== box && across < box.width && down < box.height;
    });
  expect(boxes.filter(isCovered)).toEqual([]);
});

test('the loading panel goes when the map is drawn, and where it was told to stay only after somebody asks', async () => {
  const [byItself, told] = [create(), create({ autoHideLoading: false })];
  await Promise.all([show(byItself), show(told)]);
  const isLoading = (map: MapWidget): boolean => map.el.querySelector('.mapLoadingPanel') !== null;
  expect([isLoading(byItself), isLoading(told)]).toEqual([true, true]);
  await until(() => expect(isLoading(byItself)).toBe(false));
  expect(isLoading(told)).toBe(true);
  // Works on either side of the drawing: a drawn map lets the panel fade now, any other turns
  // autoHideLoading on and leaves it to onDrawn.
  told.hideLoadingPanel();
  await until(() => expect(isLoading(told)).toBe(false));
});
