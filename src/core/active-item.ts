import type { Code } from '../base/code.ts';
import { App } from './app.ts';
import { logInfo } from './log.ts';
import { StoreLocalStorage } from './storage.ts';

const KEY = 'vexa.com.app.activeItemCode';

/** Remembers the item that the user works in, or that there is none. */
export function setActiveItemCode(code?: Code | null): void {
  logInfo(`setActiveItemCode:${code ?? ''}`);
  if (code) StoreLocalStorage.setItem(KEY, code);
  else StoreLocalStorage.removeItem(KEY);
  App.config.activeItemCode = code || undefined;
}

/** The stored code: after a start it is known before the settings have it. */
export function getActiveItemCode(): Code | undefined {
  return StoreLocalStorage.getItem(KEY);
}
