import { type Code, sameCode } from '../base/code.ts';
import { App, type AppStatus } from './app.ts';
import { DeviceStorage, StoreLocalStorage } from './storage.ts';

/*
 * Who is logged in, for the next start. The device keeps this of whoever stays logged in. Others may log in for once or
 * sign up beside him: that is kept by their tab, so that nobody ends up in somebody else's account.
 */

const PREFIX = 'vexa.com.app.';
const USER = `${PREFIX}uc`;
const STATUS = `${PREFIX}status`;

/** Lasts as long as the tab, also when that is loaded again. */
const tab = new DeviceStorage(() => sessionStorage);

/** Nobody else stays logged in. A log-in that came with the page's address has its key on the device alone. */
export function isNextStartOurs(): boolean {
  const kept = StoreLocalStorage.getItem(`${PREFIX}aid`);
  return kept === undefined || kept === App.config.aid || App.config.autoLoginExternal === true;
}

export function keepUser(userCode: Code): void {
  tab.setItem(USER, userCode);
  if (isNextStartOurs()) StoreLocalStorage.setItem(USER, userCode);
}

export function keepStatus(status: AppStatus): void {
  tab.removeItem(STATUS);
  (isNextStartOurs() ? StoreLocalStorage : tab).setItem(STATUS, status);
}

/** What the device keeps belongs to somebody who has logged in elsewhere in this browser. */
export function isSomebodyElseKept(): boolean {
  const [here, kept] = [tab.getItem(USER), StoreLocalStorage.getItem(USER)];
  return here !== undefined && kept !== undefined && !sameCode(here, kept);
}

/** Reads what a start goes by: "uc", "status", "aid" and so on. */
export function getLogInReader(): (name: string) => string | undefined {
  const store = tab.getItem(STATUS) !== undefined || isSomebodyElseKept() ? tab : StoreLocalStorage;
  return (name) => store.getItem(PREFIX + name);
}
