/*
 * Tries the notice banner in a browser with finger, mouse and keyboard, and checks where it
 * stands, how it goes away and what returnFn is told: 'show' or 'cancel'. Each test gets a banner
 * of its own, which is already announced, in place and taking clicks when the test begins. Moves
 * and fading take time, so most positions are awaited and not read at once.
 */
import { afterEach, beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import { middle, swipe } from '../base/testing/finger.ts';
import { until } from '../base/testing/until.ts';
import { MapSheet } from '../components/map/map-screens.ts';
import { loadTexts } from '../core/testing/texts.ts';
import { Item } from '../model/item.ts';
import { showScreen } from '../toolkit/testing/screen.ts';
import { InAppNotification } from './notice-banner.ts';

/** Below the title bar, whose buttons can be pressed meanwhile. */
const PLACE = 47 + 8;

let banner: InAppNotification;
const returnFn = vi.fn();
const top = (): number => Math.round(banner.el.getBoundingClientRect().top);
const find = (selector: string): HTMLElement => banner.el.querySelector(selector)!;
/**
 * Asks the page what lies uppermost at the middle of the banner. This is false while the banner
 * lets clicks through to what is below, even if it can be seen.
 */
const takesClicks = (): boolean => banner.el.contains(document.elementFromPoint(...middle(banner.el)));

beforeEach(async () => {
  loadTexts();
  returnFn.mockClear();
  banner = InAppNotification.create();
  // The message is 1000 characters long and the title contains a tag, which the first test needs
  // to check the height and the plain text.
  banner.announce({ title: 'Ben <b>', msg: 'word '.repeat(200), returnFn });
  await until(() => expect([top(), takesClicks()]).toEqual([PLACE, true]));
});
afterEach(() => banner.destroy());

/**
 * The flag alone would not prove that nothing is left on screen; a button has width 0 only when it
 * is no longer laid out.
 */
const isGone = () => until(() => expect([banner.hidden, find('button').offsetWidth]).toEqual([true, 0]));

test('a long message stays a small card, and markup in a name is text', () => {
  expect(find('.noticeTitle').textContent).toBe('Ben <b>');
  expect(banner.el.offsetHeight).toBeLessThan(100);
  expect(find('.noticeClose').offsetWidth).toBeGreaterThanOrEqual(44);
});

test.each([
  ['.noticeText', 'show'],
  ['.noticeClose', 'cancel'],
])('a tap or the Enter key on %s answers "%s" once', async (selector, answer) => {
  await swipe(middle(find(selector)));
  // The second tap comes while the banner is on its way out and must not lead to a second answer.
  await swipe(middle(find(selector)));
  expect(returnFn.mock.calls).toEqual([[answer]]);
  await isGone();
  // The same banner is used again, so having answered once must not keep the next notice from
  // answering.
  banner.announce({ title: 'Anna', returnFn });
  find(selector).focus();
  await userEvent.keyboard('{Enter}');
  expect(returnFn.mock.calls).toEqual([[answer], [answer]]);
});

test('whoever closes it with the mouse goes on typing', async () => {
  const field = document.body.appendChild(document.createElement('input'));
  onTestFinished(() => field.remove());
  // Pressing a button with the mouse would normally take the focus from the field, and the letters
  // typed next would be lost.
  field.focus();
  await userEvent.click(find('.noticeClose'));
  await userEvent.keyboard('the keys');
  await isGone();
  expect([returnFn.mock.calls, field.value]).toEqual([[['cancel']], 'the keys']);
});

test('it is dragged away upwards, never downwards, and a small move leaves it', async () => {
  const [x, y] = middle(banner.el);
  // Downwards even 60 pixels do nothing, and 8 upwards are too few, so the banner returns to 55.
  // The 24 upwards further down close it, so the limit lies somewhere between 8 and 24.
  await swipe([x, y], [x, y + 30], [x, y + 60]);
  await swipe([x, y], [x, y - 4], [x, y - 8]);
  await until(() => expect(top()).toBe(PLACE));
  expect(returnFn).not.toHaveBeenCalled();
  await swipe([x, y], [x, y - 12], [x, y - 24]);
  expect(returnFn.mock.calls).toEqual([['cancel']]);
  await isGone();
});

test('the next one comes as soon as one has gone, and goes by itself after five seconds', async () => {
  const hidden = vi.fn();
  const takesClicksAtOnce = new Promise<boolean>((resolve) => {
    // The next notice is announced from within the hide event, the earliest moment possible. The
    // clock is replaced just before, so that the timer of this notice is a fake one and can be
    // moved by hand.
    hidden.mockImplementationOnce(() => {
      vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
      banner.announce({ title: 'Anna', returnFn });
      resolve(takesClicks());
    });
  });
  banner.addListener('hide', hidden);
  await swipe(middle(find('.noticeClose')));
  expect(await takesClicksAtOnce, 'a click that is on its way goes to what it comes over').toBe(false);
  // The second notice has a title only, so nothing may remain of the long message before it.
  expect(find('.noticeMessage')).toBeNull();
  // At 4999 milliseconds only the first notice has answered; one more makes 5000, and the second
  // answers by itself. Real timers return before isGone, which has to wait for the banner to
  // disappear.
  vi.advanceTimersByTime(4999);
  expect(returnFn).toHaveBeenCalledOnce();
  vi.advanceTimersByTime(1);
  vi.useRealTimers();
  await isGone();
  expect(hidden).toHaveBeenCalledAfter(returnFn);
  expect(returnFn).toHaveBeenCalledTimes(2);
});

test('on the full map, which has no title bar, the cross stays in reach, also while it is large', async () => {
  const item = new Item({ itemCode: 10, name: 'Van' });
  const { el } = showScreen(MapSheet, { itemObject: item, tracking: true });
  const cross = el.querySelector('.mapClose')!;
  // Measures the cross again at each attempt, so it holds for both sizes: the banner begins 8
  // pixels below its lower edge.
  const isBelow = () => until(() => expect(top()).toBe(cross.getBoundingClientRect().bottom + 8));
  await isBelow();
  // Tracking makes the cross larger while the banner is already showing, so the banner has to move
  // down with it.
  item.startTracking(47, 8, 5);
  expect(cross.clientHeight).toBe(96);
  await isBelow();
});
