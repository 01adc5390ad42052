/*
 * Checks which buttons getSwipeOtions gives for an item, and in which order. A case consists of
 * the item's data, its settings and its use; createItem makes the item from them inside the test,
 * after the user, the device and the controllers have been set. The last test adds the rules of a
 * tenant.
 */
import { afterEach, beforeEach, expect, test } from 'vitest';
import { registerFake } from '../base/testing/registry-fake.ts';
import { App } from '../core/app.ts';
import { useDevice } from '../core/device/device.ts';
import { MandantConfig } from '../core/tenant.ts';
import { FakeDevice } from '../core/testing/fake-device.ts';
import { Item, type ItemData } from '../model/item.ts';
import { utc } from '../model/testing/item.ts';
import { setRecords } from '../model/testing/records.ts';
import { getSwipeOtions } from './swipe-options.ts';

const ME = 1;
const ANNA = 2;
const BLOCKED = 1;
const BOAT = 2;
const HOUR = 3_600_000;

beforeEach(() => {
  App.config.myUserCode = ME;
  // 'tracking' is offered only when the device is ready or the dev option is set, so the tests
  // bring their own device.
  useDevice(new FakeDevice());
  const names = ['controllerItemTracking', 'controllerCosts', 'controllerCalendarForm', 'itemOptions'] as const;
  for (const name of names) registerFake(name, {});
});
// The last test sets a tenant's configuration, which would otherwise stay for any test that runs
// after it.
afterEach(() => MandantConfig.reset());

interface Use {
  /** Hours from now. */
  booking?: { userCode: number; from: number; to: number; bookingType?: number };
  /** Who records a trip. */
  trackedBy?: number;
}

/**
 * The item belongs to Anna, and the user is an ordinary member. The settings that the buttons need
 * are on by default, so a row names only what it changes.
 */
function createItem(data: ItemData, settings: Record<string, number>, { booking, trackedBy }: Use): Item {
  const item = new Item({ itemCode: 10, userCode: ANNA, invitation_accepted: true, request_accepted: true, ...data });
  const all = { isApproved: 1, hasBookings: 1, hasCosts: 1, hasLocation: 1, hasMovement: 1, ...settings };
  for (const [name, value] of Object.entries(all)) item.setConfig(name, value, true);
  if (booking) {
    // The hours are taken out, so that only fields of a booking reach the record. With from -1 and
    // to 1 it began an hour ago and ends in an hour. The rest is spread last, so a case can
    // replace bookingType 0.
    const { from, to, ...rest } = booking;
    const times = { fromDate: utc(Date.now() + from * HOUR), toDate: utc(Date.now() + to * HOUR) };
    const row = { shareCode: 5, bookingType: 0, interval: 0, closeTime: null, ...times, ...rest };
    setRecords(item, { bookings: [row] });
  }
  if (trackedBy) Object.assign(item.tracking, { active: true, userCode: trackedBy });
  return item;
}

const RUNNING = { from: -1, to: 1 };

test.each<[string, string, ItemData, Record<string, number>, Use]>([
  ['one that is free', 'delete tracking cost book', {}, {}, {}],
  ['a deleted one', 'delete', { status: 1 }, {}, {}],
  ['one that waits for an answer', 'delete', { invitation_accepted: false }, {}, {}],
  ['one that is locked', 'delete', {}, { isLocked: 1 }, {}],
  ['a boat, whose hours are counted', 'delete cost book', {}, { category: BOAT }, {}],
  ['one that I use', 'delete tracking cost book endbook', {}, {}, { booking: { userCode: ME, ...RUNNING } }],
  ['one that Anna uses', 'delete tracking cost book', {}, {}, { booking: { userCode: ANNA, ...RUNNING } }],
  [
    'one that I have blocked',
    'delete tracking cost book',
    {},
    {},
    { booking: { userCode: ME, bookingType: BLOCKED, ...RUNNING } },
  ],
  ['one that I drive', 'delete cost book endMovement', {}, {}, { trackedBy: ME }],
  ['one that Anna drives', 'delete cost book', {}, {}, { trackedBy: ANNA }],
])('the short cuts of %s: %s', (_what, names, data, settings, use) => {
  const buttons = getSwipeOtions(createItem(data, settings, use));
  // Joined by blanks, the names are compared with their order, which decides what shows first in
  // the row.
  expect(buttons.map(({ name }) => name).join(' ')).toBe(names);
});

test('an organisation keeps its things, and one booking after the other', () => {
  // 'delete' disappears only when each condition in canRemoveItem fails. The user must therefore
  // not administer the tenant, and Anna is named instead.
  MandantConfig.initConfig({
    canMandantItemBeDeleted: '0',
    mandantAdmins: [ANNA],
    isBookOnBookingNotClosedAllowed: '0',
  });
  // This booking is neither finished nor running, and still it takes 'book' away, as isFree
  // accepts no coming one either.
  const tomorrow = { userCode: ANNA, from: 24, to: 25 };
  const names = (use: Use): string[] => getSwipeOtions(createItem({}, {}, use)).map(({ name }) => name);
  expect(names({})).toEqual(['tracking', 'cost', 'book']);
  expect(names({ booking: tomorrow })).toEqual(['tracking', 'cost']);
});
