/*
 * Drives the item's statistics screen in a browser page, with the service's answers given by hand.
 * Together the tests follow the figures from request to display and storage: reuse by the same
 * user, refusal for another, recovery from unusable ones and a failed load. Login state and
 * storage are shared, so each test logs in first.
 */
import { expect, test } from 'vitest';
import { today } from '../base/clock.ts';
import { until } from '../base/testing/until.ts';
import { App } from '../core/app.ts';
import { addDays, startOfDay } from '../core/dates.ts';
import type { ItemStatistics } from '../core/protocol.ts';
import { StoreLocalStorage } from '../core/storage.ts';
import { Item } from '../model/item.ts';
import { answer, client, press, showScreen } from '../toolkit/testing/screen.ts';
import { ViewItemStatistics } from './item-statistics.ts';

/**
 * Must be the key that `item-figures.ts` stores under.
 */
const KEY = 'vexa.com.app.itemStats';
/**
 * Tom has no data, so the screen counts two members out of three.
 */
const statistics: ItemStatistics = {
  itemCreateTime: '2024-03-15 12:00:00',
  itemUsers: [
    { userCode: 2, name: 'Ben', hasData: true },
    { userCode: 1, name: 'Mia', hasData: true },
    { userCode: 3, name: 'Tom', hasData: false },
  ],
  itemActivity: [],
  itemBookings: [],
  itemTotalCosts: [],
  itemTotalFutureCosts: [],
};

function logIn(myUserCode: number): void {
  Object.assign(App.config, { myUserCode, appStatus: 2 });
  App.started = true;
}

/**
 * The item code is the same each time, so a second screen finds what the first one stored.
 */
const show = () => showScreen(ViewItemStatistics, { itemObject: new Item({ itemCode: 7, name: 'Van' }) });
/**
 * Throws as long as no row has exactly this text, which lets `until` wait for the sheet.
 */
function pressInSheet(name: string): void {
  const rows = [...document.querySelectorAll<HTMLElement>('.appSheet .x-field')];
  rows.find((row) => row.textContent?.trim() === name)!.click();
}
/**
 * Label and value follow each other without a space, hence 'Members2'. Without a list the result
 * is empty.
 */
const lines = ({ el }: ViewItemStatistics): string => el.querySelector('dl')?.textContent ?? '';

test('figures that the device has are shown at once, and never to the next user', async () => {
  logIn(1);
  const first = show();
  answer({ statistics } as object);
  expect(lines(first)).toContain('Members2');
  // The next screen can only do without a request once the figures are stored.
  await until(() => expect(StoreLocalStorage.getItem(KEY)).toBeDefined());
  expect(lines(show())).toContain('Members2');
  expect(client.requests).toHaveLength(1);

  // The entry for item 7 is still there but bears user 1's code, so nothing is shown and a second
  // request goes out.
  logIn(2);
  expect(lines(show())).toBe('');
  expect(client.requests).toHaveLength(2);
  // The log-out comes before the answer.
  StoreLocalStorage.removeItem(KEY);
  // The request was sent while user 2 was logged in; its late answer must not fill the emptied
  // storage again.
  App.started = false;
  answer({ statistics } as object);
  expect(StoreLocalStorage.getItem(KEY)).toBeUndefined();
});

test('stored figures that can no longer be drawn are loaded anew', async () => {
  logIn(1);
  // Dated now on purpose: empty figures that look new must still be given up and asked for again.
  StoreLocalStorage.applyToItem(KEY, { 7: { userCode: 1, refreshDate: Date.now(), statistics: {} } });
  const screen = show();
  answer({
    statistics: {
      ...statistics,
      itemUsers: [{ userCode: 4, name: 'Eva', hasData: true, hasLeft: true }, ...statistics.itemUsers],
    },
  } as object);
  // Who has left is in the charts, but no member.
  expect(lines(screen)).toContain('Members2');
});

test('a chosen time begins with the first day of the item at the earliest', async () => {
  logIn(1);
  const screen = show();
  // Three days ago, so that twelve months reach well before it.
  const created = startOfDay(addDays(today(), -3));
  answer({
    statistics: { ...statistics, itemCreateTime: created.toISOString().slice(0, 19).replace('T', ' ') },
  } as object);
  press('Settings');
  await until(() => pressInSheet('Last 12 months'));
  // The choice in the sheet is taken as it is; only 'Show' moves it to the item's first day.
  await until(() => expect(screen.selection.selectionFrom < created).toBe(true));
  pressInSheet('Show');
  await until(() => expect(screen.selection.selectionFrom).toEqual(created));
});

test('whoever gets no figures is told so, and may ask again', async () => {
  logIn(1);
  const screen = show();
  answer({ success: false });
  expect(screen.el.querySelector('[role=status]')?.textContent).not.toBe('');
  expect(screen.isWaiting).toBe(false);
  press('Settings');
  await until(() => pressInSheet('Show'));
  // With no figures to reuse, 'Show' leads to a new request.
  await until(() => expect(client.requests).toHaveLength(2));
  answer({ statistics } as object);
  expect(lines(screen)).toContain('Members2');
});
