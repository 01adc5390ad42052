/*
 * Checks the conversions between texts, channels, hues and shades, mostly by writing the result as
 * a code, which is easier to compare than three numbers.
 */
import { describe, expect, it } from 'vitest';
import { getHue, getShade, mixHue, readColor, writeColor } from './colors.ts';

describe('colours', () => {
  it.each([
    ['#00FF00', '#00ff00'],
    ['rgb(12, 34, 56)', '#0c2238'],
    ['rgba(0, 128, 255, 0.5)', '#0080ff'],
    ['', '#ffffff'],
    ['red', '#ffffff'],
    ['#00ff0', undefined],
    ['#00ff00f', undefined],
  ])('are read from "%s"', (text, color) => {
    const read = readColor(text);
    // An unfinished code passes through as undefined, while a text without "#" that isn't
    // understood ends as white.
    expect(read && writeColor(read)).toBe(color);
  });

  it('go from black over the pure hue to white', () => {
    const shades = (hue: number): string[] => [-1, -0.5, 0, 0.5, 1].map((shade) => writeColor(mixHue(hue, shade)));
    // Half of 255 is 127.5, which is rounded up to 128, or 80.
    expect(shades(120)).toEqual(['#000000', '#008000', '#00ff00', '#80ff80', '#ffffff']);
    expect(shades(210)).toEqual(['#000000', '#004080', '#0080ff', '#80bfff', '#ffffff']);
    expect(writeColor(mixHue(360))).toBe(writeColor(mixHue(0)));
  });

  it('are found again among the shades of their hue', () => {
    for (const hue of [0, 45, 120, 200, 300, 359]) {
      for (const shade of [-0.6, 0, 0.4]) {
        const color = mixHue(hue, shade);
        // Channels are whole numbers, so a hue comes back slightly off.
        expect(Math.abs(getHue(color) - hue)).toBeLessThan(1);
        expect(getShade(color)).toBeCloseTo(shade, 1);
      }
    }
    // Blue is largest: 240 + 60 * (0 - 128) / 255.
    expect(getHue([0, 128, 255])).toBeCloseTo(209.9, 1);
    expect(getHue([0, 0, 0])).toBe(0);
  });
});
