/*
 * Checks in a real browser how masks cover an element, fade, replace one another and go away. A
 * fresh 200 by 100 px box is the one element on the page before every test, and the helpers read
 * the state back from the DOM and the computed styles. Fades run in real time and are polled with
 * `until`, except where `setTimeout` is faked to step through the removal timers.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { until } from './testing/until.ts';
import './tokens.css';
import './base.css';
import { mask, unmask } from './dom.ts';
import { markup } from './markup.ts';

let box: HTMLElement;

beforeEach(() => {
  box = document.createElement('div');
  Object.assign(box.style, { width: '200px', height: '100px' });
  document.body.replaceChildren(box);
});

afterEach(() => vi.useRealTimers());

const masks = (): string[] => [...box.querySelectorAll('.x-mask')].map((cover) => cover.className);
const opacity = (cover: Element): number => Number(getComputedStyle(cover).opacity);

test('a mask covers its element, shows its message as given and fades in and out', async () => {
  const cover = mask(box, { message: 'Saving <b>', messageCls: 'note', cls: 'ux-mask', zIndex: 7 });
  expect(cover.getBoundingClientRect()).toMatchObject({ width: 200, height: 100 });
  expect(cover.querySelector('.note')?.textContent).toBe('Saving <b>');
  expect(opacity(cover)).toBe(0);
  expect(getComputedStyle(cover).zIndex).toBe('7');
  await until(() => expect(opacity(cover)).toBe(1));
  unmask(box);
  expect(box.className).toBe('');
  await until(() => expect(opacity(cover)).toBeLessThan(1));
  await until(() => expect(masks()).toEqual([]));
});

test('an element has one mask, the newest, and it takes over without a flash', async () => {
  const first = mask(box);
  await until(() => expect(opacity(first)).toBe(1));
  const second = mask(box, { message: markup`<i>Still busy</i>`, transparent: false });
  expect(masks()).toEqual(['x-mask x-mask-gray']);
  // The second cover copies the computed opacity of the first as it replaces it, so it is opaque
  // before its own timer has run.
  expect(opacity(second)).toBe(1);
});

test('the late end of an old mask leaves the new one alone', () => {
  vi.useFakeTimers({ toFake: ['setTimeout'] });
  mask(box);
  // Lets the 1 ms timer start the fade-in; without it `unmask` would remove the cover at once and
  // leave no late timer.
  vi.advanceTimersByTime(1);
  unmask(box);
  const second = mask(box);
  // Goes past the first cover's 600 ms removal, which must not delete the second one's entry.
  vi.advanceTimersByTime(700);
  expect(second.isConnected).toBe(true);
  unmask(box);
  expect(second.isConnected).toBe(true);
  vi.advanceTimersByTime(600);
  expect(masks()).toEqual([]);
});

test('a mask that has not begun to show goes at once', () => {
  mask(box);
  unmask(box);
  expect(masks()).toEqual([]);
});
