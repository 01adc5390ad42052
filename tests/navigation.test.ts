/*
 * Walks through the client's screens and checks how they slide, what they keep when they are left,
 * and what they leave behind in memory. A script put in before the page loads wraps
 * Element.animate and collects the moves, and takeMoves hands them over and empties the list.
 * Tests therefore call arrive first, to let a change of screen finish, and then either compare the
 * moves or throw them away before the step that matters.
 */
import type { Page } from 'playwright';
import { expect, test } from 'vitest';
import { closeHint, logIn, openBrowser, refuseHints, Service, SOON } from './journey.ts';

/** Notes which way the screens move: their first and their last place, in widths of the page. */
const watchSlides = (page: Page): Promise<unknown> =>
  page.addInitScript(() => {
    const moves: string[] = [];
    const { animate } = Element.prototype;
    // An ordinary function, because it needs the animated element as its own this, which an arrow
    // function wouldn't get.
    Element.prototype.animate = function (frames, options) {
      // Pixels become page widths, so one expectation fits every width: on a page 400 wide,
      // translate3d(-200px, …) gives -0.5. Frames without such a transform give NaN and aren't
      // noted.
      const [from, to] = (frames as Keyframe[]).map(
        ({ transform }) => Number.parseFloat(/translate3d\((\S+)px/.exec(String(transform))?.[1] ?? 'NaN') / innerWidth,
      );
      if (this.id && !Number.isNaN(from)) moves.push(`${this.id} ${from} ${to}`);
      // The real animation still has to run, since arrive looks for it among the document's
      // animations.
      return animate.call(this, frames, options);
    };
    // splice(0) returns the moves and empties the list in one go, so no move is reported twice.
    Object.assign(window, { takeMoves: () => moves.splice(0) });
  });

const takeMoves = (page: Page): Promise<string[]> =>
  page.evaluate(() => (window as unknown as { takeMoves(): string[] }).takeMoves().sort());

/** The screen has arrived, and nothing lies over the page. */
const arrive = (page: Page, id: string): Promise<void> =>
  expect
    .poll(
      () =>
        page.evaluate((name) => {
          // A screen that doesn't exist yet gives undefined instead of true, so the poll goes on
          // rather than failing on null.
          const screen = document.getElementById(name);
          // Other animations, such as those of a button, don't count: the wait is for cards and
          // the whole container.
          const isMoving = document.getAnimations().some(({ effect }) => {
            const { target } = effect as KeyframeEffect;
            return target?.matches('.x-card, #appContainer');
          });
          return [screen?.checkVisibility(), isMoving, document.querySelectorAll('.x-mask').length];
        }, id),
      SOON,
    )
    .toEqual([true, false, 0]);

test.each(['phone', 'tablet'] as const)('somebody finds his way through the client and back (%s)', async (size) => {
  const service = await Service.start();
  // The watcher goes in through prepare, because an init script has an effect only on pages loaded
  // after it was added.
  const page = await openBrowser(service, size, { prepare: watchSlides });
  const isPhone = size === 'phone';
  // Slides are expected on the phone alone; on the tablet the same steps must give an empty list.
  // The expected moves have to be written in sorted order, as takeMoves sorts them.
  const slides = async (...expected: string[]): Promise<void> =>
    expect(await takeMoves(page)).toEqual(isPhone ? expected : []);
  await logIn(page, 'mia@example.org');
  await refuseHints(page);
  await arrive(page, 'panelItems');
  // Throws away the moves of the log-in, which would otherwise turn up in the first comparison.
  await takeMoves(page);

  await page.locator('#panelItems').getByText('Camper van').click();
  await arrive(page, 'panelItem');
  await slides('panelItem 1 0', 'panelItems 0 -0.5');
  await page.locator('#panelItem').getByText('Expenses').click();
  await arrive(page, 'panelItemCosts');
  await slides('panelItem 0 -1', 'panelItemCosts 1 0');

  // A form with a change isn't left without a question.
  await page.locator('#panelItemCosts .toolbarRight').getByRole('button').click();
  const amount = page.getByPlaceholder('Amount');
  await amount.fill('12');
  const back = page.locator('#panelItemCostsFormInterval').getByRole('button', { name: 'Back' });
  await back.click();
  await page.getByRole('button', { name: 'No', exact: true }).click();
  // After "No" the form is still there with its amount. Whatever moved meanwhile is dropped below,
  // so that the next comparison sees just the way out.
  await arrive(page, 'panelItemCostsFormInterval');
  expect(await amount.inputValue()).toBe('12');
  await takeMoves(page);
  await back.click();
  await page.getByRole('button', { name: 'Yes', exact: true }).click();
  await arrive(page, 'panelItemCosts');
  await slides('panelItemCosts -1 0', 'panelItemCostsFormInterval 0 1');

  // The list is where it was left.
  const window = page.viewportSize()!;
  // At this height the list has to scroll, which the check of its position depends on.
  await page.setViewportSize({ width: window.width, height: 330 });
  const row = page.locator('#panelItemCosts .x-list-item', { hasText: 'Ben Lindner' });
  await row.hover();
  await page.mouse.wheel(0, 1000);
  const getTop = async (): Promise<number> => Math.round((await row.boundingBox())!.y);
  // Waits until the wheel has moved the row; a position read too early would be compared with a
  // later one.
  await expect.poll(getTop, SOON).toBeLessThan(250);
  const top = await getTop();
  await row.click();
  await arrive(page, 'panelItemCostsDetails');
  await page.keyboard.press('Escape');
  await arrive(page, 'panelItemCosts');
  // Exactly the same pixel as before the detail was opened; getTop rounds, so fractions don't
  // matter.
  expect(await getTop()).toBe(top);
  await page.setViewportSize(window);

  await page.keyboard.press('Escape');
  await arrive(page, 'panelItem');
  await takeMoves(page);
  await page.keyboard.press('Escape');
  await closeHint(page);
  if (isPhone) await closeHint(page, 'Shortcuts');
  await arrive(page, 'panelItems');
  await slides('appContainer 0 1', 'panelItems -0.5 0');
  // The focus is back on the row through which the item was opened, so the keyboard can go on from
  // there.
  expect(await page.evaluate(() => document.activeElement?.textContent)).toContain('Camper van');

  const entries = page.locator(isPhone ? '#panelItems .mainToolbar' : '.menuPanel');
  await entries.getByText(isPhone ? 'Settings' : 'Mia Sommer').click();
  await arrive(page, 'panelProfile');
  // Called without moves, this expects none on either size: a change between main entries doesn't
  // slide.
  await slides();
});

test('whoever comes to his items from a detail of another screen is told more about them', async () => {
  const page = await openBrowser(await Service.start(), 'desktop');
  await logIn(page, 'mia@example.org');
  await refuseHints(page);
  await page.locator('.menuList').getByText('Mia Sommer').click();
  await page.getByText('About Korvalta').click();
  await page.getByText('What’s new').waitFor();
  await page.locator('.menuList').getByText('My items').click();
  await closeHint(page);
});

test('a screen whose code can’t be had says so, and comes when it is asked for again', async () => {
  const service = await Service.start();
  const page = await openBrowser(service);
  const button = page.getByRole('button', { name: 'Log in' });
  await button.waitFor();
  // The connection goes after the welcome screen is complete, so what is missing is the code of
  // the next screen.
  await page.context().setOffline(true);
  await button.click();
  await page.getByText('Missing internet connection', { exact: true }).waitFor();
  await page.getByRole('button', { name: 'Cancel' }).click();
  await arrive(page, 'panelWebWelcome');
  // The second try still happens offline and fails as well; the connection comes back before "Try
  // again" is pressed.
  await button.click();
  const retry = page.getByRole('button', { name: 'Try again' });
  await retry.waitFor();
  await page.context().setOffline(false);
  await retry.click();
  await page.getByPlaceholder('E-mail address').waitFor();
  // Not the id from above: panelWebWelcome holds the "Log in" button, panelWelcomeWeb is the
  // screen that it opens.
  await arrive(page, 'panelWelcomeWeb');
});

test('screens that were left take up no room', async () => {
  const service = await Service.start();
  const page = await openBrowser(service, 'phone', { reducedMotion: 'reduce' });
  await logIn(page, 'mia@example.org');
  await refuseHints(page);
  await page.locator('#panelItems').getByText('Camper van').click();
  await arrive(page, 'panelItem');
  await page.keyboard.press('Escape');
  await closeHint(page);
  await closeHint(page, 'Shortcuts');
  // The counts come through the Chrome DevTools Protocol, so this test needs a Chromium browser.
  const session = await page.context().newCDPSession(page);
  await session.send('Performance.enable');
  const count = async (): Promise<number> => {
    // Without a collection first, screens that are merely waiting to be cleared away would be
    // counted as kept.
    await session.send('HeapProfiler.collectGarbage');
    const { metrics } = await session.send('Performance.getMetrics');
    const read = (name: string): number => metrics.find((metric) => metric.name === name)!.value;
    return read('Nodes') + read('JSEventListeners');
  };
  const lookAround = async (times: number): Promise<void> => {
    for (let time = 0; time < times; time++) {
      await page.locator('#panelItems').getByText('Camper van').click();
      await arrive(page, 'panelItem');
      await page.keyboard.press('Escape');
      await arrive(page, 'panelItems');
      for (const [entry, id] of Object.entries({ Settings: 'panelProfile', Items: 'panelItems' })) {
        await page.getByText(entry, { exact: true }).last().click();
        await arrive(page, id);
      }
    }
  };
  // Three rounds before the first count let everything that is built once and then kept come into
  // being, so that it doesn't look like growth.
  await lookAround(3);
  const before = await count();
  await lookAround(8);
  // The last one may still be on its way out.
  await expect.poll(async () => (await count()) - before, SOON).toBeLessThan(20);
});
