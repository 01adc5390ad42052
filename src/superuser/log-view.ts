import { registerView } from '../base/views.ts';
import { LogScreen } from '../components/log-screen.ts';
import { memoryLog } from '../core/log.ts';

declare module '../base/views.ts' {
  interface Views {
    panelLog: ViewLog;
  }
}

/** What this client has logged lately. */
export class ViewLog extends LogScreen {
  protected override readonly log = memoryLog;
}

registerView('panelLog', ViewLog);
