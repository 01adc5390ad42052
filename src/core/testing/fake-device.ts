/*
 * Plays the phone behind the `Device` interface, so that client code can run in a test without
 * one. Many calls end in `note`, which appends the name and the arguments to `calls`. Answers are
 * read from the public fields at the moment of the call, so a test sets them beforehand. The other
 * way round, the listeners given to `initPush` and `watchAcceleration` are kept, and
 * `registerPush`, `notify` and `tilt` call them synchronously; one that is added later misses what
 * was fired before.
 */
import { Observable } from '../../base/observable.ts';
import type {
  Acceleration,
  Device,
  DeviceContact,
  DeviceEvents,
  DevicePicture,
  FileTransfer,
  FileUpload,
  NativeAudio,
  OnError,
  PictureOptions,
  PlayingSound,
  PushOptions,
  PushService,
  StatusBar,
} from '../device/bridge.ts';

/**
 * A phone for tests. It remembers what the client did to it, answers what the test has put into its fields, and the
 * test fires its events: `fireEvent('backbutton')`, `registerPush('token')`, `tilt(9)`.
 */
export class FakeDevice extends Observable<DeviceEvents> implements Device {
  deviceReady = true;
  info = { name: 'Test phone', model: 'T1', version: '17.1' };
  language = 'en-GB';
  activeInBackground = false;
  /** Missing: the user refuses. */
  contacts?: DeviceContact[];
  /** Missing: the user cancels. */
  picture?: DevicePicture;
  /** A number is the code of an error; 1: the user refuses. */
  position: { latitude: number; longitude: number } | number = 2;
  /**
   * Uploads share this promise until a test puts in another: a rejected one for a failure, a
   * pending one for an upload that is still running.
   */
  uploadAnswer: Promise<string> = Promise.resolve('{"success":true}');

  /** What the client asked the phone to do, in order. */
  readonly calls: [name: string, ...args: unknown[]][] = [];
  badge?: number;
  pushOptions?: PushOptions;

  /**
   * Keeps state instead of noting calls: `isVisible` is undefined until `show` or `hide` has run.
   */
  readonly statusBar: StatusBar & { color?: string } = {
    show: () => {
      this.statusBar.isVisible = true;
    },
    hide: () => {
      this.statusBar.isVisible = false;
    },
    setColor: (color) => {
      this.statusBar.color = color;
    },
  };

  /**
   * The returned function notes `letSleep` at each call, so a double release shows in `calls`.
   */
  keepAwake(): () => void {
    this.note('keepAwake');
    return () => this.note('letSleep');
  }

  readonly nativeAudio: NativeAudio = {
    preloadSimple: async (...args) => this.note('preloadSimple', ...args),
    preloadComplex: async (...args) => this.note('preloadComplex', ...args),
    play: (id) => this.note('play', id),
    stop: (id) => this.note('stop', id),
    unload: (id) => this.note('unload', id),
    setVolume: (id, volume) => this.note('setVolume', id, volume),
  };

  /**
   * Pairs, not a map: an event may have several listeners, called in the order of `on`.
   */
  private pushListeners: [event: string, listener: (data: never) => void][] = [];
  /**
   * A set holds the same function once, so stopping one of two watches that share it ends both.
   */
  private readings = new Set<(reading: Acceleration) => void>();

  /** The push service knows the phone by this token now. */
  registerPush(registrationId: string): void {
    this.firePush('registration', { registrationId });
  }

  notify(notification: object = {}): void {
    this.firePush('notification', notification);
  }

  /** A reading of the motion sensor: the acceleration to the side. */
  tilt(x: number): void {
    // A listener may end its own watch while it is called, since a Set allows deleting during the
    // loop.
    for (const read of this.readings) read({ x });
  }

  whenReady(): Promise<void> {
    return Promise.resolve();
  }

  start(): void {
    this.note('start');
  }

  getLanguage(): Promise<string> {
    return Promise.resolve(this.language);
  }

  isActiveInBackground(): boolean {
    return this.activeInBackground;
  }

  async openAddress(address: string | Promise<string | undefined>): Promise<void> {
    // A string is noted at once, a promised address only when it resolves, perhaps behind later
    // calls. If the promise rejects, nothing is noted and the caller gets the rejection.
    this.note('openAddress', typeof address === 'string' ? address : await address);
  }

  async copyText(text: string): Promise<void> {
    this.note('copyText', text);
  }

  getContacts(): Promise<DeviceContact[]> {
    // An empty list still counts as consent, from a user without contacts.
    return this.contacts ? Promise.resolve(this.contacts) : Promise.reject(new Error('The user refuses.'));
  }

  openSystemSettings(): void {
    this.note('openSystemSettings');
  }

  minimize(): void {
    this.note('minimize');
  }

  hideSplashScreen(): void {
    this.note('hideSplashScreen');
  }

  getPicture(options: PictureOptions): Promise<DevicePicture> {
    this.note('getPicture', options);
    return this.picture ? Promise.resolve(this.picture) : Promise.reject(new Error('No picture was taken.'));
  }

  uploadFile(upload: FileUpload): FileTransfer {
    this.note('uploadFile', upload);
    // `abort` only leaves its note; `response` neither rejects nor changes through it.
    return { response: this.uploadAnswer, abort: () => this.note('abortUpload') };
  }

  getPosition(options: PositionOptions): Promise<GeolocationPosition> {
    this.note('getPosition', options);
    // The rejection is a bare object, not an Error: the default 2 arrives as `{ code: 2 }`.
    if (typeof this.position === 'number') return Promise.reject({ code: this.position });
    return Promise.resolve({ coords: { accuracy: 10, ...this.position }, timestamp: 0 } as GeolocationPosition);
  }

  watchAcceleration(interval: number, onReading: (reading: Acceleration) => void): () => void {
    this.note('watchAcceleration', interval);
    this.readings.add(onReading);
    return () => this.readings.delete(onReading);
  }

  initPush(options: PushOptions): PushService {
    // A second call replaces the options, but listeners of the first stay and are still called.
    this.pushOptions = options;
    return {
      on: (event, listener) => {
        this.pushListeners.push([event, listener]);
      },
    };
  }

  async setBadgeNumber(count: number): Promise<void> {
    this.badge = count;
  }

  playMedia(path: string, _onEnd: () => void, _onError: OnError): PlayingSound {
    this.note('playMedia', path);
    // Neither callback is ever called, so a sound doesn't end by itself, and a change of volume
    // leaves no trace.
    return { stop: () => this.note('stopMedia', path), setVolume: () => {} };
  }

  private firePush(event: string, data: object): void {
    for (const [name, listener] of this.pushListeners) {
      if (name === event) listener(data as never);
    }
  }

  private note(name: string, ...args: unknown[]): void {
    this.calls.push([name, ...args]);
  }
}
