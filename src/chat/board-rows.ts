import { type Code, sameCode } from '../base/code.ts';
import { App } from '../core/app.ts';
import { UserChatModel } from '../model/list-records.ts';
import type { MessageData } from '../model/message.ts';

/** From the first message of a bubble on, in milliseconds. */
const JOINED_WITHIN = 180_000;

/** So many messages are shown at once; older ones come when somebody scrolls up. */
const PAGE = 50;

/** Stands above the messages that the user hasn't seen. */
export const UNREAD = 'unreadMessages';

type ChatObject = { type?: string; t?: string; newNoteChat?: { noteCode?: unknown }; compressed?: ChatObject[] };

/** What a message takes at least, in pixels. */
const LOWEST = { written: 50, card: 180 };

/** The first message that is shown of a conversation: the newest ones are, and all that the user hasn't seen. */
export function findStart(messages: readonly MessageData[], unread = 0, page = PAGE): number {
  const firstUnread = findFirstUnread(messages, unread);
  // One more tells where the unread ones begin.
  const start = firstUnread < 0 ? messages.length : firstUnread - 1;
  return Math.max(0, Math.min(start, messages.length - page));
}

/** The first message that somebody sees who opens a conversation, in a window of this height. */
export function findFirstSeen(messages: readonly MessageData[], unread: number, height: number): number {
  let start = messages.length;
  for (let room = height; room > 0 && start > 0; ) {
    start--;
    room -= isWritten(messages[start]?.object) ? LOWEST.written : LOWEST.card;
  }
  // The line above the unread ones stands a little below the upper edge.
  return Math.max(0, Math.min(start, findStart(messages, unread, 0) - 2));
}

/** Where the bubble of a message begins: with only a part of it, those after it would be others. */
export function findBubble(messages: readonly MessageData[], index: number): number {
  const joins = (above?: MessageData, message?: MessageData): boolean =>
    above !== undefined && message !== undefined && belongsTo(new UserChatModel(above), new UserChatModel(message));
  let start = index;
  while (joins(messages[start - 1], messages[start])) start--;
  return start;
}

/** The first message that is shown when somebody wants to see what was before another one. */
export const findEarlierStart = (start: number): number => Math.max(0, start - PAGE);

/** The rows of a conversation, whose messages come oldest first. What somebody writes in one go is one bubble. */
export function toRows(messages: readonly MessageData[], unread = 0): UserChatModel[] {
  const records = messages.map((message) => new UserChatModel(message));
  const first = findFirstUnread(messages, unread);
  const firstUnread = records[first];
  if (first > 0 && firstUnread) {
    const { createTime } = firstUnread.data;
    records.splice(first, 0, new UserChatModel({ createTime, object: { type: UNREAD, count: unread } }));
  }
  return joinRows(records);
}

/** The user's own messages never count as unread. */
function findFirstUnread(messages: readonly MessageData[], unread: number): number {
  let left = unread;
  return unread > 0 ? messages.findLastIndex(({ fromUserCode }) => !isMine(fromUserCode) && --left === 0) : -1;
}

/** The rows of newer messages. Those that belong to the last row so far go into it. */
export function toNewerRows(messages: readonly MessageData[], last?: UserChatModel): UserChatModel[] {
  return joinRows(
    messages.map((message) => new UserChatModel(message)),
    last,
  );
}

const isMine = (userCode?: Code | null): boolean => sameCode(userCode, App.config.myUserCode);

function joinRows(records: readonly UserChatModel[], last?: UserChatModel): UserChatModel[] {
  const rows: UserChatModel[] = [];
  let first = last;
  for (const record of records) {
    if (first && belongsTo(first, record)) {
      join(first, record);
      continue;
    }
    rows.push(record);
    first = record;
  }
  return rows;
}

function belongsTo({ data: first }: UserChatModel, { data }: UserChatModel): boolean {
  // What is still to be sent has a mark of its own.
  if (first.temporary || data.temporary || !first.createTime || !data.createTime) return false;
  if (data.createTime.getTime() - first.createTime.getTime() > JOINED_WITHIN) return false;
  if (isTyped(first.object) && isTyped(data.object)) {
    return sameCode(first.fromUserCode, data.fromUserCode) && !isEmo(data.text);
  }
  const [firstNote, note] = [first.object as ChatObject, data.object as ChatObject];
  const areComments = getKind(firstNote) === 'itemNoteChat' && getKind(note) === 'itemNoteChat';
  return areComments && sameNote(firstNote, note);
}

const sameNote = (first: ChatObject, second: ChatObject): boolean =>
  String(first.newNoteChat?.noteCode) === String(second.newNoteChat?.noteCode);

function join({ data: first }: UserChatModel, { data }: UserChatModel): void {
  if (isTyped(first.object)) {
    first.compressText = [...(first.compressText ?? [first.text]), data.text];
  } else {
    const object = first.object as ChatObject;
    const own = { ...object, fromUserCode: first.fromUserCode };
    const added = { ...(data.object as ChatObject), fromUserCode: data.fromUserCode };
    first.object = { ...object, compressed: [...(object.compressed ?? [own]), added] };
  }
  first.compressCodes = [...(first.compressCodes ?? [first.chatCode]), data.chatCode];
}

/** The codes of the messages that a row shows. */
export function codesOf({ data }: UserChatModel): readonly string[] {
  return data.compressCodes ?? [data.chatCode];
}

const isTyped = (object: unknown): boolean =>
  !object || (typeof object === 'object' && Object.keys(object).length === 0);

export const isPicture = (object: unknown): object is string => getKind(object) === 'chatPicture';

/** Written by a person, not by an event. */
export const isWritten = (object: unknown): boolean => isTyped(object) || isPicture(object);

export function getKind(object: unknown): string {
  if (typeof object === 'string') return object.split('||')[0] ?? '';
  const { type, t } = (object ?? {}) as ChatObject;
  return type ?? t ?? '';
}

/** One to three emoji and nothing else; they are shown large. */
export function isEmo(text: string): boolean {
  return /^[\u{10000}-\u{10ffff}]{1,3}$/u.test(text);
}
