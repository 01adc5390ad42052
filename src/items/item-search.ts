import { type Code, sameCode } from '../base/code.ts';
import { type Markup, type MarkupValue, markup } from '../base/markup.ts';
import { App } from '../core/app.ts';
import { formatDate, getWholeDays } from '../core/dates.ts';
import { writeLength } from '../core/lengths.ts';
import { writeAmount } from '../core/numbers.ts';
import type { SearchHelper } from '../core/search-helper.ts';
import { readServerTime } from '../core/server-time.ts';
import { prepareTextForPrinting, text, writeLabel } from '../core/texts.ts';
import { BALANCE_RECORD, type ModelShares } from '../model/booking.ts';
import { COST_BALANCE_RECORD, type CostsDetailsModel } from '../model/cost.ts';
import type { Item } from '../model/item.ts';
import type { SwipeButton } from '../model/list-records.ts';
import type { Message } from '../model/message.ts';
import { MOVEMENT_BALANCE_RECORD, type MovementDetailsModel } from '../model/movement.ts';
import type { NoteDetailsModel } from '../model/note.ts';
import { findUser } from '../model/people.ts';
import { getItemChat } from './item-chat.ts';
import { getSwipeOtions } from './swipe-options.ts';

/** What was found, and where it is. */
export interface Found {
  id: 'item' | 'note' | 'notechat' | 'cost' | 'movement' | 'booking' | 'chat' | 'available' | 'notAvailable';
  code: Code;
  /** The note that a comment belongs to. */
  noteCode?: Code;
  costsIntervalCode?: Code;
}

/** A row of the home list for something that an item holds. */
export interface FoundRow {
  itemCode: Code;
  name: string;
  info: string;
  group: Found;
  /** Tells the row from all others. */
  key: string;
  sorter: string;
  sorter2?: string;
  createTime?: Date;
  /** Whoever has written it, when it isn't the user himself. */
  subName?: string;
  /** The second line. */
  lastMessageTextPrepared: Markup;
  picture?: string;
  swipeButtonsRight?: SwipeButton[];
}

/** Marks what was searched for in a text. */
type Mark = (shown: string) => Markup;

/** A record as it is searched. */
interface Entry {
  group: Found;
  text: string;
  /** The second line of its row; without it, it's the text. */
  draw?: (mark: Mark, item: Item) => MarkupValue;
  createTime?: Date;
  userCode?: Code;
  userName?: string;
}

/** A record in which the text was found. */
export interface Match {
  item: Item;
  entry: Entry;
}

/** Kinds come in this order, each with the newest record first. */
const ORDER = { item: 99, note: 88, notechat: 88, cost: 87, movement: 86, booking: 85, chat: 84 };

/** Looks through a part of what an item holds. */
export function searchItem(item: Item, part: SearchedPart, searchInstance: SearchHelper): Match[] {
  const matches: Match[] = [];
  for (const entry of READERS[part](item)) if (searchInstance.match(entry.text)) matches.push({ item, entry });
  return matches;
}

export function newestFirst(first: Match, second: Match): number {
  return Number(second.entry.createTime ?? 0) - Number(first.entry.createTime ?? 0);
}

export function createFoundRow({ item, entry }: Match, searchInstance: SearchHelper): FoundRow {
  const { itemCode = 0, name, info } = item;
  const { group, text, draw, createTime, userCode, userName } = entry;
  const isForeign = userCode !== undefined && !sameCode(userCode, App.config.myUserCode);
  const mark: Mark = (shown) =>
    searchInstance.match(shown) ? searchInstance.highlightText() : prepareTextForPrinting(shown, { links: false });
  return {
    itemCode,
    name,
    info,
    group,
    key: `${group.id} ${group.code} ${group.costsIntervalCode ?? ''}`,
    createTime,
    sorter: `${ORDER[group.id as keyof typeof ORDER]}_${createTime ? formatDate(createTime, 'YmdHis') : ''}`,
    subName: isForeign ? (userName ?? findUser(userCode)?.name) : undefined,
    lastMessageTextPrepared: markup`${draw ? draw(mark, item) : mark(text)}`,
    ...(group.id === 'item' && { picture: item.getPicture(), swipeButtonsRight: getSwipeOtions(item) }),
  };
}

/** Tells whether an item is free in a period, or on all its days; nothing where nobody can book it. */
export function searchPeriod(item: Item, { from, to }: { from: Date; to: Date }): FoundRow[] {
  if (!item.isBookable()) return [];
  const { itemCode: code = 0, name, info } = item;
  const [start, end] = item.isOn('isBooking24h') ? getWholeDays(from, to) : [from, to];
  const isFree = item.mayBook() && item.shares.store.checkAvailability(0, start, end).blocked.length === 0;
  const row: FoundRow = {
    itemCode: code,
    name,
    info,
    picture: item.getPicture(),
    group: { id: isFree ? 'available' : 'notAvailable', code },
    key: `item ${code}`,
    sorter: isFree ? '99' : '98',
    sorter2: name,
    lastMessageTextPrepared: prepareTextForPrinting(info, { links: false }),
  };
  return [row];
}

// ------------------------------------------------------------------------------------------ what is searched

/** The parts of an item, in the order of the results. */
export const SEARCHED_PARTS = ['item', 'notes', 'costs', 'movements', 'bookings', 'chat'] as const;
type SearchedPart = (typeof SEARCHED_PARTS)[number];

const READERS: Record<SearchedPart, (item: Item) => readonly Entry[]> = {
  item: (item) => [readItem(item)],
  notes: ({ notes }) => prepare(notes.objectNotes, readNote),
  costs: ({ costs }) => prepare(costs.store.items, readCost),
  movements: ({ location }) => prepare(location.storeMovement.rawData, readMovement),
  bookings: ({ shares }) => prepare(shares.store.rawData, readBooking),
  chat: (item) => getItemChat(item).messages.flatMap(readMessage),
};

/** Every change of an item brings new lists, so what was read from a list holds as long as there is the list. */
const prepared = new WeakMap<object, readonly Entry[]>();

function prepare<R>(records: readonly R[], read: (record: R) => Entry[]): readonly Entry[] {
  let entries = prepared.get(records);
  if (!entries) {
    entries = records.flatMap(read);
    prepared.set(records, entries);
  }
  return entries;
}

function readItem(item: Item): Entry {
  const { itemCode: code = 0, name, info, tag1, tag2, tag3, tag4, tag5 } = item;
  const searched = [name, info, tag1, tag2, tag3, tag4, tag5].map((part) => part ?? '').join(' ');
  const draw = (mark: Mark): Markup => mark(info || searched);
  return { group: { id: 'item', code }, text: searched, draw, createTime: item.modifyTime };
}

function readNote({ data }: NoteDetailsModel): Entry[] {
  const { noteCode, info, title, userCode, createTime, chats = [] } = data;
  const note: Entry = {
    group: { id: 'note', code: noteCode },
    text: title && info ? writeLabel(title, info) : title || info,
    userCode,
    createTime,
  };
  const comments = chats.map(({ chatCode: code, text, fromUserCode, createTime: time }): Entry => {
    return { group: { id: 'notechat', code, noteCode }, text, userCode: fromUserCode, createTime: time };
  });
  return [note, ...comments];
}

function readCost({ data }: CostsDetailsModel): Entry[] {
  const { costsCode, costsIntervalCode, costType, info, value, interval, userCode, createTime } = data;
  if (costType === COST_BALANCE_RECORD) return [];
  const draw = (mark: Mark, item: Item): Markup => {
    const amount = writeAmount(value, item.getConfig('valueCurrency'));
    const often = costsCode === 0 && ` (${text(`item.costs.form.interval.${interval}.label`)})`;
    return markup`${info && markup`${mark(info)}, `}${mark(amount)}${often}`;
  };
  const group: Found = { id: 'cost', code: costsCode, costsIntervalCode };
  return [{ group, text: joinAmount(info, value), draw, userCode, createTime }];
}

function readMovement({ data }: MovementDetailsModel): Entry[] {
  const { movementCode, movementType, info, distance, userCode, createTime } = data;
  if (movementType === MOVEMENT_BALANCE_RECORD) return [];
  const draw = (mark: Mark, item: Item): Markup => {
    const amount = `${writeAmount(distance)}\u00a0${item.getDistanceUnit()}`;
    return markup`${info && markup`${mark(info)}, `}${mark(amount)}`;
  };
  const group: Found = { id: 'movement', code: movementCode };
  return [{ group, text: joinAmount(info, distance), draw, userCode, createTime }];
}

function readBooking({ data }: ModelShares): Entry[] {
  const { shareCode, bookingType, info, fromDate, toDate, userCode, createTime } = data;
  if (bookingType === BALANCE_RECORD || !fromDate || !toDate) return [];
  const draw = (mark: Mark): Markup => markup`${mark(info)} (${writeLength(fromDate, toDate)})`;
  return [{ group: { id: 'booking', code: shareCode }, text: info, draw, userCode, createTime }];
}

function readMessage(message: Message): Entry[] {
  const { chatCode, text, fromUserCode } = message;
  if (!text) return [];
  const group: Found = { id: 'chat', code: chatCode };
  const [userName, createTime] = [message.getSenderName(), readServerTime(message.createTime)];
  return [{ group, text, userCode: fromUserCode, userName, createTime }];
}

/** An amount is found as it is written, with a point or a comma. */
function joinAmount(info: string, amount: number): string {
  const written = amount.toFixed(2);
  return `${info} ${written} ${written.replace('.', ',')}`;
}
