/*
 * Takes a user group through its whole life: it is created, given members and items, found by a
 * member's name, emptied in part and deleted. One chooser serves for adding and for removing, and
 * one view shows members, items and the people of an item, so each locator stands for several
 * stages. A second browser shows that membership really gives access to an item. The views lie one
 * behind the other, and the Back buttons have to be pressed in the matching order.
 */
import { expect, test } from 'vitest';
import { logIn, openBrowser, refuseHints, Service } from './journey.ts';

test('an administrator of the organisation fills a group, finds it by a member, empties and deletes it', async () => {
  const service = await Service.start();
  const page = await openBrowser(service, 'tablet');
  await logIn(page, 'anna@example.org');
  await refuseHints(page);
  await page.getByText('Anna Berger').first().click();
  await page.getByText('User groups').click();
  const groups = page.locator('#panelUserGroups');
  await groups.getByRole('button', { name: 'New group' }).click();
  const form = page.locator('#panelUserGroupForm');
  await form.getByRole('textbox', { name: 'Title' }).fill('Sailors');
  await form.getByRole('button', { name: 'Create' }).click();

  const chooser = page.locator('#panelPopupServerUser');
  const members = page.locator('#panelViewServerUserInvite');
  // The number in the button's label is part of the check: the button is found only if exactly
  // that many are chosen.
  const choose = async (names: string[], button: string): Promise<void> => {
    // Rows of groups and items name people, too.
    for (const name of names) await chooser.getByText(name, { exact: true }).first().click();
    await chooser.getByRole('button', { name: button }).click();
  };
  await form.getByText('Members', { exact: true }).click();
  await members.getByRole('button', { name: 'Invite people' }).click();
  // Somebody whom she has never met
  await chooser.getByPlaceholder('Search').fill('noor');
  await chooser.getByPlaceholder('Search').press('Enter');
  await chooser.getByRole('row', { name: 'Noor Rahimi' }).click();
  // An empty search brings the usual list back. Noor must stay chosen though she was found by
  // searching, which makes three with the two that follow.
  await chooser.getByPlaceholder('Search').fill('');
  await chooser.getByPlaceholder('Search').press('Enter');
  await choose(['Ben Lindner', 'Mia Sommer'], 'Add people (3)');
  await page.getByRole('button', { name: 'Yes' }).click();
  // Waits for all three by name, as they appear only when the service has stored them.
  for (const name of ['Ben Lindner', 'Mia Sommer', 'Noor Rahimi']) await members.getByText(name).waitFor();
  await members.getByRole('button', { name: 'Back' }).click();

  await form.getByText('Items', { exact: true }).click();
  await members.getByRole('button', { name: 'Add item' }).click();
  await choose(['Holiday flat', 'Cargo bike'], 'Add item (2)');
  await page.getByRole('button', { name: 'Yes' }).click();
  await members.getByText('Cargo bike').click();
  // Mia has the item through the group, so she must be among its people.
  await members.getByText('Mia Sommer', { exact: true }).waitFor();
  await members.getByRole('button', { name: 'Back' }).click();
  // Opened only now, after the group has got both its members and its items.
  const noor = await openBrowser(service);
  await logIn(noor, 'noor@example.org');
  await noor.getByText('Cargo bike').waitFor();
  // Two steps back, first from the list to the form and then to the groups.
  await members.getByRole('button', { name: 'Back' }).click();
  await form.getByRole('button', { name: 'Back' }).click();

  await groups.getByPlaceholder('Search').click();
  await groups.getByPlaceholder('Search').fill('noor');
  // The group's title doesn't contain the name, so the highlighted hit comes from a member.
  await groups.locator('.highlight', { hasText: 'Noor' }).click();
  await form.getByText('Members', { exact: true }).click();
  await members.getByRole('button', { name: 'Remove people' }).click();
  await choose(['Noor Rahimi', 'Mia Sommer'], 'Remove people (2)');
  // The warning gives an upper limit, one for each person removed, since they may have the items
  // in another way too.
  await page.getByText('They lose the items that they have only through this group (at most 2)').waitFor();
  await page.locator('.floatingPanelButtons').getByText('Remove people').click();
  await members.getByText('Noor Rahimi').waitFor({ state: 'detached' });
  // Three were added and two removed, so one row is left. The wait above is needed because
  // counting doesn't wait.
  expect(await members.getByRole('row').count()).toBe(1);
  await members.getByRole('button', { name: 'Back' }).click();
  await form.getByRole('button', { name: 'Back' }).click();

  // Nobody in it has this name any more.
  await groups.getByText('Nothing found for ‘noor’').waitFor();
  // The Escape key ends the search, and leads no further back.
  await page.keyboard.press('Escape');
  // The search is over, so the group is listed again although nobody in it matches.
  await groups.getByRole('row', { name: 'Sailors' }).focus();
  // Reaches the deletion by keyboard alone: the arrows move within the row and Enter triggers what
  // they have arrived at.
  for (const key of ['ArrowRight', 'ArrowRight', 'Enter']) await page.keyboard.press(key);
  await page.getByRole('button', { name: 'Yes, delete' }).click();
  await groups.getByText('Sailors').waitFor({ state: 'detached' });
});
