/*
 * Takes away the connection, the session, the service or the log-in while somebody is working, and
 * checks that the page recovers or says what is lost. `listen` records which paths were asked and
 * which succeeded, `setHidden` plays a switch of tabs, and `opensAccount` asks the service
 * directly whether a key is still good. Tests about waiting install a fake clock and move it on,
 * so minutes pass at once. Answers are held back or aborted by routes, to fix the order of events
 * that would otherwise be a race.
 */
import type { Page } from 'playwright';
import { expect, test } from 'vitest';
import { closeHint, logIn, openBrowser, refuseHints, Service, SOON, seeHome, stayLoggedIn } from './journey.ts';

const MINUTE = 60_000;

/** The test moves the page's clock on. */
const withClock = { prepare: (page: Page) => page.clock.install() };

/** What the client asks of the service from now on, and how often it was answered with success. */
function listen(page: Page): { asked: string[]; succeeded: string[] } {
  const asked: string[] = [];
  const succeeded: string[] = [];
  // Only answers that arrive after `listen` was called are recorded, so tests call it after the
  // log-in to leave out the requests of the start.
  page.on('response', async (response) => {
    const { pathname } = new URL(response.url());
    if (!pathname.startsWith('/app/')) return;
    // Keeps the last part alone: `/app/1.8/treeData` becomes `treeData`.
    const path = pathname.split('/').at(-1) as string;
    // Noted before the body is read, so a path is in `asked` no later than in `succeeded`. An
    // answer that isn't JSON counts as asked but not as a success.
    asked.push(path);
    const answer = await response.json().catch(() => ({}));
    if (answer.success) succeeded.push(path);
  });
  return { asked, succeeded };
}

/** Another tab is looked at, or this one again. */
function setHidden(page: Page, isHidden: boolean): Promise<void> {
  return page.evaluate((hidden) => {
    // Covers the browser's own value with one on the document. It must stay configurable, because
    // the second call defines it again.
    Object.defineProperty(document, 'hidden', { configurable: true, value: hidden });
    document.dispatchEvent(new Event('visibilitychange'));
  }, isHidden);
}

test('a lost connection is told after five seconds and taken back when it returns', async () => {
  const service = await Service.start();
  const page = await openBrowser(service, 'phone', withClock);
  await logIn(page, 'mia@example.org');
  // The promise is wrapped in an object because a bare one would be awaited on the spot, and the
  // test would stand still until the connection is lost. The listener is in place before anything
  // is switched off.
  const connection = await page.evaluateHandle(() => ({
    lost: new Promise<void>((resolve) => window.addEventListener('offline', () => resolve(), { once: true })),
  }));
  // The last answer arrives when the connection is gone already.
  await page.route('**/userData', async (route) => {
    // The real answer is fetched while there is still a connection, then held until the page has
    // seen the `offline` event. This makes it arrive late without fail.
    const response = await route.fetch();
    await connection.evaluate(({ lost }) => lost);
    await route.fulfill({ response });
  });
  // Set up before `refuseHints`, which causes the request that this waits for.
  const lastAnswer = page.waitForResponse('**/userData');
  await refuseHints(page);
  const message = page.getByRole('alertdialog', { name: 'Missing internet connection' });
  const { succeeded } = listen(page);

  // The clock can only be stopped at a time that isn't over yet, hence one second ahead of the
  // page's present. From here on, time moves only by `runFor`.
  await page.clock.pauseAt((await page.evaluate(() => Date.now())) + 1000);
  await page.context().setOffline(true);
  await (await lastAnswer).finished();
  // 4900 ms is just short of the five seconds, so nothing may be shown. The 200 ms after it make
  // 5100 and bring the message.
  await page.clock.runFor(4900);
  expect(await message.count()).toBe(0);
  await page.clock.runFor(200);
  await message.waitFor();
  await page.clock.resume();
  await page.context().setOffline(false);
  await message.waitFor({ state: 'hidden' });
  // Taking back the message isn't all: the page must also fetch its data again by itself.
  await expect.poll(() => succeeded, SOON).toContain('treeData');
});

test('the picture of an item that is opened without a connection comes as soon as there is one', async () => {
  const service = await Service.start();
  const page = await openBrowser(service, 'tablet');
  await logIn(page, 'mia@example.org');
  const saved = page.waitForResponse('**/userData');
  await refuseHints(page);
  // The refusal of the hints has to be saved before the connection goes, or that failure would mix
  // with what is tested here.
  await (await saved).finished();
  await page.context().setOffline(true);
  await page.locator('#panelItems').getByText('Cargo bike').click();
  const picture = page.locator('#panelItem img[src*="large"]').first();
  // The element exists with its address but shows nothing yet. It must load later without being
  // opened again.
  await picture.waitFor({ state: 'attached' });
  await expect.poll(() => picture.isVisible()).toBe(false);
  await page.context().setOffline(false);
  await picture.waitFor();
  await expect.poll(() => picture.evaluate((image: HTMLImageElement) => image.naturalWidth)).toBeGreaterThan(0);
});

test('a photo can be added to an expense also when an update has taken the files of the page away', async () => {
  const service = await Service.start();
  const page = await openBrowser(service);
  // The signs of buttons come last of what is loaded after the start.
  const loaded = page.waitForResponse('**/statistics.png?*', { timeout: 90_000 });
  await logIn(page, 'mia@example.org');
  await refuseHints(page);
  await page.locator('#panelItems').getByText('Camper van').click();
  await page.locator('#panelItem').getByText('Expenses').click();
  // Only after this last file is the page complete. From the next line on, whatever it would still
  // fetch from the assets fails, so the expense form has to work with what is loaded.
  await loaded;
  await page.route('**/assets/**', (route) => route.abort());
  await page.getByRole('button', { name: 'New expense' }).click();
  await page.getByRole('button', { name: 'Pictures' }).click();
  await page.getByLabel('Add picture').first().waitFor();
});

test('a hidden tab asks for nothing, and brings itself up to date when it is looked at again', async () => {
  const service = await Service.start();
  const page = await openBrowser(service, 'desktop', withClock);
  await logIn(page, 'mia@example.org');
  const { asked, succeeded } = listen(page);
  await setHidden(page, true);
  await page.clock.fastForward(10 * MINUTE);
  // Ten minutes have passed on the page's clock, enough for regular updates to fall due, and none
  // may have been made.
  expect(asked).not.toContain('treeData');
  await setHidden(page, false);
  await expect.poll(() => succeeded, SOON).toContain('treeData');
});

test('a session that the service has lost costs the user nothing', async () => {
  const service = await Service.start();
  const page = await openBrowser(service, 'phone', withClock);
  await stayLoggedIn(page, 'mia@example.org');
  const { asked, succeeded } = listen(page);
  await page.context().clearCookies();
  // Moves on far enough for the next regular request, which then goes out without a session.
  await page.clock.fastForward(MINUTE);
  await expect.poll(() => succeeded, SOON).toContain('treeData');
  // The request without a session fails and is made again after the page has renewed its log-in,
  // so a success needs at least two.
  expect(asked.filter((path) => path === 'treeData').length).toBeGreaterThan(1);
});

/** Whether a log-in's key, wherever somebody has it from, still opens the account. */
async function opensAccount({ address }: Service, aid: string | null): Promise<boolean> {
  // Sent from the test and not from the page, so no cookies go along and the key alone decides. A
  // missing key becomes an empty string.
  const body = new URLSearchParams({ aid: aid ?? '', uid: 'mia@example.org' });
  const response = await fetch(`${address}/app/1.8/treeData`, { method: 'POST', body });
  return (await response.json()).success;
}

test('who logs out while the service is gone is logged out all the same, and for good when it is back', async () => {
  const service = await Service.start();
  const page = await openBrowser(service, 'tablet');
  await stayLoggedIn(page, 'mia@example.org');
  // Something that could not be saved would be told first.
  const saved = page.waitForResponse('**/userData');
  await refuseHints(page);
  await (await saved).finished();
  const aid = await page.evaluate(() => localStorage.getItem('vexa.com.app.aid'));
  // Shows that the key works before the log-out; without this, the false further down would prove
  // nothing.
  expect(await opensAccount(service, aid)).toBe(true);
  await service.stop();
  await page.getByText('Log out').click();
  await page.getByRole('button', { name: 'Yes' }).click();
  await page.getByRole('button', { name: 'Sign up' }).waitFor();
  expect(await page.title()).toBe('Korvalta');
  // With the service gone, the page still has to forget the key on its own side.
  expect(await page.evaluate(() => JSON.stringify(localStorage))).not.toContain(aid);
  await service.restart();
  // The service couldn't be told at the time, so the key is still good when it returns. The client
  // has to deliver the log-out later, hence the poll.
  await expect.poll(() => opensAccount(service, aid), SOON).toBe(false);
  await page.reload();
  await page.getByRole('button', { name: 'Sign up' }).waitFor();
});

test('a log-in that ends in another tab ends here, too, and leaves the one that came after it alone', async () => {
  const service = await Service.start();
  const page = await openBrowser(service, 'tablet');
  await stayLoggedIn(page, 'mia@example.org');
  await refuseHints(page);
  await page.locator('#panelItems').getByText('Camper van').click();
  await page.locator('#panelItem').getByText('Chat').click();
  // Leaves unsent text in two places: a chat that was left again, and a note whose form stays
  // open. Both must turn up in the message at the end.
  await page.getByRole('textbox', { name: 'Message' }).pressSequentially('Who has');
  await page.getByRole('button', { name: 'Back' }).click();
  await page.locator('#panelItem').getByText('Notes').click();
  await page.getByRole('button', { name: 'New note' }).click();
  await page.getByRole('textbox', { name: 'Title' }).pressSequentially('Oil change');

  const other = await page.context().newPage();
  await other.goto('/');
  // The new tab is at home without a log-in of its own, because both tabs share the stored one.
  await seeHome(other);
  await closeHint(other);
  // Behind screens that cover the page, a picture would only hold up the start.
  const pictures = other.locator('.viewPortPicture');
  expect(await pictures.count()).toBe(0);
  await other.getByText('Log out').click();
  await other.getByRole('button', { name: 'Yes' }).click();
  await other.getByRole('button', { name: 'Sign up' }).waitFor();
  await expect.poll(() => pictures.count(), SOON).toBe(1);
  // Anna logs in before the first tab has noticed anything. That tab must not take her log-in for
  // Mia's, nor end it.
  await stayLoggedIn(other, 'anna@example.org');

  // Going away and coming back makes the first tab look at the state of its log-in now.
  await setHidden(page, true);
  await setHidden(page, false);
  const message = page.getByRole('alertdialog', { name: 'Logged out' });
  await message.getByText('Title: Oil change').waitFor();
  await message.getByText('Camper van: Who has').waitFor();
  await message.getByText('OK').click();
  await page.getByRole('button', { name: 'Sign up' }).waitFor();
  // Confirming the message in the first tab has cleared up there; this reload shows that Anna's
  // log-in wasn't cleared with it.
  await other.reload();
  await seeHome(other);
  expect(await other.title()).toContain('Anna');
});

test('the browser asks before a page goes that waits for the answer to an entry, also when its form was left', async () => {
  const service = await Service.start();
  const page = await openBrowser(service);
  await logIn(page, 'mia@example.org');
  await refuseHints(page);
  await page.locator('#panelItems').getByText('Camper van').click();
  await page.locator('#panelItem').getByText('Notes').click();
  await page.getByRole('button', { name: 'New note' }).click();
  await page.getByRole('textbox', { name: 'Title' }).fill('Oil change');
  // True means that the page would ask: a listener has prevented the default and `dispatchEvent`
  // has returned false.
  const asks = () => page.evaluate(() => !window.dispatchEvent(new Event('beforeunload', { cancelable: true })));
  let lose = async (): Promise<void> => {};
  // The handler only stores how to abort and doesn't settle the request, which stays open until
  // `lose` is called. It applies once, so "Try again" reaches the service.
  await page.route('**/itemNotesData', (route) => (lose = () => route.abort()), { times: 1 });
  const sent = page.waitForRequest('**/itemNotesData');
  await page.getByRole('button', { name: 'Create' }).click();
  await sent;
  await page.getByRole('button', { name: 'Back' }).click();
  // Confirms leaving the form while its entry is still under way. The form is gone after this, but
  // the entry isn't, so the page must go on asking.
  await page.getByRole('button', { name: 'Yes' }).click();
  await page.getByRole('button', { name: 'New note' }).waitFor();
  expect(await asks()).toBe(true);
  await lose();
  const again = page.getByRole('button', { name: 'Try again' });
  await again.waitFor();
  // A failed entry is still unsaved, so the page has to ask until the second attempt has been
  // answered.
  expect(await asks()).toBe(true);
  await again.click();
  await page.locator('.x-list-item', { hasText: 'Oil change' }).waitFor();
  await expect.poll(asks, SOON).toBe(false);
});
