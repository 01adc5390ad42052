/*
 * Checks how a list shows rows that the client already holds: how many pages are loaded, when the
 * source is read again, and what a filter leaves visible. Each test builds its own store with
 * pages of 25 and compares the visible records with the raw ones behind them. Rows are either
 * passed in directly or read through a replaced getDataFromItem, which lets a test count or record
 * the reads.
 */
import { expect, test } from 'vitest';
import { Observable } from '../base/observable.ts';
import { DataRecord } from '../base/record.ts';
import { PagedStore, type RowSource, StorePeriodical } from './paged-store.ts';

class Row extends DataRecord<{ code?: number; compressCodes?: number[] }> {}

class Item extends Observable<{ UpdatedCosts: [] }> {
  constructor(readonly itemCode: number) {
    super();
  }
}

/**
 * Codes run downwards, from count to 1, so a list that starts with 1 proves that the store has
 * sorted them.
 */
const rows = (count: number) => Array.from({ length: count }, (_, index) => ({ code: count - index }));
const codes = (store: { records: readonly Row[] }) => store.records.map(({ data }) => data.code);

function createStore(read: () => object[] = () => []): PagedStore<Row> {
  const store = PagedStore.create<PagedStore<Row>>({
    model: Row,
    sorters: [{ property: 'code' }],
    pageSize: 25,
    refreshListeners: ['UpdatedCosts'],
  });
  store.getDataFromItem = read;
  return store;
}

// With codes sorted upwards, row 51 is the first of page 3, so 75 rows are loaded. Code 777 fits
// no row, and loading goes on until all 90 are there. Code 1030 is found in the compressCodes of
// row 30, on page 2.
test.each([
  { count: 25, target: undefined, shown: 25, hasMore: false, page: 1 },
  { count: 26, target: undefined, shown: 25, hasMore: true, page: 1 },
  { count: 60, target: 3, shown: 60, hasMore: false, page: 3 },
  { count: 90, target: { activePage: 2 }, shown: 50, hasMore: true, page: 2 },
  { count: 90, target: { byId: 'code', activeId: '51' }, shown: 75, hasMore: true, page: 3 },
  { count: 90, target: { byId: 'code', activeId: 777 }, shown: 90, hasMore: false, page: 4 },
  { count: 90, target: { byId: 'code', activeId: 1030 }, shown: 50, hasMore: true, page: 2 },
])('shows $shown of $count rows when asked for $target', ({ count, target, shown, hasMore, page }) => {
  const store = createStore();
  const all = rows(count).map((row) => ({ ...row, compressCodes: [row.code + 1000] }));
  store.initData(undefined, all, target);
  expect([store.getCount(), store.hasMore, store.activePage]).toEqual([shown, hasMore, page]);
  expect(store.getRawCount()).toBe(count);
});

test('other rows for a list that is shown leave it the pages that it has', () => {
  const store = createStore();
  // The list is still empty, so the remembered row counts: 30 lies on page 2. At the second refill
  // rows are shown, so the target is ignored and page 3 stays.
  store.refill(rows(90), { byId: 'code', activeId: 30 });
  store.nextPage();
  store.refill(rows(91), { byId: 'code', activeId: 30 });
  expect([store.getCount(), store.activePage]).toEqual([75, 3]);
});

test('appends a page, in order, and then has no more', () => {
  const store = createStore();
  store.initData(undefined, rows(26));
  store.nextPage();
  // Without more rows this call does nothing; activePage must stay at 2.
  store.nextPage();
  expect(codes(store)).toEqual(rows(26).map((_, index) => index + 1));
  expect([store.hasMore, store.activePage]).toEqual([false, 2]);
});

test('reads a source again only when it has changed or is another one', () => {
  let reads = 0;
  const store = createStore(() => [{ code: ++reads }]);
  const boat = new Item(7);
  const steps: [RowSource, number][] = [
    [boat, 1],
    [boat, 1],
  ];
  for (const [source, read] of steps) {
    store.initData(source);
    expect(codes(store)).toEqual([read]);
  }
  // The event only marks the rows as changed; the second read happens at the next initData.
  boat.fireEvent('UpdatedCosts');
  store.initData(boat);
  expect(reads).toBe(2);
  store.initData(new Item(8));
  // Item 8 has taken the place of this one, whose events must no longer mark the store as changed.
  boat.fireEvent('UpdatedCosts');
  expect([reads, store.dataChanged]).toEqual([3, false]);
});

test('narrows all rows by a filter, and shows them again without it', () => {
  const store = createStore();
  store.initData(undefined, rows(100));
  // Leaves the 30 rows from 71 to 100, of which one page is shown.
  store.changeFilter(({ data }) => (data.code ?? 0) > 70);
  expect([store.getCount(), store.hasMore, codes(store)[0]]).toEqual([25, true, 71]);
  store.changeFilter(() => false);
  expect([store.getCount(), store.hasMore]).toEqual([0, false]);
  store.clearFilter();
  expect([store.getCount(), store.hasMore]).toEqual([25, true]);
});

test('holds the rows of one balance period', () => {
  const store = StorePeriodical.create<StorePeriodical<Row>>({ model: Row, pageSize: 25 });
  const asked: (Date | undefined)[] = [];
  store.getDataFromItem = (_item, from) => {
    asked.push(from);
    return [];
  };
  const item = new Item(7);
  const spring = new Date(2024, 2, 1);
  // The second date is another object with the same time. Periods are compared by time, so it
  // causes no read.
  for (const from of [spring, new Date(spring), new Date(2024, 5, 1)]) store.updateData(item, from);
  expect(asked).toEqual([spring, new Date(2024, 5, 1)]);
});
