import { expect, test } from 'vitest';
import { startService, TestUser } from './testing/client.ts';
import { serverTime } from './times.ts';

const DAY = 24 * 60 * 60;

test('a user has his place by what he has entered lately, and keeps his best day', async () => {
  const running = await startService();
  const [mia, ben] = [await TestUser.signUp(running, 'Mia'), await TestUser.signUp(running, 'Ben')];
  const { db } = running.app.service;
  const now = Math.floor(Date.now() / 1000);
  const enter = (user: TestUser, daysAgo: number, times: number, channel = '7'): void => {
    const message = { channel, fromUserCode: user.userCode, fromUserName: '', text: '', object: '{}' };
    for (let time = 0; time < times; time++) db.insert('messages', { ...message, createTime: now - daysAgo * DAY });
  };
  const ask = async (user: TestUser, params = {}) => await user.ask('userData', { action: 'statistics', ...params });
  const performanceMax = { levelToday: 0, positionToday: 1, level: 0, position: 0 };
  expect(await ask(mia)).toMatchObject({ success: true, statistics: { performanceMax } });

  enter(mia, 100, 4);
  enter(ben, 100, 2);
  enter(mia, 3, 1);
  enter(ben, 3, 4);
  // Between two people.
  enter(mia, 3, 9, '7|1|2');
  const best = { level: 100, position: 1, date: serverTime(now - 100 * DAY).slice(0, 10) };
  expect((await ask(mia)).statistics).toEqual({ performanceMax: { levelToday: 25, positionToday: 2, ...best } });
  expect((await ask(ben, { userCode: mia.userCode })).success).toBe(false);
  db.run('UPDATE users SET superUser = 1 WHERE userCode = ?', ben.userCode);
  expect((await ask(ben, { userCode: mia.userCode })).statistics).toEqual((await ask(mia)).statistics);
});
