import type { StartOptions } from './app.ts';
import { readLogOptionsFrom } from './log.ts';
import { StoreLocalStorage } from './storage.ts';

const KEY = 'vexa.com.app.localConfig';

type LocalConfig = Record<string, object>;

/** What screens and developers keep on this device, by entry. */
export function getLocalConfig<T extends object = Record<string, unknown>>(entry: string): Partial<T> {
  return (readAll()[entry] ?? {}) as Partial<T>;
}

export function setLocalConfig(entry: string, value: object): void {
  StoreLocalStorage.setItem(KEY, { ...readAll(), [entry]: value });
  startOptions = undefined;
}

function readAll(): LocalConfig {
  return StoreLocalStorage.getItem<LocalConfig>(KEY) ?? {};
}

let startOptions: StartOptions | undefined;

/** The developer's switches. Every line of the log asks for them, so they are read once. */
export function getStartOptions(): StartOptions {
  startOptions ??= getLocalConfig<StartOptions>('vexa');
  return startOptions;
}

readLogOptionsFrom(getStartOptions);
