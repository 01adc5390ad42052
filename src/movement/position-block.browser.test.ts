/*
 * Checks in a browser what the position block shows, whom it lets change the place and which
 * events it reacts to. show() puts a block into the page for an item that user 2 left at PLACE.
 * listen() fakes a tree that hands the block's callbacks to the test, which can then fire events
 * by hand. It has to run before show(), because the block registers its listeners while it is
 * created.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { lookup } from '../base/registry.ts';
import { registerFake } from '../base/testing/registry-fake.ts';
import { App } from '../core/app.ts';
import { Item } from '../model/item.ts';
import { Position } from '../model/location.ts';
import { client } from '../toolkit/testing/screen.ts';
import { PositionBlock } from './position-block.ts';

const PLACE = { itemLocationLat: 52.52, itemLocationLng: 13.4 };
let block: PositionBlock | undefined;

beforeEach(() => {
  // The name contains an angle-bracketed b, which can only come out as text if the block escapes
  // it.
  const anna = { name: 'Anna <b>', getPicture: () => '' };
  registerFake('TreeStore', { getUser: () => anna, addListener: () => () => {} });
  // On the latitude of PLACE and a tenth of a degree further east, which is about 6.77 km there.
  // As it is set, the block has no need to call getMyPosition.
  App.config.myPosition = { lat: 52.52, lng: 13.5 };
});
afterEach(() => block?.destroy());

function show(settings: Record<string, number>): PositionBlock {
  const item = new Item({ itemCode: 10, userCode: 2, admin: 0 });
  const place = { userCode: 2, createTime: '2026-01-01 10:00:00', latLng: PLACE };
  item.setLocation({ objectDirty: true, object: PLACE, objectHist: [place] } as never);
  for (const [name, value] of Object.entries(settings)) item.setConfig(name, value, true);
  // For unit 2 this gives h, yet 6.77 km is expected. The block therefore has to take its unit
  // from the setting and not from getDistanceUnit.
  vi.spyOn(item, 'getDistanceUnit').mockReturnValue(settings.valueMovementUnit === 1 ? 'mi' : 'h');
  vi.spyOn(item, 'changeable').mockReturnValue(settings.isLocked !== 1);
  block = PositionBlock.create({ getItem: () => item });
  document.body.append(block.el);
  block.markRendered();
  return block;
}

test.each([
  [{ valueMovementUnit: 2 }, '6.77 km away'],
  [{ valueMovementUnit: 1 }, '4.20 mi away'],
])('tells who left the item there and how far away it is: %j', (settings, away) => {
  const { el } = show(settings);
  expect(el.querySelector('.positionBy span')?.textContent).toBe('Anna <b>');
  expect(el.querySelector('.positionBy b')?.textContent).toBe(away);
});

test.each([
  ['who may change it', { hasLocationUserChange: 1 }, 1, true],
  ['who may only look', { hasLocationUserChange: 0 }, 1, false],
  ['of a locked item', { isLocked: 1 }, 0, false],
])('opens the map for those %s', (_who, settings, times, picks) => {
  const { el } = show(settings);
  el.dispatchEvent(new KeyboardEvent('keydown', { key: 'Enter', bubbles: true }));
  expect(client.shown).toHaveLength(times);
  // The map opens for lookers too, but only those who may change the place hand it a callback.
  if (times) expect(client.shown[0]?.viewConfig.callback !== undefined).toBe(picks);
});

/** What the block does at each event of the tree. */
function listen(): Map<string, (items: Item[]) => void> {
  const listeners = new Map<string, (items: Item[]) => void>();
  const addListener = (event: string, fn: (items: Item[]) => void): (() => void) => {
    listeners.set(event, fn);
    return () => {};
  };
  // synchronize never answers here, so the wait can end only through an event.
  registerFake('TreeStore', { ...lookup('TreeStore'), addListener: addListener as never, synchronize: () => {} });
  return listeners;
}

test('only news of the item itself end the wait for its new place', () => {
  App.config.appStatus = 2;
  const listeners = listen();
  const { el, getItem } = show({ hasLocationUserChange: 1 });
  el.dispatchEvent(new KeyboardEvent('keydown', { key: 'Enter', bubbles: true }));
  // Stands for a pick on the map and puts the mask on the block.
  client.shown[0]?.viewConfig.callback(new Position(52, 13));
  const isWaiting = (): boolean => el.classList.contains('x-masked');
  // The block looks for its own item object in the list, so another item must leave the mask in
  // place.
  listeners.get('AppStoreItemLocationChanged')?.([new Item({ itemCode: 11 })]);
  expect(isWaiting()).toBe(true);
  listeners.get('AppStoreItemLocationChanged')?.([getItem()]);
  expect(isWaiting()).toBe(false);
});

test('whoever may change it from now on, or no longer, sees it at once', () => {
  const listeners = listen();
  const { el, getItem } = show({ hasLocationUserChange: 0 });
  const isOffered = [1, 0].map((hasLocationUserChange) => {
    getItem().setConfig('hasLocationUserChange', hasLocationUserChange);
    // The event follows the new setting, because the block reads the setting again only when it is
    // told.
    listeners.get('AppStoreItemChanged')?.([getItem()]);
    return el.querySelector('.positionChange')!.checkVisibility();
  });
  expect(isOffered).toEqual([true, false]);
});
