import { expect, test } from 'vitest';
import type { ErrorStatistics, ServiceStatistics, StatisticsRow } from '../../src/core/protocol.ts';
import { ADDED, CLIENT_ERROR, PAGE, SERVER_ERROR } from '../events.ts';
import { startService, TestClient, TestUser } from '../testing/client.ts';

const BERLIN = JSON.stringify({ name: 'Europe/Berlin' });
const seconds = (time: string): number => Date.parse(time) / 1000;

async function start() {
  const running = await startService({ superUsers: ['sue@example.org'], tracking: false });
  const sue = await TestUser.signUp(running, 'Sue');
  const { db } = running.app.service;
  db.run('DELETE FROM events');
  const add = (createTime: string, type: number, text: string, userCode = 7, device = 'desktop||Linux'): void => {
    db.insert('events', { type, text, userCode, device, clientVersion: '', createTime: seconds(createTime) });
  };
  const ask = async <S>(action: string, fromDate = ''): Promise<S> => {
    const answer = await sue.send('appData', { action, fromDate, timezone: BERLIN });
    return answer.statistics as S;
  };
  return { running, sue, db, add, ask };
}

test('days are those of the user, also when the clocks change, and each user counts once a day', async () => {
  const { add, ask } = await start();
  // In Berlin this is the 31st of March, a day of 23 hours, from its first minute to its last.
  add('2024-03-30T23:00Z', PAGE, 'UserPath||items');
  add('2024-03-31T21:59Z', PAGE, 'UserPath||items||more about it');
  add('2024-03-31T22:00Z', ADDED, 'notes', 8, 'phone||iOS');
  const { minDate, charts } = await ask<ServiceStatistics>('statistics');
  const [first, second] = [
    { date: '2024-03-31', device: 'desktop||Linux' },
    { date: '2024-04-01', device: 'phone||iOS' },
  ];
  expect(minDate).toBe('2024-03-31 00:00:00');
  expect(charts).toMatchObject({
    appActivity: [
      { ...first, value: 2 },
      { ...second, value: 1 },
    ],
    uniqueUsers: [
      { ...first, value: 1, userCode: 7 },
      { ...second, value: 1, userCode: 8 },
    ],
    appActivityDetails: [{ date: first.date, page: 'items', value: 2 }],
    notes: [{ ...second, value: 1 }],
    sharingActivity: [{ ...second, value: 1 }],
    // What never happened is there as well.
    bookings: [],
    ads: [],
  });
});

test('what comes later is told once, and adds up to the whole', async () => {
  const { add, ask } = await start();
  const add3 = (time: string): void => {
    add(time, PAGE, 'UserPath||items');
    add(time, ADDED, 'costs');
    add(time, CLIENT_ERROR, `x is undefined\nat ${time}`);
    add(time, SERVER_ERROR, 'broken');
  };
  const sum = (rows: StatisticsRow[] = []): number => rows.reduce((total, { value }) => total + Number(value), 0);
  add3('2024-05-01T10:00Z');
  for (const action of ['statistics', 'errorStatistics']) {
    const before = await ask<ServiceStatistics>(action);
    // On a day that was told already, and on one before it.
    add3('2024-05-01T11:00Z');
    add3('2024-04-30T11:00Z');
    const later = await ask<ServiceStatistics>(action, before.maxDate);
    const whole = await ask<ServiceStatistics>(action);
    // Of the users, the client counts each once.
    const { uniqueUsers: _, ...sums } = whole.charts;
    for (const [name, rows] of Object.entries(sums)) {
      expect(sum(before.charts[name]) + sum(later.charts[name]), name).toBe(sum(rows));
    }
    const nothing = await ask<ServiceStatistics>(action, later.maxDate);
    expect(Object.values(nothing.charts).flat()).toEqual([]);
    expect(nothing.maxDate).toBe(later.maxDate);
  }
  const { groupedErrors } = await ask<ErrorStatistics>('errorStatistics');
  expect(groupedErrors.map(({ date, text, type, count }) => [date, text, type, count])).toEqual([
    ['2024-04-30', 'broken', 3, 2],
    ['2024-04-30', 'x is undefined', 1, 2],
    ['2024-05-01', 'broken', 3, 3],
    ['2024-05-01', 'x is undefined', 1, 3],
  ]);
});

test('whoever looks at a day gets no figures from before, but reads since when there are some', async () => {
  const { sue, add } = await start();
  add('2024-05-01T21:59Z', PAGE, 'UserPath||items');
  // In Berlin, this is the next day.
  add('2024-05-01T22:00Z', PAGE, 'UserPath||items');
  const { statistics } = await sue.send('appData', { action: 'statistics', firstDay: '2024-05-02', timezone: BERLIN });
  const { minDate, charts } = statistics as ServiceStatistics;
  expect(minDate).toBe('2024-05-01 23:59:00');
  expect(charts.appActivity).toMatchObject([{ date: '2024-05-02', value: 1 }]);
});

test('the day at a glance counts what has just happened, and nobody else gets to see it', async () => {
  const { running, sue, add } = await start();
  const ask = (client: TestClient) => client.send('appData', { action: 'daylyStats', period: '24hours' });
  const now = new Date().toISOString();
  add(now, PAGE, 'UserPath||items');
  add(now, ADDED, 'items');
  add(now, ADDED, 'costs', 8);
  add(now, SERVER_ERROR, 'broken', 9);
  const { statistics } = await ask(sue);
  expect(statistics).toMatchObject({
    charts: {
      appActivity: [{ date: now.slice(0, 16).replace('T', ' '), value: 3 }],
      dailyStats: {
        UNIQUE_USERS: 2,
        JOINED_USERS: 0,
        NEW_ITEMS: 1,
        TOTAL_ACTIVITY: 3,
        TOTAL_SHARING_ACTIVITY: 1,
        SERVER_ERRORS: 1,
        CLIENT_ERRORS: 0,
      },
    },
  });
  const mia = await TestUser.signUp(running, 'Mia');
  for (const action of ['daylyStats', 'getAppSummary', 'statistics', 'errorStatistics', 'getItemsToApprove']) {
    const params = { action, period: 'today' };
    expect(await new TestClient(running.address).send('appData', params)).toEqual({ success: false, code: 0 });
    expect(await mia.send('appData', params)).toEqual({ success: false });
    expect(await sue.send('appData', params)).toMatchObject({ success: true });
  }
});
