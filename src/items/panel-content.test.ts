/*
 * Checks which parts, modules and title button getPanelContent gives for an item, depending on the
 * two acceptances, on who administers it and on its approval. Before each test the user is set,
 * and the controllers and views that the panel asks for are registered, since a part whose target
 * is unknown is dropped. The items of the first table are built while the file loads, so before
 * that set-up has run, and createItem must not rely on it.
 */
import { beforeEach, expect, test } from 'vitest';
import { registerFake } from '../base/testing/registry-fake.ts';
import { registerViewLoader } from '../base/views.ts';
import { App } from '../core/app.ts';
import { Item, type ItemData } from '../model/item.ts';
import { ItemUser } from '../model/item-user.ts';
import { setRecords } from '../model/testing/records.ts';
import { getPanelContent } from './panel-content.ts';

const ME = 1;
const ANNA = 2;

beforeEach(() => {
  App.config.myUserCode = ME;
  // Empty objects are enough, as only isRegistered is asked here. Without 'itemOptions', for
  // example, choose would drop 'endBooking' and the booking test would fail.
  for (const name of ['controllerChat', 'controllerItemForm', 'itemUsers', 'itemOptions'] as const)
    registerFake(name, {});
  const views = ['panelItemPreview', 'panelItemNotes', 'panelItemBookings', 'panelItemPosition', 'panelItemCosts'];
  registerViewLoader([...views, 'panelFeedback'], async () => {});
});

/**
 * Data and settings are spread after the defaults, so a case names only what differs from an
 * approved item. There are two members by default; with ME alone getUsers(true, true) comes back
 * empty, and an administrator is offered 'inviteUsers'.
 */
function createItem(data: ItemData, settings: Record<string, number> = {}, members = [ME, ANNA]): Item {
  const item = new Item({ itemCode: 10, userCode: ME, ...data });
  item.setUsers(members.map((code) => new ItemUser(code, `Member ${code}`, true, true)));
  const all = { isApproved: 1, hasPricePer: 0, hasNotes: 0, ...settings };
  for (const [name, value] of Object.entries(all)) item.setConfig(name, value, true);
  return item;
}

const member = { invitation_accepted: true, request_accepted: true };
const invited = { invitation_accepted: false, request_accepted: true };
const waiting = { invitation_accepted: true, request_accepted: false };
/**
 * Finished bookings are looked for only where this setting is off.
 */
const BY_HAND = { isBookingAutoClose: 0 };

test.each<[string, Item, string[], string | undefined]>([
  ['a member', createItem(member), ['status'], undefined],
  ['an administrator', createItem({ ...member, admin: 1 }), ['status'], 'settings'],
  ['an administrator alone', createItem({ ...member, admin: 1 }, BY_HAND, [ME]), ['status', 'inviteUsers'], 'settings'],
  ['somebody invited', createItem(invited), ['accept', 'inviter', 'message', 'delete', 'abuse'], 'info'],
  ['somebody who wants to join', createItem(waiting), ['status', 'message', 'delete', 'abuse'], 'info'],
  ['a member before the approval', createItem(member, { isApproved: 0 }), ['status', 'approval', 'contact'], 'info'],
  [
    'its owner before the approval',
    createItem({ ...member, admin: 1 }, { isApproved: 0 }),
    ['status', 'approval', 'change', 'contact'],
    'info',
  ],
  [
    'the owner of a refused item',
    createItem({ ...member, admin: 1 }, { isApproved: 2 }),
    ['status', 'approval', 'change', 'contact'],
    'info',
  ],
  [
    'somebody invited to a refused item',
    createItem(invited, { isApproved: 2 }),
    ['status', 'approval', 'contact'],
    'info',
  ],
])('%s is offered what concerns him', (_who, item, parts, action) => {
  // The modules are left out of this comparison, but the parts are compared as a whole list, so
  // their order and number count.
  expect(getPanelContent(item)).toMatchObject({ parts, action });
});

test('only a finished booking of the user himself can be ended from the panel', () => {
  // The times are long past, so the booking is finished on whatever day the test runs. The item
  // keeps its two members, or an administrator would get 'inviteUsers' before his bookings are
  // looked at.
  const book = (userCode: number, admin: 0 | 1 = 0): Item => {
    const item = createItem({ ...member, admin }, BY_HAND);
    const times = { fromDate: '2020-01-01 10:00:00 UTC', toDate: '2020-01-01 12:00:00 UTC' };
    const booking = { shareCode: 5, userCode, bookingType: 0, interval: 0, closeTime: null, ...times };
    setRecords(item, { bookings: [booking] });
    return item;
  };
  expect(getPanelContent(book(ME)).parts).toContain('endBooking');
  expect(getPanelContent(book(ME, 1)).parts).toContain('endBooking');
  // The finished bookings are asked for by the user's own code, so Anna's doesn't count.
  expect(getPanelContent(book(ANNA)).parts).not.toContain('endBooking');
});

test.each<[Record<string, number>, string[]]>([
  [{}, ['info', 'chat']],
  [
    { hasNotes: 1, hasBookings: 1, hasMovement: 1, hasPricePer: 1 },
    ['info', 'chat', 'notes', 'booking', 'position', 'expenses'],
  ],
  [{ isWish: 1, hasLocation: 1, hasCosts: 1 }, ['info', 'chat', 'expenses']],
])('an item with the settings %o has the modules %o', (settings, names) => {
  const { modules } = getPanelContent(createItem(member, settings));
  expect(modules.map(({ name }) => name)).toEqual(names);
  // With the same settings, somebody who is only invited gets an empty list, because listModules
  // is not reached for him.
  expect(getPanelContent(createItem(invited, settings)).modules).toEqual([]);
});
