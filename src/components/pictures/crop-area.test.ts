/*
 * Checks the limits that CropArea keeps while a picture is dragged and resized, in sides of the
 * window: left stays between 1 - width and 0, top between 1 - width / ratio and 0.
 */
import { describe, expect, test } from 'vitest';
import { CropArea } from './crop-area.ts';

const state = ({ left, top, width }: CropArea): number[] => [left, top, width].map((value) => +value.toFixed(6));

test.each([
  ['landscape', 1.5, { scale: 1.5, x: 0, y: 0 }],
  ['square', 1, { scale: 1, x: 0, y: 0 }],
  ['portrait', 0.5, { scale: 1, x: 0, y: 0 }],
])('a %s picture begins at its upper left corner, as small as it can be', (_, ratio, crop) => {
  expect(new CropArea(ratio).getCropInfo()).toEqual(crop);
});

describe('the picture covers the window', () => {
  // With ratio 2 the picture is 2 wide and 1 high, so left can go down to -1 while top has no room
  // and stays 0.
  test.each([
    ['beyond the left edge', 2, [0.3, 0], [0, 0, 2]],
    ['beyond the right edge', 2, [-5, -5], [-1, 0, 2]],
    ['beyond the lower edge', 0.5, [-5, -5], [0, -1, 1]],
    ['within it', 2, [-0.4, 0], [-0.4, 0, 2]],
  ])('dragged %s', (_, ratio, [x = 0, y = 0], expected) => {
    const area = new CropArea(ratio);
    area.moveBy(x, y);
    expect(state(area)).toEqual(expected);
  });

  test('made smaller than it may be, it stays where it is', () => {
    const area = new CropArea(2);
    area.moveBy(-0.5, 0);
    area.setWidth(1);
    expect(state(area)).toEqual([-0.5, 0, 2]);
  });

  test('made smaller in a corner, it moves back into the window', () => {
    const area = new CropArea(1);
    area.setWidth(4);
    area.moveBy(-9, -9);
    // At width 4, left stood at -3. Halving the width about the middle gives -3 + 3.5 * 0.5 =
    // -1.25, which is held at 1 - 2 = -1.
    area.setWidth(2);
    expect(state(area)).toEqual([-1, -1, 2]);
  });
});

test('what is in the middle stays there while the picture grows', () => {
  const area = new CropArea(2);
  area.moveBy(-0.5, 0);
  const middle = (): number[] => [(0.5 - area.left) / area.width, (0.5 - area.top) / area.width];
  const before = middle();
  // Growing by 0.35 moves left from -0.5 to -0.85 and top from 0 to -0.175. Neither reaches an
  // edge, where the middle would shift.
  area.setWidth(2.7);
  for (const [axis, value] of middle().entries()) expect(value).toBeCloseTo(before[axis] as number);
  expect(area.getCropInfo().scale).toBe(2.7);
});
