import { dispatch, lookup } from '../base/registry.ts';
import { App } from '../core/app.ts';
import { logError } from '../core/log.ts';

let isGuarded = false;

/** Asks before unsaved input is lost with the page. A log-in that came with its address ends with it. */
export function guardPageLeaving(): void {
  if (isGuarded) return;
  isGuarded = true;
  window.addEventListener('beforeunload', (event) => {
    const report = (error: unknown): void => {
      logError('Error on leaving the page', String(error));
    };
    if (!lookup('viewport').askListeners('cardSwitchProceed', report)) event.preventDefault();
  });
  window.addEventListener('pagehide', ({ persisted }) => {
    if (App.config.autoLoginExternal && !persisted) {
      dispatch({ controller: 'controllerApp', action: 'logout', hideWaitScreen: true, forced: true });
    }
  });
}
