import type { Conversation, SyncEntry } from '../../src/core/protocol.ts';
import type { Database } from '../database.ts';
import type { SyncRequest } from '../sync-subject.ts';
import { type ConversationRow, type Range, readConversation } from './conversations.ts';
import { channelOf, type MessageRow, newestChatCode } from './post.ts';

/** So many messages of each conversation come with a log-in: mostly nobody looks at more. */
const FIRST = 10;
/** So many come at most when the client asks for those before, or when somebody hasn't read them yet. */
const PAGE = 50;

type Conversations = Record<string, Conversation>;

/**
 * The messages that a user's client doesn't have. What was said before he came to a conversation, and what he looks up
 * himself, comes apart: it's no news.
 */
export function messagesEntries(db: Database, request: SyncRequest): SyncEntry[] {
  const { since, messagesSince, older, tempKey } = request;
  const history: Conversations = {};
  const news: Conversations = {};
  const readElsewhere: Conversations = {};
  const asked = findConversation(db, request);
  // Also without any message: the client learns that there are no more.
  if (older && asked) history[nameOf(asked)] = readConversation(db, asked, { before: older.before, limit: PAGE });
  for (const row of changedConversations(db, request)) {
    if (since === 0) {
      // The one before tells where the unread ones begin.
      add(db, news, row, { limit: Math.min(PAGE, Math.max(FIRST, countNews(db, row) + 1)) });
      continue;
    }
    const hasJoined = row.joinRev > since;
    const after = Math.max(messagesSince, hasJoined ? row.readUpTo : 0);
    if (hasJoined) add(db, history, row, { before: after + 1, limit: FIRST });
    add(db, news, row, { after, except: tempKey?.newKey });
    if (row.readRev > since) readElsewhere[nameOf(row)] = countKnown(db, row, after);
  }

  const key = newestChatCode(db);
  const entries: SyncEntry[] = [];
  if (!isEmpty(history)) {
    const read = Object.entries(history).map(([name, conversation]) => [name, { ...conversation, badges: 0 }]);
    entries.push({ code: 3, object: { newMessages: Object.fromEntries(read), key, oldMessages: true } });
  }
  if (!isEmpty(readElsewhere)) entries.push({ code: 3, object: { newMessages: readElsewhere, key } });
  if (!isEmpty(news) || tempKey) entries.push({ code: 3, object: { newMessages: news, key, tempKey } });
  return entries;
}

/** The user's own messages that the other one has read by now. */
export function readMessagesEntry(db: Database, { userCode, since }: SyncRequest): SyncEntry[] {
  if (since === 0) return [];
  const sql = 'SELECT chatCode FROM messages WHERE fromUserCode = ? AND readRev > ? ORDER BY chatCode';
  const read = db.all<MessageRow>(sql, userCode, since).map(({ chatCode }) => chatCode);
  return read.length > 0 ? [{ code: 4, object: read }] : [];
}

/** Without messages, a conversation tells how many are still to be read of those that the client has. */
function countKnown(db: Database, row: ConversationRow, after: number): Conversation {
  const conversation = readConversation(db, row, { after: Math.max(after, row.readUpTo) });
  const coming = conversation.messages.filter(({ fromUserCode }) => fromUserCode !== row.userCode).length;
  return { ...conversation, badges: conversation.badges - coming, messages: [] };
}

function add(db: Database, conversations: Conversations, row: ConversationRow, range: Range): void {
  const conversation = readConversation(db, row, range);
  if (conversation.messages.length > 0) conversations[nameOf(row)] = conversation;
}

/** How many messages there are from the first on that somebody else wrote and the user hasn't read. */
function countNews(db: Database, { userCode, itemCode, otherCode, readUpTo }: ConversationRow): number {
  const channel = channelOf(itemCode, userCode, otherCode);
  const sql = `SELECT count(*) AS count FROM messages WHERE channel = ? AND chatCode >=
    (SELECT min(chatCode) FROM messages WHERE channel = ? AND chatCode > ? AND fromUserCode <> ?)`;
  return db.get<{ count: number }>(sql, channel, channel, readUpTo, userCode)!.count;
}

function nameOf({ itemCode, otherCode }: ConversationRow): string {
  return `${itemCode}||${otherCode}`;
}

function findConversation(db: Database, { userCode, older }: SyncRequest): ConversationRow | undefined {
  const sql = 'SELECT * FROM conversations WHERE userCode = ? AND itemCode = ? AND otherCode = ?';
  return older && db.get<ConversationRow>(sql, userCode, older.itemCode, older.otherCode);
}

function changedConversations(db: Database, { userCode, since, messagesSince }: SyncRequest): ConversationRow[] {
  if (since === 0) return db.all<ConversationRow>('SELECT * FROM conversations WHERE userCode = ?', userCode);
  const sql = `SELECT * FROM conversations WHERE userCode = ? AND newest > ?
    UNION SELECT * FROM conversations WHERE userCode = ? AND joinRev > ?
    UNION SELECT * FROM conversations WHERE userCode = ? AND readRev > ?`;
  return db.all<ConversationRow>(sql, userCode, messagesSince, userCode, since, userCode, since);
}

function isEmpty(conversations: Conversations): boolean {
  return Object.keys(conversations).length === 0;
}
