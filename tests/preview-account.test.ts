/*
 * Logs in to the preview account and checks that its demonstration appears and that attempts to
 * change something end in a notice. Most steps act through the screens as a user would, then call
 * readPreviewNotice, which waits for the notice, confirms it and waits until it has gone. Every
 * test starts a service of its own.
 */
import type { Page } from 'playwright';
import { expect, test } from 'vitest';
import { closeHints, logIn, openBrowser, Service, SOON } from './journey.ts';

test('the preview account shows its demonstration at once, with pictures', async () => {
  const service = await Service.start();
  const page = await openBrowser(service, 'tablet');
  await logIn(page, 'preview@korvalta.example');
  const pictures = page.locator('#panelItems .x-list-item img');
  // The number is checked before the drawing, because `every` is true for an empty list and the
  // next check would pass with no pictures at all.
  await expect.poll(() => pictures.count(), SOON).toBe(8);
  // An image has a natural width of 0 until it has loaded, and keeps it when loading fails, so
  // this tells a drawn picture from a mere element.
  const areDrawn = () =>
    pictures.evaluateAll((list) => list.every((image) => (image as HTMLImageElement).naturalWidth > 0));
  await expect.poll(areDrawn, SOON).toBe(true);
});

test('whoever changes something in the preview account is told that it is one, and nothing else', async () => {
  const service = await Service.start();
  const page = await openBrowser(service);
  await logIn(page, 'preview@korvalta.example');
  await closeHints(page);
  const readNotice = (): Promise<void> => readPreviewNotice(page);
  await page.locator('#panelItems').getByText('Camper van').click();
  await page.locator('#panelItem').getByText('Chat', { exact: true }).click();
  await page.getByRole('textbox').fill('Hello');
  await page.getByRole('button', { name: 'Send', exact: true }).click();
  await readNotice();
  // The refused message must stay in the box, so that nobody loses what they typed.
  expect(await page.getByRole('textbox').inputValue()).toBe('Hello');
  await page.getByRole('button', { name: 'Back' }).click();
  await closeHints(page);

  await page.locator('#panelItem').getByText('Expenses').click();
  await closeHints(page);
  await page.locator('#panelItemCosts').getByRole('button', { name: 'New expense' }).click();
  await page.getByPlaceholder('Amount').fill('12');
  await page.getByPlaceholder('Note').fill('Fuel');
  await page.getByRole('button', { name: 'Create' }).click();
  await readNotice();
});

test('its name, its password and the account itself stay as they are, too', async () => {
  const service = await Service.start();
  const page = await openBrowser(service);
  await logIn(page, 'preview@korvalta.example');
  await closeHints(page);
  await page.getByText('Settings', { exact: true }).click();
  await page.locator('#panelProfile').getByText('Paul').click();
  await page.getByPlaceholder('Your name').fill('Somebody');
  await page.getByRole('button', { name: 'Save' }).click();
  await readPreviewNotice(page);
  // The changed name is still in the form after the refusal, so going back brings up a question
  // that has to be answered before the profile shows again.
  await page.getByRole('button', { name: 'Back' }).click();
  await page.getByRole('button', { name: 'Yes' }).click();

  await page.locator('#panelProfile').getByText('Account', { exact: true }).click();
  // Here the notice comes on the tap itself, before any new password is typed. Deleting the
  // account asks for confirmation first and gives the notice after that.
  await page.locator('#panelProfileAccount').getByText('Change password').click();
  await readPreviewNotice(page);
  await page.locator('#panelProfileAccount').getByText('Delete account').click();
  await page.getByRole('button', { name: 'Yes, delete' }).click();
  await readPreviewNotice(page);
});

/**
 * Waiting for the overlay to be detached matters where notices follow each other: the next call
 * could otherwise find the old one and take it for the new.
 */
async function readPreviewNotice(page: Page): Promise<void> {
  const notice = page.locator('.ux-floating-overlay');
  await notice.getByText('This is a preview, so your changes are not saved.').waitFor();
  await notice.getByText('OK', { exact: true }).click();
  await notice.waitFor({ state: 'detached' });
}
