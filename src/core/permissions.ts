import { dispatch } from '../base/registry.ts';
import { alert, takeAnswer } from './alert.ts';
import { device } from './device/device.ts';
import type { MessageButton } from './instruction-message.ts';
import { StoreLocalStorage } from './storage.ts';
import { text, textMarkup } from './texts.ts';

const KEY = 'vexa.com.app.config.devicePermission';
/** The code of a refusal among the errors of a position. */
const REFUSED = 1;

/** What came of the client's own questions; missing while it hasn't asked. */
export interface Permissions {
  geo?: boolean;
  contacts?: boolean;
}

/** With the position, where it was read to find out. */
type Outcome = (granted: boolean, found?: GeolocationPosition) => void;

export interface LocationPermissionOptions {
  /** false: neither a question nor a request, only what is known. */
  alert?: boolean;
  callback?: Outcome;
  /** Calls back also when the permission had been given before. */
  callCallbackOnTrue?: boolean;
}

/** Explains why the client needs the position or the contacts before the phone asks, and remembers the answers. */
export const PermissionHelper = {
  getPermissions(): Permissions {
    return StoreLocalStorage.getItem<Permissions>(KEY) ?? {};
  },

  /** Answers true when the position may be read. Otherwise the callback tells what comes of asking. */
  handleLocationPermission(options: LocationPermissionOptions): boolean {
    const { callback = () => {}, callCallbackOnTrue } = options;
    const { geo } = PermissionHelper.getPermissions();
    if (geo) {
      if (callCallbackOnTrue) callback(true);
      return true;
    }
    if (options.alert === false) return false;
    if (geo === false) requestPosition(callback);
    else ask('location', () => requestPosition(callback), callback);
    return false;
  },

  /** Only a refusal counts as one: a phone that finds no position now may find one later. */
  rememberLocation(error?: unknown): boolean {
    const geo = (error as { code?: number } | undefined)?.code !== REFUSED;
    store({ geo });
    return geo;
  },

  /** Reads the contacts and sends them to the service; asks first unless that has worked before. */
  handleContactsPermission({ silent, callback }: { silent?: boolean; callback: Outcome }): void {
    const synchronize = (): void => {
      dispatch({
        controller: 'controllerContacts',
        action: 'sync',
        force: true,
        silent,
        callback: (success) => {
          store({ contacts: success });
          callback(success);
        },
      });
    };
    if (PermissionHelper.getPermissions().contacts) synchronize();
    else ask('contacts', synchronize, callback);
  },

  showPermissionDeniedMessage({ preset }: { preset: 'location' | 'contacts' }): void {
    const key = `alert.${preset === 'location' ? 'geolocation' : 'contacts'}.notAvailable`;
    const buttons: MessageButton[] = [
      { text: text('system.settings'), callback: () => device.openSystemSettings() },
      { text: 'OK' },
    ];
    dispatch({
      controller: 'controllerInstructions',
      action: 'showMessages',
      messages: [
        {
          title: { text: text(`${key}.title`), ui: 'decline' },
          text: textMarkup(`${key}.msg`),
          buttonConfig: device.deviceReady ? buttons : undefined,
        },
      ],
    });
  },
};

function ask(permission: 'location' | 'contacts', onYes: () => void, callback: Outcome): void {
  const { answer, onCreateCallback } = takeAnswer((isYes) => (isYes ? onYes() : callback(false)));
  alert({
    title: text(`permission.${permission}.title`),
    msg: textMarkup(`permission.${permission}.text`),
    onCreateCallback,
    returnFunction: { fn: (given) => answer(given === 'yes') },
  });
}

async function requestPosition(callback: Outcome): Promise<void> {
  const options = { maximumAge: 5000, timeout: 15_000, enableHighAccuracy: true };
  let error: unknown;
  const found = await device.getPosition(options).catch((reason) => {
    error = reason;
    return undefined;
  });
  const granted = PermissionHelper.rememberLocation(error);
  if (!granted) PermissionHelper.showPermissionDeniedMessage({ preset: 'location' });
  callback(granted, found);
}

function store(answer: Permissions): void {
  StoreLocalStorage.applyToItem<Permissions>(KEY, answer);
}
