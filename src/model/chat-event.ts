import type { Code } from '../base/code.ts';
import { parseDate } from '../core/dates.ts';
import { logError } from '../core/log.ts';
import { BALANCE_RECORD, BLOCKED } from './booking.ts';

/** What has happened to a record; "finished": the use of a booking has ended. */
export type ChangeStatus = 'added' | 'changed' | 'deleted' | 'finished';

interface Change<Kind, Entry> {
  kind: Kind;
  /** None for a status that this client doesn't know. */
  status?: ChangeStatus;
  newObject: Entry;
  /** As it was before a change. */
  oldObject?: Entry;
}

export interface BookedTime {
  fromDate: Date;
  toDate: Date;
  info: string;
  isBlocked: boolean;
  /** How many share it. */
  members: number;
}

export interface SpentMoney {
  costType?: number;
  value: number;
  info: string;
  members: number;
  /** The one member who got the money. */
  receiver?: Code;
}

export interface DrivenDistance {
  distance: number;
  info: string;
}

export interface WrittenNote {
  noteCode: Code;
  title: string;
  info: string;
}

/** A comment on a note. */
export interface WrittenComment extends WrittenNote {
  hasPicture: boolean;
}

/** Something that happened in an item, as its conversation tells of it. */
export type ChatEvent =
  | Change<'booking', BookedTime>
  | Change<'costs', SpentMoney>
  | Change<'movement', DrivenDistance>
  | Change<'note', WrittenNote>
  /** A new balance period has begun for one of the three. */
  | { kind: 'newPeriod'; of: 'booking' | 'costs' | 'movement' }
  /** A member asks the reader to settle the balance of an item. */
  | { kind: 'payOffRequest'; itemCode: Code }
  | { kind: 'comment'; newObject: WrittenComment }
  | { kind: 'balance' | 'location' | 'picture' };

type Fields = Record<string, unknown>;

const STATUS: Record<string, ChangeStatus> = { '-1': 'added', '0': 'changed', '1': 'deleted', '2': 'finished' };

/**
 * Reads the object of a message, in each of the forms that were ever sent. Nothing for a kind that this client doesn't
 * know, and for one that it can't read.
 */
export function readChatEvent(source: unknown): ChatEvent | undefined {
  try {
    const object = decode(source);
    if (typeof object === 'string') return readText(object.split('||'));
    return Number(object.v) === 1 ? readCurrent(object) : readOlder(object);
  } catch (error) {
    logError('vexa.com.app.chat.ItemChatHelper :: chatObject error: ', String(error));
    return undefined;
  }
}

function decode(source: unknown): Fields | string {
  if (typeof source !== 'string') return toFields(source);
  try {
    return toFields(JSON.parse(source));
  } catch {
    return source;
  }
}

// ----------------------------------------------------------------------------------------------- the current form

function readCurrent(object: Fields): ChatEvent | undefined {
  const status = STATUS[String(object.s)];
  const now = toFields(object.no ?? {});
  const before = object.oo ? toFields(object.oo) : undefined;
  switch (object.type ?? object.t) {
    case 'itemShare':
    case 'ib':
      if (Number(now.bt) === BALANCE_RECORD) return { kind: 'newPeriod', of: 'booking' };
      return { kind: 'booking', status, newObject: toBooking(now), oldObject: before && toBooking(before) };
    case 'itemCosts':
    case 'ic':
      if (Number(now.ct) === BALANCE_RECORD) return { kind: 'newPeriod', of: 'costs' };
      return { kind: 'costs', status, newObject: toCost(now), oldObject: before && toCost(before) };
    case 'im':
      if (Number(now.mt) === BALANCE_RECORD) return { kind: 'newPeriod', of: 'movement' };
      return { kind: 'movement', status, newObject: { distance: toNumber(now.d), info: toText(now.i) } };
    case 'po':
      return { kind: 'payOffRequest', itemCode: object.ic as Code };
    default:
      return readPlainKind(object.type ?? object.t);
  }
}

function toBooking({ f, t, i, s, bt }: Fields): BookedTime {
  return {
    fromDate: toDate(`${f} UTC`, 'YmdHi'),
    toDate: toDate(`${t} UTC`, 'YmdHi'),
    info: toText(i),
    isBlocked: Number(bt) === BLOCKED,
    members: countMembers(s),
  };
}

const TRANSFER = 2;

function toCost({ ct, v, i, s, r }: Fields): SpentMoney {
  const receiver = Number(ct) === TRANSFER && Array.isArray(s) ? s[0] : r;
  const costType = ct === undefined ? undefined : Number(ct);
  return { costType, value: toNumber(v), info: toText(i), members: countMembers(s), receiver: toReceiver(receiver) };
}

function readPlainKind(kind: unknown): ChatEvent | undefined {
  if (kind === 'itemCostsBalance' || kind === 'iba') return { kind: 'balance' };
  return kind === 'itemLocation' ? { kind: 'location' } : undefined;
}

// ------------------------------------------------------------------------------------------------- the older forms

function readOlder(object: Fields): ChatEvent | undefined {
  const status = STATUS[String(object.status)];
  switch (object.type ?? object.t) {
    case 'itemCosts':
    case 'ic': {
      const newObject = toOlderCost(toFields(object.newCosts));
      if (newObject.costType === BALANCE_RECORD) return { kind: 'newPeriod', of: 'costs' };
      const oldObject = object.oldCosts ? toOlderCost(toFields(object.oldCosts)) : undefined;
      return { kind: 'costs', status, newObject, oldObject };
    }
    case 'itemNote': {
      const oldObject = object.oldNote ? toNote(toFields(object.oldNote)) : undefined;
      return { kind: 'note', status, newObject: toNote(toFields(object.newNote)), oldObject };
    }
    case 'itemNoteChat': {
      const { noteCode, noteTitle, text, chatObject } = toFields(object.newNoteChat);
      const comment = toNote({ noteCode, title: noteTitle, info: text });
      return { kind: 'comment', newObject: { ...comment, hasPicture: Boolean(chatObject) } };
    }
    default:
      return readPlainKind(object.type ?? object.t);
  }
}

const toOlderCost = ({ costType, value, info, split, receiver }: Fields): SpentMoney =>
  toCost({ ct: costType, v: value, i: info, s: split, r: receiver });

function toNote({ noteCode, title, info }: Fields): WrittenNote {
  return { noteCode: noteCode as Code, title: toText(title), info: toText(info) };
}

/** Fields between "||"; their kind is the first. */
function readText([kind, , change, ...fields]: string[]): ChatEvent | undefined {
  const status = STATUS[String(change)];
  if (kind === 'itemShare' || kind === 'ib') {
    const [from, to, info, , , former] = fields;
    const newObject = toTextBooking(from, to, info);
    const before = former ? toFields(JSON.parse(former)) : undefined;
    return { kind: 'booking', status, newObject, oldObject: before && toTextBooking(before.fromDate, before.toDate) };
  }
  if (kind === 'itemCosts' || kind === 'ic') {
    const [value, , info, receiver, former] = fields;
    const oldObject = former ? toOlderCost(toFields(JSON.parse(former))) : undefined;
    return { kind: 'costs', status, newObject: toOlderCost({ value, info, receiver }), oldObject };
  }
  return kind === 'chatPicture' ? { kind: 'picture' } : readPlainKind(kind);
}

function toTextBooking(from: unknown, to: unknown, info = ''): BookedTime {
  const pattern = 'Y-m-d H:i';
  return { fromDate: toDate(from, pattern), toDate: toDate(to, pattern), info, isBlocked: false, members: 0 };
}

// ------------------------------------------------------------------------------------------------------ their parts

function toFields(value: unknown): Fields {
  if (typeof value !== 'object' || value === null) throw new TypeError(`${value} is no object`);
  return value as Fields;
}

function toDate(value: unknown, pattern: string): Date {
  const date = parseDate(String(value), pattern);
  if (!date) throw new TypeError(`${value} is no time`);
  return date;
}

function toNumber(value: unknown): number {
  const number = Number(value);
  if (Number.isNaN(number)) throw new TypeError(`${value} is no number`);
  return number;
}

const toText = (value: unknown): string => (value ? String(value) : '');

/** The members, or how many they are. */
const countMembers = (split: unknown): number => (Array.isArray(split) ? split.length : Number(split ?? 0));

/** 0 and 1 stand for nobody. */
const toReceiver = (userCode: unknown): Code | undefined => (Number(userCode) > 1 ? (userCode as Code) : undefined);
