/*
 * Goes through the ways in which people come to share an item: picked from a list, typed in as an
 * e-mail address, found by a search, let in after opening a link, or invited from their profile.
 * Besides the administrator's page, most steps are confirmed from a second side: in the browser of
 * the invited person or in the mails that the service has written. addStranger creates an account
 * through the service alone, signUpByLink does the same by hand in a page.
 */
import type { Page } from 'playwright';
import { expect, test } from 'vitest';
import { TestClient } from '../service/testing/client.ts';
import { closeHints, logIn, openBrowser, refuseHints, Service } from './journey.ts';

/** Somebody whom nobody in the household knows. */
async function addStranger(service: Service, name: string): Promise<void> {
  const client = new TestClient(service.address);
  const pw = 'korvalta';
  // The order matters: the code read in the next line exists only after the account was added, and
  // the name belongs to the confirmed account.
  await client.send('account', { action: 'add', email: `${name.toLowerCase()}@example.net`, pw });
  await client.send('account', { action: 'confirm', confirmationCode: await service.readCode(), pw });
  await client.send('userData', { action: 'insert', name });
}

async function search(page: Page, name: string): Promise<void> {
  const field = page.getByPlaceholder('Search').last();
  // Takes the last search field, because a screen underneath may still have one of its own. The
  // search starts with Enter, not while typing.
  await field.fill(name);
  await field.press('Enter');
}

const useDeveloperMode = (page: Page): Promise<unknown> =>
  page.addInitScript(() => {
    // Written by an init script, so the setting is already there when the client starts and reads
    // its configuration.
    localStorage.setItem('vexa.com.app.localConfig', JSON.stringify({ vexa: { dev: true } }));
  });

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
  // Two people: the address that was typed and Omar, who was picked from the list. The number on
  // the button checks that both ways add up.
  await chooser.getByRole('button', { name: 'Invite people (2)' }).click();
  await page.getByRole('button', { name: 'Yes' }).click();
  await chooser.waitFor({ state: 'detached' });
  await members.getByText('Invited').first().waitFor();
  await members.getByText('Omar Haddad').waitFor();
  // Tom was given by address only, so a mail has to go out to him.
  expect(await service.readMails()).toContain('tom@example.org');

  const omar = await openBrowser(service, 'tablet');
  await logIn(omar, 'omar@example.org');
  // Omar finds the van without having to accept anything in this test.
  await omar.getByText('Camper van').first().waitFor();

  await members.getByText('Omar Haddad').click();
  await page.getByText('Remove person').click();
  await page.getByRole('button', { name: 'Yes, delete' }).click();
  // Detached rather than hidden: the row has to be gone from the list.
  await members.getByText('Omar Haddad').waitFor({ state: 'detached' });
});

async function signUpByLink(page: Page, service: Service, name: string): Promise<void> {
  await page.getByRole('button', { name: 'Sign up' }).click();
  await page.getByPlaceholder('E-mail address').fill(`${name.toLowerCase()}@example.net`);
  // Needs exact, since the placeholder "Repeat password" contains the same word and would match as
  // well.
  await page.getByPlaceholder('Password', { exact: true }).fill('korvalta');
  await page.getByPlaceholder('Repeat password').fill('korvalta');
  await page.getByPlaceholder('Repeat password').press('Enter');
  await page.getByPlaceholder('- - -').waitFor();
  // The code is read only when its field is on the screen; earlier, the mail might not have been
  // written.
  await page.getByPlaceholder('- - -').fill(await service.readCode());
  await page.getByRole('button', { name: 'Confirm' }).click();
  await page.getByPlaceholder('Your name').waitFor();
  // Hints may lie over the form and would catch the clicks that follow.
  await closeHints(page);
  await page.getByPlaceholder('Your name').fill(name);
  await page.getByRole('button', { name: 'Next' }).click();
}

test('a stranger is found, written to and invited together with others; another one comes by a link', async () => {
  const service = await Service.start();
  await addStranger(service, 'Leonora');
  const page = await openBrowser(service, 'phone', { prepare: useDeveloperMode });
  await logIn(page, 'mia@example.org');
  await refuseHints(page);

  await page.getByText('Contacts', { exact: true }).click();
  // Part of the name is enough, and capitals don't matter: "leonor" has to find Leonora.
  await search(page, 'leonor');
  await page.locator('#panelViewServerUser').getByText('Leonora').click();
  await page.getByText('Send a message').click();
  await page.getByRole('textbox').last().fill('Would you like to share our van?');
  await page.getByRole('button', { name: 'Send', exact: true }).click();
  await page.getByText('Would you like to share our van?').waitFor();
  // Uses the browser's own history: the first step leads from the chat to the profile, the second
  // back to the contacts.
  await page.goBack();
  await page.getByText('Invite to my items').waitFor();
  await page.goBack();

  await page.getByText('Items', { exact: true }).click();
  await closeHints(page);
  await page.getByText('Camper van').first().click();
  await page.getByText('Info', { exact: true }).click();
  await page.locator('#panelItemPreview').getByText('Members', { exact: true }).click();
  const members = page.locator('#panelViewServerUserInvite');
  await members.getByRole('button', { name: 'Invite people' }).click();
  const chooser = page.locator('#panelSheetServerUser');
  await chooser.getByRole('button', { name: 'Your contacts' }).click();
  await page.getByRole('button', { name: 'Yes' }).click();
  await chooser.getByText('Priya Raman').click();
  await chooser.getByText('Omar Haddad').last().click();
  await search(page, 'leonor');
  // Mia knows her by now, and the service finds her as well: both rows are one person.
  await chooser.getByRole('row', { name: 'Leonora' }).first().click();
  // Only one row was clicked, yet a second selected one must exist; nth(1) counts from zero and so
  // waits for it.
  await chooser.getByRole('row', { name: 'Leonora', selected: true }).nth(1).waitFor();
  await chooser.getByPlaceholder('E-mail address').fill('tom@example.net');

  await chooser.getByText('Invitation link').click();
  // Taken from the text box as it stands, to be opened later in the guest's browser.
  const link = await page.getByRole('textbox', { name: 'Invitation link' }).inputValue();
  await page.getByRole('button', { name: 'OK', exact: true }).click();

  // Priya, Omar, Leonora and the typed address make four. Leonora's two selected rows count once;
  // otherwise it would say five.
  await chooser.getByRole('button', { name: 'Invite people (4)' }).click();
  await page.getByRole('button', { name: 'Yes' }).click();
  await chooser.waitFor({ state: 'detached' });
  // The typed address has no name yet, so its row is recognised by "tom".
  for (const name of ['Leonora', 'Omar Haddad', 'Priya Raman', 'tom']) await members.getByText(name).waitFor();
  const mails = await service.readMails();
  for (const address of ['priya@example.net', 'tom@example.net']) expect(mails).toContain(address);

  const guest = await openBrowser(service, 'tablet', { path: link });
  // Nora has no account, so the link has to outlast the whole sign-up and still end in a request
  // to join.
  await signUpByLink(guest, service, 'Nora');
  await guest.getByText('Request sent').waitFor();
  // The button is looked for within Nora's row, as other rows may have buttons too.
  await members.getByRole('row', { name: 'Nora' }).getByRole('button', { name: 'Add' }).click();
  await members.getByText('Wants to join').waitFor({ state: 'detached' });
  // The guest's page isn't reloaded: it has to notice by itself that she was let in.
  await guest.getByText('Request sent').waitFor({ state: 'detached' });
});

test('from a profile, somebody is invited to three items at once', async () => {
  const service = await Service.start();
  const page = await openBrowser(service);
  await logIn(page, 'anna@example.org');
  await refuseHints(page);
  await page.getByText('Contacts', { exact: true }).click();
  await search(page, 'yuki');
  await page.locator('#panelViewServerUser').getByText('Yuki Tanaka').click();
  await page.getByText('Invite to my items').click();
  const items = page.locator('#panelItemList');
  await items.getByRole('button', { name: 'Send 3 invitations' }).waitFor();
  // The titles are collected while the list is still open, because it is left after sending and
  // Yuki's page is checked against them.
  const names = await items.locator('.ux-standard-list-title').allTextContents();
  await items.getByText('None').click();
  // With nobody's box ticked the button keeps its wording but can't be pressed; "All" makes it
  // usable again.
  await items.getByRole('button', { name: 'Send 3 invitations', disabled: true }).waitFor();
  await items.getByText('All').click();
  await items.getByRole('button', { name: 'Send 3 invitations' }).click();
  await page.getByText('Items that you share with Yuki Tanaka').waitFor();

  const yuki = await openBrowser(service);
  await logIn(yuki, 'yuki@example.org');
  // Each of the three has to show up for Yuki, so one invitation lost among several would be
  // noticed.
  for (const name of names) await yuki.locator('#panelItems').getByText(name).waitFor();
});
