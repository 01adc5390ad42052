/*
 * Opens an item panel for a new item, works it through clicks, store events and a faked clock, and
 * checks what it shows. The item goes into the shared TreeStore before the panel opens, because
 * the panel asks the store for it first. Afterwards the store is emptied and the real clock
 * restored, so that no test meets the state of another.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { setRecords } from '../model/testing/records.ts';
import '../net/tree.ts';
import { lookup } from '../base/registry.ts';
import { until } from '../base/testing/until.ts';
import { App } from '../core/app.ts';
import { Item } from '../model/item.ts';
import { answer, client, showScreen } from '../toolkit/testing/screen.ts';
import { PanelItem } from './item-panel.ts';

const ME = 1;
let item: Item;
let panel: PanelItem;

beforeEach(() => {
  App.config.myUserCode = ME;
  item = new Item({ itemCode: 10, name: 'Van', request_accepted: true });
  item.setConfig('isApproved', 1, true);
  lookup('TreeStore').addItem(item);
  panel = showScreen(PanelItem, { itemObject: item });
});
afterEach(() => {
  lookup('TreeStore').clearAppData();
  vi.useRealTimers();
});

const find = (selector: string): HTMLElement | null => panel.el.querySelector(selector);

test('an invitation that could not be accepted can be accepted again', async () => {
  const accept = async (success: boolean): Promise<void> => {
    const button = find('.kv-button-confirm') as HTMLElement;
    button.click();
    await until(() => expect(client.requests).toHaveLength(1));
    expect(button.ariaBusy).toBe('true');
    expect(client.requests.pop()).toMatchObject({ url: 'itemUserData', action: 'accept', itemCode: 10 });
    answer({ success });
  };
  await accept(false);
  expect(find('.itemStatus')).toBeNull();
  // The answer carries nothing but its success, so the test sets the flag that the next rendering
  // reads.
  item.invitation_accepted = true;
  await accept(true);
  expect(find('.itemStatus')).not.toBeNull();
  expect(find('.kv-button-confirm')).toBeNull();
});

test('the state of the item changes in the second in which a booking begins', () => {
  // The clock starts at 10:00:30, 90 seconds before the booking. That is less than two minutes, so
  // the panel looks again each second.
  vi.useFakeTimers({ now: Date.UTC(2026, 5, 11, 10, 0, 30) });
  item.invitation_accepted = true;
  item.setConfig('hasBookings', 1, true);
  const times = { fromDate: '2026-06-11 10:02 UTC', toDate: '2026-06-11 11:00 UTC' };
  const booking = { shareCode: 5, userCode: 2, bookingType: 0, interval: 0, closeTime: null, ...times };
  setRecords(item, { bookings: [booking] });
  lookup('TreeStore').fireEvent('AppStoreItemSharesChanged', [item]);
  const isFree = (): boolean => !find('.itemStatus')?.classList.contains('unavailable');
  // Now it is 10:01:59, one second early; the next step leads to 10:02:01.
  vi.advanceTimersByTime(89_000);
  expect(isFree()).toBe(true);
  vi.advanceTimersByTime(2000);
  expect(isFree()).toBe(false);
});
