import './currency-field.css';
import { type Code, sameCode } from '../base/code.ts';
import type { Component, Config } from '../base/component.ts';
import { AppCodes, isCurrencyCode, NO_CURRENCY } from '../core/codes.ts';
import { writeAmount } from '../core/numbers.ts';
import { NumberField } from '../toolkit/number-field.ts';
import { getCurrencyFromList, showRate } from './currency-sheet.ts';
import { ExchangeRow } from './exchange-row.ts';

/** In what currency an amount was typed. Where the rate was typed too, it stands here as a text, in place of a code. */
export interface CurrencyExchange {
  displayCurrency?: Code;
  /** What the typed amount is multiplied by. */
  exchangeRate?: number;
}

export interface CurrencyExchangeConfig {
  /** The one of the last time. */
  exchangeCurrency?: CurrencyExchange;
  /** The user has chosen another one. */
  onExchangeCurrencyChange?: (displayCurrency?: Code, exchangeRate?: number) => void;
}

type AmountSettings = 'id' | 'name' | 'cls' | 'disabled' | 'stepValue' | 'placeHolder' | 'centered' | 'required';

export interface CurrencyFieldConfig {
  /** The currency that the amount is needed in. Without one, nothing is exchanged. */
  currency?: Code;
  valueField: Pick<Config<NumberField>, AmountSettings> & {
    /** Lets the user type the amount in another currency. */
    currencyExchange?: CurrencyExchangeConfig | false;
    /** Hears the amount in the needed currency. */
    onValueFieldChange?: (value: number | undefined) => void;
  };
}

/**
 * An amount of money that may have been paid in another currency than the one it is needed in. It is no component
 * itself: put its `components` into a form.
 */
export class CurrencyField {
  readonly components: Component[];
  displayCurrency?: Code;
  /** The rate; nothing for an amount that is taken as it is typed. */
  currencyConversion?: number;

  private currency?: Code;
  private readonly valueField: NumberField;
  private readonly exchangeRow?: ExchangeRow;
  private readonly onValueFieldChange?: (value: number | undefined) => void;

  constructor({ currency, valueField }: CurrencyFieldConfig) {
    const { currencyExchange, onValueFieldChange, cls = '', ...settings } = valueField;
    const hasCurrency = isCurrencyCode(currency) && !sameCode(currency, NO_CURRENCY);
    if (hasCurrency) this.currency = currency;
    this.onValueFieldChange = onValueFieldChange;
    if (hasCurrency && currencyExchange) this.exchangeRow = this.createExchangeRow(settings, currencyExchange);
    const looks = [cls, settings.centered && 'amountField', this.exchangeRow && 'noBorder'];
    this.valueField = NumberField.create({
      ...settings,
      cls: looks.filter(Boolean).join(' '),
      shownUnit: settings.disabled ? AppCodes.getCurrencySymbol(this.currency) : undefined,
    });
    this.valueField.addListener({ keyup: () => this.updateDisplay(), change: () => this.onValueChange() });
    this.components = this.exchangeRow ? [this.valueField, this.exchangeRow] : [this.valueField];
    if (currencyExchange) this.restoreExchange(currencyExchange.exchangeCurrency);
  }

  private createExchangeRow(
    { disabled }: { disabled?: boolean },
    { onExchangeCurrencyChange }: CurrencyExchangeConfig,
  ): ExchangeRow {
    return ExchangeRow.create({
      disabled,
      handler: () =>
        getCurrencyFromList({
          exchangeVisible: true,
          defaultNoInfo: false,
          exchangeCurrency: this.currency,
          selected: this.displayCurrency,
          exchangeValue: isCurrencyCode(this.displayCurrency) ? undefined : this.displayCurrency,
          callback: (displayCurrency, exchangeRate) => {
            this.setCurrencyExchange(displayCurrency, exchangeRate);
            onExchangeCurrencyChange?.(displayCurrency, exchangeRate);
          },
        }),
    });
  }

  /** A currency of the last time gets the rate of today, a typed rate stays. */
  private restoreExchange({ displayCurrency, exchangeRate }: CurrencyExchange = {}): void {
    if (!isCurrencyCode(displayCurrency)) {
      this.setCurrencyExchange(displayCurrency, exchangeRate, true);
      return;
    }
    const rate = AppCodes.getCurrencyExchangeValue(displayCurrency, this.currency);
    this.setCurrencyExchange(rate === null ? undefined : displayCurrency, rate ?? undefined, true);
  }

  /** The currency that the amount is needed in has changed. An amount in a foreign one is exchanged anew. */
  followCurrency(currency: Code): void {
    const { currency: former, displayCurrency, currencyConversion } = this;
    if (former === undefined || sameCode(former, currency)) return;
    this.currency = currency;
    const isForeign = displayCurrency !== undefined && !sameCode(displayCurrency, former);
    this.restoreExchange(isForeign ? { displayCurrency, exchangeRate: currencyConversion } : undefined);
    this.onValueFieldChange?.(this.getConvertedValue());
  }

  setValue(value: number | undefined): void {
    const isShownOnly = this.valueField.shownUnit !== undefined;
    this.valueField.setValue(value === undefined || isShownOnly ? value : writeCents(value));
    this.updateDisplay();
  }

  /** The amount in the needed currency. */
  getValue(): number | undefined {
    return this.getConvertedValue();
  }

  getConvertedValue(): number | undefined {
    const value = this.valueField.getValue();
    return value === undefined ? undefined : value * (this.currencyConversion ?? 1);
  }

  /** What `exchangeCurrency` takes the next time. */
  getCurrency(): CurrencyExchange | undefined {
    if (this.currency === undefined) return undefined;
    return { displayCurrency: this.displayCurrency, exchangeRate: this.currencyConversion };
  }

  setCurrencyExchange(displayCurrency?: Code, exchangeRate?: number, silent = false): this {
    if (this.currency === undefined) return this;
    this.displayCurrency = displayCurrency;
    this.currencyConversion = exchangeRate;
    if (!silent) this.onValueFieldChange?.(this.getConvertedValue());
    this.updateDisplay();
    return this;
  }

  focus(): void {
    this.valueField.focus();
  }

  private onValueChange(): void {
    this.onValueFieldChange?.(this.getConvertedValue());
    this.updateDisplay();
  }

  private updateDisplay(): void {
    const { currency, displayCurrency, currencyConversion } = this;
    const own = AppCodes.getCurrencySymbol(currency);
    if (displayCurrency === undefined || sameCode(displayCurrency, currency)) {
      this.exchangeRow?.display(own);
    } else if (currencyConversion) {
      const typedIn = isCurrencyCode(displayCurrency)
        ? AppCodes.getCurrencySymbol(displayCurrency)
        : showRate(displayCurrency);
      const result = writeAmount(this.getConvertedValue() ?? 0);
      this.exchangeRow?.display(typedIn, `${result} ${own}`);
    }
  }
}

/** 62.4 is shown as 62.40, and 62 as it is. */
function writeCents(value: number): number | string {
  const written = value.toFixed(2);
  return Number.isInteger(value) || Number(written) !== value ? value : written;
}
