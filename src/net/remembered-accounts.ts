import { device } from '../core/device/device.ts';
import { StoreLocalStorage } from '../core/storage.ts';

const ACCOUNTS = 'vexa.com.app.ac';

export interface RememberedAccount {
  authBy?: number | string;
  /** Logs in without the password. Only a phone keeps it here: somebody else may use the browser after a log-out. */
  aid?: string;
  uid: string;
}

export function getAccounts(): RememberedAccount[] {
  const accounts = StoreLocalStorage.getItem<RememberedAccount[]>(ACCOUNTS);
  return Array.isArray(accounts) ? accounts : [];
}

export function forgetAccount(uid?: string): void {
  const accounts = getAccounts();
  const index = accounts.findIndex((account) => account.uid === uid);
  if (index >= 0) accounts.splice(index, 1);
  storeAccounts(accounts);
}

export function storeAccounts(accounts: RememberedAccount[]): void {
  const kept = device.deviceReady ? accounts : accounts.map(({ aid: _key, ...account }) => account);
  if (kept.length > 0) StoreLocalStorage.setItem(ACCOUNTS, kept);
  else StoreLocalStorage.removeItem(ACCOUNTS);
}

/** The log-in survives the end of the page, and the account is offered after a log-out. */
export function addAccount({ authBy, aid, uid }: RememberedAccount): void {
  StoreLocalStorage.setItem('vexa.com.app.authBy', authBy);
  StoreLocalStorage.setItem('vexa.com.app.aid', aid);
  StoreLocalStorage.setItem('vexa.com.app.uid', uid);
  StoreLocalStorage.setItem('vexa.com.app.aidEcrypt', true);
  const accounts = getAccounts();
  const known = accounts.find((account) => account.uid === uid);
  if (known) Object.assign(known, { authBy, aid });
  else accounts.push({ authBy, aid, uid });
  storeAccounts(accounts);
}
