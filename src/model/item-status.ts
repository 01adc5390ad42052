import { today } from '../base/clock.ts';
import { type Code, sameCode } from '../base/code.ts';
import { type Markup, markup } from '../base/markup.ts';
import { registered } from '../base/registry.ts';
import { alert } from '../core/alert.ts';
import { App } from '../core/app.ts';
import {
  getLastDay,
  getSimpleTime,
  getTomorrow,
  isToday,
  isTomorrow,
  isWithinNextSecond,
  type SimpleTimeOptions,
  startOfDay,
  withinLine,
} from '../core/dates.ts';
import { tellLocked } from '../core/failures.ts';
import { writeDaysUntil, writeTimeUntil } from '../core/lengths.ts';
import { MandantConfig } from '../core/tenant.ts';
import { text } from '../core/texts.ts';
import type { ModelShares } from './booking.ts';
import type { ItemStoreBooking } from './booking-store.ts';
import { DECLINED, type ItemSwitchName, WAITING } from './item-config.ts';

/** What an item is asked about its use. */
export interface UsableItem {
  status: number;
  admin: number;
  invitation_accepted: boolean;
  request_accepted: boolean;
  isOn(name: ItemSwitchName): boolean;
  getConfig(name: 'isApproved'): number;
  getFirstShare(userCode?: Code | null, withoutBlocked?: boolean): ModelShares | undefined;
  getFinishedBookings(onlyUnclosed?: boolean): ModelShares[];
  readonly shares: { store: Pick<ItemStoreBooking, 'checkAvailability'> };
}

export interface ItemStatus {
  available: boolean;
  /** The booking that runs, or the next one. */
  nextBooking?: ModelShares;
  statusText: string;
}

const HOUR = 3600;
const SIX_DAYS = 6 * 24 * HOUR;
const NOT_APPROVED = [WAITING, DECLINED];

/** Strangers could find it, so somebody looks at it first, or has declined it. */
export const isUnapproved = (item: Pick<UsableItem, 'getConfig'>): boolean =>
  NOT_APPROVED.includes(item.getConfig('isApproved'));

export function isActive(item: UsableItem, withInvitation = false): boolean {
  if (!item.request_accepted || item.isOn('isLocked') || item.status === 1) return false;
  return !isUnapproved(item) && (item.invitation_accepted || !withInvitation);
}

/** Whether somebody could take the item now. */
export function isAvailable(item: UsableItem): boolean {
  if (!isActive(item) || hasOpenBookings(item) || isTodayTaken(item)) return false;
  const booking = getNextBooking(item);
  if (!booking) return true;
  const time = today();
  return time < (booking.data.fromDate as Date) || time > (booking.data.toDate as Date);
}

/** Whole days stay booked when their use has ended. */
function isTodayTaken(item: UsableItem): boolean {
  if (!item.isOn('hasBookings') || !item.isOn('isBooking24h')) return false;
  return item.shares.store.checkAvailability(0, startOfDay(today()), today()).blocked.length > 0;
}

/** The one that runs, or the next. While bookings are switched off, those that are left stand in nobody's way. */
function getNextBooking(item: UsableItem): ModelShares | undefined {
  return item.isOn('hasBookings') ? item.getFirstShare() : undefined;
}

/** Where the item or the tenant wants one booking closed before the next begins: whether one isn't. */
function hasOpenBookings(item: UsableItem): boolean {
  const setting = 'isBookOnBookingNotClosedAllowed';
  if (!item.isOn('hasBookings') || (item.isOn(setting) && MandantConfig.getConfigValue(setting))) return false;
  return item.getFinishedBookings(true).length > 0 || item.getFirstShare(null, true) !== undefined;
}

export function getStatus(item: UsableItem): ItemStatus {
  const obstacle = getObstacle(item);
  if (obstacle !== undefined) return { available: false, statusText: obstacle };
  const nextBooking = getNextBooking(item);
  const available = isAvailable(item);
  if (available) {
    return {
      available,
      nextBooking,
      statusText: nextBooking
        ? text('item.status.available.nextBooking', [describeStart(item, nextBooking)])
        : text('item.status.available'),
    };
  }
  return { available, nextBooking, statusText: describeUse(item, nextBooking) };
}

function getObstacle(item: UsableItem): string | undefined {
  if (isUnapproved(item)) return text(`item.approval.status.${item.getConfig('isApproved')}.statusText`, undefined, '');
  if (item.status === 1) return text('item.deleted');
  if (item.isOn('isLocked')) return text('item.is.locked');
  return item.request_accepted ? undefined : text('request.pending');
}

/** "tomorrow, 12:00", "Friday" */
function toDay(date: Date, options: SimpleTimeOptions = { tomorrowTime: true }): string {
  const words = getSimpleTime(date, { ...options, week: true });
  return isToday(date) || isTomorrow(date) ? withinLine(words) : words;
}

/** Where whole days are booked, nobody needs a time of day. */
const toWholeDay = (day: Date): string =>
  isWithinNextSecond(day, SIX_DAYS) ? toDay(day, { time: false }) : writeDaysUntil(day);

function describeStart(item: UsableItem, { data }: ModelShares): string {
  const from = data.fromDate as Date;
  if (item.isOn('isBooking24h')) return toWholeDay(from);
  return isToday(from) || !isWithinNextSecond(from, SIX_DAYS) ? writeTimeUntil(from) : toDay(from);
}

function describeEnd(item: UsableItem, { data }: ModelShares, isMine: boolean): string {
  const to = data.toDate as Date;
  // The user's own use ends with its last day; for the others the item is free on the next.
  if (item.isOn('isBooking24h')) return toWholeDay(isMine ? getLastDay(to) : getTomorrow(getLastDay(to)));
  const isInDays = !isWithinNextSecond(to, 6 * HOUR) && isWithinNextSecond(to, SIX_DAYS);
  return isInDays ? toDay(to) : writeTimeUntil(to);
}

function describeUse(item: UsableItem, booking?: ModelShares): string {
  const isOver = !booking?.isRunning() && !hasOpenBookings(item);
  if (isOver) return describeTakenDay(item, booking);
  if (!booking) return text('item.status.unavailable.pendingClose_0');
  if (!booking.isRunning()) {
    return `${text('item.booking.error.msg')} (${text('item.status.nextBooking', [describeStart(item, booking)])})`;
  }
  const isMine = sameCode(booking.data.userCode, App.config.myUserCode);
  const time = describeEnd(item, booking, isMine);
  if (isMine) return text('item.status.unavailable.yourUse', [time]);
  const isAnonymized = item.isOn('isAnonymized');
  return text(`item.status.unavailable${isAnonymized ? '.anonymized' : ''}`, [time]);
}

/** Nobody uses it any more, but today is taken. Often somebody else has it from tomorrow on. */
function describeTakenDay(item: UsableItem, next?: ModelShares): string {
  const isNextTaken = next && (next.data.fromDate as Date) < getTomorrow(getTomorrow(today()));
  return isNextTaken
    ? text('item.status.unavailable.nextBooking', [describeStart(item, next)])
    : text('item.status.unavailable.anonymized', [withinLine(text('tomorrow'))]);
}

/** Whether `changeableBooking` would let the user book. */
export function mayBook(item: UsableItem): boolean {
  const isLocked = item.isOn('isLocked') && !item.admin;
  return !isLocked && item.status !== 1 && !hasOpenBookings(item);
}

export function mayAddCosts(item: Pick<UsableItem, 'admin' | 'isOn'>): boolean {
  return item.isOn('hasCosts') && (item.admin !== 0 || item.isOn('hasCostsAll'));
}

/** Whether the user may change the item now. When not, he is told why. */
export function changeable(item: UsableItem): boolean {
  if (item.isOn('isLocked') && !item.admin) {
    tellLocked();
    // It may have been unlocked meanwhile: then the next try succeeds.
    registered('TreeStore')?.rotate();
    return false;
  }
  if (item.status === 1) {
    alert({ title: text('item.deleted.alert.title'), msg: text('item.deleted.alert.text') });
    return false;
  }
  return true;
}

/** The same for a booking that is added or changed. */
export function changeableBooking(item: UsableItem): boolean {
  if (!changeable(item)) return false;
  if (!hasOpenBookings(item)) return true;
  alert({ ui: 'decline', title: text('item.booking.error.title'), msg: text('item.booking.error.msg') });
  return false;
}

/** What a public item waits for, or why it was refused; empty for an approved one. */
export function getApprovalInfo(item: UsableItem): Markup {
  if (!isUnapproved(item)) return markup``;
  const state = item.getConfig('isApproved');
  // Who doesn't administer it can't change it, and has had no mail.
  const key = state === DECLINED && item.admin !== 1 ? 'item.approval.member' : `item.approval.status.${state}`;
  const block = (cls: string, content: string) => content && markup`<div class="${cls} textLeft">${content}</div>`;
  const title = block('title', text(`${key}.infoTitle`, undefined, ''));
  return markup`${title}${block('text', text(`${key}.infoText`, undefined, ''))}`;
}
