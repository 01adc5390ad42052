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
  /** Thin lines with a text, each at a label. */
  marks?: readonly { index: number; text: string }[];
}

/** What has been drawn. */
export interface DrawnChart {
  clear(): void;
}

/** More figures than that are no help to anybody who hears them one by one. */
const MOST_FIGURES = 12;

/** The chart in words: its title, and the figures when they are few. */
export function describeChart({ title, kind, labels, series }: Chart): string {
  const places = kind === 'pie' ? [''] : labels;
  if (places.length * series.length > MOST_FIGURES) return title;
  const figures = places.flatMap((label, index) =>
    series
      .filter(({ values }) => values[index])
      .map(({ name, values, texts }) => {
        const names = [...new Set([label, name])].filter(Boolean).join(', ');
        return writeLabel(names, texts?.[index] ?? values[index]);
      }),
  );
  return [title, ...figures].join('. ');
}
