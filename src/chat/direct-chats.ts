/*
 * Lists the direct chats and opens the one that is tapped or that begins by picking a user. The
 * messagesList of the tree is the source: a refresh filters its chats, turns each into a plain row
 * and refills the shared directChats store, from which the list draws. Events of the tree and the
 * minutes ticker run this same refresh. Both ways into a chat end in one dispatch to
 * controllerChat. Listeners are set up before the list exists, so a refresh that comes too early
 * does nothing.
 */
import type { Button } from '../base/button.ts';
import type { Code } from '../base/code.ts';
import { type Markup, type MarkupValue, markup } from '../base/markup.ts';
import { dispatch, lookup } from '../base/registry.ts';
import { hasView, openView, registerView } from '../base/views.ts';
import { drawPersonPicture } from '../components/member-row.ts';
import { drawNewsCount } from '../components/news-count.ts';
import { setActiveItemCode } from '../core/active-item.ts';
import { formatDate, getSimpleTime } from '../core/dates.ts';
import { getDemoConfig } from '../core/hints.ts';
import { readServerTime } from '../core/server-time.ts';
import { prepareTextForPrinting, text, writeHeading } from '../core/texts.ts';
import { sendEventTracking } from '../core/usage.ts';
import type { MessagesListModel } from '../model/list-records.ts';
import { stores } from '../model/list-stores.ts';
import type { Messages } from '../model/messages.ts';
import type { Correspondent } from '../model/messages-list.ts';
import { User } from '../model/user.ts';
import { createBarButton } from '../toolkit/bar-button.ts';
import { List } from '../toolkit/list.ts';
import { ListPagingPlugin } from '../toolkit/list-paging.ts';
import { Panel } from '../toolkit/panel.ts';
import { Toolbar } from '../toolkit/title-toolbar.ts';
import { getKind } from './board-rows.ts';

/**
 * Adds the name to the type of the view registry and has no effect at run time. The key has to
 * match the one given to registerView at the end.
 */
declare module '../base/views.ts' {
  interface Views {
    panelMessagesList: ViewMessagesList;
  }
}

/**
 * The largest unit comes first, so comparing two sorter strings as text compares their times.
 */
const SORT_FORMAT = 'Y-m-d H:i:s';
const ROWS_PER_PAGE = 25;

/** The user's chats with single people, the newest first. */
export class ViewMessagesList extends Panel {
  override hasMenuToolbar = true;
  override layout = 'fit' as const;
  override listHighLightEvent = 'show' as const;
  /**
   * With declare this line gives only a type and no value; initComponentContent assigns the list,
   * and refreshList checks that it has.
   */
  declare list: List<MessagesListModel>;
  /**
   * The same button sits in the toolbar and serves as the action of the empty list, so it has to
   * exist before initComponentContent runs.
   */
  private writeButton!: Button;

  protected override initComponent(): void {
    super.initComponent();
    this.writeButton = createBarButton('Button_writeMessage.png', text('search.users'), () => this.onWriteAction());
    this.writeButton.setVisible(hasView('panelSheetServerUser'), false);
    this.addDocked(Toolbar.create({ titleBottom: text('app.menu.messages'), right: [this.writeButton] }));
    const tree = lookup('TreeStore');
    for (const event of [
      'AppStoreItemRemoved',
      'AppStoreMessagesChanged',
      'AppStoreMessageSent',
      'AppStoreBadgesChanged',
    ] as const) {
      // A change is not applied to a single row: whichever of these events arrives, the rows are
      // built anew from the tree.
      this.listenTo(tree, event, () => this.refreshList());
    }
    sendEventTracking({ page: 'messagesList' });
  }

  override initComponentContent(): void {
    // The store lives outside this view and may still hold rows from an earlier use, so it is
    // emptied before the list is bound to it.
    stores.directChats.removeAll(true);
    this.list = List.create<List<MessagesListModel>>({
      store: stores.directChats,
      cls: 'ux-list ux-standard-list directChats',
      emptyText: text('app.messages.empty.list'),
      emptyAction: this.writeButton,
      deferEmptyText: false,
      selectedItemCls: 'selected',
      plugins: [new ListPagingPlugin({ autoPaging: true, showItems: ROWS_PER_PAGE })],
      itemTpl: (data) => drawRow(data as unknown as ChatRow),
      codeOf: ({ toUserCode }) => toUserCode,
    });
    this.list.addListener('itemtap', (_list, index) => this.onItemtapAction(index));
    this.add(this.list);
    // This has to follow the assignment of the list, because refreshList returns at once without
    // it.
    this.refreshList();
    super.initComponentContent();
  }

  refreshList(): void {
    // The listeners are registered in initComponent, so an event can arrive before the list is
    // there; a late one can also find the view gone.
    if (this.isGone || !this.list) return;
    const chats = Object.values(lookup('TreeStore').messagesList.getMessagesList());
    const rows = chats.filter((chat) => chat.isDirectChat()).map(createRow);
    stores.directChats.refill(rows, this.viewConfig.activeElement);
  }

  override onMinutesTicker(): void {
    // The time in a row is written when the row is drawn, so the rows are refilled to keep it up
    // to date.
    this.refreshList();
  }

  private onItemtapAction(index: number): void {
    const { toUserCode } = this.list.store.getAt(index)?.data ?? {};
    // A row holds only what is needed for drawing, so the chat itself is looked up again by the
    // code of the other person. If the tree has none, the tap has no effect.
    const chat = lookup('TreeStore').messagesList.getMessages(0, toUserCode);
    if (!chat) return;
    this.setActiveElement(toUserCode ?? null, '', this.list.scroller);
    // Tells by which field the active element is identified, matching codeOf of the list. Without
    // an active element the assignment goes to a throwaway object.
    Object.assign(this.viewConfig.activeElement ?? {}, { byId: 'toUserCode' });
    this.showChat(chat);
  }

  private showChat(chat: Messages): void {
    dispatch({ controller: 'controllerChat', action: 'showChat', chat, history: this.getHistory() });
  }

  /** The user picks somebody to write to. */
  private onWriteAction(): void {
    const isTablet = lookup('viewport').tabletMode;
    const viewConfig = {
      hasBackButton: false,
      invite: false,
      force: true,
      skip: { nonAppUser: true },
      // The picked user is first turned into a chat by getDirectChat, then takes the same path as
      // a tapped row.
      onSelectUser: (user: Correspondent) => this.showChat(lookup('TreeStore').messagesList.getDirectChat(user)),
    };
    openView(isTablet ? 'panelPopupServerUser' : 'panelSheetServerUser', viewConfig);
  }

  override onViewReady(): void {
    super.onViewReady();
    setActiveItemCode();
  }

  override onViewActivated(): void {
    super.onViewActivated();
    if (getDemoConfig('viewMessagesList')) return;
    dispatch({
      controller: 'controllerInstructions',
      action: 'showMessages',
      defaults: { highlight: 'mask', ui: 'confirm' },
      messages: {
        title: { text: text('app.demo.viewMessagesList.title') },
        text: text('app.demo.viewMessagesList.msg'),
      },
    });
  }
}

interface ChatRow {
  toUserCode: Code;
  name: string;
  picture: string;
  /** "You", when the last word was the user's. */
  subName: string;
  badges: number;
  createTime?: Date;
  sorter: string;
  lastMessageObject?: string | null;
  lastMessageText?: string;
  lastMessageUserName?: string;
  fromUserCode?: Code;
}

/**
 * Copies out of a chat what drawRow and the sorting need. A chat without a newest message still
 * gets a row: its subName is empty, and without a date its sorter is an empty string.
 */
function createRow(chat: Messages): ChatRow {
  const { toUserCode, toUserName = '', toUserPicture, badges } = chat;
  const message = chat.getNewestMessage();
  const shown = message?.summarize();
  const created = readServerTime(message?.createTime);
  return {
    toUserCode: toUserCode as Code,
    name: toUserName,
    picture: new User(toUserCode as Code, toUserName, toUserPicture).getPicture(),
    subName: message?.isMyMessage() ? text('you') : '',
    badges,
    createTime: created,
    sorter: created ? formatDate(created, SORT_FORMAT) : '',
    lastMessageObject: shown?.object,
    lastMessageText: shown?.text,
    lastMessageUserName: message?.getSenderName(),
    fromUserCode: message?.fromUserCode,
  };
}

function drawRow(row: ChatRow): Markup {
  const { name, picture, badges, createTime, subName } = row;
  return markup`<div class="ux-standard-list-item-wrapper ${badges > 0 && 'hasBadges'}">
    ${drawPersonPicture(picture)}
    <div class="ux-standard-list-content">
      <div class="ux-standard-list-line"><div class="ux-standard-list-title">${name}</div>
        <div class="ux-standard-list-time">${createTime && getSimpleTime(createTime)}</div></div>
      <div class="ux-standard-list-line"><div class="ux-standard-list-text">${subName && markup`<b>${writeHeading(subName)}</b> `}${summarize(row)}</div>${drawNewsCount(badges)}</div>
    </div><div class="option_narrow"></div></div>`;
}

/**
 * Kinds of messages for which the row shows a fixed text, whatever the message itself says.
 */
const PLAIN: Record<string, string> = { itemPictures: 'item.pictures.changed', chatPicture: 'item.chat.picture' };

/**
 * Chooses the line below the name, the special kinds first: somebody joining is told with the
 * sender's name, then come the fixed texts of PLAIN, and anything else shows its own text. Links
 * are off there, as the whole row already reacts to a tap.
 */
function summarize({ lastMessageObject, lastMessageText, lastMessageUserName = '' }: ChatRow): MarkupValue {
  const kind = getKind(lastMessageObject);
  if (kind === 'itemUserJoined') return text('chat.message.userJoined', [lastMessageUserName]);
  if (PLAIN[kind]) return text(PLAIN[kind]);
  return prepareTextForPrinting(lastMessageText ?? '', { values: { userName: lastMessageUserName }, links: false });
}

// Runs when the module is loaded; the import alone makes the view available under this name.
registerView('panelMessagesList', ViewMessagesList);
