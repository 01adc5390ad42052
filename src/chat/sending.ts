import { now } from '../base/clock.ts';
import { type Code, sameCode } from '../base/code.ts';
import { dispatch, lookup } from '../base/registry.ts';
import { App } from '../core/app.ts';
import { isPreviewAccount } from '../core/demo-guard.ts';
import { explainFailure } from '../core/failures.ts';
import type { MessageButton } from '../core/instruction-message.ts';
import { withTyped } from '../core/returned-text.ts';
import { playSound } from '../core/sound.ts';
import { text } from '../core/texts.ts';
import type { ImageClass } from '../model/image.ts';
import type { UserChatModel } from '../model/list-records.ts';
import { type ChatCode, FAILED, type Message, type MessageData } from '../model/message.ts';
import { type ClientAnswer, isAnswered, isLogInRefused } from '../net/request.ts';
import type { BoardStore } from './board-store.ts';
import { writeChatPicture } from './chat-picture.ts';
import { joinWritten } from './composer.ts';
import { type Board, findBoard, type SendingAnswer, type SendingConfig } from './conversation.ts';

/** Pictures that the service doesn't have yet, by the temporary keys of their messages. */
const unsentPictures = new Map<string, ImageClass>();

/** What the user writes stands in the conversation at once. When it can't be sent, it stays and can be sent again. */
export class Sending {
  constructor(
    private readonly board: Board & {
      readonly viewConfig: SendingConfig;
      getItemCode(): Code | null | undefined;
      addNewMessages(messages: readonly MessageData[]): void;
      keepOrder(): void;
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
      mayHaveArrived: App.config.hasConnection,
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

  /** Also when the conversation was left: then the user hears of a failure wherever he is. */
  afterSubmitMessage(answer: SendingAnswer, temporaryKey: string): void {
    const { messagesObject, isDestroyed } = this.board;
    const { success, chatCode } = answer;
    if (success && chatCode !== undefined) {
      this.confirm(temporaryKey, chatCode);
      if (!isDestroyed) playSound('_beep.wav');
      return;
    }
    messagesObject.failMessage(temporaryKey);
    this.findRow(temporaryKey)?.set('temporary', FAILED);
    const message = messagesObject.getMessage(temporaryKey);
    if (!message || !isAuthorHere(message) || isLogInRefused(answer)) return;
    if (isAnswered(answer)) message.mayHaveArrived = false;
    this.findOut(message, (failed) => this.tellFailure(answer, failed));
  }

  /** A message whose answer was lost has come with the news, or hasn't arrived. Without any news, nobody can tell. */
  private findOut({ chatCode, mayHaveArrived }: Message, onFailed: (message: Message) => void): void {
    const report = (isKnown: boolean): void => {
      const message = this.board.messagesObject.getMessage(chatCode);
      if (message?.temporary !== FAILED || !isAuthorHere(message)) return;
      if (isKnown) message.mayHaveArrived = false;
      onFailed(message);
    };
    if (mayHaveArrived && App.config.hasConnection) lookup('TreeStore').rotate(({ success }) => report(success));
    else report(false);
  }

  /** What was sent without an answer may have come with the news. */
  confirmArrived(): void {
    const { messagesObject } = this.board;
    const gone = this.store.records.filter(({ data }) => data.temporary && !messagesObject.getMessage(data.chatCode));
    for (const { data } of gone) {
      const arrived = messagesObject.getMessages().find(({ tempKey }) => tempKey === data.chatCode);
      if (arrived) this.confirm(data.chatCode, arrived.chatCode);
    }
  }

  private confirm(temporaryKey: string, chatCode: ChatCode): void {
    unsentPictures.delete(temporaryKey);
    this.board.messagesObject.confirmMessage(temporaryKey, chatCode);
    if (!this.board.isDestroyed) this.confirmRow(temporaryKey, chatCode);
  }

  private confirmRow(temporaryKey: string, chatCode: ChatCode): void {
    const row = this.findRow(temporaryKey);
    // Another answer may have brought it already.
    if (row && this.store.findRow(chatCode)) this.store.remove(row);
    else row?.set({ chatCode, temporary: undefined });
    this.board.keepOrder();
  }

  afterSubmitPicture(answer: SendingAnswer): void {
    const { success, chatCode, fileName, scale } = answer;
    if (!success || chatCode === undefined) return;
    const message = this.board.messagesObject.getMessage(chatCode);
    if (message && fileName) message.object = writeChatPicture(fileName, false, scale);
  }

  private findRow(temporaryKey: string): UserChatModel | undefined {
    return this.board.isDestroyed ? undefined : this.store.findRow(temporaryKey);
  }

  // ------------------------------------------------------------------------------------------------ a second try

  private tellFailure(answer: ClientAnswer, message: Message): void {
    const { board } = this;
    const temporaryKey = String(message.chatCode);
    const reason = this.findReason(answer);
    const isRemoved = isAnswered(answer) && this.isItemRemoved();
    // What the service has explained has been read, and a second try wouldn't help.
    const isFinal = reason !== undefined || isPreviewAccount() || Boolean(answer.serverMessages?.length);
    // Elsewhere he reads whom he wrote to, and what. The screens of an item go with it.
    const isAway = board.isLeft || isRemoved;
    const written = isAway && message.text;
    if (isFinal) this.giveUp(temporaryKey);
    if (isFinal && !reason) return;
    const failure = reason ?? explainFailure(answer, message.getFailure());
    const isNotSaved = board.viewConfig.explainFailure?.() !== undefined;
    const failed = message.mayHaveArrived ? 'unanswered.title' : 'general.server.error.title';
    const title = text(isNotSaved ? 'general.missing.connection.title' : failed);
    const name = isRemoved ? text('item.removed.alertTitle') : board.messagesObject.getName();
    const buttons: MessageButton[] = [
      {
        text: text('chat.message.send.failed.sendAgain'),
        callback: () => findBoard(board).sendAgain(temporaryKey),
      },
      {
        text: text('cancel'),
        // What others may have read stays where it is: changed in the field, it would be a second message.
        callback: () =>
          this.findOut(message, ({ mayHaveArrived }) => mayHaveArrived || findBoard(board).giveUp(temporaryKey)),
      },
    ];
    dispatch({
      controller: 'controllerInstructions',
      action: 'showMessages',
      defaults: { highlight: 'box', ui: 'decline' },
      messages: {
        title: { text: isAway ? name : title, ui: 'decline' },
        force: isAway,
        text: withTyped(failure, written || undefined),
        hideOnMaskTap: false,
        buttonConfig: isFinal ? [] : buttons,
      },
    });
  }

  /** Why nobody can read it, if that is known. What wasn't answered may have arrived. */
  private findReason(answer: ClientAnswer): string | undefined {
    const { viewConfig, messagesObject } = this.board;
    if (isAnswered(answer)) {
      if (this.isItemRemoved()) return text('item.removed.alertText', [viewConfig.toolbar?.title]);
      const isDeleted = lookup('TreeStore').getUser(messagesObject.getToUserCode())?.deleted;
      if (isDeleted) return text('chat.message.send.accountDeleted', [messagesObject.getName()]);
    }
    return viewConfig.explainFailure?.();
  }

  private isItemRemoved(): boolean {
    const itemCode = this.board.getItemCode();
    return Boolean(itemCode) && !sameCode(itemCode, 0) && !lookup('TreeStore').getItem(itemCode);
  }

  /** The words go back into the field, to be changed or sent later. */
  giveUp(temporaryKey: string): void {
    const { messagesObject, isDestroyed } = this.board;
    const written = messagesObject.getMessage(temporaryKey)?.text;
    this.remove(temporaryKey);
    if (!written) return;
    if (isDestroyed) messagesObject.tempMessage = joinWritten(written, messagesObject.tempMessage);
    else this.takeBack(written);
  }

  private remove(temporaryKey: string): void {
    const row = this.findRow(temporaryKey);
    unsentPictures.delete(temporaryKey);
    this.board.messagesObject.removeMessage(temporaryKey);
    if (row) this.store.remove(row);
  }

  offerToSendAgain(temporaryKey: string): void {
    const config = {
      title: this.board.messagesObject.getMessage(temporaryKey)?.getFailure(),
      cancel: true,
      elements: [
        { text: text('chat.message.send.failed.sendAgain'), handler: () => this.sendAgain(temporaryKey) },
        { text: text('delete'), ui: 'decline' as const, handler: () => this.remove(temporaryKey) },
      ],
    };
    dispatch({ controller: 'controllerViews', action: 'showOptionSheet', config });
  }

  sendAgain(temporaryKey: string): void {
    const message = this.board.messagesObject.getMessage(temporaryKey);
    if (message?.temporary !== FAILED) return;
    message.temporary = temporaryKey;
    message.mayHaveArrived ||= App.config.hasConnection;
    this.findRow(temporaryKey)?.set('temporary', temporaryKey);
    const picture = unsentPictures.get(temporaryKey);
    if (picture) this.submitPicture(picture, temporaryKey);
    else this.submitMessage(message.text ?? '', temporaryKey);
  }
}

/** With a log-out the user gets his words back, and whoever logs in next must not see them. */
function isAuthorHere(message: Message): boolean {
  return message.isMyMessage() && App.config.appStatus === 2;
}

let lastKey = 0;

/** Of the present moment; two messages never have the same. */
function createTemporaryKey(): string {
  lastKey = Math.max(lastKey + 1, now());
  return `temp_${lastKey}`;
}
