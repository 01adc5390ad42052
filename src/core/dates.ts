import { App } from './app.ts';
import { type DateParts, formatsOfPattern, readDate, SERVER_FORMAT } from './date-format.ts';
import { startOfDay } from './days.ts';
import { logDebug, logError } from './log.ts';

/** Everything that is done with dates and times; the parts stand in files of their own. */
export { SERVER_FORMAT } from './date-format.ts';
export {
  beginLine,
  describeDays,
  formatDate,
  getFormattedTimeSplit,
  getNiceTime,
  getSimpleTime,
  getWrittenDay,
  getWrittenMonth,
  type NiceTimeOptions,
  type SimpleTimeOptions,
  withinLine,
  writeDayHeading,
  writeDayInFull,
} from './date-texts.ts';
export * from './days.ts';
export { getLocalePattern } from './locale-pattern.ts';
export {
  dst,
  getDSTOffset,
  getTimezoneInfo,
  stdTimezoneOffset,
  type TimezoneInfo,
} from './time-zones.ts';

/**
 * A date from what the service sends: a date stays, a number is seconds since 1970, a text is read by the pattern
 * in local time, or in universal time when it holds " UTC". A text that isn't a date gives nothing.
 */
export function parseDate(value: Date, pattern?: string, strict?: boolean): Date;
export function parseDate(
  value: Date | number | string | null | undefined,
  pattern?: string,
  strict?: boolean,
): Date | undefined;
export function parseDate(
  value: Date | number | string | null | undefined,
  pattern = SERVER_FORMAT,
  strict = false,
): Date | undefined {
  if (value instanceof Date) return value;
  if (typeof value === 'number') return new Date(value * 1000);
  if (!value) return undefined;
  const universal = value.indexOf(' UTC');
  const parts = readDate(universal < 0 ? value : value.slice(0, universal), pattern, strict);
  if (!parts) return undefined;
  if (universal < 0) return localDate(parts);
  const date = universalDate(parts);
  return /[Hg]/.test(pattern) ? date : startOfDay(date);
}

function localDate({ year, month, day, hours, minutes, seconds }: DateParts): Date {
  return new Date(year, month, day, hours, minutes, seconds);
}

function universalDate({ year, month, day, hours, minutes, seconds }: DateParts): Date {
  return new Date(Date.UTC(year, month, day, hours, minutes, seconds));
}

/** Takes the six date and time formats and the kind of clock from a locale's pattern such as "d.M.yy, H:mm". */
export function translateDateFormat(pattern: string): void {
  const formats = formatsOfPattern(pattern);
  if (!formats) {
    logError(`Translating date formats for '${pattern}' failed. Not the expected format length.`);
    return;
  }
  const { config } = App;
  const names = Object.keys(formats) as (keyof typeof formats)[];
  if (names.every((name) => name === 'hourTime12' || config[name] === formats[name])) return;
  logDebug('Date formats change.', {
    from: Object.fromEntries(names.map((name) => [name, config[name]])),
    to: formats,
  });
  Object.assign(config, formats);
}
