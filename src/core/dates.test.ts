/*
 * Checks the date helpers against a held clock and a stubbed TZ, so that each expected text is
 * fixed whatever machine runs the tests. Dates go in through local and come out through written,
 * both in the device's zone, which is why a zone has to be stubbed before a date is built. The
 * first block runs the same expectations in two zones whose clocks change on different days. The
 * blocks after it stub their own zones and ask about offsets, summer time and headings.
 * App.config, the loaded texts, the clock and TZ are shared state that each test must set for
 * itself or get from a hook.
 */
import { afterAll, beforeAll, beforeEach, describe, expect, test, vi } from 'vitest';
import { holdClock } from '../base/clock.ts';
import { App } from './app.ts';
import {
  addDays,
  addMonths,
  dst,
  formatDate,
  getDSTOffset,
  getFormattedTimeSplit,
  getLocalePattern,
  getNiceTime,
  getSimpleTime,
  getTimezoneInfo,
  getTomorrow,
  getWrittenDay,
  isToday,
  isTomorrow,
  isWithinLastHour,
  isWithinNextSecond,
  isYesterday,
  type NiceTimeOptions,
  parseDate,
  type SimpleTimeOptions,
  translateDateFormat,
  writeDayHeading,
} from './dates.ts';
import { memoryLog } from './log.ts';
import { AppRes } from './texts.ts';

const units = ['year', 'month', 'day', 'hour', 'minute', 'second'];
/**
 * The texts are made so that a result gives away which key was used. Plural units after "ago" or
 * "in" show a "!", short ones end in ".short": "3 hours! ago" is 'date.past' around
 * 'date.hours.prefixed'.
 */
const texts: Record<string, string> = {
  today: 'Today',
  tomorrow: 'Tomorrow',
  'date.yesterday': 'Yesterday',
  'date.now': 'now',
  'date.now.big': 'Now',
  'date.past': '{0} ago',
  'date.future': 'in {0}',
  'date.friday': 'Friday',
  'date.wednesday.short': 'Wed',
  'date.march': 'March',
  'date.march.short': 'Mar',
  'date.december.short': 'Dec',
};
for (const unit of units) {
  for (const short of ['', '.short']) {
    texts[`date.${unit}${short}`] = `{0} ${unit}${short}`;
    texts[`date.${unit}s${short}`] = `{0} ${unit}s${short}`;
    texts[`date.${unit}s.prefixed${short}`] = `{0} ${unit}s!${short}`;
  }
}

/** Local time: days of clock changes in Berlin are 31 March and 27 October, in New York 10 March and 3 November. */
const local = (value: string): Date => parseDate(value, 'Y-m-d H:i') as Date;
const written = (date: Date): string => formatDate(date, 'Y-m-d H:i:s');
const SECOND = 1000;
/**
 * A day of elapsed time, not of the calendar: where the clocks change, midnight plus DAY isn't the
 * next midnight.
 */
const DAY = 24 * 3600 * SECOND;

afterAll(() => {
  vi.unstubAllEnvs();
  holdClock();
});

// The expectations are the same for both zones, because all of them are in local time.
describe.each(['Europe/Berlin', 'America/New_York'])('with the device in %s', (zone) => {
  // This has to come before the hook below, which already reads a local time for the clock.
  beforeAll(() => {
    vi.stubEnv('TZ', zone);
  });
  // Tests in this block change the formats in App.config and move the clock, so both are set anew
  // before each one.
  beforeEach(() => {
    AppRes.load({ lang: texts, langCode: 1, version: '1' });
    translateDateFormat('d.M.yy, H:mm');
    // A Wednesday at noon. The tables below count from here: 8 March is the Friday before, 20
    // March the Wednesday after.
    holdClock(local('2024-03-13 12:00'));
  });

  test.each([
    ['d.M.yy, H:mm', ['d.m.Y', 'd.m.y', 'j.n', 'j F', 'H:i', 'd.m.y, H:i', false]],
    ['M/d/yy, h:mm a', ['m/d/Y', 'm/d/y', 'n/j', 'F j', 'g:i a', 'm/d/y, g:i a', true]],
    ['dd/MM/yyyy, HH:mm', ['d/m/Y', 'd/m/y', 'j/n', 'j F', 'H:i', 'd/m/y, H:i', false]],
    ['yyyy-MM-dd, HH:mm', ['Y-m-d', 'y-m-d', 'n-j', 'F j', 'H:i', 'y-m-d, H:i', false]],
    ['d. M. yyyy, H:mm', ['d. m. Y', 'd. m. y', 'j. n', 'j F', 'H:i', 'd. m. y, H:i', false]],
  ])('takes the formats from the pattern %s', (pattern, expected) => {
    // The hook has already set the formats of the first row, so that row would pass even if the
    // call under test did nothing. Another pattern goes first.
    translateDateFormat('y/M/d, h:mm A');
    translateDateFormat(pattern);
    // Within this test formatDate is the format string from the config and hides the imported
    // function.
    const { formatDate, formatDateShort, formatDateDay, formatDateDayLong, formatTime, formatDateTime, hourTime12 } =
      App.config;
    // The order must match the lists in the table, which end with whether the clock has twelve
    // hours.
    expect([
      formatDate,
      formatDateShort,
      formatDateDay,
      formatDateDayLong,
      formatTime,
      formatDateTime,
      hourTime12,
    ]).toEqual(expected);
  });

  test.each([
    ['en-US', 'M/d/yy, h:mm a'],
    ['en-GB', 'dd/MM/yyyy, HH:mm'],
    ['de-DE', 'dd.MM.yy, HH:mm'],
    ['fr-FR', 'dd/MM/yyyy, HH:mm'],
    ['es-ES', 'd/M/yy, H:mm'],
    ['fr-CA', 'yyyy-MM-dd, HH:mm'],
    ['bg-BG', 'd.MM.yy, H:mm'],
    ['ko-KR', 'yy. M. d, a h:mm'],
  ])('knows the pattern of %s', (language, pattern) => {
    expect(getLocalePattern(language)).toBe(pattern);
  });

  test('refuses a pattern that lacks a part, and says so', () => {
    // The minutes are missing. translateDateFormat then logs and returns before it touches the
    // config, so the format from the hook stays.
    translateDateFormat('M/d/yy, H');
    expect(App.config.formatDate).toBe('d.m.Y');
    expect(memoryLog.records.at(-1)?.data.message).toBe(
      "Translating date formats for 'M/d/yy, H' failed. Not the expected format length.",
    );
  });

  // Parts that the text or the pattern lacks become zero. Twelve o'clock is the special case of
  // the 12-hour clock: 12:05 am is 00:05, 12:05 pm stays 12:05.
  test.each([
    ['2024-03-10 09:05:07', 'Y-m-d H:i:s', '2024-03-10 09:05:07'],
    ['2024-03-10 09:05', 'Y-m-d H:i:s', '2024-03-10 09:05:00'],
    ['2024-03-10', 'Y-m-d', '2024-03-10 00:00:00'],
    ['202403100905', 'YmdHi', '2024-03-10 09:05:00'],
    ['3/9/24, 12:05 am', 'n/j/y, g:i a', '2024-03-09 00:05:00'],
    ['3/9/24, 12:05 pm', 'n/j/y, g:i a', '2024-03-09 12:05:00'],
  ])('reads %s', (value, pattern, expected) => {
    expect(written(parseDate(value, pattern) as Date)).toBe(expected);
  });

  // The empty text and null are turned down before any reading. The others fail in the reading,
  // such as month 13, hour 24 or the letter O in place of a zero.
  test.each([
    '',
    'soon',
    '0000-00-00 00:00:00',
    '2024-13-01',
    '2024/03/10',
    '2024-03-10 24:00:00',
    '2024-03-1O 10:00',
    null,
  ])('takes %j for no date', (value) => {
    expect(parseDate(value, 'Y-m-d H:i:s')).toBeUndefined();
  });

  test('a strict reading takes only whole texts and days that exist', () => {
    // A leap day that exists must pass, or the loop below would also succeed if a strict reading
    // refused everything.
    expect(parseDate('2024-02-29', 'Y-m-d', true)).toBeDefined();
    for (const value of ['2023-02-29', '2024-2-29', '2024-02-29 10:00', '2024-02']) {
      expect(parseDate(value, 'Y-m-d', true)).toBeUndefined();
    }
  });

  test('reads universal time as the instant it is, also in the hour that a clock shows twice', () => {
    // Month 9 is October. The eight days from here hold the end of summer time in both zones: 27
    // October 01:00 UTC in Berlin and 3 November 06:00 UTC in New York.
    const start = Date.UTC(2024, 9, 26, 23);
    for (let instant = start; instant < start + 8 * DAY; instant += 30 * 60 * SECOND) {
      // Gives a text such as "2024-10-26 23:00:00 UTC". In Berlin 00:30 and 01:30 UTC on 27
      // October both show as 02:30, so a detour through local time would lose one of them.
      const value = `${new Date(instant).toISOString().slice(0, 19).replace('T', ' ')} UTC`;
      expect(parseDate(value)?.getTime()).toBe(instant);
    }
    // Zero is a valid number of seconds, so parseDate must handle numbers before it turns away
    // empty values.
    expect(parseDate(0)?.getTime()).toBe(0);
  });

  test('every day has one yesterday and one tomorrow, whatever the clocks do', () => {
    for (let day = local('2024-01-01 00:00'); day.getFullYear() === 2024; day = getTomorrow(day)) {
      // getTomorrow counts by the calendar. Adding 24 hours instead would end at 01:00 after the
      // short day and at 23:00 of the same day on the long one.
      expect(day.getHours()).toBe(0);
      // A minute before midnight is the hardest case: in Berlin, 24 hours after 30 March 23:59 it
      // is already 1 April 00:59, and 31 March would be skipped.
      const evening = new Date(day.getFullYear(), day.getMonth(), day.getDate(), 23, 59);
      const next = getTomorrow(evening);
      holdClock(evening);
      expect([isToday(day), isTomorrow(day), isTomorrow(next), isToday(next)]).toEqual([true, false, true, false]);
      expect([isYesterday(evening, next), isYesterday(next, next), isYesterday(day, getTomorrow(next))]).toEqual([
        true,
        false,
        false,
      ]);
    }
  });

  test('steps by months keep the time of day and stay in the month', () => {
    // setMonth turns 31 February into 2 March. The day no longer matches, so addMonths goes back
    // to day 0 of March, which is 29 February.
    expect(written(addMonths(local('2024-01-31 10:00'), 1))).toBe('2024-02-29 10:00:00');
    expect(written(addMonths(local('2024-02-29 10:00'), 8))).toBe('2024-10-29 10:00:00');
    expect(written(addMonths(local('2024-03-31 10:00'), -1))).toBe('2024-02-29 10:00:00');
  });

  test('compares with now, and takes a missing date for no match', () => {
    expect(isWithinLastHour(local('2024-03-13 11:01'), 1)).toBe(true);
    // The limit itself doesn't count: at noon, one hour ago is exactly 11:00, and the comparison
    // is strict.
    expect(isWithinLastHour(local('2024-03-13 11:00'), 1)).toBe(false);
    // Without the last argument past dates match too, since only the upper limit of 12:01 is
    // checked.
    expect(isWithinNextSecond(local('2024-03-13 11:00'), 60)).toBe(true);
    expect(isWithinNextSecond(local('2024-03-13 11:00'), 60, true)).toBe(false);
    expect(isToday(new Date(Number.NaN))).toBe(false);
  });

  // With week, 8 March gets its weekday but 6 March, seven days back, gets a date, while 20 March,
  // seven days ahead, is still named. yesterdayTime adds the time to yesterday only; tomorrow
  // needs showTime. Dates of another year carry the year unless a month name replaces it in the
  // options.
  test.each<[string, SimpleTimeOptions, string]>([
    ['2024-03-13 08:05', {}, '08:05'],
    ['2024-03-13 08:05', { showTime: false }, 'Today'],
    ['2024-03-13 08:05', { time: false }, 'Today'],
    ['2024-03-13 08:05', { showDate: true }, '13.3 08:05'],
    ['2024-03-13 11:59', { withinLastSecond: 61 }, 'Now'],
    ['2024-03-13 09:00', { withinLastHour: 12 }, '3 hours! ago'],
    ['2024-03-12 08:05', {}, 'Yesterday'],
    ['2024-03-12 08:05', { yesterdayTime: true }, 'Yesterday, 08:05'],
    ['2024-03-14 08:05', { yesterdayTime: true }, 'Tomorrow'],
    ['2024-03-14 08:05', { showTime: true }, 'Tomorrow, 08:05'],
    ['2024-03-08 08:05', { week: true }, 'Friday'],
    ['2024-03-06 08:05', { week: true }, '6.3'],
    ['2024-03-20 08:05', { week: true, shortStyle: true, showTime: true }, 'Wed, 08:05'],
    ['2024-03-01 08:05', { showTime: true }, '1.3 08:05'],
    ['2024-03-01 08:05', { writtenMonth: true }, '1 March'],
    ['2024-03-01 08:05', { writtenMonth: true, date: false }, 'Mar'],
    ['2023-12-01 08:05', {}, '01.12.23'],
    ['2023-12-01 08:05', { writtenMonth: true }, '1 Dec 2023'],
    ['2023-12-01 08:05', { writtenMonth: true, date: false }, 'Dec 23'],
  ])('says %s with %j as "%s"', (date, options, expected) => {
    expect(getSimpleTime(local(date), options)).toBe(expected);
  });

  const YEAR = 365 * DAY;
  // Spans run from now, negative ones into the past. A unit of nothing in between ends the text: a
  // year and five days is just "1 year". "Yesterday" goes by the calendar, so 14 hours before
  // noon, at 22:00, already counts.
  test.each<[number, number, boolean, NiceTimeOptions, string]>([
    [YEAR + 5 * DAY, 3, false, {}, '1 year'],
    [YEAR + 31 * DAY + 2 * DAY, 3, false, {}, '1 year, 1 month, 2 days'],
    [200 * DAY, 3, false, {}, '6 months, 19 days'],
    [5 * 60 * SECOND, 1, false, {}, '6 minutes'],
    [5 * 60 * SECOND, 2, false, {}, '5 minutes'],
    [-2 * 3600 * SECOND, 1, true, {}, '2 hours! ago'],
    [2 * DAY, 1, true, {}, 'in 2 days!'],
    [30 * SECOND, 2, true, { noSeconds: true }, 'now'],
    [3 * 3600 * SECOND - 30 * SECOND, 2, true, { noSeconds: true }, 'in 3 hours!'],
    [30 * SECOND - 3600 * SECOND, 1, true, {}, '1 hour ago'],
    [-30 * SECOND, 2, true, { nowRange: 60 * SECOND }, 'now'],
    [500, 2, false, {}, ''],
    [3600 * SECOND + 600 * SECOND, 2, false, { shortStyle: true, delimiter: '' }, '1 hour.short 10 minutes.short'],
    [DAY + 3600 * SECOND, 2, false, { delimiter: '' }, '1 day 1 hour'],
    [-DAY, 1, true, { tomorrowYesterday: true, tomorrowYesterdayWithTime: true }, 'Yesterday, 12:00'],
    [-14 * 3600 * SECOND, 1, true, { tomorrowYesterday: true, tomorrowYesterdayWithTime: true }, 'Yesterday, 22:00'],
    [-DAY, 1, true, {}, '1 day ago'],
  ])('puts a span of %d ms into words: %d units, relative %s, %j', (span, most, relative, options, expected) => {
    const now = local('2024-03-13 12:00');
    expect(getNiceTime(new Date(now.getTime() + span), null, most, relative, options)).toBe(expected);
  });

  // Days count from Sunday as 0 to Saturday as 6, so 7 isn't taken for Sunday.
  test('names a weekday by its number, also as a text, and nothing else', () => {
    expect([getWrittenDay('5'), getWrittenDay(local('2024-03-15 00:00')), getWrittenDay(7)]).toEqual([
      'Friday',
      'Friday',
      '',
    ]);
  });

  test('splits the time for large type', () => {
    // Each tag becomes one bar, so the test sees how the time is split but not the elements or
    // attributes used.
    const parts = (date?: Date): string => getFormattedTimeSplit(date).html.replace(/<[^>]+>/g, '|');
    expect(parts(local('2024-03-13 08:05'))).toBe('|08||:||05|');
    expect(parts()).toBe('|--||:||--|');
    translateDateFormat('M/d/yy, h:mm a');
    expect(parts(local('2024-03-13 20:05'))).toBe('|8||:||05||pm|');
  });
});

describe('time zones', () => {
  // The clock is held in February but the Berlin date is in July: abbreviation and offset are
  // those of winter, yet dst is true. Offsets are minutes east of universal time, the reverse of
  // getTimezoneOffset.
  test.each([
    ['Europe/Berlin', '2024-07-01 12:00', { name: 'Europe/Berlin', abbr: 'CET', offset: 60, dst: true }],
    ['America/New_York', '2024-01-01 12:00', { name: 'America/New_York', abbr: 'EST', offset: -300, dst: false }],
    ['Australia/Sydney', '2024-01-01 12:00', { name: 'Australia/Sydney', abbr: 'AEDT', offset: 660, dst: true }],
  ])('%s: the zone as of now, summer time as of the date', (zone, date, expected) => {
    vi.stubEnv('TZ', zone);
    holdClock(new Date('2024-02-01T12:00:00Z'));
    expect(getTimezoneInfo(local(date))).toEqual(expected);
    expect(dst(local(date))).toBe(expected.dst);
  });

  // The minutes tell how far the zone's clock is ahead of its winter time. A zone that Intl
  // doesn't know gives 0 and no error.
  test.each([
    ['Europe/Berlin', '2024-03-31 01:59', 0],
    ['Europe/Berlin', '2024-03-31 02:30', 60], // skipped by the clock
    ['Europe/Berlin', '2024-03-31 03:00', 60],
    ['Europe/Berlin', '2024-10-27 02:30', 60], // shown twice
    ['Europe/Berlin', '2024-10-27 03:00', 0],
    ['America/New_York', '2024-03-10 01:59', 0],
    ['America/New_York', '2024-03-10 03:00', 60],
    ['America/New_York', '2024-11-03 01:59', 60],
    ['America/New_York', '2024-11-03 02:00', 0],
    ['Asia/Tokyo', '2024-07-01 12:00', 0],
    ['No/Where', '2024-07-01 12:00', 0],
  ])('in %s the clock at %s is off the winter clock by %d minutes', (zone, date, minutes) => {
    for (const device of ['America/New_York', 'Europe/Berlin', 'Asia/Tokyo']) {
      // What the device itself skips it can't say, so only its other dates are asked.
      vi.stubEnv('TZ', device);
      // On a device in Berlin, 31 March 02:30 turns into 03:30 and the row is passed over. Tokyo
      // changes no clocks, so every row is checked there at least.
      if (written(local(date)) !== `${date}:00`) continue;
      expect(getDSTOffset(local('2024-01-15 12:00'), zone, local(date))).toBe(minutes);
    }
  });

  test('the many days of a repeating booking share what is known about their zone', () => {
    let made = 0;
    // A subclass counts the formatters made while they go on working as usual.
    class Counted extends Intl.DateTimeFormat {
      constructor(...args: ConstructorParameters<typeof Intl.DateTimeFormat>) {
        super(...args);
        made++;
      }
    }
    vi.stubGlobal('Intl', Object.create(Intl, { DateTimeFormat: { value: Counted } }));
    const start = local('2024-01-15 12:00');
    // The zone must be one that no other test here uses. Were it known already, no formatter would
    // be made and the count would be 0.
    for (let day = start; day.getFullYear() < 2027; day = addDays(day, 1)) getDSTOffset(start, 'Europe/Paris', day);
    // The real Intl returns before the check, so that a wrong count doesn't leave the stub to
    // later tests.
    vi.unstubAllGlobals();
    expect(made).toBe(1);
  });
});

// The zone changes within one run, so nothing may be kept from the zone before. Midnight in Dubai
// is still 22:00 on 1 May in Berlin, and a formatter left from there would say Thursday, May 1.
test('a heading names the day of the zone that the device has now', () => {
  for (const zone of ['Europe/Berlin', 'Asia/Dubai', 'America/New_York']) {
    vi.stubEnv('TZ', zone);
    expect(writeDayHeading(new Date(2031, 4, 2)), zone).toBe('Friday, May 2');
  }
  vi.unstubAllEnvs();
});
