/*
 * Checks how an amount, the currency it is typed in and the exchange rate work together in the
 * currency field. The amount is typed in the chosen currency, while the field's value is the one
 * exchanged into its own currency. The selection sheet isn't operated here: the tests take the
 * configuration it would be shown with from the test client and call its callbacks themselves.
 * Texts, the decimal sign and the currencies are shared, so they are set up before each test.
 */
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import type { Code } from '../base/code.ts';
import type { AnyRecord } from '../base/record.ts';
import { until } from '../base/testing/until.ts';
import { App } from '../core/app.ts';
import { AppCodes, type ExchangeOption } from '../core/codes.ts';
import { AppRes } from '../core/texts.ts';
import { FieldSet } from '../toolkit/field-set.ts';
import type { NumberField } from '../toolkit/number-field.ts';
import { SelectionModel } from '../toolkit/selection-model.ts';
import { client } from '../toolkit/testing/screen.ts';
import { type CurrencyExchange, CurrencyField } from './currency-field.ts';

const EURO = 1;
const FRANC = 2;
const POUND = 3;

/** What the selection sheet is shown with. */
interface SheetConfig {
  items: ExchangeOption[];
  selectedItem?: number;
  topElsFixed: [rate: NumberField];
  onListSelectionChanged(model: SelectionModel, sheet: unknown, isFirst: boolean): void;
  callback(rows: ExchangeOption[]): void;
}

let set: FieldSet;

beforeEach(() => {
  AppRes.load({ lang: { 'item.edit.currency': 'Currency', exchangeRate: 'Rate' }, langCode: 1, version: '1' });
  // Typed and shown amounts use a comma in these tests; `afterEach` returns to the point.
  App.config.localDecimalSeperator = ',';
  // The rates offered are the inverse of `exchange`: the franc's 0.8 becomes 1 / 0.8 = 1.25. The
  // pound has no rate and is missing from the sheet's list.
  const currencies = [
    { code: EURO, symbol: '€', exchange: 1 },
    { code: FRANC, symbol: 'CHF', exchange: 0.8 },
    { code: POUND, symbol: '£', exchange: null },
  ];
  AppCodes.setCurrencyCodes({ currencies });
});

afterEach(() => {
  set.destroy();
  App.config.localDecimalSeperator = '.';
});

function show(exchangeCurrency?: CurrencyExchange, currency: Code = EURO) {
  const onValueFieldChange = vi.fn();
  const onExchangeCurrencyChange = vi.fn();
  const currencyExchange = { exchangeCurrency, onExchangeCurrencyChange };
  const field = new CurrencyField({ currency, valueField: { currencyExchange, onValueFieldChange } });
  set = FieldSet.create({ items: field.components });
  set.render(document.body);
  return { field, onValueFieldChange, onExchangeCurrencyChange };
}

/**
 * The texts in the second part of the field set, without empty ones. Where there is no second
 * part, the list is empty.
 */
const shownBelow = (): unknown[] => [...(set.items[1]?.el.children ?? [])].map((el) => el.textContent).filter(Boolean);

async function type(text: string): Promise<void> {
  await userEvent.fill(set.el.querySelector('input') as Element, text);
}

async function openSheet(): Promise<SheetConfig> {
  // Emptied first, so that a second opening within a test isn't mistaken for the earlier one.
  client.shown.length = 0;
  await userEvent.click(set.el.querySelector('.x-field-currency-container button') as Element);
  return until(() => {
    expect(client.shown).toHaveLength(1);
    return client.shown[0]!.viewConfig as unknown as SheetConfig;
  });
}

describe('an amount', () => {
  // A fraction is filled up to two digits, a whole number gets none, and a third digit is kept.
  // How it is written must not change the amount.
  it.each([
    [62.4, '62,40'],
    [62, '62'],
    [0.125, '0,125'],
  ])('of %s stands as %s in the field, and stays that amount', (amount, written) => {
    const { field } = show();
    field.setValue(amount);
    expect(set.el.querySelector('input')?.value).toBe(written);
    expect(field.getValue()).toBe(amount);
  });

  it('is taken as it is typed until another currency is chosen', async () => {
    const { field, onValueFieldChange, onExchangeCurrencyChange } = show();
    await type('10,5');
    expect([field.getValue(), shownBelow()]).toEqual([10.5, ['€']]);
    const { items, callback } = await openSheet();
    expect(items.map(({ value, topRight }) => [value, topRight])).toEqual([
      [EURO, '1.000000'],
      [FRANC, '1.250000'],
    ]);
    // Leaves the franc as the chosen row.
    callback(items.slice(1));
    // 10.5 * 1.25 = 13.125. The line below rounds it to 13.13, but the value keeps all its digits.
    expect([field.getValue(), shownBelow()]).toEqual([13.125, ['13.13 €', 'CHF']]);
    expect(onExchangeCurrencyChange).toHaveBeenCalledExactlyOnceWith(FRANC, 1.25);
    expect(onValueFieldChange).toHaveBeenLastCalledWith(13.125);
    // A later amount is exchanged at the same rate: 20.4 * 1.25 = 25.5.
    await type('20,4');
    expect(shownBelow()).toEqual(['25.50 €', 'CHF']);
    // An empty field has no amount, which is different from 0.
    await type('');
    expect(field.getValue()).toBeUndefined();
    // Confirming without a row ends the exchange, and the field's own currency stands there alone
    // again.
    (await openSheet()).callback([]);
    expect([field.getCurrency(), shownBelow()]).toEqual([{}, ['€']]);
  });

  // For a known currency the remembered rate of 7 is dropped in favour of the present one, or of
  // none. A typed rate has no currency to look it up by, so its text with six decimals stands in
  // place of the code.
  it.each([
    ['a currency with the rate of today', { displayCurrency: FRANC, exchangeRate: 7 }, FRANC, 1.25],
    ['a currency that has no rate any more', { displayCurrency: POUND, exchangeRate: 7 }, undefined, undefined],
    ['a rate that was typed', { displayCurrency: '1.100000', exchangeRate: 1.1 }, '1.100000', 1.1],
  ])('remembers %s', (_name, remembered, displayCurrency, exchangeRate) => {
    const { field, onValueFieldChange } = show(remembered);
    expect(field.getCurrency()).toEqual({ displayCurrency, exchangeRate });
    // Restoring what was remembered isn't a change by the user and must not be reported as one.
    expect(onValueFieldChange).not.toHaveBeenCalled();
  });

  it('has nothing to be exchanged into without a currency', () => {
    // With -1 as its currency the field consists of the amount alone. `getCurrency` then gives
    // undefined, not the empty object that means "nothing exchanged".
    const { field } = show({ displayCurrency: FRANC }, -1);
    field.setValue(12);
    expect([field.components.length, field.getCurrency(), field.getValue()]).toEqual([1, undefined, 12]);
  });
});

it('takes a rate from the sheet that is typed in place of a currency', async () => {
  const { field } = show({ displayCurrency: FRANC });
  field.setValue(10);
  const { items, selectedItem, topElsFixed, onListSelectionChanged, callback } = await openSheet();
  const [rate] = topElsFixed;
  // Puts the sheet's rate field on the page, since it has to take the focus and real typing. It is
  // also destroyed with the set.
  set.add(rate);
  const rows = items.map((data) => ({ data }) as unknown as AnyRecord);
  // Stands in for the list that a selection model reports to; nothing is drawn, so its methods do
  // nothing.
  const view = { onItemChange() {}, onItemLock() {}, onItemUnlock() {} };
  const model = new SelectionModel(view);
  // Connects the model as the sheet would: later changes are passed on, and the call below is
  // marked as the first one.
  model.addListener('selectionchange', () => onListSelectionChanged(model, undefined, false));
  onListSelectionChanged(model, undefined, true);
  expect(selectedItem).toBe(FRANC);

  model.select(rows[1] as AnyRecord);
  expect(rate.getValue()).toBe(1.25);
  // A key that leaves the rate as it is must not take away the chosen row.
  rate.focus();
  await userEvent.keyboard('{ArrowRight}');
  expect(model.getCount()).toBe(1);
  // Another rate no longer belongs to the franc, so its row is deselected.
  await userEvent.fill(rate.input, '1,1');
  expect(model.getCount()).toBe(0);
  // No row is chosen, yet the typed rate counts: 10 * 1.1 = 11, with the rate itself shown where a
  // currency's sign would be.
  callback([]);
  expect(field.getCurrency()).toEqual({ displayCurrency: '1.100000', exchangeRate: 1.1 });
  expect(shownBelow()).toEqual(['11.00 €', '1.100000']);
});
