import { sameCode } from '../base/code.ts';
import { booleanField, type DataOf, DataRecord, dateField, ownField, textField, wholeField } from '../base/record.ts';
import { App } from '../core/app.ts';
import { formatDate } from '../core/dates.ts';
import type { NoteComment } from '../core/protocol.ts';
import { readServerTime } from '../core/server-time.ts';
import { type ChatCode, FAILED, Message, type MessageData } from './message.ts';
import { findUser } from './people.ts';

const commentFields = {
  /** 0: not saved yet. */
  chatCode: wholeField(),
  fromUserCode: wholeField(),
  fromUserName: ownField((_value, record) => findUser(record.data.fromUserCode)?.name ?? ''),
  text: textField(),
  /** A picture. */
  object: textField(),
  /** The temporary code that it had before it arrived. */
  tempKey: textField(),
  createTime: dateField(readServerTime),
};

/** A comment on a note. */
export class NoteChatDetailsModel extends DataRecord<DataOf<typeof commentFields>> {
  static override readonly fields = commentFields;

  isNew(): boolean {
    return this.data.chatCode === 0;
  }

  getUserName(): string {
    return this.data.fromUserName;
  }
}

const noteFields = {
  /** 0: not saved yet. */
  noteCode: wholeField(),
  itemCode: wholeField(),
  userCode: wholeField(),
  title: textField(),
  info: textField(),
  /** Stays on top. */
  sticky: booleanField(),
  createTime: dateField(readServerTime),
  sorter: textField(),
};

export type NoteData = DataOf<typeof noteFields> & {
  modifyTime?: string;
  objectDirty?: boolean;
  /** Its comments have changed. */
  noteChatDirty?: boolean;
  /** Oldest first. */
  chats?: NoteChatDetailsModel['data'][];
  /** Comments of the user that the service doesn't have yet. */
  unsent?: Message[];
  /** What he was writing when he left. */
  draft?: string;
};

/** A note of an item. For the message board it is a conversation whose messages are its comments. */
export class NoteDetailsModel extends DataRecord<NoteData> {
  static override readonly fields = noteFields;

  isNew(): boolean {
    return this.data.noteCode === 0;
  }

  getUser() {
    return findUser(this.data.userCode);
  }

  getUserName(): string | undefined {
    return this.getUser()?.name;
  }

  equal(other: NoteDetailsModel): boolean {
    return this.getDifferences(other).length === 0;
  }

  /** What a form changes. */
  getDifferences({ data: other }: NoteDetailsModel): string[] {
    return (['title', 'info', 'sticky'] as const).filter((name) => this.data[name] !== other[name]);
  }

  getToUserCode(): undefined {
    return undefined;
  }

  /** The code of the newest comment. */
  getOldestMessage(): ChatCode {
    return this.data.chats?.at(-1)?.chatCode ?? 0;
  }

  getMessages(): MessageData[] {
    return [...(this.data.chats ?? []), ...this.getUnsent()];
  }

  getMessagesCount(): number {
    return this.getMessages().length;
  }

  isDirectChat(): boolean {
    return false;
  }

  isItemChat(): boolean {
    return true;
  }

  getName(): string {
    return this.data.title;
  }

  get tempMessage(): string | undefined {
    return this.data.draft;
  }

  set tempMessage(draft: string | undefined) {
    this.data.draft = draft;
  }

  // ------------------------------------------------------------------------------------- what isn't sent yet

  /** On their way or failed. What was sent without an answer may have come with the news. */
  getUnsent(): Message[] {
    const { unsent = [], chats = [] } = this.data;
    const own = chats.filter(({ fromUserCode }) => sameCode(fromUserCode, App.config.myUserCode));
    return unsent.filter(({ chatCode }) => !own.some(({ tempKey }) => tempKey === chatCode));
  }

  /** Only until they are sent: a comment comes with the next synchronisation. */
  addMessages(messages: readonly MessageData[]): void {
    this.data.unsent = [...this.getUnsent(), ...messages.map((message) => new Message(message))];
  }

  getMessage(temporaryKey: ChatCode): Message | undefined {
    return this.getUnsent().find(({ chatCode }) => chatCode === temporaryKey);
  }

  failMessage(temporaryKey: string): void {
    const message = this.getMessage(temporaryKey);
    if (message) message.temporary = FAILED;
  }

  confirmMessage(temporaryKey: string): void {
    this.removeMessage(temporaryKey);
  }

  removeMessage(temporaryKey: string): void {
    this.data.unsent = this.getUnsent().filter(({ chatCode }) => chatCode !== temporaryKey);
  }
}

/** Sticky notes come first, then those in which something happened last. */
export function getNoteSorter(sticky: unknown, createTime: Date | undefined, comments: readonly NoteComment[]): string {
  const last = readServerTime(comments.at(-1)?.createTime);
  const latest = last && (!createTime || last > createTime) ? last : createTime;
  return `${Number(sticky) === 1 ? 1 : 0}_${latest ? formatDate(latest, 'YmdHis') : ''}`;
}

export function toCommentData(comment: NoteComment): NoteChatDetailsModel['data'] {
  const { itemNoteChatCode: chatCode, chatObject: object, ...data } = comment;
  return new NoteChatDetailsModel({ ...data, chatCode, object }).data;
}
