/*
 * Checks the arithmetic of drags, glides, bounces and the indicator's thumb with times that are
 * passed in, so no real clock or frame is needed. A motion comes from `release`, and `play` takes
 * it through `advance` one time after another, handing the motion that each step returns to the
 * next.
 */
import { describe, expect, it } from 'vitest';
import { thumbExtent } from './scroll-indicator.ts';
import { advance, DragMeter, type Motion, release, restrict } from './scroll-physics.ts';

/**
 * Speeds here are pixels per 20 ms, and friction 0.5 leaves 95 % of the speed after each such
 * unit.
 */
const physics = { acceleration: 20, friction: 0.5, springTension: 0.3, minVelocityForAnimation: 1 };
/**
 * Offsets are negated scroll positions: 0 is the start of the content, -1000 its end.
 */
const range = { min: -1000, max: 0 };

/** Where an axis is at each of these times, as it is drawn then. */
function play(start: Motion | undefined, times: number[], bounces = true): { offsets: number[]; motion?: Motion } {
  let motion = start;
  let offset = start?.startOffset ?? 0;
  const offsets = times.map((time) => {
    if (motion) {
      const step = advance(motion, time, range, bounces, physics);
      motion = step.motion;
      // A step without an offset means that the glide ended where it was last drawn, so that
      // offset is kept and repeated for the times that follow.
      offset = step.offset ?? offset;
    }
    return offset;
  });
  return { offsets, motion };
}

/**
 * Begins one step after 0 and doesn't go past `until`: 400 gives 25 times up to 400, while 3000
 * ends at 2992.
 */
const frames = (until: number, every = 16): number[] =>
  Array.from({ length: Math.floor(until / every) }, (_, index) => (index + 1) * every);

describe('the speed that a drag ends with', () => {
  const drag = (...moves: [offset: number, time: number][]): DragMeter => {
    const meter = new DragMeter();
    meter.begin({ x: 0, y: 0 }, 0);
    for (const [y, time] of moves) meter.move({ x: 0, y }, time);
    return meter;
  };

  // After the moves come the time of letting go and the speed per 20 ms. In the second row the
  // sample at 0 ms is dropped once the one at 400 ms is 100 ms old. That leaves 100 pixels in 5
  // units, so 20; measured from the start it would be 4.
  it.each<[string, [number, number][], number, number]>([
    ['a flick counts as 40 ms at least', [[10, 5]], 5, 5],
    [
      'only the last part counts',
      [
        [0, 400],
        [50, 450],
        [100, 500],
      ],
      500,
      20,
    ],
    [
      'a finger that turned round throws the other way',
      [
        [200, 100],
        [150, 150],
        [100, 200],
      ],
      200,
      -20,
    ],
    ['a finger that rests throws nothing', [[100, 50]], 160, 0],
  ])('%s', (_name, moves, time, velocity) => {
    expect(drag(...moves).getVelocity(time, physics).y).toBeCloseTo(velocity);
  });
});

describe('content that is let go', () => {
  it('glides as far as its speed and the friction say, and comes to rest', () => {
    const { offsets, motion } = play(release(0, -30, 0, range, true, physics), frames(3000));
    expect(motion).toBeUndefined();
    // Friction takes 5 % of the speed every 20 ms; the last pixel per 20 ms is not waited for.
    expect(Math.round(offsets.at(-1) as number)).toBe(Math.round(29 / Math.log(0.95)));
  });

  it('takes the same way when frames are late', () => {
    const glide = release(-900, -40, 0, range, true, physics);
    const smooth = play(glide, frames(400));
    // The glide reaches the edge after about 53.5 ms, which this run first notices at 320 ms. The
    // bounce is dated back to the crossing, so both runs agree at 400 ms.
    const late = play(glide, [16, 320, 400]);
    // The bounce peaks near -1043, so this shows that the edge was really overshot.
    expect(Math.min(...smooth.offsets)).toBeLessThan(-1020);
    expect(late.offsets.at(-1)).toBeCloseTo(smooth.offsets.at(-1) as number);
    // Exact, because a returning bounce is put on the edge once it is within one pixel.
    expect(play(glide, frames(2000)).offsets.at(-1)).toBe(-1000);
  });

  it('springs back from beyond its range, however fast it was', () => {
    // Time 0 is played too: the bounce is dated back by 20 / 0.3 ms, so that it is at its peak of
    // 80 at the release. The speed of 50 plays no part.
    const { offsets, motion } = play(release(80, 50, 0, range, true, physics), [0, ...frames(1000)]);
    expect(offsets[0]).toBeCloseTo(80);
    expect(Math.max(...offsets)).toBeCloseTo(80);
    expect([offsets.at(-1), motion]).toEqual([0, undefined]);
  });

  it('stops at the edge where it may not bounce', () => {
    // Holds when no offset lies below -1000: the step that crosses the edge answers with the edge
    // itself and no motion.
    expect(play(release(-900, -40, 0, range, false, physics), frames(500), false)).toEqual({
      offsets: expect.not.arrayContaining([expect.toSatisfy((offset: number) => offset < -1000)]),
      motion: undefined,
    });
  });

  it('lags behind the finger beyond its range', () => {
    expect([restrict(60, range, 0.5), restrict(-1060, range, 0.5), restrict(-60, range, 0.5)]).toEqual([
      30, -1030, -60,
    ]);
  });
});

describe('the thumb of the indicator', () => {
  it.each([
    ['stands at the start', { position: 0 }, 0, { offset: 4, size: 92 }],
    ['stands at the end', { position: 1200 }, 0, { offset: 304, size: 92 }],
    ['is squeezed by content that is pulled', { position: -30 }, 0, { offset: 4, size: 62 }],
    ['keeps a size that can be seen', { position: -300 }, 0, { offset: 4, size: 8 }],
    ['stays below what is fixed at the top', { position: 1200 }, 100, { offset: 100 + 300 - 56.25 + 4, size: 48.25 }],
    ['is as long as short content', { content: 200, range: 0, position: 0 }, 0, { offset: 4, size: 192 }],
  ])('%s', (_name, axis, start, extent) => {
    // Each row overrides part of the same axis. A size of 92 is 400 * 400 / 1600 less the margin
    // of 4 at both ends; with 100 taken off the track it is 300 * 300 / 1600 - 8 = 48.25.
    expect(thumbExtent({ container: 400, content: 1600, range: 1200, ...axis }, start, 4)).toEqual(extent);
  });
});
