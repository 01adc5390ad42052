/*
 * Follows one promotion through the browsers of four people who share one service. Mia makes it
 * and sends it in, Omar approves it, Mia activates it, and Anna and Ben are shown it after booking
 * something. Mia then reads the counts and the map of where it was shown. The steps build on each
 * other, so their order can't be changed. The small helpers at the top find the same panels in
 * whichever page they are given.
 */
import type { Page } from 'playwright';
import { expect, test } from 'vitest';
import { logIn, openBrowser, refuseHints, Service } from './journey.ts';

/**
 * The path is relative to the working directory and lies in the built client, so a build has to
 * exist before this test runs.
 */
const PICTURE = 'dist/client/res/images/korvalta_bg_001_s.jpg';

const row = (page: Page, hasText: string) => page.locator('#panelPromotionList .x-list-item', { hasText });
const form = (page: Page) => page.locator('#panelPromotion');
const promotion = (page: Page) => page.locator('#panelAds');
/**
 * Unlike the three helpers above, which return locators, this one clicks straight away and has to
 * be awaited.
 */
const option = (page: Page, name: string) => page.locator('.appSheet').getByText(name, { exact: true }).click();

async function enter(service: Service, email: string, size: 'phone' | 'tablet' = 'phone'): Promise<Page> {
  const page = await openBrowser(service, size);
  await logIn(page, email);
  await refuseHints(page);
  return page;
}

test('a promotion is made, approved and switched on; somebody else sees it after a booking, and it is counted', async () => {
  const service = await Service.start({ KORVALTA_PROMOTIONS: '1' });
  const mia = await enter(service, 'mia@example.org');
  await mia.locator('.mainToolbar:visible').getByText('Settings').click();
  await openPromotions(mia);
  await row(mia, 'New promotion').click();
  await form(mia).getByLabel('Title').fill('Flea market');
  await form(mia).getByLabel('Text of the button').fill('How to get there');
  await form(mia).getByLabel('Link of the button').fill('https://example.org/[lang]');
  await form(mia).getByRole('button', { name: 'Change picture' }).click();
  // The file is given to the input directly, so no file dialog of the system is involved.
  await mia.locator('input[type="file"]').setInputFiles(PICTURE);
  await mia.locator('.x-sheet:visible').getByRole('button', { name: 'Back' }).click();

  await form(mia).getByText('Preview', { exact: true }).click();
  // In the preview a tap on the button opens a sheet of options for it instead of following its
  // link.
  await promotion(mia).getByRole('button', { name: 'How to get there' }).click();
  await option(mia, 'Change background colour');
  await mia.getByRole('textbox', { name: 'Hex' }).fill('#1f6feb');
  await mia.locator('.colorSheet').getByRole('button', { name: 'Back' }).click();
  // The browser reports colours as decimal rgb: 1f is 31, 6f is 111 and eb is 235. The poll allows
  // for the time until the preview is redrawn.
  await expect.poll(() => buttonColor(mia)).toBe('rgb(31, 111, 235)');
  await promotion(mia).getByRole('button', { name: 'Back' }).click();

  await form(mia).getByText('Change position').click();
  await mia.getByRole('button', { name: 'Set position' }).click();
  await mia.locator('.placesMap .mapCanvas').click();
  await mia.locator('.placesMap').getByRole('button', { name: 'Save' }).click();
  await form(mia).getByRole('button', { name: 'Create' }).click();
  await mia.getByRole('alertdialog', { name: 'In review' }).getByText('OK').click();
  // Create turning into Save shows that the promotion now exists and that the form is editing it.
  await form(mia).getByRole('button', { name: 'Save' }).waitFor();
  await form(mia).getByRole('button', { name: 'Back' }).click();
  await row(mia, 'Flea market').filter({ hasText: 'In review' }).waitFor();

  const omar = await enter(service, 'omar@example.org', 'tablet');
  await omar.getByText('SuperUser Panel').click();
  await openPromotions(omar);
  await row(omar, 'Flea market').click();
  await option(omar, 'Approve');
  // Approval leaves the promotion paused. It is shown to others after its owner has activated it,
  // which Mia does next.
  await row(omar, 'Flea market').filter({ hasText: 'Paused' }).waitFor();

  // Mia's list was opened before the approval, so she leaves it and opens it again to get the new
  // state.
  await mia.locator('#panelPromotionList').getByRole('button', { name: 'Back' }).click();
  await openPromotions(mia);
  await row(mia, 'Flea market').filter({ hasText: 'Paused' }).click();
  await option(mia, 'Activate');
  await row(mia, 'Flea market').filter({ hasText: 'Active' }).waitFor();

  const anna = await enter(service, 'anna@example.org');
  await book(anna, 'Camper van');
  const back = promotion(anna).getByRole('button', { name: 'Back' });
  await promotion(anna).getByText('How to get there').waitFor();
  // The way out is hidden at first. isVisible answers at once, whereas the click below waits until
  // the button has appeared, so the two lines together check the delay.
  expect(await back.isVisible()).toBe(false);
  await back.click();
  await anna.locator('#panelShare').waitFor();

  const ben = await enter(service, 'ben@example.org');
  // The route is set on the context and so covers the popup as well, which keeps the test off the
  // network.
  await ben.context().route('https://example.org/**', (route) => route.fulfill({ body: 'The way' }));
  await book(ben, 'Sailing boat Luise');
  // Listening starts before the tap, because the popup may open before the click has returned.
  const opened = ben.waitForEvent('popup');
  await promotion(ben).getByText('How to get there').click();
  // The `[lang]` in the link that Mia entered has been replaced by the language of Ben's client.
  expect((await opened).url()).toBe('https://example.org/en');
  await ben.locator('#panelShare').waitFor();

  await mia.locator('#panelPromotionList').getByRole('button', { name: 'Back' }).click();
  await openPromotions(mia);
  // Anna and Ben each saw it once and Ben alone tapped it, so 1 of 2 gives 50%.
  await row(mia, 'Flea market').filter({ hasText: 'Shown: 2, tapped: 1 (50%)' }).waitFor();
  await mia.getByRole('button', { name: 'Where it was shown' }).click();
  const places = (name: string) => mia.getByRole('button', { name: `Promotion: ${name}` }).count();
  await expect.poll(() => places('Flea market')).toBe(2);
  expect(await places('Sunday sailing')).toBe(5);
  // The first thumb is the start of the span of days. One step to the right leaves out the
  // earliest part, and with it one of the five places.
  await mia.locator('.daySlider .x-thumb').first().press('ArrowRight');
  await expect.poll(() => places('Sunday sailing')).toBe(4);
});

const openPromotions = (page: Page) => page.getByRole('button', { name: 'Promotions' }).click();

/**
 * Returns right after Create is pressed. What comes up then, the promotion or the share panel, is
 * for the caller to wait for.
 */
async function book(page: Page, item: string): Promise<void> {
  await page.locator('#panelItems .x-list-item', { hasText: item }).click();
  await page.locator('#panelItem').getByRole('button', { name: 'Bookings' }).click();
  await page.getByText('Upcoming bookings').click();
  await page.locator('#panelShare').getByRole('button', { name: 'New booking' }).click();
  await page.getByRole('button', { name: '+10' }).click();
  await page.getByRole('button', { name: 'Done' }).click();
  await page.getByRole('button', { name: 'Create' }).click();
}

const buttonColor = (page: Page): Promise<string> =>
  promotion(page)
    .getByRole('button', { name: 'How to get there' })
    .evaluate((el) => getComputedStyle(el).backgroundColor);
