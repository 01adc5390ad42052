import { dispatch, lookup } from '../base/registry.ts';
import { App } from '../core/app.ts';
import { logError } from '../core/log.ts';
import { text } from '../core/texts.ts';
import { isAskingToTryAgain } from '../core/unanswered.ts';
import { countUnsentMessages, getUnsentWords } from '../model/unsent-messages.ts';

let isGuarded = false;

/**
 * Asks before unsaved input, or what nobody has confirmed, is lost with the page. A log-in that came with its address
 * ends with it.
 */
export function guardPageLeaving(): void {
  if (isGuarded) return;
  isGuarded = true;
  window.addEventListener('beforeunload', (event) => {
    const report = (error: unknown): void => {
      logError('Error on leaving the page', String(error));
    };
    const maySwitch = lookup('viewport').askListeners('cardSwitchProceed', report);
    const isOnItsWay = lookup('controllerApp').queue.hasEntries() || isAskingToTryAgain();
    const isSent = countUnsentMessages() === 0 && getUnsentWords().length === 0;
    if (maySwitch && isSent && !isOnItsWay) return;
    event.preventDefault();
    // Older browsers ask only for this.
    event.returnValue = text('app.browser.close.window');
  });
  window.addEventListener('pagehide', () => {
    if (!App.config.autoLoginExternal) return;
    dispatch({ controller: 'controllerApp', action: 'logout', hideWaitScreen: true, forced: true, isLeaving: true });
  });
  // The browser has kept the page as it was left, but its log-in is over.
  window.addEventListener('pageshow', ({ persisted }) => {
    if (persisted && App.config.autoLoginExternal) location.reload();
  });
}
