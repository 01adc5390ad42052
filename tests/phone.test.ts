/*
 * Drives the client in a browser page whose init script puts a FakeDevice in place of a phone. The
 * tests fire device events through a handle to that object and read its list of calls to see what
 * the client asked of it. One test covers push, links and the back button, another follows a link
 * to an item through log-in to the home list, and the last taps a link in a chat. The handle
 * belongs to the loaded page, so it is fetched after openBrowser has returned and serves as long
 * as that page isn't reloaded.
 */
import type { JSHandle, Page } from 'playwright';
import { build, type Rolldown } from 'vite';
import { expect, test } from 'vitest';
import type { SyncEnvelope, SyncObject } from '../src/core/protocol.ts';
import type { FakeDevice } from '../src/core/testing/fake-device.ts';
import { closeHint, closeHints, logIn, openBrowser, refuseHints, Service, SOON, seeHome } from './journey.ts';

/** The client finds a phone, as it does in the phone's app. */
async function usePhone(page: Page): Promise<void> {
  const entry = 'src/core/testing/fake-device.ts';
  const lib = { entry, formats: ['iife' as const], name: 'phones' };
  // Nothing is written to disk, and the project's own Vite config is left out, so the bundle
  // depends on these options alone. A library build gives a list with one output per format, hence
  // the first entry.
  const [bundle] = (await build({ configFile: false, logLevel: 'warn', build: { write: false, lib } })) as [
    Rolldown.RolldownOutput,
  ];
  // The bundle leaves its exports in the global `phones`, so the statement that makes the device
  // has to follow it in the same script.
  const content = `${bundle.output[0].code}; globalThis.vexa = { config: {}, device: new phones.FakeDevice() };`;
  // An init script runs before the page's own scripts, so the client finds `vexa` when it starts.
  // Each load of the page makes a new device with an empty list of calls.
  await page.addInitScript({ content });
}

/**
 * A handle points to the object inside the page instead of copying it out, so events fired through
 * it reach the very device the client uses.
 */
const findPhone = (page: Page): Promise<JSHandle<FakeDevice>> =>
  page.evaluateHandle(() => globalThis.vexa?.device as FakeDevice);

/** How often the client has asked the phone for something. */
const count = (phone: JSHandle<FakeDevice>, name: string): Promise<number> =>
  phone.evaluate(({ calls }, wanted) => calls.filter(([call]) => call === wanted).length, name);

/** The public code of the van, as a link to it holds it. */
async function readPublicCode(page: Page): Promise<string> {
  // The request is made inside the page, so it carries the session cookies of whoever is logged in
  // there. Call this after logIn.
  const sync = await page.evaluate(async (): Promise<SyncEnvelope> => {
    const response = await fetch('/app/1.8/treeData', { method: 'POST', body: new URLSearchParams({ sy_ts: '0' }) });
    return (await response.json()).sync;
  });
  // The answer holds several kinds of objects told apart by `code`, and the items are under 1. The
  // van must be among them, because the result is cast to a string without a check.
  const items = sync.data.find(({ code }) => code === 1)?.object as SyncObject<1>;
  return items.modifiedObjects.find(({ name }) => name === 'Camper van')?.itemCodePublic as string;
}

test('on a phone the client uses its push service, its links and its back button', async () => {
  const service = await Service.start();
  const page = await openBrowser(service, 'phone', { prepare: usePhone });
  const phone = await findPhone(page);
  await logIn(page, 'mia@example.org');
  await refuseHints(page);
  expect(await count(phone, 'hideSplashScreen')).toBe(1);

  // The wait is set up before the token is handed over, as a quick answer would otherwise be gone
  // before anybody listened.
  const registration = page.waitForResponse((response) => response.url().includes('/app/apns'));
  await phone.evaluate((device) => device.registerPush('a-token'));
  expect(await (await registration).json()).toMatchObject({ success: true });

  const url = `${service.address}/?item=${await readPublicCode(page)}`;
  // All three events are fired in one go inside the page, in the order in which an app is left,
  // gets a link and comes back to the front.
  await phone.evaluate((device, link) => {
    device.fireEvent('pause');
    device.fireEvent('universalLink', { url: link });
    device.fireEvent('resume');
  }, url);
  await page.locator('#panelItem').getByRole('heading', { name: 'Camper van' }).waitFor();

  // The first press has the open item to close, so home must show and the item panel must be
  // hidden before the presses that should minimise the app.
  const goBack = (): Promise<unknown> => phone.evaluate((device) => device.fireEvent('backbutton'));
  await goBack();
  await seeHome(page);
  await page.locator('#panelItem').waitFor({ state: 'hidden' });
  // A hint may come up, and is closed first.
  const goBackAndCount = async (): Promise<number> => {
    await goBack();
    return count(phone, 'minimize');
  };
  // Each try of the poll presses the button again, so more than one call may be counted by the
  // time it looks. That is why any number above zero will do.
  await expect.poll(goBackAndCount, SOON).toBeGreaterThan(0);
});

/** Takes the screen away with a finger. */
async function swipeBack(page: Page): Promise<void> {
  // Playwright's touchscreen offers a tap but no drag, so the touches go through the DevTools
  // protocol, which ties this to Chromium.
  const finger = await page.context().newCDPSession(page);
  // Each number is the x of one finger, at a fixed height of 400. Without numbers the list is
  // empty, as the protocol wants it for touchEnd.
  const touch = (type: 'touchStart' | 'touchMove' | 'touchEnd', ...places: number[]) =>
    finger.send('Input.dispatchTouchEvent', { type, touchPoints: places.map((x) => ({ x, y: 400 })) });
  // The finger goes down 5 pixels from the left edge and travels to 180 in three moves, which are
  // sent one after another.
  await touch('touchStart', 5);
  for (const x of [60, 120, 180]) await touch('touchMove', x);
  await touch('touchEnd');
}

// Each row holds the screen size, a label that serves the test's title alone, and the way home
// that is tried.
test.each([
  ['phone', 'the button', (page: Page) => page.getByRole('button', { name: 'Back', exact: true }).click()],
  ['phone', 'a swipe', swipeBack],
  ['tablet', 'the menu', (page: Page) => page.locator('.menuList').getByText('My items').click()],
] as const)('a link to an item explains that, then the home list (%s, left by %s)', async (size, _way, goHome) => {
  const service = await Service.start();
  // This browser is there to read the public code, since the link has to be known before the
  // second one opens on it. The second has its own log-in to do.
  const old = await openBrowser(service);
  await logIn(old, 'mia@example.org');
  const page = await openBrowser(service, size, { path: `/?item=${await readPublicCode(old)}` });
  await page.getByRole('button', { name: 'Log in' }).first().click();
  await page.getByPlaceholder('E-mail address').fill('mia@example.org');
  await page.getByPlaceholder('Password').fill('korvalta');
  await page.getByPlaceholder('Password').press('Enter');
  await closeHint(page, 'everything about the item');
  await closeHints(page);
  await goHome(page);
  await refuseHints(page);
});

test('a link opens outside the app and leaves the client where it is', async () => {
  const service = await Service.start();
  const page = await openBrowser(service, 'phone', { prepare: usePhone });
  const phone = await findPhone(page);
  await logIn(page, 'mia@example.org');
  await refuseHints(page);
  await page.locator('#panelItems').getByText('Camper van').click();
  await page.locator('#panelItem').getByText('Chat').click();
  await page.getByRole('textbox', { name: 'Message' }).fill('The way: https://example.org/way');
  await page.getByRole('button', { name: 'Send', exact: true }).click();
  const link = page.getByRole('link', { name: 'example.org' });
  await link.click();
  // The address must have gone to the phone exactly once. The two checks after it show that the
  // client neither left the chat nor opened a second page.
  await expect.poll(() => count(phone, 'openAddress'), SOON).toBe(1);
  expect(await link.isVisible()).toBe(true);
  expect(page.context().pages()).toHaveLength(1);
});
