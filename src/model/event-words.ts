/*
 * Turns a chat event into the title and message of a notification by putting together text keys
 * from the kind of event, its status and the item. describeEvent picks the branch; trips, costs
 * and bookings have functions of their own, which write amounts, distances and periods through the
 * EventItem. When an entry is taken from a member whose name is known, the sentence from
 * describeLoss replaces the ordinary one. Nothing is kept between calls, and an event without a
 * usable status gives undefined where its kind needs one.
 */
import { HOUR } from '../base/clock.ts';
import { type Code, sameCode } from '../base/code.ts';
import { withinLine } from '../core/dates.ts';
import { writeLength } from '../core/lengths.ts';
import { MOTOR_HOURS } from '../core/protocol.ts';
import { text, writeLabel } from '../core/texts.ts';
import {
  type BookedTime,
  type ChangeStatus,
  type ChatEvent,
  type DrivenDistance,
  getBookedHours,
  type SpentMoney,
  type WrittenNote,
} from './chat-event.ts';

export interface EventWords {
  title: string;
  msg: string;
}

/** The item of an event, and how its figures are written for whoever reads of them. */
export interface EventItem {
  itemName: string;
  hasMotorHours: boolean;
  /**
   * Compared with the receiver of a payment and with the owner of a lost entry, to choose the
   * sentence that speaks to the reader himself.
   */
  reader?: Code;
  /**
   * describeLoss takes this function out of the item and calls it on its own, so an implementation
   * can't rely on `this`. Without a name the ordinary sentence is used there.
   */
  nameOf(userCode: Code): string | undefined;
  /** With its currency. */
  writeAmount(value: number): string;
  /** With its unit, which motor hours do without. */
  writeDistance(value: number): string;
  /** When a booking begins and when it ends, or the last of its days. */
  writePeriod(booking: BookedTime): [from: string, to: string];
}

/** What banners and mails say of an event; nothing of a change that isn't known here. */
export function describeEvent(event: ChatEvent, item: EventItem, sender: string): EventWords | undefined {
  const title = (key: string): string => text(`item.${key}.inAppNotification.subject`, [item.itemName]);
  // Only bookings can be reported as finished, and they read event.status themselves. For the
  // other kinds that need a status, "finished" becomes undefined and no words are written.
  const status = 'status' in event && event.status !== 'finished' ? event.status : undefined;

  switch (event.kind) {
    case 'booking':
      return event.status && describeBooking(event.status, event.newObject, item, sender);
    case 'movement':
      return status && describeTrip(status, event.newObject, item, sender);
    case 'costs':
      return status && describeCost(status, event.newObject, item, sender);
    case 'note': {
      // A changed note is described as it was before, if the event still has that, and otherwise
      // as it is now.
      const note = (status === 'changed' && event.oldObject) || event.newObject;
      return status && { title: title(`note.entry.${status}`), msg: writeNote(note, sender) };
    }
    case 'comment': {
      const { picture, info } = event.newObject;
      const msg = writeLabel(sender, picture ? text('inAppNotification.chat.picture.message') : info);
      return { title: title('note.entry.comment'), msg };
    }
    case 'newPeriod': {
      const trips = item.hasMotorHours ? 'motorhours' : 'movements';
      // Leads from the kind of record to its part of the text key: a period of trips on an item
      // with motor hours gives item.balance.motorhours.entry.
      const records = { booking: 'bookings', costs: 'costs', movement: trips };
      return { title: title(`balance.${records[event.of]}.entry`), msg: '' };
    }
    case 'balance': {
      const msg = text('item.costs.balance.entry.inAppNotification.message_1_4', [sender]);
      return { title: title('costs.balance.entry'), msg };
    }
    case 'location': {
      const msg = text('item.location.changed.inAppNotification.message', [sender]);
      return { title: title('location.changed'), msg };
    }
  }
  return undefined;
}

function describeTrip(status: ChangeStatus, trip: DrivenDistance, item: EventItem, sender: string): EventWords {
  const { changeForUser, info } = trip;
  const key = `item.${item.hasMotorHours ? 'motorhours' : 'movement'}.entry.${status}.inAppNotification`;
  const distance = item.writeDistance(trip.distance);
  // Brings its own leading space and brackets, so an empty info leaves no trace in the sentence.
  const note = info && ` (${info})`;
  // Other sentences on motor hours name them in words.
  const unit = item.hasMotorHours ? `\u00a0${text(`item.edit.location.movement.unit.${MOTOR_HOURS}`)}` : '';
  const entry = `${distance}${unit}${note}`;
  // False unless the trip was deleted, and undefined when its owner has no name; in both cases the
  // ordinary message below is used.
  const loss = status === 'deleted' && describeLoss('item.entry.deleted', entry, changeForUser, item, sender);
  return {
    title: text(`${key}.subject`, [item.itemName]),
    msg: loss || text(`${key}.message`, [sender, distance, note]),
  };
}

function describeCost(status: ChangeStatus, cost: SpentMoney, item: EventItem, sender: string): EventWords {
  const { receiver, value, info, changeForUser } = cost;
  // A new expense below zero is money that came in: -50 is written as 50 in the income sentence. A
  // changed or deleted one keeps its sign and the usual sentence.
  const isIncome = status === 'added' && !receiver && value < 0;
  const key = `item.costs.${receiver ? 'costBalance.' : ''}entry.${status}.inAppNotification`;
  const title = text(`${key}.subject`, [item.itemName]);
  const amount = item.writeAmount(isIncome ? -value : value);
  const note = info || text('item.costs.entry.added.inAppNotification.message.noInfo');
  // Whoever enters what somebody else has paid hasn't paid it.
  const doer = (status === 'added' && changeForUser && item.nameOf(changeForUser)) || sender;

  // Comes before the question of a loss, so the receiver of a payment reads the sentence meant for
  // him even when it was deleted.
  if (receiver && sameCode(receiver, item.reader)) {
    return { title, msg: text(`${key}.message.yours`, [doer, amount, note]) };
  }
  const what = `${amount} (${note})`;
  const loss = status === 'deleted' && describeLoss('item.entry.deleted', what, changeForUser, item, sender);
  // The texts on payments take the receiver as their second value, which moves amount and note one
  // place on.
  const people = receiver ? [doer, item.nameOf(receiver)] : [doer];
  return { title, msg: loss || text(`${key}.message${isIncome ? '.income' : ''}`, [...people, amount, note]) };
}

function describeBooking(status: ChangeStatus, booking: BookedTime, item: EventItem, sender: string): EventWords {
  // The title of a finished booking is the same whether it was blocked or not.
  const blocked = booking.isBlocked && status !== 'finished' ? 'blocked.' : '';
  const title = `${text(`message.item.title.booking.${blocked}${status}`)} @ ${item.itemName}`;
  return { title, msg: writeBooking(status, booking, item, sender) };
}

function writeBooking(status: ChangeStatus, booking: BookedTime, item: EventItem, sender: string): string {
  const { fromDate, interval, isBlocked, changeForUser } = booking;
  const [from, to] = item.writePeriod(booking);
  const often = interval > 0 ? `, ${withinLine(text(`item.costs.form.interval.${interval}.label`))}` : '';
  // When both ends are written alike, one is enough. The interval is appended to either form, so a
  // recurring booking also says how often it takes place.
  const period = (from === to ? from : text('item.statistics.fromToInfo', [from, to])) + often;
  // The title says that it's blocked. Nobody has booked it.
  if (isBlocked) return writeLabel(sender, period);

  const key = `item.shares.entry.${status}`;
  const isOver = status === 'deleted' || status === 'finished';
  const loss = isOver && describeLoss(key, period, changeForUser, item, sender);
  if (loss) return loss;
  if (status === 'changed' || status === 'deleted') return text(`${key}.inAppNotification.message`, [sender, period]);

  // The length is taken from the booked hours and not from the end of the period: 5 hours from
  // 08:00 end at 13:00 for writeLength.
  const end = new Date(fromDate.getTime() + getBookedHours(booking) * HOUR);
  return text('item.shares.entry.added.inAppNotification.message', [sender, from, writeLength(fromDate, end) + often]);
}

/** What an administrator takes from somebody: he reads that it was his, and the others whose it was. */
function describeLoss(
  key: string,
  what: string,
  owner: Code | undefined,
  { nameOf, reader }: EventItem,
  sender: string,
): string | undefined {
  // Without an owner, or with one whose name isn't known, there is no loss to tell of, and the
  // caller falls back on its own sentence.
  const name = owner && nameOf(owner);
  const whose = sameCode(owner, reader) ? 'yours' : 'foreign';
  return name ? text(`${key}.inAppNotification.message.${whose}`, [sender, what, name]) : undefined;
}

function writeNote({ title, info }: WrittenNote, sender: string): string {
  // The sender labels the title; the info gets a label of its own and is left out with its space
  // when empty.
  return writeLabel(sender, title) + (info && ` ${writeLabel(text('info'), info)}`);
}
