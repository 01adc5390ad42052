import { dispatch, lookup, registered } from '../base/registry.ts';
import { App, page, type UserConfiguration } from '../core/app.ts';
import { device } from '../core/device/device.ts';
import { loadLang, setAppLanguage } from '../core/language.ts';
import { UniversalLinks } from '../core/links.ts';
import { getLocalConfig } from '../core/local-config.ts';
import { logInfo } from '../core/log.ts';
import { getDevice } from '../core/platform.ts';
import type { AppConfigAnswer } from '../core/protocol.ts';
import { StoreLocalStorage } from '../core/storage.ts';
import { AppRes, text, textMarkup } from '../core/texts.ts';
import { URLHelper } from '../core/urls.ts';
import type { ClientAnswer } from '../net/request.ts';
import { setAppConfiguration } from './configuration.ts';
import { initApp, isNewVersion } from './first-screen.ts';
import { guardPageLeaving } from './leave-page.ts';
import type { ViewInit } from './start-screen.ts';

const CONFIGURATION_TIMEOUT = 300_000;

/** Takes the texts of the last run and asks the service for everything else. */
export async function launchApp(): Promise<void> {
  loadLang();
  if (getLocalConfig<{ dev?: boolean }>('vexa').dev) AppRes.langVersion = undefined;
  dispatch({ controller: 'controllerOfflineStore', action: 'disableStore' });
  if (isNewVersion() || !App.config.appStatus) lookup('viewport').getProgressHandler()?.showValue();
  const autoLogin = URLHelper.get('autoLogin');
  if (autoLogin) {
    logInWithPage(autoLogin);
    initServer({ autoLogin: true });
    return;
  }
  lookup('viewport').getProgressHandler()?.showValue();
  const params = device.deviceReady ? await getLanguageParams() : {};
  logInfo('App.launch(): Delayed Server start executed. Params: ', params);
  initServer(params);
}

async function getLanguageParams(): Promise<object> {
  try {
    return { 'accept-language': (await device.getLanguage()).replaceAll('_', '-') };
  } catch {
    return {};
  }
}

/** The page's address brings a log-in. It takes the place of the one before. */
function logInWithPage(uid: string): void {
  StoreLocalStorage.removeItem('vexa.com.app.aid');
  StoreLocalStorage.setItem('vexa.com.app.status', 2);
  StoreLocalStorage.setItem('vexa.com.app.uid', uid);
  Object.assign(App.config, { aid: undefined, appStatus: 2, uid, autoLogin: true, autoLoginExternal: true });
}

/** Asks for the settings, the texts and the user's data, and opens the first screen. */
export function initServer(params: object = {}): void {
  logInfo('App.initServer(): Starting server connection');
  App.config.resuming = Date.now();
  App.fireEvent('initializeServer');
  const { serverVersion, clientVersion, appStatus, aid, uid, authenticateBy, deviceType } = App.config;
  lookup('TreeStore').synchronize({
    url: 'bin/appConfig',
    commonUrl: true,
    backgroundRequest: true,
    noSync: true,
    timeout: CONFIGURATION_TIMEOUT,
    params: {
      appVersion: serverVersion,
      clientVersion,
      os: getDevice(),
      langVersion: AppRes.langVersion,
      langCode: AppRes.langCode,
      appStatus,
      aid,
      uid,
      authBy: authenticateBy,
      deviceInfo: deviceType,
      ...params,
    },
    callbackFunction: (answer) => (answer.success ? takeConfiguration(answer) : onFailure(answer, params)),
  });
}

function endStart(success: boolean): void {
  App.config.resuming = false;
  App.fireEvent('initializeServerDone', success, 'init');
}

/** Nobody answered: everything stays, and the user may try again. A refused log-in ends, and the page starts without. */
function onFailure({ noAnswer }: ClientAnswer, params: object): void {
  endStart(false);
  if (!noAnswer && App.config.appStatus >= 2) {
    dispatch({
      controller: 'controllerApp',
      action: 'logout',
      hideWaitScreen: true,
      forced: true,
      callback: () => initServer(),
    });
    return;
  }
  const screen = lookup('viewport').getActiveView() as ViewInit | undefined;
  if (App.config.firstScreenChosen || screen?.viewName !== 'panelInit') return;
  const retry = (): void => {
    release();
    screen.removeNotice();
    initServer(params);
  };
  const release = App.addListener('online', retry, { single: true });
  screen.showNotice(
    text('offline.title', undefined, 'Missing internet connection'),
    text(
      'offline.msg',
      undefined,
      'The application is not able to connect to the server cause of missing internet connection.',
    ),
    text('try.again', undefined, 'Try again'),
    retry,
  );
}

function takeConfiguration(answer: AppConfigAnswer): void {
  const { config, newVersion, aid, sync, userConfig } = answer;
  if (config?.lang) setAppLanguage(config.lang);
  if (config) setAppConfiguration(config);
  if (!device.deviceReady) guardPageLeaving();
  if (newVersion) {
    dispatch({ controller: 'controllerApp', action: 'handleNewVersion', newVersion });
    if (newVersion.versionExpired) return;
  } else if (page.beta) {
    showBetaDisclaimer();
  }
  if (aid && App.config.autoLoginExternal) StoreLocalStorage.setItem('vexa.com.app.aid', aid);
  if (aid) dispatch({ controller: 'controllerOfflineStore', action: 'initStore', data: answer });
  lookup('TreeStore').initTree(sync, () => {
    initApp(userConfig && { userConfig: userConfig as UserConfiguration });
    registered('controllerItemTracking')?.resumTracking();
    lookup('StoreViewHistory').refreshItemObjects();
    endStart(true);
  });
  UniversalLinks.handleLink();
}

function showBetaDisclaimer(): void {
  dispatch({
    controller: 'controllerInstructions',
    action: 'showMessages',
    messages: {
      title: { text: textMarkup('app.beta.disclaimer.title', [App.config.clientBuild]) },
      text: textMarkup('app.beta.disclaimer.text'),
      hideOnMaskTap: false,
      instructionKey: { key: 'betaDisclaimer', force: true },
      force: true,
    },
  });
}
