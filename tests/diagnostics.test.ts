import { expect, test } from 'vitest';
import { closeHints, openBrowser, refuseHints, Service, seeHome, stayLoggedIn } from './journey.ts';

test('the super user reads and clears the logs, and sees the client as somebody else until he logs out', async () => {
  const page = await openBrowser(await Service.start(), 'tablet');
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
