/*
 * Turns an event of an item's conversation into the markup of a card. drawEventCard picks a
 * drawing function by the event's kind; most cards begin with drawHeader and go on with small
 * shared pieces for the main figure, the chips and the tables of members. Where an event carries
 * its former state, the pieces compare both and add the difference or the crossed-out former
 * value. Pieces with nothing to tell return undefined or false, which the markup leaves out. Names
 * come from the TreeStore at drawing time, so that has to be registered first.
 */
import './event-card.css';
import { DAY, HOUR, today } from '../base/clock.ts';
import { type Code, sameCode } from '../base/code.ts';
import { type Markup, type MarkupValue, markup } from '../base/markup.ts';
import { lookup } from '../base/registry.ts';
import { InlineInfo } from '../components/inline-info.ts';
import { App } from '../core/app.ts';
import {
  addDays,
  beginLine,
  formatDate,
  getLastDay,
  getSimpleTime,
  getWrittenDay,
  isToday,
  isTomorrow,
  withinLine,
} from '../core/dates.ts';
import { writeLength } from '../core/lengths.ts';
import { writeAmount } from '../core/numbers.ts';
import { prepareTextForPrinting, text, writeLabel } from '../core/texts.ts';
import { getImageUrl } from '../core/urls.ts';
import { type ChatEvent, getBookedHours, showWholeDays } from '../model/chat-event.ts';
import { PAY_OFF } from '../model/cost.ts';
import { GROUP_EXPENSE } from '../model/cost-split.ts';
import type { MemberSum } from '../model/event-figures.ts';
import type { Item } from '../model/item.ts';
import { movementKey, sharedHours, writeRounded } from './event-summary.ts';

/**
 * Picks from the union the event of one kind, so each drawing function gets exactly the fields
 * that its case in drawEventCard has narrowed to.
 */
type EventOf<Kind> = Extract<ChatEvent, { kind: Kind }>;

/** Whoever has caused an event, and when, on this device's clock. */
export interface EventSource {
  name: string;
  /** The user himself. */
  isOwn?: boolean;
  picture?: string;
  time: Date;
}

/**
 * For each tile the image file and the class. A newPeriod event passes its "of" directly as the
 * key, so its possible values have to be present here.
 */
const ICONS = {
  booking: ['Button_kv_calendar.png', 'iconBooking'],
  costs: ['Button_kv_costs.png', 'iconExpense'],
  movement: ['Button_kv_location.png', 'iconLocation'],
  balance: ['Button_6_small_inverted.png', 'iconExpense'],
  location: ['Button_kv_location.png', 'iconLocation'],
  note: ['Button_kv_notes.png', 'iconNotes'],
} as const;

type Icon = keyof typeof ICONS;

/** Something that has happened in an item, as a card of its conversation. Nothing for an event that has no card. */
export function drawEventCard(event: ChatEvent, item: Item, source: EventSource): Markup | undefined {
  switch (event.kind) {
    case 'booking':
      return drawBooking(event, item, source);
    case 'costs':
      return drawCosts(event, item, source);
    case 'movement':
      return drawMovement(event, item, source);
    case 'newPeriod': {
      // Only the wording depends on the item, through movementKey; the tile still follows
      // event.of.
      const key = event.of === 'movement' ? movementKey(item) : event.of;
      return drawHeader(event.of, text(`message.item.title.${key}.balance.added`), source);
    }
    case 'payOffRequest':
      return drawPayOffRequest(item, source);
    case 'balance':
      return drawBalance(event, item, source);
    case 'location': {
      const header = drawHeader('location', text('item.chat.location.changed'), source);
      // Number.isFinite converts nothing, so a missing or textual coordinate fails while 0 passes.
      // Without both numbers the card keeps its header but gets no map.
      const isKnown = Number.isFinite(event.lat) && Number.isFinite(event.lng);
      return markup`${header}${isKnown && markup`<div class="cardMap" data-lat="${event.lat}" data-lng="${event.lng}"></div>`}`;
    }
    case 'note': {
      const { title, info } = event.newObject;
      // A note event without a status takes the wording for a deleted note.
      const header = drawHeader('note', text(`item.chat.entry.note.${event.status ?? 'deleted'}.subject`), source);
      return markup`${header}<div class="cardTitle">${prepareTextForPrinting(title, { links: false })}</div>${drawInfo(info)}`;
    }
    default:
      return undefined;
  }
}

/** Where an event belongs: a coloured tile, what it is, and who did it. */
export function drawHeader(icon: Icon, title: string, source: EventSource, changedFor?: Code): Markup {
  const [file, cls] = ICONS[icon];
  // The line about a change made for somebody else is left out when there is no such code or the
  // tree doesn't know the user.
  const member = changedFor && lookup('TreeStore').getUser(changedFor);
  return markup`${member && markup`<div class="adminChange">${text('chat.admin.change', [member.name])}</div>`}
    <div class="cardHeader"><div class="kind ${cls}"><span data-mask="${getImageUrl(file)}"></span></div>
      <div class="cardHeading"><div class="title">${title}</div>${drawSource(source)}</div></div>`;
}

export function drawSource({ name, picture, time }: EventSource): Markup {
  // The comma depends on the name, so an empty name leaves none behind. The milliseconds in
  // data-time allow the words to be written anew later without the event.
  return markup`<div class="from">${picture && markup`<img src="${picture}" alt="" loading="lazy">`}<span class="fromName">${name}${name && ','}</span> <span class="displayTime" data-time="${time.getTime()}">${writeDistance(time, name)}</span></div>`;
}

/**
 * Text keys of the words that lose their capital within a line. A weekday is not among them, as it
 * keeps its capital.
 */
const WORDS = ['date.now.big', 'date.yesterday', 'tomorrow'];

/** "25 minutes ago", or "yesterday, 19:00" after a name; it is written anew every minute. */
export function writeDistance(time: Date, name?: string | null): string {
  const words = getSimpleTime(time, { week: true, yesterdayTime: true, withinLastHour: 12, withinLastSecond: 60 });
  // The translated words are compared, so this follows the current language. On Friday 27 March,
  // the 26th at 11:00 reads "Yesterday, 11:00" alone and "yesterday, 11:00" after a name, while
  // the 24th stays "Tuesday, 11:00" in both.
  const isWithinLine = name && WORDS.some((key) => words.startsWith(text(key)));
  return isWithinLine ? withinLine(words) : words;
}

// --------------------------------------------------------------------------------------------------------- bookings

function drawBooking({ status, figures, ...event }: EventOf<'booking'>, item: Item, source: EventSource) {
  const show = isByDay(item) ? showWholeDays : (booking: Booking): Booking => booking;
  // The new and the former booking go through the same conversion; otherwise whole days would be
  // compared with exact times and show a difference that nobody made.
  const [newObject, oldObject] = [show(event.newObject), event.oldObject && show(event.oldObject)];
  const { isBlocked, info, changeForUser } = newObject;
  // A blocked booking that has finished is titled like an ordinary one.
  const kind = isBlocked && status !== 'finished' ? 'booking.blocked' : 'booking';
  const title = status ? text(`message.item.title.${kind}.${status}`) : '';
  return markup`${drawHeader('booking', title, source, changeForUser)}
    ${drawPeriod(newObject, item)}${drawInfo(info)}
    ${drawChips([drawMembers(newObject.members, oldObject?.members), ...drawDuration(newObject, oldObject)])}
    ${newObject.interval > 0 && drawRepetition(newObject, oldObject)}
    ${!item.isAnonymized() && drawSums(figures.sums, (hours) => text('date.hour.short', [writeAmount(hours)]), figures.moreMembers, 'hours')}
    ${drawBalances(figures, item)}`;
}

type Booking = EventOf<'booking'>['newObject'];

const isByDay = (item: Item): boolean => item.isOn('isBooking24h');

function drawPeriod({ fromDate, toDate }: Booking, item: Item): Markup {
  if (isByDay(item)) {
    // The end shown is the day that getLastDay finds for toDate, not toDate itself. If it equals
    // the first day, one date stands alone without a dash.
    const end = getLastDay(toDate);
    const isOneDay = end.toDateString() === fromDate.toDateString();
    return markup`<div class="cardFocus"><div>${writeFlexDay(fromDate)}</div>${
      !isOneDay && markup`<div>–</div><div>${writeFlexDay(end)}</div>`
    }</div>`;
  }
  // When both ends fall on one day, the date stands only above the start. The end gets a no-break
  // space instead, which keeps its small line from being empty, so the two times stay level.
  const isOneDay = toDate.toDateString() === fromDate.toDateString();
  const time = (date: Date): string => formatDate(date, App.config.formatTime);
  return markup`<div class="cardFocus"><div><small>${writeFlexDay(fromDate)}</small>${time(fromDate)}</div><div>–</div>
    <div><small>${isOneDay ? '\u00a0' : writeFlexDay(toDate)}</small>${time(toDate)}</div></div>`;
}

const SIX_DAYS = 6 * DAY;

/** "Tomorrow", "Friday", "Fri, 12.6." */
function writeFlexDay(date: Date): string {
  const day = getSimpleTime(date, { time: false });
  const distance = date.getTime() - today().getTime();
  if (isToday(date) || isTomorrow(date) || day === text('date.yesterday')) return day;
  // Only the next days go by their weekday alone: a date five and a half days after today() does,
  // while one six days or more ahead, or before yesterday, gets the short weekday and the date.
  // Below six days a weekday can't be mistaken for the same one a week later.
  return beginLine(distance >= 0 && distance < SIX_DAYS ? getWrittenDay(date) : `${getWrittenDay(date, true)}, ${day}`);
}

/**
 * Gives the chips for length and price. A new booking gets its length, a changed one only if its
 * shared hours differ. From 2 h to 3 h 30 min at 2 per hour, the difference is 1.5, so the chips
 * read "3 h 30 min +1 h 30 min" and "7.00 +3.00".
 */
function drawDuration(booking: Booking, former: Booking | undefined): MarkupValue[] {
  const isChanged = former !== undefined && sharedHours(former) !== sharedHours(booking);
  if (former && !isChanged) return [];
  const { fromDate, toDate, costsPer } = booking;
  const hours = getBookedHours(booking);
  const difference = former ? hours - getBookedHours(former) : 0;
  // writeLength measures between two dates, so the difference is laid out from fromDate as a
  // period of its own. It has to be positive for that; the sign is put in front separately.
  const changed = new Date(fromDate.getTime() + Math.abs(difference) * HOUR);
  const afterText = difference !== 0 && `${difference > 0 ? '+' : '-'}${writeLength(fromDate, changed, 2, true)}`;
  const chips = [InlineInfo.getMarkup({ type: 'time', value: writeLength(fromDate, toDate, 2, true), afterText })];
  // The price is told only once the booking ended before today(), and only if there is a rate. The
  // change is reckoned with the new rate.
  if (costsPer && toDate < today()) {
    const change = difference !== 0 && writeChange(costsPer * difference);
    chips.push(InlineInfo.getMarkup({ type: 'money', value: costsPer * hours, afterText: change }));
  }
  return chips;
}

function drawRepetition(booking: Booking, former?: Booking): Markup {
  const label = ({ interval }: Booking): string => text(`item.costs.form.interval.${interval}.label`);
  // The stored end is the first day no longer included, so the day before is written: an end of 12
  // June appears as 11 June.
  const end = ({ intervalEnd }: Booking): string =>
    intervalEnd ? formatDate(addDays(intervalEnd, -1), App.config.formatDate) : text('repeat.end.without');
  const row = (key: string, write: (entry: Booking) => string): Markup => {
    // The written words are compared rather than the values, so a difference that can't be seen in
    // the text adds no crossed-out entry.
    const before = former && write(former) !== write(booking) && write(former);
    return markup`<span>${text(key)}</span><span>${write(booking)}${before && markup` <s>${before}</s>`}</span>`;
  };
  return markup`<div class="cardRows">${row('viewMessages.repeat', label)}${row('viewMessages.repeat.end', end)}</div>`;
}

// ------------------------------------------------------------------------------------------------------------ costs

type Cost = EventOf<'costs'>['newObject'];

function drawCosts({ status, newObject, oldObject, figures }: EventOf<'costs'>, item: Item, source: EventSource) {
  const { costType, value, info, changeForUser, receiver } = newObject;
  // A deleted cost is judged by its type alone, and one without a type counts as a payment. In the
  // other states it is the receiver that makes a payment.
  const isPayment = status === 'deleted' ? costType !== GROUP_EXPENSE : receiver !== undefined;
  const key = `message.item.title.${isPayment ? 'blanceCosts' : 'costs'}.${status}`;
  const header = drawHeader('costs', status && status !== 'finished' ? text(key) : '', source, changeForUser);
  // A cost without a type still shows its amount. Types other than these two skip the amount, info
  // and chips, but keep the header, the split and the balances.
  const hasAmount = costType === undefined || costType === GROUP_EXPENSE || costType === PAY_OFF;
  // Stricter than hasAmount: a missing type doesn't count here, so such a cost shows neither
  // members nor savings.
  const isExpense = costType === GROUP_EXPENSE;
  return markup`${header}
    ${
      hasAmount &&
      markup`${drawFocus(writeRounded(value, item.getCurrencySymbol()), oldObject && value - oldObject.value)}
      ${drawInfo(info)}
      ${drawChips([
        isExpense && drawMembers(newObject.members, oldObject?.members, 0),
        isExpense && drawSavings(newObject, oldObject),
        drawValuta(newObject, oldObject, source),
        drawReceiver(receiver, oldObject),
      ])}`
    }
    ${!item.isAnonymized() && drawSplit(newObject, figures, item)}${drawBalances(figures, item)}`;
}

/** Who gets a payment, and who got it before it was changed. */
function drawReceiver(receiver: Code | undefined, former?: Cost): MarkupValue {
  const tree = lookup('TreeStore');
  const person = receiver && tree.getUser(receiver);
  if (!person) return undefined;
  // A former receiver is named only if the former cost had exactly one member and that was
  // somebody else. Without a former cost the comparison with 1 also counts as the same, so nothing
  // is crossed out.
  const isSame = former?.members !== 1 || sameCode(former.receiver, receiver);
  const before = !isSame && tree.getUser(former.receiver)?.name;
  const value = `${text('message.item.field.costsTo')} ${person.name}`;
  return InlineInfo.getMarkup({ type: 'people', value, afterText: before && markup`<s>${before}</s>` });
}

/** How much less than the whole is paid, in percent. */
function drawSavings(cost: Cost, former?: Cost): MarkupValue {
  const hasSavings = cost.savings > 0;
  // For a cost split by use, the table of drawSplit tells the savings of each member. It drops
  // that column once the savings are gone, so just this drop to zero needs a chip.
  if (cost.movements || cost.bookings) {
    const isDropped = former && !hasSavings && former.savings > 0;
    return isDropped && InlineInfo.getMarkup({ type: 'savings', value: '0%' });
  }
  if (!hasSavings && (!former || former.savings === cost.savings)) return undefined;
  // Savings are an amount, not a percentage. Of a value of 100 with savings of 40, 60% is paid;
  // with 20 before it was 80%, so the chip reads "60%" and "-20%". Without savings, or with a
  // value of 0, the result is 0, which also avoids dividing by zero.
  const percent = ({ savings, value }: Cost): number =>
    savings && value ? Math.round(((value - savings) / value) * 100) : 0;
  const change = former ? percent(cost) - percent(former) : 0;
  const afterText = change !== 0 && `${change > 0 ? '+' : ''}${change}%`;
  return InlineInfo.getMarkup({ type: 'savings', value: `${percent(cost)}%`, afterText });
}

function drawValuta({ valuta }: Cost, former: Cost | undefined, { time }: EventSource): MarkupValue {
  if (!valuta) return undefined;
  const write = (date: Date): string => formatDate(date, App.config.formatDate);
  const before = former?.valuta && write(former.valuta);
  // A new cost names its date only if it differs from the day of the event. A changed one names it
  // only if the written date has changed, with the former one crossed out if there was one.
  if (former ? before === write(valuta) : valuta.toDateString() === time.toDateString()) return undefined;
  return InlineInfo.getMarkup({ type: 'time', value: write(valuta), afterText: before && markup`<s>${before}</s>` });
}

/** What each member pays of a cost that is split by the use of the item. */
function drawSplit(cost: Cost, { use, distance, hours, moreMembers }: EventOf<'costs'>['figures'], item: Item) {
  const { movements, bookings, value, savings } = cost;
  if ((!movements && !bookings) || use.length === 0) return undefined;
  const key = movements && bookings ? 'distanceAndBookingSplit' : movements ? 'distanceSplit' : 'bookingSplit';
  const rows = use.map((member) => {
    const parts: number[] = [];
    // A total of 0 adds no part, which avoids a division by zero and leaves the split to the other
    // measure.
    if (movements && distance > 0) parts.push(member.distance / distance);
    if (bookings && hours > 0) parts.push(member.hours / hours);
    // The share is the mean of the parts times the value. For 100, with 30 of 100 km and 2 of 10
    // h, the parts are 0.3 and 0.2, their mean is 0.25 and the member pays 25. With savings, the
    // percentage beside it would be 75%, the part of the value not paid by this member. If no part
    // is left, the share is 0.
    const share = parts.length > 0 ? (parts.reduce((sum, part) => sum + part, 0) / parts.length) * value : 0;
    return drawMember(member.userCode, [
      movements && `${writeAmount(member.distance)} ${item.getDistanceUnit()}`,
      bookings && text('date.hour.short', [writeAmount(member.hours)]),
      savings > 0 && value !== 0 && `${Math.round(((value - share) / value) * 100)}%`,
      writeAmount(share),
    ]);
  });
  // These entries repeat the conditions and the order of the cells above. Both have to be changed
  // together, or the heads no longer stand over their figures.
  const columns: TableHead['columns'] = [
    movements && 'distance',
    bookings && 'hours',
    savings > 0 && value !== 0 && 'savings',
    'amount',
  ];
  return drawTable(rows, moreMembers, { title: text(`message.item.title.movement.${key}`), columns });
}

function drawPayOffRequest(item: Item, source: EventSource): Markup {
  // Whoever made the request sees another wording and no button. The button here is markup only;
  // nothing in this function reacts to a tap on it.
  const picture = item.getPicture();
  return markup`${drawHeader('costs', text('item.cost.transer.title'), source)}
    ${picture && markup`<img class="cardItem" src="${picture}" alt="">`}<div class="cardTitle">${item.name}</div>
    <div class="cardInfo">${text(source.isOwn ? 'item.cost.transer.request.own' : 'item.cost.transer.request')}</div>
    ${!source.isOwn && markup`<div class="cardButton kv-button kv-button-confirm">${text('item.cost.transer.button.request.execute')}</div>`}`;
}

function drawBalance({ valuta, figures }: EventOf<'balance'>, item: Item, source: EventSource): Markup {
  return markup`${drawHeader('balance', text('message.item.title.costs.balanced'), source)}
    ${valuta && markup`<div class="cardRows"><span>${text('item.costs.form.valuta.label')}</span><span>${formatDate(valuta, App.config.formatDate)}</span></div>`}
    ${drawBalances(figures, item)}`;
}

// ------------------------------------------------------------------------------------------------------------ trips

function drawMovement({ status, newObject, oldObject, figures }: EventOf<'movement'>, item: Item, source: EventSource) {
  const { distance, info, costsPer, members, changeForUser } = newObject;
  const title = status && status !== 'finished' ? text(`message.item.title.${movementKey(item)}.${status}`) : '';
  const difference = oldObject ? distance - oldObject.distance : 0;
  // A new trip with a rate gets its price, a changed one only if the distance is different. From
  // 40 to 50 at 2 each, the chip shows 100 and a change of 20, both at the new rate.
  const hasNewCosts = costsPer > 0 && (!oldObject || difference !== 0);
  return markup`${drawHeader('movement', title, source, changeForUser)}
    ${drawFocus(writeRounded(distance, item.getDistanceUnit()), difference)}${drawInfo(info)}
    ${drawChips([
      drawMembers(members, oldObject?.members),
      hasNewCosts &&
        InlineInfo.getMarkup({
          type: 'money',
          value: costsPer * distance,
          afterText: difference !== 0 && writeChange(costsPer * difference),
        }),
    ])}
    ${drawSums(figures.sums, (total) => `${writeAmount(total)} ${item.getDistanceUnit()}`, figures.moreMembers, 'distance')}
    ${drawBalances(figures, item)}`;
}

// -------------------------------------------------------------------------------------------------------- the pieces

const writeChange = (value: number): string => `${value >= 0 ? '+' : ''}${writeAmount(value)}`;

function drawFocus(value: string, change = 0): Markup {
  // Compares the amounts as written, so a change too small to show, such as 0.001 at two decimals,
  // doesn't appear as "+0.00".
  const isChanged = writeAmount(change) !== writeAmount(0);
  return markup`<div class="cardFocus"><div>${value}</div>${isChanged && markup`<small>${writeChange(change)}</small>`}</div>`;
}

function drawInfo(info: string): MarkupValue {
  if (!info.trim()) return undefined;
  return markup`<div class="cardInfo"><q>${prepareTextForPrinting(info, { lineBreaks: true })}</q></div>`;
}

function drawChips(chips: MarkupValue[]): MarkupValue {
  // Without this check, chips that are all empty would leave an empty box on the card.
  return chips.some(Boolean) && markup`<div class="cardIcons">${chips}</div>`;
}

/** A record that only its owner shares needs no number, unless that is new. */
function drawMembers(members: number, former?: number, hiddenUpTo = 1): MarkupValue {
  // The limit hiddenUpTo matters only without a former count; otherwise any difference is shown.
  // One member is hidden on a new booking, but going from 2 to 1 gives "1" and "-1". Costs pass 0
  // as the limit, so there a single member is shown too.
  if (former === undefined ? members <= hiddenUpTo : members === former) return undefined;
  const change = former === undefined ? 0 : members - former;
  const afterText = change !== 0 && `${change > 0 ? '+' : ''}${change}`;
  return InlineInfo.getMarkup({ type: 'people', value: members, afterText });
}

function drawSums(
  sums: readonly MemberSum[],
  write: (total: number) => string,
  more: number,
  column: Column,
): MarkupValue {
  const rows = sums.map(({ userCode, total, change }) =>
    drawMember(userCode, [write(total), change !== 0 && writeChange(change)]),
  );
  // The undefined entry gives the column of changes an empty head, so the head row has as many
  // cells as the rows below.
  return drawTable(rows, more, { columns: [column, undefined] });
}

function drawBalances({ balances, moreBalances }: EventOf<'balance'>['figures'], item: Item): MarkupValue {
  if (item.isAnonymized()) return undefined;
  // Unlike in drawSums, the change is written even when it is 0, with a plus sign.
  const rows = balances.map(({ userCode, total, change }) =>
    drawMember(userCode, [InlineInfo.getMarkup({ type: 'balance', value: total }), writeChange(change)]),
  );
  return drawTable(rows, moreBalances, { title: text('item.costs.newBalance') });
}

/** Nothing for somebody whom the client doesn't know any more. */
function drawMember(userCode: Code, values: MarkupValue[]): Markup | undefined {
  const user = lookup('TreeStore').getUser(userCode);
  // The user's own row is recognised by the code, so it is kept as "you" even if the tree has no
  // entry for it.
  const name = sameCode(userCode, App.config.myUserCode) ? text('you') : user?.name;
  if (name === undefined) return undefined;
  // An empty value loses its cell, except in the last place, where an empty cell keeps the rows
  // equally long. A row without a change therefore still lines up with one that has it.
  const cells = values.map((value, index) => (value || index === values.length - 1) && markup`<td>${value}</td>`);
  return markup`<tr><th scope="row">${name}</th>${cells}</tr>`;
}

/**
 * Each key is also the class that draws the sign, and its value is the text key for the spoken
 * label.
 */
const COLUMNS = {
  distance: 'distance',
  hours: 'item.statistics.itemTotalBookings.totalBookingtime',
  savings: 'item.costs.form.savings',
  amount: 'item.costs.form.value.label',
} as const;

type Column = keyof typeof COLUMNS;

/** What a column tells is said by its sign. */
function drawHeads(columns: readonly (Column | false | undefined)[]): Markup {
  const cells = columns.map((column) => {
    // False and undefined differ here: false means that the rows lack this column too, while
    // undefined keeps its place with an empty head.
    if (column === false) return undefined;
    if (!column) return markup`<td></td>`;
    return markup`<th scope="col" aria-label="${text(COLUMNS[column])}"><span class="${column}"></span></th>`;
  });
  return markup`<thead><tr><td></td>${cells}</tr></thead>`;
}

interface TableHead {
  title?: string;
  columns?: readonly (Column | false | undefined)[];
}

/**
 * Builds the table from the rows that could be drawn. If nobody in it is known there is no table
 * at all, and the number of others is left out as well.
 */
function drawTable(rows: (Markup | undefined)[], more: number, { title, columns }: TableHead): MarkupValue {
  const known = rows.filter((row) => row !== undefined);
  if (known.length === 0) return undefined;
  // Rows dropped for unknown members are added to those the event already left out. With 3 left
  // out and 3 rows of which 2 are known, the line says 4.
  const others = more + rows.length - known.length;
  return markup`<table class="cardTable">${title && markup`<caption>${title}</caption>`}${columns && drawHeads(columns)}<tbody>${known}</tbody></table>${
    others > 0 && markup`<div class="cardMore">${writeLabel(text('more'), others)}</div>`
  }`;
}
