/*
 * Drives `Animation` by a fake clock and reads the reported numbers, or the styles and place of
 * the spotlight on a real mask element. Each move is run past its end before its target is
 * checked.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { Animation } from './animator.ts';
import { pageBox } from './dom.ts';

let mask: HTMLElement;

beforeEach(() => {
  // `performance` has to be faked too: the animation works out its progress from
  // `performance.now()`, not from the number of frames.
  vi.useFakeTimers({
    toFake: ['setTimeout', 'clearTimeout', 'requestAnimationFrame', 'cancelAnimationFrame', 'performance'],
  });
  mask = document.createElement('div');
  // Off the page's corner, so that places on the page and places within the mask differ.
  Object.assign(mask.style, { position: 'fixed', left: '10px', top: '20px', width: '300px', height: '400px' });
  document.body.replaceChildren(mask);
});

afterEach(() => vi.useRealTimers());

test('a number rises to its target, ends on it, and goes on from where it is to a new one', () => {
  const animation = new Animation();
  const values: number[] = [];
  animation.count({ from: 10, to: 20, duration: 200, frame: 50, onFrame: (value) => values.push(value) });
  vi.advanceTimersByTime(100);
  // Values come at 0, 50 and 100 ms: a quarter of the way from 10 to 20 is 12.5, half is 15.
  expect(values).toEqual([10, 12.5, 15]);
  // Goes on from 15. After one frame of 50 ms the last wait is only the 40 ms left, and 99 is
  // reported once.
  animation.retarget({ to: 99, duration: 90 });
  vi.advanceTimersByTime(1000);
  expect(values).toEqual([...values].sort((a, b) => a - b));
  expect(values.at(-1)).toBe(99);
  expect(values.filter((value) => value === 99)).toHaveLength(1);
});

test('a stopped number stays', () => {
  const animation = new Animation();
  const onFrame = vi.fn();
  animation.count({ from: 0, to: 100, duration: 200, onFrame });
  animation.stop();
  vi.advanceTimersByTime(1000);
  // The one call is the starting value, which `count` reports before it returns.
  expect(onFrame).toHaveBeenCalledTimes(1);
});

test('a round spotlight ends on its target and wanders on from there', () => {
  const animation = new Animation(mask);
  const circles = [
    { color: 'rgba(0, 0, 0, 0)', distanceToNextCircle: 5 },
    { color: 'rgba(0, 0, 0, 0.3)', distanceToNextCircle: 0 },
  ];
  animation.moveGradient({ toX: 110, toY: 120, toSize: 40, circles, duration: 100 });
  vi.advanceTimersByTime(200);
  // The page's 110, 120 less the mask's 10, 20 gives 100, 100. The second radius is 40 + 5.
  const spot = 'radial-gradient(circle at 100px 100px, rgba(0, 0, 0, 0) 40px, rgba(0, 0, 0, 0.3) 45px)';
  expect(mask.style.backgroundImage).toBe(spot);
  animation.moveGradient({ toX: 210, toY: 120, toSize: 0, circles, duration: 100, timeingFn: 'easeOutBounce' });
  // The first step is painted at once with no time gone, so the spot hasn't moved yet.
  expect(mask.style.backgroundImage).toBe(spot);
  vi.advanceTimersByTime(200);
  // The soft edge is limited to the size: at 0 the distance of 5 counts as 0 too.
  expect(mask.style.backgroundImage).toContain('200px 100px, rgba(0, 0, 0, 0) 0px, rgba(0, 0, 0, 0.3) 0px');
});

test('a rectangular spotlight glides on when the next message brings another mask', () => {
  const animation = new Animation();
  const hole = (): unknown => pageBox(document.querySelector('.spotlight') as Element);
  document.head.insertAdjacentHTML('beforeend', '<style>.spotlight { position: absolute }</style>');
  animation.moveRectangle({ mask, toLeft: 50, toTop: 60, toWidth: 70, toHeight: 80, duration: 100 });
  vi.advanceTimersByTime(200);
  expect(hole()).toMatchObject({ left: 50, top: 60, width: 70, height: 80 });
  // A shallow copy has no hole in it, so the next move must add one and start it from the
  // remembered place.
  const next = mask.cloneNode() as HTMLElement;
  mask.replaceWith(next);
  next.style.left = '0px';
  animation.moveRectangle({ mask: next, toLeft: 90, toTop: 60, toWidth: 70, toHeight: 80, duration: 100 });
  // Same place on the page although the mask's left edge went from 10 to 0: the hole's own `left`
  // is now 50px, not 40px.
  expect(hole()).toMatchObject({ left: 50, top: 60, width: 70, height: 80 });
  vi.advanceTimersByTime(200);
  expect(hole()).toMatchObject({ left: 90, top: 60, width: 70, height: 80 });
});
