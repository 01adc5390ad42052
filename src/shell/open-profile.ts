import type { Code } from '../base/code.ts';
import { openView } from '../base/views.ts';
import type { HistoryEntry } from './view-request.ts';

/** The address stands for the code. */
export interface DeviceUser {
  userCode: string;
  name: string;
  picture?: string | null;
}

/** Of somebody with an account, by his code, or of a contact of the device without one. */
export function showProfile(userObject: Code | DeviceUser, history?: HistoryEntry): void {
  const isDeviceUser = typeof userObject === 'object';
  openView('panelSearchUserProfile', { userObject, isDeviceUser }, { showRendered: false, history });
}
