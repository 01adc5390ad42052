import { dispatch, isRegistered } from '../base/registry.ts';
import { App } from './app.ts';
import { SERVER_FORMAT, writeDate } from './date-format.ts';
import { logInfo, memoryLog } from './log.ts';

/**
 * Sends the log of this run to the service. Each error does so; when the report has arrived the log is emptied, else
 * the next report carries these lines, too.
 */
export function sendLogsToServer(): void {
  if (!App.config.feedbackService || !isRegistered('controllerApp')) return;
  const lines = memoryLog.records.map(({ data }) => ({ ...data, dateTime: writeDate(data.dateTime, SERVER_FORMAT) }));
  const { myUserCode: userCode, deviceType: device, clientVersion } = App.config;
  dispatch({
    controller: 'controllerApp',
    action: 'send',
    url: 'bin/feedback',
    commonUrl: true,
    emergency: true,
    backgroundRequest: true,
    // A report that fails doesn't report itself.
    ignoreResponse: true,
    params: { type: 'Error', feedback: JSON.stringify(lines), userCode, device, clientVersion },
    callbackFunction: ({ success }) => {
      logInfo(`Error Report ${success ? 'successful' : 'failed'}`);
      if (success) memoryLog.clearStore();
    },
  });
}

memoryLog.addListener('error', sendLogsToServer);
