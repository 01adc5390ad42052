import { now } from '../base/clock.ts';
import { DelayedTask } from '../base/delayed-task.ts';
import { dispatch, lookup, registered } from '../base/registry.ts';
import { alert } from './alert.ts';
import { App } from './app.ts';
import { device } from './device/device.ts';
import { UniversalLinks } from './links.ts';
import { logError, logInfo } from './log.ts';
import { NotificationPlugin } from './push.ts';
import { text } from './texts.ts';
import { sendEventTracking } from './usage.ts';

/** What happens to the client from outside: it loses its connection, goes into the background, and comes back. */

const OFFLINE_MESSAGE = 'offlineMessage';
const offlineAlert = new DelayedTask(showOfflineAlert);
const pendingLink = new DelayedTask(() => UniversalLinks.handleLink());

/** Lets the device's events in. For the launch, once. */
export function initLifeCycle(): void {
  device.addListener('offline', onOffline);
  device.addListener('online', onOnline);
  device.addListener('pause', onPause);
  device.addListener('resume', onResume);
  device.start();
}

export function onOffline(): void {
  logEvent('onOffline', 'an offline');
  guard('Not able to switch into offline mode after offline event:', () => {
    if (!App.config.hasConnection) return;
    offlineAlert.delay(App.config.connectionLostDelay);
    App.config.hasConnection = false;
    App.fireEvent('offline');
  });
}

function showOfflineAlert(): void {
  if (App.config.pausing) return;
  alert({ id: OFFLINE_MESSAGE, ...describeOffline() });
}

function describeOffline() {
  return {
    title: text('offline.title', undefined, 'Missing internet connection'),
    msg: text(
      'offline.msg',
      undefined,
      'The application is not able to connect to the server cause of missing internet connection.',
    ),
  };
}

/** What the user wanted can't be done without a connection. This takes the place of the general message. */
export function tellOffline(consequence?: string): void {
  offlineAlert.cancel();
  dispatch({ controller: 'controllerInstructions', action: 'hideMessage', id: OFFLINE_MESSAGE });
  const { title, msg } = describeOffline();
  alert({ title, msg: consequence ?? msg });
}

/** What the user wanted has failed with the connection. He is told now, also when it is back in a moment. */
export function tellLostConnection(): void {
  if (offlineAlert.pending) tellOffline();
}

/** Before the first screen is chosen the start itself waits for the connection. */
export function onOnline(): void {
  logEvent('onOnline', 'an online');
  guard('onOnline failed.', () => {
    offlineAlert.cancel();
    if (App.config.hasConnection) return;
    App.config.hasConnection = true;
    if (App.config.firstScreenChosen && !App.config.pausing) onResume();
    registered('MapHelper')?.loadMaps();
    dispatch({ controller: 'controllerInstructions', action: 'hideMessage', id: OFFLINE_MESSAGE });
    App.fireEvent('online');
    sendEventTracking({ page: 'online', type: 10 });
  });
}

/** No news are asked for until the client is looked at again. */
export function onPause(): void {
  logEvent('onPause', 'an pause');
  if (!App.config.firstScreenChosen) {
    logInfo('App.onPause() canceled, app is not initialized.');
    return;
  }
  guard('onPause failed.', () => {
    App.config.pausing = true;
    // A browser goes on in the background: what the user waits for still gets its answer.
    dispatch({ controller: 'controllerApp', action: 'clearRequestQueue', onlyBackground: !device.deviceReady });
    lookup('TreeStore').stopFrequentSynchronize();
    App.fireEvent('pause');
    sendEventTracking({ page: 'pause', type: 10 });
  });
}

export function onResume(): void {
  logInfo(`App.onResume(): Got a resume event, appstatus is : '${App.config.appStatus}'`);
  App.config.pausing = false;
  if (device.deviceReady && !App.config.firstScreenChosen) {
    logInfo('App.onResume(): App not initialized so far... reloading page.');
    location.reload();
    return;
  }
  guard('Synchronizing after resume failed.', () => {
    if (App.config.appStatus > 1) synchronizeAfterResume();
  });
  pendingLink.delay(100);
}

/** The service has to accept the log-in again before anything else is sent. */
function synchronizeAfterResume(): void {
  App.config.resuming = now();
  App.fireEvent('initializeServer');
  const tree = lookup('TreeStore');
  tree.startFrequentSynchronize();
  tree.synchronize({
    url: 'treeData',
    params: { renewSessionId: true },
    resume: true,
    backgroundRequest: true,
    emergency: true,
    callbackFunction: ({ success }) => {
      App.config.resuming = false;
      App.fireEvent('initializeServerDone', success, 'resume');
      if (success) sendEventTracking({ page: 'resume', type: 10 });
    },
  });
  App.fireEvent('resume');
  NotificationPlugin.clearBadges();
}

function logEvent(handler: string, event: string): void {
  const { appStatus, firstScreenChosen } = App.config;
  logInfo(
    `App.${handler}(): Got ${event} event, appstatus is : '${appStatus}', app.config.initialized is: '${firstScreenChosen}'`,
  );
}

/** A failure in one of these steps must not reach the browser's event. */
function guard(message: string, step: () => void): void {
  try {
    step();
  } catch (error) {
    logError(message, String(error));
  }
}
