import { type Code, sameCode } from '../base/code.ts';
import { App } from './app.ts';
import { DeviceStorage, StoreLocalStorage } from './storage.ts';

const USER = 'vexa.com.app.uc';

/** Lasts as long as the tab, also when that is loaded again. */
const tab = new DeviceStorage(() => sessionStorage);

/**
 * Says who is logged in here. The next start goes by what the device keeps: while somebody stays logged in, whoever logs
 * in for once doesn't take his place there.
 */
export function keepUser(userCode: Code): void {
  tab.setItem(USER, userCode);
  if (App.config.autoLogin || !StoreLocalStorage.getItem('vexa.com.app.aid')) StoreLocalStorage.setItem(USER, userCode);
}

/** What the device keeps belongs to somebody who has logged in elsewhere in this browser. */
export function isSomebodyElseKept(): boolean {
  const [here, kept] = [tab.getItem(USER), StoreLocalStorage.getItem(USER)];
  return here !== undefined && kept !== undefined && !sameCode(here, kept);
}

export function forgetUserOfTab(): void {
  tab.removeItem(USER);
}
