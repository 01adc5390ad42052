/*
 * Measures how long it takes to add one record to an item that already has a long history. Each of
 * the two groups fills a database in memory once, writing the old rows straight into the tables
 * within a single change, and then times the service's own functions on it. What a run adds stays
 * there, so the history grows while it is measured, and the two benches of the first group share
 * one database.
 */
import { bench, describe } from 'vitest';
import { addUser } from '../accounts.ts';
import { DAY, Database, HOUR, seconds } from '../database.ts';
import { readTimezone } from '../local-times.ts';
import { addBooking } from './bookings.ts';
import { addCost } from './costs.ts';
import { memberItem } from './item.ts';
import { linkMembers } from './members.ts';
import { addMovement } from './movements.ts';
import { addItem } from './save-item.ts';

const YEARS = 5;

/** Somebody uses the van every day and fills it up once a week. */
function fill() {
  const db = new Database(':memory:');
  const user = addUser(db, { email: 'mia@example.org', password: '', langCode: 1 });
  const { userCode } = user;
  const other = addUser(db, { email: 'anna@example.org', password: '', langCode: 1 });
  const config = {
    hasBookings: 1,
    hasCosts: 1,
    hasMovement: 1,
    isBookOnBookingNotClosedAllowed: 1,
    isBookingAutoClose: 1,
  };
  const itemCode = addItem(db, user, { name: 'Van', info: '', config });
  // Lists of members are kept as JSON text. Both people share every record, so all rows carry the
  // same text here.
  const own = { itemCode, userCode, split: `[${userCode},${other.userCode}]`, info: '' };
  const use = { ...own, splitReceiver: `[${userCode}]`, costsPer: 1 };
  const flags = { savings: 0, movements: 1, bookings: 1 };
  db.change((rev) => {
    for (let day = 1; day <= YEARS * 365; day++) {
      // Counts back from now, so the newest record goes in first: day 1 is yesterday, day 1825 is
      // about five years ago.
      const time = seconds() - day * DAY;
      const times = { createTime: time, modifyTime: time };
      const period = { fromDate: time, toDate: time + 3600, timezone: 'Europe/Berlin' };
      db.insert('bookings', { ...use, ...times, ...period, interval: 0, bookingType: 0, closeTime: time + 3600 });
      // 1825 days give 260 costs, the last of them at day 1820.
      if (day % 7 === 0) db.insert('costs', { ...own, ...times, ...flags, costType: 1, value: 5, valuta: time, rev });
      db.insert('movements', { ...use, ...times, movementType: 0, distance: 5 });
    }
  });
  return { db, membership: memberItem(db, itemCode, user) };
}

describe('an item with five years of records', () => {
  const { db, membership } = fill();
  const clock = readTimezone({ name: 'UTC' });
  // Goes up with each run, so that no two of the added bookings meet: the first begins this time
  // tomorrow, the next a day later, and each lasts an hour.
  let day = 1;
  bench('a trip is added', () => void addMovement(db, membership, { distance: 5, info: '', split: undefined }));
  bench('a booking is added', () => {
    // Cuts the ISO text down to the minute, with a space in place of the T. It is in UTC, so it
    // goes with the UTC clock above.
    const write = (time: number): string => new Date(time * 1000).toISOString().slice(0, 16).replace('T', ' ');
    const start = seconds() + day++ * DAY;
    addBooking(db, membership, { fromDate: write(start), toDate: write(start + 3600) }, clock);
  });
});

/** Everybody in the club shares what each has paid. */
function fillClub(members: number, expenses: number) {
  const db = new Database(':memory:');
  const people = Array.from({ length: members }, (_, index) =>
    addUser(db, { email: `member${index}@example.org`, password: '', langCode: 1 }),
  );
  const [owner] = people as [(typeof people)[0]];
  const codes = people.map(({ userCode }) => userCode);
  const itemCode = addItem(db, owner, { name: 'Boat', info: '', config: { hasCosts: 1 } });
  linkMembers(db, itemCode, codes, { invitation_accepted: true, request_accepted: true });
  const cost = { itemCode, split: JSON.stringify(codes), info: '', savings: 0, movements: 0, bookings: 0, costType: 1 };
  db.change((rev) => {
    for (let index = 0; index < expenses; index++) {
      // One expense an hour, the oldest first: of 3,000, the first is 3,000 hours old and the last
      // one hour.
      const valuta = seconds() - (expenses - index) * HOUR;
      const times = { valuta, createTime: valuta, modifyTime: valuta };
      // The members pay in turn, so each of 150 pays 20 times. The values rise from 5 to 34.99, so
      // no two are alike.
      db.insert('costs', { ...cost, ...times, userCode: codes[index % members]!, value: 5 + index / 100, rev });
    }
  });
  return { db, membership: memberItem(db, itemCode, owner) };
}

describe('a club of 150 members with 3,000 expenses', () => {
  const { db, membership } = fillClub(150, 3000);
  const timezone = { name: 'UTC' };
  bench('an expense is added', () => {
    const valuta = new Date().toISOString().slice(0, 19).replace('T', ' ');
    addCost(db, membership, { valuta, timezone, value: 20, costType: 1 }, new Set());
  });
});
