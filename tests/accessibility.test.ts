/*
 * Walks through the app in a real browser and runs axe on the screens it reaches. A Walk presses a
 * control, waits for the next screen and notes the violations that last under the selector of that
 * screen. Nothing fails at the first violation: each test compares the collected findings with an
 * empty object at its end, so one run reports them all. The steps build on each other, because a
 * control can be pressed only on a screen that is open at that moment.
 */
import axe, { type AxeResults } from 'axe-core';
import type { Page } from 'playwright';
import { expect, test } from 'vitest';
import { closeHints, logIn, openBrowser, refuseHints, Service } from './journey.ts';

/**
 * The tags choose the rules to run. The one named below is switched on separately, because axe
 * leaves it off by default.
 */
const RULES = {
  runOnly: ['wcag2a', 'wcag2aa', 'wcag21a', 'wcag21aa'],
  // Who talks to the computer says what stands on a control.
  rules: { 'label-content-name-mismatch': { enabled: true } },
};
/** As long as a transition may take on a busy machine. */
const PATIENCE = 10_000;

/** What keeps people from using the page, by rule and element. */
async function findViolations(page: Page): Promise<string[]> {
  // The function runs inside the page, where this module's imports don't exist. It therefore uses
  // the global axe that look has put there, and gets the rules as an argument.
  const { violations } = await page.evaluate<AxeResults, object>(
    (rules) => (globalThis as unknown as { axe: typeof axe }).axe.run(document, rules),
    RULES,
  );
  // One line per element, so a rule broken by three elements gives three. The markup is cut to 200
  // characters to keep a failure readable.
  return violations.flatMap(({ id, nodes }) => nodes.map(({ html }) => `${id}: ${html.slice(0, 200)}`));
}

/** Looks at one screen after another. */
class Walk {
  /**
   * Keyed by the selector given to look. A second look at the same part replaces the entry if it
   * finds something, but a look without findings leaves an earlier entry in place.
   */
  readonly found: Record<string, string[]> = {};

  constructor(readonly page: Page) {}

  /** Waits for a part of the screen. What is wrong only during a transition doesn't count. */
  async look(part: string): Promise<void> {
    // Several elements may match, and a locator that matches more than one would make waitFor
    // fail; the last in the document is taken.
    await this.page.locator(part).last().waitFor();
    // Done at every look, so axe is there even if the page has been loaded anew since.
    await this.page.evaluate(axe.source);
    const end = Date.now() + PATIENCE;
    let violations = await findViolations(this.page);
    // Ends at the first run without violations, so a screen in order costs a single run. One that
    // stays wrong is tested for the full PATIENCE, and the result of the last run is kept.
    while (violations.length > 0 && Date.now() < end) violations = await findViolations(this.page);
    if (violations.length > 0) this.found[part] = violations;
  }

  /** Presses what has this name in one screen, and looks at the next. */
  async open(screen: string, name: string, next: string): Promise<void> {
    // Some controls show their name as text, others, such as icon buttons, carry it only as an
    // accessible name, so both are tried. One control can match both ways, and first keeps click
    // from failing on two matches.
    await this.page
      .locator(screen)
      .getByText(name, { exact: true })
      .or(this.page.locator(screen).getByRole('button', { name, exact: true }))
      .first()
      .click();
    await this.look(next);
  }

  /**
   * Searches within the given screen, because the ones beneath it may have a Back button too. The
   * screen returned to isn't looked at again.
   */
  back(screen: string): Promise<void> {
    return this.page.locator(screen).getByRole('button', { name: 'Back', exact: true }).click();
  }
}

/**
 * Limited to the visible bar, as hidden ones may be in the document too.
 */
const TAB_BAR = '.mainToolbar:visible';

test('the screens of an item and of the tab bar can be used by everybody', async () => {
  const page = await openBrowser(await Service.start());
  const walk = new Walk(page);
  await walk.look('button');
  await logIn(page, 'mia@example.org');
  // The overlay that follows the login is tested itself before refuseHints deals with it.
  await walk.look('.ux-floating-overlay');
  await refuseHints(page);
  await walk.look('#panelItems');

  await walk.open('#panelItems', 'Camper van', '#panelItem');
  await walk.open('#panelItem', 'Chat', '.chatEl');
  // Takes the last Back button of the whole page instead of going through back, which needs the
  // selector of a screen.
  await page.getByRole('button', { name: 'Back', exact: true }).last().click();
  await walk.open('#panelItem', 'Notes', '#panelItemNotes');
  await walk.open('#panelItemNotes', 'New note', '#panelItemNoteForm');
  await walk.back('#panelItemNoteForm');
  await walk.back('#panelItemNotes');
  await walk.open('#panelItem', 'Bookings', '#panelItemBookings');
  await walk.open('#panelItemBookings', 'Upcoming bookings', '#panelShare');
  await walk.open('#panelShare', 'New booking', '.x-picker-slot');
  // The picker's button is looked for in the whole page instead of within #panelShare.
  await walk.open('body', 'Done', '#formShare');
  await walk.back('#formShare');
  await walk.back('#panelShare');
  await walk.back('#panelItemBookings');
  await walk.open('#panelItem', 'Expenses', '#panelItemCosts');
  await walk.open('#panelItemCosts', 'New expense', '#panelItemCostsFormInterval');
  await walk.open('#panelItemCostsFormInterval', 'Repeat', '.x-picker-slot:visible');
  // A plain click, since closing this picker leads back to a form that has already been looked at.
  await page.locator('.x-picker').getByText('Done', { exact: true }).click();
  await walk.back('#panelItemCostsFormInterval');
  await walk.back('#panelItemCosts');
  await walk.open('#panelItem', 'Position', '#panelItemPosition');
  await walk.back('#panelItemPosition');
  await walk.open('#panelItem', 'Info', '#panelItemPreview');
  await walk.open('#panelItemPreview', 'Statistics', '#panelStatistics canvas');
  await walk.back('#panelStatistics');
  await walk.open('#panelItemPreview', 'Members', '#panelViewServerUserInvite');
  await walk.open('#panelViewServerUserInvite', 'Invite people', '#panelSheetServerUser');
  await walk.open('#panelSheetServerUser', 'Cancel', '#panelViewServerUserInvite');
  await walk.back('#panelViewServerUserInvite');
  await walk.back('#panelItemPreview');
  await walk.open('#panelItem', 'Item settings', '#panelItemForm');
  await walk.open('#panelItemForm', 'Bookings', '#panelItemFormBookings');
  // Has to come before the next step, whose selector leaves out disabled options: Checklist can be
  // pressed only once it is enabled.
  await page.getByRole('switch', { name: 'End bookings automatically' }).click();
  await walk.open('#panelItemFormBookings .textFieldOption:not(.x-item-disabled)', 'Checklist', '.checkListEditor');
  await walk.open('.checkListEditor', 'Add', '.ux-floating-overlay textarea');
  await page.locator('.ux-floating-overlay textarea').fill('Close the windows');
  await page.locator('.ux-floating-overlay').getByText('Add', { exact: true }).click();
  // Adding an entry first means that the editor is also tested with a row in it.
  await walk.look('.checkListEditor .x-list-item');
  await page.locator('.buttonCancel:visible').click();
  await walk.back('#panelItemFormBookings');
  await walk.open('#panelItemForm', 'Position and trips', '#panelItemFormLocation .itemLocationMap');
  await walk.back('#panelItemFormLocation');
  await walk.back('#panelItemForm');
  await walk.back('#panelItem');
  await closeHints(page);

  // Asking for a list item makes the look wait until the list has rows; an empty list would leave
  // their markup untested.
  await walk.open(TAB_BAR, 'Search', '#panelSearch .x-list-item');
  await walk.open(TAB_BAR, 'Contacts', '#panelViewServerUser .x-list-item');
  await walk.open('#panelViewServerUser', 'Ben Lindner', '#panelSearchUserProfile');
  await walk.back('#panelSearchUserProfile');
  await walk.open(TAB_BAR, 'Chat', '#panelMessagesList');
  await walk.open(TAB_BAR, 'Settings', '#panelProfile');
  await walk.open('#panelProfile', 'Promotions', '#panelPromotionList');
  await walk.open('#panelPromotionList', 'New promotion', '#panelPromotion');
  // On failure the difference shows each screen's selector with its violations.
  expect(walk.found).toEqual({});
});

test('so can those for whoever looks after the organisation or the service', async () => {
  const service = await Service.start();
  // Both walks of this test share one service but have a browser page each, so the two logins
  // don't get in each other's way.
  const anna = new Walk(await openBrowser(service, 'tablet'));
  await logIn(anna.page, 'anna@example.org');
  await refuseHints(anna.page);
  await anna.look('#panelItems');
  await anna.page.getByText('Anna Berger').first().click();
  await anna.open('#panelProfile', 'User groups', '#panelUserGroups');
  await anna.open('#panelUserGroups', 'New group', '#panelUserGroupForm');

  const omar = new Walk(await openBrowser(service, 'tablet'));
  await logIn(omar.page, 'omar@example.org');
  await refuseHints(omar.page);
  await omar.open('body', 'SuperUser Panel', '#panelSuperUser canvas');
  // Each screen is left by Back, because the next name is pressed on #panelSuperUser again.
  for (const [name, screen] of [
    ['Device Debug', '#panelDebug'],
    ['App Statistics', '#panelAppStatistics'],
    ['Korvalta Overview', '#panelKorvaltaOverview'],
    ['Errors', '#panelErrorStatistics'],
    ['User Activity', '#panelUserActivity'],
    ['Item Activity', '#panelItemActivity'],
    ['Linking', '#panelLinking'],
    ['Items to approve', '#panelItemApproval'],
  ] as const) {
    await omar.open('#panelSuperUser', name, screen);
    await omar.back(screen);
  }
  // Stands outside the loop, as it is recognised by its slider instead of a panel's id and nothing
  // follows that would need the way back.
  await omar.open('#panelSuperUser', 'App Locations', '.daySlider');
  // Compared together, so findings of the first walk don't hide those of the second.
  expect([anna.found, omar.found]).toEqual([{}, {}]);
});
