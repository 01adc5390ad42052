import type { Code } from '../base/code.ts';
import { dispatch, lookup } from '../base/registry.ts';
import { openView } from '../base/views.ts';
import { Messages } from '../model/messages.ts';
import type { HistoryEntry } from '../shell/view-request.ts';

interface Person {
  userCode?: Code;
  name?: string;
  picture?: string | null;
}

export function showProfile(userObject: Code, history: HistoryEntry): void {
  openView('panelSearchUserProfile', { userObject }, { showRendered: false, history });
}

/** Opens the chat between the user and somebody, or begins one. */
export function showDirectChat({ userCode, name, picture }: Person, history: HistoryEntry): void {
  const known = lookup('TreeStore').messagesList.getMessages(0, userCode);
  const chat = known ?? new Messages({ itemCode: 0, toUserCode: userCode, toUserName: name, toUserPicture: picture });
  dispatch({ controller: 'controllerChat', action: 'showChat', chat, history });
}
