/*
 * Turns events in items into mails. After each response, the messages that are new since the last
 * look are read from the database, and each is worded for every member who should hear of it.
 * Requests to join and their acceptance come in through functions of their own. All ways end in
 * mailNews, which loads the reader's language before the wording is made. That language is shared
 * by the whole process, so wording has to happen in one go, without waiting in between.
 */
import { setImmediate as nextTurn } from 'node:timers/promises';
import type { FastifyInstance } from 'fastify';
import { MOTOR_HOURS, type UserConfig } from '../src/core/protocol.ts';
import { AppRes, text, writeLabel } from '../src/core/texts.ts';
import { readChatEvent } from '../src/model/chat-event.ts';
import { describeEvent, type EventItem } from '../src/model/event-words.ts';
import { getUser, type User } from './accounts.ts';
import { publicAddress } from './addresses.ts';
import { findViewer } from './chat/conversations.ts';
import { hideMembers } from './chat/hidden-members.ts';
import { type MessageRow, newestChatCode } from './chat/post.ts';
import { currencyLists } from './currencies.ts';
import type { Database } from './database.ts';
import { getItem, getMember, type ItemRow, isFull, type MemberRow, settingsOf } from './items/item.ts';
import { writeMail } from './mails.ts';
import { language, toLanguageCode, writeNumber } from './texts.ts';

/**
 * They fill {0} and {1} of the news mail; the links that mailNews adds are {2} and {3}.
 */
type Words = [subject: string, news: string];

/** What happens in an item is mailed to the others who share it and want that. Nobody waits for it. */
export function registerNewsMails(app: FastifyInstance): void {
  const { db } = app.service;
  // The highest chatCode that has been dealt with. It lives in memory and is set anew at each
  // start.
  let told = 0;
  // What a database begins with is no news.
  app.addHook('onReady', async () => {
    told = newestChatCode(db);
  });
  // Runs once the response has been sent, so no client waits for mails. It looks for new messages
  // after every request, whichever one wrote them.
  app.addHook('onResponse', async () => {
    const messages = db.all<MessageRow>('SELECT * FROM messages WHERE chatCode > ? ORDER BY chatCode', told);
    // Moved on before the first pause below. Other responses can end during that pause, and their
    // hooks would otherwise mail the same messages again. Without new messages it stays as it is.
    told = messages.at(-1)?.chatCode ?? told;
    for (const message of messages) {
      mailMessage(app, message);
      // There may be many, each for hundreds of people: others are answered meanwhile.
      await nextTurn();
    }
  });
}

/** Somebody wants to join an item: those who can let him in hear of it. */
export function mailRequest(app: FastifyInstance, item: ItemRow, userName: string): void {
  // Administrators who have switched off mails about this item are left out too.
  const admins = listReaders(app.service.db, item).filter(({ admin }) => admin === 1);
  mailNews(app, item, admins, () => [
    text('item.user.added.inAppNotification.subject', [item.name]),
    text('item.user.added.inAppNotification.message', [userName]),
  ]);
}

/** Whoever wanted to join an item hears that he is in it. */
export function mailAccepted(app: FastifyInstance, item: ItemRow, userCode: number): void {
  // Goes through the list of readers, so nothing is sent to somebody who isn't a full member yet
  // or wants no mails.
  const readers = listReaders(app.service.db, item).filter((reader) => reader.userCode === userCode);
  mailNews(app, item, readers, () => [text('request.accepted.title', [item.name]), text('request.accepted.text')]);
}

function mailMessage(app: FastifyInstance, message: MessageRow): void {
  const { db } = app.service;
  // An item's conversation, or that of two of its people.
  const [itemCode, ...pair] = message.channel.split('|').map(Number);
  // The channel “12|3|7” is the conversation of users 3 and 7 in item 12, while “12” is that of
  // the whole item and leaves the pair empty. A channel that doesn't begin with a number gives NaN
  // and so no item.
  const item = itemCode ? getItem(db, itemCode) : undefined;
  if (!item || hasComeThroughGroup(db, item, message)) return;
  // Nobody is mailed about what he did himself, and a conversation of two stays between them.
  const readers = listReaders(db, item).filter(
    ({ userCode }) => userCode !== message.fromUserCode && (pair.length === 0 || pair.includes(userCode)),
  );
  mailNews(app, item, readers, ({ userCode }) => {
    // Members are hidden in the item's conversation; two who write to each other see the message
    // as it is.
    const viewer = pair.length === 0 ? findViewer(db, item, userCode) : undefined;
    const visible = viewer ? hideMembers(message, viewer) : message;
    // If nothing of the message is left for this reader, he gets no mail.
    return visible && describe(db, item, visible, getUser(db, userCode) as User);
  });
}

/** A whole group may come to many items at once. Nobody wants as many mails, and the conversations tell it. */
function hasComeThroughGroup(db: Database, { itemCode }: ItemRow, { object, fromUserCode }: MessageRow): boolean {
  // Both have to hold: other events caused by somebody who came with a group are mailed as usual.
  return getKind(object) === 'itemUserJoined' && getMember(db, itemCode, fromUserCode)?.throughGroup === 1;
}

function listReaders(db: Database, { itemCode }: ItemRow): MemberRow[] {
  const sql = 'SELECT * FROM members WHERE itemCode = ? AND emailNotification = 1 AND removed = 0';
  return db.all<MemberRow>(sql, itemCode).filter(isFull);
}

/**
 * The wording is passed as a function because it differs by reader and can't be made until his
 * language is loaded. If it returns nothing, that reader is skipped.
 */
function mailNews(
  app: FastifyInstance,
  { itemCodePublic }: ItemRow,
  readers: readonly MemberRow[],
  write: (reader: MemberRow) => Words | undefined,
): void {
  const { db, outbox } = app.service;
  const address = publicAddress(app);
  for (const reader of readers) {
    const { email, langCode } = getUser(db, reader.userCode) as User;
    // An account can be without an address.
    if (!email) continue;
    const spoken = toLanguageCode(langCode) ?? 1;
    // Has to come before write, which takes its texts from whatever language was loaded last.
    AppRes.load(language(spoken));
    const words = write(reader);
    if (!words) continue;
    const links = [`${address}/?item=${itemCodePublic}`, `${address}/?view=notificationEmail`];
    // Marked as news, which sets it apart from mails with codes.
    outbox.send({ ...writeMail('news', email, spoken, ...words, ...links), isNews: true });
  }
}

/** Events without figures. */
const PLAIN: Record<string, string> = {
  itemPictures: 'item.pictures.changed',
  itemUserJoined: 'chat.message.userJoined',
};

/**
 * The kind stands before the first “||”. A plain chat message has no object and gives an empty
 * kind.
 */
function getKind(object: MessageRow['object']): string {
  return (object ?? '').split('||')[0]!;
}

/** In the language whose texts are loaded. */
function describe(
  db: Database,
  item: ItemRow,
  { object, text: said, ...message }: MessageRow,
  reader: User,
): Words | undefined {
  // A hidden sender has no name here and becomes “somebody” in the reader's language.
  const sender = message.fromUserName || text('somebody');
  const kind = getKind(object);
  if (PLAIN[kind]) {
    const news = text(PLAIN[kind], [sender]);
    return [writeLabel(item.name, news), news];
  }
  const event = object ? readChatEvent(object) : undefined;
  // Chat messages and pictures share a title. A message is quoted as written, a picture gets a
  // fixed text.
  if (!object || event?.kind === 'picture') {
    const title = text('item.chat.inAppNotification.subject', [item.name, sender]);
    return [title, object ? text('item.chat.picture') : said];
  }
  // An object that can't be read as an event leads to no words, and so to no mail.
  const words = event && describeEvent(event, toEventItem(db, item, reader), sender);
  return words && [words.title, words.msg];
}

/**
 * One millisecond. Whole days end at the next midnight: from the 12th at 0:00 to the 14th at 0:00
 * would read as three days, but one millisecond less gives the 13th.
 */
const DAY_END = 1;

/** A language that writes dates as the setting says. */
const DATE_LANGUAGES: Record<string, string> = { 'dd.MM.yy': 'de-DE', 'dd/MM/yy': 'en-GB', 'M/d/yy': 'en-US' };

/** Dates and times as the reader has chosen to see them; otherwise as his language writes them. */
function createDateWriter(
  { settings }: User,
  timeZone: string | undefined,
  hasTime: boolean,
): (time: number) => string {
  const { formatDate, formatTime } = JSON.parse(settings) as Partial<UserConfig>;
  const tag = AppRes.getLang();
  // A format that isn't listed, or none, leaves the date to the reader's language.
  const chosen = DATE_LANGUAGES[formatDate ?? ''];
  const day = chosen
    ? new Intl.DateTimeFormat(chosen, { day: '2-digit', month: '2-digit', year: 'numeric', timeZone })
    : new Intl.DateTimeFormat(tag, { dateStyle: 'medium', timeZone });
  // An “a” in the format stands for AM or PM, so “h:mm a” gives twelve hours and “HH:mm”
  // twenty-four. Without a setting the language decides.
  const hourCycle = formatTime && (formatTime.includes('a') ? 'h12' : 'h23');
  const clock = new Intl.DateTimeFormat(tag, { timeStyle: 'short', hourCycle: hourCycle || undefined, timeZone });
  return (time) => (hasTime ? `${day.format(time)}, ${clock.format(time)}` : day.format(time));
}

function toEventItem(db: Database, item: ItemRow, reader: User): EventItem {
  const { valueCurrency, valueMovementUnit, isBooking24h } = settingsOf(item);
  const langCode = toLanguageCode(reader.langCode) ?? 1;
  const hasMotorHours = valueMovementUnit === MOTOR_HOURS;
  const hasWholeDays = Boolean(isBooking24h);
  const currency = currencyLists.currencies.find(({ code }) => code === valueCurrency);
  // The no-break space keeps a number and its unit on one line. An unknown currency or an empty
  // unit leaves the number alone.
  const write = (value: number, unit?: string): string => {
    const number = writeNumber(langCode, value);
    return unit ? `${number}\u00a0${unit}` : number;
  };
  return {
    itemName: item.name,
    hasMotorHours,
    reader: reader.userCode,
    nameOf: (userCode) => getUser(db, Number(userCode))?.name,
    writeAmount: (value) => write(value, currency?.symbol),
    writeDistance: (value) =>
      write(value, hasMotorHours ? '' : text(`item.edit.location.movement.unit.${valueMovementUnit}`)),
    writePeriod({ fromDate, toDate, zone }) {
      // Without a zone the times are shown in that of the machine the service runs on.
      const write = createDateWriter(reader, zone || undefined, !hasWholeDays);
      return [write(fromDate.getTime()), write(toDate.getTime() - (hasWholeDays ? DAY_END : 0))];
    },
  };
}
