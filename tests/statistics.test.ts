/*
 * Follows one item from its overview of use to the details of its expenses and back, and checks
 * that the chosen time goes along. The time and the label of the chart are read as texts at each
 * stage and compared with earlier ones, so the test needs no fixed dates or amounts.
 */
import { expect, test } from 'vitest';
import { logIn, openBrowser, refuseHints, Service } from './journey.ts';

test("a member looks at an item's use over a time that he chooses, at its details, and comes back to the same time", async () => {
  const page = await openBrowser(await Service.start(), 'phone', { timezoneId: 'Europe/Berlin' });
  await logIn(page, 'mia@example.org');
  await refuseHints(page);
  await page.getByText('Holiday flat').click();
  await page.getByText('Info', { exact: true }).click();
  await page.locator('#panelItemPreview').getByText('Statistics', { exact: true }).click();
  const overview = page.locator('#panelStatistics');
  const range = overview.locator('.fromToInfo');
  const use = overview.getByRole('img', { name: /^Use\. In use: / });
  await use.waitFor();
  const [recent, recentUse] = [await range.innerText(), await use.getAttribute('aria-label')];

  await overview.getByRole('button', { name: 'Settings' }).click();
  const start = page.getByRole('slider').first();
  // The Home key moves a slider to its lowest value, here the earliest start that is offered.
  await start.press('Home');
  expect(await range.innerText(), 'nothing changes before it is asked for').toBe(recent);
  await page.getByText('Show', { exact: true }).click();
  // The chart is awaited first, as its label changes only with new data; the time is read after
  // that.
  await expect.poll(() => use.getAttribute('aria-label')).not.toBe(recentUse);
  const [chosen, chosenUse] = [await range.innerText(), await use.getAttribute('aria-label')];
  expect(chosen).not.toBe(recent);

  await overview.getByText('More about expenses').click();
  const details = page.locator('#panelItemCostsStatistics');
  // The label must hold an amount after the name, so a chart without figures doesn't pass.
  await details.getByRole('img', { name: /^Expenses per member\. Mia Sommer: [\d,.]+ €/ }).waitFor();
  expect(await details.locator('.fromToInfo').innerText()).toBe(chosen);
  await details.getByRole('button', { name: 'Back' }).click();
  await use.waitFor();
  // Comparing both shows that the way back restores the time and also the figures that belong to
  // it.
  expect([await range.innerText(), await use.getAttribute('aria-label')]).toEqual([chosen, chosenUse]);
});
