import { sameCode } from '../base/code.ts';
import { booleanField, type DataOf, DataRecord, dateField, ownField, textField, wholeField } from '../base/record.ts';
import { App } from '../core/app.ts';
import { formatDate } from '../core/dates.ts';
import type { NoteComment } from '../core/protocol.ts';
import { readServerTime } from '../core/server-time.ts';
import type { ChatCode } from './message.ts';
import { findUser } from './people.ts';

const commentFields = {
  /** 0: not saved yet. */
  chatCode: wholeField(),
  fromUserCode: wholeField(),
  fromUserName: ownField((_value, record) => findUser(record.data.fromUserCode)?.name ?? ''),
  text: textField(),
  /** A picture. */
  object: textField(),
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

  getNewMessages(chatCode: ChatCode): NoteChatDetailsModel['data'][] {
    const { myUserCode } = App.config;
    return this.getMessages().filter(
      (comment) => !sameCode(comment.fromUserCode, myUserCode) && Number(comment.chatCode) > Number(chatCode),
    );
  }

  getMessages(): NoteChatDetailsModel['data'][] {
    return this.data.chats ?? [];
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

  /** A comment comes with the next synchronisation. */
  addMessages(): void {}
}

/** Sticky notes come first, then those in which something happened last. */
export function getNoteSorter(sticky: unknown, createTime: Date | undefined, comments: readonly NoteComment[]): string {
  const last = readServerTime(comments.at(-1)?.createTime);
  const latest = last && (!createTime || last > createTime) ? last : createTime;
  return `${Number(sticky) === 1 ? 1 : 0}_${latest ? formatDate(latest, 'YmdHis') : ''}`;
}

export function toCommentData(comment: NoteComment): NoteChatDetailsModel['data'] {
  const { itemNoteChatCode, chatObject, fromUserCode, text, createTime } = comment;
  return new NoteChatDetailsModel({ chatCode: itemNoteChatCode, object: chatObject, fromUserCode, text, createTime })
    .data;
}
