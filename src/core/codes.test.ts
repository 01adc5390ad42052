/*
 * Checks how currencies are ordered, looked up and converted. Before each test the texts and four
 * currencies are loaded anew into the shared `AppCodes`, so a test may replace them.
 */
import { afterEach, beforeEach, expect, test } from 'vitest';
import { App } from './app.ts';
import { AppCodes, writeRate } from './codes.ts';
import { AppRes } from './texts.ts';

const euro = { code: 1, symbol: '€', exchange: 1, defaults: ['de-de', 'fr-fr'] };
/**
 * The code is a text here, yet 2 and '2' must both find it, and lists give it as a number.
 */
const dollar = { code: '2', symbol: '$', exchange: 1.25, defaults: ['en-us'] };
const franc = { code: 3, symbol: 'Fr.', exchange: 0.5, defaults: ['de-ch', 'de-de'] };
const gold = { code: 4, symbol: 'oz', exchange: null, defaults: [] };
const swiss = { countryCode: 'CH', code: 3, symbol: 'Fr.', exchange: 0.5 };

beforeEach(() => {
  AppRes.load({ lang: { noInfo: 'None', 'currency.€': 'Euro' }, langCode: 1, version: '1' });
  AppCodes.setCurrencyCodes({ currencies: [euro, dollar, franc, gold], currCountries: [swiss] }, 'de-DE');
});
// The country sits in the shared config, which `beforeEach` doesn't reset, so it would last into
// later tests.
afterEach(() => {
  App.config.myLocation = undefined;
});

// Euro and franc both name de-de; the one delivered later ends up on top, so 3 precedes 1.
test("the currencies of the user's locale come first", () => {
  expect(AppCodes.currencies.map(({ code }) => code)).toEqual([3, 1, '2', 4]);
  AppCodes.setCurrencyCodes({ currencies: [euro, dollar] });
  expect(AppCodes.currencies.map(({ code }) => code)).toEqual([1, '2']);
});

// The fallback serves -1 alone, even when empty; the unknown 77 ignores it.
test.each<[unknown, string | undefined, string]>([
  [1, undefined, '€'],
  ['2', undefined, '$'],
  [2, undefined, '$'],
  [-1, undefined, 'None'],
  ['-1', '', ''],
  [77, 'none', ''],
  // A rate typed by hand is no currency, whatever number it is.
  [writeRate(2), undefined, ''],
  [null, undefined, ''],
])('the symbol of %j with the fallback %j is "%s"', (code, fallback, expected) => {
  expect(AppCodes.getCurrencySymbol(code, fallback)).toBe(expected);
});

test('a list has no currency first, then the defaults, that of the country and all others', () => {
  App.config.myLocation = { country: { countryName: 'Switzerland', countryNameShort: 'CH' } };
  const values = (options = {}): number[] => AppCodes.getCurrencyList(options).map(({ value }) => value);
  expect(values()).toEqual([-1, 3, 1, 2, 4]);
  // Reversed, the defaults are 2, 99, 4, 1; 99 is unknown and 4 has no rate. Only neighbours are
  // merged, so 1 and 2 return after 3.
  expect(values({ withExchange: true, withNoInfo: false, defaults: [1, 4, 99, 2] })).toEqual([2, 1, 3, 1, 2]);
  expect(AppCodes.getCurrencyList()[2]).toEqual({ text: '€ Euro', value: 1, symbol: '€', exchange: 1 });
});

test('rates turn amounts of a currency into the wanted one', () => {
  expect(AppCodes.getCurrencyExchangeValue(1, 2)).toBe(1.25);
  expect(AppCodes.getCurrencyExchangeValue(4, 1)).toBeNull();
  // Franc to dollar is 1.25 / 0.5 = 2.5.
  expect(AppCodes.getExchangeList(2).map(({ value, topRight }) => [value, topRight])).toEqual([
    [-1, undefined],
    [2, '1.000000'],
    [3, '2.500000'],
    [1, '1.250000'],
    [2, '1.000000'],
    [4, undefined],
  ]);
});
