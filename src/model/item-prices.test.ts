/*
 * Checks what a distance and a booked time cost a member, and how the amounts are written. Each
 * case changes a few settings of an item that costs 0.5 per unit of distance and 4 per hour.
 */
import { beforeAll, expect, test } from 'vitest';
import { loadTexts } from '../core/testing/texts.ts';
import { Item } from './item.ts';

const ME = 1;
const HOUR = 3_600_000;

beforeAll(() => loadTexts());

function makeItem(settings: Record<string, unknown>): Item {
  const item = new Item({ itemCode: 10 });
  // The settings of a case come last, so they replace the default prices.
  const list = Object.entries({ valuePricePerDistance: '0.5', valuePricePerHour: '4', ...settings });
  item.setConfig(
    list.map(([name, value]) => ({ name, value: value as string })),
    undefined,
    true,
  );
  return item;
}

// Ten kilometres cost 10 × 0.5 = 5, or 6.21371 × 0.5 = 3.106855 in miles. A receiver is spared his
// share: one of two pays 5 - 5 / 2 = 2.5, the only one 5 - 5 / 1 = 0.
test.each([
  ['kilometres', {}, 5, '10.00 km', '5.00', '0.50 per km'],
  ['miles', { valueMovementUnit: 1 }, 3.106855, '6.21 mi', '3.11', '0.50 per mi'],
  ['no prices', { hasPricePer: 0 }, 0, '10.00 km', '', ''],
  ['one of two receivers', { valuePricePerReceiver: '1,2' }, 2.5, '10.00 km', '2.50', '0.50 per km'],
  ['the only receiver', { valuePricePerReceiver: [ME] }, 0, '10.00 km', '0.00', '0.50 per km'],
  ['others receive it', { valuePricePerReceiver: [2, 11] }, 5, '10.00 km', '5.00', '0.50 per km'],
])('ten kilometres cost: %s', (_case, settings, price, distance, priceText, pricePer) => {
  expect(makeItem(settings).getPriceForDistance(10_000, ME)).toEqual({
    distanceInMeter: 10_000,
    distanceInUnitFormatted: distance,
    price: expect.closeTo(price, 9),
    priceFormatted: priceText,
    pricePerFormatted: pricePer,
  });
});

test.each([
  ['by the hour', 0, '4.00 per hour'],
  ['by the day', 1, '96.00 per day'],
])('an hour and a half cost the same, whether an item is booked %s', (_case, isBooking24h, pricePer) => {
  // 1.5 × 4 = 6 either way; only the quoted price changes, to 24 × 4 = 96 per day.
  expect(makeItem({ isBooking24h }).getPriceForBooking(new Date(0), new Date(1.5 * HOUR), ME)).toEqual({
    durationInHours: 1.5,
    durationInUnitFormatted: '1 h 30 min',
    price: 6,
    priceFormatted: '6.00',
    pricePerFormatted: pricePer,
  });
});
