import { today } from '../base/clock.ts';
import { sameCode } from '../base/code.ts';
import { dispatch } from '../base/registry.ts';
import { App } from '../core/app.ts';
import type { Answer } from '../core/protocol.ts';
import { getTimezoneInfo } from '../core/time-zones.ts';
import type { ServerRequest } from '../net/request.ts';

/**
 * Asks for figures by the days of the user's own calendar. The callback runs in any case; when the user has logged out
 * meanwhile, the answer isn't for whoever is there now, and counts as none.
 */
export function askForFigures<A extends Answer>(request: ServerRequest, callback: (answer: A) => void): void {
  const userCode = App.config.myUserCode;
  dispatch({
    controller: 'controllerApp',
    action: 'send',
    ...request,
    params: { ...request.params, timezone: JSON.stringify(getTimezoneInfo(today())) },
    callbackFunction: (answer) => {
      const isSameUser = App.started && sameCode(userCode, App.config.myUserCode);
      callback((isSameUser ? answer : { success: false }) as A);
    },
  });
}
