import type { Code } from '../base/code.ts';
import type { ChatCode, MessageData } from '../model/message.ts';
import type { Messages } from '../model/messages.ts';

/** What a message board shows: a conversation between people, or the comments on a note. */
export interface Conversation
  extends Partial<
    Pick<
      Messages,
      | 'itemCode'
      | 'toUserCode'
      | 'badges'
      | 'setBadges'
      | 'hasMore'
      | 'getMessage'
      | 'getNewestMessageKey'
      | 'getUnReadKeys'
      | 'tempMessage'
    >
  > {
  /** Oldest first. */
  getMessages(): readonly MessageData[];
  getMessagesCount(): number;
  getToUserCode(): Code | undefined;
  isDirectChat(): boolean;
  isItemChat(): boolean;
  addMessages(messages: readonly MessageData[], silent?: boolean): unknown;
  /** Of a conversation it is a message, of a note the code of its newest comment. */
  getOldestMessage(): { chatCode: ChatCode } | ChatCode | undefined;
  /** Only of a note: comments of others that are newer. */
  getNewMessages?(chatCode: ChatCode): readonly MessageData[];
}
