/*
 * Plays two people against one service: Mia searches for things offered nearby, and Noor owns a
 * drill and makes a wish. What one does has to reach the other, so the test switches between their
 * pages and calls startAgain where a page should load afresh. Mia's search panel keeps its state
 * between steps, such as the map view, and later steps rely on that.
 */
import type { Page } from 'playwright';
import { expect, test } from 'vitest';
import { closeHints, openBrowser, refuseHints, Service, seeHome, stayLoggedIn } from './journey.ts';

const search = (page: Page) => page.locator('#panelSearch');
const result = (page: Page, name: string) => search(page).locator('.x-list-item', { hasText: name });
/**
 * The exact name keeps a short label such as "Items" from matching longer ones that contain it.
 */
const press = (page: Page, name: string) => search(page).getByRole('button', { name, exact: true }).click();
const openSearch = (page: Page) => page.locator('.mainToolbar:visible').getByText('Search').click();

async function startAgain(page: Page): Promise<void> {
  await page.reload();
  await seeHome(page);
  await closeHints(page);
}

test('a stranger finds a drill nearby and asks to join; a wish is made, found, and comes true', async () => {
  const service = await Service.start();
  const [mia, noor] = [await openBrowser(service), await openBrowser(service)];
  await stayLoggedIn(mia, 'mia@example.org');
  await refuseHints(mia);
  await openSearch(mia);
  // The tent has to be there before the search. Its disappearance afterwards then proves that the
  // words narrowed the list, and not that the list was still empty.
  await result(mia, 'Family tent').waitFor();
  // Capitals are typed on purpose: "DRILL" has to find "Cordless drill".
  await search(mia).getByPlaceholder('Search').fill('DRILL');
  await search(mia).getByPlaceholder('Search').press('Enter');
  await result(mia, 'Family tent').waitFor({ state: 'detached' });
  expect(await result(mia, 'Cordless drill').innerText()).toContain('€ 6/day');

  // Pressing Sports toggles it. The first call sets the filter and the drill's marker goes, the
  // second takes it off and the marker returns.
  const chooseSports = async (): Promise<void> => {
    await press(mia, 'Filter');
    await mia.getByRole('button', { name: 'Sports', exact: true }).click();
    await mia.keyboard.press('Escape');
  };
  await press(mia, 'On the map');
  const marker = search(mia).getByRole('button', { name: 'Cordless drill' });
  await marker.waitFor();
  await chooseSports();
  await marker.waitFor({ state: 'detached' });
  await chooseSports();
  await marker.click();
  await mia.getByRole('button', { name: 'Ask to join' }).click();
  await mia.getByText('Your request has been sent').waitFor();
  await mia.getByText('OK', { exact: true }).click();

  await stayLoggedIn(noor, 'noor@example.org');
  await refuseHints(noor);
  await noor.locator('#panelItems').getByText('Cordless drill').click();
  await noor.getByText('Info', { exact: true }).click();
  await noor.locator('#panelItemPreview').getByText('Members', { exact: true }).click();
  const request = noor.locator('#panelViewServerUserInvite .x-list-item', { hasText: 'Mia Sommer' });
  await request.getByText('Add', { exact: true }).click();

  // Noor's page is loaded again after she has let Mia in, and the search for wishes starts from
  // home.
  await startAgain(noor);
  await openSearch(noor);
  await press(noor, 'Wishes');
  await result(noor, 'Music studio').waitFor();
  await result(noor, 'New wish').click();
  await noor.getByPlaceholder('Name of the item').fill('Sauna');
  await noor.locator('#panelNewItemForm1').getByRole('button', { name: 'Next' }).click();
  // It has neither a picture nor a category.
  await noor.locator('.floatingPanelButtons').getByText('Next', { exact: true }).click();
  await noor.locator('#panelViewServerUserInvite').waitFor();

  // Mia's page has been open since before the wish was made, so it has to turn up without a
  // reload.
  await press(mia, 'Wishes');
  await result(mia, 'Sauna').click();
  await mia.getByText('Noor Rahimi').waitFor();
  await mia.getByText('Back', { exact: true }).click();

  await startAgain(noor);
  await noor.locator('#panelItems').getByText('Sauna').click();
  await noor.locator('#panelItem .toolbarRight .kv-button:visible').click();
  const comesTrue = noor.getByRole('button', { name: 'Wish has come true' });
  await comesTrue.click();
  await noor.getByText('Yes', { exact: true }).click();
  // The button going away is the sign that the change has been taken up. Only then is Mia's page
  // loaded again to look for the item.
  await comesTrue.waitFor({ state: 'detached' });
  await startAgain(mia);
  await openSearch(mia);
  await press(mia, 'Items');
  // She left the items on the map.
  await search(mia).getByRole('button', { name: 'Sauna' }).waitFor();
});
