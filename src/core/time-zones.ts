import { DAY, MINUTE, now } from '../base/clock.ts';

/** What goes with a booking or a cost entry, so that others can tell which clock it was made by. */
export interface TimezoneInfo {
  name: string;
  abbr: string;
  /** Minutes east of UTC, now. */
  offset: number;
  /** Whether the date itself lies in summer time. */
  dst: boolean;
}

export function deviceZone(): string {
  return new Intl.DateTimeFormat().resolvedOptions().timeZone;
}

export function getTimezoneInfo(date: Date): TimezoneInfo {
  const name = deviceZone();
  return { name, abbr: zoneAbbreviation(name), offset: -new Date(now()).getTimezoneOffset(), dst: dst(date) };
}

/** The zone of the times on a screen. Whoever travels comes to another one while the screen is open. */
export class ShownZone {
  constructor(private name = deviceZone()) {}

  /** Answers the former zone, once, when the device has another one by now. */
  takeFormer(): string | undefined {
    const former = this.name;
    this.name = deviceZone();
    return former === this.name ? undefined : former;
  }
}

/** The same moment. A date whose time has been read may go on showing the clock of the zone that the device was in then. */
export function readAnew(date: Date): Date {
  return new Date(date.getTime());
}

/** The standard-time offset of the date's year, in minutes west of UTC. */
export function stdTimezoneOffset(date: Date): number {
  const year = date.getFullYear();
  return Math.max(new Date(year, 0, 1).getTimezoneOffset(), new Date(year, 6, 1).getTimezoneOffset());
}

/** Whether the date lies in summer time. */
export function dst(date: Date): boolean {
  return date.getTimezoneOffset() < stdTimezoneOffset(date);
}

/**
 * By how many minutes a zone's clock differs between two dates, each taken as a time on that zone's clock. Zones
 * that this device doesn't know never change their clocks.
 */
export function getDSTOffset(date: Date, zone: string, other: Date): number {
  return Math.abs(offsetAtWallTime(zone, date) - offsetAtWallTime(zone, other));
}

/** By zone and offset: a zone has one abbreviation in winter and one in summer. */
const abbreviations = new Map<string, string>();

/** "CET", "EDT"; "GMT+9" where a zone has no usual abbreviation, and the name itself for an unknown zone. */
export function zoneAbbreviation(zone: string, instant = now()): string {
  const key = `${zone} ${zoneOffset(zone, instant)}`;
  let abbreviation = abbreviations.get(key);
  if (abbreviation === undefined) {
    abbreviation = findAbbreviation(zone, instant);
    abbreviations.set(key, abbreviation);
  }
  return abbreviation;
}

/** Minutes east of UTC at an instant. */
export function zoneOffset(zone: string, instant: number): number {
  const day = Math.floor(instant / DAY);
  const offset = offsetAtMidnight(zone, day);
  return offset === offsetAtMidnight(zone, day + 1) ? offset : readOffset(zone, instant);
}

/** The offset that holds when a zone's clock shows the date's local time; of a time shown twice, the first. */
function offsetAtWallTime(zone: string, date: Date): number {
  const wall = Date.UTC(
    date.getFullYear(),
    date.getMonth(),
    date.getDate(),
    date.getHours(),
    date.getMinutes(),
    date.getSeconds(),
  );
  const before = zoneOffset(zone, wall - DAY);
  const after = zoneOffset(zone, wall + DAY);
  return before === after ? before : zoneOffset(zone, wall - before * MINUTE);
}

/** By zone, then by days since 1970. A repeating booking asks for every one of its days, at each load. */
const midnightOffsets = new Map<string, Map<number, number>>();
/** So many are kept of each zone: somebody may ask for every day up to the year 9999. */
const MOST_DAYS = 10_000;

function offsetAtMidnight(zone: string, day: number): number {
  let days = midnightOffsets.get(zone);
  if (!days) {
    days = new Map();
    midnightOffsets.set(zone, days);
  }
  let offset = days.get(day);
  if (offset === undefined) {
    offset = readOffset(zone, day * DAY);
    if (days.size >= MOST_DAYS) days.clear();
    days.set(day, offset);
  }
  return offset;
}

const offsetFormats = new Map<string, Intl.DateTimeFormat | null>();

function readOffset(zone: string, instant: number): number {
  let format = offsetFormats.get(zone);
  if (format === undefined) {
    format = zoneFormat('en-US', zone, 'longOffset');
    offsetFormats.set(zone, format);
  }
  // "1/1/2027, GMT+01:00", and "GMT" alone for UTC itself
  const match = /GMT([+-])(\d\d):(\d\d)/.exec(format?.format(instant) ?? '');
  if (!match) return 0;
  const minutes = Number(match[2]) * 60 + Number(match[3]);
  return match[1] === '-' ? -minutes : minutes;
}

/** An abbreviation is only written by the locales that are at home in its part of the world. */
const ABBREVIATING = ['en-GB', 'en-US', 'en-AU', 'en-IN', 'en-ZA'];

function findAbbreviation(zone: string, instant: number): string {
  let text = zone;
  for (const locale of ABBREVIATING) {
    const parts = zoneFormat(locale, zone, 'short')?.formatToParts(instant);
    text = parts?.find(({ type }) => type === 'timeZoneName')?.value ?? text;
    if (!/GMT[+-]/.test(text)) break;
  }
  return text;
}

function zoneFormat(
  locale: string,
  timeZone: string,
  timeZoneName: 'short' | 'longOffset',
): Intl.DateTimeFormat | null {
  try {
    return new Intl.DateTimeFormat(locale, { timeZone, timeZoneName });
  } catch {
    return null;
  }
}
