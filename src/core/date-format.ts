/**
 * Dates as text and back, by patterns: Y y m n F M d j H g i s A a stand for parts of a date, everything else for
 * itself. Knows no settings and no texts, so that whatever stands on the lowest step can use it too.
 */
export type MonthName = (month: number, short: boolean) => string;

/** How the service writes dates. */
export const SERVER_FORMAT = 'Y-m-d H:i:s';

type Writer = (date: Date, monthName: MonthName) => string | number;

const pad = (value: number): string => (value < 10 ? `0${value}` : String(value));
const hour12 = (date: Date): number => date.getHours() % 12 || 12;

const WRITERS: Record<string, Writer> = {
  Y: (date) => String(date.getFullYear()).padStart(4, '0'),
  y: (date) => pad(date.getFullYear() % 100),
  m: (date) => pad(date.getMonth() + 1),
  n: (date) => date.getMonth() + 1,
  F: (date, monthName) => monthName(date.getMonth(), false),
  M: (date, monthName) => monthName(date.getMonth(), true),
  d: (date) => pad(date.getDate()),
  j: (date) => date.getDate(),
  H: (date) => pad(date.getHours()),
  g: hour12,
  i: (date) => pad(date.getMinutes()),
  s: (date) => pad(date.getSeconds()),
  A: (date) => (date.getHours() < 12 ? 'AM' : 'PM'),
  a: (date) => (date.getHours() < 12 ? 'am' : 'pm'),
};

export function writeDate(date: Date, pattern: string, monthName: MonthName = (month) => pad(month + 1)): string {
  let text = '';
  for (const letter of pattern) {
    const write = WRITERS[letter];
    text += write ? write(date, monthName) : letter;
  }
  return text;
}

export interface DateParts {
  year: number;
  /** 0 to 11 */
  month: number;
  day: number;
  hours: number;
  minutes: number;
  seconds: number;
}

interface Reader {
  digits: number;
  min: number;
  max: number;
  set(parts: DateParts, value: number): void;
}

const reader = (digits: number, min: number, max: number, set: Reader['set']): Reader => ({ digits, min, max, set });
const month = reader(2, 1, 12, (parts, value) => {
  parts.month = value - 1;
});
const day = reader(2, 1, 31, (parts, value) => {
  parts.day = value;
});

const READERS: Record<string, Reader> = {
  Y: reader(4, 0, 9999, (parts, value) => {
    parts.year = value;
  }),
  y: reader(2, 0, 99, (parts, value) => {
    parts.year = value > 50 ? 1900 + value : 2000 + value;
  }),
  m: month,
  n: month,
  d: day,
  j: day,
  H: reader(2, 0, 23, (parts, value) => {
    parts.hours = value;
  }),
  g: reader(2, 1, 12, (parts, value) => {
    parts.hours = value % 12;
  }),
  i: reader(2, 0, 59, (parts, value) => {
    parts.minutes = value;
  }),
  s: reader(2, 0, 59, (parts, value) => {
    parts.seconds = value;
  }),
};

/**
 * The parts of a date written by a pattern, or nothing when the text doesn't fit. Without `strict` parts may be
 * missing at the end (they count as the first day, as midnight), and a text may go on after them. `strict` takes the
 * whole text, every part in its full length, and only days that exist.
 */
export function readDate(text: string, pattern: string, strict = false): DateParts | undefined {
  return (!strict && pattern === SERVER_FORMAT && readServerFormat(text)) || readByPattern(text, pattern, strict);
}

/** The short way for what nearly all dates are: whole ones of the service, with or without seconds. */
function readServerFormat(text: string): DateParts | undefined {
  const hasSeconds = text.length === 19 && text[16] === ':';
  if (!hasSeconds && text.length !== 16) return undefined;
  if (text[4] !== '-' || text[7] !== '-' || text[10] !== ' ' || text[13] !== ':') return undefined;
  const year = twoDigits(text, 0) * 100 + twoDigits(text, 2);
  const month = twoDigits(text, 5) - 1;
  const day = twoDigits(text, 8);
  const hours = twoDigits(text, 11);
  const minutes = twoDigits(text, 14);
  const seconds = hasSeconds ? twoDigits(text, 17) : 0;
  // What is no number fails each comparison.
  const isDay = year >= 0 && month >= 0 && month < 12 && day > 0 && day < 32;
  return isDay && hours < 24 && minutes < 60 && seconds < 60
    ? { year, month, day, hours, minutes, seconds }
    : undefined;
}

function twoDigits(text: string, at: number): number {
  const tens = text.charCodeAt(at) - 48;
  const ones = text.charCodeAt(at + 1) - 48;
  return tens >= 0 && tens < 10 && ones >= 0 && ones < 10 ? tens * 10 + ones : Number.NaN;
}

function readByPattern(text: string, pattern: string, strict: boolean): DateParts | undefined {
  const parts: DateParts = { year: 1970, month: 0, day: 1, hours: 0, minutes: 0, seconds: 0 };
  let position = 0;
  for (const letter of pattern) {
    if (position >= text.length) return strict || position === 0 ? undefined : parts;
    const read = READERS[letter];
    if (letter === 'a' || letter === 'A') {
      const marker = text.slice(position, position + 2).toLowerCase();
      if (marker !== 'am' && marker !== 'pm') return undefined;
      if (marker === 'pm') parts.hours += 12;
      position += 2;
    } else if (read) {
      const end = digitsEnd(text, position, read.digits);
      const value = Number(text.slice(position, end));
      if (end === position || value < read.min || value > read.max) return undefined;
      if (strict && end - position < read.digits && !'njg'.includes(letter)) return undefined;
      read.set(parts, value);
      position = end;
    } else {
      if (text[position] !== letter) return undefined;
      position++;
    }
  }
  if (strict && (position < text.length || parts.day > daysInMonth(parts.year, parts.month))) return undefined;
  return parts;
}

export function daysInMonth(year: number, month: number): number {
  return new Date(Date.UTC(year, month + 1, 0)).getUTCDate();
}

function digitsEnd(text: string, start: number, most: number): number {
  let end = start;
  while (end < start + most) {
    const code = text.charCodeAt(end);
    if (!(code >= 48 && code <= 57)) break;
    end++;
  }
  return end;
}

export interface DateFormats {
  formatDate: string;
  formatDateShort: string;
  formatDateDay: string;
  formatDateDayLong: string;
  formatTime: string;
  formatDateTime: string;
  hourTime12: boolean;
}

type FormatName = Exclude<keyof DateFormats, 'hourTime12'>;

/** How many parts make each format complete. */
const LENGTHS: Record<FormatName, number> = {
  formatDate: 3,
  formatDateShort: 3,
  formatDateDay: 2,
  formatDateDayLong: 2,
  formatTime: 2,
  formatDateTime: 5,
};
const FORMAT_NAMES = Object.keys(LENGTHS) as FormatName[];

/** The formats that a locale's pattern such as "d.M.yy, H:mm" stands for, or nothing when it lacks a part. */
export function formatsOfPattern(pattern: string): DateFormats | undefined {
  const marker = /a/i.exec(pattern)?.[0] ?? '';
  const formats: DateFormats = {
    formatDate: '',
    formatDateShort: '',
    formatDateDay: '',
    formatDateDayLong: '',
    formatTime: '',
    formatDateTime: '',
    hourTime12: marker !== '',
  };
  const counts: Record<FormatName, number> = { ...LENGTHS };
  for (const name of FORMAT_NAMES) counts[name] = 0;
  const seen = new Set<string>();
  const add = (letters: Partial<Record<FormatName, string>>): void => {
    for (const name of Object.keys(letters) as FormatName[]) {
      formats[name] += letters[name];
      counts[name]++;
    }
  };

  for (const letter of pattern) {
    const part = partOf(letter);
    if (part === 'separator') {
      for (const name of FORMAT_NAMES) {
        if (formats[name] === '' || counts[name] >= LENGTHS[name]) continue;
        if (name === 'formatDateDayLong') formats[name] = `${formats[name].trimEnd()} `;
        else formats[name] += letter;
      }
      continue;
    }
    if (part === undefined || seen.has(part)) continue;
    seen.add(part);
    const clock = marker ? 'g' : 'H';
    const minutes = marker ? `i ${marker}` : 'i';
    if (part === 'day') {
      add({ formatDate: 'd', formatDateShort: 'd', formatDateTime: 'd', formatDateDay: 'j', formatDateDayLong: 'j' });
    } else if (part === 'month') {
      add({ formatDate: 'm', formatDateShort: 'm', formatDateTime: 'm', formatDateDay: 'n', formatDateDayLong: 'F' });
    } else if (part === 'year') add({ formatDate: 'Y', formatDateShort: 'y', formatDateTime: 'y' });
    else if (part === 'hour') add({ formatDateTime: clock, formatTime: clock });
    else add({ formatDateTime: minutes, formatTime: minutes });
  }
  return FORMAT_NAMES.every((name) => counts[name] === LENGTHS[name]) ? formats : undefined;
}

function partOf(letter: string): 'day' | 'month' | 'year' | 'hour' | 'minute' | 'separator' | undefined {
  if (/d/i.test(letter)) return 'day';
  if (letter === 'M') return 'month';
  if (/y/i.test(letter)) return 'year';
  if (/h/i.test(letter)) return 'hour';
  if (letter === 'm') return 'minute';
  return /\p{L}/u.test(letter) ? undefined : 'separator';
}
