/*
 * Logs in with a wrong password, then with a right one, and afterwards searches everything
 * recorded on the way for the two secrets. Listeners set up in the prepare step gather console
 * lines, request addresses and feedback reports, while the files of the service are read at the
 * end. Both the lines and the reports must contain the failed request first, because a search
 * through empty lists would pass without proving anything.
 */
import { readdirSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { openBrowser, Service, stayLoggedIn } from './journey.ts';

const MISTYPED = 'Quittengelee-31';

/** Everything that the service keeps, as one text. */
function readFiles({ folder }: Service): string {
  // Folders come back among the entries and have to go, since reading one as a file throws.
  const files = readdirSync(folder, { recursive: true, withFileTypes: true }).filter((entry) => entry.isFile());
  // Latin-1 turns each byte into one character, so binary files can be searched as well and ASCII
  // text in them still matches.
  return files.map(({ parentPath, name }) => readFileSync(join(parentPath, name), 'latin1')).join('\n');
}

test('neither a mistyped password nor a credential gets into the log, a report, an address or a file', async () => {
  const service = await Service.start();
  const lines: string[] = [];
  const addresses: string[] = [];
  const reports: string[] = [];
  const page = await openBrowser(service, 'phone', {
    prepare: async (fresh) => {
      fresh.on('console', (message) => lines.push(message.text()));
      fresh.on('request', (request) => {
        addresses.push(request.url());
        const report = new URLSearchParams(request.postData() ?? '').get('feedback');
        if (report) reports.push(report);
      });
      // The console shows every line of the log.
      await fresh.addInitScript(() =>
        localStorage.setItem('vexa.com.app.localConfig', JSON.stringify({ vexa: { debug: 0 } })),
      );
    },
  });
  await page.getByRole('button', { name: 'Log in' }).click();
  await page.getByPlaceholder('E-mail address').fill('mia@example.org');
  await page.getByPlaceholder('Password').fill(MISTYPED);
  await page.getByPlaceholder('Password').press('Enter');
  await page.getByText('Please check your e-mail address').waitFor();
  await page.getByText('OK', { exact: true }).click();
  await page.getByRole('button', { name: 'Back' }).click();
  await stayLoggedIn(page, 'mia@example.org');
  await page.reload();
  await page.locator('#panelItems').getByText('My items').waitFor();

  const aid = await page.evaluate(() => localStorage.getItem('vexa.com.app.aid'));
  // Without this check a missing credential would reach the loop as null, which the cast below
  // hides.
  expect(aid).toBeTruthy();
  expect(lines.join()).toContain('Request failed');
  expect(reports.join()).toContain('Request failed');
  for (const secret of [MISTYPED, aid as string]) {
    // The file text is wrapped in a list so that all four places can be joined and searched alike.
    for (const place of [lines, addresses, reports, [readFiles(service)]]) expect(place.join()).not.toContain(secret);
  }
});
