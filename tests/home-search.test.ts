/*
 * Searches the home list for a record, then books two items at once, on a phone and on a tablet.
 * Mia finds an expense by a word in it, goes back to her search, and makes a booking for two items
 * from the same list. Anna then asks for an overlapping period and has to see those two as taken.
 * Her part depends on Mia's booking being finished, so it comes last.
 */
import type { Page } from 'playwright';
import { expect, test } from 'vitest';
import { logIn, openBrowser, refuseHints, Service, seeHome } from './journey.ts';

const row = (page: Page, hasText: string) => page.locator('#panelItems .x-list-item', { hasText });

/** On a phone, the search and the buttons stand above the list. */
async function pullDown(page: Page): Promise<void> {
  // The wheel acts on whatever is under the mouse, so the mouse has to be over the list first.
  await row(page, 'Camper van').hover();
  await page.mouse.wheel(0, -1000);
}

async function goBack(page: Page, screen: string): Promise<void> {
  await page.locator(screen).getByRole('button', { name: 'Back' }).click();
}

test.each(['phone', 'tablet'] as const)('a record is found, and items that are free are booked (%s)', async (size) => {
  const service = await Service.start();
  const mia = await openBrowser(service, size);
  await logIn(mia, 'mia@example.org');
  await refuseHints(mia);
  await pullDown(mia);
  const field = mia.locator('#panelItems').getByPlaceholder('Search');
  await field.click();
  // The keys go to whatever has the focus, which is why the field is clicked before.
  await mia.keyboard.type('diesel');
  await row(mia, 'Ben Lindner: Diesel, 64.20 €').click();

  await mia.locator('#panelItemCostsFormInterval').getByText('Only Ben Lindner can change this entry.').waitFor();
  // The result opened the expense inside its item, so three screens have to be left: the entry,
  // the costs and the item.
  await goBack(mia, '#panelItemCostsFormInterval');
  await goBack(mia, '#panelItemCosts');
  await goBack(mia, '#panelItem');
  await mia.locator('#panelItem').waitFor({ state: 'hidden' });
  await row(mia, 'Ben Lindner: Diesel, 64.20 €').waitFor();
  expect(await field.inputValue()).toBe('diesel');
  await mia.getByText('Cancel').click();
  await row(mia, 'Our flat').waitFor();

  await pullDown(mia);
  await mia.locator('#panelItems').getByRole('button', { name: 'New booking' }).click();
  // A little more than the proposed hour, so that Anna's overlaps it also when the next hour has begun.
  await mia.locator('#to').click();
  await mia.locator('.periodSteps > :last-child').click();
  await mia.locator('#to', { hasText: ':10' }).waitFor();
  await mia.getByRole('button', { name: 'Done' }).click();
  await row(mia, 'Camper van').click();
  await row(mia, 'Cargo bike').click();
  // The number in the name is part of the check: the button is found only if both rows were taken
  // into the selection.
  const book = mia.getByRole('button', { name: 'Book selected (2)' });
  await book.click();
  await mia.getByPlaceholder('Note').waitFor();
  // Leaving the form must not lose the selection. The second click on the same button, still with
  // its "(2)", proves that.
  await mia.keyboard.press('Escape');
  await mia.locator('#formShare').waitFor({ state: 'hidden' });
  await book.click();
  await mia.getByPlaceholder('Note').fill('Moving house');
  await mia.getByRole('button', { name: 'Create' }).click();
  await seeHome(mia);
  await row(mia, 'Our flat').waitFor();

  // Whoever needs them at the same time sees that they are taken, and when they are free.
  const anna = await openBrowser(service, size);
  await logIn(anna, 'anna@example.org');
  await refuseHints(anna);
  await pullDown(anna);
  await anna.locator('#panelItems').getByRole('button', { name: 'New booking' }).click();
  await anna.getByRole('button', { name: 'Done' }).click();
  const headings = anna.locator('#panelItems .x-list-rows');
  // The `s` flag lets the dots run across lines, so the pattern checks the order as well: the boat
  // under what is free, then the van and the bike under what isn't.
  await expect
    .poll(() => headings.innerText())
    .toMatch(/^Available\s.*Sailing boat Luise.+Not available\s+Camper van.+Cargo bike/s);
  // A tap on a taken item opens its calendar instead of selecting it.
  await row(anna, 'Cargo bike').click();
  await anna.locator('#panelCalendar').getByRole('button', { name: 'Done' }).waitFor();
});
