import { registerView } from '../../base/views.ts';
import { LogScreen } from '../../components/log-screen.ts';
import { logItemTracking } from './trip-log.ts';

declare module '../../base/views.ts' {
  interface Views {
    panelItemTracking: ViewItemTracking;
  }
}

/** For developers: the log of the trips that are recorded here. */
export class ViewItemTracking extends LogScreen {
  protected override readonly log = logItemTracking;
}

registerView('panelItemTracking', ViewItemTracking);
