import { type ChatMessage, type Conversation, EVERYBODY } from '../../src/core/protocol.ts';
import type { Database } from '../database.ts';
import { getItem, type ItemRow, type MemberRow, settingsOf } from '../items/item.ts';
import { picturesOf } from '../items/item-fields.ts';
import { Viewer } from '../items/viewer.ts';
import { serverTime } from '../times.ts';
import { hideMembers } from './hidden-members.ts';
import { channelOf, type MessageRow } from './post.ts';

/** A conversation as one of those who take part in it has it. */
export interface ConversationRow {
  userCode: number;
  itemCode: number;
  otherCode: number;
  newest: number;
  readUpTo: number;
  joinRev: number;
  readRev: number;
}

/** Which messages of a conversation: those between two chat codes, or the newest of these. */
export interface Range {
  after?: number;
  before?: number;
  limit?: number;
  /** The client has this one: it has just sent it. */
  except?: number;
}

/** A conversation with some of its messages, newest first. */
export function readConversation(db: Database, row: ConversationRow, range: Range): Conversation {
  const { userCode, itemCode, otherCode } = row;
  const item = itemCode > 0 ? getItem(db, itemCode) : undefined;
  const isBoard = otherCode === EVERYBODY;
  const viewer = item && isBoard ? findViewer(db, item, userCode) : undefined;
  const { messages, hasMore } = findMessages(db, row, range, viewer);
  const sql = 'SELECT name, picture FROM users WHERE userCode = ?';
  const other = isBoard ? undefined : db.get<{ name: string; picture: string | null }>(sql, otherCode);
  return {
    itemCode,
    itemName: item?.name ?? '',
    itemPicture: (item && picturesOf(db, itemCode)?.displayPic) ?? null,
    toUserCode: otherCode,
    toUserName: other?.name ?? '',
    toUserPicture: other?.picture ?? null,
    badges: countUnread(db, row, viewer),
    hasMore,
    // Who reads what in an item's conversation isn't told.
    messages: messages.map((message) => toMessage(message, !isBoard && message.fromUserCode === userCode)),
  };
}

/** Somebody may never read what is said about an item: thousands of messages are only counted. */
function countUnread(db: Database, row: ConversationRow, viewer?: Viewer): number {
  const { userCode, itemCode, otherCode, readUpTo } = row;
  if (viewer) {
    const { messages } = findMessages(db, row, { after: readUpTo }, viewer);
    return messages.filter(({ fromUserCode }) => fromUserCode !== userCode).length;
  }
  const sql = 'SELECT count(*) AS count FROM messages WHERE channel = ? AND chatCode > ? AND fromUserCode <> ?';
  return db.get<{ count: number }>(sql, channelOf(itemCode, userCode, otherCode), readUpTo, userCode)!.count;
}

function findMessages(db: Database, row: ConversationRow, range: Range, viewer?: Viewer) {
  const { after = 0, before = Number.MAX_SAFE_INTEGER, except = 0, limit } = range;
  const sql = `SELECT * FROM messages WHERE channel = ? AND chatCode > ? AND chatCode < ? AND chatCode <> ?
    ORDER BY chatCode DESC LIMIT ?`;
  const channel = channelOf(row.itemCode, row.userCode, row.otherCode);
  const count = viewer || limit === undefined ? -1 : limit + 1;
  const found = db.all<MessageRow>(sql, channel, after, before, except, count);
  const messages = viewer ? found.flatMap((message) => hideMembers(message, viewer) ?? []) : found;
  return { messages: messages.slice(0, limit), hasMore: limit !== undefined && messages.length > limit };
}

/** How a member sees the others, when he must not know all of them. */
export function findViewer(db: Database, item: ItemRow, userCode: number): Viewer | undefined {
  if (settingsOf(item).isAnonymized !== 1) return undefined;
  const members = db.all<MemberRow>('SELECT * FROM members WHERE itemCode = ?', item.itemCode);
  const self = members.find((member) => member.userCode === userCode);
  const viewer = self && new Viewer(self, members, true);
  return viewer?.knowsAll ? undefined : viewer;
}

function toMessage({ channel: _, readRev, createTime, ...message }: MessageRow, hasReceipt: boolean): ChatMessage {
  return {
    ...message,
    online: 0,
    messageRead: hasReceipt && readRev !== null ? 1 : 0,
    createTime: serverTime(createTime),
  };
}
