/*
 * Takes one item from its creation to a new name and checks the home list after reloads. On the
 * way it tries what the form must not let pass: an empty name, and leaving with unsaved changes.
 * The steps build on one another, as the item that is renamed is the one added at the start.
 */
import { expect, test } from 'vitest';
import { closeHints, logIn, openBrowser, refuseHints, Service } from './journey.ts';

test('somebody adds an item, changes it, and sees both after the next start', async () => {
  const service = await Service.start();
  const page = await openBrowser(service);
  // `exact` keeps short names apart: "No" would otherwise also match a button such as "Notes".
  const press = (name: string): Promise<void> => page.getByRole('button', { name, exact: true }).click();
  // The page is reloaded twice below, and without `stay` the log-in might not outlast that.
  await logIn(page, 'mia@example.org', undefined, { stay: true });
  await refuseHints(page);

  await page.locator('#panelItems').getByRole('button', { name: 'New item' }).first().click();
  await page.getByText('Share something big').click();
  await page.getByPlaceholder('Name of the item').fill('Paddle boat');
  await page.locator('#itemCategory').click();
  await page.getByRole('button', { name: 'Boat', exact: true }).click();
  await page.locator('#itemCategory').getByText('Boat').waitFor();
  await press('Next');

  // A new item begins with its members, once there is a screen for them.
  const panel = page.locator('#panelItem');
  await panel.or(page.locator('#panelViewServerUserInvite')).first().waitFor();
  // After a reload the list is built anew, so the item can't be there merely because the form had
  // just added it.
  await page.reload();
  await page.locator('#panelItems').getByText('Paddle boat').waitFor();
  await closeHints(page);
  await page.locator('#panelItems').getByText('Paddle boat').click();
  await closeHints(page);

  await panel.locator('.toolbarRight .kv-button:visible').click();
  const form = page.locator('#panelItemForm');
  await form.getByText('Position and motor hours').waitFor();
  await closeHints(page);
  await page.locator('#itemFormTitle').click();
  await page.getByPlaceholder('Name of the item').fill('');
  // The page for the name lets an empty one through; it is refused only when the whole form is
  // saved.
  await page.locator('#panelItemFormTitle').getByRole('button', { name: 'Back' }).click();
  await form.getByRole('button', { name: 'Save' }).click();
  await page.getByText('Name missing').waitFor();
  await press('OK');
  // The message leads back to the name, so the field can be filled without opening its page again.
  await page.getByPlaceholder('Name of the item').fill('Motor boat');
  await page.locator('#panelItemFormTitle').getByRole('button', { name: 'Back' }).click();

  // What isn't saved is asked about.
  await form.getByText('Motor boat').first().waitFor();
  await form.getByRole('button', { name: 'Back' }).click();
  await page.getByText('Unsaved changes').waitFor();
  // "No" stays in the form and keeps the change, which is why "Save" can follow directly.
  await press('No');
  await press('Save');
  // While it is being saved, the button shows that in place of its name.
  await form.locator('button', { hasText: 'Save' }).waitFor({ state: 'hidden' });
  await page.reload();
  await page.locator('#panelItems').getByText('Motor boat').waitFor();
  // `count` doesn't wait, but the new name is already in the list. The old one beside it would
  // mean a second item instead of a renamed one.
  expect(await page.locator('#panelItems').getByText('Paddle boat').count()).toBe(0);
});
