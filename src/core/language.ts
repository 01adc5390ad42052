import { isNextStartOurs } from './kept-log-in.ts';
import { logDebug } from './log.ts';
import type { Language } from './protocol.ts';
import { StoreLocalStorage } from './storage.ts';
import { AppRes } from './texts.ts';

const KEY = 'vexa.com.app.language';
/** What the page spoke before somebody logged in who has chosen another language. */
const OF_PAGE = 'vexa.com.app.language.page';

/**
 * Takes the texts of a log-in or a start. When they are in another language, the user has chosen it for his account:
 * after his log-out the page speaks its own again.
 */
export function borrowLanguage(language: Language): void {
  const isOther = AppRes.langCode !== undefined && AppRes.langCode !== language.langCode;
  if (isOther && isNextStartOurs() && !StoreLocalStorage.getItem(OF_PAGE)) {
    StoreLocalStorage.setItem(OF_PAGE, StoreLocalStorage.getItem(KEY));
  }
  setAppLanguage(language);
}

/** Takes the texts that the page speaks while nobody is logged in. */
export function giveLanguageBack(): void {
  const language = StoreLocalStorage.getItem<Language>(OF_PAGE);
  if (isNextStartOurs()) StoreLocalStorage.removeItem(OF_PAGE);
  if (language) setAppLanguage(language);
  else loadLang();
}

/** Takes the texts that the service has sent, and keeps them for the next start, unless that is somebody else's. */
export function setAppLanguage(language: Language): void {
  if (isNextStartOurs()) StoreLocalStorage.setItem(KEY, language);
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
