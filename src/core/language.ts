import { logDebug } from './log.ts';
import { StoreLocalStorage } from './storage.ts';
import { AppRes, type Language } from './texts.ts';

const KEY = 'vexa.com.app.language';

/** Takes the texts that the service has sent, and keeps them for the next start. */
export function setAppLanguage(language: Language): void {
  StoreLocalStorage.setItem(KEY, language);
  useLanguage(language);
}

/** Takes the texts of the last run; answers their version. */
export function loadLang(): Language['version'] | undefined {
  logDebug(`Reading local storage: ${KEY}`);
  const language = StoreLocalStorage.getItem<Language>(KEY);
  logDebug(`Reading local storage done: ${KEY}: `, language);
  if (language) useLanguage(language);
  return language?.version;
}

/** The page says which language it speaks: screen readers and hyphenation go by it, and no browser offers to translate. */
function useLanguage(language: Language): void {
  AppRes.load(language);
  document.documentElement.lang = AppRes.getLang() ?? '';
}
