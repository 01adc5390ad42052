/*
 * Runs transitions on a real element, made anew for each test, and reads back how the browser
 * draws it. Slides are frozen at their start and just before their end, then finished. The other
 * tests cover the wipe's mask, the single call of `after`, and the state held until `finish`.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import './base.css';
import { type Anim, animate } from './animation.ts';
import './transitions.ts';

let el: HTMLElement;

beforeEach(() => {
  el = document.createElement('div');
  // The table counts with these numbers: 200 and 100 are the ways of a slide by the element's own
  // size, 30 and 40 its distance from the page's corner.
  Object.assign(el.style, { position: 'absolute', left: '30px', top: '40px', width: '200px', height: '100px' });
  document.body.replaceChildren(el);
});

/** Where the element stands against its own place. */
function offset(): string {
  const { left, top } = el.getBoundingClientRect();
  return `${Math.round(left) - 30} ${Math.round(top) - 40}`;
}

// With `cover` on the way out or `reveal` on the way in, the element stays put and isn't raised:
// its level is `auto`, which the comparison turns into 0.
test.each<[anim: Anim, out: boolean, from: string, to: string, level: string]>([
  [{ type: 'ux-slide' }, false, '200 0', '0 0', '1'],
  [{ type: 'ux-slide' }, true, '0 0', '-200 0', '1'],
  [{ type: 'ux-slide', direction: 'right' }, false, '-200 0', '0 0', '1'],
  [{ type: 'ux-slide', direction: 'right' }, true, '0 0', '200 0', '1'],
  [{ type: 'ux-slide', direction: 'up' }, false, '0 100', '0 0', '1'],
  [{ type: 'ux-slide', cover: true }, true, '0 0', '0 0', 'auto'],
  [{ type: 'ux-slide', reveal: true }, false, '0 0', '0 0', 'auto'],
  [{ type: 'slideFrom' }, true, '-30 -40', '0 100', '1'],
  [{ type: 'slideFrom', direction: 'up' }, true, '30 40', '0 -100', '1'],
  [{ type: 'slideInOut' }, false, `${innerWidth} 0`, '0 0', '1'],
  [{ type: 'slideInOut', direction: 'up' }, true, '0 0', `0 ${-innerHeight}`, '1'],
])('%j, out: %s, moves from %s to %s on level %s', (anim, out, from, to, level) => {
  const { finish } = animate(el, { duration: 1000, ...anim }, out);
  const [player] = el.getAnimations();
  if (!player) throw new Error('Nothing moves');
  player.pause();
  player.currentTime = 0;
  expect(offset()).toBe(from);
  expect(Number(getComputedStyle(el).zIndex) || 0).toBe(Number(level) || 0);
  // Just short of the 1000 ms, since at the full time the active phase would be over; `offset`
  // rounds the remainder away.
  player.currentTime = 999.999;
  expect(offset()).toBe(to);
  finish();
  expect(offset()).toBe('0 0');
  expect(el.style.zIndex + el.style.overflow).toBe('');
});

test('a picture is wiped in above its neighbours and stands without a mask at the end', async () => {
  el.style.zIndex = '5';
  const { done } = animate(el, { type: 'wipe', duration: 100 });
  const style = getComputedStyle(el);
  // Level 5 is raised by one, and the mask is three times as wide as the 200px element.
  expect([style.zIndex, style.maskSize, style.maskPosition]).toEqual(['6', '600px 100px', '0px 0px']);
  await done;
  expect([style.zIndex, style.maskImage]).toEqual(['5', 'none']);
});

test('a transition tells its end once, also when it is finished early or its element is gone', async () => {
  const after = vi.fn();
  const early = animate(el, { type: 'fade', duration: 60, after });
  early.finish();
  early.finish();
  expect(after).toHaveBeenCalledTimes(1);
  const removed = animate(el, { type: 'fade', duration: 60, after }, true);
  el.remove();
  await removed.done;
  expect(after).toHaveBeenCalledTimes(2);
});

test('what has left stays away until the other side of the switch has come in', async () => {
  const leaving = animate(el, { type: 'fade', duration: 1 }, true);
  // `done` settles once the fade has run, but the element gets its own opacity back only with
  // `finish`.
  await leaving.done;
  expect(getComputedStyle(el).opacity).toBe('0');
  leaving.finish();
  expect(getComputedStyle(el).opacity).toBe('1');
});
