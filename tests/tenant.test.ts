/*
 * Gives a user a tenant by changing the service's answers on their way to the browser, then checks
 * its style, its script and a feature that it turns off. The first load runs without the tenant
 * and shows that log-out is normally there. The routes are added after that, so they take effect
 * with the reload.
 */
import type { Page } from 'playwright';
import { expect, test } from 'vitest';
import type { AppConfigAnswer } from '../src/core/protocol.ts';
import { openBrowser, Service, seeHome, stayLoggedIn } from './journey.ts';

/**
 * Each file leaves a trace that can be tested: the style sets a colour and the script marks the
 * body.
 */
const FILES: Record<string, [type: string, body: string]> = {
  '/res/mandant/7/css/mandant.css': ['text/css', ':root { --kv-bar: rgb(1, 2, 3); }'],
  '/res/mandant/7/js/mandant.js': ['text/javascript', "document.body.dataset.tenant = 'seven';"],
};

/** The user belongs to an organisation with a look of its own and without log-out. */
async function joinTenant(page: Page): Promise<void> {
  await page.route('**/app/appConfig', async (route) => {
    const response = await route.fetch();
    const answer: AppConfigAnswer = await response.json();
    // Looks for the entry with code 0 in the synchronised data. An answer without one passes
    // through unchanged.
    const configuration = answer.sync?.data.find(({ code }) => code === 0)?.object;
    if (configuration) {
      const mandant = { isKorvalta: false, mandantCode: 7, css: true, js: true, hasLogout: 0 };
      // Changes the object inside the answer, so the answer can be sent on as it is.
      Object.assign(configuration, { mandant });
    }
    await route.fulfill({ response, json: answer });
  });
  await page.route('**/res/mandant/**', (route) => {
    // Any other path of the tenant gets an empty text, so no such request reaches the service.
    const [contentType, body] = FILES[new URL(route.request().url()).pathname] ?? ['text/plain', ''];
    return route.fulfill({ contentType, body });
  });
}

test('a tenant changes look and features', async () => {
  const service = await Service.start();
  const page = await openBrowser(service, 'tablet');
  await stayLoggedIn(page, 'mia@example.org');
  await page.getByText('Log out').waitFor();

  await joinTenant(page);
  await page.reload();
  await seeHome(page);
  await page.locator('body[data-tenant="seven"]').waitFor();
  const bar = page.locator('#panelItems .x-toolbar').first();
  // Polled, because the style may be applied later than the bar is shown.
  await expect.poll(() => bar.evaluate((element) => getComputedStyle(element).backgroundColor)).toBe('rgb(1, 2, 3)');
  // Comes after the waits for script and style; a count taken earlier could be 0 just because the
  // page was still empty.
  expect(await page.getByText('Log out').count()).toBe(0);
});
