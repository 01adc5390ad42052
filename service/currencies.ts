import type { CodeLists } from '../src/core/protocol.ts';

/** Code, symbol, how much of it one euro is worth (2026), the countries that pay with it. */
const CURRENCIES: [code: number, symbol: string, exchange: number, countries: string][] = [
  [43, '€', 1, 'AD AT BE CY DE EE ES FI FR GR HR IE IT LT LU LV MC ME MT NL PT SI SK SM VA XK'],
  [145, '$', 1.17, 'EC PA PR SV US'],
  [46, '£', 0.87, 'GB GG IM JE'],
  [28, 'CHF', 0.93, 'CH LI'],
  [35, 'CZK', 24.3, 'CZ'],
  [37, 'DKK', 7.47, 'DK FO GL'],
  [102, 'NOK', 11.7, 'BV NO SJ'],
  [110, 'PLN', 4.22, 'PL'],
  [120, 'SEK', 10.9, 'SE'],
  [8, 'AUD', 1.77, 'AU KI NR TV'],
  [26, 'CAD', 1.62, 'CA'],
];

export const currencyLists: CodeLists['currency'] = {
  currencies: CURRENCIES.map(([code, symbol, exchange, countries]) => ({
    code,
    symbol,
    exchange,
    defaults: countries.split(' ').flatMap((country) => localesOf(country)),
  })),
  currCountries: CURRENCIES.flatMap(([code, symbol, exchange, countries]) =>
    countries.split(' ').map((countryCode) => ({ countryCode, code, symbol, exchange })),
  ),
};

/** The locales of a country: its own main language, and each language that the client speaks. */
function localesOf(country: string): string[] {
  const own = new Intl.Locale(`und-${country}`).maximize().language;
  return [...new Set([own, 'en', 'de', 'fr', 'es'])].map((language) => `${language}-${country.toLowerCase()}`);
}
