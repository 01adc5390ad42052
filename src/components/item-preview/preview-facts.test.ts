/*
 * Checks the lines of a preview from an item's settings to the finished text, through
 * getPreviewConfig and listFacts together. Each row of the table gives the settings, the options
 * and the lines expected, in their order.
 */
import { expect, test } from 'vitest';
import { AppCodes } from '../../core/codes.ts';
import { AppRes } from '../../core/texts.ts';
import { Item } from '../../model/item.ts';
import { getPreviewConfig } from './preview-config.ts';
import { type FactOptions, listFacts } from './preview-facts.ts';

/**
 * Just the texts that the cases reach; {0} is filled with the unit of distance.
 */
const lang = {
  'item.form.price.interval.0.label': 'per hour',
  'item.form.price.interval.1.label': 'per day',
  'item.edit.movement.valueMovementPer.title.short': 'per {0}',
  'item.edit.location.movement.unit.0': 'km',
  'item.motorhour': 'motor hour',
  'item.edit.visibility': 'Visibility',
  'visibility.private.description': 'Only members',
  'sharing.people': 'Sharing',
  'wish.target': 'Wanted',
  'wish.settings.price.label': 'Price',
  'per.person': 'Per person',
};
/**
 * Keeps the line about visibility out of the cases that are about something else.
 */
const HIDDEN = { withVisibility: false };
/**
 * The category decides the unit of the second price: km for this one, motor hours for the next.
 */
const CAR = 1;
const BOAT = 2;

// By whole days, 2.50 an hour becomes 24 × 2.50 = 60.00. The flat still has its price of 0.3, but
// without hasMovement it counts as 0 and gives no line.
test.each<[string, Record<string, number>, FactOptions, string[]]>([
  ['a private item without prices', { valuePricePerHour: 3, hasPricePer: 0 }, {}, ['Visibility: Only members']],
  ['an item paid by the hour', { valuePricePerHour: 2.5, isPublic: 10 }, {}, ['per hour: € 2.50']],
  ['one booked by whole days', { valuePricePerHour: 2.5, isBooking24h: 1 }, HIDDEN, ['per day: € 60.00']],
  ['a car', { valuePricePerDistance: 0.3, hasMovement: 1, category: CAR }, HIDDEN, ['per km: € 0.30']],
  ['a boat', { valuePricePerDistance: 12, hasMovement: 1, category: BOAT }, HIDDEN, ['per motor hour: € 12.00']],
  ['a flat that was a car before', { valuePricePerDistance: 0.3 }, HIDDEN, []],
  [
    'a wish, for an administrator of the service',
    { isWish: 1, wishPrice: 1000, wishPersons: 3, hasPricePer: 0 },
    { withPeople: true, ...HIDDEN },
    ['Sharing: 0', 'Wanted: 3', 'Sharing: 0', 'Wanted: 3', 'Price: € 1,000', 'Per person: € 340'],
  ],
])('tells of %s', (_what, settings, options, facts) => {
  AppRes.load({ lang, langCode: 1, version: '1' });
  AppCodes.setCurrencyCodes({ currencies: [{ code: 43, symbol: '€' }] as never });
  const item = new Item({ itemCode: 10 });
  // The case's settings are spread last, so hasPricePer: 0 in a row wins over the 1 given here.
  for (const [name, value] of Object.entries({ valueCurrency: 43, hasPricePer: 1, ...settings })) {
    item.setConfig(name, value, true);
  }
  expect(listFacts(getPreviewConfig(item), options).map(({ label, value }) => `${label}: ${value}`)).toEqual(facts);
});
