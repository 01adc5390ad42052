/*
 * Runs the position picker in a real browser, alone and inside the field set for an item's
 * visibility, and checks what can be seen, what reaches the callbacks and what the item keeps.
 * Each test builds its content through `show` or `showItem`; both end in `render`, which stores
 * the panel in `page`. The lookups search that panel, so they need a render first. The picture of
 * the map waits for a size observer, which is why expectations about it are polled with `until`.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import { Container } from '../../base/container.ts';
import { until } from '../../base/testing/until.ts';
import { App } from '../../core/app.ts';
import { useDevice } from '../../core/device/device.ts';
import { StoreLocalStorage } from '../../core/storage.ts';
import { FakeDevice } from '../../core/testing/fake-device.ts';
import { Item } from '../../model/item.ts';
import { Position } from '../../model/location.ts';
import type { FieldSet } from '../../toolkit/field-set.ts';
import { Panel } from '../../toolkit/panel.ts';
import { client } from '../../toolkit/testing/screen.ts';
import type { MapViewConfig } from './places-map.ts';
import { PositionPicker, type PositionPickerConfig } from './position-picker.ts';
import { getVisibilityFieldSet } from './visibility-field-set.ts';

const PLACE = [47.37, 8.54] as const;
const STEPS = [0, 0.1, 0.5, 2.5, 10, 100, -1].map((value) => ({ text: `${value} km`, value }));

const changes = vi.fn();
let page: Panel;

beforeEach(() => {
  // The offline test turns this off, and a failure halfway would leave it so for the next test.
  App.config.hasConnection = true;
  client.answers = {};
});
afterEach(() => page.destroy());

function render(content: PositionPicker | FieldSet): void {
  // The empty 600 pixels below the content make the page longer than its own height, so that it
  // can scroll.
  page = Panel.create({ scroll: 'vertical', height: 600, items: [content, Container.create({ height: 600 })] });
  page.render(document.body);
}

function show(viewConfig: PositionPickerConfig): PositionPicker {
  const picker = PositionPicker.create({ viewConfig });
  render(picker);
  return picker;
}

const find = (selector: string): HTMLElement | null => page.el.querySelector<HTMLElement>(selector);
/**
 * An element that is missing and one that isn't displayed both have no boxes, so either counts as
 * not shown.
 */
const isShown = (selector: string): boolean => (find(selector)?.getClientRects().length ?? 0) > 0;
const shown = (...selectors: string[]): boolean[] => selectors.map(isShown);
const ROW = '.textFieldOption';
const MAP = '.itemLocationMap';
const CIRCLE = '.mapArea';

// Expected are the row, the map and the circle, in this order. A radius of 2.5 draws a circle; -1
// is a number too but not above zero, so the map comes without one; 0 hides the row and stops the
// map from being drawn.
test.each([
  ['a place alone', { position: PLACE }, [true, true, false]],
  ['no place', { position: [] }, [true, false, false]],
  ['the surroundings where there is no place', { defaultLocation: true }, [true, true, false]],
  ['an area', { position: PLACE, radius: { options: STEPS, value: 2.5 } }, [true, true, true]],
  ['the whole world', { position: PLACE, radius: { options: STEPS, value: -1 } }, [true, true, false]],
  ['nothing private', { position: PLACE, radius: { options: STEPS, value: 0 } }, [false, false, false]],
])('shows %s', async (_name, viewConfig, expected) => {
  show(viewConfig);
  await until(() => expect(shown(ROW, MAP, CIRCLE)).toEqual(expected));
  if (!expected[2]) return;
  const [circle, map] = [CIRCLE, MAP].map((selector) => find(selector)!.getBoundingClientRect());
  expect(circle!.height).toBeLessThanOrEqual(map!.height);
  // For a picture 200 pixels high, the circle has to be between about 91 and 200: it fits, but
  // isn't lost in the middle.
  expect(circle!.height).toBeGreaterThan(map!.height / 2.2);
});

test('offline, the map says so and leads nowhere until the connection is back', async () => {
  show({ position: PLACE });
  await until(() => expect(isShown(MAP)).toBe(true));
  const isDisabled = (): boolean => find(MAP)!.classList.contains('x-item-disabled');
  // Set before the event, since the picker's listener reads this value and not the event to decide
  // whether the map is disabled.
  App.config.hasConnection = false;
  App.fireEvent('offline');
  expect([isDisabled(), find('.mapsOffline')?.textContent]).toEqual([true, 'Maps offline']);
  App.config.hasConnection = true;
  App.fireEvent('online');
  expect(isDisabled()).toBe(false);
});

test('the map opens at the place, or where the user is, and what is picked there is taken over', async () => {
  const onPositionChange = vi.fn();
  const picker = show({ onPositionChange, mapOptions: { centerMap: true } });
  const open = async (selector: string): Promise<MapViewConfig> => {
    // Emptied before the click, so that the first entry is the screen opened by this click.
    client.shown = [];
    await userEvent.click(find(selector)!);
    await until(() => expect(client.shown).toMatchObject([{ view: 'panelSheetMap' }]));
    await until(() => expect(find(ROW)!.classList).not.toContain('fieldClicked'));
    return client.shown[0]!.viewConfig;
  };
  const first = await open(ROW);
  expect(first).toMatchObject({ centerMap: true, location: undefined, markers: undefined });
  const place = new Position(...PLACE);
  first.callback!(place);
  // The second argument is undefined because the user picked the place; one that was found
  // automatically comes with true.
  expect(onPositionChange).toHaveBeenCalledExactlyOnceWith(place, undefined);
  expect(picker.getPosition()).toBe(place);
  // There is a place now, so the next opening has `centerMap` false, although `mapOptions` asks
  // for true: the picker sets its own value after spreading those options.
  await until(() => expect(isShown(MAP)).toBe(true));
  // Not the row again: so soon after the first, a tap on it would be the second half of a double one.
  expect(await open(MAP)).toMatchObject({
    centerMap: false,
    location: place,
    markers: [{ position: place, draggable: true }],
  });
});

// ---------------------------------------------------------------------------------------------- an item's visibility

async function showItem(config: Record<string, unknown>, onRadius?: (radius: number) => void): Promise<Item> {
  const item = new Item({ itemCode: 7, name: 'Van' });
  for (const [name, value] of Object.entries(config)) item.setConfig(name, value, true);
  // Added after the settings are in place, so that `changes` doesn't count the preparation.
  item.addListener('configChange', changes);
  const form = { viewName: 'form', viewConfig: { itemObject: item }, setActiveElement() {} };
  render(getVisibilityFieldSet(form, onRadius));
  await until(() => expect(isShown('.x-thumb')).toBe(true));
  return item;
}

test('an item made private is promoted no longer, and shows nothing of where it is', async () => {
  const onRadius = vi.fn();
  const item = await showItem({ itemLocation: PLACE, isPublic: 2.5, isPublicPromote: 1 }, onRadius);
  const parts = [ROW, MAP, '#promoSettings', '.ux-headerelement'];
  // The header stays hidden until its content has loaded, so the four parts needn't appear
  // together.
  await until(() => expect(shown(...parts)).toEqual([true, true, true, true]));
  const thumb = find('.x-thumb')!;
  expect(thumb.ariaValueNow).toBe('3');
  thumb.focus();
  // Home takes the slider to its first step, 0. That hides the parts and sets the promotion's
  // checkbox to 0, which is how the second setting changes as well.
  await userEvent.keyboard('{Home}');
  expect(shown(...parts)).toEqual([false, false, false, false]);
  expect([item.getConfig('isPublic'), item.getConfig('isPublicPromote')]).toEqual([0, 0]);
  expect(onRadius).toHaveBeenCalledExactlyOnceWith(0);
  // Measured while the parts are hidden. When they return above the slider, the page is scrolled
  // by as much as the slider has moved.
  const { top } = thumb.getBoundingClientRect();
  await userEvent.keyboard('{ArrowRight}');
  // What comes above the slider doesn't push it away.
  expect(thumb.getBoundingClientRect().top).toBeCloseTo(top, 0);
  expect(shown(...parts)).toEqual([true, true, true, true]);
  // One step to the right is 0.1. The promotion can be seen again but stays off.
  expect([item.getConfig('isPublic'), item.getConfig('isPublicPromote')]).toEqual([0.1, 0]);
});

test('a place that nobody has chosen is no change of the item', async () => {
  const phone = new FakeDevice();
  phone.position = { latitude: PLACE[0], longitude: PLACE[1] };
  useDevice(phone);
  StoreLocalStorage.setItem('vexa.com.app.config.devicePermission', { geo: true });
  // There is no `itemLocation` here, so the place can only come from the device, which has to be
  // ready before this.
  const item = await showItem({ isPublic: 10 });
  await until(() => expect(isShown(MAP)).toBe(true));
  expect([item.getConfig('itemLocation'), item.hasFoundPlace]).toEqual([PLACE, true]);
  expect(changes).not.toHaveBeenCalled();
});
