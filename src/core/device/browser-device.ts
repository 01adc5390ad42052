/*
 * Implements the Device interface with what a web page can do, such as opening links, copying
 * text, keeping the screen on and picking files. Browser events reach listeners only once start
 * has run: it passes them on through fireEvent, and both BackStates and the Escape key end in the
 * same backbutton event. Services without a counterpart do nothing, answer with something empty or
 * reject.
 */
import { isSafeAddress } from '../../base/markup.ts';
import { Observable } from '../../base/observable.ts';
import { getStartOptions } from '../local-config.ts';
import { BackStates } from './back-states.ts';
import type {
  Device,
  DeviceContact,
  DeviceEvents,
  DeviceInfo,
  DevicePicture,
  FileTransfer,
  NativeAudio,
  PictureOptions,
  PlayingSound,
  PushService,
  StatusBar,
} from './bridge.ts';

const nothing = (): void => {};
/**
 * Makes its rejection when called: one shared promise would be rejected at load, before anybody
 * could handle it.
 */
const notInBrowsers = (): Promise<never> => Promise.reject(new Error('Only a phone can do this.'));

/** How long a field or a dialog has to take the Escape key for itself. */
const ESCAPE_DELAY = 50;

/** A browser does what it can of a phone's services; the others do nothing here. */
export class BrowserDevice extends Observable<DeviceEvents> implements Device {
  readonly deviceReady = false;
  readonly statusBar: StatusBar = { show: nothing, hide: nothing, setColor: nothing };
  readonly nativeAudio: NativeAudio = {
    preloadSimple: notInBrowsers,
    preloadComplex: notInBrowsers,
    play: nothing,
    stop: nothing,
    unload: nothing,
    setVolume: nothing,
  };
  private started = false;
  /**
   * Missing until start, so steps that are set earlier are dropped.
   */
  private backStates?: BackStates;

  get info(): DeviceInfo {
    return { model: navigator.userAgent, version: '' };
  }

  whenReady(): Promise<void> {
    return Promise.resolve();
  }

  start(): void {
    // Without this a second call would add the listeners again, and events would be fired twice.
    if (this.started) return;
    this.started = true;
    this.backStates = new BackStates(() => this.fireEvent('backbutton'));
    window.addEventListener('offline', () => this.fireEvent('offline'));
    window.addEventListener('online', () => this.fireEvent('online'));
    document.addEventListener('visibilitychange', () => this.fireEvent(document.hidden ? 'pause' : 'resume'));
    document.addEventListener('keydown', (event) => {
      if (event.key !== 'Escape') return;
      // The decision waits 50 ms, since listeners that run after this one may still call
      // preventDefault; the event keeps that mark after its dispatch.
      setTimeout(() => {
        if (!event.defaultPrevented) this.fireEvent('backbutton');
      }, ESCAPE_DELAY);
    });
  }

  getLanguage(): Promise<string> {
    return Promise.resolve(navigator.languages[0] ?? navigator.language);
  }

  isActiveInBackground(): boolean {
    return false;
  }

  openAddress(address: string | Promise<string | undefined>): void {
    if (typeof address !== 'string') {
      openWhenKnown(address);
      return;
    }
    const link = document.createElement('a');
    link.href = address;
    // Read back from the link, the address is resolved to its full form, so the check sees what a
    // click would open.
    if (!isSafeAddress(link.href)) return;
    // Only http and https get a window of their own; a mailto address might leave an empty one
    // behind.
    if (link.protocol.startsWith('http')) link.target = '_blank';
    link.rel = 'noopener noreferrer';
    link.click();
  }

  /** Pages without a secure connection have only the old way. */
  async copyText(text: string): Promise<void> {
    if (navigator.clipboard) {
      await navigator.clipboard.writeText(text);
      return;
    }
    const copy = (event: ClipboardEvent): void => {
      event.preventDefault();
      event.clipboardData?.setData('text/plain', text);
    };
    // execCommand fires the copy event before it returns, and the listener puts the text in place
    // of the selection. Where no event came, the listener has to be removed, or it would replace
    // the user's next copy.
    document.addEventListener('copy', copy, { once: true });
    const isCopied = document.execCommand('copy');
    document.removeEventListener('copy', copy);
    if (!isCopied) throw new Error('The browser allows no copy.');
  }

  /** A browser has no address book. Developers get one, so that there is something to see. */
  async getContacts(): Promise<DeviceContact[]> {
    return getStartOptions().dev ? (await import('./developer-contacts.ts')).developerContacts : [];
  }

  openSystemSettings(): void {}

  minimize(): void {}

  setBackSteps(steps: number, isFirstScreen: boolean): void {
    this.backStates?.setSteps(steps, isFirstScreen);
  }

  hideSplashScreen(): void {}

  /** Browsers forget it whenever the page is hidden, and some allow it only while the battery is full enough. */
  keepAwake(): () => void {
    // Holds the promise, not the lock, so that the function returned below can also release one
    // that is still being granted. A refusal becomes undefined.
    let lock: Promise<WakeLockSentinel | undefined> | undefined;
    const request = (): void => {
      if (!document.hidden) lock = navigator.wakeLock?.request('screen').catch(() => undefined);
    };
    document.addEventListener('visibilitychange', request);
    request();
    return () => {
      document.removeEventListener('visibilitychange', request);
      lock?.then((held) => held?.release());
    };
  }

  getPicture({ source }: PictureOptions): Promise<DevicePicture> {
    const input = document.createElement('input');
    input.type = 'file';
    input.accept = 'image/*';
    if (source === 'camera') input.capture = 'environment';
    return new Promise((resolve, reject) => {
      // Without this answer to a closed dialog the promise would stay open, and
      // DeviceController.getPhoto would go on showing its wait.
      const cancel = (): void => reject(new Error('No picture was chosen.'));
      input.addEventListener('cancel', cancel);
      input.addEventListener('change', () => {
        const file = input.files?.[0];
        if (file) resolve({ file, source: URL.createObjectURL(file) });
        else cancel();
      });
      input.click();
    });
  }

  /** A browser has the files themselves, and sends them as any other request. */
  uploadFile(): FileTransfer {
    return { response: notInBrowsers(), abort: nothing };
  }

  getPosition(options: PositionOptions): Promise<GeolocationPosition> {
    return new Promise((resolve, reject) => {
      if (navigator.geolocation) navigator.geolocation.getCurrentPosition(resolve, reject, options);
      else reject(new Error('This browser knows no position.'));
    });
  }

  watchAcceleration(): () => void {
    return nothing;
  }

  initPush(): PushService {
    return { on: nothing };
  }

  setBadgeNumber(): Promise<void> {
    return Promise.resolve();
  }

  playMedia(): PlayingSound {
    return { stop: nothing, setVolume: nothing };
  }
}

/** Browsers open a window only within the tap: it comes empty, and without a way back to this page. */
async function openWhenKnown(address: Promise<string | undefined>): Promise<void> {
  // Has to run before the first await, while the tap still counts. With the noopener feature open
  // would return null, so the tie is cut by hand afterwards.
  const page = window.open('', '_blank');
  if (page) page.opener = null;
  // Nobody awaits this function, so a failed address becomes none here; like an unsafe one, it
  // closes the empty window.
  const known = await address.catch(() => undefined);
  if (page && known && isSafeAddress(known)) page.location.href = known;
  else page?.close();
}
