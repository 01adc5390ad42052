/*
 * Presses the browser's real back button, by way of a small extension written to disk for each
 * test, and checks what the app closes in turn. `openWithButton` returns the page together with
 * `pressBack` and `look`; between presses the page is read only through `look` or its address,
 * since other access would count as a tap and change what the button skips. Both tests visit the
 * outbox first, so there is a page before the app to fall back to.
 */
import { mkdirSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { chromium } from 'playwright';
import { expect, onTestFinished, test } from 'vitest';
import { logIn, playTileServer, refuseHints, Service, SIZES, SOON } from './journey.ts';

/**
 * A browser with an extension that presses its back button: as for a user, it passes over what pages add to the history
 * without a tap. `page.goBack()` doesn't.
 */
async function openWithButton(folder: string, size: keyof typeof SIZES) {
  // Extension and browser profile both live in the service's folder. `mkdirSync` throws if the
  // directory exists already, so this can run once for each service.
  const extension = join(folder, 'extension');
  mkdirSync(extension);
  const manifest = { manifest_version: 3, name: 'Back', version: '1', background: { service_worker: 'back.js' } };
  writeFileSync(join(extension, 'manifest.json'), JSON.stringify(manifest));
  writeFileSync(join(extension, 'back.js'), 'globalThis.press = () => chrome.tabs.goBack();');
  // Extensions are loaded only into a persistent context. Playwright starts Chromium with
  // `--disable-extensions`, which therefore has to be taken out of its defaults before the two
  // arguments below can have an effect.
  const context = await chromium.launchPersistentContext(join(folder, 'profile'), {
    ...SIZES[size],
    locale: 'en-GB',
    executablePath: process.env.CHROMIUM_PATH,
    ignoreDefaultArgs: ['--disable-extensions'],
    args: [`--disable-extensions-except=${extension}`, `--load-extension=${extension}`],
  });
  // Registered right after the launch, so that the browser is closed also when one of the steps
  // below fails.
  onTestFinished(() => context.close());
  context.setDefaultTimeout(SOON.timeout);
  await playTileServer(context);
  // The extension's worker may have started before anybody could listen for it, so the list is
  // looked at first and the event awaited only if it is empty.
  const worker = context.serviceWorkers()[0] ?? (await context.waitForEvent('serviceworker'));
  const page = context.pages()[0] ?? (await context.newPage());
  // The raw protocol session lets `look` evaluate without the user gesture that Playwright adds to
  // its own evaluations.
  const session = await context.newCDPSession(page);
  return {
    page,
    pressBack: () => worker.evaluate('press()'),
    /** Everything else that looks into the page counts as a tap. */
    look: async (expression: string) => (await session.send('Runtime.evaluate', { expression })).result.value,
  };
}

test.each(['phone', 'desktop'] as const)('the browser’s back button goes back step by step (%s)', async (size) => {
  const service = await Service.start();
  const { page, pressBack, look } = await openWithButton(service.folder, size);
  // The outbox goes into the history before the app. Reaching it again by its address shows that a
  // press has really left the app.
  await page.goto(service.outbox);
  await page.goto(service.address);
  await logIn(page, 'anna@example.org');
  await refuseHints(page);
  await page.locator('#panelItems .x-list-item', { hasText: 'Camper van' }).click();
  await page.locator('#panelItem').getByText('Expenses').click();
  await page.locator('#panelItemCosts').getByText('Settle balances').click();
  await page.locator('.floatingList').waitFor();

  const steps = ['.floatingList', '#panelItemCosts', '#panelItem'];
  for (const [index] of steps.entries()) {
    await pressBack();
    // The answers are joined to one string because `Runtime.evaluate` hands back a plain value for
    // primitives, but only a reference for an array.
    const isThere = `${JSON.stringify(steps)}.map((name) => document.querySelector(name) !== null).join()`;
    // After the first press the expected string is "false,true,false": the list is closed and the
    // costs are there. After the second it is "false,false,true", and after the third all are
    // false.
    await expect.poll(() => look(isThere), SOON).toBe(steps.map((_, other) => other === index + 1).join());
  }
  // The home list is still there after three presses, so only the fourth may leave the app.
  expect(await look('document.querySelector("#panelItems") !== null')).toBe(true);
  await pressBack();
  await expect.poll(() => page.url(), SOON).toContain('/outbox');

  // Nor does a step that was left by a reload keep anybody.
  await page.goForward();
  await page.getByRole('button', { name: 'Log in' }).click();
  await expect.poll(() => look('history.state?.backStep'), SOON).toBe(1);
  // A reload keeps the history entry and its state, though the screen it belonged to is gone. One
  // press must still reach the outbox.
  await page.reload();
  await page.getByRole('button', { name: 'Log in' }).waitFor();
  await pressBack();
  await expect.poll(() => page.url(), SOON).toContain('/outbox');
});

test('the back button asks about unsaved input and closes the question again, however often', async () => {
  const service = await Service.start();
  const { page, pressBack, look } = await openWithButton(service.folder, 'phone');
  await page.goto(service.outbox);
  await page.goto(service.address);
  await logIn(page, 'anna@example.org');
  await refuseHints(page);
  await page.getByText('Settings', { exact: true }).click();
  await page.getByRole('button', { name: 'Anna Berger' }).click();
  await page.getByPlaceholder('Your name').fill('Anne');

  const isAsked = 'document.body.textContent.includes("Unsaved changes")';
  for (const expected of [true, false, true, false, true, false]) {
    // The browser goes through its history in its own time.
    await expect.poll(() => look('history.state?.backStep > 0'), SOON).toBe(true);
    await pressBack();
    // The presses alternate: the first opens the question, the second closes it, and so on for
    // three rounds.
    await expect.poll(() => look(isAsked), SOON).toBe(expected);
  }
  // The changed name has to survive all six presses, as closing the question discards nothing.
  expect(await page.getByPlaceholder('Your name').inputValue()).toBe('Anne');
});
