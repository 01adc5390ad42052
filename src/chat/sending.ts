import { now } from '../base/clock.ts';
import { dispatch } from '../base/registry.ts';
import { tellNotSaved } from '../core/alert.ts';
import { App } from '../core/app.ts';
import { isPreviewAccount } from '../core/demo-guard.ts';
import type { MessageAnswer } from '../core/protocol.ts';
import { playSound } from '../core/sound.ts';
import { text } from '../core/texts.ts';
import type { ImageClass } from '../model/image.ts';
import type { UserChatModel } from '../model/list-records.ts';
import type { MessageData } from '../model/message.ts';
import { isPicture } from './board-rows.ts';
import type { BoardStore } from './board-store.ts';
import { writeChatPicture } from './chat-picture.ts';
import type { Board, SendingConfig } from './conversation.ts';

/** Pictures that the service doesn't have yet, by the temporary keys of their messages. */
const unsentPictures = new Map<string, ImageClass>();

/** What the user writes stands in the conversation at once. When it can't be sent, it stays and can be sent again. */
export class Sending {
  constructor(
    private readonly board: Board & {
      readonly viewConfig: SendingConfig;
      addNewMessages(messages: readonly MessageData[]): void;
      setScrollerToBottom(animated?: boolean): void;
    },
    private readonly store: BoardStore,
    /** Puts a text back into the field. */
    private readonly takeBack: (written: string) => void,
  ) {}

  prepareMessage(written: string): void {
    const message = this.addOwnMessage({ text: written });
    this.board.viewConfig.onBeforeSendMessage?.(this.board, written, String(message.chatCode), message);
    this.submitMessage(written, String(message.chatCode));
  }

  onSubmitPicture(picture: ImageClass): void {
    const object = writeChatPicture(picture.getSource(false), picture.isTemporary);
    const message = this.addOwnMessage({ text: '', object });
    unsentPictures.set(String(message.chatCode), picture);
    void this.showWhole(picture, this.store.findRow(String(message.chatCode)));
    this.board.viewConfig.onBeforeSendMessage?.(this.board, picture, String(message.chatCode), message);
    this.submitPicture(picture, String(message.chatCode));
  }

  /** How high a picture is shows only when it has been read. */
  private async showWhole(picture: ImageClass, row?: UserChatModel): Promise<void> {
    const image = new Image();
    image.src = picture.getSource(false);
    await image.decode().catch(() => {});
    if (this.board.isDestroyed || image.naturalWidth === 0) return;
    const ratio = image.naturalHeight / image.naturalWidth;
    row?.set('object', writeChatPicture(image.src, picture.isTemporary, ratio));
    this.board.setScrollerToBottom(true);
  }

  private addOwnMessage(content: Pick<MessageData, 'text' | 'object'>): MessageData {
    const createTime = new Date(now());
    const key = createTemporaryKey();
    const message = {
      ...content,
      chatCode: key,
      temporary: key,
      createTime,
      displayTime: createTime,
      fromUserCode: App.config.myUserCode,
      fromUserName: text('me'),
    };
    this.board.messagesObject.addMessages([message], true);
    this.board.addNewMessages([message]);
    return message;
  }

  private submitMessage(written: string, temporaryKey: string): void {
    this.board.viewConfig.onSendMessage(this.board, written, temporaryKey);
  }

  private submitPicture(picture: ImageClass, temporaryKey: string): void {
    this.board.viewConfig.onSendPicture(this.board, picture, temporaryKey);
  }

  // -------------------------------------------------------------------------------------------------- the answers

  afterSubmitMessage({ success, chatCode }: Partial<MessageAnswer>, temporaryKey: string): void {
    const row = this.store.findRow(temporaryKey);
    if (success && chatCode !== undefined) {
      // Another answer may have brought it already.
      if (row && this.store.findRow(chatCode)) this.store.remove(row);
      else row?.set({ chatCode, temporary: undefined });
      playSound('_beep.wav');
      return;
    }
    row?.set('temporary', 'error');
    const reason = this.board.viewConfig.explainFailure?.();
    if (reason) tellNotSaved(reason);
    if (reason || isPreviewAccount()) this.giveUp(temporaryKey);
    else this.showSubmissionError(temporaryKey);
  }

  afterSubmitPicture(answer: Partial<MessageAnswer>, temporaryKey: string): void {
    const { success, chatCode, fileName, scale } = answer;
    if (!success || chatCode === undefined) return;
    unsentPictures.delete(temporaryKey);
    const message = this.board.messagesObject.getMessage?.(chatCode);
    if (message && fileName) message.object = writeChatPicture(fileName, false, scale);
  }

  // ------------------------------------------------------------------------------------------------ a second try

  private showSubmissionError(temporaryKey: string): void {
    dispatch({
      controller: 'controllerInstructions',
      action: 'showMessages',
      defaults: { highlight: 'box', ui: 'decline' },
      messages: {
        title: { text: text('general.server.error.title') },
        text: text('chat.message.send.failed.title'),
        hideOnMaskTap: false,
        buttonConfig: [
          { text: text('chat.message.send.failed.sendAgain'), callback: () => this.sendAgain(temporaryKey) },
          { text: text('cancel'), callback: () => this.giveUp(temporaryKey) },
        ],
      },
    });
  }

  /** The words go back into the field, to be changed or sent later. */
  private giveUp(temporaryKey: string): void {
    const written = this.store.findRow(temporaryKey)?.data;
    this.remove(temporaryKey);
    if (written && !isPicture(written.object)) this.takeBack(written.text);
  }

  private remove(temporaryKey: string): void {
    const row = this.store.findRow(temporaryKey);
    unsentPictures.delete(temporaryKey);
    this.board.messagesObject.removeMessage?.(temporaryKey);
    if (row && !this.board.isDestroyed) this.store.remove(row);
  }

  offerToSendAgain(temporaryKey: string): void {
    const config = {
      title: text('chat.message.send.failed.title'),
      cancel: true,
      elements: [
        { text: text('chat.message.send.failed.sendAgain'), handler: () => this.sendAgain(temporaryKey) },
        { text: text('delete'), ui: 'decline' as const, handler: () => this.remove(temporaryKey) },
      ],
    };
    dispatch({ controller: 'controllerViews', action: 'showOptionSheet', config });
  }

  private sendAgain(temporaryKey: string): void {
    const row = this.store.findRow(temporaryKey);
    if (!row || this.board.isDestroyed) return;
    row.set('temporary', temporaryKey);
    const message = this.board.messagesObject.getMessage?.(temporaryKey);
    if (message) message.temporary = temporaryKey;
    const picture = unsentPictures.get(temporaryKey);
    if (picture) this.submitPicture(picture, temporaryKey);
    else this.submitMessage(row.data.text, temporaryKey);
  }
}

let lastKey = 0;

/** Of the present moment; two messages never have the same. */
function createTemporaryKey(): string {
  lastKey = Math.max(lastKey + 1, now());
  return `temp_${lastKey}`;
}
