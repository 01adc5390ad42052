/*
 * Opens the super user's screens and checks what they ask the service for, what they draw and what
 * stays on the device. A test shows a screen, looks at `client.requests` and gives open requests
 * their figures with `answer`. Where several are open, the newest gets its answer first, and the
 * tests on late answers rest on that order. What a chart shows is read from the aria-label of its
 * canvas.
 */
import { beforeEach, expect, test } from 'vitest';
import { until } from '../base/testing/until.ts';
import { App } from '../core/app.ts';
import type { DailyStatistics, StatisticsRow } from '../core/protocol.ts';
import { StoreLocalStorage } from '../core/storage.ts';
import { loadCharts } from '../stats/charts.ts';
import type { ViewStatistics } from '../stats/statistics-panel.ts';
import { ViewSuperUser } from '../superuser/super-user.ts';
import { answer, client, press, showScreen } from '../toolkit/testing/screen.ts';
import { ViewAppStatistics } from './app-statistics.ts';
import { ViewErrorStatistics } from './error-statistics.ts';

/**
 * Must be the same as KEY in super-user.ts, under which the last figures are stored.
 */
const DAILY = 'vexa.com.app.daylyStats';

beforeEach(async () => {
  await loadCharts();
  Object.assign(App.config, { myUserCode: 1, appStatus: 2 });
  App.started = true;
});

/**
 * With a time the string is read as local time; a bare date would be UTC, and west of that the day
 * before.
 */
const day = (date: string): Date => new Date(`${date}T00:00`);
const words = ({ el }: ViewStatistics, title: string): string =>
  [...el.querySelectorAll('canvas')].find((canvas) => canvas.ariaLabel?.startsWith(title))?.ariaLabel ?? '';

const daily = (period: DailyStatistics['period'], dailyStats = {}): object => ({
  statistics: {
    period,
    minDate: '2024-05-01 10:00:00',
    maxDate: '2024-05-01 10:05:00',
    charts: { appActivity: [{ date: '2024-05-01 10:02', value: 3 }], dailyStats },
  } satisfies DailyStatistics,
});

test("the super user's home shows what the device has, and asks for another period when it is chosen", async () => {
  const boxes = ({ el }: ViewSuperUser): string[] => [...el.querySelectorAll('dt')].map((box) => box.textContent ?? '');
  const first = showScreen(ViewSuperUser);
  expect(client.requests).toMatchObject([{ action: 'daylyStats', period: '24hours' }]);
  const sums = { UNIQUE_USERS: 2, JOINED_USERS: 1, SERVER_ERRORS: 0, NEW_ITEMS: 4, CLIENT_ERRORS: 5 };
  answer(daily('24hours', sums));
  // Errors come last, the others in reverse order of their keys. Below, 5 client errors are
  // alarming and 0 server errors are not.
  expect(boxes(first)).toEqual(['Items', 'Joined', 'Unique', 'S Errors', 'C Errors']);
  expect([...first.el.querySelectorAll('.alarming')].map((box) => box.textContent?.trim())).toEqual(['C Errors5']);
  // The second screen draws from this entry, so it must be there before that screen opens.
  await until(() => expect(StoreLocalStorage.getItem(DAILY)).toBeDefined());

  const second = showScreen(ViewSuperUser);
  expect(client.requests).toHaveLength(1);
  expect(boxes(second)).toHaveLength(5);
  // It says when the figures are from, not when the screen was opened.
  expect(second.el.textContent).toContain('Updated at 01.05.24');
  press('Today');
  await until(() => expect(client.requests.at(-1)).toMatchObject({ period: 'today' }));
  press('This month');
  await until(() => expect(client.requests.at(-1)).toMatchObject({ period: 'thismonth' }));
  answer(daily('thismonth', { NEW_ITEMS: 1240 }));
  // Its answer comes when another period is chosen.
  answer(daily('today', { NEW_ITEMS: 1 }));
  // The answer for this month was drawn while its button was pressed. The one for today came after
  // it, no longer matched the pressed button and was dropped; otherwise the first box would say 1.
  expect(second.el.querySelector('.statBox')?.textContent).toContain('1,240');
  // Without an answer, the period is again the one whose figures are there.
  press('24h');
  await until(() => expect(client.requests.at(-1)).toMatchObject({ period: '24hours' }));
  answer({ success: false });
  expect(second.el.querySelector('[aria-pressed=true]')?.textContent).toBe('This month');
});

test('an answer that comes after the log-out leaves nothing on the device', () => {
  showScreen(ViewSuperUser);
  showScreen(ViewErrorStatistics);
  App.started = false;
  answer({ statistics: { minDate: '2024-05-01 00:00:00', maxDate: '1', charts: {}, groupedErrors: [] } } as object);
  answer(daily('today'));
  // Looks at the whole storage, so an entry under any key fails the test.
  expect(Object.keys(localStorage)).toEqual([]);
});

/**
 * ServiceStatisticsScreen has refreshStatistics as protected; overriding it without a modifier
 * makes it public, so that a test can ask for a refresh itself.
 */
class RefreshableStatistics extends ViewAppStatistics {
  override refreshStatistics(done?: () => void, all?: boolean): void {
    super.refreshStatistics(done, all);
  }
  override showStatistics(): void {
    super.showStatistics();
  }
}

/**
 * `maxDate` may be any text here, as ServiceStatisticsScreen only sends it back as the next
 * `fromDate`, but `minDate` is parsed when the copy is shown.
 */
const use = (maxDate: string, appActivity: StatisticsRow[]): object => ({
  statistics: { minDate: '2024-04-01 00:00:00', maxDate, charts: { appActivity } },
});
const row = (date: string, value: number, device: string): StatisticsRow => ({ date, value, device });

test('newer figures are added to those that are there, each answer once', () => {
  const viewConfig = { selectionFrom: day('2024-05-01'), selectionTo: day('2024-05-01') };
  const screen = showScreen(RefreshableStatistics, viewConfig);
  expect(client.requests).toMatchObject([{ action: 'statistics', fromDate: '' }]);
  answer(use('7', [row('2024-05-01', 2, 'app||phone||iOS'), row('2024-05-01', 1, 'tablet||iOS')]));
  expect(words(screen, 'App Activity.')).toBe('App Activity. 01 May, iOSP: 2. 01 May, Others: 1');

  const refresh = (all?: boolean): void => screen.refreshStatistics(undefined, all);
  // Both hold the same copy and ask from 7. The first answer makes 2 + 4 = 6 and begins a new
  // copy; the second belongs to the old copy and is dropped.
  refresh();
  refresh();
  expect(client.requests.slice(1)).toMatchObject([{ fromDate: '7' }, { fromDate: '7' }]);
  const newer = use('9', [row('2024-05-01', 4, 'app||phone||iOS')]);
  answer(newer);
  answer(newer);
  expect(words(screen, 'App Activity.')).toContain('iOSP: 6.');

  refresh();
  // `all` leaves the copy out, so its answer, 5, replaces the 6. The request before it still holds
  // the rows that make 6; its answer is dropped, or 6 + 100 would show 106.
  refresh(true);
  answer(use('12', [row('2024-05-01', 5, 'app||phone||iOS')]));
  answer(use('12', [row('2024-05-01', 100, 'app||phone||iOS')]));
  expect(words(screen, 'App Activity.')).toBe('App Activity. 01 May, iOSP: 5');
});

test('figures are asked for from the first day that is shown, and again for earlier ones', async () => {
  const viewConfig = { selectionFrom: day('2024-05-01'), selectionTo: day('2024-05-01') };
  const screen = showScreen(RefreshableStatistics, viewConfig);
  expect(client.requests).toMatchObject([{ fromDate: '', firstDay: '2024-05-01' }]);
  answer(use('7', [row('2024-05-01', 2, 'tablet||iOS')]));
  Object.assign(screen.viewConfig, { selectionFrom: day('2024-05-02'), selectionTo: day('2024-05-02') });
  screen.refreshStatistics();
  // The copy still begins on 1 May though only 2 May is shown, and the refresh keeps that first
  // day.
  expect(client.requests.at(-1)).toMatchObject({ fromDate: '7', firstDay: '2024-05-01' });
  Object.assign(screen.viewConfig, { selectionFrom: day('2024-04-30') });
  // What comes now doesn't reach back to that day.
  answer(use('8', []));
  // The merged copy begins on 2024-05-01, which as text comes after 2024-04-30. So it isn't shown,
  // and everything from the new first day is asked for.
  expect(client.requests.at(-1)).toMatchObject({ fromDate: '', firstDay: '2024-04-30' });
  answer(use('8', [row('2024-04-30', 3, 'tablet||iOS'), row('2024-05-01', 2, 'tablet||iOS')]));
  expect(words(screen, 'App Activity.')).toContain('30 Apr');
});

test('the last month gets what it will probably still bring; errors are listed by how often they came', () => {
  const viewConfig = { selectionFrom: day('2024-05-01'), selectionTo: day('2024-05-10'), grouped: 'Y-m' as const };
  const screen = showScreen(ViewErrorStatistics, viewConfig);
  const error = (date: string, text: string, type: number, count: number) => ({ date, text, type, count });
  const statistics = {
    minDate: '2024-04-01 00:00:00',
    maxDate: '7',
    charts: { dailyClientErrors: [row('2024-05-03', 30, 'Linux')], dailyServerErrors: [] },
    groupedErrors: [
      error('2024-04-30', 'before', 1, 100),
      error('2024-05-01', 'rare', 1, 2),
      error('2024-05-02', 'often', 1, 2),
      error('2024-05-03', 'often', 3, 3),
    ],
  };
  answer({ statistics } as object);
  expect(words(screen, 'Client Errors.')).toMatch(/^Client Errors\. May 2024, Desktop: 30\. May 2024, Prognosis: \d+$/);
  const rows = [...screen.el.querySelectorAll('.x-list-item')].map((each) =>
    each.textContent?.replace(/\s+/g, ' ').trim(),
  );
  // `before` lies ahead of the chosen days and is left out. The two `often` rows make 2 + 3 = 5
  // although their types differ, and the row carries the type of the later one.
  expect(rows).toEqual(['SERVER_ERROR often 5', 'CLIENT_ERROR rare 2']);
  expect(screen.el.textContent).toContain('Updated now');
});

test('the old figures stay until new ones are there', () => {
  const viewConfig = { selectionFrom: day('2024-05-01'), selectionTo: day('2024-05-01') };
  const screen = showScreen(RefreshableStatistics, viewConfig);
  answer(use('7', [row('2024-05-01', 2, 'tablet||iOS')]));
  screen.setWaiting(true);
  // Asking for all removes the copy from the device at once, but `viewConfig.copy` stays until an
  // answer succeeds, so the 2 can still be drawn after the failure.
  screen.refreshStatistics(undefined, true);
  expect(client.requests.at(-1)).toMatchObject({ fromDate: '' });
  answer({ success: false });
  expect(screen.isWaiting).toBe(false);
  screen.showStatistics();
  expect(words(screen, 'App Activity.')).toContain('2');
});
