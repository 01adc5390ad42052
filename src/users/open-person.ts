import type { Code } from '../base/code.ts';
import { dispatch, lookup } from '../base/registry.ts';
import { openView } from '../base/views.ts';
import type { Correspondent } from '../model/messages-list.ts';
import type { HistoryEntry } from '../shell/view-request.ts';

/** The address stands for the code. */
export interface DeviceUser {
  userCode: string;
  name: string;
  picture?: string | null;
}

/** Of somebody with an account, by his code, or of a contact of the device without one. */
export function showProfile(userObject: Code | DeviceUser, history: HistoryEntry): void {
  const isDeviceUser = typeof userObject === 'object';
  openView('panelSearchUserProfile', { userObject, isDeviceUser }, { showRendered: false, history });
}

/** Opens the chat between the user and somebody, or begins one. */
export function showDirectChat(person: Correspondent, history: HistoryEntry): void {
  const chat = lookup('TreeStore').messagesList.getDirectChat(person);
  dispatch({ controller: 'controllerChat', action: 'showChat', chat, history });
}
