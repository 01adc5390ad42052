import { type Code, sameCode } from '../base/code.ts';
import { App, type AppStatus } from './app.ts';
import { DeviceStorage, StoreLocalStorage } from './storage.ts';

/*
 * Who is logged in, for the next start. The device keeps whoever stays logged in, with his key. A log-in for once is its
 * tab's alone: whoever opens the page next at this computer doesn't get into that account, and doesn't end it either.
 */

const PREFIX = 'vexa.com.app.';
const USER = `${PREFIX}uc`;
const STATUS = `${PREFIX}status`;
const KEY = `${PREFIX}aid`;
const ADDRESS = `${PREFIX}uid`;

/** Lasts as long as the tab, also when that is loaded again. */
const tab = new DeviceStorage(() => sessionStorage);

/** Nobody else stays logged in. A log-in that came with the page's address has its key on the device alone. */
export function isNextStartOurs(): boolean {
  const kept = StoreLocalStorage.getItem(KEY);
  return kept === undefined || kept === App.config.aid || App.config.autoLoginExternal === true;
}

export function keepUser(userCode: Code): void {
  tab.setItem(USER, userCode);
  if (isNextStartOurs()) StoreLocalStorage.setItem(USER, userCode);
}

export function keepStatus(status: AppStatus): void {
  const isOurs = isNextStartOurs();
  if (isOurs) StoreLocalStorage.setItem(STATUS, status);
  for (const name of [USER, STATUS, KEY, ADDRESS]) tab.removeItem(name);
  // A sign-up that waits for its code outlives its tab, unless somebody else stays logged in.
  if (status >= (isOurs ? 2 : 1)) tab.setItem(STATUS, status);
  if (status >= 2) tab.setItem(USER, App.config.myUserCode);
  // A reload ends a log-in for once, but not before a new user has given his name.
  if (status === 11) {
    tab.setItem(KEY, App.config.aid);
    tab.setItem(ADDRESS, App.config.uid);
  }
}

/** What the device keeps belongs to another user, who has logged in elsewhere in this browser. */
export function isSomebodyElseKept(): boolean {
  const kept = StoreLocalStorage.getItem(KEY);
  const isOurs = kept === App.config.aid || sameCode(StoreLocalStorage.getItem(USER), App.config.myUserCode);
  return kept !== undefined && !isOurs;
}

/** Reads what a start goes by, "uc", "status", "aid" and so on: from the tab, unless its user stays logged in. */
export function getLogInReader(): (name: string) => string | undefined {
  const isSameUser = sameCode(tab.getItem(USER), StoreLocalStorage.getItem(USER));
  const isStaying = isSameUser && StoreLocalStorage.getItem(KEY) !== undefined;
  const store = tab.getItem(STATUS) === undefined || isStaying ? StoreLocalStorage : tab;
  return (name) => store.getItem(PREFIX + name);
}
