import { seconds } from './database.ts';

/** A time as most fields carry it: "2024-03-15 12:30:00 UTC". */
export function utcTime(time: number): string {
  return `${serverTime(time)} UTC`;
}

/** The same for fields without a zone. They are on the service's clock, which is UTC as well. */
export function serverTime(time = seconds()): string {
  return new Date(time * 1000).toISOString().slice(0, 19).replace('T', ' ');
}

/** "2024-03-15 12:30 UTC TZEurope/Berlin": to the minute, and the zone that it was meant in. */
export function zonedTime(time: number, zone: string): string {
  return `${serverTime(time).slice(0, 16)} UTC TZ${zone}`;
}
