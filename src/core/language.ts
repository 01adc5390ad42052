import { logDebug } from './log.ts';
import { StoreLocalStorage } from './storage.ts';
import { AppRes, type Language } from './texts.ts';

const KEY = 'vexa.com.app.language';

/** Takes the texts that the service has sent, and keeps them for the next start. */
export function setAppLanguage(language: Language): void {
  StoreLocalStorage.setItem(KEY, language);
  AppRes.load(language);
}

/** Takes the texts of the last run; answers their version. */
export function loadLang(): Language['version'] | undefined {
  logDebug(`Reading local storage: ${KEY}`);
  const language = StoreLocalStorage.getItem<Language>(KEY);
  logDebug(`Reading local storage done: ${KEY}: `, language);
  if (language) AppRes.load(language);
  return language?.version;
}
