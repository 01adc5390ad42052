/*
 * Loads made-up answers of the service into the shared stores for items and wishes and checks what
 * the client adds to the rows: price, share of a wish, distance and filter. `found` builds an
 * answered row; the invitation goes in front, so the first result stands at index 1. The stores
 * outlive a test and are therefore emptied before each one.
 */
import { beforeEach, expect, test } from 'vitest';
import { registerFake } from '../base/testing/registry-fake.ts';
import { answerRequest } from '../base/testing/requests.ts';
import { App } from '../core/app.ts';
import { loadTexts } from '../core/testing/texts.ts';
import { stores } from './list-stores.ts';
import type { InvitationRow } from './searched-items.ts';
import { emptySharedStores } from './shared-stores.ts';

/**
 * No filter used here names the category -1, so this row disappears while categories are chosen.
 */
const invitation: InvitationRow = { NEW_ENTRY: 1, category: -1, name: 'New', info: '', image: '' };

/** What the service answers; `settings` are the item's own. */
function found(row: object, settings: object = {}): never {
  const config = Object.entries(settings).map(([name, value]) => ({ name, value }));
  const prices = { valuePricePer: 1, valueCurrency: -1, valuePricePerHour: 0, valuePricePerDistance: 0 };
  // `row` comes last and so replaces the defaults. With the currency -1 no symbol is put before a
  // price.
  return { ...prices, valueMovementUnit: 0, wishPrice: 0, wishPersons: 2, users: [], config, ...row } as never;
}

beforeEach(() => {
  loadTexts();
  emptySharedStores();
  App.config.myPosition = undefined;
});

// 2.50 an hour makes 2.5 * 24 = 60 a day. `valuePricePer` 0 switches the prices off, even where an
// hour has one.
test.each([
  ['by the hour', { valuePricePerHour: 2.5 }, {}, '2.50/h'],
  ['by the day', { valuePricePerHour: 2.5 }, { isBooking24h: 1 }, '60/day'],
  ['and by distance', { valuePricePerHour: 2, valuePricePerDistance: 0.3, valueMovementUnit: 1 }, {}, '2/h | 0.30/mi'],
  ['by distance alone', { valuePricePerDistance: 1 }, {}, '1/km'],
  ['prices of zero', {}, {}, undefined],
  ['prices that are switched off', { valuePricePer: 0, valuePricePerHour: 2 }, {}, undefined],
])('an item costs something %s', (_name, row, settings, price) => {
  stores.searchedItems.loadFirstPage(invitation, [found(row, settings)]);
  expect(stores.searchedItems.getAt(1)?.data.priceInfo).toBe(price);
});

test('a wish tells what each would pay', () => {
  // The price by the hour must not show in a wish. Without a price a wish has an empty text, where
  // an item has undefined.
  const wishes = [found({ wishPrice: 1000, wishPersons: 3, valuePricePerHour: 2 }), found({ wishPrice: 0 })];
  stores.searchedWishes.loadFirstPage(invitation, wishes);
  const rows = stores.searchedWishes.records.slice(1).map(({ data }) => [data.isWish, data.priceInfo]);
  expect(rows).toEqual([
    [true, '340'],
    [true, ''],
  ]);
});

test('later pages are prepared and filtered like the first one', async () => {
  App.config.myPosition = { lat: 52, lng: 9 };
  const store = stores.searchedItems;
  const location = { object: { itemLocationLat: 52, itemLocationLng: 9.1 } };
  const inCategory = (category: number) => found({ name: `${category}`, location }, { category });
  // Category 11 is there because a comparison by parts of the text would let it through for '1'.
  // The row without a category counts as 0.
  store.loadFirstPage(invitation, [inCategory(1), inCategory(11), found({ name: 'none' })], true);
  store.setCategories(['1', '5']);
  const answer = { success: true, object: { searchResults: [5, 2, 1].map(inCategory), hasMore: false } };
  registerFake('controllerApp', { send: (request) => answerRequest(request, answer) });
  await store.nextPage();
  expect(store.records.map(({ data }) => data.name)).toEqual(['1', '5', '1']);
  expect(store.getAt(1)?.data.distanceToObject).toBeCloseTo(6.8, 1);
  store.setCategories([]);
  // Filtered rows are hidden and not lost: the invitation, three rows of the first page and three
  // of the second make 7.
  expect([store.getCount(), store.getAt(0)?.data.NEW_ENTRY]).toEqual([7, 1]);
});
