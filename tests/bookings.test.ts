/*
 * Follows one booking through several devices: made, read by another member, changed, and deleted
 * while a second device of its owner still has it open. `openBookings` leads a user from the
 * log-in to the list of upcoming bookings, and `row` finds an entry there by its text. The pages'
 * clocks are set to the same half hour, because the times offered for a booking depend on the
 * current one.
 */
import type { Page } from 'playwright';
import { expect, test } from 'vitest';
import { closeHint, logIn, openBrowser, refuseHints, Service } from './journey.ts';

/**
 * `endHints` can be exchanged because somebody who logs in on a further device gets other hints
 * than at the first time.
 */
async function openBookings(page: Page, email: string, endHints = refuseHints): Promise<void> {
  await logIn(page, email);
  await endHints(page);
  await page.locator('#panelItems .x-list-item', { hasText: 'Camper van' }).click();
  await page.locator('#panelItem').getByRole('button', { name: 'Bookings' }).click();
  await page.getByText('Upcoming bookings').click();
}

/** On his next device somebody is told more about the home list. */
async function closeLaterHints(page: Page): Promise<void> {
  await closeHint(page);
  await closeHint(page, 'Shortcuts');
}

/** The next full hour is the same one for everybody, and far enough away. */
const HALF_PAST = new Date().setMinutes(30, 0, 0);
/**
 * Has to run before the page loads, so it is handed to `openBrowser`. If the test starts at 14:47,
 * the pages begin at 14:30 and the next full hour is 15:00, half an hour ahead however long the
 * steps take.
 */
const prepare = (page: Page): Promise<void> => page.clock.install({ time: HALF_PAST });

/**
 * Text is matched in part and without regard to case, so "Picking up" finds the bed as well as the
 * sofa.
 */
const row = (page: Page, hasText: string) => page.locator('#panelShare .x-list-item', { hasText });

test.each(['phone', 'tablet'] as const)('a booking is made, seen by others, changed and deleted (%s)', async (size) => {
  const service = await Service.start();
  const mia = await openBrowser(service, size, { prepare });
  await openBookings(mia, 'mia@example.org');
  await mia.locator('#panelShare').getByRole('button', { name: 'New booking' }).click();
  await mia.getByRole('button', { name: '+10' }).click();
  await mia.getByRole('button', { name: 'Done' }).click();
  // One press on +10 leaves 50 minutes. The 10 minutes that Anna gets below are the rest of the
  // same hour.
  await expect.poll(() => mia.locator('#formShare').innerText()).toContain('50 minutes');
  await mia.getByPlaceholder('Note').fill('Picking up a bed');
  await mia.getByRole('button', { name: 'Create' }).click();
  await row(mia, 'Picking up a bed').waitFor();

  const anna = await openBrowser(service, 'phone', { prepare });
  await openBookings(anna, 'anna@example.org');
  await row(anna, 'Picking up a bed').click();
  await anna.getByText('Only Mia Sommer can change this entry.').waitFor();
  // `isVisible` answers at once, so the sentence about Mia is awaited first; before it the form
  // might not be filled yet.
  expect(await anna.getByRole('button', { name: 'Delete booking' }).isVisible()).toBe(false);
  await anna.locator('#formShare').getByRole('button', { name: 'Back' }).click();

  // What is taken can't be booked again, only what is left of the time.
  await anna.locator('#panelShare').getByRole('button', { name: 'New booking' }).click();
  // Anna accepts the time as it is proposed, which overlaps with Mia's booking. She is then
  // offered the one free piece instead of an error.
  await anna.getByRole('button', { name: 'Done' }).click();
  await anna.getByRole('button', { name: 'Book selected (1)' }).click();
  await anna.getByRole('button', { name: 'Create' }).click();
  await row(anna, '10 minutes').filter({ hasText: 'You' }).waitFor();

  await row(mia, 'Picking up a bed').click();
  const save = mia.getByRole('button', { name: 'Save' });
  // Saving is possible only after something has changed, so a disabled button is expected until
  // the note is edited.
  expect(await save.isDisabled()).toBe(true);
  await mia.getByPlaceholder('Note').fill('Picking up a sofa');
  await save.click();
  // Finding the row by its new note shows that the change has reached the list. Opening it also
  // puts Mia on the form from which she deletes further down.
  await row(mia, 'Picking up a sofa').click();

  // What is deleted on another device can't be saved any more on this one.
  const other = await openBrowser(service, 'phone', { prepare });
  await openBookings(other, 'mia@example.org', closeLaterHints);
  await row(other, 'Picking up a sofa').click();
  // This edit has to be in the form before the deletion, so that the other device tries to save
  // something it doesn't yet know to be gone.
  await other.getByPlaceholder('Note').fill('Too late');
  await mia.getByRole('button', { name: 'Delete booking' }).click();
  await mia.getByRole('button', { name: 'Yes' }).click();
  // Either kind of row proves that the list is on the screen again; `first` is needed as both may
  // match. Only then does a count of 0 mean that the booking is gone.
  await row(mia, 'Upcoming').or(row(mia, 'Available')).first().waitFor();
  await expect.poll(() => row(mia, 'Picking up').count()).toBe(0);
  await other.getByRole('button', { name: 'Save' }).click();
  await other.getByText('This booking has been deleted.').waitFor();
});
