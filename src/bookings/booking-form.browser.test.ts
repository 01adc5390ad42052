import { beforeEach, expect, test, vi } from 'vitest';
import { registerFake } from '../base/testing/registry-fake.ts';
import { until } from '../base/testing/until.ts';
import { App } from '../core/app.ts';
import { Item } from '../model/item.ts';
import { setRecords } from '../model/testing/records.ts';
import { client, press, showScreen } from '../toolkit/testing/screen.ts';
import { FormShare } from './booking-form.ts';

const ME = 1;
const HOUR = 3600;
const time = Math.floor(Date.now() / 1000);

beforeEach(() => void Object.assign(App.config, { myUserCode: ME, hasConnection: true }));

function book(item: Item, toDate: number, closeTime?: number): void {
  const booking = { shareCode: 3, userCode: ME, fromDate: time - HOUR, toDate, closeTime, bookingType: 0 };
  setRecords(item, { bookings: [booking] });
  item.finishUpdate();
}

test.each([
  ['whose end seemed to fail is left as soon as the news tell that it has ended', { noAnswer: true }, 1],
  ['stays open when its user has not ended it after all, whatever the news', {}, 0],
])('a booking %s', async (_case, answer, left) => {
  const item = new Item({ itemCode: 5, name: 'Boat', userCode: ME, request_accepted: true });
  book(item, time + HOUR);
  const listeners: (() => void)[] = [];
  const addListener = vi.fn((event: string, listener: () => void) => {
    if (event === 'AppStoreItemSharesChanged') listeners.push(listener);
    return () => {};
  });
  const tell = (): void => listeners.forEach((listener) => void listener());
  const showItemOptions = vi.fn(({ callback }) => callback?.(false, { success: false, ...answer }));
  registerFake('TreeStore', { getItem: () => item, getUser: () => undefined, addListener: addListener as never });
  registerFake('itemOptions', { showItemOptions });
  showScreen(FormShare, { itemObject: item, data: item.getBooking(3) } as never);
  press('End booking');
  await until(() => expect(showItemOptions).toHaveBeenCalledOnce());
  tell();
  expect(client.goBack, 'it still runs').not.toHaveBeenCalled();
  book(item, time, time);
  tell();
  expect(client.goBack).toHaveBeenCalledTimes(left);
});

test('a change of a series is asked for and names the time that was opened, also when it is the first', async () => {
  const item = new Item({ itemCode: 5, name: 'Boat', userCode: ME, request_accepted: true });
  const times = { fromDate: time + HOUR, toDate: time + 2 * HOUR };
  setRecords(item, { bookings: [{ shareCode: 3, userCode: ME, bookingType: 0, interval: 12, ...times }] });
  item.setConfig('hasBookingsRepeat', 1, true);
  const showOptionSheet = vi.fn(({ config }) => config.elements[0].handler());
  const saveBooking = vi.fn();
  registerFake('TreeStore', { getItem: () => item, getUser: () => undefined, addListener: () => () => {} });
  registerFake('controllerViews', { showOptionSheet });
  registerFake('controllerCalendarForm', { saveBooking });
  const opened = item.getBooking(3)!;
  const form = showScreen(FormShare, { itemObject: item, data: opened } as never);
  form.viewConfig.activeShare![0]!.set('toDate', new Date((time + 3 * HOUR) * 1000));
  form.onSaveAction();
  expect(showOptionSheet).toHaveBeenCalledOnce();
  const { params, serverParams } = saveBooking.mock.lastCall![0];
  expect(params).toMatchObject({ internalMode: 11, compareShare: { data: { fromDate: opened.data.fromDate } } });
  expect(serverParams.insertId).toBeTruthy();
});
