/*
 * Opens a conversation in its view and carries what is written there to the server. The view gets
 * two callbacks along with the conversation and calls them with its board, the content and a
 * temporary key. The key travels with the request and comes back to the board beside the answer,
 * so that the board can tell which message was meant. The one controller is registered when the
 * module loads, and others reach it by name.
 */
import type { Anim } from '../base/animation.ts';
import { lookup, register } from '../base/registry.ts';
import { openView } from '../base/views.ts';
import { uploadPicture } from '../components/pictures/file-upload.ts';
import { getActiveItemCode } from '../core/active-item.ts';
import { getFirstLetter } from '../core/helpers.ts';
import { text } from '../core/texts.ts';
import { getImageUrl, getUrl } from '../core/urls.ts';
import type { ImageClass } from '../model/image.ts';
import type { Messages } from '../model/messages.ts';
import type { HistoryEntry } from '../shell/view-request.ts';
import { type Board, describeConversation, findBoard } from './conversation.ts';
import type { InfoPicture } from './message-board.ts';

declare module '../base/registry.ts' {
  interface Controllers {
    controllerChat: ChatController;
  }
}

/** So many messages are drawn before the screen comes in. */
const DRAWN_AT_ONCE = 30;

/** Opens conversations, and sends what is written in them. */
class ChatController {
  /** Without a conversation it is the one of the item that the user works in. */
  showChat({ chat, history, activeElement, anim }: ShowChatOptions): void {
    // Nothing opens if no conversation is given and the active item has none either.
    const conversation = chat ?? lookup('TreeStore').messagesList.getMessages(getActiveItemCode());
    if (!conversation) return;
    const viewConfig = {
      content: conversation,
      pullService: true,
      toolbar: { ...getTitle(conversation), infoPic: getPicture(conversation) },
      chatable: isChatable(conversation),
      activeElement,
      onSendMessage: (board: Board, message: string, key: string) => this.sendMessage(board, message, key),
      onSendPicture: (board: Board, picture: ImageClass, key: string) => this.sendPicture(board, picture, key),
    };
    // With 30 messages the screen is drawn before it comes in, with 31 it no longer waits for
    // that. Without a history entry, false is passed on.
    openView('viewMessages', viewConfig, {
      showRendered: conversation.getMessagesCount() <= DRAWN_AT_ONCE,
      anim,
      history: history ?? false,
      config: { id: false },
    });
  }

  sendMessage(board: Board, message: string, tempKey: string): void {
    const messagesObject = board.messagesObject as Messages;
    lookup('TreeStore').synchronize({
      url: 'chatDataUser',
      blockRequests: true,
      params: { action: 'insert', message: message.trim(), tempKey, ...describeConversation(messagesObject) },
      // The board is looked up when the answer arrives, not when the message is sent, because the
      // user may have left the screen and opened the conversation again meanwhile.
      callbackFunction: (answer) => findBoard(board).afterSubmitMessage(answer, tempKey),
    });
  }

  sendPicture(board: Board, picture: ImageClass, tempKey: string): void {
    const messagesObject = board.messagesObject as Messages;
    uploadPicture(picture, {
      url: 'chatDataUser',
      paramsToSend: { action: 'insert', tempKey, ...describeConversation(messagesObject) },
      fileUploadOptions: { setDisplayPic: false, alertOnError: false },
      // The outcome of the upload stands last, so it replaces any success field in the answer. As
      // alertOnError is off, the board learns of a failure from this field.
      callback: (success, answer) => findBoard(board).afterSubmitPicture({ ...answer, success }, tempKey),
    });
  }
}

interface ShowChatOptions {
  chat?: Messages;
  history?: HistoryEntry;
  activeElement?: object;
  anim?: Anim;
}

/**
 * A conversation about an item has the item's name above the word for news. Between two people the
 * title stays empty and only the other's name shows below. One with a member about an item shows
 * both names.
 */
function getTitle(conversation: Messages): { title: string; bottomTitle: string } {
  if (conversation.isItemChat()) return { title: conversation.itemName, bottomTitle: text('news') };
  return {
    title: conversation.isDirectChat() ? '' : conversation.itemName,
    bottomTitle: conversation.toUserName ?? '',
  };
}

function getPicture(conversation: Messages): InfoPicture {
  const { toUserPicture, itemPicture } = conversation;
  const locate = (folder: string, file: string): string => getUrl(`kvi/${folder}/small/${encodeURIComponent(file)}`);
  // Only undefined means that no single person is addressed; then the item's picture stands for
  // the conversation, or the first letter of its name. A person without a picture gets the mask.
  if (conversation.getToUserCode() === undefined)
    return itemPicture ? { image: locate('item', itemPicture) } : { letter: getFirstLetter(conversation.itemName) };
  return toUserPicture ? { image: locate('user', toUserPicture) } : { mask: getImageUrl('individual_mask.png') };
}

/** Nobody writes about a deleted item, nor to members who are hidden from him. */
function isChatable(conversation: Messages): boolean {
  // A conversation whose item isn't found, or that has none, stays open for writing.
  const item = lookup('TreeStore').getItem(conversation.itemCode);
  if (!item) return true;
  // In an anonymized item only writing to everybody is barred; a conversation with one person goes
  // on. The status is turned into a number first, so "1" as text counts as well.
  return Number(item.status) !== 1 && !(item.isAnonymized() && conversation.getToUserCode() === undefined);
}

register('controllerChat', new ChatController());
