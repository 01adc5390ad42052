import { expect, test } from 'vitest';
import { logIn, openBrowser, refuseHints, Service } from './journey.ts';

test('an administrator invites people to an item, and takes somebody out again', async () => {
  const service = await Service.start();
  const page = await openBrowser(service);
  await logIn(page, 'mia@example.org');
  await refuseHints(page);
  await page.getByText('Camper van').first().click();
  await page.getByText('Info', { exact: true }).click();
  await page.locator('#panelItemPreview').getByText('Members', { exact: true }).click();
  const members = page.locator('#panelViewServerUserInvite');
  await members.getByText('Anna Berger').waitFor();

  await members.getByRole('button', { name: 'Invite people' }).click();
  const chooser = page.locator('#panelSheetServerUser');
  await chooser.getByPlaceholder('E-mail address').fill('tom@example.org');
  await chooser.locator('.x-list-item', { hasText: 'Omar Haddad' }).click();
  await chooser.getByRole('button', { name: 'Invite people (2)' }).click();
  await page.getByRole('button', { name: 'Yes' }).click();
  await chooser.waitFor({ state: 'detached' });
  await members.getByText('Invited').first().waitFor();
  await members.getByText('Omar Haddad').waitFor();
  expect(await (await fetch(`${service.address}/outbox`)).text()).toContain('tom@example.org');

  const omar = await openBrowser(service, 'tablet');
  await logIn(omar, 'omar@example.org');
  await omar.getByText('Camper van').first().waitFor();

  await members.getByText('Omar Haddad').click();
  await page.getByText('Remove person').click();
  await page.getByRole('button', { name: 'Yes, delete' }).click();
  await members.getByText('Omar Haddad').waitFor({ state: 'detached' });
});
