/*
 * Turns one calendar row into markup. `drawCalendarRow` puts together what the helpers return for
 * picture, title, name and details, and each helper tells the kinds of row apart for itself: a
 * given text, a free time, a blocked time or a booking. Whether a row has begun is measured
 * against the clock while drawing, so the same row can look different when drawn later.
 */
import './calendar-row.css';
import { DAY, HOUR, now } from '../base/clock.ts';
import { type Markup, type MarkupValue, markup } from '../base/markup.ts';
import { drawPersonPicture, getMemberName, getMemberPicture } from '../components/member-row.ts';
import { App } from '../core/app.ts';
import { beginLine, formatDate, getNiceTime, getSimpleTime } from '../core/dates.ts';
import { writeLength, writeTimeUntil } from '../core/lengths.ts';
import { prepareTextForPrinting, text } from '../core/texts.ts';
import { getImageUrl } from '../core/urls.ts';
import { BLOCKED, type BookingData } from '../model/booking.ts';
import { isFreeTime } from './free-time.ts';

/** A booking, a blocked time or a free time; with a `fromText` only a title and a picture. */
export type CalendarRow = Partial<BookingData> & {
  /** The item is booked in whole days. */
  isBooking24h?: boolean;
  /** The row stands alone: its title says the day as well. */
  forceFullDate?: boolean;
  fromText?: string;
  fromImage?: string;
};

/** What starts within this time starts now. */
const NOW_TIME_IN_SECONDS = 10;

/**
 * An undefined `fromDate` becomes NaN, which is less than nothing, so such a row counts as not
 * begun.
 */
const startsWithin = ({ fromDate }: CalendarRow, time: number): boolean => Number(fromDate) < now() + time;
const hasBegun = (row: CalendarRow): boolean => startsWithin(row, NOW_TIME_IN_SECONDS * 1000);

/** One row of an item's calendar. */
export function drawCalendarRow(row: CalendarRow): Markup {
  const background = getBackgroundCls(row);
  const info = row.info ? prepareTextForPrinting(row.info) : '';
  // Whole days have no time to begin with.
  const [title, ...others] = [getStartTime(row), getUseTime(row), info].filter(Boolean);
  // The first text that isn't empty has become the title. For a whole-day row without a start time
  // that is its length, and only the info is left for the second line. Commas go between the
  // remaining texts, not before the first.
  const details = others.flatMap((detail, index) => (index > 0 ? [', ', detail] : detail));
  return markup`<div class="ux-standard-list-item-wrapper calendarRow ${background}">
    ${drawPicture(row)}
    <div class="ux-standard-list-content ${background && 'noBorder'} ${isFreeTime(row) && 'calListItemFreeIndicator'}">
      <div class="ux-standard-list-line"><div class="ux-standard-list-title">${title}</div>${drawUserName(row)}</div>
      ${details.length > 0 && markup`<div class="ux-standard-list-line"><div class="ux-standard-list-text">${details}</div></div>`}
    </div><div class="option_narrow"></div></div>`;
}

/**
 * The order decides: a blocked time stays gray even while it runs, because it is recognised before
 * running bookings are.
 */
function getBackgroundCls(row: CalendarRow): string {
  if (row.fromText) return '';
  if (isFreeTime(row)) return 'calListItemFree ux-background-lightGreen';
  if (row.bookingType === BLOCKED) return 'ux-background-lightgray';
  return isRunningBooking(row) ? 'ux-background-hot' : '';
}

export function isRunningBooking(row: CalendarRow): boolean {
  return !row.fromText && !row.closeTime && !isFreeTime(row) && hasBegun(row);
}

function drawPicture(row: CalendarRow): Markup {
  if (isFreeTime(row)) {
    return markup`<div class="ux-standard-list-picture noPicture ux-standard-list-info">${drawFreeTime(row)}</div>`;
  }
  // A picture given with the row comes first, then the sign for blocked times. Only when there is
  // neither is the person's picture drawn.
  const image = row.fromImage ?? (row.bookingType === BLOCKED ? getImageUrl('button_block.png') : undefined);
  if (image) return markup`<div class="ux-standard-list-picture noPicture"><img src="${image}" alt=""></div>`;
  return drawPersonPicture(getMemberPicture(row.userCode));
}

/** The number large, its unit below. */
function drawFreeTime({ fromDate, toDate }: CalendarRow): MarkupValue {
  // A free time with an open end has no length, so its picture stays empty.
  if (!fromDate || !toDate) return '';
  // A length such as "2 hours" gives "2" and "hours". The limit of two parts drops whatever
  // follows the first unit.
  const [number, ...unit] = writeLength(fromDate, toDate, 1).split(/[ ,]+/, 2);
  return markup`<div class="ux-standard-list-infoTop">${number}</div><div class="ux-standard-list-infoBottom">${unit}</div>`;
}

/**
 * At 12:00:00 a row that starts at 12:00:08 already says "now", even where the full date is asked
 * for. An empty result lets the next text move up into the title.
 */
function getStartTime(row: CalendarRow): string {
  if (row.fromText) return row.fromText;
  if (hasBegun(row)) return text(isFreeTime(row) ? 'book.it.now' : 'date.now.big');
  const fromDate = row.fromDate as Date;
  if (row.forceFullDate) return writeDay(row, fromDate);
  return row.isBooking24h ? '' : formatDate(fromDate, App.config.formatTime);
}

/**
 * For an item booked by the hour, a start in two days is written with day and time, while one in
 * three hours or in eight days is written as the time until then. Whole days within the next six
 * days get the day alone.
 */
function writeDay(row: CalendarRow, fromDate: Date): string {
  const isNear = startsWithin(row, 6 * DAY);
  if (isNear && row.isBooking24h) return beginLine(getSimpleTime(fromDate, { time: false, week: true }));
  if (isNear && !startsWithin(row, 6 * HOUR)) return beginLine(getSimpleTime(fromDate, { showTime: true, week: true }));
  return writeTimeUntil(fromDate);
}

function drawUserName(row: CalendarRow): MarkupValue {
  if (row.fromText || isFreeTime(row)) return '';
  return markup`<div class="ux-standard-list-time"><span class="name">${getMemberName(row.userCode)}</span>${row.interval ? markup`<span class="repeat_mask"></span>` : ''}</div>`;
}

/** How long a booking lasts, or when it ends; how long the item is free. */
function getUseTime(row: CalendarRow): string {
  // Missing dates are dealt with first, since the lengths below need both ends. A booking that
  // runs shows when it ends instead of how long it lasts.
  const { fromDate, toDate } = row;
  if (row.fromText) return '';
  if (!fromDate || !toDate) return isFreeTime(row) ? text('item.status.available') : '';
  if (isFreeTime(row)) return text('bookings.list.free', [writeLength(fromDate, toDate)]);
  if (!isRunningBooking(row)) return writeLength(fromDate, toDate);
  const end = getNiceTime(toDate, undefined, 2, true, { shortStyle: true, noSeconds: true });
  return text('bookings.list.running.endTime', [end]);
}
