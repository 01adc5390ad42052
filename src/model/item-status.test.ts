/*
 * Checks what an item says of its use, whom it lets change or book it, and what it tells about its
 * approval. `makeItem` builds each item from the settings, fields and bookings in which a case
 * differs from a free one. The clock stands still and bookings are given in hours from it, so
 * words such as "tomorrow" or "Monday" come out the same on each run. Alerts are caught by one
 * shared mock, which is emptied before they are counted.
 */
import { afterAll, beforeAll, beforeEach, expect, test, vi } from 'vitest';
import { holdClock } from '../base/clock.ts';
import { registerFake } from '../base/testing/registry-fake.ts';
import { App } from '../core/app.ts';
import { loadTexts } from '../core/testing/texts.ts';
import { Item, type ItemData } from './item.ts';
import { setRecords } from './testing/records.ts';

const ME = 1;
const ANNA = 2;
const HOUR = 3600;
/**
 * In seconds, like `HOUR`, so hours can be added to it directly; the clock is set in milliseconds.
 */
const NOW = Date.parse('2024-06-15T10:00Z') / 1000;
const showMessages = vi.fn();

// In Berlin, two hours ahead of UTC in summer, the clock shows noon on a Saturday. The expected
// weekdays and the midnights 12 hours away on either side depend on both the zone and the time.
beforeAll(() => {
  vi.stubEnv('TZ', 'Europe/Berlin');
  holdClock(NOW * 1000);
  loadTexts();
  App.config.myUserCode = ME;
  registerFake('controllerInstructions', { showMessages });
});
beforeEach(() => showMessages.mockClear());
afterAll(() => {
  vi.unstubAllEnvs();
  holdClock();
});

interface Case {
  settings?: Record<string, number>;
  data?: ItemData;
  /** In hours from now. */
  bookings?: { from: number; to: number; userCode?: number; bookingType?: number; closeTime?: number }[];
}

const byDay = { isBooking24h: 1 };
/**
 * Makes a booking that is over but not closed stand in the way of the next, and one that is still
 * to come as well.
 */
const mustClose = { isBookOnBookingNotClosedAllowed: 0 };

/**
 * An empty case gives an approved item that can be booked, has no bookings and has the user as an
 * accepted member. Bookings are Anna's unless they name another user.
 */
function makeItem({ settings, data, bookings = [] }: Case): Item {
  const item = new Item({ itemCode: 10, request_accepted: true, invitation_accepted: true, ...data });
  const values = { isApproved: 1, hasBookings: 1, ...settings };
  for (const [name, value] of Object.entries(values)) item.setConfig(name, value, true);
  const rows = bookings.map(({ from, to, ...booking }, index) => {
    const times = { fromDate: NOW + from * HOUR, toDate: NOW + to * HOUR };
    return { shareCode: index + 1, userCode: ANNA, bookingType: 0, ...booking, ...times };
  });
  setRecords(item, { bookings: rows });
  return item;
}

/**
 * From "Not approved" to "Item locked", each case has a further obstacle beside the one it names,
 * which fixes their order: approval, deletion, lock, pending request. By the hour, an end within
 * six hours is told in rounded hours (1.98 gives 2, 1.4 gives 1), a later one within six days by
 * its day. By whole days, `to: 60` is the midnight after Monday: the user's own use ends on
 * Monday, but for others the item is free on Tuesday.
 */
const statuses: [text: string, available: boolean, item: Case][] = [
  ['Available', true, {}],
  ['Not approved', false, { settings: { isApproved: 2, isLocked: 1 }, data: { status: 1 } }],
  ['Deleted', false, { settings: { isLocked: 1 }, data: { status: 1 } }],
  ['Item locked', false, { settings: { isLocked: 1 }, data: { request_accepted: false } }],
  ['Request sent', false, { data: { request_accepted: false } }],
  ['Available, next booking: in 5 hours', true, { bookings: [{ from: 5, to: 30 }] }],
  ['Available, next booking: Tuesday', true, { bookings: [{ from: 72, to: 73 }] }],
  ['Available, next booking: in 7 days', true, { bookings: [{ from: 7 * 24, to: 8 * 24 }] }],
  ['In use, free again: in 2 hours', false, { bookings: [{ from: -1, to: 2 }] }],
  ['In use, free again: tomorrow, 12:00', false, { bookings: [{ from: -1, to: 24 }] }],
  ['In use, free again: in 2 hours', false, { bookings: [{ from: -1, to: 1.98 }] }],
  ['In use, free again: in 1 hour', false, { bookings: [{ from: -1, to: 1.4 }] }],
  ['You are using it, ends: in 2 hours', false, { bookings: [{ from: -1, to: 2, userCode: ME }] }],
  // It's noon, and the item is booked until tonight or until Monday night.
  ['Available, next booking: tomorrow', true, { settings: byDay, bookings: [{ from: 12, to: 36 }] }],
  ['You are using it, ends: today', false, { settings: byDay, bookings: [{ from: -12, to: 12, userCode: ME }] }],
  ['You are using it, ends: Monday', false, { settings: byDay, bookings: [{ from: -12, to: 60, userCode: ME }] }],
  ['In use, free again: Tuesday', false, { settings: byDay, bookings: [{ from: -12, to: 60 }] }],
  ['Booked, free again: tomorrow', false, { settings: byDay, bookings: [{ from: -12, to: 12, closeTime: NOW }] }],
  [
    'Booked, next booking: tomorrow',
    false,
    {
      settings: byDay,
      bookings: [
        { from: -12, to: 12, closeTime: NOW },
        { from: 12, to: 36 },
      ],
    },
  ],
  // An hour takes up its day.
  ['In use, free again: tomorrow', false, { settings: byDay, bookings: [{ from: -1, to: 2 }] }],
  ['Booked, free again: in 2 hours', false, { settings: { isAnonymized: 1 }, bookings: [{ from: -1, to: 2 }] }],
  ['Available', true, { settings: { hasBookings: 0 }, bookings: [{ from: -1, to: 2 }] }],
  ['Available', true, { bookings: [{ from: -1, to: 2, closeTime: NOW }] }],
  ['Available', true, { bookings: [{ from: -2, to: -1 }] }],
  ['Booking not yet ended', false, { settings: mustClose, bookings: [{ from: -2, to: -1 }] }],
  ['Available', true, { settings: mustClose, bookings: [{ from: -2, to: -1, closeTime: NOW }] }],
  [
    'Another booking has to end first (next booking: tomorrow, 12:00)',
    false,
    { settings: mustClose, bookings: [{ from: 24, to: 25, userCode: ME }] },
  ],
  [
    'Available, next booking: in 5 hours',
    true,
    { settings: mustClose, bookings: [{ from: 5, to: 6, bookingType: 1 }] },
  ],
];

test.each(statuses)('%s', (statusText, available, item) => {
  // Each check gets an item of its own, and both must agree on whether it is available.
  expect(makeItem(item).getStatus()).toMatchObject({ statusText, available });
  expect(makeItem(item).isAvailable()).toBe(available);
});

// The first alert is for changing the item, the second for changing a booking. An administrator
// gets past a lock but not past a deletion, and an open booking only hinders further bookings.
test.each<[what: string, alert: string | undefined, bookingAlert: string | undefined, item: Case]>([
  ['a locked item', 'Item locked', 'Item locked', { settings: { isLocked: 1 } }],
  ['a locked item, by an administrator', undefined, undefined, { settings: { isLocked: 1 }, data: { admin: 1 } }],
  ['a deleted item', 'Item deleted', 'Item deleted', { data: { status: 1, admin: 1 } }],
  ['a free item', undefined, undefined, { settings: mustClose }],
  [
    'an item with an open booking',
    undefined,
    'Booking not possible',
    { settings: mustClose, bookings: [{ from: -2, to: -1 }] },
  ],
])('who may not change %s is told why', (_what, alert, bookingAlert, data) => {
  const item = makeItem(data);
  // Expects an alert exactly when the answer is no, and returns its title, or undefined when there
  // was none. Clearing first keeps the alert of the question before out of the count.
  const ask = (mayChange: () => boolean): string | undefined => {
    showMessages.mockClear();
    expect(mayChange()).toBe(showMessages.mock.calls.length === 0);
    return showMessages.mock.lastCall?.[0].messages[0].title.text;
  };
  expect(ask(() => item.changeable())).toBe(alert);
  expect(ask(() => item.changeableBooking())).toBe(bookingAlert);
});

test('what an item waits for stands in a title and a text, each only where there is one', () => {
  // The user administers the item unless a case says otherwise, as a refusal is explained
  // differently to other members.
  const info = (isApproved: number, admin: 0 | 1 = 1): string =>
    makeItem({ settings: { isApproved }, data: { admin } }).getApprovalInfo().html;
  expect(info(1)).toBe('');
  expect(info(2)).toContain('sent you an e-mail');
  expect(info(2, 0), 'the mail was for its owner').toMatch(
    /This item was not approved.*Its administrators can change it/,
  );
  expect(info(0)).toMatch(
    /^<div class="title textLeft">We are checking this item<\/div><div class="text textLeft">Before/,
  );
});

test('whoever is told that an item is locked can change it at his next try, when it was unlocked meanwhile', () => {
  const item = makeItem({ settings: { isLocked: 1 } });
  // The fake unlocks the item as soon as it is asked to rotate. The first call has read the lock
  // by then and still answers no; the second finds it gone.
  registerFake('TreeStore', { rotate: () => item.setConfig('isLocked', 0, true) });
  expect([item.changeable(), item.changeable()]).toEqual([false, true]);
});
