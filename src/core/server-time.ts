import { now, today } from '../base/clock.ts';
import { App } from './app.ts';
import { StoreLocalStorage } from './storage.ts';

const KEY = 'vexa.com.app.config.serverTimeDiff';

/**
 * Takes the difference between the device's clock and the service's. The service writes its time without a zone, so
 * the difference holds that of the zones as well. `useStored`: the service hasn't answered, the last difference holds.
 */
export function setServerTime(serverTime: string, useStored = false): void {
  if (useStored) {
    App.config.serverTimeDiff = Number(StoreLocalStorage.getItem(KEY) ?? 0);
    return;
  }
  const time = new Date(serverTime.replace(' ', 'T')).getTime();
  if (Number.isNaN(time)) return;
  App.config.serverTimeDiff = now() - time;
  StoreLocalStorage.setItem(KEY, App.config.serverTimeDiff);
}

export function getServerTime(): Date {
  return new Date(now() - App.config.serverTimeDiff);
}

export function getClientTime(): Date {
  return today();
}

/** Turns a time of the service into one of the device, or the other way. */
export function getTranslatedClientServerTime(date: Date, toDevice: boolean): Date {
  const { serverTimeDiff } = App.config;
  return serverTimeDiff === 0 ? date : new Date(date.getTime() + (toDevice ? serverTimeDiff : -serverTimeDiff));
}
