/** The phone as the client sees it. In a browser `BrowserDevice` stands in for it, in tests `FakeDevice`. */
export interface Device {
  /** The client runs in the phone's app and can use the phone. Never true in a browser. */
  readonly deviceReady: boolean;
  /** Done when `deviceReady` has its final value. */
  whenReady(): Promise<void>;
  /** Begins to report what happens to the client. */
  start(): void;
  /** Answers the function that takes the listener away again. */
  addListener<K extends keyof DeviceEvents>(name: K, listener: (...args: DeviceEvents[K]) => void): () => void;

  readonly info: DeviceInfo;
  /** The user's first language, "de-DE". */
  getLanguage(): Promise<string>;
  /** The app goes on working while another one is shown. */
  isActiveInBackground(): boolean;

  /** Opens an address outside the client. For one that is still to come, it is called at once, within the tap. */
  openAddress(address: string | Promise<string | undefined>): void;
  /** Fails where the user or the browser doesn't allow it: browsers want a tap shortly before. */
  copyText(text: string): Promise<void>;
  /** The address book. Fails when the user refuses. */
  getContacts(): Promise<DeviceContact[]>;
  /** The phone's own question how the user likes the app. Only some phones have one. */
  askForReview?(listener: (report: 'shown' | 'dismissed') => void, onError: OnError): void;
  /** The page of the phone's settings that belongs to the app. */
  openSystemSettings(): void;
  minimize(): void;
  /** How often "backbutton" has something to do. A phone's own button needs no telling. */
  setBackSteps?(steps: number, isFirstScreen: boolean): void;
  hideSplashScreen(): void;
  /** The screen doesn't go dark until what it answers is called. */
  keepAwake?(): () => void;
  readonly statusBar: StatusBar;

  /** Fails when the user takes or chooses no picture. */
  getPicture(options: PictureOptions): Promise<DevicePicture>;
  /** Sends a file of the phone, not a part at a time. Its result is the text of the answer. */
  uploadFile(upload: FileUpload): FileTransfer;
  /** Fails with the browser's own error; its code 1 is a refusal by the user. */
  getPosition(options: PositionOptions): Promise<GeolocationPosition>;
  /**
   * Tells where the phone is, also while another app is shown: as long as it is started, the client works on in the
   * background. Browsers have none.
   */
  createPositionSource?(options: PositionSourceOptions, listener: PositionListener): PositionSource;
  /** Reads the motion sensor again and again; answers what ends that. */
  watchAcceleration(interval: number, onReading: (reading: Acceleration) => void, onError: OnError): () => void;

  initPush(options: PushOptions): PushService;
  /** The number on the app's icon. */
  setBadgeNumber(count: number): Promise<void>;

  /** Plays a file once; nothing sounds while the screen is locked. */
  playMedia(path: string, onEnd: () => void, onError: OnError): PlayingSound;
  readonly nativeAudio: NativeAudio;
}

export interface DeviceEvents {
  pause: [];
  resume: [];
  online: [];
  offline: [];
  backbutton: [];
  menubutton: [];
  /** A link to the service has opened the app. */
  universalLink: [event: { url: string }];
}

export type OnError = (error: unknown) => void;

export interface DeviceInfo {
  name?: string;
  model: string;
  /** Of the operating system. */
  version: string;
}

export interface StatusBar {
  /** Unknown until the bar was shown or hidden for the first time. */
  isVisible?: boolean;
  /** The client begins below the bar. */
  show(): void;
  hide(): void;
  setColor(color: string): void;
}

export type PictureSource = 'camera' | 'photoLibrary';

export interface PictureOptions {
  source: PictureSource;
  /** Per cent. */
  quality: number;
  width: number;
  height: number;
}

export interface DevicePicture {
  file: File;
  /** The file's address on the device. */
  source: string;
}

export interface FileUpload {
  /** The file's address on the device. */
  source: string;
  /** Where it goes. */
  address: string;
  fileField: string;
  mimeType: string;
  params: Record<string, unknown>;
  onProgress?(progress: { loaded: number; total: number }): void;
}

export interface FileTransfer {
  readonly response: Promise<string>;
  abort(): void;
}

/** Somebody in the address book, as phones describe him. */
export interface DeviceContact {
  displayName?: string | null;
  name?: { formatted?: string; givenName?: string; familyName?: string } | null;
  emails?: { value: string }[] | null;
}

export interface Acceleration {
  /** Sideways, in m/s². */
  x: number;
}

export interface PositionSourceOptions {
  /** Metres */
  desiredAccuracy: number;
  /** Metres from one position to the next. */
  distanceFilter: number;
  /** Milliseconds */
  interval: number;
  /** Of the notice that the phone shows meanwhile. */
  notificationTitle: string;
  notificationText: string;
}

export interface PositionListener {
  onPosition: (position: { latitude: number; longitude: number; accuracy: number }) => void;
  onError: OnError;
}

export interface PositionSource {
  start(): void;
  stop(): void;
}

export interface PushOptions {
  android: { senderID: string; vibrate: boolean; sound: boolean };
  ios: { alert: boolean; badge: boolean; sound: boolean };
}

export interface PushService {
  on(event: 'registration', listener: (registration: { registrationId: string }) => void): void;
  on(event: 'notification', listener: (notification: unknown) => void): void;
}

/** What plays, for as long as it does. */
export interface PlayingSound {
  stop(): void;
  /** 0 to 1 */
  setVolume(volume: number): void;
  /** Lets it begin after all: browsers refuse to before the user has touched the page. */
  play?(): void;
}

/** Sounds that are loaded first and then known by their id. */
export interface NativeAudio {
  /** For short effects. */
  preloadSimple(id: string, path: string): Promise<void>;
  preloadComplex(id: string, path: string, volume: number, voices: number): Promise<void>;
  play(id: string): void;
  stop(id: string): void;
  unload(id: string): void;
  setVolume(id: string, volume: number): void;
}
