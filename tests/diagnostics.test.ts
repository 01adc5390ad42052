/*
 * Follows a super user through the debug screens, where he reads the logs and takes on another
 * user's view by entering that user's address. The first test ends with a log-out that has to
 * survive a reload. The second puts him in a tab beside a user who stays logged in, so that both
 * share one browser storage, and checks that his log-out leaves the other's log-in alone.
 */
import { expect, test } from 'vitest';
import { closeHints, logIn, openBrowser, refuseHints, Service, seeHome, stayLoggedIn } from './journey.ts';

test('the super user reads and clears the logs, and sees the client as somebody else until he logs out', async () => {
  const page = await openBrowser(await Service.start(), 'tablet');
  // He stays logged in on purpose: only then does the reload at the end show that the log-out also
  // removed the kept log-in.
  await stayLoggedIn(page, 'omar@example.org');
  await refuseHints(page);
  await page.getByText('SuperUser Panel').click();
  await page.getByText('Device Debug').click();
  const debug = page.locator('#panelDebug');

  await debug.getByText('Log', { exact: true }).click();
  const log = page.locator('#panelLog');
  const lines = log.getByText('INFO');
  await expect.poll(() => lines.count()).toBeGreaterThan(20);
  await log.getByRole('button', { name: 'Clear logs' }).click();
  // The limit isn't 0, because the service may write new lines right after the logs are cleared.
  await expect.poll(() => lines.count()).toBeLessThan(5);
  await log.getByRole('button', { name: 'Back' }).click();

  await debug.getByLabel('Info').fill('ben@example.org');
  await debug.getByLabel('Info').press('Enter');
  await seeHome(page);
  await page.locator('#panelItems').getByText('Camper van').waitFor();
  expect(await page.title()).toBe('Korvalta Ben Lindner');
  await expect.poll(() => page.getByText('SuperUser Panel').count()).toBe(0);

  await closeHints(page);
  await page.getByText('Log out').click();
  await page.getByRole('button', { name: 'Yes' }).click();
  const welcome = page.getByRole('button', { name: 'Sign up' });
  await welcome.waitFor();
  await page.reload();
  await welcome.waitFor();
});

test('whoever stays logged in isn’t logged out by a super user beside him who sees the client as somebody else, also with a full storage', async () => {
  const ben = await openBrowser(await Service.start(), 'tablet');
  // Pages of one context share cookies and local storage, as two tabs of one browser do.
  const omar = await ben.context().newPage();
  // Has to come before `goto`, as it takes effect with the next page load. It changes this page
  // alone; Ben's can still store his log-in.
  await omar.addInitScript(() => {
    Storage.prototype.setItem = () => {
      throw new DOMException('full', 'QuotaExceededError');
    };
  });
  await omar.goto('/');
  await stayLoggedIn(ben, 'ben@example.org');
  await logIn(omar, 'omar@example.org');
  await closeHints(omar);
  await omar.getByText('SuperUser Panel').click();
  await omar.getByText('Device Debug').click();
  await omar.locator('#panelDebug').getByLabel('Info').fill('mia@example.org');
  await omar.locator('#panelDebug').getByLabel('Info').press('Enter');
  await seeHome(omar);
  await closeHints(omar);
  await omar.getByText('Log out').click();
  await omar.getByRole('button', { name: 'Yes' }).click();
  await omar.getByRole('button', { name: 'Sign up' }).waitFor();
  // Only a reload makes Ben's page rely on what is stored instead of what it still has in memory.
  await ben.reload();
  await seeHome(ben);
});
