/*
 * Works a PlacesMap in a real page by finger, mouse and keyboard, and checks the place its
 * callback gets and what the page shows. The current map is kept in screen, which show fills and
 * afterEach destroys. The small helpers look into the DOM anew at each call, so until can repeat
 * them while the map is still changing. Picking a place has a fixed order: Set position begins it,
 * a tap, a key or a drag gives the place, and only then can Save hand it over.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import { Button } from '../../base/button.ts';
import { Component } from '../../base/component.ts';
import { Container } from '../../base/container.ts';
import { middle, swipe, touch } from '../../base/testing/finger.ts';
import { registerFake } from '../../base/testing/registry-fake.ts';
import { until } from '../../base/testing/until.ts';
import { App } from '../../core/app.ts';
import { AppRes } from '../../core/texts.ts';
import { Position } from '../../model/location.ts';
import { project } from './geo.ts';
import { type MapViewConfig, type PlaceInfo, type PlaceMarker, PlacesMap } from './places-map.ts';

const ZURICH = new Position(47.3769, 8.5417);
/**
 * What follows the # is a fragment: each tile has an address of its own, yet all of them load the
 * same embedded picture without a network. Encoding the SVG keeps any # in it from starting the
 * fragment early.
 */
const TILES = `data:image/svg+xml,${encodeURIComponent('<svg xmlns="http://www.w3.org/2000/svg"/>')}#{z}/{x}/{y}`;

const picked = vi.fn<(position: Position) => void>();
const alerts = vi.fn();
let screen: PlacesMap;

beforeEach(() => {
  picked.mockClear();
  alerts.mockClear();
  App.config.hasConnection = true;
  registerFake('controllerInstructions', { showMessages: alerts });
  // The tests find buttons by these very words, so the two have to change together.
  const lang = { save: 'Save', 'map.setPosition': 'Set position', 'map.tapMap': 'Tap the map' };
  AppRes.load({ lang, langCode: 1, version: '1' });
});
// One test has destroyed its screen by then, so destroy must bear a second call.
afterEach(() => screen.destroy());

async function show(viewConfig: MapViewConfig, tileAddress = '', hidden = false): Promise<void> {
  // The tests' numbers rest on this size: the middle is at 195, 300, so a tap at 100, 200 lies 95
  // pixels to the left of it and 100 above.
  screen = PlacesMap.create({ viewConfig, tileAddress, hidden, width: 390, height: 600 });
  screen.el.style.position = 'absolute';
  screen.render(document.body);
  await until(() => expect(screen.map).toBeDefined());
}

/**
 * Gives undefined while no button has that text, in spite of the type, and the tests wait on that
 * with toBeDefined.
 */
const button = (name: string): HTMLElement =>
  [...screen.el.querySelectorAll<HTMLElement>('.kv-button')].find((el) => el.textContent === name)!;
const pins = (): HTMLElement[] => [...screen.el.querySelectorAll<HTMLElement>('.mapPin')];
const note = (): string | undefined => screen.el.querySelector('.mapsOffline')?.textContent ?? undefined;
const canvas = (): HTMLElement => screen.el.querySelector<HTMLElement>('.mapCanvas')!;

/** Saves a place that lies so many pixels from where the map began. Screens round a little. */
async function save(x: number, y: number): Promise<void> {
  await userEvent.click(button('Save'));
  await until(() => expect(picked).toHaveBeenCalledOnce());
  // 16 is the zoom a MapView begins with. Only there do projected pixels match those on the
  // screen, so a test must not zoom before it saves.
  const [from, to] = [project(ZURICH, 16), project(picked.mock.calls[0]![0], 16)];
  expect(Math.hypot(to.x - from.x - x, to.y - from.y - y)).toBeLessThan(3);
}

const tapMap: Record<string, () => Promise<void>> = {
  finger: () => touch([[100, 200]], []),
  mouse: () => userEvent.click(canvas(), { position: { x: 100, y: 200 } }),
  'finger on the old marker': () => touch([[195, 290]], []),
};

// The last way taps 10 pixels above the middle, on the pin that stands there: while a place is
// being picked, a marker must not swallow the tap.
test.each([
  ['finger', [-95, -100]],
  ['mouse', [-95, -100]],
  ['finger on the old marker', [0, -10]],
] as const)('a place is picked by %s', async (way, [x, y]) => {
  await show({ location: ZURICH, markers: [{ position: ZURICH, draggable: true }], callback: picked });
  expect(button('Save').classList).toContain('x-item-disabled');
  await userEvent.click(button('Set position'));
  await until(() => expect(button('Tap the map')).toBeDefined());
  await tapMap[way]!();
  await until(() => expect(button('Save').classList).not.toContain('x-item-disabled'));
  // The new place takes over from the old marker and doesn't add a second one.
  expect(pins()).toHaveLength(1);
  await save(x, y);
});

test('all places are in view, above what stands over the map', async () => {
  // A whole degree of latitude is about 111 km, while 600 pixels at zoom 16 hold about one. The
  // map has to zoom out to pass.
  const markers = [0, 0.5, 1].map((north) => ({ position: new Position(47 + north, 8.5) }));
  const slider = Container.create({ height: 160 });
  await show({ markers: { markers, zoom: true }, controls: [slider] });
  // The lower limit is the upper edge of the slider, not that of the canvas: a pin behind the
  // slider would be on the map but out of sight.
  const [top, bottom] = [canvas().getBoundingClientRect().top, slider.el.getBoundingClientRect().top];
  await until(() => {
    const boxes = pins().map((pin) => pin.getBoundingClientRect());
    expect(boxes).toHaveLength(3);
    expect(Math.min(...boxes.map((box) => box.top))).toBeGreaterThan(top);
    expect(Math.max(...boxes.map((box) => box.bottom))).toBeLessThan(bottom);
  });
});

test('by keyboard, the middle of the map is the place', async () => {
  await show({ location: ZURICH, callback: picked });
  button('Set position').focus();
  await userEvent.keyboard('{Enter}');
  await until(() => expect(button('Tap the map')).toBeDefined());
  // Keys go to the element that has the focus, and that was the button until now.
  canvas().focus();
  await userEvent.keyboard('{Enter}');
  await until(() => expect(pins()).toHaveLength(1));
  await save(0, 0);
});

test('a marker is dragged to the place, and nothing around the map follows the finger', async () => {
  await show({ location: ZURICH, markers: [{ position: ZURICH, draggable: true }], callback: picked });
  const isTaken = vi.fn();
  // Has to listen before the swipe begins. The event bubbles up to the body, and taken tells
  // whatever lies around the map to keep still. Only the first one is looked at.
  document.body.addEventListener('drag', ({ taken }) => isTaken(taken), { once: true });
  const [x, y] = middle(pins()[0]!);
  // The pin is gripped at its middle, not at its tip, so what counts is the way from the first
  // point to the last: 60 across and 40 up. The point between adds nothing.
  await swipe([x, y], [x + 20, y], [x + 60, y - 40]);
  expect(isTaken).toHaveBeenCalledWith(true);
  await until(() => expect(button('Save').classList).not.toContain('x-item-disabled'));
  await save(60, -40);
});

test('the place of a locked item stays where it is', async () => {
  const item = { admin: 0, isOn: (name: string) => name === 'isLocked' } as unknown as MapViewConfig['item'];
  await show({ location: ZURICH, callback: picked, item });
  await userEvent.click(button('Set position'));
  // Without this wait, the tap could come before the refusal, and the missing pin would prove
  // nothing.
  await until(() => expect(alerts).toHaveBeenCalled());
  await tapMap.mouse!();
  expect(pins()).toEqual([]);
});

const say = (html: string): PlaceInfo => ({ label: html, create: () => Component.create({ html }) });

test('shows all places with what is known of them, one at a time, as text', async () => {
  const markers: PlaceMarker[] = [
    { position: ZURICH, info: say('<b>Van</b>'), circle: { radius: 3, color: '#ff0000' } },
    { position: new Position(46.948, 7.4474), info: say('Boat') },
  ];
  // Screens are filled before they are seen.
  await show({ location: ZURICH, markers: { markers, zoom: 4 } }, '', true);
  // Only now does the screen take up room. The map learns its size from the ResizeObserver in
  // MapView, a little later, so the pins are waited for below.
  screen.show();
  // No callback was given, so there is nobody to save for. The button is hidden but stays in the
  // DOM, where the helper still finds it.
  expect(button('Save')).toSatisfy((el: HTMLElement) => el.classList.contains('x-hidden-display'));
  const { left, top, right, bottom } = screen.el.getBoundingClientRect();
  await until(() => {
    for (const pin of pins()) {
      const [x, y] = middle(pin);
      expect(x > left && x < right && y > top && y < bottom).toBe(true);
    }
  });
  expect(screen.el.querySelector('path')?.getAttribute('stroke')).toBe('#ff0000');
  const info = (): string[] => [...screen.el.querySelectorAll('.leaflet-popup-content')].map((el) => el.textContent);
  await swipe(middle(pins()[0]!));
  // Read as markup, the text would be just Van. The list has one entry here and below, so a second
  // popup must close the first.
  await until(() => expect(info()).toEqual(['<b>Van</b>']));
  pins()[1]!.focus();
  await userEvent.keyboard('{Enter}');
  await until(() => expect(info()).toEqual(['Boat']));
  screen.clearMarkers();
  // An open popup goes together with its marker.
  expect(info()).toEqual([]);
});

test('a map can be left while it zooms', async () => {
  await show({ location: ZURICH });
  await userEvent.dblClick(canvas());
  // Leaflet sets this class while a zoom is animated, so destroy comes in the middle of one.
  await until(() => expect(screen.el.querySelector('.leaflet-zoom-anim')).toBeTruthy());
  screen.destroy();
  // Longer than a zoom takes: an error in the page fails the test.
  await new Promise((resolve) => setTimeout(resolve, 300));
});

test('what is known of a place can hold a button, for the finger and the mouse', async () => {
  const open = vi.fn();
  const create = (): Container => Container.create({ items: [Button.create({ text: 'Open', handler: open })] });
  await show({ location: ZURICH, markers: [{ position: ZURICH, info: { label: 'Van', create } }] });
  await swipe(middle(pins()[0]!));
  await until(() => expect(button('Open')).toBeDefined());
  await swipe(middle(button('Open')));
  await until(() => expect(open).toHaveBeenCalledTimes(1));
  await userEvent.click(button('Open'));
  // The count runs on: one call from the finger, the second from the mouse.
  await until(() => expect(open).toHaveBeenCalledTimes(2));
});

test('after a click on a marker the map stays where it is, wherever the mouse goes', async () => {
  await show({ location: ZURICH, markers: [{ position: ZURICH, info: say('Van') }] });
  await userEvent.click(pins()[0]!);
  await until(() => expect(screen.el.querySelector('.leaflet-popup')).toBeTruthy());
  // Measured once the popup is open, because Leaflet may pan the map to make room for it.
  const place = middle(pins()[0]!);
  // A map that still took the mouse button as held down would follow these moves, and the pin with
  // it.
  await userEvent.hover(canvas(), { position: { x: 20, y: 500 } });
  await userEvent.hover(canvas(), { position: { x: 300, y: 100 } });
  expect(middle(pins()[0]!)).toEqual(place);
});

test('one sees that a map is on its way until it is there', async () => {
  const isBusy = (): boolean => canvas().querySelector('.x-mask') !== null;
  // Notes whether the mask was there at the very moment of the event. Asked afterwards, it could
  // be gone already.
  const tilesloaded = vi.fn(isBusy);
  screen = PlacesMap.create({ tileAddress: TILES, height: 600, listeners: { tilesloaded } });
  screen.render(document.body);
  await until(() => expect(tilesloaded).toHaveReturnedWith(true));
  await until(() => expect(isBusy()).toBe(false));
});

test('a map fills the screen of a computer until something else is to be seen', async () => {
  await show({ location: ZURICH });
  const other = Component.create({ floating: true, hidden: true });
  await userEvent.click(screen.el.querySelector('.mapFullScreen')!);
  await until(() => expect(document.fullscreenElement).toBe(screen.el));
  // In full screen only the map's own element is seen, and this component lies outside it. Showing
  // it therefore has to end full screen.
  other.show();
  await until(() => expect(document.fullscreenElement).toBe(null));
  // afterEach knows only the screen, so this one is removed here.
  other.destroy();
});

test('without a connection or tiles the same markers stand on a plain ground, and it says so', async () => {
  await show({ location: ZURICH, markers: [{ position: ZURICH }] }, TILES);
  const tiles = (): number => screen.el.querySelectorAll('img.leaflet-tile').length;
  await until(() => expect(tiles()).toBeGreaterThan(0));
  expect([note(), pins().length]).toEqual([undefined, 1]);
  App.config.hasConnection = false;
  // The flag has to change before the event, because the note is worked out from it. The listener
  // runs at once, so the next line needs no wait.
  App.fireEvent('offline');
  expect([note(), pins().length]).toEqual(['Maps offline', 1]);
  // show puts a new map into screen, and afterEach would no longer reach this one.
  screen.destroy();

  // With the connection back, the note can only come from the tiles. The next address holds no
  // valid picture, so they fail to load.
  App.config.hasConnection = true;
  await show({ location: ZURICH, markers: [{ position: ZURICH }] }, 'data:image/png,broken#{z}/{x}/{y}');
  await until(() => expect(note()).toBe('Maps offline'));
  expect(screen.el.querySelectorAll('.mapGround').length).toBeGreaterThan(0);
  expect(pins()).toHaveLength(1);
});
