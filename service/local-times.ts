import { clockOf, findClock, WallClock } from '../src/model/wall-clock.ts';
import { serverTime } from './times.ts';

/** The clock that somebody's local times are read from. */
export interface LocalClock {
  zone: string;
  clock: WallClock;
}

/** What clients send as "timezone", as an object or its JSON. Its offset is that of today; the zone knows all others. */
export function readTimezone(value: unknown): LocalClock {
  const { name, offset } = (value ?? {}) as { name?: unknown; offset?: unknown };
  const zone = String(name ?? 'UTC');
  const clock = findClock(zone);
  if (clock) return { zone, clock };
  const minutes = Number(offset) || 0;
  return { zone: 'UTC', clock: new WallClock(() => minutes, 'UTC') };
}

/** A year has four digits wherever the time is read. */
const END_OF_TIME = Date.UTC(9999, 11, 31);

/** "2024-03-15 12:30" or with seconds, in seconds since 1970; nothing for another text. */
export function readLocalTime(text: unknown, { clock }: LocalClock): number | undefined {
  const match = /^(\d{4})-(\d\d)-(\d\d) (\d\d):(\d\d)(?::(\d\d))?$/.exec(String(text ?? ''));
  if (!match) return undefined;
  const [year, month, day, hours, minutes, seconds = 0] = match.slice(1).map((part) => Number(part ?? 0));
  const shown = Date.UTC(year!, month! - 1, day, hours, minutes, seconds);
  return shown < END_OF_TIME ? clock.instantOf(shown) / 1000 : undefined;
}

/** "2024-03-15 12:30", as the clock of a zone shows a time. */
export function writeLocalTime(time: number, zone: string): string {
  return serverTime(clockOf(zone).read(time * 1000) / 1000).slice(0, 16);
}

const HOUR = 60 * 60 * 1000;
const DAY = 24 * HOUR;

/** The midnight before a time, on the clock of a zone. */
export function startOfLocalDay(time: number, zone: string, days = 0): number {
  return hourOfLocalDay(time, zone, days, 0);
}

/** Whether a clock shows the same date at two times. */
export function isSameLocalDay(time: number, other: number, { clock }: LocalClock): boolean {
  const dayOf = (seconds: number): number => Math.floor(clock.read(seconds * 1000) / DAY);
  return dayOf(time) === dayOf(other);
}

/** When the clock of a zone shows an hour, some days from a time. A day on which the clocks change is no trap. */
export function hourOfLocalDay(time: number, zone: string, days: number, hour: number): number {
  const clock = clockOf(zone);
  return clock.instantOf((Math.floor(clock.read(time * 1000) / DAY) + days) * DAY + hour * HOUR) / 1000;
}
