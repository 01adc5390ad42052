/*
 * Builds the rows of the home list: one for each item that can be read, then a row of buttons if
 * there are any to offer. An item's line comes from its newest chat message unless an obstacle,
 * such as an unaccepted invitation, takes its place. The same obstacle keeps an item from counting
 * as bookable, and without a bookable item the booking button is missing. Nothing is sorted here;
 * each row carries a sorter text instead.
 */
import type { Code } from '../base/code.ts';
import { App } from '../core/app.ts';
import { formatDate } from '../core/dates.ts';
import { logError } from '../core/log.ts';
import { readServerTime } from '../core/server-time.ts';
import { text } from '../core/texts.ts';
import type { Item } from '../model/item.ts';
import { DECLINED } from '../model/item-config.ts';
import type { SwipeButton } from '../model/list-records.ts';
import { getItemChat } from './item-chat.ts';
import type { PreviewedMessage } from './preview-line.ts';
import { canCreateItems } from './rights.ts';
import { getSwipeOtions } from './swipe-options.ts';

/**
 * Runs from year to second in fixed width, so comparing two texts compares their times. FIRST must
 * keep the same shape.
 */
const SORT_FORMAT = 'Y-m-d H:i:s';
/** Sorts before everything that has happened. */
const FIRST = '2099-01-01 00:00:00';

/** An item in the home list, with the newest line of its chat. */
export interface ItemRow extends PreviewedMessage {
  name: string;
  info: string;
  badges: number;
  picture?: string;
  swipeConfig: SwipeButton[];
  /** The user records a trip with it. */
  isTracking: boolean;
  /** Nobody can take it now. */
  isUnavailable: boolean;
  createTime?: Date;
  /**
   * Is empty when no time is known, which compares as older than any time.
   */
  sorter: string;
  group?: { id?: string };
}

/** The row of buttons above the items. */
export interface TitleRow {
  isTitleEl: true;
  selectable: false;
  notFirstNode: true;
  narrow: false;
  sorter: string;
  itemButtons: { name: string; label: string }[];
}

export function createHomeRows(items: readonly Item[]): (ItemRow | TitleRow)[] {
  const rows: ItemRow[] = [];
  let bookable = 0;
  for (const item of items) {
    // Each item has its own try, so an error costs only that item's row. The count follows the
    // push: if isBookable fails, the row stays.
    try {
      rows.push(createRow(item));
      if (isBookable(item)) bookable++;
    } catch (error) {
      logError("Can't render item", String(error));
    }
  }
  const title = createTitleRow(rows.length > 0 && bookable > 0);
  return title ? [...rows, title] : rows;
}

function createRow(item: Item): ItemRow {
  const chat = getItemChat(item);
  const message = chat.getNewestMessage();
  const shown = message?.summarize();
  // Without a readable message time, the item's modify time counts.
  const createTime = readServerTime(message?.createTime) ?? item.modifyTime;
  // An obstacle replaces the text and removes the sender, but time and sorter still come from the
  // message.
  const status = getObstacle(item);
  return {
    itemCode: item.itemCode as Code,
    name: item.name,
    info: item.info,
    badges: item.getBadges(),
    lastMessageObject: status ? null : shown?.object,
    lastMessageText: status ?? shown?.text ?? '',
    lastMessageUserName: message?.getSenderName(),
    fromUserCode: message?.fromUserCode,
    subName: message && !message.isMyMessage() && !status ? message.getSenderName() : '',
    swipeConfig: getSwipeOtions(item),
    isTracking: item.isTracking(App.config.myUserCode),
    isUnavailable: !item.isAvailable(),
    createTime,
    sorter: createTime ? formatDate(createTime, SORT_FORMAT) : '',
    picture: item.getPicture(),
  };
}

/** Why the item can't be used by the user at all; it stands in the place of the newest message. */
function getObstacle(item: Item): string | undefined {
  // The first obstacle wins: with neither request nor invitation accepted, the row says that the
  // request is pending.
  if (!item.request_accepted) return text('request.pending');
  const isDeclined = item.getConfig('isApproved') === DECLINED;
  if (isDeclined && !item.isAvailable()) return text('item.approval.status.2.statusText');
  return item.invitation_accepted ? undefined : text('app.demo.viewItem11.title');
}

function isBookable(item: Item): boolean {
  return getObstacle(item) === undefined && item.isOn('hasBookings');
}

function createTitleRow(hasBookableItems: boolean): TitleRow | undefined {
  const itemButtons: TitleRow['itemButtons'] = [];
  // This button doesn't depend on the items, so it can stand alone above an empty list.
  if (canCreateItems()) itemButtons.push({ name: 'newItem', label: text('item.edit.newItem') });
  if (hasBookableItems) itemButtons.push({ name: 'filterBooking', label: text('add.booking') });
  if (itemButtons.length === 0) return undefined;
  return { isTitleEl: true, selectable: false, notFirstNode: true, narrow: false, sorter: FIRST, itemButtons };
}
