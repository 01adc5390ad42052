/*
 * Checks charts in a real browser, by the pixels on the canvas and by the words for those who
 * can't see it. The tests share one holder, which is emptied after each, and the drawing code that
 * stays loaded once it has come. Their order matters: the first needs that code not yet loaded,
 * and the second needs it there, because it looks at the canvas at once.
 */
import '../base/tokens.css';
import { afterEach, expect, test } from 'vitest';
import { until } from '../base/testing/until.ts';
import { AppRes } from '../core/texts.ts';
import { type Chart, describeChart } from './chart.ts';
import { drawChart, loadCharts } from './charts.ts';

// The expected words below are joined by this template, as in "Booked: 3 days".
AppRes.load({ lang: { 'joined.label': '{0}: {1}' }, langCode: 1, version: '1' });
const holder = document.createElement('div');
// A fixed size, because the tests look at fixed places.
holder.style.cssText = 'width: 300px; height: 200px';
document.body.append(holder);
afterEach(() => holder.replaceChildren());

/**
 * Three of four parts are booked. A pie starts at the top and runs clockwise, so the free quarter
 * is the upper left one.
 */
const pie: Chart = {
  kind: 'pie',
  title: 'Use',
  labels: [],
  hasLegend: true,
  series: [
    { name: 'Booked', color: 'rgb(0, 128, 0)', values: [3], texts: ['3 days'] },
    { name: 'Free', color: 'var(--kv-photo)', values: [1], texts: ['1 day'] },
  ],
};

const paintedAt = (x: number, y: number): number[] => {
  const canvas = holder.querySelector('canvas')!;
  // A canvas can have more pixels than its size on the page, so places are scaled: at twice the
  // density, 120 becomes 240.
  const scale = canvas.width / canvas.clientWidth;
  return [...canvas.getContext('2d')!.getImageData(x * scale, y * scale, 1, 1).data];
};

test('a chart that is cleared before it could be drawn never comes', async () => {
  drawChart(holder, pie).clear();
  // The chart's own wait for the same promise was registered earlier, so it has already run when
  // this goes on.
  expect(await loadCharts()).toBe(true);
  expect(holder.childElementCount).toBe(0);
});

test('a chart has the colours of the page, and says its figures to those who cannot see it', () => {
  const drawn = drawChart(holder, pie);
  expect(holder.querySelector('canvas')?.ariaLabel).toBe('Use. Booked: 3 days. Free: 1 day');
  const canvas = holder.querySelector('canvas')!;
  const [x, y] = [canvas.clientWidth / 2, canvas.clientHeight / 2];
  // To the right of the centre lies the booked part, up and to the left the free one.
  expect([paintedAt(x + 20, y), paintedAt(x - 20, y - 20)]).toEqual([
    [0, 128, 0, 255],
    [0, 0, 0, 255],
  ]);
  drawn.clear();
  expect(holder.childElementCount).toBe(0);
});

test.each([
  [undefined, 'Use. Van: 1,900. Boat: 21'],
  ['last', 'Use. Van: 190. Boat: 2'],
  ['average', 'Use. Van: 100. Boat: 1'],
] as const)('of many figures, those who cannot see them hear what they come to: %s', (total, words) => {
  // Van comes to 1,900 over 19 known values, so its average is 100: the null isn't counted. Boat
  // has 21 over 20, which is 1.05 and is written as 1. Bike comes to 0 and isn't mentioned.
  const values = Array.from({ length: 19 }, (_, index) => (index + 1) * 10);
  const series = [
    { name: 'Van', color: 'red', values: [null, ...values] },
    { name: 'Boat', color: 'blue', values: [...values.map(() => 1), 2] },
    { name: 'Bike', color: 'green', values: [0, ...values.map(() => 0)] },
  ];
  const labels = ['', ...values].map(String);
  expect(describeChart({ kind: 'column', title: 'Use', labels, series, total })).toBe(words);
});

test('columns stand on each other, and their values above them', async () => {
  const labels = ['May', 'June'];
  const series = ['red', 'blue'].map((color) => ({ name: color, color, values: [1, 1], texts: ['1', '1'] }));
  // Two values of 1 fill the axis up to 2, red below and blue on top. Width 1 leaves no gap that
  // the tested place could fall into.
  drawChart(holder, { kind: 'column', title: 'Costs', labels, series, axis: { min: 0, max: 2 }, columnWidth: 1 });
  await until(() => expect(paintedAt(120, 150)).toEqual([255, 0, 0, 255]));
  expect(paintedAt(120, 60)).toEqual([0, 0, 255, 255]);
});
