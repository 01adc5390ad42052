/*
 * Shows one conversation as a list of rows with a docked toolbar and a composer, and keeps it
 * current. The conversation object holds the messages; the tree store announces changes to them,
 * and the panel turns them into rows of its own store, from which the list draws.
 * viewConfig.firstShown marks where the shown part begins, so older messages come first from what
 * the client has and then from the service. On the way in a short part is loaded; activation sets
 * the scroll position, puts the rest above and starts asking for news. What is written goes from
 * the composer to Sending, which works on the same row store.
 */
import './message-board.css';
import { Button } from '../base/button.ts';
import { type Code, sameCode } from '../base/code.ts';
import { Component } from '../base/component.ts';
import { Container } from '../base/container.ts';
import { type Markup, markup } from '../base/markup.ts';
import type { ActiveElement } from '../base/panel-lifecycle.ts';
import { lookup } from '../base/registry.ts';
import { hasView, openView, registerView } from '../base/views.ts';
import { ItemIcon } from '../components/item-icon.ts';
import { showPhoto } from '../components/pictures/show-photo.ts';
import { App } from '../core/app.ts';
import { removeFocus } from '../core/focus.ts';
import { playSound } from '../core/sound.ts';
import { text } from '../core/texts.ts';
import { sendEventTracking } from '../core/usage.ts';
import type { Item } from '../model/item.ts';
import type { UserChatModel } from '../model/list-records.ts';
import type { ChatCode, MessageData } from '../model/message.ts';
import { showProfile } from '../shell/open-profile.ts';
import { createBackButton } from '../toolkit/bar-button.ts';
import { Panel } from '../toolkit/panel.ts';
import { Toolbar } from '../toolkit/title-toolbar.ts';
import { showBoardHints } from './board-hints.ts';
import { BoardList } from './board-list.ts';
import { drawBoardRow } from './board-row.ts';
import {
  codesOf,
  findBubble,
  findEarlierStart,
  findFirstSeen,
  findStart,
  getKind,
  isWritten,
  toNewerRows,
  toRows,
  UNREAD,
} from './board-rows.ts';
import { BoardStore } from './board-store.ts';
import { canOpenCard, openCard } from './card-targets.ts';
import { readChatPicture } from './chat-picture.ts';
import { Composer } from './composer.ts';
import type { Conversation, SendingAnswer, SendingConfig } from './conversation.ts';
import { CopyPanel } from './copy-panel.ts';
import { writeDistance } from './event-card.ts';
import { Sending } from './sending.ts';
import { UnreadPull } from './unread-pull.ts';

/**
 * Merging the class into Views ties the name to its type for the functions of views.ts;
 * registerView at the end of the file adds the class itself at run time.
 */
declare module '../base/views.ts' {
  interface Views {
    viewMessages: ViewMessages;
  }
}

/** What the conversation is with: its picture, a stencil, or its letter. */
export interface InfoPicture {
  image?: string;
  mask?: string;
  letter?: string;
}

export interface BoardConfig extends SendingConfig {
  content: Conversation;
  /** Asks for new messages while the screen is open. */
  pullService?: boolean;
  toolbar?: { title?: string; bottomTitle?: string; infoPic?: InfoPicture };
  /** The user may write. */
  chatable?: boolean;
  /** The first message that is shown, if it isn't the first that the client has. */
  firstShown?: ChatCode;
}

/** Closer to its end than this, a conversation follows what is written. */
const NEAR_END = 250;
/** Room above the first unread message. */
const ROOM_ABOVE = 100;

/** A conversation: what people write to each other, and what happens in their item. */
export class ViewMessages extends Panel {
  override cls = 'viewMessages';
  override layout = 'fit' as const;
  override backgroundNoForm = true;
  /**
   * With declare no field is emitted, so a value that the base class or create has already set
   * isn't reset to undefined.
   */
  declare viewConfig: Panel['viewConfig'] & BoardConfig;
  declare list: BoardList;
  protected toolbar!: Toolbar;
  private composer!: Composer;
  private readonly spoken = Component.create({ cls: 'spokenMessages', role: 'status' });
  private toggleLoadOlderMessages!: Button;
  private readonly copyPanel = new CopyPanel();
  private readonly store = BoardStore.create();
  private unReadPullService?: UnreadPull;
  protected readonly isNote: boolean = false;
  /**
   * Turns true once the first position has been set. Until then onScroll ignores the list, which
   * starts at the top and would otherwise ask for older messages at once.
   */
  private firstTimeScrollToBottom = false;
  /**
   * True from the request until its callback. Scroll events go on at the top meanwhile, and
   * checkLoadMessages would send a further request for each of them.
   */
  private isLoadingOlder = false;
  /** So many messages of others stand below the line that was above the unread ones when the screen opened. */
  private unread = 0;
  /**
   * The store is initialized above, as Sending takes it here. The composer doesn't exist yet, so
   * it is read inside the arrow function when a text has to go back.
   */
  private readonly sending = new Sending(this, this.store, (written) => this.composer.takeBack(written));

  /** A log-in that was renewed has made the conversations anew. */
  get messagesObject(): Conversation {
    const { content } = this.viewConfig;
    // The conversation from the config gives the codes to look up and serves itself if nothing is
    // found. As the result can change, it is asked for at each use and not kept in a field.
    return lookup('TreeStore').messagesList.getMessages(content.itemCode, content.toUserCode) ?? content;
  }

  /**
   * Undefined means that the conversation isn't with one person: rows are then drawn with
   * hasSenders, the picture in the bar leads to the item instead of a profile, and renderUser has
   * rows to redraw.
   */
  get toUserCode(): Code | undefined {
    return this.messagesObject.getToUserCode();
  }

  override getItemCode(): Code | null | undefined {
    return this.messagesObject.itemCode;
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
    this.composer = Composer.create({
      draft: this.messagesObject.tempMessage ?? '',
      itemCode: this.getItemCode() ?? 0,
    });
    this.composer.addListener({
      draft: (value) => {
        // The draft is kept at the conversation and not in the panel, so the next panel for the
        // same conversation starts its composer with it.
        this.messagesObject.tempMessage = value;
      },
      sendtext: (value) => this.sending.prepareMessage(value),
      sendpicture: (picture) => this.sending.onSubmitPicture(picture),
    });
    // The composer is made even for someone who may not write, and merely hidden, so that
    // setChatable can show it later.
    this.composer.setVisible(Boolean(this.viewConfig.chatable), false);
    this.addDocked(this.toolbar, this.spoken, this.composer);
    this.listenTo(lookup('TreeStore'), 'AppStoreItemRemoved', (item) => {
      // Removals of other items are passed over. For its own item the panel hands over the text
      // that is still in the composer, as it would go with the screen.
      if (!sameCode(item.itemCode, this.getItemCode())) return;
      lookup('controllerApp').itemRemoved({ item, written: this.composer.written });
    });
    sendEventTracking({ page: 'messages' });
  }

  /**
   * A mask wins over an image, and the letter is laid over whichever there is. For a person a
   * radius of 18 at a size of 35 is more than half the side (17.5), which makes the picture round;
   * an item keeps the default corners.
   */
  private createInfoPicture({ image, mask, letter }: InfoPicture): ItemIcon {
    const isPerson = this.toUserCode !== undefined;
    return ItemIcon.create({
      cls: 'infoPic',
      size: 35,
      borderRadius: isPerson ? 18 : undefined,
      image: mask ? undefined : image,
      mask,
      textOver: letter ?? false,
      ariaLabel: text(isPerson ? 'item.messages.profile' : 'item.button.info'),
      clickFunction: () => this.onInfoPicture(),
    });
  }

  /**
   * The list must exist before listenToList, which reaches for its element and scroller. The
   * button for older messages starts hidden, and loadContent decides whether it shows.
   */
  override initComponentContent(): void {
    this.toggleLoadOlderMessages = Button.create({
      cls: 'onlyLoading',
      ariaLabel: text('more'),
      hidden: true,
      handler: () => this.showOlder(),
    });
    this.list = BoardList.create<BoardList>({
      store: this.store,
      cls: 'ux-chatlist',
      grouped: true,
      centeredHeaders: true,
      disableSelection: true,
      emptyText: text('app.messages.empty.list'),
      topElement: Container.create({ cls: 'chat-topElement', items: [this.toggleLoadOlderMessages] }),
      itemTpl: (_data, record) => this.drawRow(record),
    });
    this.add(this.list);
    this.listenToList();
    this.listenToTree();
    super.initComponentContent();
  }

  /**
   * A row follows the one above if that is a written message of the same sender in the same group.
   * Two texts by user 7 in one group: the second follows. With another group string, another
   * sender or no row above, it doesn't. The look of a row thus depends on its neighbour.
   */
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
  }

  private listenToTree(): void {
    const tree = lookup('TreeStore');
    // Compared by identity, and with the getter at the time of the event, so after a renewal it is
    // the new conversation object that matches.
    const isOwn = (conversation: unknown): boolean => conversation === this.messagesObject;
    this.listenTo(tree, 'AppStoreMessagesChanged', (conversation, messages, older) => {
      if (isOwn(conversation)) this.onMessagesChanged(messages, older);
    });
    this.listenTo(tree, 'AppStoreReadMessages', (conversation, chatCodes) => {
      if (isOwn(conversation)) this.onMessagesRead(chatCodes);
    });
    this.listenTo(tree, 'AppStoreUserChanged', ({ userCode }) => this.renderUser(userCode));
    this.listenTo(App, 'resume', () => this.onResume());
    this.listenTo(App, 'pause', () => this.unReadPullService?.waitForNext());
  }

  override onViewReady(): void {
    const messages = this.messagesObject.getMessages();
    // Copied before rows are made, since findStart and toRows count with it. The line above the
    // unread messages keeps its place even if the count at the conversation changes later.
    this.unread = this.messagesObject.badges ?? 0;
    // There are three starts. Normally it is the one from findStart. With a place to return to it
    // is the earlier of two: 40 from findStart and 25 shown last time give 25, so the remembered
    // row is there. When the panel is already rendered, the height of the list decides how few
    // messages are enough for now.
    let start = findStart(messages, this.unread);
    // The place where it was left is counted from the first message that was shown then.
    if (this.viewConfig.activeElement) start = Math.min(start, this.findShown(messages));
    else if (this.shownRendered) start = findFirstSeen(messages, this.unread, this.list.el.clientHeight);
    this.showFrom(start, messages);
    super.onViewReady();
  }

  override onViewActivated(): void {
    super.onViewActivated();
    // Comes before showPage: the position is found among the few rows that are there, and the
    // others are then put above it.
    this.adjustScrollPosition();
    this.showPage();
    // Back during the slide lets the screen arrive first, and nobody has read it.
    this.later(0, () => this.startUnReadPullService());
    const { iconOptions } = this.composer;
    showBoardHints(this.messagesObject, this.isNote && this.toolbar.el, this.viewConfig.chatable && iconOptions);
  }

  protected override afterLayout(): void {
    super.afterLayout();
    // A panel without height can't be scrolled, and adjustScrollPosition then gives up without
    // setting its flag. The next layout tries again, but not before onViewReady has loaded the
    // rows.
    if (this.viewReady) this.adjustScrollPosition();
  }

  protected override onDestroy(): void {
    this.unReadPullService?.end();
    // The copy panel was never added to this one as a child, so it is destroyed by hand.
    this.copyPanel.destroy();
    super.onDestroy();
  }

  // ------------------------------------------------------------------------------------------------------ the rows

  loadContent(messages: readonly MessageData[]): void {
    this.store.loadRecords(toRows(messages, this.unread));
    this.toggleLoadOlderMessages.setVisible(this.hasOlder(), false);
  }

  /**
   * The start is moved to where findBubble says, so that a bubble isn't cut. If that gives 10 for
   * index 12, the list begins with message 10 and firstShown is its code. A start of 0 leaves
   * firstShown undefined, which means that the client has nothing earlier. A code is kept rather
   * than an index, because indexes shift when older messages are put in front.
   */
  private showFrom(index: number, messages: readonly MessageData[]): void {
    const start = findBubble(messages, index);
    this.viewConfig.firstShown = start > 0 ? messages[start]?.chatCode : undefined;
    this.loadContent(messages.slice(start));
  }

  /** While the screen moves in there are only as many messages as can be seen, so that it does so at once. */
  private showPage(): void {
    const messages = this.messagesObject.getMessages();
    const start = findStart(messages, this.unread);
    // Rows are loaded again only if that shows more: with 60 from findStart and 85 as the first
    // shown, it begins anew at 60. After a return to an earlier place the shown part already
    // reaches far enough.
    if (start < this.findShown(messages)) this.list.addAbove(() => this.showFrom(start, messages));
  }

  /** Where the shown messages begin among all that the client has. */
  private findShown(messages: readonly MessageData[]): number {
    const { firstShown } = this.viewConfig;
    // A code that isn't found gives -1, which becomes 0: the whole list counts as shown.
    return Math.max(
      0,
      messages.findIndex(({ chatCode }) => sameCode(chatCode, firstShown)),
    );
  }

  /**
   * Older messages can be in two places: held by the client but not shown yet, or still at the
   * service.
   */
  private hasOlder(): boolean {
    return this.viewConfig.firstShown !== undefined || Boolean(this.messagesObject.hasMore);
  }

  /** Newer ones, oldest first. */
  addNewMessages(messages: readonly MessageData[]): void {
    // Stands before the filter, which has to see the store as the confirmation leaves it.
    this.sending.confirmArrived();
    // Messages that have a row already are dropped, so the same message arriving twice adds
    // nothing. If none is left, the method ends without sound or scrolling.
    const added = messages.filter(({ chatCode }) => !this.store.findRow(chatCode));
    const [first] = added;
    if (!first) return;
    // Measured before the rows are added, as they make the range longer. At a range of 1000 a
    // position of 800 is 200 from the end, and the list follows; at 700 it is 300, and the reader
    // stays where he is.
    const { range, position } = this.list.scroller.getAxis('vertical');
    const last = this.store.getAt(this.store.getCount() - 1);
    const rows = toNewerRows(added, last);
    // If the first new row lacks the first new message, or there is no new row, the message has
    // gone into the last bubble. That row is already in the store, so it must be told to draw
    // itself again.
    if (!rows[0] || !codesOf(rows[0]).includes(String(first.chatCode))) last?.notifyWatchers();
    this.store.add(...rows);
    const isMine = ({ fromUserCode }: MessageData): boolean => sameCode(fromUserCode, App.config.myUserCode);
    const others = added.filter((message) => !isMine(message));
    // The count runs from the end, so it grows with what others add: 3 unread and 2 new make 5,
    // and the line stays above the same message when rows are made again. At 0 there is no line,
    // and none should appear while somebody is reading.
    if (this.unread > 0) this.unread += others.length;
    if (others.length > 0) this.speak(others);
    // The first added message decides for the whole batch: one's own makes no sound and scrolls to
    // the end from wherever the list stands.
    const isOwn = isMine(first);
    if (!isOwn && Number(App.config.userConfig?.inAppNotificationSound) === 1) playSound('inAppNotification.mp3');
    if (isOwn || range - position < NEAR_END) this.setScrollerToBottom(true);
    // Last, because it may make the rows anew and then needs the updated unread count.
    this.keepOrder();
  }

  /** The order is that of the codes, as when the conversation is opened anew: what isn't sent yet stands last. */
  keepOrder(): void {
    if (this.store.isInOrder()) return;
    const { range, position } = this.list.scroller.getAxis('vertical');
    const messages = this.messagesObject.getMessages();
    // Loads from the first shown message on, so the reader keeps the part he had. The distance to
    // the end was taken before, and whoever was near it is brought back there.
    this.list.addAbove(() => this.loadContent(messages.slice(this.findShown(messages))));
    if (range - position < NEAR_END) this.setScrollerToBottom();
  }

  /** A screen reader says what arrives, without leaving what somebody is doing. */
  private speak(messages: readonly MessageData[]): void {
    // Needs the rows in the store, else just the typed text can be said. If a bubble holds 11, 12
    // and 13 and the last two are new, 11 is not among the new codes, so 12 gives the first joined
    // part and 13 the second. If the bubble began with 12, both give the text of the whole row,
    // and the Set leaves it once.
    const codes = messages.map(({ chatCode }) => String(chatCode));
    const said = messages.map(({ chatCode, text: typed }) => {
      const record = this.store.findRow(chatCode);
      const row = record && this.list.getNode(record);
      if (!row) return typed ?? '';
      const [first = '', ...joined] = codesOf(record);
      // A bubble that was there before isn't said again, but what has come into it.
      const parts = codes.includes(first) ? [] : [...row.querySelectorAll<HTMLElement>('.cMB.break')];
      // biome-ignore lint/performance/useDomNodeTextContent: keeps the words of neighbouring elements apart
      return (parts[joined.indexOf(String(chatCode))] ?? row).innerText;
    });
    this.spoken.setHTML(markup`${[...new Set(said)].join('\n')}`);
  }

  private onMessagesChanged(messages: readonly MessageData[], older: boolean): void {
    if (!older) {
      this.addNewMessages(messages);
      return;
    }
    // Whatever the client now has is shown, the messages it held back before included, so
    // firstShown becomes undefined.
    this.list.addAbove(() => this.showFrom(0, this.messagesObject.getMessages()));
  }

  private onMessagesRead(chatCodes: readonly ChatCode[]): void {
    // Messages that are not shown have no row and are passed over.
    for (const chatCode of chatCodes) this.store.findRow(chatCode)?.set('messageRead', 1);
  }

  /** The new picture or name of a member shows at once. */
  renderUser(userCode?: Code): void {
    // With one person the rows are drawn without senders, so there is nothing to change. Without a
    // userCode each row is drawn again.
    if (this.toUserCode !== undefined) return;
    for (const record of this.store.records) {
      if (userCode === undefined || sameCode(record.data.fromUserCode, userCode)) record.notifyWatchers();
    }
  }

  // ---------------------------------------------------------------------------------------------------- scrolling

  setScrollerToBottom(animated = false): void {
    this.list.scrollToEnd(animated);
  }

  /** At first one sees what is new, or the end. */
  private adjustScrollPosition(): void {
    const { scroller } = this.list;
    // Takes effect once. Without height it returns before the flag is set, so that a later layout
    // can do it.
    if (this.firstTimeScrollToBottom || scroller.container.clientHeight === 0) return;
    this.firstTimeScrollToBottom = true;
    // A remembered place or a certain message is left to hightlightListNode; scrolling here would
    // compete with it.
    if (this.viewConfig.activeElement) return;
    const unread = this.store.records.find(({ data }) => (data.object as { type?: string } | null)?.type === UNREAD);
    const row = unread && this.list.getNode(unread);
    // An unread line at 900 is scrolled to 800, so that a bit of what was read before stays in
    // sight.
    if (row) scroller.scrollTo({ y: scroller.getNodeInfo(row).offsetStart - ROOM_ABOVE });
    else this.setScrollerToBottom();
    this.fillScreen();
  }

  /** Where the conversation was left, or a certain message. */
  override hightlightListNode(element: ActiveElement): void {
    const { byId, activeId } = element;
    const { scroller } = this.list;
    // Without height no offset can be measured, and the list would land in the wrong place.
    if (scroller.container.clientHeight === 0) throw new Error('The conversation is not laid out yet');
    // A message whose row is in the store is highlighted by its code. For another kind of element,
    // or a code without a row, the list returns to the place recorded in the element.
    const row = byId === 'chatCode' && activeId ? this.store.findRow(activeId) : undefined;
    if (row) {
      const node = this.list.getNode(row);
      if (node) this.list.highlightNode(this.store.indexOf(row), scroller.getNodeInfo(node).offsetStart - ROOM_ABOVE);
      return;
    }
    this.list.returnTo(element);
  }

  private onScroll(): void {
    const { scroller } = this.list;
    // The offset may be below 0 while the list is pulled past its top, so it isn't compared with 0
    // alone.
    if (this.firstTimeScrollToBottom && scroller.getOffset().y <= 0) this.checkLoadMessages();
  }

  // ------------------------------------------------------------------------------------------------ older messages

  private checkLoadMessages(): void {
    if (!this.hasOlder() || this.isLoadingOlder) return;
    // A list that still glides would go on moving while rows are put above it.
    this.list.scroller.stopMomentumAnimation();
    this.showOlder();
  }

  /** What the client has comes first; then the service is asked. */
  private showOlder(): void {
    if (this.viewConfig.firstShown === undefined) {
      this.loadMessages();
      return;
    }
    const messages = this.messagesObject.getMessages();
    // Goes back a step within what the client has. If findEarlierStart gives 50 for a first shown
    // index of 100, the list is made anew from about 50, and firstShown moves along until it is
    // undefined.
    const start = findEarlierStart(this.findShown(messages));
    this.list.addAbove(() => this.showFrom(start, messages));
    this.fillScreen();
  }

  /** Of a few short messages, nobody could scroll to those before. */
  private fillScreen(): void {
    // With a range of 0 there is no scroll event that could ask for more. Through showOlder this
    // repeats itself until the list can be scrolled, nothing older is left or a request is under
    // way.
    if (this.list.scroller.getAxis('vertical').range <= 0) this.checkLoadMessages();
  }

  loadMessages(): void {
    const { messagesObject } = this;
    // May be a message or a bare code; the request takes the code in either case.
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
      // The callback gets just the outcome; the messages themselves come in through
      // AppStoreMessagesChanged. The panel may be gone by the time of the answer, and its button
      // with it.
      callbackFunction: ({ success }) => {
        if (this.isDestroyed) return;
        this.isLoadingOlder = false;
        this.toggleLoadOlderMessages.setLoading(false);
        this.toggleLoadOlderMessages.setVisible(this.hasOlder(), false);
        // Not after a failure: a short list would send the same request again at once, and so on
        // without end.
        if (success) this.fillScreen();
      },
    });
  }

  // ---------------------------------------------------------------------------------------------------- being current

  startUnReadPullService(): void {
    if (!this.viewConfig.pullService || this.isGone) return;
    // Made at the first call and then kept. It gets a function instead of the conversation, so
    // that it asks for the current one after a renewal.
    this.unReadPullService ??= new UnreadPull(() => this.messagesObject);
    this.unReadPullService.pull();
  }

  override onMinutesTicker(): void {
    this.onResume();
  }

  onResume(): void {
    if (!this.viewReady || this.isGone) return;
    this.startUnReadPullService();
    // "Today" has become "yesterday".
    if (this.store.isOtherDay()) this.list.refresh();
    // Follows the refresh, which may replace the elements. The time is read as milliseconds from
    // the data attribute of each element, so nothing has to be drawn again to bring the distance
    // up to date.
    for (const el of this.list.el.querySelectorAll<HTMLElement>('.displayTime')) {
      const name = el.parentElement?.querySelector('.fromName')?.textContent;
      el.textContent = writeDistance(new Date(Number(el.dataset.time)), name);
    }
  }

  // ------------------------------------------------------------------------------------------------------ sending

  afterSubmitMessage(answer: SendingAnswer, temporaryKey: string): void {
    this.sending.afterSubmitMessage(answer, temporaryKey);
  }

  afterSubmitPicture(answer: SendingAnswer, temporaryKey: string): void {
    this.sending.afterSubmitPicture(answer);
    this.sending.afterSubmitMessage(answer, temporaryKey);
  }

  sendAgain(temporaryKey: string): void {
    this.sending.sendAgain(temporaryKey);
  }

  giveUp(temporaryKey: string): void {
    this.sending.giveUp(temporaryKey);
  }

  // --------------------------------------------------------------------------------------------------------- taps

  private onItemTap(index: number, _row: HTMLElement, name?: string): void {
    const record = this.store.getAt(index);
    // A tap beside the named parts of a row does nothing. A name other than the three below counts
    // as a tap on the object of the message.
    if (!record || !name) return;
    const { object, fromUserCode, chatCode } = record.data;
    if (name === 'failed') this.sending.offerToSendAgain(chatCode);
    else if (name === 'user') this.showProfile(fromUserCode, record);
    else if (name === 'picture') showPhoto(readChatPicture(object as string).image);
    else this.onChatObjectCall(object, record);
  }

  private onChatObjectCall(object: unknown, record: UserChatModel): void {
    // The map lies over the conversation, which stays.
    if (getKind(object) !== 'itemLocation') this.rememberPlace(record);
    openCard(object, this.getItem(), this.getHistory());
  }

  /** Every conversation is a screen of its own. */
  override getHistory() {
    // Hands on the same viewConfig object, not a copy, so firstShown and the remembered place are
    // found again by onViewReady.
    return { view: this.viewName, config: { id: false as const, viewConfig: this.viewConfig } };
  }

  private onInfoPicture(): void {
    if (this.toUserCode !== undefined) {
      this.showProfile(this.toUserCode);
      return;
    }
    // Without one person on the other side the item is opened; if it isn't in the tree any more,
    // the tap has no effect.
    const itemObject = this.getItem();
    if (!itemObject) return;
    this.rememberPlace();
    openView('panelItem', { itemObject });
  }

  private showProfile(userObject: Code, record?: UserChatModel): void {
    // Checked first, so that no place is remembered for a screen that can't be opened.
    if (!hasView('panelSearchUserProfile')) return;
    this.rememberPlace(record);
    showProfile(userObject);
  }

  /** The message that was tapped, else the first that can be seen, will stand where it is now. */
  private rememberPlace(record = this.list?.getFirstMessage()): void {
    this.setActiveElement(record?.data.chatCode ?? null, '', this.list?.scroller);
    const { activeElement } = this.viewConfig;
    // The code tells which message it was, and firstRow where its row stood. Without a row the
    // code is null and there is no place to keep.
    if (record && activeElement) activeElement.firstRow = this.list.getRowPlace(record);
  }

  // ------------------------------------------------------------------------------------------------------- the bars

  setTitle(top: string, bottom: string): void {
    this.toolbar.setTitle({ top, bottom });
  }

  setChatable(on: boolean): void {
    this.composer.setVisible(on, false);
  }
}

// Runs when the module is loaded, so whoever opens the view by name needs this module imported
// before.
registerView('viewMessages', ViewMessages);
