import { type Code, sameCode } from '../base/code.ts';
import { Observable } from '../base/observable.ts';
import { App } from './app.ts';
import { writeNumber } from './number-format.ts';
import type { LanguageCode } from './protocol.ts';
import { text } from './texts.ts';

export interface Currency {
  code: Code;
  symbol: string;
  /** Against the service's common base; null when it has no rate. */
  exchange: number | null;
  /** Lower-case locales that this currency comes first for. */
  defaults?: string[];
}

export interface CountryCurrency extends Currency {
  /** "DE" */
  countryCode: string;
}

export interface CurrencyCodes {
  currencies?: Currency[];
  currCountries?: CountryCurrency[];
}

/** A choice in a list of currencies. */
export interface CurrencyOption {
  text: string;
  value: number;
  symbol: string;
  exchange?: number | null;
}

export interface CurrencyListOptions {
  /** Leaves out currencies without a rate. */
  withExchange?: boolean;
  /** These stand first, the last one on top. */
  defaults?: readonly Code[];
  withNoInfo?: boolean;
}

export interface ExchangeOption extends CurrencyOption {
  /** The rate as the list shows it. */
  topRight?: string;
}

export interface PriceInterval {
  text: string;
  value: number;
}

/** No currency. */
export const NO_CURRENCY = -1;

/** Where a currency may stand, a rate typed by hand may stand too, as a text with its decimals: "2.000000". */
export function isCurrencyCode(value: unknown): value is Code {
  return typeof value === 'number' ? !Number.isNaN(value) : typeof value === 'string' && /^-?\d+$/.test(value);
}

/** The lists that the service delivers: currencies, languages, price intervals. */
class CodeLists extends Observable {
  /** In the order of their display. */
  currencies: Currency[] = [];
  countryCurrencies: CountryCurrency[] = [];
  languages: LanguageCode[] = [];
  private priceInterval?: PriceInterval[];
  private currencyByCode = new Map<string, Currency>();

  /** The currencies of the user's locale come first. */
  setCurrencyCodes({ currencies = [], currCountries = [] }: CurrencyCodes, locale?: string): void {
    const wanted = locale?.toLowerCase();
    const isLocal = ({ defaults }: Currency): boolean => Boolean(wanted && defaults?.includes(wanted));
    const local = currencies.filter(isLocal).reverse();
    this.currencies = [...local, ...currencies.filter((currency) => !isLocal(currency))];
    this.countryCurrencies = currCountries;
    this.currencyByCode.clear();
    for (const currency of [...this.currencies].reverse()) this.currencyByCode.set(String(currency.code), currency);
  }

  setLanguageCodes(codes: LanguageCode[] = []): void {
    this.languages = codes;
  }

  getLanguageCodes(): LanguageCode[] {
    return this.languages;
  }

  /** Keeps the language of its first use, until the page is loaded anew. */
  getPriceIntervalList(): PriceInterval[] {
    this.priceInterval ??= [0, 1].map((value) => ({ text: text(`item.form.price.interval.${value}.label`), value }));
    return this.priceInterval;
  }

  getCurrency(code: unknown): Currency | null {
    return (isCurrencyCode(code) && this.currencyByCode.get(String(code))) || null;
  }

  /** The factor that turns an amount of the first currency into one of the second; null when a rate is missing. */
  getCurrencyExchangeValue(from: unknown, to: unknown): number | null {
    const divisor = this.getCurrency(from)?.exchange;
    const dividend = this.getCurrency(to)?.exchange;
    return divisor && dividend ? dividend / divisor : null;
  }

  getCurrencySymbol(code: unknown, fallback?: string): string {
    if (isCurrencyCode(code) && sameCode(code, NO_CURRENCY)) return fallback ?? text('noInfo');
    return this.getCurrency(code)?.symbol ?? '';
  }

  /** First no currency, then the given ones, that of the user's country, and all others. */
  getCurrencyList({ withExchange, defaults = [], withNoInfo = true }: CurrencyListOptions = {}): CurrencyOption[] {
    const country = App.config.myLocation?.country?.countryNameShort;
    const first = defaults.map((code) => this.getCurrency(code)).reverse();
    const local = this.countryCurrencies.filter(({ countryCode }) => country && countryCode === country).reverse();
    const options = [...first, ...local, ...this.currencies]
      .filter((currency) => currency !== null)
      .filter(({ exchange }) => !withExchange || exchange !== null)
      .map(toOption)
      // The user's own one is often that of his country and of his language, too.
      .filter(({ value }, index, all) => value !== all[index - 1]?.value);
    if (!withNoInfo) return options;
    const noInfo = text('noInfo');
    return [{ text: noInfo, value: NO_CURRENCY, symbol: noInfo }, ...options];
  }

  /** The same, each with the rate that turns its amounts into those of one currency, which stands first. */
  getExchangeList(currency: Code, options: CurrencyListOptions = {}): ExchangeOption[] {
    const list = this.getCurrencyList({ ...options, defaults: [currency] });
    if (!this.getCurrency(currency)) return list;
    return list.map((option) => {
      const exchange = this.getCurrencyExchangeValue(option.value, currency);
      return exchange === null ? option : { ...option, exchange, topRight: writeRate(exchange) };
    });
  }
}

/** A rate as text. One typed by hand is kept in this form where a currency's code would stand. */
export function writeRate(rate: number): string {
  return writeNumber(rate, 6, { decimal: '.', thousands: ',' });
}

function toOption({ code, symbol, exchange }: Currency): CurrencyOption {
  return { text: `${symbol} ${text(`currency.${symbol}`, undefined, '')}`, value: Number(code), symbol, exchange };
}

export const AppCodes = new CodeLists();
