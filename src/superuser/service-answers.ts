import { today } from '../base/clock.ts';
import { sameCode } from '../base/code.ts';
import { dispatch } from '../base/registry.ts';
import { App } from '../core/app.ts';
import type { AppDataAnswer } from '../core/protocol.ts';
import { getTimezoneInfo } from '../core/time-zones.ts';
import type { ServerRequest } from '../net/request.ts';

/** The figures of a long time may take a while. */
const LONGEST = 600_000;

/**
 * Asks for figures of the whole service. The callback runs in any case; when the user has logged out meanwhile, the
 * answer isn't for whoever is there now, and counts as none.
 */
export function askForFigures<Statistics>(
  params: Record<string, string>,
  callback: (answer: AppDataAnswer<Statistics>) => void,
  options: Pick<ServerRequest, 'wait' | 'blockRequests'> = {},
): void {
  const userCode = App.config.myUserCode;
  dispatch({
    controller: 'controllerApp',
    action: 'send',
    url: 'appData',
    timeout: LONGEST,
    params: { ...params, timezone: JSON.stringify(getTimezoneInfo(today())) },
    ...options,
    callbackFunction: (answer) => {
      const isSameUser = App.started && sameCode(userCode, App.config.myUserCode);
      callback(isSameUser ? (answer as AppDataAnswer<Statistics>) : { success: false });
    },
  });
}
