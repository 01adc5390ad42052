import { type Code, sameCode } from '../base/code.ts';
import { lookup } from '../base/registry.ts';
import { clone } from '../core/helpers.ts';
import { EVERYBODY } from '../core/protocol.ts';
import { replaceLanguageText } from '../core/texts.ts';
import { type ChatCode, FAILED, isOlder, Message, type MessageData } from './message.ts';
import { findUser } from './people.ts';

export interface ConversationData {
  itemCode?: Code | null;
  itemName?: string;
  itemPicture?: string | null;
  toUserCode?: Code | null;
  toUserName?: string;
  toUserPicture?: string | null;
  messages?: readonly MessageData[];
  badges?: number;
  hasMore?: boolean;
}

/** "item||user": "0" stands for no item, "1" for everybody. The service uses the same keys. */
export function getConversationKey(itemCode?: Code | null, toUserCode?: Code | null): string {
  return `${isSet(itemCode) ? itemCode : 0}||${isSet(toUserCode) ? toUserCode : EVERYBODY}`;
}

function isSet(code?: Code | null): boolean {
  return Boolean(code) && !sameCode(code, 0);
}

/** A conversation: that of an item, that with a member about an item, or one between two people. */
export class Messages {
  itemCode?: Code | null;
  itemName: string;
  itemPicture?: string | null;
  toUserCode?: Code | null;
  /** What the user was writing when he left. */
  tempMessage?: string;
  /** Nobody has written anything yet. */
  temporary = true;
  /** Received ones that the user hasn't seen. */
  badges = 0;
  /** The service has older ones. */
  hasMore = false;
  /** Oldest first. */
  messages: Message[] = [];
  private byCode = new Map<string, Message>();
  /** The other one as he was when the conversation was made. */
  private readonly partner: Pick<ConversationData, 'toUserName' | 'toUserPicture'>;

  constructor({ messages = [], badges = 0, hasMore = false, ...data }: ConversationData) {
    this.itemCode = data.itemCode;
    this.itemName = replaceLanguageText(data.itemName);
    this.itemPicture = data.itemPicture;
    this.toUserCode = data.toUserCode;
    this.partner = data;
    const all = lookup('TreeStore').messagesList;
    if (!all.getMessages(this.itemCode, this.toUserCode)) all.addMessages(this);
    this.addMessages(messages, true);
    this.setBadges(badges, true);
    this.hasMore = hasMore;
  }

  /** As he is called now. */
  get toUserName(): string | undefined {
    return findUser(this.getToUserCode())?.name || this.partner.toUserName;
  }

  get toUserPicture(): string | null | undefined {
    return (findUser(this.getToUserCode()) ?? { picture: this.partner.toUserPicture }).picture;
  }

  /**
   * Takes messages as the service sends them, newest first; answers those that are new here, newest last. Some may have
   * been read on another device: no more than `unread` are still to be read then.
   */
  addMessages(
    records: readonly MessageData[],
    silent = false,
    older = false,
    unread = Number.POSITIVE_INFINITY,
  ): Message[] {
    // Two answers may bring the same message.
    const added = records
      .filter(({ chatCode }) => !this.getMessage(chatCode))
      .map((record) => new Message(record))
      .reverse();
    if (added.length === 0) return added;
    this.temporary = false;
    for (const message of added) {
      // It was sent from here, and its answer was lost.
      if (message.tempKey && message.isMyMessage()) this.removeMessage(message.tempKey);
      this.insert(message);
    }
    if (!silent) this.fire('AppStoreMessagesChanged', older ? [...added].reverse() : added, older);
    if (older) return added;
    const received = added.filter((message) => !message.isMyMessage()).length;
    this.setBadges(Math.min(this.badges + received, unread), silent);
    return added;
  }

  getMessage(chatCode: ChatCode): Message | undefined {
    return this.byCode.get(String(chatCode));
  }

  private insert(message: Message): void {
    const known = this.getMessage(message.chatCode);
    this.byCode.set(String(message.chatCode), message);
    if (known) {
      this.messages[this.messages.indexOf(known)] = message;
      return;
    }
    let place = this.messages.length;
    while (place > 0 && isOlder(message.chatCode, (this.messages[place - 1] as Message).chatCode)) place--;
    this.messages.splice(place, 0, message);
  }

  /** The service has given a message of the user its code. */
  confirmMessage(temporaryKey: string, chatCode: ChatCode): void {
    const message = this.getMessage(temporaryKey);
    if (!message) return;
    this.messages.splice(this.messages.indexOf(message), 1);
    this.byCode.delete(temporaryKey);
    message.chatCode = chatCode;
    message.temporary = undefined;
    this.insert(message);
    this.fire('AppStoreMessageSent', message);
  }

  /** It stays, to be sent again. */
  failMessage(temporaryKey: string): void {
    const message = this.getMessage(temporaryKey);
    if (!message) return;
    message.temporary = FAILED;
    this.fire('AppStoreMessagesChanged', [], false);
  }

  /** On their way or failed. */
  getUnsent(): Message[] {
    return this.messages.filter(({ temporary }) => temporary);
  }

  /** The user may know more of the senders than before, or less: what was received is asked for anew. */
  forgetReceived(): void {
    this.messages = this.getUnsent();
    this.byCode = new Map(this.messages.map((message) => [String(message.chatCode), message]));
    this.hasMore = true;
    this.fire('AppStoreMessagesChanged', [], true);
  }

  /** Takes a message back that never arrived, or has come with the news. */
  removeMessage(temporaryKey: string): void {
    const message = this.getMessage(temporaryKey);
    if (!message) return;
    this.messages.splice(this.messages.indexOf(message), 1);
    this.byCode.delete(temporaryKey);
    this.fire('AppStoreMessagesChanged', [], false);
  }

  setBadges(badges: number, silent = false): void {
    if (badges === this.badges) return;
    this.badges = badges;
    lookup('TreeStore').messagesList.forgetTotals();
    if (!silent) this.fire('AppStoreBadgesChanged', badges);
  }

  setHasMore(hasMore: boolean): void {
    this.hasMore = hasMore;
  }

  getNewestMessage(): Message | undefined {
    return this.messages.at(-1);
  }

  getOldestMessage(): Message | undefined {
    return this.messages[0];
  }

  getNewestMessageKey(): ChatCode | undefined {
    return this.messages.findLast(({ temporary }) => !temporary)?.chatCode;
  }

  /** Whom the user writes to. */
  getName(): string {
    return (this.getToUserCode() !== undefined && this.toUserName) || this.itemName;
  }

  isItemChat(): boolean {
    return isSet(this.itemCode) && this.getToUserCode() === undefined;
  }

  isItemUserChat(): boolean {
    return isSet(this.itemCode) && this.getToUserCode() !== undefined;
  }

  isDirectChat(): boolean {
    return !isSet(this.itemCode);
  }

  getToUserCode(): Code | undefined {
    return isSet(this.toUserCode) && !sameCode(this.toUserCode, EVERYBODY) ? (this.toUserCode as Code) : undefined;
  }

  /** The user's own messages that the other one hasn't read. A group has no receipts. */
  getUnReadKeys(): ChatCode[] {
    if (this.isItemChat()) return [];
    return this.messages
      .filter((message) => message.isMyMessage() && !message.isRead() && !message.temporary)
      .map(({ chatCode }) => chatCode);
  }

  setRead(chatCodes: readonly ChatCode[]): void {
    const read = chatCodes.filter((chatCode) => this.getMessage(chatCode));
    for (const chatCode of read) this.getMessage(chatCode)?.setRead(true);
    if (read.length > 0) this.fire('AppStoreReadMessages', read);
  }

  getMessagesCount(): number {
    return this.messages.length;
  }

  /** Copies, for a screen that changes them. */
  getMessages(): MessageData[] {
    return this.messages.map((message) => clone({ ...message }) as MessageData);
  }

  private fire(event: ConversationEvent, ...args: unknown[]): void {
    lookup('TreeStore').fireEventInternal(event, [this, ...args]);
  }
}

type ConversationEvent =
  'AppStoreMessagesChanged' | 'AppStoreBadgesChanged' | 'AppStoreMessageSent' | 'AppStoreReadMessages';
