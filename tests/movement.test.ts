/*
 * Plays through an item's position screen in real browsers: logging a trip with a meter reading,
 * and moving the item on the map. Both tests enter through openPosition, which has to finish
 * before row or readDistance find anything. The trip test keeps two members' pages open on one
 * service, so that what one enters is checked in the view of the other.
 */
import type { Page } from 'playwright';
import { expect, test } from 'vitest';
import { logIn, openBrowser, refuseHints, Service } from './journey.ts';

async function openPosition(page: Page, email: string): Promise<void> {
  await logIn(page, email);
  await refuseHints(page);
  await page.locator('#panelItems').getByText('Camper van').click();
  await page.locator('#panelItem').getByText('Position').click();
  await page.locator('.positionBlock').waitFor();
}

const row = (page: Page, name: string) => page.locator('#panelItemPosition .x-list-item', { hasText: name });

async function readDistance(page: Page, name: string): Promise<number> {
  const written = await row(page, name).locator('.ux-standard-list-value').textContent();
  // The commas have to go first, because parseFloat stops at the first character that doesn't fit:
  // "1,234.50 km" would give 1, and without the comma gives 1234.5. The unit behind the number is
  // dropped in the same way. A missing text gives NaN.
  return Number.parseFloat((written ?? '').replaceAll(',', ''));
}

/**
 * Fifteen equal lines and a sixteenth without a line break at its end. The note is compared as a
 * whole later, so the breaks have to survive too.
 */
const BILL = `${'Bridge toll 3.50\n'.repeat(15)}Ben pays: 220`;

test('a trip counts for all who shared it, moves the counter on, and only its driver can change it', async () => {
  const service = await Service.start();
  const mia = await openBrowser(service);
  await openPosition(mia, 'mia@example.org');
  const before = await readDistance(mia, 'You');
  await mia.getByText('Meter reading: 85,640.00').click();
  await mia.getByLabel('Meter reading').fill('85670.5');
  // The form works out the distance itself: 85,670.5 − 85,640 = 30.5.
  await expect.poll(() => mia.getByLabel('Distance in km').inputValue()).toBe('30.5');
  await mia.getByText('For whom?').click();
  const sheet = mia.locator('.x-sheet');
  await sheet.getByText('Anna Berger').click();
  await sheet.getByRole('button', { name: 'Done' }).click();
  // Nobody types behind an open sheet.
  await sheet.waitFor({ state: 'hidden' });
  await mia.getByPlaceholder('Note').fill(BILL);
  await mia.getByRole('button', { name: 'Create' }).click();
  await mia.getByText('Meter reading: 85,670.50').waitFor();
  // Mia and Anna share the 30.5 km, so each is charged 15.25.
  expect(await readDistance(mia, 'You')).toBeCloseTo(before + 15.25, 2);

  const anna = await openBrowser(service, 'tablet');
  await openPosition(anna, 'anna@example.org');
  await row(anna, 'Mia Sommer').click();
  await anna.locator('#panelItemMovementDetails .x-list-item', { hasText: '30.50 km' }).click();
  await anna.getByText('Only Mia Sommer can change this entry.').waitFor();
  // The missing button and the locked field are read at once, without waiting. That works because
  // the message above has already shown that the form is there.
  expect(await anna.getByRole('button', { name: 'Save' }).count()).toBe(0);
  expect(await anna.getByLabel('Distance in km').isDisabled()).toBe(true);
  expect(await anna.getByPlaceholder('Note').inputValue()).toBe(BILL);

  await row(mia, 'You').click();
  await mia.locator('#panelItemMovementDetails .x-list-item', { hasText: '30.50 km' }).click();
  await mia.locator('.kv-button-big', { hasText: 'Delete entry' }).click();
  await mia.getByRole('button', { name: 'Yes' }).click();
  await mia.locator('#panelItemMovementDetails').waitFor();
  await mia.locator('#panelItemMovementDetails').getByRole('button', { name: 'Back' }).click();
  // With the entry gone, Mia's 15.25 km are taken off again. The list may be redrawn a little
  // after the screen returns, hence the poll.
  await expect.poll(() => readDistance(mia, 'You')).toBeCloseTo(before, 2);
});

test('whoever moves the item shows the others where it is', async () => {
  const service = await Service.start();
  const anna = await openBrowser(service);
  await openPosition(anna, 'anna@example.org');
  await anna.locator('.positionBy', { hasText: 'Ben Lindner' }).waitFor();
  await anna.getByText('Change', { exact: true }).click();
  // A loaded tile shows that the map is drawn, before anything is clicked on it.
  await anna.locator('.mapCanvas img.leaflet-tile-loaded').first().waitFor();
  await anna.getByRole('link', { name: '© OpenStreetMap contributors' }).waitFor();
  await anna.getByRole('button', { name: 'Set position' }).click();
  // The point counts from the upper left corner of the map, not of the page.
  await anna.locator('.mapCanvas').click({ position: { x: 150, y: 300 } });
  await anna.getByRole('button', { name: 'Save' }).click();
  await anna.locator('.positionBy', { hasText: 'Anna Berger' }).waitFor();
});
