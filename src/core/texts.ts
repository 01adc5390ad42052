import { cleanMarkup, Markup, type MarkupValue, markup } from '../base/markup.ts';
import { Observable } from '../base/observable.ts';
import { logError } from './log.ts';
import type { Language, LanguageCode } from './protocol.ts';

export type LanguageName = 'en' | 'de' | 'fr' | 'es';

const LANGUAGE_NAMES: Record<LanguageCode, LanguageName> = { 1: 'en', 2: 'de', 3: 'fr', 4: 'es' };
const MISSING = 'MIS_RES: ';

/** The texts of the current language. The client itself holds keys only. */
class TextTable extends Observable {
  lang: Record<string, string> = {};
  langCode?: LanguageCode;
  langVersion?: string;

  load({ lang, langCode, version }: Language): void {
    this.lang = lang;
    this.langCode = langCode;
    this.langVersion = version;
  }

  getLang(): LanguageName | undefined {
    return this.langCode && LANGUAGE_NAMES[this.langCode];
  }

  has(key: string): boolean {
    return Boolean(this.lang[key]);
  }

  /** The text as the table has it, with its formatting; "MIS_RES: " and the key when there is none. */
  getRaw(key: string): string {
    const entry = this.lang[key];
    if (entry) return entry;
    logError(`AppRes: Could not find text with id: ${key}`);
    return MISSING + key;
  }

  /** A text without formatting, as a person reads it. */
  get(key: string, parameters?: readonly unknown[], fallback?: string | null): string {
    const plain = this.has(key) || fallback === undefined ? toPlainText(this.getRaw(key)) : (fallback ?? '');
    return parameters ? this.placeHolder(plain, parameters) : plain;
  }

  /** Puts the parameters in place of "{0}", "{1}" and so on. What a parameter holds is never replaced in its turn. */
  placeHolder(text: string, parameters: readonly unknown[]): string {
    return text.replace(/\{(\d+)\}/g, (placeholder, index) =>
      index < parameters.length ? String(parameters[index] ?? '') : placeholder,
    );
  }
}

export const AppRes = new TextTable();

/** A text of the table to be shown as text: in a button, a title, an attribute, an e-mail. */
export function text(key: string, values?: readonly unknown[], fallback?: string | null): string {
  return AppRes.get(key, values, fallback);
}

/** The text for so many of something, which has a singular and a plural. "{0}" is the number. */
export function countText(count: number, singular: string, plural: string): string {
  const isSingular = new Intl.PluralRules(AppRes.getLang()).select(count) === 'one';
  return text(isSingular ? singular : plural, [count]);
}

/** "Korvalta Account": something that the app has, named the way of the language. */
export function writeOfApp(key: string): string {
  return text('joined.app', [text('app.name'), text(key)]);
}

/** "Duration: 2 days": a label with its value, joined the way of the language. */
export function writeLabel(label: string, value: unknown): string {
  return text('joined.label', [label, value]);
}

/** "Duration:", where the value stands below. */
export function writeHeading(label: string): string {
  return writeLabel(label, '').trimEnd();
}

/** A text of the table with its formatting. Values are escaped, unless they are markup themselves. */
export function textMarkup(key: string, values: readonly MarkupValue[] = []): Markup {
  return fillMarkup(AppRes.getRaw(key), values);
}

/** Cleaning takes a parser, and lists ask for the same few texts again and again. */
const cleaned = new Map<string, string>();

function fillMarkup(entry: string, values: readonly MarkupValue[]): Markup {
  let html = cleaned.get(entry);
  if (html === undefined) {
    html = cleanMarkup(entry).html;
    cleaned.set(entry, html);
  }
  return new Markup(values.length > 0 ? AppRes.placeHolder(html, values.map(escapeValue)) : html);
}

const escapeValue = (value: MarkupValue): string => markup`${value}`.html;

const REFERENCES: Record<string, string> = {
  amp: '&',
  lt: '<',
  gt: '>',
  quot: '"',
  apos: "'",
  nbsp: '\u00a0',
  shy: '',
};

function toPlainText(entry: string): string {
  if (!/[<&]/.test(entry)) return entry;
  return decodeReferences(entry.replace(/<br\s*\/?>/gi, '\n').replace(/<\/?[a-z][^>]*>/gi, ''));
}

/** "&amp;" and "&#38;" stand for "&". */
export function decodeReferences(source: string): string {
  return source.replace(/&(?:#(\d+)|#x([\da-f]+)|([a-z]+));/gi, (reference, decimal, hex, name) => {
    if (name) return REFERENCES[name.toLowerCase()] ?? reference;
    return String.fromCodePoint(decimal ? Number(decimal) : Number.parseInt(hex, 16));
  });
}

/** "###key###" or "###key,name,name###": a text of the table inside another text, filled with the named values. */
const MARKER = '###([^#]+)###';
const markers = new RegExp(MARKER, 'g');
const addressesAndMarkers = new RegExp(`(https?://[^\\s.,;:!?…]\\S*)|${MARKER}`, 'gi');

type NamedValues = Record<string, unknown>;

/** A text of the service with its markers replaced, as plain text. A marker without a text in the table stays. */
export function replaceLanguageText(source: string | null | undefined, values?: NamedValues): string {
  return (source ?? '').replace(markers, (marker, body: string) => {
    const { key, parameters } = readMarker(body, values);
    return AppRes.has(key) ? text(key, parameters) : marker;
  });
}

function readMarker(body: string, values?: NamedValues): { key: string; parameters: unknown[] } {
  const [key = '', ...names] = body.split(',');
  return { key, parameters: values ? names.map((name) => values[name] ?? '') : [] };
}

export interface PrintOptions {
  /** For the names in markers. */
  values?: NamedValues;
  /** Line breaks are shown as such. */
  lineBreaks?: boolean;
  /** false: of an address only the host's name is shown, without a link. */
  links?: boolean;
}

/** What a person typed or the service sent, ready for the page: addresses become links, markers become texts. */
export function prepareTextForPrinting(source: unknown, options: PrintOptions = {}): Markup {
  if (typeof source !== 'string') return new Markup('');
  const plain = (part: string): string => {
    const { html } = markup`${part}`;
    return options.lineBreaks ? html.replace(/\r?\n/g, ' <br/>') : html;
  };
  let html = '';
  let position = 0;
  for (const match of source.matchAll(addressesAndMarkers)) {
    const [whole, found, marker] = match;
    html += plain(source.slice(position, match.index));
    position = match.index + whole.length;
    if (found) {
      const address = withoutSentence(found);
      position -= found.length - address.length;
      // Nothing parts a last word from the quotation mark behind it.
      const isWithin = address === found && position < source.length;
      html += printAddress(address, options.links !== false, isWithin);
    } else html += printMarker(marker as string, options.values) ?? plain(whole);
  }
  return new Markup(html + plain(source.slice(position)));
}

/** What may end a sentence or a quotation doesn't end an address. */
const SENTENCE_ENDS = '.,;:!?…\'"’‘”“»«›‹';
const OPENING: Record<string, string> = { ')': '(', ']': '[', '}': '{', '>': '<' };

/** A closing bracket belongs to the address only when it was opened there. */
function withoutSentence(address: string): string {
  const last = address.at(-1) ?? '';
  const opening = OPENING[last];
  const isForeign = opening
    ? address.split(last).length > address.split(opening).length
    : last !== '' && SENTENCE_ENDS.includes(last);
  return isForeign ? withoutSentence(address.slice(0, -1)) : address;
}

function printAddress(address: string, isLink: boolean, hasSpace: boolean): string {
  const host = address.replace(/^https?:\/\//i, '').split(/[/,?]/)[0];
  if (!isLink) return markup`${host}`.html;
  return markup`<a href="${address}" target="_blank" rel="noopener noreferrer">${host}</a>${hasSpace && ' '}`.html;
}

function printMarker(body: string, values?: NamedValues): string | undefined {
  const { key, parameters } = readMarker(body, values);
  return AppRes.has(key) ? fillMarkup(AppRes.getRaw(key), parameters.map(String)).html : undefined;
}
