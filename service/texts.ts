/// <reference types="vite/client" />
import { createHash } from 'node:crypto';
import { writeNumberInLocale } from '../src/core/number-format.ts';
import type { Language, LanguageCode } from '../src/core/protocol.ts';
import type { Params } from './params.ts';
import table from './texts/texts.tsv?raw';

/** The languages in the order of their codes, which is also that of the table's columns. */
const LANGUAGES = ['en', 'de', 'fr', 'es'];

export const languageCodes: LanguageCode[] = [1, 2, 3, 4];

const languages = readTable(table);

export function language(langCode: LanguageCode): Language {
  return languages.get(langCode)!;
}

/** The language of the texts that a client has, when they are up to date. */
export function languageOfVersion(langVersion: string | undefined): LanguageCode | undefined {
  return languageCodes.find((langCode) => language(langCode).version === langVersion);
}

/** A single text, for what the service itself writes. Values take the place of {0}, {1} … */
export function text(langCode: LanguageCode, key: string, values: string[] = []): string {
  const { lang } = language(langCode);
  const found = Object.hasOwn(lang, key) ? lang[key]! : key;
  return found.replace(/\{(\d+)\}/g, (placeholder, index) => values[index] ?? placeholder);
}

/** A number as it is written in a language. */
export function writeNumber(langCode: LanguageCode, value: number): string {
  return writeNumberInLocale(value, 2, LANGUAGES[langCode - 1]!);
}

export function toLanguageCode(value: number | undefined): LanguageCode | undefined {
  return languageCodes.find((code) => code === value);
}

/** The first of a browser's languages that the table has. */
function acceptedLanguage(tags: string[]): LanguageCode {
  const known = tags.map((tag) => LANGUAGES.indexOf(tag.split('-')[0]!.toLowerCase())).find((index) => index >= 0);
  return languageCodes[known ?? 0]!;
}

/** What a page speaks that names its language, and what one without texts is going to. */
export function pageLanguage(params: Params, tags: string[]): LanguageCode {
  return toLanguageCode(params.number('langCode')) ?? acceptedLanguage(tags);
}

/** Nobody reads more languages; looking them up takes a while. */
const MOST_TAGS = 50;

/** The tags of an "Accept-Language" header, the preferred one first. */
export function acceptedTags(header: string | undefined): string[] {
  const entries = (header ?? '').split(',', MOST_TAGS).map((entry) => {
    const [tag, quality] = entry.trim().split(/\s*;\s*q\s*=\s*/);
    return { tag: tag ?? '', quality: quality === undefined ? 1 : Number(quality) || 0 };
  });
  const wanted = entries.filter(({ tag, quality }) => hasCountry(tag) && quality > 0);
  return wanted.sort((first, second) => second.quality - first.quality).map(({ tag }) => tag);
}

/** Whether it is known where a language is spoken, and so how dates are written there. Not every tag is one. */
function hasCountry(tag: string): boolean {
  try {
    return new Intl.Locale(tag).maximize().region !== undefined;
  } catch {
    return false;
  }
}

/** One row a text: key, what its placeholders hold, and the text in each language. */
function readTable(rows: string): Map<LanguageCode, Language> {
  const [, ...texts] = rows.trimEnd().split(/\r?\n/);
  const cells = texts.map((row) => row.split('\t'));
  return new Map(
    languageCodes.map((langCode) => {
      const lang = Object.fromEntries(cells.map((row) => [row[0]!, row[langCode + 1]!]));
      // The client keeps the texts until the version is another one.
      const version = createHash('sha256').update(JSON.stringify(lang)).digest('hex').slice(0, 12);
      return [langCode, { langCode, version, lang }];
    }),
  );
}
