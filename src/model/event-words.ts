import { HOUR } from '../base/clock.ts';
import { type Code, sameCode } from '../base/code.ts';
import { writeLength } from '../core/lengths.ts';
import { text, writeLabel } from '../core/texts.ts';
import {
  type BookedTime,
  type ChangeStatus,
  type ChatEvent,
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
  reader?: Code;
  nameOf(userCode: Code): string | undefined;
  /** The one to whom somebody has paid something. */
  nameReceiver(userCode: Code): string | undefined;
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
  const both = (key: string, ...values: (string | undefined)[]): EventWords => ({
    title: title(key),
    msg: text(`item.${key}.inAppNotification.message`, [sender, ...values]),
  });
  const { hasMotorHours } = item;
  const status = 'status' in event && event.status !== 'finished' ? event.status : undefined;

  switch (event.kind) {
    case 'booking':
      return event.status && describeBooking(event.status, event.newObject, item, sender);
    case 'movement': {
      const { distance, info } = event.newObject;
      const kind = hasMotorHours ? 'motorhours' : 'movement';
      return status && both(`${kind}.entry.${status}`, item.writeDistance(distance), info && ` (${info})`);
    }
    case 'costs':
      return status && describeCost(status, event.newObject, item, sender);
    case 'note': {
      const note = (status === 'changed' && event.oldObject) || event.newObject;
      return status && { title: title(`note.entry.${status}`), msg: writeNote(note, sender) };
    }
    case 'comment': {
      const { picture, info } = event.newObject;
      const msg = writeLabel(sender, picture ? text('inAppNotification.chat.picture.message') : info);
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

function describeCost(status: ChangeStatus, cost: SpentMoney, item: EventItem, sender: string): EventWords {
  const { receiver, value, info, changeForUser } = cost;
  const isIncome = status === 'added' && !receiver && value < 0;
  const key = `item.costs.${receiver ? 'costBalance.' : ''}entry.${status}.inAppNotification`;
  const values = [
    status === 'added' ? nameDoer(item, sender, changeForUser) : sender,
    ...(receiver ? [item.nameReceiver(receiver)] : []),
    item.writeAmount(isIncome ? -value : value),
    info || text('item.costs.entry.added.inAppNotification.message.noInfo'),
  ];
  return {
    title: text(`${key}.subject`, [item.itemName]),
    msg: text(`${key}.message${isIncome ? '.income' : ''}`, values),
  };
}

function describeBooking(status: ChangeStatus, booking: BookedTime, item: EventItem, sender: string): EventWords {
  const { fromDate, isBlocked, changeForUser } = booking;
  const [from, to] = item.writePeriod(booking);
  const title = text(`message.item.title.booking.${isBlocked && status !== 'finished' ? 'blocked.' : ''}${status}`);
  const isNew = status === 'added' || status === 'finished';
  const end = new Date(fromDate.getTime() + getBookedHours(booking) * HOUR);
  // An administrator deletes what others have booked, too. What was blocked is nobody's.
  const owner = status === 'deleted' && !isBlocked && changeForUser ? item.nameOf(changeForUser) : undefined;
  const whose = sameCode(changeForUser, item.reader) ? '.yours' : '.foreign';
  return {
    title: `${title} @ ${item.itemName}`,
    msg: text(`item.shares.entry.${isNew ? 'added' : status}.inAppNotification.message${owner ? whose : ''}`, [
      isNew ? nameDoer(item, sender, changeForUser) : sender,
      from,
      isNew ? writeLength(fromDate, end) : to,
      owner,
    ]),
  };
}

/** Whoever enters what somebody else has paid hasn't paid it, and whoever ends his booking hasn't booked. */
function nameDoer({ nameOf }: EventItem, sender: string, changeForUser?: Code): string {
  return (changeForUser && nameOf(changeForUser)) || sender;
}

function writeNote({ title, info }: WrittenNote, sender: string): string {
  return writeLabel(sender, title) + (info && ` ${writeLabel(text('info'), info)}`);
}
