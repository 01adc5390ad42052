/*
 * Drives `Draggable` with simulated swipes on a real page and checks its events, offsets, limits,
 * slowed dragging, reverting and animated moves. The thumb starts at page position (20, 300), so a
 * swipe from (40, 320) begins at its centre, and the distance to later points gives the expected
 * offset. Tests of animations poll with `until`, because those moves run on animation frames.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { until } from './testing/until.ts';
import './base.css';
import { Draggable, type Limits } from './draggable.ts';
import { swipe } from './testing/finger.ts';

let track: HTMLElement;
let thumb: HTMLElement;

/** A thumb of 40 px at the left end of a track that is 300 px long and 100 px high. */
beforeEach(() => {
  track = document.createElement('div');
  thumb = document.createElement('div');
  Object.assign(track.style, { position: 'absolute', left: '20px', top: '300px', width: '300px', height: '100px' });
  Object.assign(thumb.style, { width: '40px', height: '40px', background: 'red' });
  track.append(thumb);
  document.body.replaceChildren(track);
});

/**
 * Less the track's 20 px, this is the thumb's place along the track, comparable with `offset.x`.
 */
const left = (): number => Math.round(thumb.getBoundingClientRect().left) - 20;

test('a thumb follows the finger along its way, stays on its track and tells where it is', async () => {
  const events: string[] = [];
  const draggable = Draggable.create(thumb, { direction: 'horizontal', constrain: track });
  for (const name of ['dragstart', 'beforedragend', 'dragend'] as const)
    draggable.addListener(name, () => events.push(name));
  draggable.addListener('offsetchange', (_draggable, { x, y }) => events.push(`${x} ${y}`));
  await swipe([40, 320], [70, 322], [140, 340]);
  // The finger also moves down, but a horizontal draggable keeps y at 0. The event that starts the
  // drag moves the thumb too, hence 30 right after `dragstart`.
  expect(events).toEqual(['dragstart', '30 0', '100 0', 'beforedragend', 'dragend']);
  expect(left()).toBe(100);
  await swipe([140, 320], [380, 320]);
  // The finger asks for 100 + 240 = 340, but a 40 px thumb on a 300 px track stops at 260.
  expect(left()).toBe(260);
});

test('a finger that goes another way is left to what lies around', async () => {
  const draggable = Draggable.create(thumb, { direction: 'horizontal', constrain: track });
  const events: boolean[] = [];
  track.addEventListener('dragstart', (event) => events.push(event.taken));
  // The first step goes 4 px across and 10 px down, so the thumb declines it and the event reaches
  // the track untaken.
  await swipe([40, 320], [44, 330], [44, 360]);
  await swipe([40, 320], [60, 322]);
  expect(events).toEqual([false, true]);
  expect(draggable.offset).toEqual({ x: 20, y: 0 });
});

// Speed falls evenly between 40 and 200 px: at 120 it is (160 - 80) / 160 = 0.5, at 180 it is 20 /
// 160 = 0.125. At 250 it would be 0, so `minValue` holds it at 0.05.
test.each([
  { across: 40, way: 100 },
  { across: 120, way: 50 },
  { across: 180, way: 12.5 },
  { across: 250, way: 5 },
])('with the finger $across px above its start, 100 px move a slowed thumb by $way px', async ({ across, way }) => {
  const draggable = Draggable.create(thumb, {
    direction: 'horizontal',
    constrain: track,
    dragShift: { start: 40, end: 200, minValue: 0.05, maxValue: 1 },
  });
  await swipe([40, 320], [46, 320], [46, 320 - across], [146, 320 - across]);
  // The first 6 px were made at full speed, before the finger went across, so they are taken off.
  expect(draggable.offset.x - 6).toBeCloseTo(way);
});

// A top restriction of 4 also takes 4 from the bottom, 60 - 4 = 56. With `adjustTop` the track's
// page top of 300 is added to the top and taken from the bottom, 60 - 300 = -240.
test.each<[options: Partial<Draggable>, limits: Limits]>([
  [{}, { left: 0, top: 0, right: 260, bottom: 60 }],
  [{ restrict: { top: 4 } }, { left: 0, top: 4, right: 260, bottom: 56 }],
  [{ adjustTop: true }, { left: 0, top: 300, right: 260, bottom: -240 }],
  [{ constrain: window }, { left: -20, top: -300, right: innerWidth - 60, bottom: innerHeight - 340 }],
])('limits with %j', (options, limits) => {
  const draggable = Draggable.create(thumb, { constrain: track, ...options });
  draggable.updateBoundary();
  expect(draggable.offsetBoundary).toEqual(limits);
});

test('what is larger than its container can be moved until its edges show', () => {
  Object.assign(thumb.style, { width: '500px', height: '100px' });
  const draggable = Draggable.create(thumb, { constrain: track });
  draggable.updateBoundary();
  // The thumb sticks out 500 - 300 = 200 px on the right, so it may go that far left and no
  // further right than its start.
  expect(draggable.offsetBoundary).toEqual({ left: -200, top: 0, right: 0, bottom: 0 });
});

test.each([
  [false, 0],
  [true, 100],
])('let go, it goes back where that is wanted (cancelled: %s)', async (cancelRevert, end) => {
  const draggable = Draggable.create(thumb, { constrain: track, revert: true, cancelRevert });
  await swipe([40, 320], [140, 320]);
  await until(() => expect(draggable.offset.x).toBe(end));
  expect(left()).toBe(end);
});

test('an animated move tells its end, also when a finger takes over on the way', async () => {
  const draggable = Draggable.create(thumb, { constrain: track });
  const onEnd = vi.fn();
  draggable.addListener('animationEnd', onEnd);
  draggable.setOffset({ x: 100, y: 0 }, 50);
  await until(() => expect(onEnd).toHaveBeenCalledTimes(1));
  expect(left()).toBe(100);
  // A minute for 10 px keeps this move unfinished when the finger arrives. Taking over ends it and
  // fires the second `animationEnd`; the thumb then goes 10 px on from about 100.
  draggable.setOffset({ x: 110, y: 0 }, 60_000);
  await swipe([140, 320], [150, 320]);
  expect(onEnd).toHaveBeenCalledTimes(2);
  expect(left()).toBeLessThanOrEqual(111);
});
