/*
 * Follows notes through their life between two members: written, answered, renamed, deleted, and
 * written to once more by somebody who still has them open. A second test marks text with the
 * mouse in three places where notes and items are shown. openNotes brings a page to the flat's
 * notes, and say needs a note to be open already, which it waits for by its head.
 */
import type { Locator, Page } from 'playwright';
import { expect, test } from 'vitest';
import { logIn, openBrowser, refuseHints, Service } from './journey.ts';

async function openNotes(page: Page, email: string): Promise<void> {
  await logIn(page, email);
  await refuseHints(page);
  await page.locator('#panelItems').getByText('Our flat').click();
  await page.getByRole('button', { name: 'Notes' }).click();
}

const say = async (page: Page, words: string): Promise<void> => {
  await page.locator('.noteHead').waitFor();
  // The page can hold several text boxes; the one for the message is the last.
  await page.getByRole('textbox').last().fill(words);
  await page.getByRole('button', { name: 'Send', exact: true }).click();
};

test('members write a note, talk about it and see it go', async () => {
  const service = await Service.start();
  const [mia, anna] = [await openBrowser(service), await openBrowser(service, 'tablet')];
  await openNotes(mia, 'mia@example.org');
  await mia.getByRole('button', { name: 'New note' }).click();
  // The markup in the title has to come out as plain characters: getByText below looks for the
  // tags as text, and would find nothing if they had become bold type.
  await mia.getByRole('textbox', { name: 'Title' }).fill('Keys & <b>locks</b>');
  await mia.getByRole('button', { name: 'Create' }).click();
  await mia.getByText('Keys & <b>locks</b>').click();
  await say(mia, 'The neighbours have one');

  await openNotes(anna, 'anna@example.org');
  await anna.getByText('The neighbours have one').click();
  await say(anna, 'I have two');
  // A member's own words stand on the right and those of others on the left, so Anna's message is
  // looked for on the right here and on the left in Mia's page.
  await anna.locator('.message-right').getByText('I have two').waitFor();
  // The answer brings what the others have said meanwhile.
  await say(mia, 'That makes three');
  await mia.locator('.message-left').getByText('I have two').waitFor();

  await mia.locator('.toolbarRight').getByRole('button', { name: 'Settings' }).click();
  await mia.getByText('Change note').click();
  await mia.getByRole('textbox', { name: 'Title' }).fill('Keys');
  await mia.getByRole('button', { name: 'Save' }).click();
  // Needs exact, because the old title contains "Keys" too and would pass before the change has
  // arrived.
  await mia.locator('.noteTitle').getByText('Keys', { exact: true }).waitFor();
  await mia.locator('.toolbarRight').getByRole('button', { name: 'Settings' }).click();
  await mia.getByText('Delete note').click();
  await mia.getByText('Yes, delete').click();
  // The other note has to be visible first. In a list that isn't drawn yet, "Keys" would count as
  // hidden and the next line would prove nothing.
  await mia.locator('#panelItemNotes').getByText('Plants').waitFor();
  await mia.locator('#panelItemNotes').getByText('Keys').waitFor({ state: 'hidden' });

  // Whoever still writes to it is told, and keeps his words.
  await say(anna, 'Four with mine');
  await anna.getByRole('alertdialog').getByText('This entry has been deleted.').waitFor();
  expect(await anna.getByRole('textbox').last().inputValue()).toBe('Four with mine');
});

test('who reads a note, its card or what an item is can mark the words with the mouse', async () => {
  const page = await openBrowser(await Service.start(), 'desktop');
  const mark = async (text: Locator): Promise<string> => {
    await text.hover();
    // The place is measured only after the change of screen is over; otherwise the mouse would
    // press where the text was a moment ago.
    await expect.poll(() => page.locator('.x-switching').count()).toBe(0);
    const { x, y, width } = (await text.boundingBox())!;
    // Starts one pixel inside the left edge and ends one inside the right, 8 pixels below the top,
    // so the drag runs along the first line.
    await page.mouse.move(x + 1, y + 8);
    await page.mouse.down();
    // Several steps make the browser report a drag with points in between, not one jump.
    await page.mouse.move(x + width - 1, y + 8, { steps: 3 });
    await page.mouse.up();
    return page.evaluate(() => String(getSelection()));
  };
  await openNotes(page, 'mia@example.org');
  await page.getByRole('button', { name: 'New note' }).click();
  await page.getByRole('textbox', { name: 'Title' }).fill('Gas');
  await page.getByRole('textbox', { name: 'Description' }).fill('Customer 1203 2020');
  await page.getByRole('button', { name: 'Create' }).click();
  await page.getByText('Gas', { exact: true }).click();
  expect(await mark(page.locator('.noteInfo'))).toBe('Customer 1203 2020');
  // Twice: from the note to the list, and from the list to the item.
  await page.getByRole('button', { name: 'Back' }).click();
  await page.getByRole('button', { name: 'Back' }).click();
  await page.locator('#panelItem .itemIcon', { hasText: 'Chat' }).click();
  expect(await mark(page.locator('.cardInfo', { hasText: 'Customer' }))).toBe('Customer 1203 2020');
  await page.getByRole('button', { name: 'Back' }).click();
  await page.locator('#panelItem .itemIcon', { hasText: 'Info' }).click();
  expect(await mark(page.locator('.itemPreviewInfo'))).toContain('Third floor on the left.');
});
