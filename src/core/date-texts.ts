import { HOUR, MINUTE, now, today } from '../base/clock.ts';
import { type Markup, markup } from '../base/markup.ts';
import { App } from './app.ts';
import { writeDate } from './date-format.ts';
import {
  addDays,
  isToday,
  isTomorrow,
  isWithinLastHour,
  isWithinLastSecond,
  isYesterday,
  sameDay,
  sameYear,
  startOfDay,
} from './days.ts';
import { AppRes, countText, text } from './texts.ts';

const DAYS = ['sunday', 'monday', 'tuesday', 'wednesday', 'thursday', 'friday', 'saturday'];
const MONTHS = 'january february march april may june july august september october november december'.split(' ');

/** The name of a weekday, 0 Sunday to 6 Saturday, or of a date's weekday. */
export function getWrittenDay(day: Date | number | string, short = false): string {
  return nameOf(DAYS, day instanceof Date ? day.getDay() : day, short);
}

/** The name of a month, 0 to 11. */
export function getWrittenMonth(month: number | string, short = false): string {
  return nameOf(MONTHS, month, short);
}

/** Where a line begins, names of days have a capital letter in every language. */
export function beginLine(words: string): string {
  return words.charAt(0).toLocaleUpperCase() + words.slice(1);
}

/** Within a line, what begins with a capital letter elsewhere doesn't: "today", "every week". */
export function withinLine(words: string): string {
  return words.charAt(0).toLocaleLowerCase() + words.slice(1);
}

function nameOf(names: string[], index: number | string, short: boolean): string {
  const name = names[Number(index)];
  return name ? text(`date.${name}${short ? '.short' : ''}`) : '';
}

/** Writes a date by a pattern such as "d.m.Y, H:i"; month names come in the user's language. */
export function formatDate(date: Date, pattern: string): string {
  return writeDate(date, pattern, getWrittenMonth);
}

const WRITTEN_DAYS = {
  ofThisYear: { day: 'numeric', month: 'long' },
  ofOtherYear: { day: 'numeric', month: 'short', year: 'numeric' },
  withWeekday: { weekday: 'long', day: 'numeric', month: 'long' },
  inFull: { weekday: 'long', day: 'numeric', month: 'long', year: 'numeric' },
} as const satisfies Record<string, Intl.DateTimeFormatOptions>;
const dayFormats = new Map<string, Intl.DateTimeFormat>();

/** A day with its month in words, the way of the user's language: "1. März", "1 de marzo", "March 1". */
function writeOutDay(date: Date, kind: keyof typeof WRITTEN_DAYS): string {
  const language = AppRes.getLang() ?? 'en';
  const isMonthFirst = App.config.formatDateDayLong.startsWith('F');
  const locale = language === 'en' ? `en-${isMonthFirst ? 'US' : 'GB'}` : language;
  const key = `${locale} ${kind}`;
  // A format keeps the zone in which it was made, but the device may travel.
  const format = dayFormats.get(key) ?? new Intl.DateTimeFormat(locale, { ...WRITTEN_DAYS[kind], timeZone: 'UTC' });
  dayFormats.set(key, format);
  return format.format(Date.UTC(date.getFullYear(), date.getMonth(), date.getDate()));
}

/** "Friday 1 March", for a heading. */
export function writeDayHeading(date: Date): string {
  return beginLine(writeOutDay(date, 'withWeekday'));
}

/** "Friday 1 March 2027", for who doesn't see the calendar around it. */
export function writeDayInFull(date: Date): string {
  return writeOutDay(date, 'inFull');
}

export interface SimpleTimeOptions {
  /** Dates of the last so many seconds are "now". */
  withinLastSecond?: number;
  /** Dates of the last so many hours are told by their distance from now. */
  withinLastHour?: number;
  showTime?: boolean;
  /** False writes "today" for today's time. */
  time?: boolean;
  showDate?: boolean;
  yesterdayTime?: boolean;
  tomorrowTime?: boolean;
  /** The last six days by their weekday. */
  week?: boolean;
  shortStyle?: boolean;
  writtenMonth?: boolean;
  /** With `writtenMonth`: false leaves the day out. */
  date?: boolean;
}

/** A date as people say it: the time for today, then yesterday, tomorrow, a weekday, a date. */
export function getSimpleTime(date: Date, options: SimpleTimeOptions = {}): string {
  const { showTime } = options;
  const time = (): string => formatDate(date, App.config.formatTime);
  const withTime = (day: string, separator: string, wanted = showTime): string =>
    wanted ? `${day}${separator}${time()}` : day;

  if (options.withinLastSecond && isWithinLastSecond(date, options.withinLastSecond)) return text('date.now.big');
  if (options.withinLastHour && isWithinLastHour(date, options.withinLastHour)) {
    return getNiceTime(date, undefined, 1, true);
  }
  if (isToday(date)) {
    if (showTime === false || options.time === false) return text('today');
    return options.showDate ? `${formatDate(date, App.config.formatDateDay)} ${time()}` : time();
  }
  if (isYesterday(date)) return withTime(text('date.yesterday'), ', ', options.yesterdayTime || showTime);
  if (isTomorrow(date)) return withTime(text('tomorrow'), ', ', options.tomorrowTime || showTime);
  if (options.week && date > startOfDay(addDays(today(), -6))) {
    return withTime(getWrittenDay(date, options.shortStyle), ', ', options.yesterdayTime || showTime);
  }
  return withTime(writeDay(date, options), ' ');
}

function writeDay(date: Date, { writtenMonth, date: withDay }: SimpleTimeOptions): string {
  const isThisYear = sameYear(date, today());
  if (!writtenMonth) return formatDate(date, isThisYear ? App.config.formatDateDay : App.config.formatDateShort);
  if (withDay === false) return formatDate(date, isThisYear ? 'M' : 'M y');
  return writeOutDay(date, isThisYear ? 'ofThisYear' : 'ofOtherYear');
}

/** "3 May to 2 June" */
export function describeDays(from: Date, to: Date): string {
  const write = (day: Date): string =>
    getSimpleTime(day, { time: false, showDate: true, week: false, writtenMonth: true });
  if (sameDay(from, to)) return write(from);
  // "2 May to today"
  const isWord = isYesterday(to) || isToday(to) || isTomorrow(to);
  return text('item.statistics.fromToInfo', [write(from), isWord ? write(to).toLocaleLowerCase() : write(to)]);
}

export interface NiceTimeOptions {
  /** Stands between two units, before a blank. */
  delimiter?: string;
  /** A shorter span, in milliseconds, is "now". */
  nowRange?: number;
  tomorrowYesterday?: boolean;
  tomorrowYesterdayWithTime?: boolean;
  shortStyle?: boolean;
  noSeconds?: boolean;
}

/** The time between two dates in words, in at most so many units; `relative` says "in …" or "… ago". */
export function getNiceTime(
  date: Date | null | undefined,
  reference?: Date | null,
  mostUnits = 6,
  relative = false,
  options: NiceTimeOptions = {},
): string {
  const start = date ?? new Date(1970, 0, 1, 1);
  const difference = start.getTime() - (reference?.getTime() ?? now());
  const { nowRange, delimiter = ',', shortStyle, noSeconds } = options;
  if (nowRange && Math.abs(difference) < nowRange) return text('date.now');

  const isCountedUp = noSeconds || mostUnits === 1;
  let span = Math.abs(difference);
  // A minute more makes the hour full: "3 h", not "2 h 60 min".
  if (isCountedUp && (span < HOUR || mostUnits > 1) && span % HOUR >= 59 * MINUTE) span += HOUR - (span % HOUR);

  let words = '';
  let written = 0;
  for (const [unit, amount] of spanUnits(span)) {
    if (unit === 'day' && written === 0 && options.tomorrowYesterday && (isTomorrow(start) || isYesterday(start))) {
      const withTime = options.tomorrowYesterdayWithTime;
      return getSimpleTime(start, { yesterdayTime: withTime, tomorrowTime: withTime });
    }
    const wanted = amount !== 0 && written < mostUnits && !(unit === 'second' && noSeconds);
    if (!wanted) {
      if (written > 0) break;
      continue;
    }
    const shown = unit === 'minute' && isCountedUp ? amount + 1 : amount;
    const separator = unit === 'minute' && shortStyle ? ' ' : `${delimiter} `;
    words += (written > 0 ? separator : '') + unitText(unit, shown, relative, shortStyle);
    written++;
  }
  if (!relative) return words;
  return words === '' ? text('date.now') : text(difference < 0 ? 'date.past' : 'date.future', [words]);
}

type Unit = 'year' | 'month' | 'day' | 'hour' | 'minute' | 'second';

/** A span as it would stand on a calendar that begins with it: a year of 1970, its months, and so on. */
function spanUnits(milliseconds: number): [Unit, number][] {
  const span = new Date(milliseconds);
  return [
    ['year', span.getUTCFullYear() - 1970],
    ['month', span.getUTCMonth()],
    ['day', span.getUTCDate() - 1],
    ['hour', span.getUTCHours()],
    ['minute', span.getUTCMinutes()],
    ['second', span.getUTCSeconds()],
  ];
}

function unitText(unit: Unit, amount: number, relative: boolean, shortStyle = false): string {
  const short = shortStyle && (unit === 'hour' || unit === 'minute' || unit === 'second') ? '.short' : '';
  return countText(amount, `date.${unit}${short}`, `date.${unit}s${relative ? '.prefixed' : ''}${short}`);
}

/** The time for large type: hour, colon, minutes and, on the 12-hour clock, its marker, each to be styled. */
export function getFormattedTimeSplit(date: Date | null | undefined): Markup {
  const readable = date && !Number.isNaN(date.getTime());
  const [, hour, minutes, marker] =
    /^(\d+):(\d+)(?: (\w+))?$/.exec(readable ? formatDate(date, App.config.formatTime) : '') ?? [];
  if (!hour || !minutes) {
    return markup`<span>--</span><span class="currency">:</span><span class="currency">--</span>`;
  }
  if (marker) {
    return markup`<span>${hour}</span><span class="currency sign">:</span><span>${minutes}</span><span class="currency">${marker}</span>`;
  }
  return markup`<span>${hour.padStart(2, '0')}</span><span class="currency sign">:</span><span>${minutes.padStart(2, '0')}</span>`;
}
