/*
 * Checks the way back through the history against fake registry entries. The fake viewport names
 * the screen on view, and the mocked showView records where going back leads without changing that
 * screen.
 */
import { beforeEach, expect, it, vi } from 'vitest';
import { registerFake } from '../base/testing/registry-fake.ts';
import { ViewHistory } from './view-history.ts';
import type { HistoryEntry } from './view-request.ts';

const showView = vi.fn();
/**
 * The fake viewport reads this on each call, so a test moves to another screen by assigning it.
 */
let shown = 'c';
let history: ViewHistory;

beforeEach(() => {
  showView.mockClear();
  registerFake('viewport', { getActiveView: () => ({ viewName: shown }) });
  registerFake('controllerViews', { showView });
  // Each lookup makes a new object with a mark, which tells a refreshed item from an old one.
  registerFake('TreeStore', { getItem: (itemCode) => ({ itemCode, isCurrent: true }) });
  shown = 'c';
  history = new ViewHistory();
});

const slideBack = { type: 'slide', direction: 'right' };

// Screen c is on view in every row. With a, b, c, c both entries of c are skipped, b is replayed
// and only a remains.
it.each<[string, HistoryEntry[], object | undefined]>([
  [
    'leads to the newest entry of another screen',
    [{ view: 'a' }, { view: 'b' }, { view: 'c' }, { view: 'c' }],
    { view: 'b', anim: slideBack },
  ],
  ['replays an entry without a screen', [{ view: 'a' }, { code: 7 }], { code: 7, anim: slideBack }],
  ['leaves out the transition when told so', [{ view: 'a', anim: false }], { view: 'a', anim: false }],
  ['asks an entry for the one to replay', [{ view: 'a', hOFn: () => ({ view: 'z' }) }], { view: 'z', anim: slideBack }],
  ['does nothing when there is no way back', [{ view: 'c' }], undefined],
])('going back %s', (_name, entries, expected) => {
  for (const entry of entries) history.add(entry);
  expect(history.goBack()).toBe(expected !== undefined);
  if (expected) expect(showView).toHaveBeenCalledExactlyOnceWith(expect.objectContaining(expected));
  else expect(showView).not.toHaveBeenCalled();
});

it('goes back step by step, runs functions, and ends empty', () => {
  const fn = vi.fn();
  for (const entry of [{ view: 'a' }, { fn }, { view: 'c' }]) history.add(entry);
  // The entry of c is skipped and the function runs; the second step shows a, and the third finds
  // nothing.
  expect([history.goBack(), fn.mock.calls.length]).toEqual([true, 1]);
  expect([history.goBack(), history.goBack()]).toEqual([true, false]);
  expect(showView).toHaveBeenCalledOnce();
});

it('writes into the entry that back leads to, and cuts back to a screen', () => {
  const viewConfig = { activeElement: {} };
  for (const entry of [{ view: 'a' }, { view: 'b', config: { viewConfig } }, { view: 'c' }]) history.add(entry);
  expect(history.applyToViewConfig({ x: 1 })).toBe(true);
  history.clearScrollCache();
  expect(viewConfig).toEqual({ x: 1, activeElement: undefined });
  expect(history.retrieveHistory('nowhere')).toBeNull();
  // Cutting back to b takes out b and c, so a is the only way back left.
  expect(history.retrieveHistory('b')?.view).toBe('b');
  shown = 'x';
  expect(history.hasBack()).toMatchObject({ view: 'a' });
});

it('finds the items of a new tree, from the first item screen on, but not in a form', () => {
  const entry = (view: string, more = {}) => ({
    view,
    config: { viewConfig: { itemObject: { itemCode: 5 }, ...more } },
  });
  const entries = [
    entry('panelItems'),
    entry('panelItem'),
    entry('itemForm', { originalItem: {} }),
    entry('panelItemCosts'),
  ];
  for (const one of entries) history.add(one);
  history.refreshItemObjects();
  // The first entry lies below the first panelItem and the third holds an originalItem, so both
  // keep their old item.
  expect(entries.map(({ config }) => 'isCurrent' in config.viewConfig.itemObject)).toEqual([false, true, false, true]);
});
