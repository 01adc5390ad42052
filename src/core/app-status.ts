import { dispatch } from '../base/registry.ts';
import { App, type AppStatus } from './app.ts';
import { keepStatus } from './kept-log-in.ts';
import { logInfo } from './log.ts';

/** Says whether somebody is logged in, here and for the next start. Listeners still find the old status in `App`. */
export function setAppStatus(status: AppStatus): void {
  logInfo(`Setting appStatus to: ${status}`);
  App.fireEvent('AppStatusChanged', status);
  App.config.appStatus = status;
  keepStatus(status);
}

export interface LogIn {
  /** The credential that the service issued. */
  aid: string;
  /** What the user logged in with. */
  uid: string;
  /** Whether that is an e-mail address or a phone number. */
  authBy?: number;
  /** The log-in survives the end of the page. */
  remember: boolean;
  /** The user has no profile yet. */
  newUser?: boolean;
}

/** Takes a log-in that the service has accepted. */
export function activateAccount({ aid, uid, authBy, remember, newUser }: LogIn): void {
  Object.assign(App.config, { aid, uid, authenticateBy: authBy, autoLogin: remember });
  if (remember) dispatch({ controller: 'controllerApp', action: 'addAccount', authBy, aid, uid });
  setAppStatus(newUser ? 11 : 2);
}
