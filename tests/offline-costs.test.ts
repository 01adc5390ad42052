/*
 * Makes sure that costs survive a bad connection, a lost answer or an ended log-in, and are booked
 * exactly once and for the right user. Unsent costs wait in localStorage under QUEUE; the tests
 * fill or watch that entry, and intercept requests to itemCostsData to lose or hold them. What
 * really arrived is read with readVan, straight from the service and not from the screen, so it
 * needs a page that is logged in.
 */
import type { Page, Route } from 'playwright';
import { expect, test } from 'vitest';
import type { SyncEnvelope, SyncObject } from '../src/core/protocol.ts';
import {
  closeHint,
  closeHints,
  logIn,
  openBrowser,
  refuseHints,
  Service,
  SOON,
  seeHome,
  stayLoggedIn,
} from './journey.ts';

const QUEUE = 'vexa.com.app.offlineItems';

/** The van, as the service shows it to whoever is logged in. */
async function readVan(page: Page) {
  const sync = await page.evaluate(async (): Promise<SyncEnvelope> => {
    // The request is made inside the page, so it carries the page's own log-in, and the answer
    // depends on who that is.
    const response = await fetch('/app/1.8/treeData', { method: 'POST', body: new URLSearchParams({ sy_ts: '0' }) });
    return (await response.json()).sync;
  });
  const items = sync.data.find(({ code }) => code === 1)?.object as SyncObject<1>;
  return items.modifiedObjects.find(({ name }) => name === 'Camper van')!;
}

test('a cost that the device has kept arrives once, though the answer is lost and the page left', async () => {
  const service = await Service.start();
  const mia = await openBrowser(service);
  await stayLoggedIn(mia, 'mia@example.org');

  const { itemCode } = await readVan(mia);
  const time = '2026-12-31 18:00:00';
  const cost = { costsCode: -1, valuta: time, value: 41.5, costType: 1, info: 'Ferry', split: 'null' };
  const entry = { action: 'insert', itemCode, ...cost, offlineId: 1, insertId: 'kept', modifyTime: time };
  // While the client is closed: an open one might send it at once.
  await mia.goto(service.outbox);
  await mia.evaluate(
    ([key, kept]) => {
      // The client has left the user's code in storage; the kept cost carries it, which ties it to
      // Mia.
      const userCode = localStorage.getItem('vexa.com.app.uc');
      localStorage.setItem(key, JSON.stringify({ [kept.itemCode]: { costs: [{ ...kept, userCode }] } }));
    },
    [QUEUE, entry] as const,
  );
  let lost = 0;
  await mia.route('**/itemCostsData', async (route) => {
    // The request does reach the service, and only the answer is dropped: the cost is saved there
    // while the client has to take it for unsent.
    await route.fetch();
    lost++;
    await route.abort();
  });
  await mia.goto('/');
  await expect.poll(() => lost, SOON).toBe(1);
  // From here on answers get through. The cost must still be in the queue, and the reload sends it
  // a second time.
  await mia.unroute('**/itemCostsData');
  expect(await mia.evaluate((key) => localStorage.getItem(key), QUEUE)).toContain('Ferry');
  await mia.reload();
  // The key is removed altogether once nothing is waiting, so null means an empty queue.
  await expect.poll(() => mia.evaluate((key) => localStorage.getItem(key), QUEUE), SOON).toBeNull();

  const anna = await openBrowser(service);
  await logIn(anna, 'anna@example.org');
  const { costs } = await readVan(anna);
  // Had the repeated request been booked again, this would be [41.5, 41.5].
  expect(costs?.objectCosts?.filter(({ info }) => info === 'Ferry').map(({ value }) => value)).toEqual([41.5]);
});

/**
 * FERRY and PAYMENT have the same shape, so one test can run with either: enter fills in the form,
 * save names the button that sends it, and isSaved recognises the result among the service's
 * costs.
 */
const FERRY = {
  enter: async (page: Page) => {
    await page.locator('#panelItemCosts').getByRole('button', { name: 'New expense' }).click();
    await page.getByPlaceholder('Amount').fill('41.5');
    await page.getByPlaceholder('Note').fill('Ferry');
  },
  save: 'Create',
  isSaved: ({ info }: { info?: string }) => info === 'Ferry',
};
const PAYMENT = {
  enter: async (page: Page) => {
    await page.getByText('Settle balances').click();
    await page.locator('.floatingList .x-list-item', { hasText: 'You' }).first().click();
  },
  save: 'Enter payment',
  // Number() lets the type count whether it comes as 2 or as "2".
  isSaved: ({ costType }: { costType?: number }) => Number(costType) === 2,
};

test('of two equal expenses, one that came without an answer counts once, and whoever deletes it keeps the other', async () => {
  const service = await Service.start();
  const mia = await openBrowser(service);
  await logIn(mia, 'mia@example.org');
  await refuseHints(mia);
  await mia.locator('#panelItems').getByText('Camper van').click();
  await mia.locator('#panelItem').getByText('Expenses').click();
  const enterFerry = async () => {
    await FERRY.enter(mia);
    await mia.getByRole('button', { name: FERRY.save }).click();
  };
  // Offline, the first expense goes into the queue and the client says so.
  await mia.context().setOffline(true);
  await enterFerry();
  await closeHint(mia, 'Saved for later');
  // Resolves only after the answer has been thrown away, so the second expense is certain to be
  // entered when the first is saved but unconfirmed.
  const lost = new Promise<void>((resolve) => {
    const lose = async (route: Route) => {
      await route.fetch();
      await route.abort();
      resolve();
    };
    // Has to be in place before the connection returns, or the queue could send unnoticed. With
    // times: 1 the next request goes through untouched.
    mia.route('**/itemCostsData', lose, { times: 1 });
  });
  await mia.context().setOffline(false);
  await lost;
  await enterFerry();

  await mia.locator('#panelItemCosts').getByText('Your balance').click();
  const ferries = mia.locator('#panelItemCostsDetails .x-list-item', { hasText: 'Ferry' });
  await ferries.first().waitFor();
  // At once: the queue sends again after a while.
  expect(await ferries.count()).toBe(2);
  await ferries.last().click();
  await mia.getByText('Delete expense').click();
  await mia.getByRole('button', { name: 'Yes' }).click();
  // Deleting one of two equal rows leaves the other, and the queue must then run empty without
  // bringing the deleted one back.
  await expect.poll(() => ferries.count(), SOON).toBe(1);
  await expect.poll(() => mia.evaluate((key) => localStorage.getItem(key), QUEUE), SOON).toBeNull();
  expect((await readVan(mia)).costs?.objectCosts?.filter(FERRY.isSaved)).toHaveLength(1);
});

test.each([
  ['an expense', FERRY],
  ['a payment', PAYMENT],
])(
  '%s that is saved when the log-in has just ended in another tab is sent after the next one',
  async (_name, entry) => {
    const service = await Service.start();
    const ben = await openBrowser(service, 'tablet');
    await stayLoggedIn(ben, 'ben@example.org');
    await refuseHints(ben);
    const countSaved = async () => (await readVan(ben)).costs?.objectCosts?.filter(entry.isSaved).length ?? 0;
    // The van may have such costs from the start, so the test compares with this number instead of
    // expecting one.
    const before = await countSaved();
    await ben.locator('#panelItems').getByText('Camper van').click();
    await ben.locator('#panelItem').getByText('Expenses').click();
    await entry.enter(ben);

    // A page of the same context shares cookies and storage, so logging out there ends Ben's
    // log-in here too, while his form stays open.
    const other = await ben.context().newPage();
    await other.goto('/');
    await seeHome(other);
    await closeHint(other);
    await other.getByText('Log out').click();
    await other.getByRole('button', { name: 'Yes' }).click();
    await other.getByRole('button', { name: 'Sign up' }).waitFor();

    await ben.getByRole('button', { name: entry.save }).click();
    const message = ben.getByRole('alertdialog', { name: 'Logged out' });
    await message.getByText('stay on this device').waitFor();
    await message.getByText('OK').click();
    await stayLoggedIn(ben, 'ben@example.org');
    // Counting works again only now, because readVan needs the new log-in.
    await expect.poll(countSaved, SOON).toBe(before + 1);
  },
);

test('an expense that is on its way when its user logs out is never sent in the name of the next one', async () => {
  const service = await Service.start();
  const page = await openBrowser(service, 'tablet');
  await logIn(page, 'mia@example.org');
  await refuseHints(page);
  await page.locator('#panelItems').getByText('Camper van').click();
  await page.locator('#panelItem').getByText('Expenses').click();
  await FERRY.enter(page);
  // The route is handed to the test and neither continued nor aborted, so the request hangs until
  // the test decides.
  const onItsWay = new Promise<Route>((resolve) => page.route('**/itemCostsData', resolve, { times: 1 }));
  await page.getByRole('button', { name: FERRY.save }).click();
  const request = await onItsWay;
  await page.locator('#panelItemCostsFormInterval').getByRole('button', { name: 'Back' }).click();
  await page.getByRole('button', { name: 'Yes' }).click();

  await page.getByText('Log out').click();
  await page.getByRole('button', { name: 'Yes' }).click();
  await page.getByText('You have unsaved changes').waitFor();
  // The unanswered expense counts as unsaved, hence the extra question before the log-out.
  await page.getByRole('button', { name: 'Log out anyway' }).click();
  await logIn(page, 'ben@example.org');
  // The request fails only when Ben is logged in, so Mia's failure arrives in his session.
  await request.abort();
  await closeHints(page);
  // An offer to try again would let Ben send Mia's expense under his name.
  expect(await page.getByText('Try again').count()).toBe(0);
});
