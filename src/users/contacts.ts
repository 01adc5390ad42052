import { markup } from '../base/markup.ts';
import { dispatch, register } from '../base/registry.ts';
import { alert } from '../core/alert.ts';
import { buildSettings } from '../core/build-settings.ts';
import type { DeviceContact } from '../core/device/bridge.ts';
import { device } from '../core/device/device.ts';
import { logError, logInfo } from '../core/log.ts';
import { PermissionHelper } from '../core/permissions.ts';
import type { ContactAccount } from '../core/protocol.ts';
import { StoreLocalStorage } from '../core/storage.ts';
import { text, textMarkup } from '../core/texts.ts';
import { stores } from '../model/list-stores.ts';

declare module '../base/registry.ts' {
  interface Controllers {
    controllerContacts: typeof controllerContacts;
  }
}

type Outcome = (success: boolean) => void;

interface SyncOptions {
  /** Reads the device again, also when its contacts are known. */
  force?: boolean;
  /** Says nothing when the device refuses. */
  silent?: boolean;
  callback?: Outcome;
}

/** One of somebody's addresses in the contacts of the device. */
export interface ContactEntry {
  /** The same for all addresses of a contact. */
  id: number;
  name: string;
  email: string;
  /** Of the account with this address, if there is one. */
  userCode?: string;
  picture?: string;
}

/** What is known of the contacts; each list is missing until it was filled. */
export const contacts: { deviceContacts?: ContactEntry[]; serverContacts?: ContactAccount[] } = {};

const KEY = 'serverContacts';
const MOST_CONTACTS = 1000;

/** Reads the contacts of the device and learns from the service which of them have an account. */
const controllerContacts = {
  /** At every log-in: nothing of one user is left for the next. */
  initComponent(): void {
    contacts.deviceContacts = undefined;
    contacts.serverContacts = undefined;
    logInfo('Reading local storage...');
    const stored = StoreLocalStorage.getItem<unknown>(KEY);
    if (Array.isArray(stored)) contacts.serverContacts = stored;
    else if (stored !== undefined) StoreLocalStorage.removeItem(KEY);
  },

  sync({ force, silent, callback }: SyncOptions): void {
    logInfo('Synchronizing contacts...');
    const synchronize = (): void => askService((success) => callback?.(success));
    if (!force && contacts.deviceContacts) synchronize();
    else controllerContacts.load({ silent, callback: (loaded) => (loaded ? synchronize() : callback?.(false)) });
  },

  async load({ silent, callback }: Pick<SyncOptions, 'silent' | 'callback'>): Promise<void> {
    logInfo('Loading contacts...');
    let found: DeviceContact[];
    try {
      found = await device.getContacts();
    } catch {
      logInfo('no access to contacts possible');
      if (!silent) PermissionHelper.showPermissionDeniedMessage({ preset: 'contacts' });
      callback?.(false);
      return;
    }
    logInfo(`Found ${found.length} contacts.`);
    if (found.length > MOST_CONTACTS) {
      tellOfTooMany();
      callback?.(false);
      return;
    }
    contacts.deviceContacts = found.flatMap(readContact);
    showInStore();
    callback?.(true);
  },
};

function readContact({ displayName, name, emails }: DeviceContact, id: number): ContactEntry[] {
  if (!name?.givenName && !name?.familyName) return [];
  const fullName = name.formatted || displayName || [name.givenName, name.familyName].filter(Boolean).join(' ');
  return (emails ?? []).flatMap(({ value: email }) => (email ? findAccount({ id, name: fullName, email }) : []));
}

/** Without an account, what was known of one stays. */
function findAccount(entry: ContactEntry): ContactEntry {
  const account = contacts.serverContacts?.find(({ email }) => email === entry.email);
  if (!account) return entry;
  return { ...entry, userCode: String(account.userCode), picture: account.picture ?? undefined };
}

function askService(callback: Outcome): void {
  const known = (contacts.deviceContacts ?? []).map(({ email, name }) => ({ email, name }));
  dispatch({
    controller: 'controllerApp',
    action: 'send',
    url: 'contacts',
    params: { action: 'sync', contacts: JSON.stringify(known) },
    callbackFunction: ({ success, object }) => {
      if (success && Array.isArray(object)) {
        contacts.serverContacts = object as ContactAccount[];
        contacts.deviceContacts = contacts.deviceContacts?.map(findAccount);
        showInStore();
        StoreLocalStorage.setItem(KEY, object);
      } else {
        logError('Try to get app contacts from server failed.');
      }
      callback(success);
    },
  });
}

/** The list of those who can be invited has copies of its own. */
export function showInStore(): void {
  stores.contacts.loadRecords(
    (contacts.deviceContacts ?? []).map((entry) => ({ ...entry, sortAndGroupBy: entry.name.toLocaleUpperCase() })),
  );
}

function tellOfTooMany(): void {
  const { publicWebAddress, contactPage } = buildSettings;
  const page = 'contact?reason=kvb&subject=tooManyContacts#contact-form';
  const address = publicWebAddress ? new URL(page, publicWebAddress) : new URL(contactPage);
  const link = markup`<a href="${address.href}" target="_blank" rel="noopener noreferrer">${address.host || address.pathname}</a>`;
  alert({ ui: 'decline', title: text('contacts.tooMany.title'), msg: textMarkup('contacts.tooMany.text', [link]) });
}

register('controllerContacts', controllerContacts);
