import { type Code, sameCode } from '../base/code.ts';
import { App } from '../core/app.ts';
import { text } from '../core/texts.ts';
import { findUser } from './people.ts';

/** "temp_" and the time of sending, until the service has given the message its code. */
export type ChatCode = number | string;

/** In the place of the temporary code of a message that didn't arrive. */
export const FAILED = 'error';

export interface MessageData {
  chatCode: ChatCode;
  fromUserCode?: Code;
  fromUserName?: string;
  fromUserPicture?: string | null;
  online?: unknown;
  text?: string;
  /** What happened in the item, as JSON, or a picture. */
  object?: string | null;
  messageRead?: unknown;
  createTime?: string | Date;
  displayTime?: string | Date;
  /** The temporary code while the message is on its way; `FAILED` when it didn't arrive. */
  temporary?: string;
  /** The temporary code that it had before it arrived. */
  tempKey?: string | null;
  /** Of an unsent one: it has gone out, and nobody has said what has become of it. */
  mayHaveArrived?: boolean;
}

/** One message of a conversation. */
export class Message implements MessageData {
  chatCode: ChatCode;
  fromUserCode?: Code;
  fromUserName?: string;
  fromUserPicture?: string | null;
  online?: unknown;
  text?: string;
  object?: string | null;
  messageRead?: unknown;
  createTime?: string | Date;
  displayTime?: string | Date;
  temporary?: string;
  tempKey?: string | null;
  mayHaveArrived?: boolean;

  constructor(data: MessageData) {
    this.chatCode = data.chatCode;
    Object.assign(this, data);
    this.fromUserCode ??= App.config.myUserCode;
  }

  getKey(): ChatCode {
    return this.chatCode;
  }

  /** As he is called now. Whom the client doesn't know keeps the name that he had then. */
  getSenderName(): string | undefined {
    return findUser(this.fromUserCode)?.name || this.fromUserName;
  }

  isMyMessage(): boolean {
    return sameCode(this.fromUserCode, App.config.myUserCode);
  }

  isRead(): boolean {
    return Number(this.messageRead ?? 0) !== 0;
  }

  /** What its user is told once it has failed. */
  getFailure(): string {
    return text(this.mayHaveArrived ? 'item.tracking.record.stop.unanswered.text' : 'chat.message.send.failed.title');
  }

  /** For a list of conversations. Nobody has got what couldn't be sent. */
  summarize(): Pick<MessageData, 'text' | 'object'> {
    return this.temporary === FAILED ? { text: this.getFailure() } : this;
  }

  setRead(read: boolean): void {
    this.messageRead = read ? 1 : 0;
  }
}

/** Messages that the service doesn't know yet are newer than all others, in the order of their sending. */
export function isOlder(first: ChatCode, second: ChatCode): boolean {
  const [a, b] = [Number(first), Number(second)];
  if (Number.isNaN(a) && Number.isNaN(b)) return String(first) < String(second);
  if (Number.isNaN(a) || Number.isNaN(b)) return Number.isNaN(b);
  return a < b;
}
