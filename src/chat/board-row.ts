/*
 * Turns one record of a conversation into markup. `drawBoardRow` looks at the kind of its object:
 * written messages become bubbles, the unread mark a line, and the rest cards. Both bubbles and
 * cards take the sender's name, picture and time from `getSource`. A card needs an event that can
 * be read and an item that it is about; where one is missing, a notice takes its place. The markup
 * has no handlers of its own: buttons and cards carry a `name` by which a tap can be told apart.
 */
import { sameCode } from '../base/code.ts';
import { type Markup, type MarkupValue, markup } from '../base/markup.ts';
import { lookup } from '../base/registry.ts';
import { App } from '../core/app.ts';
import { formatDate } from '../core/dates.ts';
import { prepareTextForPrinting, text } from '../core/texts.ts';
import { getImageUrl } from '../core/urls.ts';
import { type ChatEvent, readChatEvent } from '../model/chat-event.ts';
import type { Item } from '../model/item.ts';
import type { UserChatModel } from '../model/list-records.ts';
import { getKind, isEmo, isPicture, isWritten, UNREAD } from './board-rows.ts';
import { findEventItem } from './chat-helper.ts';
import { readChatPicture } from './chat-picture.ts';
import { drawEventCard, drawHeader, drawSource, type EventSource } from './event-card.ts';

/**
 * What a row can't tell from its own record, because it depends on the conversation or on the row
 * above.
 */
export interface RowSetting {
  /** The conversation's item. */
  item?: Item;
  /** Several people write here: each message says whose it is. */
  hasSenders: boolean;
  /** The row above is of the same sender. */
  follows: boolean;
  /** Whether a tap on the card leads anywhere. */
  opens: (kind: string, event?: ChatEvent) => boolean;
}

/**
 * Width of a picture in a bubble. The height is worked out from it, so the row has its size before
 * the picture has loaded.
 */
const PICTURE_WIDTH = 200;

/** A message of a conversation, or something that has happened in its item. */
export function drawBoardRow(record: UserChatModel, setting: RowSetting): Markup {
  const { object } = record.data;
  if (isWritten(object)) return drawBubble(record.data, setting);
  if (getKind(object) === UNREAD) {
    return markup`<div class="unreadMessagesItem ux-standard-list-not-selectable">${text('item.chat.entry.unreadMessages')}</div>`;
  }
  // Whatever is neither written nor the unread mark ends up here, even an unknown kind: `drawCard`
  // has a notice for it.
  return markup`<div class="message-container ux-standard-list-not-selectable">${drawCard(record.data, setting)}</div>`;
}

// ------------------------------------------------------------------------------------------------------------ bubbles

function drawBubble(data: UserChatModel['data'], { hasSenders, follows }: RowSetting): Markup {
  const sender = getSource(data);
  const { isOwn } = sender;
  // One's own messages go without face and name, even in a group.
  const isNamed = hasSenders && !isOwn;
  const face = markup`<img src="${sender.picture ?? getImageUrl('individual.png')}" alt="">`;
  // A hidden member has no profile to look at.
  const person = sameCode(data.fromUserCode, 0)
    ? markup`<div class="renderuser">${face}</div>`
    : markup`<button type="button" class="ux-list-button renderuser chatButton" name="user" aria-label="${sender.name}">${face}</button>`;
  return markup`<div class="message-container item-message ux-standard-list-not-selectable ${isOwn ? 'message-right' : 'message-left'} ${follows && 'message-follows'}">
    ${isNamed && markup`<div class="message-pic-container">${person}</div>`}<div class="message"><div class="message-text-container ${isPicture(data.object) && 'message-picture'}">
      ${isNamed && markup`<div class="message-text-header">${sender.name}</div>`}${isPicture(data.object) ? drawPicture(data.object) : drawText(data)}
      <div class="message-text-footer message-header"><span class="message-time">${formatDate(sender.time, App.config.formatTime)}</span>${
        isOwn && markup`<span class="message-status">${drawStatus(data)}</span>`
      }</div></div></div></div>`;
}

function drawPicture(object: string): Markup {
  const { image, ratio = 1 } = readChatPicture(object);
  // The ratio is height to width: 1.5 gives 300, and a picture without one is drawn as a square of
  // 200.
  const height = Math.round(PICTURE_WIDTH * ratio);
  return markup`<button type="button" class="ux-list-button message-picture-container" name="picture" aria-label="${text('item.chat.picture')}"><img class="message-picture-image" src="${image.getSource('small')}" width="${PICTURE_WIDTH}" height="${height}" alt=""></button>`;
}

function drawText({ text: typed, compressText, fromUserName }: UserChatModel['data']): Markup {
  const print = (line: string): Markup =>
    prepareTextForPrinting(line, { values: { userName: fromUserName ?? '' }, lineBreaks: true });
  // A record without `compressText` is a single message. Otherwise its lines are drawn as blocks
  // in one bubble, with `break` from the second on, and each is checked for `emo` by itself.
  if (!compressText) return markup`<div class="message-text ${isEmo(typed) && 'emo'}" dir="auto">${print(typed)}</div>`;
  const blocks = compressText.map(
    (line, index) =>
      markup`<div class="cMB ${index > 0 && 'break'} ${isEmo(line) && 'emo'}"><div class="cT" dir="auto">${print(line)}</div></div>`,
  );
  return markup`<div class="message-text"><div class="compressedMessages">${blocks}</div></div>`;
}

/** On its way, sent, read, or failed: then a tap offers to send it again. */
function drawStatus({ temporary, messageRead }: UserChatModel['data']): Markup {
  // Has to be asked first: 'error' is also a `temporary` value and would otherwise look like a
  // message on its way.
  if (temporary === 'error') {
    return markup`<button type="button" class="ux-list-button message-failed" name="failed" aria-label="${text('chat.message.send.failed.sendAgain')}"><span class="message_process error"></span></button>`;
  }
  if (temporary) return markup`<span class="message_process processing"></span>`;
  // A missing `messageRead` counts as 0 and gives the single check.
  return markup`<span class="message_process ${Number(messageRead ?? 0) === 0 ? 'check' : 'doublecheck'}"></span>`;
}

/** Whoever has left is no longer known by more than the name in his messages. */
function getSource(data: UserChatModel['data']): EventSource {
  const user = lookup('TreeStore').getUser(data.fromUserCode);
  return {
    name: user?.name || data.fromUserName || '',
    isOwn: sameCode(data.fromUserCode, App.config.myUserCode),
    picture: user?.getPicture(),
    time: data.createTime ?? new Date(0),
  };
}

// -------------------------------------------------------------------------------------------------------------- cards

const PLAIN_CARDS: Record<string, string> = {
  itemPictures: 'item.pictures.changed',
  itemUserJoined: 'item.user.joined',
};

/**
 * Plain cards come first, as they need neither event nor item. For the others `card` stays empty
 * if the event can't be read or its item isn't found, and the notice at the end is drawn.
 */
function drawCard(data: UserChatModel['data'], { item, opens }: RowSetting): Markup {
  const { object } = data;
  const kind = getKind(object);
  const source = getSource(data);
  const key = PLAIN_CARDS[kind];
  if (key) return wrap(markup`<div class="plainCard">${text(key)}${drawSource(source)}</div>`, opens(kind));
  const event = readChatEvent(object);
  const about = event && findEventItem(event, item);
  // Comments are drawn from the raw object, which holds the whole run, but they too need their
  // item.
  const card =
    event?.kind === 'comment' ? about && drawComments(object, source) : about && drawEventCard(event, about, source);
  if (event && card) {
    // Not all events have a status. A deleted one keeps its card, but a tap on it leads nowhere,
    // whatever `opens` would say.
    const isDeleted = 'status' in event && event.status === 'deleted';
    return wrap(card, !isDeleted && opens(kind, event), isDeleted);
  }
  const missing = markup`<div class="cardHeader"><div class="cardHeading"><div class="title">${text('chat.message.missing.version.title')}</div>${drawSource(source)}</div></div>
    <div class="cardInfo">${text('chat.message.missing.version.text')}</div>`;
  return wrap(missing, opens('missing'));
}

/**
 * Only a card that leads somewhere gets the button classes and the name.
 */
function wrap(content: Markup, isTappable: boolean, isDeleted = false): Markup {
  const cls = isDeleted ? 'eventCard isDeleted' : 'eventCard';
  if (!isTappable) return markup`<div class="${cls}">${content}</div>`;
  return markup`<div class="ux-list-button renderbutton chatButton ${cls}" name="card">${content}</div>`;
}

/**
 * One comment, or a run of them in `compressed`. A `chatObject` makes it a picture, otherwise
 * `text` counts.
 */
interface CommentObject {
  fromUserCode?: number;
  newNoteChat: { noteTitle?: string; text?: string; chatObject?: string };
  compressed?: CommentObject[];
}

/** Comments of one run: texts one by one, pictures that follow each other side by side. */
function drawComments(object: unknown, source: EventSource): Markup {
  // A single comment has no `compressed` and is treated as a run of one.
  const { compressed = [object as CommentObject], newNoteChat } = object as CommentObject;
  const groups: CommentObject[][] = [];
  for (const comment of compressed) {
    const last = groups.at(-1);
    // A picture joins the group before it if that began with a picture. Text, picture, picture,
    // text gives three groups, so a group of several holds nothing but pictures.
    if (last?.[0]?.newNoteChat.chatObject && comment.newNoteChat.chatObject) last.push(comment);
    else groups.push([comment]);
  }
  return markup`${drawHeader('note', text('item.chat.entry.noteChat.added.subject'), source)}
    <div class="cardTitle">${newNoteChat.noteTitle}</div>${groups.map((group) => drawCommentGroup(group, source))}`;
}

/** So many fit into the widest card; how many are shown depends on its width. */
const MOST_PICTURES = 5;

function drawCommentGroup(group: CommentObject[], source: EventSource): Markup {
  // Groups are created with their first comment, so there is always one.
  const [first] = group as [CommentObject];
  // Comments of a run can have different authors. If the code is missing or the user is unknown,
  // the sender of the whole record stands in.
  const author = first.fromUserCode === undefined ? undefined : lookup('TreeStore').getUser(first.fromUserCode);
  const { name, picture } = author ? { name: author.name, picture: author.getPicture() } : source;
  const pictures = group.slice(0, MOST_PICTURES).map(({ newNoteChat }, index): MarkupValue => {
    const { image } = readChatPicture(newNoteChat.chatObject ?? '');
    // How many follow this picture in the group. With eight, the five that are drawn carry +7 down
    // to +3, so the number is right wherever the row is cut off. The last of all has none.
    const more = group.length - index - 1;
    return markup`<span><img src="${image.getSource('small')}" alt="" loading="lazy">${more > 0 && markup`<b>+${more}</b>`}</span>`;
  });
  // The first comment decides for the whole group, as texts are never grouped.
  return markup`<div class="cardComment">${picture && markup`<img src="${picture}" alt="">`}<div><div class="author">${name}</div>${
    first.newNoteChat.chatObject
      ? markup`<div class="cardPictures">${pictures}</div>`
      : prepareTextForPrinting(first.newNoteChat.text ?? '', { lineBreaks: true })
  }</div></div>`;
}
