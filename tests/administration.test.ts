/*
 * Checks the administrator's screens against what ordinary users do at the same time in browsers
 * of their own. `enter` brings each user in, `offer` creates items by request instead of through
 * the form, and `row` and `press` address one screen by its id. The first test follows two public
 * items through declining and approving, to their owner, a searching user and the activity log.
 * The second looks at opened links, users and items on maps.
 */
import type { Page } from 'playwright';
import { expect, test } from 'vitest';
import { openBrowser, refuseHints, Service, stayLoggedIn } from './journey.ts';

/**
 * Hints are refused here so that none lies over the lists that the tests click on. The
 * administrator is opened on a tablet, the others on phones.
 */
async function enter(service: Service, email: string, size: 'phone' | 'tablet' = 'phone'): Promise<Page> {
  const page = await openBrowser(service, size);
  await stayLoggedIn(page, email);
  await refuseHints(page);
  return page;
}

/**
 * Uses the cookies of the owner's page, so the item belongs to whoever is logged in there.
 * `config` goes as a JSON string inside the form, and a refused insert fails the test at once
 * instead of later in a list.
 */
async function offer(owner: Page, itemName: string): Promise<void> {
  const config = JSON.stringify({ isPublic: 10, itemLocation: [52.37, 9.73] });
  const form = { action: 'insert', data: 'itemEntry', itemCode: '-1', itemName, itemInfo: '', config };
  expect(await (await owner.request.post('/app/1.8/itemData', { form })).json()).toMatchObject({ success: true });
}

/**
 * Locators are looked up anew at each use, so one made before a list changes can still be used to
 * wait until its row is gone.
 */
const row = (page: Page, screen: string, hasText: string) => page.locator(`#${screen} .x-list-item`, { hasText });
/**
 * The screen's id matters because buttons such as Back and Filter exist on several screens, and
 * the exact name keeps longer labels out.
 */
const press = (page: Page, screen: string, name: string) =>
  page.locator(`#${screen}`).getByRole('button', { name, exact: true }).click();

test('a new public item is declined and its owner gets the reason; another is approved and found; what its owner did is known', async () => {
  const service = await Service.start({ KORVALTA_TRACKING: '1', KORVALTA_PUBLIC_APPROVAL: '1' });
  const [mia, ben, omar] = await Promise.all([
    enter(service, 'mia@example.org'),
    enter(service, 'ben@example.org'),
    enter(service, 'omar@example.org', 'tablet'),
  ]);
  await offer(mia, 'Lawn mower');
  await offer(mia, 'Ladder');

  await omar.getByText('SuperUser Panel').click();
  const home = omar.locator('#panelSuperUser');
  await home.getByText('Items to approve').click();
  await row(omar, 'panelItemApproval', 'Lawn mower').click();
  await press(omar, 'panelItemApproval', 'Decline');
  // The question has a Decline of its own beside the one on the screen, hence the search inside
  // the overlay that holds this text.
  const question = omar.locator('.ux-floating-overlay', { hasText: 'Why is it not approved?' });
  await question.locator('textarea').fill('Far too loud');
  await question.getByText('Decline', { exact: true }).last().click();
  // The row leaves the list once the item is declined. Waiting for that keeps the next click from
  // hitting a list that is about to change.
  await row(omar, 'panelItemApproval', 'Lawn mower').waitFor({ state: 'detached' });

  await row(omar, 'panelItemApproval', 'Ladder').click();
  await press(omar, 'panelItemApproval', 'Category');
  await omar.getByRole('button', { name: 'Things', exact: true }).click();
  const ladder = row(omar, 'panelItemApproval', 'Ladder');
  // The category's picture in the row shows that the choice has arrived, before the row is opened
  // again to approve the item.
  await ladder.locator('[data-mask*="cat_goods.png"]').waitFor();
  await ladder.click();
  await press(omar, 'panelItemApproval', 'Approve');
  await ladder.waitFor({ state: 'detached' });
  await press(omar, 'panelItemApproval', 'Back');

  await mia.reload();
  await row(mia, 'panelItems', 'Lawn mower').filter({ hasText: 'Not approved' }).waitFor();
  expect(await service.readMails()).toContain('Far too loud');

  await ben.locator('.mainToolbar:visible').getByText('Search').click();
  // The ladder is awaited first. Counting the lawn mower right away would also give 0 on a list
  // that hasn't loaded yet.
  await row(ben, 'panelSearch', 'Ladder').waitFor();
  expect(await row(ben, 'panelSearch', 'Lawn mower').count()).toBe(0);

  await home.getByText('User Activity').click();
  await row(omar, 'panelUserActivity', 'Mia Sommer').click();
  await omar.locator('#panelSearchUserProfile').getByText('Activity', { exact: true }).click();
  const added = row(omar, 'panelSearchUserActivity', 'IP: 127.0.0.1 items').first();
  await added.getByRole('button', { name: 'More' }).click();
  await omar.getByRole('button', { name: 'Position', exact: true }).click();
  // The position sent by `offer`, 52.37 and 9.73, lies in Hannover, so the map's label has to name
  // that city.
  await omar.getByRole('button', { name: /city: Hannover/ }).waitFor();
});

test('a link that was opened, and users and items, are seen on maps', async () => {
  const service = await Service.start({ KORVALTA_TRACKING: '1' });
  const [mia, omar] = await Promise.all([
    enter(service, 'mia@example.org'),
    enter(service, 'omar@example.org', 'tablet'),
  ]);
  const { keys } = await (await mia.request.post('/app/link', { form: { action: 'key', itemCode: '' } })).json();
  // Opening the link once by a plain request is what the row below must show as S:1 V:0. The key
  // in the address ties this visit to the link Mia has just been given.
  await mia.request.get(`/preview?tid=${keys.key}`);

  await omar.getByText('SuperUser Panel').click();
  const home = omar.locator('#panelSuperUser');
  await home.getByText('Linking').click();
  await row(omar, 'panelLinking', keys.key).filter({ hasText: 'User Custom S:1 V:0' }).click();
  await omar.locator('.appSheet').getByText('Show on map').click();
  const opened = omar.getByRole('button', { name: /SHOW_TIME/ });
  await opened.waitFor();
  expect(await opened.count()).toBe(1);
  await omar.locator('.placesMap').getByRole('button', { name: 'Back' }).click();
  await press(omar, 'panelLinking', 'Back');

  await home.getByText('App Locations').click();
  const place = (name: string) => omar.getByRole('button', { name: new RegExp(`Name: ${name}`) });
  await place('Mia Sommer').waitFor();
  // `count` doesn't wait, so it is read only after Mia's own marker is there and the map is known
  // to be filled.
  expect(await place('Music studio').count(), 'nothing has changed there today').toBe(0);
  // One key press on the last thumb changes the days the map covers, and the studio then appears.
  // It is the proof that the marker was missing because of the day and not altogether.
  await omar.locator('.daySlider .x-thumb').last().press('ArrowLeft');
  await place('Music studio').waitFor();
  await omar.locator('.placesMap').getByRole('button', { name: 'Filter' }).click();
  await omar.getByText('Show items', { exact: true }).click();
  await omar.locator('#instructionsMask').getByRole('button', { name: 'Filter' }).click();
  // The studio was on the map a moment ago, so its going shows that the filter works.
  await place('Music studio').waitFor({ state: 'detached' });
});
