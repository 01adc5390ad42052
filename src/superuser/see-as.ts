import { dispatch, lookup, registered } from '../base/registry.ts';
import { App } from '../core/app.ts';
import { activateAccount } from '../core/app-status.ts';
import type { AppConfigAnswer } from '../core/protocol.ts';
import { AppRes } from '../core/texts.ts';
import { forgetUser } from '../net/log-out.ts';

/** Shows the client as somebody else sees it, named by his code or address. A refusal changes nothing. */
export function seeAs(uid: string): void {
  const { langVersion, langCode } = AppRes;
  dispatch({
    controller: 'controllerApp',
    action: 'send',
    url: 'bin/appConfig',
    commonUrl: true,
    params: { action: 'insert', uid, langVersion, langCode },
    callbackFunction: (answer) => {
      if (answer.success) takeOver(answer);
    },
  });
}

/**
 * From here on it is a log-in of the other one: his token takes the place of the own one, and it lasts until the log-out
 * or the end of the page. What the device keeps for the super user isn't mixed with it.
 */
function takeOver(answer: AppConfigAnswer): void {
  const { aid, uid, authenticateBy: authBy } = App.config;
  const { userConfig, sync } = answer;
  registered('controllerItemTracking')?.stopTracking({ params: { abortAll: true } });
  dispatch({ controller: 'controllerApp', action: 'clearAppContent' });
  forgetUser();
  activateAccount({ aid: answer.aid as string, uid: userConfig?.email as string, authBy, remember: false });
  lookup('startApp').initApp(answer);
  lookup('TreeStore').initTree(sync, () => dispatch({ controller: 'startApp', action: 'startApp' }));
  dispatch({
    controller: 'controllerApp',
    action: 'send',
    url: 'account',
    params: { action: 'logout', aid, uid },
    backgroundRequest: true,
  });
}
