/*
 * Checks that a booking leaves the list of next events when its deletion got no answer but the
 * item no longer has it. Fakes stand in for the question and for saving, while the view and the
 * item are real.
 */
import { expect, test, vi } from 'vitest';
import { now } from '../base/clock.ts';
import { lookup } from '../base/registry.ts';
import { registerFake } from '../base/testing/registry-fake.ts';
import { until } from '../base/testing/until.ts';
import { App } from '../core/app.ts';
import { Item } from '../model/item.ts';
import { setRecords } from '../model/testing/records.ts';
import { press, showScreen } from '../toolkit/testing/screen.ts';
import { ViewNextEvents } from './next-events.ts';

test('a booking that is gone was deleted, also when no answer has come', async () => {
  App.config.myUserCode = 1;
  const item = new Item({ itemCode: 5, name: 'Boat', userCode: 1, request_accepted: true });
  // The dates are in seconds here. A start one hour ahead puts the booking among the future ones,
  // and only those have the button that deletes.
  const fromDate = Math.floor(now() / 1000) + 3600;
  setRecords(item, { bookings: [{ shareCode: 3, userCode: 1, fromDate, toDate: fromDate + 3600, bookingType: 0 }] });
  item.finishUpdate();
  registerFake('TreeStore', { ...lookup('TreeStore'), itemList: [item] });
  // What is asked is answered with "Yes".
  const showMessages = vi.fn(({ messages: [message] }) => message.buttonConfig[0]?.callback());
  registerFake('controllerInstructions', { showMessages });
  // The booking vanishes before the failure is reported, so only a fresh look at the item can tell
  // that the deletion worked.
  const saveBooking = vi.fn(({ callback }) => {
    setRecords(item, { bookings: [] });
    callback({ success: false, noAnswer: true });
  });
  registerFake('controllerCalendarForm', { saveBooking });
  const { el } = showScreen(ViewNextEvents);
  press('Delete booking');
  await until(() => expect(el.textContent).not.toContain('Boat'));
  expect(showMessages, 'only the question').toHaveBeenCalledOnce();
});
