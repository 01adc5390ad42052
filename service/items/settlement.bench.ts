import { bench, describe } from 'vitest';
import { addUser } from '../accounts.ts';
import { DAY, Database, seconds } from '../database.ts';
import { readTimezone } from '../local-times.ts';
import { addBooking } from './bookings.ts';
import { memberItem } from './item.ts';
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
  const own = { itemCode, userCode, split: `[${userCode},${other.userCode}]`, info: '' };
  const use = { ...own, splitReceiver: `[${userCode}]`, costsPer: 1 };
  const flags = { savings: 0, movements: 1, bookings: 1 };
  db.change((rev) => {
    for (let day = 1; day <= YEARS * 365; day++) {
      const time = seconds() - day * DAY;
      const times = { createTime: time, modifyTime: time };
      const period = { fromDate: time, toDate: time + 3600, timezone: 'Europe/Berlin' };
      db.insert('bookings', { ...use, ...times, ...period, interval: 0, bookingType: 0, closeTime: time + 3600 });
      if (day % 7 === 0) db.insert('costs', { ...own, ...times, ...flags, costType: 1, value: 5, valuta: time, rev });
      db.insert('movements', { ...use, ...times, movementType: 0, distance: 5 });
    }
  });
  return { db, membership: memberItem(db, itemCode, user) };
}

describe('an item with five years of records', () => {
  const { db, membership } = fill();
  const clock = readTimezone({ name: 'UTC' });
  let day = 1;
  bench('a trip is added', () => void addMovement(db, membership, { distance: 5, info: '', split: undefined }));
  bench('a booking is added', () => {
    const write = (time: number): string => new Date(time * 1000).toISOString().slice(0, 16).replace('T', ' ');
    const start = seconds() + day++ * DAY;
    addBooking(db, membership, { fromDate: write(start), toDate: write(start + 3600) }, clock);
  });
});
