/*
 * Checks that `placeThumb` and `readThumb` undo each other, with plain numbers for the track
 * instead of a rendered slider.
 */
import { expect, test } from 'vitest';
import { placeThumb, readThumb } from './double-slider.ts';

test('every value reads back as it was placed, on every track', () => {
  for (const thumb of [40, 44, 57.5]) {
    for (const length of [120, 299.5, 301, 358, 1000]) {
      for (const [minValue, maxValue] of [
        [0, 30],
        [-5, 6],
        [1, 365],
      ] as const) {
        const track = { length, thumb, minValue, maxValue };
        for (let value = minValue; value <= maxValue; value++) {
          // Both thumbs are tried, since the right one is shifted by its own width.
          const read = [0, 1].map((index) => readThumb(track, index, placeThumb(track, index, value)));
          expect(read, `${value} on ${JSON.stringify(track)}`).toEqual([value, value]);
        }
      }
    }
  }
});

test('at equal values the thumbs stand side by side, and a thumb has the step that it has reached', () => {
  const track = { length: 300, thumb: 40, minValue: 0, maxValue: 10 };
  // Half of 300 - 40 is 130; the right thumb adds its width of 40.
  expect([placeThumb(track, 0, 5), placeThumb(track, 1, 5)]).toEqual([130, 170]);
  // A step is 260 / 10 = 26 wide, so step 6 begins at 156.
  expect([readThumb(track, 0, 155.9), readThumb(track, 0, 156)]).toEqual([5, 6]);
});
