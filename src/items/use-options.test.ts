/*
 * Checks the option for ending a booking of whole days when the user's clock and the booking's
 * zone are on different dates. The clock is held and the zone set, so the result doesn't depend on
 * where or when it runs.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { holdClock } from '../base/clock.ts';
import { App } from '../core/app.ts';
import { loadTexts } from '../core/testing/texts.ts';
import { Item } from '../model/item.ts';
import { setRecords } from '../model/testing/records.ts';
import { getItemOptions } from './use-options.ts';

afterEach(() => {
  vi.unstubAllEnvs();
  holdClock();
});

test('who ends a stay reads that a day counts which has begun where he has booked it, and stays booked', () => {
  vi.stubEnv('TZ', 'Europe/Berlin');
  // The evening of the second day. In Tokyo the third has begun.
  holdClock(Date.parse('2024-06-15T17:00Z'));
  loadTexts();
  App.config.myUserCode = 1;
  const item = new Item({ itemCode: 10, request_accepted: true });
  for (const name of ['hasBookings', 'isBooking24h']) item.setConfig(name, 1, true);
  // In Tokyo the stay goes from the start of 14 June to the start of 19 June. The clock there
  // shows 02:00 on the 16th, so the end moves to the start of the 17th, which leaves 3 days.
  const stay = { fromDate: '2024-06-13 15:00 UTC', toDate: '2024-06-18 15:00 UTC', timezone: 'Asia/Tokyo' };
  setRecords(item, { bookings: [{ shareCode: 5, userCode: 1, bookingType: 0, ...stay }] });
  const told = { value: '3 days', text: 'From tomorrow the others can use the item.' };
  expect(getItemOptions(item).options).toMatchObject([told]);
});
