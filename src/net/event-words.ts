/*
 * Turns one parsed chat event into the title and message of a banner. `describeEvent` picks the
 * wording by the event's kind and, for most entries, builds the status into the text key; bookings
 * and notes go through helpers of their own, which also choose what to quote. Where an entry has
 * no usable status, or the kind has no wording, nothing comes back.
 */
import { lookup } from '../base/registry.ts';
import { App } from '../core/app.ts';
import { formatDate, getLastDay, getNiceTime } from '../core/dates.ts';
import { formatMoney } from '../core/numbers.ts';
import { text } from '../core/texts.ts';
import {
  type BookedTime,
  type ChangeStatus,
  type ChatEvent,
  showWholeDays,
  type WrittenNote,
} from '../model/chat-event.ts';
import type { Messages } from '../model/messages.ts';
import { findUser } from '../model/people.ts';

export interface EventWords {
  title: string;
  msg: string;
}

/** What a banner says of an event in an item; nothing of a change that this client doesn't know. */
export function describeEvent(event: ChatEvent, item: Messages, sender: string): EventWords | undefined {
  const title = (key: string): string => text(`item.${key}.inAppNotification.subject`, [item.itemName]);
  // The sender goes in first, so the other values count from the second place on; a name that
  // isn't known goes in as undefined.
  const both = (key: string, ...values: (string | undefined)[]): EventWords => ({
    title: title(key),
    msg: text(`item.${key}.inAppNotification.message`, [sender, ...values]),
  });
  const hasMotorHours = lookup('TreeStore').getItem(item.itemCode)?.hasMotorHours();
  // Only bookings can be told as finished, and they read `event.status` themselves. For the other
  // kinds that status becomes undefined here, so no text key is built from it.
  const status = 'status' in event && event.status !== 'finished' ? event.status : undefined;

  switch (event.kind) {
    case 'booking':
      return event.status && describeBooking(event.status, event.newObject, item, sender);
    case 'movement': {
      const { distance, info } = event.newObject;
      const kind = hasMotorHours ? 'motorhours' : 'movement';
      return status && both(`${kind}.entry.${status}`, writeNumber(distance), info || text('noInfo'));
    }
    case 'costs': {
      const { receiver, value, info } = event.newObject;
      const what = [writeNumber(value), info || text('item.costs.entry.added.inAppNotification.message.noInfo')];
      if (receiver) return both('costs.costBalance.entry.added', findUser(receiver)?.name, ...what);
      return status && both(`costs.entry.${status}`, ...what);
    }
    case 'note': {
      // A change quotes the note as it was before, if the event carries that: with the old title
      // "Key" and the new one "Keys", the banner reads "Anna: Key".
      const note = (status === 'changed' && event.oldObject) || event.newObject;
      return status && { title: title(`note.entry.${status}`), msg: writeNote(note, sender) };
    }
    case 'comment': {
      const { picture, info } = event.newObject;
      const msg = `${sender}: ${picture ? text('inAppNotification.chat.picture.message') : info}`;
      return { title: title('note.entry.comment'), msg };
    }
    case 'newPeriod': {
      const records = { booking: 'bookings', costs: 'costs', movement: hasMotorHours ? 'motorhours' : 'movements' };
      return { title: title(`balance.${records[event.of]}.entry`), msg: '' };
    }
    case 'balance': {
      const msg = text('item.costs.balance.entry.inAppNotification.message_1_4', [sender]);
      return { title: title('costs.balance.entry'), msg };
    }
    case 'location':
      return both('location.changed');
  }
  return undefined;
}

function describeBooking(status: ChangeStatus, booking: BookedTime, item: Messages, sender: string): EventWords {
  const isByDay = lookup('TreeStore').getItem(item.itemCode)?.isOn('isBooking24h');
  const { fromDate, toDate, isBlocked } = isByDay ? showWholeDays(booking) : booking;
  const pattern = isByDay ? App.config.formatDate : App.config.formatDateTime;
  const [from, to] = [fromDate, isByDay ? getLastDay(toDate) : toDate].map((date) => formatDate(date, pattern));
  const title = text(`message.item.title.booking.${isBlocked && status !== 'finished' ? 'blocked.' : ''}${status}`);
  const isNew = status === 'added' || status === 'finished';
  // New and finished bookings are told by start and duration, changed and deleted ones by start
  // and end: for 18:00 to 20:30 the last value is the 2 hours and 30 minutes, or else the 20:30.
  const values = [sender, from, isNew ? getNiceTime(fromDate, toDate, 2) : to];
  return {
    title: `${title} @ ${item.itemName}`,
    msg: text(`item.shares.entry.${isNew ? 'added' : status}.inAppNotification.message`, values),
  };
}

function writeNote({ title, info }: WrittenNote, sender: string): string {
  // With an empty info, `&&` yields the empty string itself, so neither the label nor a space is
  // added.
  return `${sender}: ${title}${info && ` ${text('info')}:\u00a0${info}`}`;
}

const writeNumber = (value: number): string => formatMoney(value, 2, '.', ',');
