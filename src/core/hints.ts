import { dispatch } from '../base/registry.ts';
import { App } from './app.ts';
import { StoreLocalStorage } from './storage.ts';
import { MandantConfig } from './tenant.ts';

const KEY = 'vexa.com.app.config.demo';

type ShownHints = Record<string, '1'>;

/**
 * Whether a once-only hint is to be skipped; asking marks it as shown. `force` true shows it once also to those who
 * have switched hints off, any other `force` only together with the client's version.
 */
export function getDemoConfig(key: string, version?: string, force?: unknown): boolean {
  const hintsOn = Number(App.config.userConfig?.demo) === 1;
  if (!force && (!MandantConfig.getConfigValue('hasHints') || !hintsOn)) return true;
  if (force && force !== true && !hintsOn && version !== App.config.clientVersion) return true;
  const wasShown = Boolean(StoreLocalStorage.getItem<ShownHints>(KEY)?.[key]);
  setDemoConfigRead(key);
  return wasShown;
}

export function setDemoConfigRead(key: string): void {
  StoreLocalStorage.applyToItem<ShownHints>(KEY, { [key]: '1' });
}

/** Switches the hints off for this user. Should they be switched on again, all of them are new. */
export function endTutorial(): void {
  dispatch({ controller: 'controllerProfile', action: 'setConfig', params: { config: 'demo', value: 0 } });
  StoreLocalStorage.removeItem(KEY);
}
