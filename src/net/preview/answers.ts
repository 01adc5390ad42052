/*
 * Makes the replies that the preview account gets in the service's place: one full state at the
 * start, and small ones without news after it. accountResponse writes the full state into the
 * answer it is given, drawing on the users, items and conversations built by the neighbouring
 * modules, while the replies without news go through answerWith. In the sync data the code beside
 * an object tells its kind: 2 goes with users, 1 with items, 3 with messages.
 */
import { App } from '../../core/app.ts';
import type { MessagesEntry, SyncEnvelope, UserConfig, UsersEntry } from '../../core/protocol.ts';
import { text } from '../../core/texts.ts';
import type { ClientAnswer } from '../request.ts';
import { createConversation, createMessagesEntry } from './chats.ts';
import { createItemsEntry } from './items.ts';
import { getDatePatterns } from './language.ts';
import { createUsers, getPerson, ME } from './people.ts';
import { createSearchResults } from './search.ts';

/** What the preview account is told in the service's place. Each answer is made anew: its receiver may change it. */

const START_TIME = 1_562_693_071;
const SYNC_TIME = 1_562_693_939;

/** The whole tree. Everything else that the service has said stands. */
export function accountResponse(answer: ClientAnswer): ClientAnswer {
  // Replaces sync in the very object that was handed in, so the caller's own reference changes
  // too. force is true here and false in answerWith.
  answer.sync = {
    force: true,
    data: [
      { code: 99, object: { sy_ts: START_TIME } },
      { code: 0, object: createUserConfig() },
      { code: 2, object: { modifiedObjects: createUsers(), deletedObjects: [], userGroups: {} } },
      { code: 1, object: createItemsEntry() },
      { code: 3, object: createMessagesEntry() },
    ],
  };
  return answer;
}

function createUserConfig(): UserConfig {
  // Stays Partial until the cast on return, so the compiler does not report fields that are left
  // out. Outside English getDatePatterns adds nothing, and both formats are then absent rather
  // than empty.
  const configuration: Partial<UserConfig> = {
    userCode: ME,
    ...getPerson(ME),
    email: App.config.previewAccountEmails[0] ?? '',
    joinTime: '2013-03-18 19:56:11 UTC',
    guiStyle: 0,
    superUser: false,
    mandant: '0',
    objectDirty: true,
    p: [48.1374, 11.5755],
    ...getDatePatterns(),
  };
  return configuration as UserConfig;
}

const noUsers = (): UsersEntry => ({ modifiedObjects: [], deletedObjects: [], userGroups: {} });
const noMessages = (): MessagesEntry => ({ newMessages: {}, key: 0 });

function answerWith(...data: SyncEnvelope['data']): ClientAnswer {
  return { success: true, sync: { force: false, data } };
}

/** Nothing has changed. */
export function treeResponse(): ClientAnswer {
  return answerWith(
    { code: 99, object: { sy_ts: SYNC_TIME } },
    { code: 2, object: noUsers() },
    { code: 1, object: { modifiedObjects: [], deletedObjects: [] } },
    { code: 3, object: noMessages() },
  );
}

/** Nobody has written. */
export function chatResponse(): ClientAnswer {
  return answerWith(
    { code: 4, object: [] },
    { code: 3, object: noMessages() },
    { code: 99, object: { sync: 'messages' } },
  );
}

/** There are no older messages. */
export function chatDataResponse(): ClientAnswer {
  const conversation = createConversation(194, text('app.demo.boat'), []);
  // The key must have the form that createMessagesEntry builds, item code and ITEM_CHAT. Without
  // lines the conversation has an empty message list, and hasMore falls back to false.
  return answerWith(
    { code: 3, object: { oldMessages: true, newMessages: { '194||1': conversation }, key: 0 } },
    { code: 99, object: { sync: 'nothing' } },
  );
}

export function searchResponse(): ClientAnswer {
  return { success: true, object: { hasMore: false, searchResults: createSearchResults() } };
}
