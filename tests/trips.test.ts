/*
 * Records trips in a browser whose position the test moves, and follows them in the driver's own
 * client and in that of another member. Helpers start a trip, move the position step by step and
 * read the distance off the map's button. Progress is judged by that distance and not by the
 * number of steps, as some positions may not count. The interception of the configuration has to
 * be in place before the client starts, since it shortens the intervals that the trips run on.
 */
import type { Page } from 'playwright';
import { expect, test } from 'vitest';
import { logIn, openBrowser, refuseHints, Service, SOON, stayLoggedIn } from './journey.ts';

/** Short steps and pauses, so that a trip of a minute has a line. */
const LIMITS = { positionMinTrashold: 2, trackingPositionInterval: 100, submittingPositionInterval: 300 };
const START = { latitude: 52.5, longitude: 13.4, accuracy: 10 };
/**
 * In degrees, for both directions. At this latitude it is about 11 m to the north and 7 m to the
 * east, so roughly 13 m a step, well above the minimum of 2 in the limits.
 */
const STEP = 0.0001;

/** Somebody whose browser knows where he is. */
async function openOnTheWay(service: Service, size?: 'phone' | 'tablet'): Promise<Page> {
  return openBrowser(service, size, {
    permissions: ['geolocation'],
    geolocation: START,
    prepare: async (page) => {
      await page.addInitScript(() => {
        const { geolocation } = navigator;
        // Bound to its object, because the browser's method throws when it is called without it.
        const read = geolocation.getCurrentPosition.bind(geolocation);
        // A maximum age of 0 forbids a cached position, so each request sees the latest step. The
        // other options of the caller are kept.
        geolocation.getCurrentPosition = (found, failed, options) => read(found, failed, { ...options, maximumAge: 0 });
      });
      await page.route('**/app/appConfig', async (route) => {
        const response = await route.fetch();
        const json = await response.json();
        Object.assign(json.config.config.locationTracking, LIMITS);
        // Half a second between synchronisations lets the other member see changes within the
        // waiting time of a test.
        json.config.config.synchronizeInterval = 500;
        await route.fulfill({ response, json });
      });
    },
  });
}

async function openPosition(page: Page): Promise<void> {
  await page.locator('#panelItems').getByText('Camper van').click();
  await page.locator('#panelItem').getByText('Position').click();
  await page.locator('.positionBlock').waitFor();
}

const trackingRow = (page: Page) => page.locator('.trackingRow');
/**
 * The label begins with 'End (' only while a trip is shown with its distance, which tells it apart
 * from other buttons on the map.
 */
const endButton = (page: Page) => page.locator('.placesMap').getByRole('button', { name: /^End \(/ });

/** How far the trip has come, as the button on the map says. */
async function readDistance(page: Page): Promise<number> {
  // Takes the first number, in kilometres: 'End (0.08 km)' gives 0.08. Without a number the result
  // is NaN, and the loop that drives would stop at once, as comparisons with NaN are false.
  return Number(/[\d.]+/.exec((await endButton(page).textContent()) ?? '')?.[0]);
}

/**
 * Shared by all tests and browsers in this module, so a position is never used twice and the way
 * leads on without a jump back.
 */
let steps = 0;

/** Goes on to the north-east. */
function goOn(page: Page): Promise<void> {
  // Counted from the start and not from the last position: the third step lies 0.0003 degrees away
  // from it.
  const way = ++steps * STEP;
  const { latitude, longitude, accuracy } = START;
  return page.context().setGeolocation({ latitude: latitude + way, longitude: longitude + way, accuracy });
}

async function start(page: Page): Promise<void> {
  // The row leads to the map, where the button for recording is.
  await trackingRow(page).click();
  await page.locator('.placesMap').getByRole('button', { name: 'Record trip' }).click();
  await accept(page);
}

/** Until a position is found: one that is older than a few seconds doesn't count. */
async function accept(page: Page): Promise<void> {
  await page.getByRole('button', { name: 'Yes' }).click();
  // Moves on at each attempt, so that there is a fresh position whenever the client asks for one.
  const isFound = async (): Promise<boolean> => {
    await goOn(page);
    return (await page.locator('.recordPosition').count()) > 0;
  };
  // The interval of a second leaves the client time to take up a position before the next one
  // comes.
  await expect.poll(isFound, { ...SOON, interval: 1000 }).toBe(true);
}

/** Until the client has noticed it. On a busy machine a position may come too late to count. */
async function drive(page: Page, metres: number): Promise<void> {
  const before = await readDistance(page);
  // Metres become kilometres: with 60 m from 0.02 km, the loop runs until the button says 0.08 or
  // more.
  for (let moved = before; moved < before + metres / 1000; moved = await readDistance(page)) {
    await goOn(page);
    const isNoticed = expect.poll(() => readDistance(page), { timeout: 10_000 }).toBeGreaterThan(moved);
    // A step that isn't noticed in time is no failure here; the loop just takes another one.
    await isNoticed.catch(() => {});
  }
}

/** The service carries out the first request of each kind, but its answer is lost. */
async function loseAnswers(page: Page): Promise<Set<string>> {
  const lost = new Set<string>();
  await page.route('**/itemMovementData', async (route) => {
    // The kind of a request is in the 'action' field of its form data.
    const action = new URLSearchParams(route.request().postData() ?? '').get('action') ?? '';
    if (lost.has(action)) return route.continue();
    // Noted before the request is passed on, so a repetition that arrives meanwhile already gets
    // through.
    lost.add(action);
    // The service has done its work when the connection is cut. The client can't know that and has
    // to send the same again.
    await route.fetch();
    return route.abort();
  });
  // The caller gets the set itself and sees later actions appear in it.
  return lost;
}

test('a trip survives lost answers, a reload and an end without a connection, and can be looked at later', async () => {
  const service = await Service.start();
  const mia = await openOnTheWay(service);
  await stayLoggedIn(mia, 'mia@example.org');
  await refuseHints(mia);
  // Has to be set before the trip begins, or the answer to its start would arrive.
  const lost = await loseAnswers(mia);
  await openPosition(mia);
  await start(mia);
  await mia.getByText('No booking yet').waitFor();
  await mia.getByText('Book for 8 h').click();
  await drive(mia, 60);
  // A set keeps the order of insertion, so this also shows that the start was sent before the
  // first update.
  await expect.poll(() => [...lost]).toEqual(['startTracking', 'updateTracking']);

  await mia.reload();
  await mia.getByText('You were recording a trip.').waitFor();
  await accept(mia);
  await openPosition(mia);
  await trackingRow(mia).click();
  await drive(mia, 60);
  // Two drives of 60 m would make 0.12 km, so the bound of 0.08 leaves up to 0.04 km for what the
  // reload costs.
  const distance = await readDistance(mia);
  // What was driven since the service had heard of it last is forgotten.
  expect(distance).toBeGreaterThanOrEqual(0.08);

  // The connection is cut before the end is confirmed, so the trip must end on the client alone.
  await mia.context().setOffline(true);
  await endButton(mia).click();
  await mia.locator('.endOfUse').getByText('End booking').click();
  await mia.locator('.endOfUse').getByText('End', { exact: true }).last().click();
  await expect.poll(() => mia.locator('.recordPosition').count()).toBe(0);
  const message = mia.locator('.ux-floating-overlay', { hasText: 'Missing internet connection' });
  await message.getByText('sent later. The booking still runs').waitFor();
  await message.getByRole('button', { name: 'OK' }).click();
  // From here on the client can send the end that it has kept.
  await mia.context().setOffline(false);
  await mia.locator('.placesMap').getByRole('button', { name: 'Back' }).click();
  await mia.locator('#panelItemPosition .x-list-item', { hasText: 'You' }).click();
  // The trip is found by its length, written with two decimals as in the list; 0.1 becomes '0.10
  // km'.
  await mia.locator('#panelItemMovementDetails .x-list-item', { hasText: `${distance.toFixed(2)} km` }).click();
  await mia.getByRole('button', { name: 'Show on map' }).click();
  await mia.locator('.placesMap .mapLine').waitFor();
  // The first answer to the end was lost as well, and yet the trip was in the list: the repetition
  // has worked.
  expect(lost).toContain('finishTracking');
});

test('others see where the item goes, also when its driver has to log in again, until he logs out', async () => {
  const service = await Service.start();
  const [mia, ben] = [await openOnTheWay(service, 'tablet'), await openOnTheWay(service)];
  for (const [page, email] of [
    [mia, 'mia@example.org'],
    [ben, 'ben@example.org'],
  ] as const) {
    // A plain log-in is used here, because this test needs one that doesn't outlive the page.
    await logIn(page, email);
    await refuseHints(page);
    await openPosition(page);
  }
  await start(mia);
  await mia.getByText('No, thanks').click();
  await drive(mia, 40);
  // Accepts 0.01 to 0.09 km. Ben may see an earlier state of the trip than Mia, so an exact figure
  // can't be expected.
  await trackingRow(ben)
    .getByText(/^Trip running \(0\.0[1-9] km\)/)
    .waitFor();
  await trackingRow(ben).click();
  await ben.locator('.placesMap').getByLabel('Mia Sommer').waitFor();
  const line = ben.locator('.placesMap .mapLine');
  // The path of the line is compared as text: any new point changes it.
  const before = await line.getAttribute('d');
  await drive(mia, 40);
  await expect.poll(() => line.getAttribute('d')).not.toBe(before);

  // The log-in ends with the page, the trip doesn't.
  await mia.reload();
  await logIn(mia, 'mia@example.org');
  await mia.getByText('You were recording a trip.').waitFor();
  await accept(mia);
  await openPosition(mia);
  await trackingRow(mia).click();
  // Read again after the reload, so that only points driven from now on can make the difference.
  const afterReload = await line.getAttribute('d');
  await drive(mia, 40);
  await expect.poll(() => line.getAttribute('d')).not.toBe(afterReload);

  await mia.locator('.placesMap').getByRole('button', { name: 'Back' }).click();
  await mia.getByText('Log out').click();
  // Logging out asks first while a trip is running, because the trip goes with it.
  await mia.getByText('You are recording a trip. If you log out now, it is deleted.').waitFor();
  await mia.getByRole('button', { name: 'Yes' }).click();
  await mia.getByRole('button', { name: 'Sign up' }).waitFor();
  expect(await mia.locator('.recordPosition').count()).toBe(0);
  await ben.locator('.placesMap').getByRole('button', { name: 'Back' }).click();
  // The row offers recording again, so the trip has ended for the others too and not just in Mia's
  // browser.
  await trackingRow(ben).getByText('Record trip').waitFor();
});
