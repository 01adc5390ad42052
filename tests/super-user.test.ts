/*
 * Uses two browsers at once: Mia causes activity and an error, and Omar sees the effect in the
 * figures of the super user. The counters are read before Mia goes on and compared with later
 * readings, so it doesn't matter what the service has counted until then. After that the test goes
 * through the lists and charts and checks that a chosen time is carried into the details.
 */
import { expect, test } from 'vitest';
import { logIn, openBrowser, refuseHints, Service } from './journey.ts';

test('the super user sees how busy the service is, how it is used over the months, and an error that a client has reported', async () => {
  const service = await Service.start();
  const [omar, mia] = await Promise.all([
    openBrowser(service, 'tablet', { timezoneId: 'Europe/Berlin' }),
    openBrowser(service, 'tablet'),
  ]);
  await logIn(mia, 'mia@example.org');
  // Makes sure that an ordinary member isn't offered the panel.
  expect(await mia.getByText('SuperUser Panel').count()).toBe(0);

  await logIn(omar, 'omar@example.org');
  await refuseHints(omar);
  await omar.getByText('SuperUser Panel').click();
  const home = omar.locator('#panelSuperUser');
  // Finds a box by a part of its text and turns its figure into a number; text that is no number
  // gives NaN, which fails the comparisons below.
  const read = async (name: string): Promise<number> =>
    Number(await home.locator('.statBox', { hasText: name }).locator('dd').innerText());
  // Both values are read before Mia's next step, or her activity would already be part of the
  // starting point.
  const [activity, errors] = [await read('App A.'), await read('C Errors')];

  // Mia goes on, until something breaks.
  await refuseHints(mia);
  await mia.getByText('Camper van').click();
  // Sends the window the event that an uncaught error would cause, so the client's own handling
  // and reporting run.
  await mia.evaluate(() => dispatchEvent(new ErrorEvent('error', { message: 'x is undefined', lineno: 1 })));
  await expect
    .poll(async () => {
      // Pressed at each attempt to get fresh figures, because the report needs time to arrive.
      await home.getByRole('button', { name: '24h' }).click();
      // Activity only has to grow, while errors must rise by exactly one: from 4 to 5, for
      // example.
      return [(await read('App A.')) > activity, await read('C Errors')];
    })
    .toEqual([true, errors + 1]);

  await home.getByText('Errors', { exact: true }).click();
  await omar.locator('#panelErrorStatistics .x-list-item', { hasText: 'Unhandled: x is undefined' }).waitFor();
  await omar.locator('#panelErrorStatistics').getByRole('button', { name: 'Back' }).click();

  await home.getByText('App Statistics').click();
  const statistics = omar.locator('#panelAppStatistics');
  await statistics
    .getByRole('img', { name: /^App Activity/ })
    .first()
    .waitFor();
  await statistics.getByRole('button', { name: 'Settings' }).click();
  // Nothing is loaded for the new time until 'Show' is pressed, two steps further on.
  await omar.getByText('Last 12 months').click();
  await omar.getByRole('button', { name: 'Month', exact: true }).click();
  await omar.getByText('Show', { exact: true }).click();
  await statistics.getByText('Prognosis').first().waitFor();
  const range = await statistics.locator('.fromToInfo').innerText();

  await statistics.getByText('Detailed App Activity').click();
  const details = omar.locator('#panelAppActivity');
  await details.getByRole('img', { name: /^Item Pages/ }).waitFor();
  expect(await details.locator('.fromToInfo').innerText()).toBe(range);
  await details.getByRole('button', { name: 'Back' }).click();
  // Waits until the statistics are back, since their own Back button is the next one to be
  // pressed.
  await statistics.getByText('Prognosis').first().waitFor();
  await statistics.getByRole('button', { name: 'Back' }).click();

  await home.getByText('Korvalta Overview').click();
  await omar
    .locator('#panelKorvaltaOverview')
    .getByRole('img', { name: /^Items/ })
    .waitFor();
});
