/*
 * Decides what a user sees first and starts the client for those who are logged in. `initApp`
 * takes the configuration over and then chooses, once per page, between welcome, confirmation and
 * `startApp`. `startApp` clears the history, sets the controllers up, opens the profile form or
 * the home list, and then begins synchronizing. `App.config` carries the status and the mark that
 * the choice has been made. Other code reaches both functions through the registry.
 */
import { type Anim, slideLeft } from '../base/animation.ts';
import { dispatch, lookup, register, registered } from '../base/registry.ts';
import { hasView, openView } from '../base/views.ts';
import { setActiveItemCode } from '../core/active-item.ts';
import { App } from '../core/app.ts';
import { device } from '../core/device/device.ts';
import { UniversalLinks } from '../core/links.ts';
import { logDebug, logError, logInfo } from '../core/log.ts';
import { fireMinutesTicker } from '../core/minutes-ticker.ts';
import type { AppConfigAnswer } from '../core/protocol.ts';
import { NotificationPlugin } from '../core/push.ts';
import { StoreLocalStorage } from '../core/storage.ts';
import { text } from '../core/texts.ts';
import { URLHelper } from '../core/urls.ts';
import { setUserConfiguration } from '../net/user-configuration.ts';
import { setAppConfiguration } from './configuration.ts';
import { loadEverydayScreens } from './screens.ts';

declare module '../base/registry.ts' {
  interface Controllers {
    startApp: {
      /** Opens the client for a user who has just logged in. */
      startApp(options: { anim?: Anim; newUser?: boolean }): void;
      /** Looks at the client as the user whose configuration the service has answered. */
      initApp(answer: AppConfigAnswer): void;
    };
  }
}

const VERSION_NEWS = 'vexa.com.app.versionNews';

/** On its way while the service is asked, or while somebody types his password. */
export async function loadForUsers(): Promise<void> {
  // A failure is logged and not passed on, so whoever waits for this promise goes on in either
  // case.
  try {
    await import('./logged-in.ts');
  } catch (error) {
    // The home list is asked for again when it is shown.
    logError('What logged-in users need could not be loaded', String(error));
  }
}

/** Whether this version of the client runs here for the first time. */
export function isNewVersion(): boolean {
  // The stored object has client versions as its keys. It has to be asked before `startApp` runs,
  // which enters the current version.
  const started = StoreLocalStorage.getItem<Record<string, object>>(VERSION_NEWS);
  return !started?.[App.config.clientVersion];
}

function markVersionAsSeen(): void {
  const started = StoreLocalStorage.getItem<Record<string, object>>(VERSION_NEWS) ?? {};
  // Entries of other versions stay, and one that exists already keeps its content.
  started[App.config.clientVersion] ??= {};
  StoreLocalStorage.setItem(VERSION_NEWS, started);
}

/** Chooses the first screen by who is there; later calls only take the configuration over. */
export function initApp({ config, userConfig }: Partial<AppConfigAnswer> = {}): void {
  logInfo('App.initApp(): Initialize App...');
  // Both configurations are taken over before `appStatus` is read, so the choice below follows the
  // values just received.
  if (config) setAppConfiguration(config);
  if (userConfig) setUserConfiguration(userConfig);
  registered('MapHelper')?.loadMaps();
  const { appStatus } = App.config;
  // Stands before the check for the first screen, so it is repeated on later calls.
  if (appStatus === 2) {
    NotificationPlugin.initDeviceNotification();
    NotificationPlugin.clearBadges();
  }
  if (App.config.firstScreenChosen) return;
  App.config.firstScreenChosen = true;
  const viewport = lookup('viewport');
  viewport.disableMenuTrigger();
  // No status leads to the welcome screen and 1 to the confirmation; others, such as 2 and 11,
  // start the client.
  if (!appStatus) showFirst('panelWebWelcome');
  else if (appStatus === 1) showConfirmation();
  else {
    viewport.enableMenuTrigger();
    // The two sides have their own times: 10 ms for the new screen, while the old one waits 100
    // ms, takes 400 and so is done after 500.
    startApp({
      anim: {
        type: 'fade',
        duration: 300,
        incoming: { duration: 10 },
        outgoing: { duration: 400, delay: 100, zIndex: 100 },
      },
    });
  }
}

function showFirst(view: 'panelWebWelcome' | 'panelConfirmation', viewConfig: object = {}): void {
  // The start may just have told of a new version.
  openView(view, viewConfig, {
    anim: { type: 'fade' },
    abortDisplayedMessages: false,
    history: false,
    // Loading begins when the screen is there, so it doesn't hold up the first thing a visitor
    // sees.
    onViewActivated: () => loadForUsers(),
  });
}

/** Goes on with a sign-up where the page was left. */
function showConfirmation(): void {
  const stored = StoreLocalStorage.getItem<Record<string, unknown>>('vexa.com.app.config');
  logDebug('Config from local storage is: ', stored);
  if (!stored) {
    showFirst('panelWebWelcome');
    return;
  }
  // Two stored fields are left out; the rest becomes the configuration of the confirmation screen.
  const { emailFieldVisible: _shown, transparent: _look, ...viewConfig } = stored;
  // `showFirst` passes `history: false`, so the way back to the welcome screen has to be entered
  // by hand.
  lookup('StoreViewHistory').add({ view: 'panelWebWelcome' });
  showFirst('panelConfirmation', viewConfig);
}

/** Starts the client for a logged-in user. */
export function startApp({ anim, newUser }: { anim?: Anim; newUser?: boolean }): void {
  logInfo('App.startApp(): Starting app...');
  const { userConfig, synchronizeIntervall } = App.config;
  NotificationPlugin.initDeviceNotification();
  markVersionAsSeen();
  lookup('StoreViewHistory').clearHistory();
  // The title matters in a browser, not in the app. Without a user name, `trim` removes the space
  // left at the end.
  if (!device.deviceReady) document.title = `${text('app.name')} ${userConfig?.name ?? ''}`.trim();
  logInfo('startApp: Initialize controllers');
  // Has to come before the first screen, which relies on the controllers.
  dispatch({ controller: 'controllerApp', action: 'initComponent' });
  logInfo(`startApp: Setting Gui style: '${userConfig?.guiStyle}'`);
  showInitialScreen(anim, newUser);
  App.started = true;
  registered('controllerItemTracking')?.resumTracking();
  logInfo(`Starting sync every ${synchronizeIntervall} milliseconds.`);
  lookup('TreeStore').startFrequentSynchronize();
  logInfo('startApp: App started');
  registered('MapHelper')?.getMyPosition({ report: true });
  fireMinutesTicker();
  UniversalLinks.handleLink();
  loadEverydayScreens();
}

function showInitialScreen(anim?: Anim, newUser = false): void {
  logInfo('Show startupscreen');
  lookup('StoreViewHistory').clearHistory();
  setActiveItemCode();
  const purpose = URLHelper.get('m');
  if (purpose === 'promo' || purpose === 'business') {
    registered('controllerProfile')?.setConfig({ params: { config: purpose, value: 1 } });
  }
  // Status 11 leads to the profile form even for somebody who isn't new. Where that view doesn't
  // exist, the home list is shown instead.
  if ((newUser || App.config.appStatus === 11) && hasView('panelCreateProfile')) {
    openView(
      'panelCreateProfile',
      {},
      {
        anim: newUser ? slideLeft : (anim ?? false),
        onViewActivated: () => lookup('viewport').showBackground(false),
        history: false,
        config: { autoRemoveWaiting: !newUser },
      },
    );
    return;
  }
  // Forced, because `showStatusBar` otherwise returns without calling back when the bar is
  // visible, and the home list would never come. The callback takes 250 ms, so the rest of
  // `startApp` runs before `showHome`.
  if (device.deviceReady) lookup('viewport').showStatusBar(true, () => showHome(anim));
  else showHome(anim);
}

function showHome(anim?: Anim): void {
  logInfo('Delayed startup fn run.');
  const viewport = lookup('viewport');
  // Builds the menu with its badges and enables the drag gesture, which `enableMenuTrigger`
  // refuses while there is no menu.
  viewport.initMenu(false, true);
  openView(
    'panelItems',
    {},
    {
      anim: anim ?? false,
      abortDisplayedMessages: false,
      // Waits for the screen to be active, so that the menu column doesn't appear before the home
      // list does.
      onViewActivated: () => {
        viewport.showBackground(false);
        UniversalLinks.onHomeActive();
        if (import.meta.env.MODE === 'development') {
          import('./named-screen.ts').then(({ showNamedScreen }) => showNamedScreen());
        }
      },
      history: false,
    },
  );
}

// Callers from outside wait for the code of logged-in users first; `initApp` calls the inner
// `startApp` directly.
register('startApp', {
  startApp: (options) => {
    loadForUsers().then(() => startApp(options));
  },
  initApp,
});
