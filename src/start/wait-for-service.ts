import { DelayedTask } from '../base/delayed-task.ts';
import { dispatch, lookup } from '../base/registry.ts';
import { App } from '../core/app.ts';
import { text } from '../core/texts.ts';
import type { ViewInit } from './start-screen.ts';

const PAUSE = 10_000;

const nextTry = new DelayedTask();
let stopListening = (): void => {};

interface Failure {
  /** The service was not reached, or says nothing; otherwise it has answered that it can't. */
  isSilent: boolean;
  /** A request is still on its way, and its answer would be welcome. */
  isWaiting?: boolean;
  retry: () => void;
}

/**
 * Tells the user why the start doesn't go on. It is tried again by itself every few seconds, and at once when the
 * connection is back or when he wants it.
 */
export function waitForService({ isSilent, isWaiting, retry }: Failure): void {
  const screen = getStartScreen();
  if (!screen) return;
  const retryNow = (): void => {
    endWaitForService();
    dispatch({ controller: 'controllerApp', action: 'cancelRequest', url: 'bin/appConfig' });
    retry();
  };
  screen.setNotice({
    title: isSilent
      ? text('offline.title', undefined, 'Missing internet connection')
      : text('general.server.error.title', undefined, 'Sorry'),
    info: isSilent
      ? text(
          'offline.msg',
          undefined,
          'The application is not able to connect to the server cause of missing internet connection.',
        )
      : text('general.server.error.text', undefined, 'Something went wrong. Please try again later.'),
    action: text('try.again', undefined, 'Try again'),
    handler: retryNow,
  });
  stopListening();
  stopListening = App.addListener('online', retryNow);
  if (!isWaiting) nextTry.delay(PAUSE, retry);
}

/** The service answers again, or is asked anew: the ring comes back. */
export function endWaitForService(): void {
  nextTry.cancel();
  stopListening();
  getStartScreen()?.setNotice();
}

function getStartScreen(): ViewInit | undefined {
  const screen = lookup('viewport').getActiveView();
  return screen?.viewName === 'panelInit' ? (screen as ViewInit) : undefined;
}
