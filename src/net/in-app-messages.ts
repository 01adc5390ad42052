/*
 * Turns fresh messages of other members into banners and passes them on, followed by the item
 * notes that are already made. Each message is first checked for age and author, then sorted:
 * plain text, pictures and pay-off requests become chat banners, while other events get their
 * words from `describeEvent`. That function sees the item only through the `EventItem` built here,
 * which supplies names, units and dates. Nothing is kept between calls.
 */
import { HOUR, now } from '../base/clock.ts';
import type { Code } from '../base/code.ts';
import type { MarkupValue } from '../base/markup.ts';
import { lookup, registered } from '../base/registry.ts';
import { App } from '../core/app.ts';
import { formatDate, getLastDay } from '../core/dates.ts';
import { logDebug, logError } from '../core/log.ts';
import { writeAmount } from '../core/numbers.ts';
import { readServerTime } from '../core/server-time.ts';
import { prepareTextForPrinting, text } from '../core/texts.ts';
import { readChatEvent, showWholeDays } from '../model/chat-event.ts';
import { describeEvent, type EventItem } from '../model/event-words.ts';
import type { Message } from '../model/message.ts';
import type { Messages } from '../model/messages.ts';
import { findUser } from '../model/people.ts';
import { type InAppNote, toPictureUrl } from './in-app-notes.ts';

/** What was written in a conversation, the newest last. */
export interface ChatNews {
  conversation: Messages;
  messages: readonly Message[];
  /** The conversation has just begun. */
  isNew: boolean;
}

/** Hands over what an answer brought: what others have said and done, then invitations and requests to join. */
export function processInAppMessages(news: { messages: readonly ChatNews[]; items: readonly InAppNote[] }): void {
  const controller = registered('controllerInAppNotification');
  // Without a controller, the optional call skips its argument too, so no message is even looked
  // at.
  controller?.showMessages({ messages: [...news.messages.flatMap(makeNotes), ...news.items] });
}

function makeNotes({ conversation, messages }: ChatNews): InAppNote[] {
  return messages.flatMap((message) => {
    // The `try` stands inside the loop so that a message that can't be read, such as one with the
    // time "soon", costs only its own banner.
    try {
      return (isNews(message) && makeNote(conversation, message)) || [];
    } catch (error) {
      logError('Message could not added to inAppMessage queue', String(error));
      return [];
    }
  });
}

/** Somebody else has written it within the last hour. */
function isNews(message: Message): boolean {
  const created = readServerTime(message.createTime);
  if (!created) throw new TypeError(`${message.createTime} is no time`);
  const age = now() - created.getTime();
  // At 11:00, a message of 10:01 is 59 minutes old and passes, one of 9:59 doesn't; exactly an
  // hour still counts. A server time ahead of this clock gives a negative age and passes as well.
  if (age > HOUR || message.isMyMessage()) return false;
  logDebug(`StoreTreeList.processInAppMessages(): adding message (timeDiff: ${age})`);
  return true;
}

function makeNote(conversation: Messages, message: Message): InAppNote | undefined {
  const { object, text: written } = message;
  // Members may be hidden from each other.
  const userName = message.fromUserName || text('somebody');
  if (!object) {
    const options = { values: { userName }, lineBreaks: true, links: false };
    return makeChatNote(conversation, message, userName, prepareTextForPrinting(written, options));
  }
  // Pictures and pay-off requests are things said, so they are taken out before `describeEvent`
  // and get the title of a chat.
  const event = readChatEvent(object);
  if (event?.kind === 'picture') {
    return makeChatNote(conversation, message, userName, text('inAppNotification.chat.picture.message'));
  }
  if (event?.kind === 'payOffRequest') {
    return makeChatNote(conversation, message, userName, text('item.cost.transer.request'));
  }
  const words = event && describeEvent(event, toEventItem(conversation), userName);
  // An event of an unknown type or status ends here without a banner and without an error in the
  // log.
  if (!words) return undefined;
  const config: InAppNote['config'] = { msgType: 'newItemMessage', code: conversation.itemCode as Code };
  if (event.kind === 'comment') {
    config.itemMessageType = 'itemNoteChat';
    config.itemMessageCode = event.newObject.noteCode;
  }
  return { message: { ...words, pic: toPictureUrl('item', conversation.itemPicture) }, config };
}

/**
 * The item may not be in the tree: then it counts as having neither motor hours nor whole days,
 * and values are written without a unit.
 */
function toEventItem({ itemCode, itemName }: Messages): EventItem {
  const item = lookup('TreeStore').getItem(itemCode);
  const hasMotorHours = item?.hasMotorHours() ?? false;
  const hasWholeDays = item?.isOn('isBooking24h') ?? false;
  const write = (value: number, unit?: string): string => `${writeAmount(value)}${unit ? `\u00a0${unit}` : ''}`;
  return {
    itemName,
    hasMotorHours,
    reader: App.config.myUserCode,
    nameOf: (userCode) => findUser(userCode)?.name,
    writeAmount: (value) => write(value, item?.getCurrencySymbol()),
    // Motor hours get no unit here, because the text brings its own: "2.00 motor hours", but
    // "12.00 km" for a trip.
    writeDistance: (value) => write(value, hasMotorHours ? '' : item?.getDistanceUnit()),
    writePeriod(booking) {
      const { fromDate, toDate } = hasWholeDays ? showWholeDays(booking) : booking;
      const pattern = hasWholeDays ? App.config.formatDate : App.config.formatDateTime;
      // For whole days the end is the last day itself. In Berlin, a booking from 23:00 UTC on 14
      // January to 23:00 UTC on the 15th covers just the 15th, so both ends read 15.01.2027.
      return [formatDate(fromDate, pattern), formatDate(hasWholeDays ? getLastDay(toDate) : toDate, pattern)];
    },
  };
}

/** Of something that was said, to the user alone or to everybody who shares an item. */
function makeChatNote(conversation: Messages, message: Message, userName: string, msg: MarkupValue): InAppNote {
  const { itemCode, itemName, itemPicture, toUserCode } = conversation;
  const { fromUserPicture } = message;
  if (conversation.isDirectChat()) {
    const title = text('single.chat.inAppNotification.subject', [userName]);
    const pic = toPictureUrl('user', fromUserPicture);
    // In a direct chat `toUserCode` is the other user even when that user wrote the message, so it
    // is the code a tap needs.
    return { message: { title, msg, pic }, config: { msgType: 'newMessage', code: toUserCode as Code } };
  }
  const title = text('item.chat.inAppNotification.subject', [itemName, userName]);
  const pic = toPictureUrl('item', itemPicture);
  return { message: { title, msg, pic }, config: { msgType: 'newItemMessage', code: itemCode as Code } };
}
