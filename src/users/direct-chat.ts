import { dispatch, lookup } from '../base/registry.ts';
import type { Correspondent } from '../model/messages-list.ts';
import type { HistoryEntry } from '../shell/view-request.ts';

/** Opens the chat between the user and somebody, or begins one. */
export function showDirectChat(person: Correspondent, history: HistoryEntry): void {
  const chat = lookup('TreeStore').messagesList.getDirectChat(person);
  dispatch({ controller: 'controllerChat', action: 'showChat', chat, history });
}
