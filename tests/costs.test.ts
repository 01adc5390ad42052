/*
 * Checks in a browser the balance that a member sees while costs are entered, changed, settled and
 * deleted. Expected values are counted from the balance read at the start, so they don't depend on
 * what the demonstration data adds up to. In the first test a second member then pays what is
 * open, while intercepted requests delay, refuse or lose the answers. The second test cuts the
 * connection instead. The balance is read off the screen, so a step first waits for its entry to
 * show up.
 */
import type { Locator, Page, Route } from 'playwright';
import { expect, test } from 'vitest';
import { logIn, openBrowser, refuseHints, Service, SOON } from './journey.ts';

async function openCosts(page: Page, item: string): Promise<void> {
  await page.locator('#panelItems').getByText(item).click();
  await page.locator('#panelItem').getByText('Expenses').click();
  await page.locator('.myBalance').waitFor();
}

/** A balance is below 0 where its arrow points down. */
function readBalance(place: Locator): Promise<number> {
  return place.evaluate((el) => {
    // parseFloat stops at a comma, so "1,234.50" would be read as 1 if the separators stayed in.
    // The sign comes from the arrow alone: with `.negative` inside, the same text gives -1234.5.
    const amount = Number.parseFloat((el.textContent ?? '').replaceAll(',', ''));
    return el.querySelector('.negative') ? -amount : amount;
  });
}

const balance = (page: Page): Promise<number> => readBalance(page.locator('#panelItemCosts .totalBalance'));

/**
 * Without `receiver`, the cost is split as the form proposes. With one, it becomes a payment to
 * that person.
 */
async function enter(page: Page, amount: string, info: string, receiver?: string): Promise<void> {
  await page.locator('#panelItemCosts').getByRole('button', { name: 'New expense' }).click();
  await page.getByPlaceholder('Amount').fill(amount);
  await page.getByPlaceholder('Note').fill(info);
  if (receiver) {
    await page.getByText('For whom?').click();
    const sheet = page.locator('.x-sheet');
    // Tapping "All" and then one name leaves that person as the only one chosen. `exact` matters,
    // as a loose match would also hit any text that merely contains "all".
    await sheet.getByText('All', { exact: true }).click();
    await sheet.getByText(receiver).click();
    await sheet.getByRole('button', { name: 'Done' }).click();
    await page.getByText('Paid to').waitFor();
  }
  await page.getByRole('button', { name: 'Create' }).click();
  // The list shows two decimals, so "30" is awaited as "30.00". A balance that is read after this
  // includes the new cost.
  await page.locator('#panelItemCosts .newestItem', { hasText: Number(amount).toFixed(2) }).waitFor();
}

test('a balance follows at once what is entered, changed, settled and deleted, and the others see the same', async () => {
  const service = await Service.start();
  const mia = await openBrowser(service);
  await logIn(mia, 'mia@example.org');
  await refuseHints(mia);
  await openCosts(mia, 'Sailing boat Luise');
  const before = await balance(mia);
  await enter(mia, '30', 'Sun cream');
  // Mia pays 30 and bears a third herself, so the others owe her 20. The precision of 1 lets the
  // result be off by less than 0.05, which leaves room for rounding.
  expect(await balance(mia)).toBeCloseTo(before + 20, 1);

  await mia.locator('#panelItemCosts .newestItem').click();
  await mia.getByPlaceholder('Amount').fill('60');
  await mia.getByRole('button', { name: 'Save' }).click();
  await mia.locator('#panelItemCosts .newestItem', { hasText: '60.00' }).waitFor();
  // The change replaces the old amount: two thirds of 60 are 40. Had it been added as a second
  // cost, this would be 60 above the start.
  expect(await balance(mia)).toBeCloseTo(before + 40, 1);

  await enter(mia, '5', 'Ice cream', 'Anna Berger');
  // A payment to one person isn't split, so the whole 5 is added to the 40.
  expect(await balance(mia)).toBeCloseTo(before + 45, 1);

  await mia.locator('#panelItemCosts .newestItem').click();
  await mia.getByText('Delete expense').click();
  await mia.getByRole('button', { name: 'Yes' }).click();
  // With the 5 gone, the 60 is the newest entry again; this tells that the deletion has reached
  // the list.
  await mia.locator('#panelItemCosts .newestItem', { hasText: '60.00' }).waitFor();
  const after = await balance(mia);
  expect(after).toBeCloseTo(before + 40, 1);

  const anna = await openBrowser(service, 'tablet');
  await logIn(anna, 'anna@example.org');
  await refuseHints(anna);
  await openCosts(anna, 'Sailing boat Luise');
  const row = anna.locator('#panelItemCosts .x-list-item', { hasText: 'Mia Sommer' });
  expect(await readBalance(row.locator('.balanceChange'))).toBeCloseTo(after, 2);
  const payments = anna.locator('.floatingList');
  const enterPayment = async (): Promise<void> => {
    await anna.locator('#panelItemCosts').getByText('Settle balances').click();
    await payments.locator('.x-list-item', { hasText: 'You' }).first().click();
    await payments.getByRole('button', { name: 'Enter payment' }).click();
  };
  const pay = async (): Promise<void> => {
    await enterPayment();
    await payments.waitFor({ state: 'detached' });
  };
  // Closed while the payment is on its way, the sheet doesn't take it back.
  let refuse = (): void => {};
  // A promise runs its function at once, so `refuse` already lets the held request go on by the
  // time it is called below.
  const refused = new Promise<void>((resolve) => (refuse = resolve));
  const refuseLate = async (route: Route): Promise<void> => {
    await refused;
    await route.fulfill({ json: { success: false } });
  };
  // `times: 1` holds back only the first request; the payments after it pass this route by.
  await anna.route('**/itemCostsData*', refuseLate, { times: 1 });
  await enterPayment();
  await payments.getByRole('button', { name: 'Cancel' }).click();
  // The refusal may go out only after this message, or it could arrive while the sheet is still
  // open and test another case.
  await anna.getByText('still being saved').waitFor();
  refuse();
  await anna.getByRole('alertdialog', { name: 'Sailing boat Luise: Settle balances' }).getByText('€').waitFor();
  await anna.getByRole('button', { name: 'OK', exact: true }).click();

  // The service has the payment, but its answer is lost. Paid again, it counts once.
  const loseAnswer = async (route: Route): Promise<void> => {
    // `fetch` lets the request reach the service, and `abort` then looks like a broken connection
    // to the client.
    await route.fetch();
    await route.abort();
  };
  await anna.route('**/itemCostsData*', loseAnswer, { times: 1 });
  // This route has no `times`, so it fails until the test ends. The zero below therefore can't
  // come from an answer to such a request.
  await anna.route('**/treeData*', (route) => route.abort());
  await pay();
  await anna.getByText('nothing is entered twice').waitFor();
  await anna.getByRole('button', { name: 'OK', exact: true }).click();
  await pay();
  // A payment that counted twice would carry the balance past 0. `toBe` also tells 0 from -0, so a
  // zero whose arrow points down doesn't pass.
  await expect.poll(() => balance(anna)).toBe(0);
});

test('a cost that is entered without a connection counts at once, and is sent later', async () => {
  const service = await Service.start();
  const mia = await openBrowser(service);
  await logIn(mia, 'mia@example.org');
  await refuseHints(mia);
  await openCosts(mia, 'Our flat');
  const before = await balance(mia);
  // The form is there before the connection goes, also on a busy machine.
  await mia.locator('#panelItemCosts').getByRole('button', { name: 'New expense' }).click();
  await mia.getByPlaceholder('Amount').waitFor();
  await mia.locator('#panelItemCostsFormInterval').getByRole('button', { name: 'Back' }).click();
  await mia.locator('#panelItemCosts .myBalance').waitFor();
  // Requests that are still under way would otherwise be cut off together with the connection.
  await mia.waitForLoadState('networkidle');
  await mia.context().setOffline(true);
  await enter(mia, '30', 'Candles');
  expect(await balance(mia)).toBeCloseTo(before + 20, 1);
  await mia.getByText('Saved for later').waitFor();
  await mia.context().setOffline(false);
  // The entry in the local storage holds what waits to be sent; it is gone once the cost has been
  // delivered.
  await expect.poll(() => mia.evaluate(() => localStorage.getItem('vexa.com.app.offlineItems')), SOON).toBeNull();
  // Still 20 and not 40: the cost that was counted offline isn't added again when it is sent.
  expect(await balance(mia)).toBeCloseTo(before + 20, 1);
});
