import { now } from '../base/clock.ts';
import { App } from './app.ts';
import { parseDate } from './dates.ts';
import { StoreLocalStorage } from './storage.ts';

const KEY = 'vexa.com.app.config.serverTimeDiff';

/**
 * Takes how far the device's clock is from the service's. `useStored`: the service hasn't answered, the last difference
 * holds.
 */
export function setServerTime(serverTime: string, useStored = false): void {
  if (useStored) {
    App.config.serverTimeDiff = Number(StoreLocalStorage.getItem(KEY) ?? 0);
    return;
  }
  const time = parseDate(`${serverTime} UTC`)?.getTime();
  if (time === undefined) return;
  App.config.serverTimeDiff = now() - time;
  StoreLocalStorage.setItem(KEY, App.config.serverTimeDiff);
}

/** A time that the service writes without a zone: universal time on its own clock. Here it is one on the device's. */
export function readServerTime(value: unknown): Date | undefined {
  if (value instanceof Date) return value;
  const time = typeof value === 'string' && value ? parseDate(`${value} UTC`) : undefined;
  return time && toDeviceTime(time);
}

/** What this device's clock showed at a time of the service's clock. */
export function toDeviceTime(time: Date): Date {
  return new Date(time.getTime() + App.config.serverTimeDiff);
}
