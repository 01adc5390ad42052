import { EVERYBODY } from '../../src/core/protocol.ts';
import { introduce } from '../acquaintances.ts';
import { type Database, seconds } from '../database.ts';

/** A message, as the database keeps it. */
export interface MessageRow {
  chatCode: number;
  channel: string;
  fromUserCode: number;
  fromUserName: string;
  fromUserPicture: string | null;
  text: string;
  object: string | null;
  createTime: number;
  readRev: number | null;
  tempKey: string | null;
}

export interface NewMessage {
  /** 0: not about an item. */
  itemCode: number;
  fromUserCode: number;
  toUserCode: number;
  text?: string;
  object?: string | null;
  createTime?: number;
  tempKey?: string;
}

/** Names a conversation: the same for both of two people. */
export function channelOf(itemCode: number, userCode: number, otherCode: number): string {
  if (otherCode === EVERYBODY) return `${itemCode}`;
  return `${itemCode}|${Math.min(userCode, otherCode)}|${Math.max(userCode, otherCode)}`;
}

/** Up to where a client has all messages when it has this answer. */
export function newestChatCode(db: Database): number {
  return db.get<{ key: number }>('SELECT ifnull(max(chatCode), 0) AS key FROM messages')!.key;
}

/** A message that the user has sent himself. */
export function getOwnMessage(db: Database, userCode: number, chatCode: number): MessageRow | undefined {
  return db.get<MessageRow>('SELECT * FROM messages WHERE chatCode = ? AND fromUserCode = ?', chatCode, userCode);
}

/** Adds a message to a conversation and answers its code. */
export function postMessage(db: Database, message: NewMessage): number {
  const { itemCode, fromUserCode, toUserCode } = message;
  return db.change((rev) => {
    const chatCode = db.insert('messages', toRow(db, message));
    if (toUserCode === EVERYBODY) {
      showToEverybody(db, itemCode, chatCode);
      return chatCode;
    }
    introduce(db, fromUserCode, [toUserCode], rev);
    introduce(db, toUserCode, [fromUserCode], rev);
    const sql = `INSERT INTO conversations (userCode, otherCode, itemCode, newest) VALUES (?, ?, ?, ?)
      ON CONFLICT DO UPDATE SET newest = excluded.newest`;
    db.run(sql, fromUserCode, toUserCode, itemCode, chatCode);
    db.run(sql, toUserCode, fromUserCode, itemCode, chatCode);
    return chatCode;
  });
}

function showToEverybody(db: Database, itemCode: number, chatCode: number): void {
  db.run('UPDATE conversations SET newest = ? WHERE itemCode = ? AND otherCode = ?', chatCode, itemCode, EVERYBODY);
}

/** Somebody has read a conversation so far: his other devices hear of it and, of two people, the other one. */
export function readMessages(db: Database, itemCode: number, userCode: number, otherCode: number): void {
  const own = 'userCode = ? AND itemCode = ? AND otherCode = ?';
  const channel = channelOf(itemCode, userCode, otherCode);
  const unread = `SELECT 1 FROM messages WHERE channel = ? AND fromUserCode <> ?
    AND chatCode > (SELECT readUpTo FROM conversations WHERE ${own}) LIMIT 1`;
  if (!db.get(unread, channel, userCode, userCode, itemCode, otherCode)) {
    db.run(`UPDATE conversations SET readUpTo = newest WHERE ${own}`, userCode, itemCode, otherCode);
    return;
  }
  db.change((rev) => {
    db.run(`UPDATE conversations SET readUpTo = newest, readRev = ? WHERE ${own}`, rev, userCode, itemCode, otherCode);
    if (otherCode === EVERYBODY) return;
    const sql = 'UPDATE messages SET readRev = ? WHERE channel = ? AND fromUserCode = ? AND readRev IS NULL';
    db.run(sql, rev, channel, otherCode);
  });
}

function toRow(db: Database, { itemCode, fromUserCode, toUserCode, text, object, createTime, tempKey }: NewMessage) {
  const sql = 'SELECT name, picture FROM users WHERE userCode = ?';
  const { name, picture } = db.get<{ name: string; picture: string | null }>(sql, fromUserCode)!;
  return {
    channel: channelOf(itemCode, fromUserCode, toUserCode),
    fromUserCode,
    fromUserName: name,
    fromUserPicture: picture,
    text: text ?? '',
    object: object ?? null,
    createTime: createTime ?? seconds(),
    tempKey: tempKey ?? null,
  };
}

/** Tells everybody who shares an item what somebody has done there, or what has come about by itself at `dueTime`. */
export function postEvent(
  db: Database,
  itemCode: number,
  fromUserCode: number,
  object: string | object,
  dueTime?: number,
): void {
  const card = typeof object === 'string' ? object : JSON.stringify(object);
  const createTime = dueTime === undefined ? undefined : Math.min(endOfMinute(dueTime), seconds());
  postMessage(db, { itemCode, fromUserCode, toUserCode: EVERYBODY, object: card, createTime });
}

/** What is due at midnight would be news of the day before on a device whose clock is a few seconds slow. */
function endOfMinute(time: number): number {
  return time - (time % 60) + 59;
}

/** Tells everybody who shares an item who has come to it: a whole group may come at once. */
export function postArrivals(db: Database, itemCode: number, userCodes: readonly number[]): void {
  db.change(() => {
    const codes = userCodes.map((fromUserCode) =>
      db.insert('messages', toRow(db, { itemCode, fromUserCode, toUserCode: EVERYBODY, object: 'itemUserJoined' })),
    );
    if (codes.length > 0) showToEverybody(db, itemCode, codes.at(-1)!);
  });
}

/** A user comes to an item's conversation. What was said before is there for him, but isn't news. */
export function joinConversation(db: Database, itemCode: number, userCode: number, rev: number): void {
  const sql = `REPLACE INTO conversations (userCode, itemCode, otherCode, newest, readUpTo, joinRev)
    SELECT ?, ?, ?, ifnull(max(chatCode), 0), ifnull(max(chatCode), 0), ? FROM messages WHERE channel = ?`;
  db.run(sql, userCode, itemCode, EVERYBODY, rev, channelOf(itemCode, userCode, EVERYBODY));
}

/** They may know more of the others than before, or less: what was said comes anew, and how much of it they haven't read. */
export function renewConversations(db: Database, itemCode: number, userCodes: readonly number[], rev: number): void {
  const sql = `UPDATE conversations SET joinRev = ?, readRev = ? WHERE itemCode = ? AND otherCode = ?
    AND userCode IN (SELECT value FROM json_each(?))`;
  db.run(sql, rev, rev, itemCode, EVERYBODY, JSON.stringify(userCodes));
}

export function leaveConversation(db: Database, itemCode: number, userCode: number): void {
  const sql = 'DELETE FROM conversations WHERE userCode = ? AND itemCode = ? AND otherCode = ?';
  db.run(sql, userCode, itemCode, EVERYBODY);
}
