/*
 * Checks the ring's arithmetic and its end through the shown number, since completion sets
 * visibleValue back to 0.
 */
import { afterEach, expect, it } from 'vitest';
import { until } from '../base/testing/until.ts';
import { App } from '../core/app.ts';
import { ProgressLoader } from './progress-loader.ts';

let ring: ProgressLoader;

afterEach(() => ring.destroy());

it('covers a share of what is left with each announced step, and never goes back', async () => {
  ring = ProgressLoader.create({ value: 20 });
  expect(ring.visibleValue).toBe(0);
  ring.render(document.body);
  ring.addItemsToProgess(4);
  // The first of 4 steps covers a quarter of the remaining 80: 20 + 80 / 4 = 40. The reported 3 is
  // ignored.
  App.fireEvent('ProgressChanged', 3);
  await until(() => expect(ring.visibleValue).toBe(40));
  ring.setValue(30);
  expect(ring.el.querySelector('.value')?.textContent).toBe('40');
});

it('is full from 97 on and then goes by itself', async () => {
  ring = ProgressLoader.create();
  ring.render(document.body);
  // Fractions are cut off first, so 96.9 counts as 96 and stays below the limit.
  ring.setValue(96.9);
  expect(ring.el.querySelector('.value')?.textContent).toBe('96');
  ring.setValue(97);
  expect(ring.el.querySelector('.value')?.textContent).toBe('100');
  await until(() => expect(ring.hidden).toBe(true));
});
