/*
 * Covers logging in through the autoLogin parameter of the address. Each test starts its own
 * service and works on it from two sides: through a browser page, and through its SQLite file,
 * where it inserts a link or counts sessions. The table holds the hash of a link's value, while
 * the address carries the plain one.
 */
import { join } from 'node:path';
import BetterSqlite from 'better-sqlite3';
import { expect, test } from 'vitest';
import { hashToken } from '../service/secrets.ts';
import { logIn, openBrowser, Service, SOON, seeHome, stayLoggedIn } from './journey.ts';

function openDatabase({ folder }: Service): BetterSqlite.Database {
  return new BetterSqlite(join(folder, 'korvalta.sqlite'));
}

/** The service has made a link for Mia. */
function allow(service: Service, value: string): void {
  const db = openDatabase(service);
  // The row is built by a SELECT on users, so an unknown e-mail address would insert nothing and
  // raise no error. The last column lies 600 seconds, ten minutes, ahead.
  const sql = `INSERT INTO autoLogins SELECT ?, userCode, unixepoch() + 600 FROM users WHERE email = 'mia@example.org'`;
  db.prepare(sql).run(hashToken(value));
  db.close();
}

function countSessions(service: Service): number {
  const db = openDatabase(service);
  const { count } = db.prepare('SELECT count(*) AS count FROM sessions').get() as { count: number };
  db.close();
  return count;
}

test('a link that the service has made logs in until the page is left, and again after a reload', async () => {
  const service = await Service.start();
  allow(service, 'k7-unguessable');
  const page = await openBrowser(service, 'tablet', { path: '/?autoLogin=k7-unguessable' });
  await seeHome(page);
  expect(page.url()).toContain('autoLogin=');
  expect(await page.getByText('Log out').count()).toBe(0);
  await page.reload();
  await seeHome(page);
  // Two page loads leave one row, so the reload doesn't pile up sessions.
  expect(countSessions(service)).toBe(1);
  await page.goto('about:blank');
  // The session ends some time after the page is left, hence the poll.
  await expect.poll(() => countSessions(service), SOON).toBe(0);
});

test('any other link ends in front of the log-in, which then lasts', async () => {
  const service = await Service.start();
  const page = await openBrowser(service);
  await stayLoggedIn(page, 'anna@example.org');
  await page.goto('/?autoLogin=mia@example.org');
  await page.getByRole('button', { name: 'Sign up' }).waitFor();
  // A refused value is taken out of the address, whereas the accepted one above stays in it.
  expect(new URL(page.url()).search).toBe('');
  await logIn(page, 'anna@example.org');
  expect(await page.title()).toContain('Anna');
});
