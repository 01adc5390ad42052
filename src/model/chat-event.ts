import { HOUR } from '../base/clock.ts';
import type { Code } from '../base/code.ts';
import { parseDate } from '../core/dates.ts';
import { logError } from '../core/log.ts';
import { BALANCE_RECORD, BLOCKED } from './booking.ts';
import { PAY_OFF } from './cost.ts';
import { type EventFigures, noFigures, readFigures, readOlderFigures } from './event-figures.ts';
import { carryOver, clockOf } from './wall-clock.ts';

/** What has happened to a record; "finished": the use of a booking has ended. */
export type ChangeStatus = 'added' | 'changed' | 'deleted' | 'finished';

interface Change<Kind, Entry> {
  kind: Kind;
  /** None for a status that this client doesn't know. */
  status?: ChangeStatus;
  newObject: Entry;
  /** As it was before a change. */
  oldObject?: Entry;
  figures: EventFigures;
}

/** What every record of an item has. */
interface EnteredRecord {
  code?: Code;
  info: string;
  /** How many share it. */
  members: number;
  /** The member for whom an administrator has done it. */
  changeForUser?: Code;
}

export interface BookedTime extends EnteredRecord {
  fromDate: Date;
  toDate: Date;
  isBlocked: boolean;
  /** 0 once. */
  interval: number;
  /** The day from which on it doesn't come any more. */
  intervalEnd?: Date;
  /** The zone that it was booked in. */
  zone?: string;
  /** Price of an hour. */
  costsPer: number;
}

export interface SpentMoney extends EnteredRecord {
  costType?: number;
  value: number;
  /** What is paid in place of the whole. */
  savings: number;
  /** Split by distance, by booked time. */
  movements: boolean;
  bookings: boolean;
  valuta?: Date;
  /** The one member who got the money. */
  receiver?: Code;
}

export interface DrivenDistance extends EnteredRecord {
  distance: number;
  /** Price of a unit. */
  costsPer: number;
}

export interface WrittenNote {
  noteCode: Code;
  title: string;
  info: string;
}

/** A comment on a note. */
export interface WrittenComment extends WrittenNote {
  /** As messages name them. */
  picture: string;
}

/** Something that happened in an item, as its conversation tells of it. */
export type ChatEvent =
  | Change<'booking', BookedTime>
  | Change<'costs', SpentMoney>
  | Change<'movement', DrivenDistance>
  | Omit<Change<'note', WrittenNote>, 'figures'>
  /** A new balance period has begun for one of the three. */
  | { kind: 'newPeriod'; of: 'booking' | 'costs' | 'movement' }
  /** A member asks the reader to settle the balance of an item. */
  | { kind: 'payOffRequest'; itemCode: Code }
  | { kind: 'comment'; newObject: WrittenComment }
  | { kind: 'balance'; valuta?: Date; figures: EventFigures }
  /** Not every one tells where. */
  | { kind: 'location'; lat: number; lng: number }
  | { kind: 'picture' };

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
  const figures = readFigures(object);
  switch (object.type ?? object.t) {
    case 'itemShare':
    case 'ib':
      if (Number(now.bt) === BALANCE_RECORD) return { kind: 'newPeriod', of: 'booking' };
      return { kind: 'booking', status, newObject: toBooking(now), oldObject: before && toBooking(before), figures };
    case 'itemCosts':
    case 'ic':
      if (Number(now.ct) === BALANCE_RECORD) return { kind: 'newPeriod', of: 'costs' };
      // What it was before doesn't say its type.
      return {
        kind: 'costs',
        status,
        newObject: toCost(now),
        oldObject: before && toCost({ ct: now.ct, ...before }),
        figures,
      };
    case 'im':
      if (Number(now.mt) === BALANCE_RECORD) return { kind: 'newPeriod', of: 'movement' };
      return { kind: 'movement', status, newObject: toMovement(now), oldObject: before && toMovement(before), figures };
    case 'po':
      return { kind: 'payOffRequest', itemCode: object.ic as Code };
    case 'itemCostsBalance':
    case 'iba':
      return { kind: 'balance', valuta: parseDate(toText(object.va), 'YmdHi'), figures: readFigures(object, true) };
    case 'itemLocation':
      return toLocation(now.lat, now.lng);
    default:
      return undefined;
  }
}

function toBooking({ c, f, t, i, s, bt, it, ie, cp, ac, z }: Fields): BookedTime {
  return {
    code: c as Code,
    interval: Number(it) || 0,
    intervalEnd: ie ? toDate(ie, 'Ymd') : undefined,
    zone: toText(z),
    costsPer: Number(cp) || 0,
    changeForUser: toPerson(ac),
    fromDate: toDate(`${f} UTC`, 'YmdHi'),
    toDate: toDate(`${t} UTC`, 'YmdHi'),
    info: toText(i),
    isBlocked: Number(bt) === BLOCKED,
    members: countMembers(s),
  };
}

/** Whole days as the same days here. */
export function showWholeDays(booking: BookedTime): BookedTime {
  if (!booking.zone) return booking;
  const [there, here] = [clockOf(booking.zone), clockOf()];
  const show = (date: Date): Date => new Date(carryOver(date.getTime(), there, here));
  return { ...booking, fromDate: show(booking.fromDate), toDate: show(booking.toDate), zone: undefined };
}

/** By the clock where it was booked: a whole day counts 24 hours. */
export function getBookedHours({ fromDate, toDate, zone }: BookedTime): number {
  return clockOf(zone).measure(fromDate.getTime(), toDate.getTime()) / HOUR;
}

function toCost({ c, ct, v, i, s, r, sa, mo, bo, va, ac }: Fields): SpentMoney {
  const receiver = Number(ct) === PAY_OFF && Array.isArray(s) ? s[0] : r;
  return {
    code: c as Code,
    costType: ct === undefined ? undefined : Number(ct),
    value: toNumber(v),
    savings: Number(sa) || 0,
    movements: isOn(mo),
    bookings: isOn(bo),
    valuta: va instanceof Date ? va : parseDate(`${va} UTC`, 'YmdHi'),
    info: toText(i),
    members: countMembers(s),
    receiver: toPerson(receiver),
    changeForUser: toPerson(ac),
  };
}

function toMovement({ c, d, i, s, cp, ac }: Fields): DrivenDistance {
  return {
    code: c as Code,
    distance: toNumber(d),
    info: toText(i),
    members: countMembers(s),
    costsPer: Number(cp) || 0,
    changeForUser: toPerson(ac),
  };
}

const toLocation = (lat: unknown, lng: unknown): ChatEvent => ({
  kind: 'location',
  lat: Number(lat),
  lng: Number(lng),
});

// ------------------------------------------------------------------------------------------------- the older forms

function readOlder(object: Fields): ChatEvent | undefined {
  const status = STATUS[String(object.status)];
  switch (object.type ?? object.t) {
    case 'itemCosts':
    case 'ic': {
      const newObject = toOlderCost(toFields(object.newCosts));
      if (newObject.costType === BALANCE_RECORD) return { kind: 'newPeriod', of: 'costs' };
      const oldObject = object.oldCosts ? toOlderCost(toFields(object.oldCosts)) : undefined;
      return { kind: 'costs', status, newObject, oldObject, figures: readOlderFigures(object) };
    }
    case 'itemCostsBalance':
    case 'iba': {
      const valuta = parseDate(toText(toFields(object.balance ?? {}).valuta), OLDER_TIME);
      return { kind: 'balance', valuta, figures: readOlderFigures(object) };
    }
    case 'itemLocation': {
      const { lat, lng } = toFields(object.newLocation);
      return toLocation(lat, lng);
    }
    case 'itemNote': {
      const oldObject = object.oldNote ? toNote(toFields(object.oldNote)) : undefined;
      return { kind: 'note', status, newObject: toNote(toFields(object.newNote)), oldObject };
    }
    case 'itemNoteChat': {
      const { noteCode, noteTitle, text, chatObject } = toFields(object.newNoteChat);
      const comment = toNote({ noteCode, title: noteTitle, info: text });
      return { kind: 'comment', newObject: { ...comment, picture: toText(chatObject) } };
    }
    default:
      return undefined;
  }
}

const OLDER_TIME = 'Y-m-d H:i';

function toOlderCost({ costsCode, costType, value, info, split, receiver, valuta, ...more }: Fields): SpentMoney {
  return toCost({
    c: costsCode,
    ct: costType,
    v: value,
    i: info,
    s: split,
    r: receiver,
    sa: more.savings,
    mo: more.movements,
    bo: more.bookings,
    va: parseDate(toText(valuta), OLDER_TIME),
    ac: more.changeForUser,
  });
}

function toNote({ noteCode, title, info }: Fields): WrittenNote {
  return { noteCode: noteCode as Code, title: toText(title), info: toText(info) };
}

/** Fields between "||"; their kind is the first. */
function readText([kind, code, change, ...fields]: string[]): ChatEvent | undefined {
  const status = STATUS[String(change)];
  const figures = noFigures();
  if (kind === 'itemShare' || kind === 'ib') {
    const [fromDate, toDate, info, interval, intervalEnd, former] = fields;
    const newObject = toOlderBooking({ code, fromDate, toDate, info, interval, intervalEnd });
    const oldObject = former ? toOlderBooking(toFields(JSON.parse(former))) : undefined;
    return { kind: 'booking', status, newObject, oldObject, figures };
  }
  if (kind === 'itemCosts' || kind === 'ic') {
    const [value, valuta, info, receiver, former] = fields;
    const newObject = toOlderCost({ costsCode: code, value, valuta, info, receiver });
    const oldObject = former ? toOlderCost(toFields(JSON.parse(former))) : undefined;
    return { kind: 'costs', status, newObject, oldObject, figures };
  }
  if (kind === 'itemCostsBalance' || kind === 'iba') {
    return { kind: 'balance', valuta: parseDate(toText(code), OLDER_TIME), figures };
  }
  if (kind === 'itemLocation') return toLocation(code, change);
  return kind === 'chatPicture' ? { kind: 'picture' } : undefined;
}

function toOlderBooking({ code, fromDate, toDate: end, info, interval, intervalEnd }: Fields): BookedTime {
  return {
    code: code as Code,
    fromDate: toDate(fromDate, OLDER_TIME),
    toDate: toDate(end, OLDER_TIME),
    info: toText(info),
    isBlocked: false,
    members: 0,
    interval: Number(interval) || 0,
    intervalEnd: intervalEnd ? parseDate(String(intervalEnd), 'Y-m-d') : undefined,
    costsPer: 0,
  };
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

const isOn = (value: unknown): boolean => value === true || Number(value) === 1;

/** The members, or how many they are. */
const countMembers = (split: unknown): number => (Array.isArray(split) ? split.length : Number(split ?? 0));

/** 0 and 1 stand for nobody. */
const toPerson = (userCode: unknown): Code | undefined => (Number(userCode) > 1 ? (userCode as Code) : undefined);
