/*
 * Starts the client under different conditions and checks where it ends up: on the landing page,
 * at home, or at a message that says why it can't go on. Most conditions are set before the page's
 * own scripts run, through routes, init scripts or a fake clock given to the prepare step. Others
 * are made by changing the storage or cookies of a user who is logged in and then reloading. The
 * small helpers at the top are shared by the tests and look things up anew at each call, so they
 * also hold after a reload.
 */
import type { Page } from 'playwright';
import { expect, test } from 'vitest';
import { logIn, openBrowser, Service, SOON, seeHome, stayLoggedIn } from './journey.ts';

const QUEUE = 'vexa.com.app.offlineItems';
const TRIP = 'vexa.com.app.itemTracking';

const ring = (page: Page) => page.getByRole('progressbar');
const landing = (page: Page) => page.getByRole('button', { name: 'Sign up' });
const notice = (page: Page) => page.getByRole('heading', { name: 'Missing internet connection' });
/**
 * The key is handed over as an argument because the function runs in the browser, where variables
 * of the test don't exist.
 */
const read = (page: Page, key: string) => page.evaluate((name) => localStorage.getItem(name), key);

/** On a phone the page lies in the app, while the service can be out of reach. */
const cutOff = (page: Page) => page.route('**/app/**', (route) => route.abort());

/** What the user has entered and not sent yet, and a trip that is being recorded. */
async function leaveWork(page: Page): Promise<void> {
  // Needs a user who is logged in, as the entry takes its user code from the storage.
  await page.evaluate(
    ([queue, trip]) => {
      const userCode = localStorage.getItem('vexa.com.app.uc');
      const cost = { action: 'insert', itemCode: 999_999, offlineId: 1, insertId: 'kept', userCode, info: 'Ferry' };
      // The outer key equals the item code of the entry: the queue is grouped by item.
      localStorage.setItem(queue, JSON.stringify({ 999999: { costs: [cost] } }));
      localStorage.setItem(trip, 'a trip');
    },
    [QUEUE, TRIP] as const,
  );
}

test('a fresh browser shows the ring, then the landing page; its pictures are those of this version', async () => {
  const service = await Service.start();
  // The empty function is only a start value. A promise runs its executor at once, so the real one
  // is in place before the browser opens.
  let answer = (): void => {};
  const asked = new Promise<void>((resolve) => {
    answer = resolve;
  });
  const page = await openBrowser(service, 'tablet', {
    prepare: (fresh) =>
      fresh.route('**/app/appConfig', async (route) => {
        // The configuration is held back until the test has seen the ring move; otherwise the
        // start could be over before anybody looks.
        await asked;
        await route.continue();
      }),
  });
  await ring(page).waitFor();
  // Any digit but zero will do: '0' doesn't match, '10' does.
  await expect.poll(() => ring(page).getAttribute('aria-valuenow'), SOON).toMatch(/[1-9]/);
  answer();
  await landing(page).waitFor();
  expect(await ring(page).isVisible()).toBe(false);
  // Keeps what follows '/images/' in an address and drops other resources, as flatMap removes the
  // empty list. An address ending in '/images/a.png?0123abcd' gives 'a.png?0123abcd'.
  const pictures = () =>
    page.evaluate(() =>
      performance.getEntriesByType('resource').flatMap(({ name }) => name.split('/images/')[1] ?? []),
    );
  // The eight hexadecimal digits after the question mark are what ties a picture to a version.
  await expect.poll(pictures, SOON).toContainEqual(expect.stringMatching(/^korvalta_bg_.+\?[0-9a-f]{8}$/));
});

test('a silent or garbled service ends no log-in and costs nothing, and the start goes on when it is back', async () => {
  const service = await Service.start();
  const page = await openBrowser(service);
  await stayLoggedIn(page, 'mia@example.org');
  await leaveWork(page);

  // Set only after the log-in and the stored work, which need the service to answer.
  await cutOff(page);
  await page.reload();
  await notice(page).waitFor();
  // Somebody else answers in its place, as in a hotel's network.
  await page.route('**/app/**', (route) =>
    route.fulfill({ contentType: 'text/html', body: '<h1>Welcome, guest</h1>' }),
  );
  // Of two routes with the same pattern Playwright asks the newer one first, so this attempt gets
  // the foreign page and not the aborted request.
  await page.getByRole('button', { name: 'Try again' }).click();
  await page.getByRole('heading', { name: 'Sorry' }).waitFor();
  // A successful answer with the wrong content must not be taken for a refusal: the credential,
  // the queue and the trip all have to be there still.
  expect(await read(page, 'vexa.com.app.aid')).toBeTruthy();
  expect(await read(page, QUEUE)).toContain('Ferry');
  expect(await read(page, TRIP)).toBe('a trip');

  // Removes both handlers of this pattern at once, the aborting one included. No button is pressed
  // afterwards, so the client has to try again by itself.
  await page.unroute('**/app/**');
  await seeHome(page);
});

test('a service that takes the request and says nothing is reported as well', async () => {
  const service = await Service.start();
  let isSilent = true;
  const page = await openBrowser(service, 'phone', {
    prepare: async (fresh) => {
      // The clock has to be replaced before the page sets its timers, or moving it on would not
      // fire them.
      await fresh.clock.install();
      // A handler that neither answers nor continues leaves the request pending, which is how
      // silence differs from a lost connection.
      await fresh.route('**/app/appConfig', (route) => (isSilent ? undefined : route.continue()));
    },
  });
  await ring(page).waitFor();
  // Fires the timers of 25 seconds without waiting for them in real time.
  await page.clock.runFor(25_000);
  await notice(page).waitFor();
  isSilent = false;
  await page.getByRole('button', { name: 'Try again' }).click();
  // The new attempt may hang on timers too, so the clock is moved on once more.
  await page.clock.runFor(5000);
  await landing(page).waitFor();
});

test('a log-in that the service no longer accepts leads to the landing page; what was not sent waits', async () => {
  const service = await Service.start();
  const page = await openBrowser(service);
  await stayLoggedIn(page, 'mia@example.org');
  await leaveWork(page);
  // Cookies and the stored credential are both spoiled, so that neither can carry the log-in over
  // the reload.
  await page.context().clearCookies();
  await page.evaluate(() => localStorage.setItem('vexa.com.app.aid', 'another'));
  await page.reload();
  await landing(page).waitFor();
  expect(await read(page, 'vexa.com.app.status')).toBe('0');
  // The rejected credential is gone while the queue stays, so clearing up after a refusal must not
  // empty the whole storage.
  expect(await read(page, 'vexa.com.app.aid')).toBeNull();
  expect(await read(page, QUEUE)).toContain('Ferry');
  await logIn(page, 'mia@example.org');
});

test('a German browser gets German texts and dates', async () => {
  const service = await Service.start();
  const page = await openBrowser(service, 'phone', { locale: 'de-DE', timezoneId: 'Europe/Berlin' });
  await page.getByRole('button', { name: 'Anmelden' }).click();
  await page.getByPlaceholder('E-Mail-Adresse').fill('mia@example.org');
  await page.getByPlaceholder('Passwort').fill('korvalta');
  await page.keyboard.press('Enter');
  const home = page.locator('#panelItems');
  await home.getByText('Meine Objekte').waitFor();
  expect(await page.evaluate(() => document.documentElement.lang)).toBe('de');
  // Day and month with a dot between them, such as '3.12' or '24.12.'. Polled, because the texts
  // can be there before the dates.
  await expect.poll(() => home.innerText(), SOON).toMatch(/\b\d{1,2}\.\d{1,2}\b/);
});

test('an outdated client is told so and goes no further', async () => {
  const service = await Service.start();
  const page = await openBrowser(service, 'phone', {
    prepare: (fresh) =>
      fresh.addInitScript(() => {
        // Runs before the scripts of the page, so the client finds this version already set when
        // it starts.
        globalThis.vexa = { config: { clientVersion: '1.0' } };
      }),
  });
  await page.getByText('This version of Korvalta no longer works.').waitFor();
  await page.getByRole('button', { name: 'Download' }).waitFor();
  // Counting doesn't wait, so it comes after the download button, when the client has settled on
  // its message.
  expect(await landing(page).count()).toBe(0);
});

test('without storage the client says what it needs, and asks the service for nothing', async () => {
  const service = await Service.start();
  const asked: string[] = [];
  const page = await openBrowser(service, 'phone', {
    prepare: async (fresh) => {
      // Registered before the init script, so that no request of the start is missed.
      fresh.on('request', (request) => asked.push(new URL(request.url()).pathname));
      await fresh.addInitScript(() => {
        // A getter that throws imitates a browser that forbids storage: even touching the property
        // fails, not just reading or writing a key.
        Object.defineProperty(window, 'localStorage', {
          get() {
            throw new DOMException('denied', 'SecurityError');
          },
        });
      });
    },
  });
  await page.getByText('Your system does not allow to use HTML5 LocalStorage.').waitFor();
  await page.getByRole('button', { name: 'Contact us' }).waitFor();
  // Only paths below '/app/' count, since the page itself and its files have to be loaded in any
  // case.
  expect(asked.filter((path) => path.startsWith('/app/'))).toEqual([]);
});

test('with a full storage the client starts and lets its user in', async () => {
  const service = await Service.start();
  const fill = (): void => {
    // Halving the size fills the storage to within a few characters. With room for 5,000,000
    // characters, 8,388,608 fails, 4,194,304 fits, the next two sizes fail and 524,288 fits, and
    // so on down to 1. The size is part of the key, so no filling replaces another.
    for (let size = 2 ** 23; size >= 1; size /= 2) {
      try {
        localStorage.setItem(`filling ${size}`, 'x'.repeat(size));
      } catch {
        // Half of it may still fit.
      }
    }
  };
  // The function is sent to the browser as text, which works because it uses nothing from outside
  // itself.
  const page = await openBrowser(service, 'phone', { prepare: (fresh) => fresh.addInitScript(fill) });
  await logIn(page, 'mia@example.org');
  await seeHome(page);
});

test('a developer holds the start and chooses how the client runs', async () => {
  const service = await Service.start();
  const page = await openBrowser(service, 'phone', {
    prepare: (fresh) =>
      fresh.addInitScript(() => {
        globalThis.vexa = { config: { holdOnStartup: true } };
      }),
  });
  await page.getByText('Log Level').click();
  // The ring must be absent while the start is held; the button below is what lets it go on.
  expect(await ring(page).count()).toBe(0);
  await page.getByRole('button', { name: 'Start Korvalta' }).click();
  await landing(page).waitFor();
  const stored = JSON.parse((await read(page, 'vexa.com.app.localConfig')) as string);
  // Further settings may be stored next to these three without failing the test.
  expect(stored.vexa).toMatchObject({ holdOnStartup: true, debug: 0, dev: false });
});

test('the landing page needs little: 150 kB of script in a few files', async () => {
  const service = await Service.start();
  const page = await openBrowser(service);
  await landing(page).waitFor();
  const html = await (await fetch(service.address)).text();
  // Made into full addresses, because the browser lists its resources under full addresses and the
  // filter below compares them as they are.
  const files = [...html.matchAll(/\/assets\/[^"]+\.js/g)].map(([path]) => service.address + path);
  const sizes = await page.evaluate((needed) => {
    const loaded = performance.getEntriesByType('resource') as PerformanceResourceTiming[];
    // Counts a script only if the HTML names it and the browser has loaded it. The encoded size is
    // the one before decompression, so the limit applies to compressed files.
    return loaded.filter(({ name }) => needed.includes(name)).map(({ encodedBodySize }) => encodedBodySize);
  }, files);
  // An empty list would add up to 0 and pass the limit on size.
  expect(sizes.length).toBeGreaterThan(0);
  // One module that awaits something while it loads is enough to break the start into dozens of files.
  expect(sizes.length).toBeLessThan(10);
  expect(sizes.reduce((sum, size) => sum + size, 0)).toBeLessThan(150_000);
});
