import type { Code } from '../base/code.ts';
import { Observable } from '../base/observable.ts';
import { buildSettings } from './build-settings.ts';
import type { DateFormats } from './date-format.ts';
import type { Tenant, UserConfig } from './protocol.ts';

/** 0 logged out, 1 waits for the confirmation code, 2 logged in, 11 logged in without a profile yet. */
export type AppStatus = 0 | 1 | 2 | 11;

export interface LatLng {
  lat: number;
  lng: number;
}

/** Developer switches, kept on the device and preset by the page. */
export interface StartOptions {
  holdOnStartup?: boolean;
  offline?: boolean;
  randomGeo?: boolean;
  resetPermission?: boolean;
  dev?: boolean;
  /** The lowest log level that the console shows; without a number it shows none. */
  debug?: number;
  logTracking?: boolean;
  serverLocalhost?: boolean;
  offlinestore?: boolean;
}

/** What a hosting page may set before the client loads. It wins over the defaults. */
export interface PageConfig extends StartOptions {
  server?: string;
  secure?: boolean;
  serverRelativPath?: boolean;
  clientVersion?: string;
  serverVersion?: string;
  resourcePath?: string;
  workers?: boolean;
  feedbackService?: boolean;
  /** false switches the periodic synchronisation off, whatever the service says. */
  synchronizeIntervall?: false;
  client?: 'web';
  offlineStore?: boolean;
  /** Takes the place of the detected kind of device. */
  formFactor?: 'phone' | 'tablet' | 'desktop';
}

export interface PageTenant extends Tenant {
  displayText?: { title?: string };
  bgImages?: unknown[];
}

/** The page's namespace `vexa`. */
export interface PageNamespace {
  config: PageConfig;
  /** A beta build: tagged, and its resources are never taken from a cache. */
  beta?: boolean;
  /** A tenant that the page presets; afterwards the one whose resources are loaded. */
  mandant?: PageTenant;
}

declare global {
  var vexa: Partial<PageNamespace> | undefined;
}

export const page = openPageNamespace();

function openPageNamespace(): PageNamespace {
  const namespace = globalThis.vexa ?? {};
  namespace.config ??= {};
  globalThis.vexa = namespace;
  return namespace as PageNamespace;
}

/** Colours that code sets directly. */
const theme = {
  colorRedStrong: '#f84b1c',
  colorRedStrongBackground: '#c54f30',
  colorGreenStrong: '#74d061',
  colorOrangeStrong: '#ffc107',
  colorDarkGrayLight: '#8e8e92',
  colorDarkGrayStrong: '#2e2e2e',
  colorDarkGrayStrongBackground: '#3d3d3d',
  colorLightGray: '#929292',
  colorNotes: '#da70d6',
  colorCosts: '#e9967a',
  colorLocation: '#6495ed',
  colorBooking: '#5f9ea0',
};

/** Everything that parts of the client ask about the client. */
export interface ClientSettings extends DateFormats {
  server: string;
  secure: boolean;
  /** Addresses are relative to the page's host. */
  serverRelativPath: boolean;
  client?: 'web';
  clientVersion: string;
  clientBuild: string;
  /** The version of the service's interface, a part of its addresses. */
  serverVersion: string;
  resourcePath: string;
  /** Folder of the current tenant's resources. */
  resourcePathMandant: string;
  previewAccountEmails: string[];

  appStatus: AppStatus;
  /** The first screen has been chosen; it stays so for the life of the page. */
  firstScreenChosen: boolean;
  hasConnection: boolean;
  pausing: boolean;
  /** When the running configuration or resume request began. */
  resuming: number | false;
  connectionLostDelay: number;

  /** The credential of this log-in. */
  aid?: string;
  /** What the user logs in with. */
  uid?: string;
  aidEcrypt?: boolean;
  authenticateBy?: number;
  /** The log-in is remembered. */
  autoLogin?: boolean;
  /** The log-in came with the page's address. */
  autoLoginExternal?: boolean;
  facebookLogin: boolean;
  myUserCode?: Code;
  userConfig?: UserConfig;
  /** The user administers the service. */
  superUser: boolean;
  activeItemCode?: Code;

  debug: number;
  loggingActivated: boolean;
  loggingLimit: number;
  lastError?: string;
  /** Errors are reported to the service. */
  feedbackService: boolean;
  /** Usage is reported to the service. */
  tracking: boolean;
  workers: boolean;
  sound: boolean;

  view: {
    /** Screens are destroyed when they are left. */
    destroy: boolean;
    showRendered: boolean;
    /** Milliseconds between a wait mask and its request. */
    waitForWaitScreen: number;
    toolbarDocked: 'top';
    /** A blocking message is on display. */
    messagesDisplayed: boolean;
  };
  theme: typeof theme;

  /** Milliseconds between two synchronisations; false: never. */
  synchronizeIntervall?: number | false;
  synchronizeChatIntervall: number;

  /** "app||phone||Android", "desktop||Windows" */
  deviceType: string;
  appOS: 'noApp' | 'iOS' | 'Android';

  /** The device's own patterns. */
  formatDateAuto: string;
  formatTimeAuto: string;
  /** "de-de" */
  locale: string;
  /** The language tag that numbers are written by, "de-DE". */
  localIdentifier: string;
  localDecimalSeperator: string;
  /** Device clock minus service clock, in milliseconds. */
  serverTimeDiff: number;

  publicItemsNeedApproval?: number;
  publicSearchLimitPublicItems?: number;
  promotion: { promotionLimit?: number };
  facebookAppID?: string;
  facebookPermissions?: string;
  facebookPostPermissions?: string;

  /** A default position for maps. */
  spot?: LatLng;
  myPosition?: LatLng;
  /** Where the user is; empty when the look-up found no country. */
  myLocation?: { country?: { countryName: string; countryNameShort: string } };
  randomGeoLatestPoint?: LatLng;
  locationTracking: {
    positionMinTrashold?: number;
    positionAccuracyTrashold?: number;
    maxInitializeAccuratePositionRequests?: number;
    trackingPositionInterval?: number;
    submittingPositionInterval?: number;
  };
  itemTracking: { isTrackingActive?: boolean };
}

/** The settings before the service and the user have said anything. */
function defaultSettings(preset: PageConfig): ClientSettings {
  const server = preset.server ?? buildSettings.server;
  const serverRelativPath = preset.serverRelativPath ?? server === '';
  const resourcePath = preset.resourcePath ?? 'res/';
  return {
    server,
    secure: preset.secure !== false,
    serverRelativPath,
    client: preset.client ?? (serverRelativPath ? 'web' : undefined),
    clientVersion: preset.clientVersion ?? '3.1',
    clientBuild: '3.1.020',
    serverVersion: preset.serverVersion ?? '1.8',
    resourcePath,
    resourcePathMandant: resourcePath,
    previewAccountEmails: buildSettings.previewAccountEmails,
    appStatus: 0,
    firstScreenChosen: false,
    hasConnection: globalThis.navigator?.onLine !== false || (serverRelativPath && isOnThisMachine()),
    pausing: false,
    resuming: false,
    connectionLostDelay: 5000,
    facebookLogin: false,
    superUser: false,
    debug: preset.debug ?? 99,
    loggingActivated: true,
    loggingLimit: 30,
    feedbackService: preset.feedbackService !== false,
    tracking: false,
    workers: preset.workers !== false,
    sound: true,
    view: {
      destroy: true,
      showRendered: true,
      waitForWaitScreen: 300,
      toolbarDocked: 'top',
      messagesDisplayed: false,
    },
    theme,
    synchronizeIntervall: preset.synchronizeIntervall,
    synchronizeChatIntervall: 5000,
    deviceType: 'unknown',
    appOS: 'noApp',
    formatDate: 'd.m.Y',
    formatDateShort: 'd.m.y',
    formatDateDay: 'j.n',
    formatDateDayLong: 'j F',
    formatTime: 'H:i',
    formatDateTime: 'd.m.y, H:i',
    hourTime12: false,
    formatDateAuto: 'd.M.yy',
    formatTimeAuto: 'H:mm',
    locale: '',
    localIdentifier: '',
    localDecimalSeperator: '.',
    serverTimeDiff: 0,
    promotion: {},
    locationTracking: {},
    itemTracking: {},
  };
}

/** Without any network, a service on the same machine still answers. */
function isOnThisMachine(): boolean {
  return /^(localhost|127\..*|\[::1\])$/.test(globalThis.location?.hostname ?? '');
}

export interface AppEvents {
  /** Fired before the new status is set. */
  AppStatusChanged: [status: AppStatus];
  /** A configuration request, or the synchronisation of a resume, begins and ends. */
  initializeServer: [];
  initializeServerDone: [success: boolean, kind: 'init' | 'resume'];
  offline: [];
  online: [];
  pause: [];
  resume: [];
  /** Every full minute. */
  AppMinutesTicker: [];
  AppTrackingRunning: [];
  AppTrackingStopped: [];
  /** Percentage of the start, while the first items are built. */
  ProgressChanged: [percent: number];
  /** The map can be used. */
  googleInitialized: [];
}

class Application extends Observable<AppEvents> {
  readonly config = defaultSettings(page.config);
  /** The logged-in application runs; a log-out ends it. */
  started = false;
}

/** The application: its settings, its status and the events that everybody may hear. */
export const App = new Application();
