/*
 * Changes the name, the language and the password of one user, then logs in again with the new
 * password and looks for all three. The steps depend on each other: the button that opens the
 * profile carries the user's name, and once the language is changed, labels have to be looked up
 * in German.
 */
import { expect, test } from 'vitest';
import { logIn, openBrowser, refuseHints, Service } from './journey.ts';

test('what somebody sets for himself holds after the next log-in, which takes the new password', async () => {
  const service = await Service.start();
  const page = await openBrowser(service);
  // Exact matching keeps a short name such as 'OK' from also hitting a button whose longer name
  // contains it.
  const press = (name: string): Promise<void> => page.getByRole('button', { name, exact: true }).click();
  await logIn(page, 'mia@example.org');
  await refuseHints(page);
  await page.getByText('Settings', { exact: true }).click();

  await press('Mia Sommer');
  await page.getByPlaceholder('Your name').fill('Mia S.');
  await press('Save');
  // While it is being saved, the button shows that in place of its name.
  await page.locator('#panelCreateProfile button', { hasText: 'Save' }).waitFor({ state: 'hidden' });
  await press('Back');

  await page.getByRole('button', { name: 'Mia S.' }).waitFor();
  await page.getByRole('button', { name: 'Language' }).click();
  await page.getByRole('option', { name: 'Deutsch' }).waitFor();
  await page.keyboard.press('ArrowDown');
  // This button still has its English name; the next one pressed is already German.
  await press('Done');

  await press('Konto');
  await press('Passwort ändern');
  await page.getByPlaceholder('Neues Passwort').fill('changed');
  await page.getByPlaceholder('Passwort wiederholen').fill('changed');
  await page.keyboard.press('Enter');
  await page.getByPlaceholder('- - -').waitFor();
  // The code is read only after its field has appeared, when the client has got as far as asking
  // for it.
  await page.getByPlaceholder('- - -').fill(await service.readCode());
  await page.keyboard.press('Enter');
  await page.getByText('Dein Passwort ist geändert.').waitFor();
  await press('OK');

  await press('Anmelden');
  await page.getByPlaceholder('E-Mail-Adresse').fill('mia@example.org');
  await page.getByPlaceholder('Passwort').fill('changed');
  await page.keyboard.press('Enter');
  await page.locator('#panelItems').getByText('Meine Objekte').waitFor();
  expect(await page.title()).toContain('Mia S.');
});
