import type { SyncEntry, SyncEnvelope } from '../src/core/protocol.ts';
import { messagesEntries, readMessagesEntry } from './chat/messages-entry.ts';
import type { Database } from './database.ts';
import { checklistsEntry } from './items/checklists.ts';
import { itemsEntry } from './items/items-entry.ts';
import { noticeSettingsEntries } from './items/notice-settings.ts';
import { userConfigEntry, usersEntry } from './people.ts';
import { sampleMessagesEntry } from './sample/sample-item.ts';
import type { SyncRequest, SyncSubject } from './sync-subject.ts';

/**
 * The order in which the client applies them. The user's configuration comes before the items, since costs are split
 * from his side: 0, 2, 1, 3, 4, 5, 13.
 */
const subjects: SyncSubject[] = [
  userConfigEntry,
  usersEntry,
  itemsEntry,
  sampleMessagesEntry,
  messagesEntries,
  readMessagesEntry,
  checklistsEntry,
  noticeSettingsEntries,
];

/** Everything that has changed for a user since his last answer. */
export function buildSync(db: Database, request: SyncRequest): SyncEnvelope {
  const revision = db.revision;
  const data: SyncEntry[] = [{ code: 99, object: { sy_ts: revision } }];
  const isAsked = request.older !== undefined || request.tempKey !== undefined;
  if (revision > request.since || isAsked) data.push(...subjects.flatMap((subject) => subject(db, request)));
  return { force: false, data };
}

/** The whole tree, for a client that empties its own first. */
export function buildWholeTree(db: Database, userCode: number): SyncEnvelope {
  return { ...buildSync(db, { userCode, since: 0, messagesSince: 0 }), force: true };
}
