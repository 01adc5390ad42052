import './message-board.css';
import { Button } from '../base/button.ts';
import { now } from '../base/clock.ts';
import { type Code, sameCode } from '../base/code.ts';
import { Container } from '../base/container.ts';
import type { Markup } from '../base/markup.ts';
import type { ActiveElement } from '../base/panel-lifecycle.ts';
import { dispatch, lookup } from '../base/registry.ts';
import { Store } from '../base/store.ts';
import { hasView, openView, registerView } from '../base/views.ts';
import { ItemIcon } from '../components/item-icon.ts';
import { showPhoto } from '../components/pictures/show-photo.ts';
import { App } from '../core/app.ts';
import { getSimpleTime } from '../core/dates.ts';
import { removeFocus } from '../core/focus.ts';
import type { MessageAnswer } from '../core/protocol.ts';
import { getServerTime } from '../core/server-time.ts';
import { playSound } from '../core/sound.ts';
import { text } from '../core/texts.ts';
import { sendEventTracking } from '../core/usage.ts';
import type { ImageClass } from '../model/image.ts';
import type { Item } from '../model/item.ts';
import { UserChatModel } from '../model/list-records.ts';
import type { ChatCode, MessageData } from '../model/message.ts';
import { createBackButton } from '../toolkit/bar-button.ts';
import { Panel } from '../toolkit/panel.ts';
import { Toolbar } from '../toolkit/title-toolbar.ts';
import { showBoardHints } from './board-hints.ts';
import { BoardList } from './board-list.ts';
import { drawBoardRow, getDeviceTime } from './board-row.ts';
import { codesOf, getKind, isPicture, isWritten, toRows, UNREAD } from './board-rows.ts';
import { canOpenCard, openCard } from './card-targets.ts';
import { readChatPicture, writeChatPicture } from './chat-picture.ts';
import { Composer } from './composer.ts';
import type { Conversation } from './conversation.ts';
import { CopyPanel } from './copy-panel.ts';
import { writeDistance } from './event-card.ts';
import { UnreadPull } from './unread-pull.ts';

declare module '../base/views.ts' {
  interface Views {
    viewMessages: ViewMessages;
  }
}

type Send<T> = (board: ViewMessages, content: T, temporaryKey: string) => void;

export interface BoardConfig {
  content: Conversation;
  /** Asks for new messages while the screen is open. */
  pullService?: boolean;
  toolbar?: { title?: string; bottomTitle?: string; infoPic?: { image?: string; mask?: string } };
  /** The user may write. */
  chatable?: boolean;
  onSendMessage: Send<string>;
  onSendPicture: Send<ImageClass>;
  onBeforeSendMessage?: (board: ViewMessages, content: string | ImageClass, key: string, message: MessageData) => void;
}

/** Closer to its end than this, a conversation follows what is written. */
const NEAR_END = 250;
/** Room above the first unread message. */
const ROOM_ABOVE = 100;

/** Pictures that the service doesn't have yet, by the temporary keys of their messages. */
const unsentPictures = new Map<string, ImageClass>();

class BoardStore extends Store<UserChatModel> {
  override model = UserChatModel;

  override getGroupString({ data }: UserChatModel): string {
    return getSimpleTime(getDeviceTime(data), { time: false, week: true, writtenMonth: true });
  }
}

/** A conversation: what people write to each other, and what happens in their item. */
export class ViewMessages extends Panel {
  override cls = 'viewMessages';
  override layout = 'fit' as const;
  override backgroundNoForm = true;
  declare viewConfig: Panel['viewConfig'] & BoardConfig;
  declare list: BoardList;
  private toolbar!: Toolbar;
  private composer!: Composer;
  private toggleLoadOlderMessages!: Button;
  private readonly copyPanel = new CopyPanel();
  private readonly store = BoardStore.create();
  private unReadPullService?: UnreadPull;
  private firstTimeScrollToBottom = false;
  private isLoadingOlder = false;
  /** Where the list stood while it had this height. */
  private place = { top: 0, height: 0 };

  /** A log-in that was renewed has made the conversations anew. */
  get messagesObject(): Conversation {
    const { content } = this.viewConfig;
    if (!content.getMessage) return content;
    return lookup('TreeStore').messagesList.getMessages(content.itemCode, content.toUserCode) ?? content;
  }

  get toUserCode(): Code | undefined {
    return this.messagesObject.getToUserCode();
  }

  private getItem(): Item | undefined {
    return lookup('TreeStore').getItem(this.messagesObject.itemCode);
  }

  protected override initComponent(): void {
    super.initComponent();
    const { title, bottomTitle, infoPic } = this.viewConfig.toolbar ?? {};
    this.toolbar = Toolbar.create({
      left: [createBackButton(() => this.onBackAction())],
      right: infoPic ? [this.createInfoPicture(infoPic)] : [],
      titleTop: title,
      titleBottom: bottomTitle,
    });
    this.composer = Composer.create({ draft: this.messagesObject.tempMessage ?? '' });
    this.composer.addListener({
      draft: (value) => {
        this.messagesObject.tempMessage = value;
      },
      sendtext: (value) => this.prepareMessage(value),
      sendpicture: (picture) => this.onSubmitPicture(picture),
    });
    this.composer.setVisible(Boolean(this.viewConfig.chatable), false);
    this.addDocked(this.toolbar, this.composer);
    sendEventTracking({ page: 'messages' });
  }

  private createInfoPicture({ image, mask }: { image?: string; mask?: string }): ItemIcon {
    const isPerson = this.toUserCode !== undefined;
    return ItemIcon.create({
      cls: 'infoPic',
      size: 35,
      borderRadius: isPerson ? 18 : undefined,
      image: mask ? undefined : image,
      mask,
      textOver: false,
      ariaLabel: text(isPerson ? 'item.messages.profile' : 'item.button.info'),
      clickFunction: () => this.onInfoPicture(),
    });
  }

  override initComponentContent(): void {
    this.toggleLoadOlderMessages = Button.create({
      cls: 'onlyLoading',
      ariaLabel: text('more'),
      hidden: true,
      handler: () => this.loadMessages(),
    });
    this.list = BoardList.create<BoardList>({
      store: this.store,
      cls: 'ux-chatlist',
      grouped: true,
      centeredHeaders: true,
      disableSelection: true,
      topElement: Container.create({ cls: 'chat-topElement', items: [this.toggleLoadOlderMessages] }),
      itemTpl: (_data, record) => this.drawRow(record),
    });
    this.add(this.list);
    this.listenToList();
    this.listenToTree();
    super.initComponentContent();
  }

  private drawRow(record: UserChatModel): Markup {
    const above = this.store.getAt(this.store.indexOf(record) - 1);
    return drawBoardRow(record, {
      item: this.getItem(),
      hasSenders: this.toUserCode === undefined,
      follows:
        above !== undefined &&
        isWritten(above.data.object) &&
        sameCode(above.data.fromUserCode, record.data.fromUserCode) &&
        this.store.getGroupString(above) === this.store.getGroupString(record),
      opens: canOpenCard,
    });
  }

  private listenToList(): void {
    const { list } = this;
    list.addListener('itemtap', (_list, index, row, _event, name) => this.onItemTap(index, row, name));
    list.addListener('itemtaphold', (_list, index, _row, event) => this.copyPanel.show(this.store.getAt(index), event));
    this.listen(list.itemsEl, 'doubletap', (event) => {
      this.copyPanel.show(list.getRecord(event.target as Element), event);
    });
    // A finger that goes on into the keyboard puts it away.
    this.listen(list.itemsEl, 'drag', ({ pageY }) => {
      if (this.composer.messageFieldForSheet.isFocused && pageY > innerHeight) removeFocus();
    });
    list.scroller.addListener('scroll', () => this.onScroll());
    const observer = new ResizeObserver(() => this.keepInView());
    observer.observe(list.scroller.container);
    this.own(() => observer.disconnect());
  }

  private listenToTree(): void {
    const tree = lookup('TreeStore');
    const isOwn = (conversation: unknown): boolean => conversation === this.messagesObject;
    this.listenTo(tree, 'AppStoreMessagesChanged', (conversation, messages, older) => {
      if (isOwn(conversation)) this.onMessagesChanged(messages, older);
    });
    this.listenTo(tree, 'AppStoreReadMessages', (conversation, chatCodes) => {
      if (isOwn(conversation)) this.onMessagesRead(chatCodes);
    });
    this.listenTo(tree, 'AppStoreItemRemoved', (item) => {
      if (this.messagesObject.itemCode && sameCode(item.itemCode, this.messagesObject.itemCode)) {
        lookup('controllerApp').itemRemoved({ item });
      }
    });
    this.listenTo(tree, 'AppStoreUserChanged', ({ userCode }) => this.renderUser(userCode));
    this.listenTo(App, 'resume', () => this.onResume());
    this.listenTo(App, 'pause', () => this.unReadPullService?.waitForNext());
  }

  override onViewReady(): void {
    this.loadContent(this.messagesObject.getMessages());
    super.onViewReady();
    this.startUnReadPullService();
  }

  override onViewActivated(): void {
    super.onViewActivated();
    this.adjustScrollPosition();
    const isNote = !this.messagesObject.getMessage;
    const { iconOptions } = this.composer;
    showBoardHints(this.messagesObject, isNote && this.toolbar.el, this.viewConfig.chatable && iconOptions);
  }

  protected override afterLayout(): void {
    super.afterLayout();
    if (this.viewReady) this.adjustScrollPosition();
  }

  protected override onDestroy(): void {
    this.unReadPullService?.end();
    this.copyPanel.destroy();
    super.onDestroy();
  }

  // ------------------------------------------------------------------------------------------------------ the rows

  loadContent(messages: readonly MessageData[]): void {
    this.store.loadRecords(toRows(messages, this.messagesObject.badges));
    this.toggleLoadOlderMessages.setVisible(Boolean(this.messagesObject.hasMore), false);
  }

  private findRow(chatCode: ChatCode): UserChatModel | undefined {
    return this.store.records.find(({ data }) => data.chatCode === String(chatCode));
  }

  private hasRow(chatCode: ChatCode): boolean {
    return this.store.records.some((record) => codesOf(record).includes(String(chatCode)));
  }

  /** Newer ones, oldest first. */
  addNewMessages(messages: readonly MessageData[]): void {
    const added = messages.filter(({ chatCode }) => !this.hasRow(chatCode));
    const [first] = added;
    if (!first) return;
    const { range, position } = this.list.scroller.getAxis('vertical');
    this.store.add(...added.map((message) => new UserChatModel(message)));
    const isOwn = sameCode(first.fromUserCode, App.config.myUserCode);
    if (!isOwn && Number(App.config.userConfig?.inAppNotificationSound) === 1) playSound('inAppNotification.mp3');
    if (isOwn || range - position < NEAR_END) this.setScrollerToBottom(true);
  }

  private onMessagesChanged(messages: readonly MessageData[], older: boolean): void {
    if (!older) {
      this.addNewMessages(messages);
      return;
    }
    const { scroller } = this.list;
    const fromEnd = scroller.getAxis('vertical').content - scroller.getOffset().y;
    this.loadContent(this.messagesObject.getMessages());
    scroller.updateBoundary();
    scroller.setOffset({ x: 0, y: fromEnd - scroller.getAxis('vertical').content });
  }

  private onMessagesRead(chatCodes: readonly ChatCode[]): void {
    for (const chatCode of chatCodes) this.findRow(chatCode)?.set('messageRead', 1);
  }

  /** The new picture or name of a member shows at once. */
  renderUser(userCode?: Code): void {
    if (this.toUserCode !== undefined) return;
    for (const record of this.store.records) {
      if (userCode === undefined || sameCode(record.data.fromUserCode, userCode)) record.notifyWatchers();
    }
  }

  // ---------------------------------------------------------------------------------------------------- scrolling

  setScrollerToBottom(animated = false): void {
    const { scroller } = this.list;
    scroller.updateBoundary();
    // The field may just have become lower: the end is wanted, not what was in view before.
    this.place.height = scroller.container.clientHeight;
    scroller.scrollTo({ y: scroller.getAxis('vertical').range }, animated);
  }

  /** At first one sees what is new, or the end. */
  private adjustScrollPosition(): void {
    const { scroller } = this.list;
    if (this.firstTimeScrollToBottom || scroller.container.clientHeight === 0) return;
    this.firstTimeScrollToBottom = true;
    if (this.viewConfig.activeElement) return;
    const unread = this.store.records.find(({ data }) => (data.object as { type?: string } | null)?.type === UNREAD);
    const row = unread && this.list.getNode(unread);
    if (row) scroller.scrollTo({ y: scroller.getNodeInfo(row).offsetStart - ROOM_ABOVE });
    else this.setScrollerToBottom();
    this.fillScreen();
  }

  /** Where the conversation was left, or a certain message. */
  override hightlightListNode({ byId, activeId, scrollPosition = 0 }: ActiveElement): void {
    const { scroller } = this.list;
    if (scroller.container.clientHeight === 0) throw new Error('The conversation is not laid out yet');
    const row = byId === 'chatCode' && this.store.records.find((record) => codesOf(record).includes(String(activeId)));
    if (row) {
      const node = this.list.getNode(row);
      if (node) this.list.highlightNode(this.store.indexOf(row), scroller.getNodeInfo(node).offsetStart - ROOM_ABOVE);
      return;
    }
    scroller.updateBoundary();
    scroller.scrollTo({ y: scrollPosition });
  }

  private onScroll(): void {
    const { scroller } = this.list;
    const height = scroller.container.clientHeight;
    if (height === this.place.height) this.place.top = scroller.getOffset().y;
    if (this.firstTimeScrollToBottom && scroller.getOffset().y <= 0) this.checkLoadMessages();
  }

  /** When the keyboard opens or the message grows, the same messages stay above it. */
  private keepInView(): void {
    const { scroller } = this.list;
    const { clientHeight: height } = scroller.container;
    const { top, height: before } = this.place;
    if (height === 0 || height === before) return;
    if (before > 0) scroller.scrollTo({ y: top + before - height });
    this.place = { top: scroller.getOffset().y, height };
  }

  // ------------------------------------------------------------------------------------------------ older messages

  private checkLoadMessages(): void {
    if (!this.messagesObject.hasMore || this.isLoadingOlder) return;
    this.list.scroller.stopMomentumAnimation();
    this.loadMessages();
  }

  /** Of a few short messages, nobody could scroll to those before. */
  private fillScreen(): void {
    if (this.list.scroller.getAxis('vertical').range <= 0) this.checkLoadMessages();
  }

  loadMessages(): void {
    const { messagesObject } = this;
    const oldest = messagesObject.getOldestMessage();
    this.isLoadingOlder = true;
    this.toggleLoadOlderMessages.setLoading(true);
    lookup('TreeStore').synchronize({
      url: 'chatData',
      blockRequests: true,
      params: {
        itemCode: messagesObject.itemCode,
        userCode: messagesObject.toUserCode,
        oldestMessage: typeof oldest === 'object' ? oldest.chatCode : oldest,
      },
      callbackFunction: ({ success }) => {
        if (this.isDestroyed) return;
        this.isLoadingOlder = false;
        this.toggleLoadOlderMessages.setLoading(false);
        this.toggleLoadOlderMessages.setVisible(Boolean(messagesObject.hasMore), false);
        if (success) this.fillScreen();
      },
    });
  }

  // ---------------------------------------------------------------------------------------------------- being current

  startUnReadPullService(): void {
    if (!this.viewConfig.pullService || this.isGone) return;
    this.unReadPullService ??= new UnreadPull(() => this.messagesObject);
    this.unReadPullService.pull();
  }

  override onMinutesTicker(): void {
    this.onResume();
  }

  onResume(): void {
    if (!this.viewReady || this.isGone) return;
    this.startUnReadPullService();
    for (const el of this.list.el.querySelectorAll<HTMLElement>('.displayTime')) {
      el.textContent = writeDistance(new Date(Number(el.dataset.time)));
    }
  }

  // ------------------------------------------------------------------------------------------------------ sending

  private prepareMessage(written: string): void {
    const message = this.addOwnMessage({ text: written });
    this.viewConfig.onBeforeSendMessage?.(this, written, String(message.chatCode), message);
    this.submitMessage(written, String(message.chatCode));
  }

  private onSubmitPicture(picture: ImageClass): void {
    const object = writeChatPicture(picture.getSource(false), picture.isTemporary);
    const message = this.addOwnMessage({ text: '', object });
    unsentPictures.set(String(message.chatCode), picture);
    this.viewConfig.onBeforeSendMessage?.(this, picture, String(message.chatCode), message);
    this.submitPicture(picture, String(message.chatCode));
  }

  /** It stands in the conversation before the service knows of it. */
  private addOwnMessage(content: Pick<MessageData, 'text' | 'object'>): MessageData {
    const createTime = getServerTime();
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
    this.messagesObject.addMessages([message], true);
    this.addNewMessages([message]);
    return message;
  }

  submitMessage(written: string, temporaryKey: string): void {
    this.viewConfig.onSendMessage(this, written, temporaryKey);
  }

  submitPicture(picture: ImageClass, temporaryKey: string): void {
    this.viewConfig.onSendPicture(this, picture, temporaryKey);
  }

  afterSubmitMessage({ success, chatCode }: Partial<MessageAnswer>, temporaryKey: string): void {
    if (this.isDestroyed) return;
    const row = this.findRow(temporaryKey);
    if (success && chatCode !== undefined) {
      // Another answer may have brought it already.
      if (row && this.hasRow(chatCode)) this.store.remove(row);
      else row?.set({ chatCode, temporary: undefined });
      playSound('_beep.wav');
      return;
    }
    row?.set('temporary', 'error');
    this.showSubmissionError(temporaryKey);
  }

  afterSubmitPicture(answer: Partial<MessageAnswer>, temporaryKey: string): void {
    const { success, chatCode, fileName, scale } = answer;
    if (success && chatCode !== undefined) {
      unsentPictures.delete(temporaryKey);
      const message = this.messagesObject.getMessage?.(chatCode);
      if (message && fileName) message.object = writeChatPicture(fileName, false, scale);
    }
    this.afterSubmitMessage(answer, temporaryKey);
  }

  private showSubmissionError(temporaryKey: string): void {
    const row = this.findRow(temporaryKey);
    const takeBack = (): void => this.composer.setText(row?.data.text ?? '');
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
          { text: text('cancel'), callback: () => row && !isPicture(row.data.object) && takeBack() },
        ],
      },
    });
  }

  private offerToSendAgain(temporaryKey: string): void {
    const config = {
      title: text('chat.message.send.failed.title'),
      cancel: true,
      elements: [{ text: text('chat.message.send.failed.sendAgain'), handler: () => this.sendAgain(temporaryKey) }],
    };
    dispatch({ controller: 'controllerViews', action: 'showOptionSheet', config });
  }

  private sendAgain(temporaryKey: string): void {
    const row = this.findRow(temporaryKey);
    if (!row || this.isDestroyed) return;
    row.set('temporary', temporaryKey);
    const message = this.messagesObject.getMessage?.(temporaryKey);
    if (message) message.temporary = temporaryKey;
    const picture = unsentPictures.get(temporaryKey);
    if (picture) this.submitPicture(picture, temporaryKey);
    else this.submitMessage(row.data.text, temporaryKey);
  }

  // --------------------------------------------------------------------------------------------------------- taps

  private onItemTap(index: number, _row: HTMLElement, name?: string): void {
    const record = this.store.getAt(index);
    if (!record || !name) return;
    const { object, fromUserCode, chatCode } = record.data;
    if (name === 'failed') this.offerToSendAgain(chatCode);
    else if (name === 'user') this.showProfile(fromUserCode);
    else if (name === 'picture') showPhoto(readChatPicture(object as string).image);
    else this.onChatObjectCall(object);
  }

  private onChatObjectCall(object: unknown): void {
    // The map lies over the conversation, which stays.
    if (getKind(object) !== 'itemLocation') this.rememberPlace();
    openCard(object, this.getItem(), this.getHistory());
  }

  /** Every conversation is a screen of its own. */
  override getHistory() {
    return { view: this.viewName, config: { id: false as const, viewConfig: this.viewConfig } };
  }

  private onInfoPicture(): void {
    if (this.toUserCode !== undefined) {
      this.showProfile(this.toUserCode);
      return;
    }
    const itemObject = this.getItem();
    if (!itemObject) return;
    this.rememberPlace();
    openView('panelItem', { itemObject });
  }

  private showProfile(userObject: Code): void {
    if (!hasView('panelSearchUserProfile')) return;
    this.rememberPlace();
    openView('panelSearchUserProfile', { userObject }, { showRendered: false });
  }

  private rememberPlace(): void {
    this.setActiveElement(null, '', this.list.scroller);
  }

  // ------------------------------------------------------------------------------------------------------- the bars

  setTitle(top: string, bottom: string): void {
    this.toolbar.setTitle({ top, bottom });
  }

  setChatable(on: boolean): void {
    this.composer.setVisible(on, false);
  }
}

let lastKey = 0;

/** Of the present moment; two messages never have the same. */
function createTemporaryKey(): string {
  lastKey = Math.max(lastKey + 1, now());
  return `temp_${lastKey}`;
}

registerView('viewMessages', ViewMessages);
