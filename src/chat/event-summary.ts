/*
 * Writes a chat event as one line of markup: a title chosen by kind and status, small chips with
 * the values, and the free text of the user. summarizeEvent branches on the kind; bookings, costs
 * and movements have their own builders, which all end in writeLine, while the other kinds are
 * just a text. Nothing is stored between calls. A part that doesn't apply is passed on as a falsy
 * value and leaves no trace in the line.
 */
import './event-summary.css';
import { type Markup, type MarkupValue, markup } from '../base/markup.ts';
import { InlineInfo } from '../components/inline-info.ts';
import { App } from '../core/app.ts';
import {
  beginLine,
  formatDate,
  getSimpleTime,
  getWrittenDay,
  isToday,
  isTomorrow,
  isWithinNextSecond,
} from '../core/dates.ts';
import { writeLength } from '../core/lengths.ts';
import { formatMoney } from '../core/numbers.ts';
import { prepareTextForPrinting, text } from '../core/texts.ts';
import { type BookedTime, type ChatEvent, getBookedHours, showWholeDays } from '../model/chat-event.ts';
import { PAY_OFF } from '../model/cost.ts';
import { GROUP_EXPENSE } from '../model/cost-split.ts';
import type { Item } from '../model/item.ts';

/**
 * Narrows the union to one kind, so that a builder sees just the fields of its own event.
 */
type EventOf<Kind> = Extract<ChatEvent, { kind: Kind }>;

/**
 * The default branch of summarizeEvent looks up its text here, so a new kind of event needs either
 * a case there or an entry here.
 */
const PLAIN = {
  payOffRequest: 'item.cost.transer.title',
  balance: 'message.item.title.costs.balanced',
  location: 'item.chat.location.changed',
  comment: 'item.chat.entry.noteChat.added.subject',
  picture: 'item.chat.picture',
};

/** What happened in an item, in one line. Nothing where there are no words for it. */
export function summarizeEvent(event: ChatEvent, item: Item): MarkupValue {
  switch (event.kind) {
    case 'booking':
      return summarizeBooking(event, item);
    case 'costs':
      return summarizeCosts(event, item);
    case 'movement':
      return summarizeMovement(event, item);
    case 'newPeriod':
      // Only movement needs a translation, because an item may count motor hours instead; other
      // values of event.of go into the key as they are.
      return text(`message.item.title.${event.of === 'movement' ? movementKey(item) : event.of}.balance.added`);
    case 'note':
      return event.status && text(`item.chat.entry.note.${event.status}.subject`);
    default:
      return text(PLAIN[event.kind]);
  }
}

function summarizeBooking({ status, newObject, oldObject }: EventOf<'booking'>, item: Item): Markup {
  const isByDay = item.isOn('isBooking24h');
  const { fromDate, toDate, info } = isByDay ? showWholeDays(newObject) : newObject;
  // A change shows the length only if the hours differ: 18:00 to 22:00 moved to midnight gives "(6
  // h)", a change that leaves the times alone gives none. The space after the length is part of
  // its markup, so both go together.
  const isNewLength = status === 'added' || (oldObject && sharedHours(oldObject) !== sharedHours(newObject));
  const length = isNewLength && markup`<span class="eventLength">(${writeLength(fromDate, toDate, 2, true)})</span> `;
  const start = isByDay ? writeDay(fromDate) : `${writeDay(fromDate)} ${formatDate(fromDate, App.config.formatTime)}`;
  const chip = InlineInfo.getMarkup({
    type: 'time',
    value: start,
    background: status === 'added' ? 'booking' : 'gray',
  });
  return writeLine(status && `message.item.title.booking.${status}`, [length, chip], info);
}

/**
 * A booking without members counts as 0 hours, so one that gains its first member also counts as
 * having a new length.
 */
export const sharedHours = (booking: BookedTime): number => (booking.members > 0 ? getBookedHours(booking) : 0);

/**
 * In seconds. A weekday is unambiguous for six days; on the seventh it would be the same as
 * today's.
 */
const SIX_DAYS = 6 * 24 * 3600;

/** "Today", "Fri", "12.6." */
function writeDay(date: Date): string {
  // Today and tomorrow are left to getSimpleTime, which has words of its own for them.
  const isSoon = isWithinNextSecond(date, SIX_DAYS, true) && !isToday(date) && !isTomorrow(date);
  return isSoon ? beginLine(getWrittenDay(date, true)) : getSimpleTime(date, { time: false });
}

function summarizeCosts({ status, newObject, oldObject }: EventOf<'costs'>, item: Item): Markup {
  const { costType, value, info, members, receiver } = newObject;
  const isNew = status === 'added';
  const chips: Markup[] = [];
  // Types of cost other than these show no amount, just title and text. An event that names no
  // type still shows one.
  if (costType === undefined || costType === GROUP_EXPENSE || costType === PAY_OFF) {
    const amount = writeRounded(value, item.getCurrencySymbol());
    const background = isNew ? 'costs' : 'gray';
    // The amount is already rounded and has its currency, so the chip must not format it again.
    chips.push(InlineInfo.getMarkup({ type: 'money', value: amount, format: false, background }));
  }
  const change = oldObject ? members - oldObject.members : 0;
  // People are shown for a new expense or when their number differs. From 3 to 4 members gives
  // "4+1"; swapping one person for another leaves the change at 0 and shows nothing.
  if (costType === GROUP_EXPENSE && members > 0 && (isNew || change !== 0)) {
    // A negative number brings its own minus sign, so only the plus is added.
    const afterText = change !== 0 && `${change > 0 ? '+' : ''}${change}`;
    const people = InlineInfo.getMarkup({ type: 'people', value: members, afterText });
    chips.push(markup`<span class="eventPeople">${people}</span>`);
  }
  // A receiver makes it a payment in the title; a receiver of 0 is falsy and leaves it an expense.
  const kind = receiver ? 'blanceCosts' : 'costs';
  // Finished costs get no title, and no text is looked up for them.
  return writeLine(status && status !== 'finished' && `message.item.title.${kind}.${status}`, chips, info);
}

function summarizeMovement({ status, newObject }: EventOf<'movement'>, item: Item): Markup {
  const { distance, info } = newObject;
  const value = writeRounded(distance, item.getDistanceUnit());
  // A finished movement borrows the title of a finished booking.
  const kind = status === 'finished' ? 'booking' : movementKey(item);
  const chip = InlineInfo.getMarkup({ type: 'track', value, background: status === 'added' ? 'location' : 'gray' });
  return writeLine(status && `message.item.title.${kind}.${status}`, chip, info);
}

export const movementKey = (item: Item): string => (item.hasMotorHours() ? 'motorhours' : 'movement');

/** Small values keep their decimals: a short trip isn't one of 0 km. */
export function writeRounded(value: number, unit: string): string {
  // 0.25 keeps two decimals, 7 is whole and needs none, and 120.5 is rounded to 121.
  const decimals = Math.abs(value) < 10 && !Number.isInteger(value) ? 2 : 0;
  return `${formatMoney(decimals ? value : Math.round(value), decimals)}${unit && `\u00a0${unit}`}`;
}

/**
 * Blank info drops its span together with the space before it. The info is the user's own text and
 * goes through prepareTextForPrinting, so a tag typed in it is read as letters.
 */
function writeLine(titleKey: string | false | undefined, values: MarkupValue, info: string): Markup {
  return markup`${titleKey && markup`<span class="eventTitle">${text(titleKey)}</span> `}${values}${
    info.trim() &&
    markup` <span class="eventInfo"><span>${prepareTextForPrinting(info, { links: false })}</span></span>`
  }`;
}
