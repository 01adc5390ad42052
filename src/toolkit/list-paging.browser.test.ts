/*
 * Checks how a list gets further pages, by tap or by scrolling, and how a panel is refreshed by
 * pulling it down. The list tests share `store` and `list`: a fresh store with three rows is made
 * before each test, and `show` builds the list around it with the paging plugin. The store counts
 * its requests, so a test can tell one page from two that overlap.
 */
import { afterEach, beforeAll, beforeEach, describe, expect, it, vi } from 'vitest';
import { page } from 'vitest/browser';
import { BasePanel } from '../base/panel.ts';
import { middle, swipe, touch } from '../base/testing/finger.ts';
import { registerFake } from '../base/testing/registry-fake.ts';
import { until } from '../base/testing/until.ts';
import { App } from '../core/app.ts';
import { AppRes } from '../core/texts.ts';
import { ListPagingPlugin } from './list-paging.ts';
import { PullRefreshPlugin } from './pull-refresh.ts';
import { createRows, type RowList, RowStore, showList } from './testing/list.ts';

/** Twelve rows in pages of three, of which a page can fail. */
class Pages extends RowStore {
  asked = 0;
  fails = false;

  override async nextPage(): Promise<void> {
    this.asked++;
    await new Promise((resolve) => setTimeout(resolve, 20));
    // Thrown before anything changes: the count and `hasMore` stay as they were, so the same page
    // can be requested again.
    if (this.fails) throw new Error('no answer');
    // Reads the count before the new rows are in: 3 and 6 leave more to come, 9 doesn't, so the
    // page that makes twelve is the last. Whoever hears of the added rows already finds the new
    // value.
    this.hasMore = this.getCount() < 9;
    this.add(...createRows(3));
  }
}

let list: RowList;
let store: Pages;

beforeAll(() => {
  const lang = { 'list.nextInterval': 'Show {0} more', refreshed: 'Updated {0}' };
  AppRes.load({ lang, langCode: 1, version: '1' });
  registerFake('screenServices', { removeFocus: () => 0 });
  App.config.loggingActivated = false;
});

beforeEach(async () => {
  await page.viewport(390, 700);
  store = Pages.create({ hasMore: true });
  store.loadRecords(createRows(3));
});

function show(autoPaging: boolean, height: number): HTMLElement {
  const plugin = new ListPagingPlugin({ autoPaging, showItems: 3 });
  list = showList([], { store, height, plugins: [plugin] });
  return list.el.querySelector('.x-list-paging') as HTMLElement;
}

describe('more rows', () => {
  afterEach(() => list.destroy());

  it('come with a tap on the last one, one page at a time, until there are none', async () => {
    const row = show(false, 600);
    expect(store.pageSize).toBe(3);
    expect(row.textContent).toBe('Show 3 more');
    await swipe(middle(row));
    // Ignored, since the first tap marks the row as loading at once, 50 ms before the store is
    // asked.
    await swipe(middle(row));
    await until(() => expect(store.getCount()).toBe(6));
    expect(store.asked).toBe(1);
    for (const count of [9, 12]) {
      // The rows arrive before the loading mark goes, and a tap in between would be lost.
      await until(() => expect(row.matches('.x-loading')).toBe(false));
      list.scroller.scrollTo({ y: 1000 });
      await swipe(middle(row));
      await until(() => expect(store.getCount()).toBe(count));
    }
    expect(row.offsetHeight).toBe(0);
  });

  it('can be asked for again when a page has failed to come', async () => {
    const row = show(false, 600);
    store.fails = true;
    await swipe(middle(row));
    await until(() => expect(store.asked).toBe(1));
    await until(() => expect(row.matches('.x-loading')).toBe(false));
    store.fails = false;
    await swipe(middle(row));
    await until(() => expect(store.getCount()).toBe(6));
  });

  it('come by themselves while there is room on the screen, then at the end of the list', async () => {
    show(true, 500);
    await until(() => expect(store.getCount()).toBe(9));
    // Longer than the 500 ms before a page is requested plus the 20 ms it takes, so an unwanted
    // page would have shown up by now.
    await new Promise((resolve) => setTimeout(resolve, 700));
    expect(store.getCount()).toBe(9);
    list.scroller.scrollTo({ y: 1000 });
    // Leaves the end and reaches it again while the page is still pending; the total stays at
    // three requests, for 6, 9 and 12 rows.
    list.scroller.scrollTo({ y: 900 });
    list.scroller.scrollTo({ y: 1000 });
    await until(() => expect(store.getCount()).toBe(12));
    expect(store.asked).toBe(3);
  });
});

it('content that is pulled down far enough is loaded again, while the finger is still down', async () => {
  const panel = BasePanel.create({ width: 390, height: 400, scroll: 'vertical' });
  panel.render(document.body);
  const refreshFn = vi.fn();
  const plugin = new PullRefreshPlugin({ refreshFn });
  plugin.init(panel);
  // Positive while the content is pulled down below its start.
  const y = (): number => panel.scroller?.offset.y ?? 0;

  // Content beyond its start follows the finger half of the way: 128 px are 64, one less than needed.
  await touch([[100, 100]], [[100, 110]], [[100, 228]]);
  expect(panel.el.querySelector('.pullStage11')).not.toBeNull();
  // 131 px of finger are 65.5 of content, just past the limit, and the refresh has to begin before
  // the finger is lifted.
  await touch([[100, 231]]);
  await until(() => expect(refreshFn).toHaveBeenCalledOnce());
  await touch([]);
  // The content rests here until the refresh is reported as done.
  await until(() => expect(y()).toBeCloseTo(60));
  await touch([[100, 100]], [[100, 120]], [[100, 300]], []);
  expect(refreshFn).toHaveBeenCalledOnce();
  // The first argument of the refresh function is the callback that ends the loading; only then
  // does the content go back to 0.
  refreshFn.mock.calls[0]?.[0]();
  await until(() => expect(y()).toBe(0));
  expect(panel.el.querySelector('.pullStage1')).not.toBeNull();

  // A finger that stays down asks no second time.
  await touch([[100, 100]], [[100, 110]], [[100, 240]]);
  await until(() => expect(refreshFn).toHaveBeenCalledTimes(2));
  refreshFn.mock.calls[1]?.[0]();
  await until(() => expect(panel.el.querySelector('.x-list-pullrefresh-loading')).toBeNull());
  // The same finger goes on to 180 px, which is 90 of content and would be enough for another
  // refresh.
  await touch([[100, 260]], [[100, 280]], []);
  await until(() => expect(y()).toBe(0));
  expect(refreshFn).toHaveBeenCalledTimes(2);
  panel.destroy();
});
