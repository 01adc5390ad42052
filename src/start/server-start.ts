import { now } from '../base/clock.ts';
import { DelayedTask } from '../base/delayed-task.ts';
import { dispatch, lookup } from '../base/registry.ts';
import { App, page } from '../core/app.ts';
import { device } from '../core/device/device.ts';
import { borrowLanguage, giveLanguageBack, loadLang } from '../core/language.ts';
import { UniversalLinks } from '../core/links.ts';
import { getStartOptions } from '../core/local-config.ts';
import { logError, logInfo } from '../core/log.ts';
import { getDevice } from '../core/platform.ts';
import type { AppConfigAnswer } from '../core/protocol.ts';
import { StoreLocalStorage } from '../core/storage.ts';
import { AppRes, textMarkup } from '../core/texts.ts';
import { URLHelper } from '../core/urls.ts';
import { getUnheardLogOut, onLogOutHeard } from '../net/log-out.ts';
import type { ClientAnswer } from '../net/request.ts';
import { setAppConfiguration } from './configuration.ts';
import { initApp, isNewVersion, loadForUsers } from './first-screen.ts';
import { guardPageLeaving } from './leave-page.ts';
import { endWaitForService, waitForService } from './wait-for-service.ts';

const CONFIGURATION_TIMEOUT = 300_000;
/** A service that hasn't even begun to answer by then is taken for silent. */
const PATIENCE = 20_000;
const patience = new DelayedTask();

/** Takes the texts of the last run and asks the service for everything else. */
export async function launchApp(): Promise<void> {
  if (App.config.appStatus === 2) loadLang();
  // Not every log-in ends with a log-out, and a new user hasn't chosen his language yet.
  else giveLanguageBack();
  if (getStartOptions().dev) AppRes.langVersion = undefined;
  dispatch({ controller: 'controllerOfflineStore', action: 'disableStore' });
  const autoLogin = URLHelper.get('autoLogin');
  // Who comes by a link to a client that he knows is soon where he wants to be.
  if (!autoLogin || isNewVersion() || !App.config.appStatus) lookup('viewport').getProgressHandler()?.showValue();
  if (autoLogin) logInWithPage(autoLogin);
  const params = autoLogin ? { autoLogin: true } : await getLanguageParams();
  logInfo('App.launch(): Delayed Server start executed. Params: ', params);
  initServer(params);
}

/** A browser says with each request which languages it prefers; a phone doesn't. */
async function getLanguageParams(): Promise<object> {
  if (!device.deviceReady) return {};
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
  for (const [name, value] of Object.entries(params)) {
    logInfo(`Adding server param '${name}' with value '${value}'`);
  }
  App.config.resuming = now();
  App.fireEvent('initializeServer');
  if (App.config.appStatus >= 2) loadForUsers();
  const retry = (): void => initServer(params);
  patience.delay(PATIENCE, () => waitForService({ isSilent: true, isWaiting: true, retry }));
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
      loggedOut: getUnheardLogOut(),
      ...params,
    },
    callbackOnAnswer: () => patience.cancel(),
    callbackFunction: (answer) => {
      patience.cancel();
      if (!answer.success) onFailure(answer, retry);
      else takeConfiguration(answer).catch((error) => onBrokenStart(error, retry));
    },
  });
}

function endStart(success: boolean): void {
  App.config.resuming = false;
  App.fireEvent('initializeServerDone', success, 'init');
}

/**
 * A refused log-in ends, and the page starts without. After anything else the start waits, and the log-in stays: nobody
 * has answered, or somebody on the way, such as the log-in page of a hotel's network.
 */
function onFailure({ code, noAnswer }: ClientAnswer, retry: () => void): void {
  endStart(false);
  if (code !== 0 || App.config.appStatus < 2) {
    waitForService({ isSilent: noAnswer === true, retry });
    return;
  }
  if (App.config.autoLoginExternal) forgetLogInOfPage();
  dispatch({
    controller: 'controllerApp',
    action: 'logout',
    hideWaitScreen: true,
    forced: true,
    callback: async () => initServer(await getLanguageParams()),
  });
}

function onBrokenStart(error: unknown, retry: () => void): void {
  logError('The start has failed', error);
  endStart(false);
  waitForService({ isSilent: false, retry });
}

/** A reload must not try it again: it would end the log-in that came after it. */
function forgetLogInOfPage(): void {
  App.config.autoLoginExternal = false;
  const address = new URL(location.href);
  address.searchParams.delete('autoLogin');
  history.replaceState(history.state, '', address);
}

async function takeConfiguration(answer: AppConfigAnswer): Promise<void> {
  const { config, newVersion, aid, sync } = answer;
  endWaitForService();
  if (App.config.appStatus < 2) onLogOutHeard();
  if (config?.lang) borrowLanguage(config.lang);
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
  if (App.config.appStatus >= 2) await loadForUsers();
  lookup('TreeStore').initTree(sync, () => {
    initApp();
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
