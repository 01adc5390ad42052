import type { Code } from '../base/code.ts';
import { lookup } from '../base/registry.ts';
import { EVERYBODY, type MessageAnswer } from '../core/protocol.ts';
import type { ImageClass } from '../model/image.ts';
import type { ChatCode, MessageData } from '../model/message.ts';
import type { Messages } from '../model/messages.ts';
import type { ClientAnswer } from '../net/request.ts';

/** What a message board shows: a conversation between people, or the comments on a note. */
export interface Conversation
  extends Pick<Messages, 'getMessage' | 'failMessage' | 'confirmMessage' | 'removeMessage' | 'getName'>,
    Partial<
      Pick<
        Messages,
        | 'itemCode'
        | 'toUserCode'
        | 'badges'
        | 'setBadges'
        | 'hasMore'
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
}

/** As requests name it, with how much of it the client has. */
export function describeConversation(conversation: Conversation) {
  return {
    itemCode: conversation.isDirectChat() ? 0 : conversation.itemCode,
    chatUserCode: conversation.getToUserCode() ?? EVERYBODY,
    chatCode: conversation.getNewestMessageKey?.(),
  };
}

export type SendingAnswer = MessageAnswer & ClientAnswer;

/** The screen of a conversation, as far as sending needs it. */
export interface Board {
  readonly isDestroyed: boolean;
  readonly isLeft: boolean;
  readonly messagesObject: Conversation;
  afterSubmitMessage(answer: SendingAnswer, temporaryKey: string): void;
  afterSubmitPicture(answer: SendingAnswer, temporaryKey: string): void;
  sendAgain(temporaryKey: string): void;
  /** Takes a message back into the field. */
  giveUp(temporaryKey: string): void;
}

/** The conversation may have been left and opened again while its message was on its way. */
export function findBoard(board: Board): Board {
  if (!board.isLeft) return board;
  const open = lookup('viewport').getActiveView() as unknown as Partial<Board> | undefined;
  return open?.messagesObject === board.messagesObject ? (open as Board) : board;
}

type Send<T> = (board: Board, content: T, temporaryKey: string) => void;

/** How to send what is written in a conversation. */
export interface SendingConfig {
  onSendMessage: Send<string>;
  onSendPicture: Send<ImageClass>;
  /** Why nothing more can be sent here; without a reason it can be tried again. */
  explainFailure?: () => string | undefined;
  /** `title` names the item, where the conversation is about one. */
  toolbar?: { title?: string };
  onBeforeSendMessage?: (board: Board, content: string | ImageClass, key: string, message: MessageData) => void;
}
