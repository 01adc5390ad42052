/*
 * Follows what happens to an item between its members, from the home list to the item's screen and
 * back. One test accepts an invitation and checks that the list stops mentioning it. The other has
 * two browsers open on the same item, and its owner deletes it in one of them. Ben must have it
 * open before Mia deletes it, or he would have nothing to lose.
 */
import type { Page } from 'playwright';
import { expect, test } from 'vitest';
import { logIn, openBrowser, refuseHints, Service, seeHome } from './journey.ts';

const homeRow = (page: Page, name: string) => page.locator('#panelItems .x-list-item', { hasText: name });

async function openItem(page: Page, name: string): Promise<void> {
  await homeRow(page, name).click();
  // The heading shows that the item's own screen has come up; its name alone would also be found
  // in the list.
  await page.locator('#panelItem').getByRole('heading', { name }).waitFor();
}

test.each(['phone', 'tablet'] as const)('somebody accepts an invitation (%s)', async (size) => {
  const service = await Service.start();
  const mia = await openBrowser(service, size);
  await logIn(mia, 'mia@example.org');
  await refuseHints(mia);
  expect(await homeRow(mia, 'Workshop tools').innerText()).toContain('You have been invited');

  await openItem(mia, 'Workshop tools');
  await mia.getByRole('button', { name: 'Accept invitation' }).click();
  await mia.locator('#panelItem').getByText('Available').waitFor();
  // `count` answers at once, so it is asked only after "Available" has shown that the invitation
  // is accepted.
  expect(await mia.getByText('Decline invitation').count()).toBe(0);

  await mia.getByRole('button', { name: 'Back' }).click();
  await seeHome(mia);
  expect(await homeRow(mia, 'Workshop tools').innerText()).not.toContain('invited');
});

test('whoever looks at an item learns that its owner has deleted it', async () => {
  const service = await Service.start();
  const [mia, ben] = [await openBrowser(service), await openBrowser(service, 'tablet')];
  await logIn(ben, 'ben@example.org');
  await refuseHints(ben);
  await openItem(ben, 'Camper van');

  await logIn(mia, 'mia@example.org');
  await refuseHints(mia);
  await openItem(mia, 'Camper van');
  await mia.getByRole('button', { name: 'Info' }).click();
  await mia.getByText('Delete item').click();
  await mia.getByText('Yes, delete').click();
  await seeHome(mia);
  await expect.poll(() => homeRow(mia, 'Camper van').count()).toBe(0);
  // The message is meant for others; Mia deleted the item herself and isn't told.
  expect(await mia.getByText('Item removed').count()).toBe(0);

  // A client that comes back to the service asks for news at once.
  await ben.context().setOffline(true);
  await ben.context().setOffline(false);
  await ben.getByText('Item removed').waitFor();
  // Ben's item screen has nothing left to show, so he has to end up on the home list without a tap
  // of his own.
  await seeHome(ben);
  expect(await homeRow(ben, 'Camper van').count()).toBe(0);
});
