import { formatMoney } from '../core/numbers.ts';
import { writeLabel } from '../core/texts.ts';

/** One line, or the same part of all columns; in a pie, one piece with a single value. */
export interface ChartSeries {
  name: string;
  /** As in a style sheet, also "var(--kv-costs)". */
  color: string;
  /** One for each label; null leaves a gap. */
  values: readonly (number | null)[];
  /** What is written for each value in place of the number. */
  texts?: readonly string[];
  /** 0 to 1, for all values or for each. */
  opacity?: number | readonly number[];
}

export interface Chart {
  /** Columns and bars of several series are stacked; an area rises in steps, one series on top of the other. */
  kind: 'line' | 'pie' | 'column' | 'bar' | 'area';
  /** For those who can't see it: the title of its box. */
  title: string;
  labels: readonly string[];
  series: readonly ChartSeries[];
  /** Names the series above the chart. */
  hasLegend?: boolean;
  /** A touch tells the values. Without it they stand above the columns, and in the legend of a pie. */
  reactsToTouch?: boolean;
  /** The axis of the values. */
  axis?: { min?: number; max?: number; step?: number; write?: (value: number) => string };
  /** The line alone, without axes. */
  isBare?: boolean;
  /** How much of its room a column takes; 1 leaves no gaps. */
  columnWidth?: number;
  /** What all values of a series come to; their sum, if nothing is said. */
  total?: 'last' | 'average';
  /** Thin lines with a text, each at a label. */
  marks?: readonly { index: number; text: string }[];
}

/** What has been drawn. */
export interface DrawnChart {
  clear(): void;
}

/** More figures than that are no help to anybody who hears them one by one. */
const MOST_FIGURES = 16;

/** The chart in words: its title and the figures; when they are many, what each series comes to. */
export function describeChart(chart: Chart): string {
  const { title, kind, labels, series, reactsToTouch } = chart;
  const places = kind === 'pie' ? [''] : labels;
  const figures = places.flatMap((label, index) =>
    series
      // Nothing is said of nothing, unless it is written in the chart.
      .filter(({ values, texts }) => values[index] || (!reactsToTouch && texts?.[index]))
      .map(({ name, values, texts }) => {
        const names = [...new Set([label, name])].filter(Boolean).join(', ');
        return writeLabel(names, texts?.[index] ?? writeValue(chart, values[index]!));
      }),
  );
  return [title, ...(figures.length > MOST_FIGURES ? describeTotals(chart) : figures)].join('. ');
}

function describeTotals(chart: Chart): string[] {
  return chart.series.flatMap(({ name, values }) => {
    const known = values.filter((value) => value !== null);
    const sum = known.reduce((total, value) => total + value, 0);
    const total = { last: known.at(-1), average: sum / known.length, sum }[chart.total ?? 'sum'];
    return total ? [writeLabel(name, writeValue(chart, total))] : [];
  });
}

/** As the axis has it. */
export function writeValue({ axis }: Pick<Chart, 'axis'>, value: number): string {
  return (axis?.write ?? writeWhole)(value);
}

export function writeWhole(value: number): string {
  return formatMoney(value, 0, '.', ',');
}
