import { isSafeAddress } from '../../base/markup.ts';
import { Observable } from '../../base/observable.ts';
import { BackStates } from './back-states.ts';
import type {
  Device,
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
  private backStates?: BackStates;

  get info(): DeviceInfo {
    return { model: navigator.userAgent, version: '' };
  }

  whenReady(): Promise<void> {
    return Promise.resolve();
  }

  start(): void {
    if (this.started) return;
    this.started = true;
    this.backStates = new BackStates(() => this.fireEvent('backbutton'));
    window.addEventListener('offline', () => this.fireEvent('offline'));
    window.addEventListener('online', () => this.fireEvent('online'));
    document.addEventListener('visibilitychange', () => this.fireEvent(document.hidden ? 'pause' : 'resume'));
    document.addEventListener('keydown', (event) => {
      if (event.key !== 'Escape') return;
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

  openAddress(address: string): void {
    const link = document.createElement('a');
    link.href = address;
    if (!isSafeAddress(link.href)) return;
    if (link.protocol.startsWith('http')) link.target = '_blank';
    link.rel = 'noopener noreferrer';
    link.click();
  }

  openSystemSettings(): void {}

  minimize(): void {}

  setBackSteps(steps: number): void {
    this.backStates?.setSteps(steps);
  }

  hideSplashScreen(): void {}

  getPicture({ source }: PictureOptions): Promise<DevicePicture> {
    const input = document.createElement('input');
    input.type = 'file';
    input.accept = 'image/*';
    if (source === 'camera') input.capture = 'environment';
    return new Promise((resolve, reject) => {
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
