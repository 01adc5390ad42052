/*
 * Changes the settings of one shared item and checks through other members' browsers what the
 * service has kept. The first test expects a certain switch to save at once and to take earlier,
 * unsaved changes along. The second follows the warning that guards a check list while it is being
 * written. The third lets a trip be logged between the opening and the saving of the form, where
 * neither change may undo the other.
 */
import type { Page } from 'playwright';
import { expect, test } from 'vitest';
import { logIn, openBrowser, refuseHints, Service, SOON } from './journey.ts';

async function openVan(page: Page, email: string): Promise<void> {
  await logIn(page, email);
  await refuseHints(page);
  await page.locator('#panelItems').getByText('Camper van', { exact: true }).first().click();
  // The tests read with `isVisible`, which doesn't wait, whether "Notes" is shown. Unless the
  // item's screen is there by then, a false would say nothing.
  await page.locator('#panelItem').getByText('Chat', { exact: true }).waitFor();
}

/**
 * Turns the switch over, whatever its state, so the outcome depends on how the item was set
 * before.
 */
async function flip(page: Page, name: string): Promise<void> {
  await page.getByRole('switch', { name, exact: true }).click();
}

test('how bookings end is saved at once, with everything that was changed on other pages', async () => {
  const service = await Service.start();
  const mia = await openBrowser(service);
  await openVan(mia, 'mia@example.org');
  await mia.locator('#panelItem').getByRole('button', { name: 'Item settings' }).click();
  const form = mia.locator('#panelItemForm');
  const save = form.getByRole('button', { name: 'Save' });

  await form.getByText('Notes', { exact: true }).click();
  await flip(mia, 'Notes');
  await mia.locator('#panelItemFormNotes').getByRole('button', { name: 'Back' }).click();
  // The button shows that the change to the notes is still unsaved, which the end of this test
  // needs.
  await save.waitFor();
  await form.getByText('Bookings', { exact: true }).click();
  await flip(mia, 'End bookings automatically');
  // Now that members end their bookings themselves, they can be given a list to tick.
  await mia.locator('#toggleCheckList:not(.x-item-disabled)').waitFor();
  await mia.locator('#panelItemFormBookings').getByRole('button', { name: 'Back' }).click();
  await form.getByText('Notes', { exact: true }).waitFor();
  // Nobody has pressed "Save", and yet it is gone: the switch for ending bookings has saved the
  // notes along with itself.
  expect(await save.isVisible()).toBe(false);

  const anna = await openBrowser(service);
  await openVan(anna, 'anna@example.org');
  // Anna's browser starts afresh, so what it shows comes from the service and not from Mia's page.
  expect(await anna.locator('#panelItem').getByText('Notes', { exact: true }).isVisible()).toBe(false);
});

test('whoever writes a check list is asked before it goes, until it is saved', async () => {
  const page = await openBrowser(await Service.start());
  await openVan(page, 'mia@example.org');
  await page.locator('#panelItem').getByRole('button', { name: 'Item settings' }).click();
  await page.locator('#panelItemForm').getByText('Bookings', { exact: true }).click();
  await flip(page, 'End bookings automatically');
  await page.locator('#toggleCheckList:not(.x-item-disabled)').click();
  // `dispatchEvent` returns false when a listener prevents a cancelable event. Turned round, true
  // means that the browser would ask before the page is left.
  const asks = () => page.evaluate(() => !window.dispatchEvent(new Event('beforeunload', { cancelable: true })));
  const editor = page.locator('.checkListEditor');
  await editor.waitFor();
  expect(await asks()).toBe(false);
  await editor.getByText('Add', { exact: true }).click();
  // The line break is typed as the Enter key, and one input gives two entries, "Sweep" and "Lock
  // up".
  await page.getByRole('alertdialog').getByRole('textbox').pressSequentially('Sweep\nLock up');
  await page.getByRole('alertdialog').getByText('Add', { exact: true }).click();
  await expect.poll(() => editor.locator('.x-list-item').allInnerTexts()).toEqual(['Sweep', 'Lock up']);
  await expect.poll(asks, SOON).toBe(true);
  await page.goBack();
  // "No" keeps the editor open with its entries, so the next line can go on writing in it.
  await page.getByRole('alertdialog').getByText('No', { exact: true }).click();
  await editor.getByRole('textbox').fill('Leaving');
  // More than one screen can hold a "Save" button; the last in the page is the editor's.
  await page.getByRole('button', { name: 'Save' }).last().click();
  await editor.waitFor({ state: 'detached' });
  await expect.poll(asks, SOON).toBe(false);
});

test('a trip that is logged while somebody changes the settings keeps its place on the meter', async () => {
  const service = await Service.start();
  const mia = await openBrowser(service);
  await openVan(mia, 'mia@example.org');
  await mia.locator('#panelItem').getByRole('button', { name: 'Item settings' }).click();
  await mia.locator('#panelItemForm').getByText('Notes', { exact: true }).click();
  // Mia's form is open from before the trip and stays unsaved while Anna logs it, so it may still
  // know the old reading of 85,640.
  await flip(mia, 'Notes');

  const anna = await openBrowser(service);
  await openVan(anna, 'anna@example.org');
  await anna.locator('#panelItem').getByText('Position').click();
  await anna.getByText('Meter reading: 85,640.00').click();
  await anna.getByLabel('Meter reading').fill('85670.5');
  await anna.getByRole('button', { name: 'Create' }).click();
  // The input "85670.5" comes back as "85,670.50". Mia may save only after this, or the two
  // changes wouldn't cross in the intended order.
  await anna.getByText('Meter reading: 85,670.50').waitFor();

  await mia.locator('#panelItemFormNotes').getByRole('button', { name: 'Back' }).click();
  const save = mia.locator('#panelItemForm').getByRole('button', { name: 'Save' });
  await save.click();
  await save.waitFor({ state: 'hidden' });
  const ben = await openBrowser(service);
  await openVan(ben, 'ben@example.org');
  // Ben has to find both: the notes switched off by Mia, and below, the reading from Anna. The old
  // reading would mean that Mia's save had overwritten the trip.
  expect(await ben.locator('#panelItem').getByText('Notes', { exact: true }).isVisible()).toBe(false);
  await ben.locator('#panelItem').getByText('Position').click();
  await ben.getByText('Meter reading: 85,670.50').waitFor();
});
