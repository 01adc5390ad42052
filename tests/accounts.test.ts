/*
 * Drives sign-up, log-in and password reset through a real page and checks who is logged in after
 * reloads and in other tabs. Each test starts its own service and opens a browser on it; the
 * helpers here fill in forms by placeholder and take the confirmation code from the service.
 * Several tabs made from one `context()` share cookies and local storage, as on one computer,
 * while a second `openBrowser` stands for another device. The outcome is read from what the page
 * shows and from its title, which carries the user's name.
 */
import type { Page } from 'playwright';
import { expect, test } from 'vitest';
import { closeHints, logIn, openBrowser, refuseHints, Service, seeHome, stayLoggedIn } from './journey.ts';

/** The screen before may still be on its way out. */
const type = (page: Page, placeholder: string, value: string): Promise<void> =>
  page.getByPlaceholder(placeholder, { exact: true }).last().fill(value);

/**
 * The field is awaited before the code is read, so `readCode` isn't asked before the page has got
 * as far as wanting one. Nothing is pressed here: callers send Enter themselves, or type the
 * password first when a reload has dropped it.
 */
async function confirm(page: Page, service: Service): Promise<void> {
  const code = page.getByPlaceholder('- - -');
  await code.waitFor();
  await code.fill(await service.readCode());
}

/**
 * Ends when the code field is there but leaves it empty, so that a caller can reload in between or
 * go on with `confirm`. `setChecked` sets the box either way, so the result doesn't depend on how
 * the page presets it.
 */
async function startSignUp(page: Page, staysLoggedIn = false): Promise<void> {
  await page.getByRole('button', { name: 'Sign up' }).click();
  await type(page, 'E-mail address', 'nora@example.org');
  await type(page, 'Password', 'secret');
  await type(page, 'Repeat password', 'secret');
  await page.getByLabel('Stay logged in').setChecked(staysLoggedIn);
  await page.getByPlaceholder('Repeat password').press('Enter');
  await page.getByPlaceholder('- - -').waitFor();
}

test.each(['phone', 'tablet'] as const)('somebody signs up, and loses nothing by reloading (%s)', async (size) => {
  const service = await Service.start();
  const page = await openBrowser(service, size);
  await startSignUp(page, true);

  // The page is left before the code has come. Only the password has to be typed again.
  await page.reload();
  // After the reload the code is still accepted, which shows that the sign-up itself has survived;
  // the password is typed again in the next step.
  await confirm(page, service);
  await type(page, 'Password', 'secret');
  await page.keyboard.press('Enter');
  await page.getByPlaceholder('Your name').waitFor();
  await closeHints(page);

  // The second reload comes before a name exists, so the profile form has to return by itself. The
  // third, below, comes after the last step and must lead straight home.
  await page.reload();
  await type(page, 'Your name', 'Nora');
  await page.locator('input[type="file"]').setInputFiles('dist/client/res/images/korvalta_bg_001_s.jpg');
  await page.getByRole('button', { name: 'Done' }).click();
  await page.getByRole('button', { name: 'Next' }).click();
  await page.getByText('Just look around').click();
  await page.getByText('Hello Nora').waitFor();
  await closeHints(page);
  await page.locator('#panelItems').getByText('You have been invited').waitFor();

  await page.reload();
  await seeHome(page);
  expect(await page.title()).toContain('Nora');
});

test('a remembered account only asks for its password', async () => {
  const service = await Service.start();
  const page = await openBrowser(service, 'tablet');
  await page.getByRole('button', { name: 'Log in' }).click();
  await type(page, 'E-mail address', 'anna@example.org');
  await type(page, 'Password', 'korvalta');
  await page.getByLabel('Stay logged in').check();
  await page.getByPlaceholder('Password').press('Enter');
  await refuseHints(page);
  await page.getByText('Log out').click();
  await page.getByRole('button', { name: 'Yes' }).click();

  // The account is now picked by name from the list, and no e-mail address is typed. "Remove this
  // log-in" shows that the remembered entry is open before its password is filled in.
  await page.getByRole('button', { name: 'Log in' }).click();
  await page.getByText('Anna Berger').click();
  await page.getByText('Remove this log-in').waitFor();
  await type(page, 'Password', 'korvalta');
  await page.keyboard.press('Enter');
  await seeHome(page);
});

test('a forgotten password is set again', async () => {
  const service = await Service.start();
  const page = await openBrowser(service);
  await page.getByRole('button', { name: 'Log in' }).click();
  await page.getByText('Forgot your password?').click();
  await type(page, 'New password', 'changed');
  await type(page, 'E-mail address', 'anna@example.org');
  await type(page, 'Repeat password', 'changed');
  await page.keyboard.press('Enter');
  await confirm(page, service);
  // No reload has come between, so the new password is still in the form and Enter is enough,
  // unlike in the first test.
  await page.keyboard.press('Enter');
  await seeHome(page);

  // A fresh browser holds nothing from the reset, so this log-in can succeed only with the changed
  // password.
  const other = await openBrowser(service);
  await logIn(other, 'anna@example.org', 'changed');
  expect(await other.title()).toContain('Anna');
});

test('whoever stays logged in comes back to himself, also in a tab where somebody else’s log-in for once has ended', async () => {
  const ben = await openBrowser(await Service.start(), 'desktop');
  const anna = await ben.context().newPage();
  await anna.goto('/');
  await stayLoggedIn(ben, 'ben@example.org');
  await logIn(anna, 'anna@example.org');
  // Anna's log-in was for once and Ben's is the one that stays. Her tab falls back to the start
  // screen here, and the next reload, in the loop, has to bring up Ben.
  await anna.reload();
  await anna.getByRole('button', { name: 'Log in' }).first().waitFor();
  // He loads his third tab again before the service has answered.
  const slow = await ben.context().newPage();
  // The empty handler neither answers nor aborts, so the first configuration request hangs. With
  // `times: 1` the one after the reload goes through.
  await slow.route('**/appConfig*', () => {}, { times: 1 });
  // The wait is set up together with the navigation, as the request could otherwise be over before
  // anybody listens for it.
  await Promise.all([slow.waitForRequest('**/appConfig*'), slow.goto('/')]);
  for (const tab of [ben, anna, slow]) {
    await tab.reload();
    await tab.locator('.menuList').getByText('Ben Lindner').waitFor();
  }
});

test('whoever signs up for once goes on in his tab after a reload, and the next one at the computer isn’t in his account', async () => {
  const service = await Service.start();
  const nora = await openBrowser(service);
  await startSignUp(nora);
  await confirm(nora, service);
  await nora.keyboard.press('Enter');
  await nora.getByPlaceholder('Your name').waitFor();
  await closeHints(nora);
  await nora.reload();
  await nora.getByPlaceholder('Your name').waitFor();
  // Same browser, new tab: it shares cookies and local storage with Nora's tab but not the session
  // storage. It must offer a sign-up, while Nora's own tab carries on afterwards.
  const next = await nora.context().newPage();
  await next.goto('/');
  await next.getByRole('button', { name: 'Sign up' }).waitFor();
  await type(nora, 'Your name', 'Nora');
  await nora.getByRole('button', { name: 'Next' }).click();
  await nora.getByText('Just look around').click();
  await nora.getByText('Hello Nora').waitFor();
});

test('whoever signs up beside somebody who stays logged in goes on there after a reload, in the language of the page', async () => {
  const service = await Service.start();
  const ben = await openBrowser(service);
  const nora = await ben.context().newPage();
  await nora.goto('/');
  await stayLoggedIn(ben, 'ben@example.org');
  // `ben.request` sends the cookies of the context, so this changes the language of Ben's account
  // and not of the open pages. Nora's tab keeps its English placeholders, and Ben's turns German
  // only with his reload further down.
  await ben.request.post('/app/1.8/userData', { form: { action: 'changeLang', langCode: 2 } });
  await startSignUp(nora);
  await nora.reload();
  await confirm(nora, service);
  await type(nora, 'Password', 'secret');
  await nora.keyboard.press('Enter');
  await nora.getByPlaceholder('Your name').waitFor();
  await ben.reload();
  await ben.locator('#panelItems').getByText('Meine Objekte').waitFor();
  expect(await ben.title()).toContain('Ben');
  // Ben's reload has just shown his account. Nora's tab, reloaded after it, must still come back
  // to her own unfinished profile.
  await nora.reload();
  await nora.getByPlaceholder('Your name').waitFor();
});
