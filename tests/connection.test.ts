import type { Page } from 'playwright';
import { expect, test } from 'vitest';
import { closeHints, logIn, openBrowser, Service, seeHome, stayLoggedIn } from './journey.ts';

const SOON = { timeout: 15_000 };

const offlineMessage = (page: Page) => page.getByRole('alertdialog', { name: 'Missing internet connection' });

/** Paths that the client asks from now on. */
function listen(page: Page): string[] {
  const asked: string[] = [];
  page.on('request', (request) => {
    const { pathname } = new URL(request.url());
    if (pathname.startsWith('/app/')) asked.push(pathname.replace(/^\/app\/(1\.8\/)?/, ''));
  });
  return asked;
}

test('a lost connection is told after five seconds and taken back when it returns', async () => {
  const service = await Service.start();
  const page = await openBrowser(service);
  await logIn(page, 'mia@example.org');
  await closeHints(page);
  await page.context().setOffline(true);
  await page.waitForTimeout(1000);
  await page.context().setOffline(false);
  await page.context().setOffline(true);
  const lost = Date.now();
  await offlineMessage(page).waitFor();
  expect(Date.now() - lost).toBeGreaterThan(4500);
  const asked = listen(page);
  await page.context().setOffline(false);
  await offlineMessage(page).waitFor({ state: 'hidden' });
  await expect.poll(() => asked, SOON).toContain('treeData');
});
