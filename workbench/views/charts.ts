/*
 * Draws charts of each kind from figures that are calculated, not random, so that two runs can be
 * compared by eye. The figures come from a sine by day and seed, are gathered into one series per
 * member and drawn into a box that `show` has put on the page. The view doesn't take `log` from
 * the stage, so no log appears above it.
 */
import { Component } from '../../src/base/component.ts';
import type { Chart } from '../../src/stats/chart.ts';
import { drawChart } from '../../src/stats/charts.ts';
import type { Stage } from '../stage.ts';

const DAYS = Array.from({ length: 30 }, (_, index) => `${index + 1} May`);
const MEMBERS = [
  ['Mia Sommer', '#3366cc'],
  ['Anna Berger', '#dc3912'],
  ['Ben Lindner', '#ff9900'],
] as const;
/** The same figures every time. */
const figure = (index: number, seed: number): number => Math.round(12 + 12 * Math.sin(index * 1.7 + seed * 2.3));
/**
 * One whole number from 0 to 24 for each of the 30 days.
 */
const perDay = (seed: number): number[] => DAYS.map((_, index) => figure(index, seed));
/**
 * Running totals: [3, 0, 5] becomes [3, 3, 8]. Each slice holds at least one value, so `reduce`
 * needs no starting value.
 */
const sum = (values: number[]): number[] => values.map((_, end) => values.slice(0, end + 1).reduce((a, b) => a + b));

/** Every kind of chart. */
export default ({ show }: Stage): void => {
  // `show` returns the component it was given, whose element the chart is then drawn into. A title
  // in `chart` is ruled out by the type, as the caption serves for it.
  const draw = (caption: string, chart: Omit<Chart, 'title'>, height = 200): void => {
    const box = show(caption, Component.create({ height }));
    drawChart(box.el, { title: caption, ...chart });
  };
  // The place in `MEMBERS` is the seed, so each member gets a different curve.
  const members = (of: (seed: number) => number[]): Chart['series'] =>
    MEMBERS.map(([name, color], seed) => ({ name, color, values: of(seed) }));

  draw(
    'A line',
    { kind: 'line', labels: DAYS, series: [{ name: 'Activity', color: 'var(--kv-booking)', values: perDay(1) }] },
    120,
  );
  // A mark's index counts from 0: index 4 stands at "5 May".
  draw('Lines with marks', {
    kind: 'line',
    labels: DAYS,
    series: members(perDay),
    hasLegend: true,
    reactsToTouch: true,
    marks: [
      { index: 4, text: 'New version' },
      { index: 27, text: 'Easter' },
    ],
  });
  draw('A pie', {
    kind: 'pie',
    labels: [],
    hasLegend: true,
    series: [
      { name: 'In use', color: 'var(--kv-booking)', values: [9], texts: ['9 days'] },
      { name: 'Not in use', color: 'var(--kv-surface-sunken)', values: [21], texts: ['21 days'] },
    ],
  });
  draw('Columns with their amounts', {
    kind: 'column',
    labels: ['Expenses', 'Savings'],
    series: [{ name: 'Total', color: 'var(--kv-costs)', values: [820, 546.67], texts: ['820.00', '546.67'] }],
  });
  // A third of each figure keeps the stack on the axis: three members with at most 24 / 3 = 8
  // reach 24, its upper end.
  draw('Stacked columns without gaps', {
    kind: 'column',
    labels: DAYS,
    series: members((seed) => perDay(seed).map((value) => value / 3)),
    columnWidth: 1,
    axis: { min: 0, max: 24, step: 6, write: (value) => `${value} h` },
    reactsToTouch: true,
  });
  draw(
    'Bars',
    {
      kind: 'bar',
      labels: ['Sunday', 'Monday', 'Tuesday', 'Wednesday'],
      series: members((seed) => perDay(seed).slice(0, 4)),
      reactsToTouch: true,
    },
    240,
  );
  // Figures up to 20 count as 0, which makes the flat parts. The first member's 12, 24, 9 become
  // 0, 24, 0 and add up to 0, 24, 24.
  draw('Rising in steps', {
    kind: 'area',
    labels: DAYS,
    series: members((seed) => sum(perDay(seed).map((value) => (value > 20 ? value : 0)))),
    hasLegend: true,
    reactsToTouch: true,
  });
};
