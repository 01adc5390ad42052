/*
 * Makes the sample item's bookings, costs, movements and messages as records of the protocol, anew
 * at each call. The entries are fixed, but at() counts their times from today, so they move along
 * with the calendar, and say() gives their texts in the user's language. They tell one story, so
 * their times have to fit together when one is changed: the friend's trip ends four days ago, with
 * a cost shortly before and its distance entered at the end.
 */
import type { Booking, ChatMessage, Cost, Movement } from '../../src/core/protocol.ts';
import { writeCostSorter } from '../../src/model/cost.ts';
import type { User } from '../accounts.ts';
import { seconds } from '../database.ts';
import { hourOfLocalDay } from '../local-times.ts';
import { text, toLanguageCode } from '../texts.ts';
import { serverTime, utcTime, zonedTime } from '../times.ts';
import { driver, friend, owner } from './sample-people.ts';

/** What is in the sample item: what the others have entered in the last days, and a trip that is to come. */

const ZONE = 'Europe/Berlin';

/**
 * One trip that is over and one to come. On the 10th of a month they last from the 4th, 9:00, to
 * the 6th, 18:00, and from the 13th, 9:00, to the 15th, 18:00.
 */
export function drawBookings(user: User): Booking[] {
  return [
    toBooking(user, { shareCode: 1, who: friend, fromDate: at(-6, 9), toDate: at(-4, 18) }),
    toBooking(user, { shareCode: 2, who: driver, fromDate: at(3, 9), toDate: at(5, 18) }),
  ];
}

/**
 * Times are in seconds here; toBooking turns them into the protocol's text.
 */
interface Trip {
  shareCode: number;
  who: typeof owner;
  fromDate: number;
  toDate: number;
}

function toBooking(user: User, { shareCode, who, fromDate, toDate }: Trip): Booking {
  // Each booking is a series of its own, so both codes are the same. One that has ended was closed
  // at its end, the other has null. Both were made nine days ago, which has to stay before the
  // first trip begins.
  return {
    shareCode,
    seriesCode: shareCode,
    userCode: who.userCode,
    driver: who.name,
    fromDate: zonedTime(fromDate, ZONE),
    toDate: zonedTime(toDate, ZONE),
    interval: 0,
    interval_end: null,
    bookingType: 0,
    split: [who.userCode],
    splitReceiver: [owner.userCode],
    costsPer: 0,
    info: say(user, 'app.demo.car.msg1'),
    timezone: ZONE,
    status: 0,
    closeTime: toDate < seconds() ? utcTime(toDate) : null,
    createTime: utcTime(at(-9, 18)),
    modifyTime: utcTime(at(-9, 18)),
  };
}

export function drawCosts(itemCode: number, user: User): Cost[] {
  // The first cost falls into the last hour of the friend's booking.
  return [
    toCost(itemCode, user, { costsCode: 1, who: friend, value: 82, time: at(-4, 17) }),
    toCost(itemCode, user, { costsCode: 2, who: owner, value: 46.5, time: at(-2, 12) }),
  ];
}

interface Expense {
  costsCode: number;
  who: typeof owner;
  value: number;
  time: number;
}

function toCost(itemCode: number, user: User, { costsCode, who, value, time }: Expense): Cost {
  // The user is in the split beside the three others, so that the costs concern him, too. The
  // sorter has to be written from the same time as valuta.
  return {
    costsCode,
    userCode: who.userCode,
    parentCostsCode: 0,
    toUserCode: 0,
    costType: 1,
    split: [owner.userCode, driver.userCode, friend.userCode, user.userCode],
    value,
    valuta: utcTime(time),
    info: say(user, 'app.demo.car.msg3'),
    savings: 0,
    movements: 0,
    bookings: 0,
    pictures: [],
    createTime: utcTime(time),
    modifyTime: utcTime(time),
    sorter: writeCostSorter(itemCode, serverTime(time), 1, false),
  };
}

export function drawMovements(itemCode: number, user: User): Movement[] {
  // The hour at which the friend's booking ends.
  const time = utcTime(at(-4, 18));
  return [
    {
      itemCode,
      movementCode: 1,
      movementType: 0,
      userCode: friend.userCode,
      split: [friend.userCode],
      splitReceiver: [owner.userCode],
      distance: 214,
      costsPer: 0,
      hasTrack: 0,
      info: say(user, 'app.demo.car.msg1'),
      createTime: time,
      modifyTime: time,
    },
  ];
}

/** Newest first. */
export function drawMessages(user: User): ChatMessage[] {
  // Only the code, the sender, the text and the time differ between messages.
  const write = (chatCode: number, who: typeof owner, key: string, time: number): ChatMessage => ({
    chatCode,
    fromUserCode: who.userCode,
    fromUserName: who.name,
    fromUserPicture: who.picture,
    online: 0,
    text: say(user, key),
    messageRead: 0,
    object: null,
    createTime: serverTime(time),
  });
  // The higher code belongs to the later message, so sorting by code or by time gives the same
  // order.
  return [write(2, owner, 'app.demo.car.msg4', at(-1, 19)), write(1, driver, 'app.demo.car.msg2', at(-2, 10))];
}

function say({ langCode }: User, key: string): string {
  // A language that toLanguageCode doesn't know falls back to 1, which is also the default of the
  // users table.
  return text(toLanguageCode(langCode) ?? 1, key);
}

/** An hour of a day around today. */
function at(days: number, hour: number): number {
  // Negative days lie in the past, and 0 is today in the sample's zone.
  return hourOfLocalDay(seconds(), ZONE, days, hour);
}
