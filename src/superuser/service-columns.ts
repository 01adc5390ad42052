import { today } from '../base/clock.ts';
import { formatDate } from '../core/dates.ts';
import type { StatisticsRow } from '../core/protocol.ts';
import { text } from '../core/texts.ts';
import type { Chart, ChartSeries } from '../stats/chart.ts';
import { FURTHER_COLORS } from '../stats/palette.ts';
import {
  type Bucket,
  type BucketOptions,
  completeDateArray2,
  type Grouping,
  getPrognosisValue,
} from '../stats/series.ts';
import type { StatisticsConfig } from '../stats/statistics-panel.ts';

const COLORS = ['#3366cc', '#33a2cc', '#dc3912', '#dc8212', '#990099', '#2b802e', ...FURTHER_COLORS];
const PROGNOSIS_COLOR = 'rgb(200, 200, 200)';

/** What stands below a column. */
const LABELS: Record<Grouping, string> = { 'Y-m-d': 'd M', 'Y-m': 'M Y', 'Y ': 'Y ' };

/** The kinds of clients, and how they call their devices. */
const DEVICES: Record<string, string[]> = {
  iOSP: ['app||iPhone', 'app||phone||iOS'],
  iOST: ['app||tablet||iOS'],
  AndP: ['app||Android', 'app||phone||Android'],
  AndT: ['app||tablet||Android'],
  Desktop: ['Windows', 'Mac', 'Linux', 'desktop||Windows', 'desktop||Mac', 'desktop||Linux'],
  SmartPhone: ['iPhone', 'Android', 'unknown Phone', 'phone||iOS', 'phone||Android', 'phone||unknown Phone'],
  Others: [],
};
const kinds = Object.keys(DEVICES);
const kindsByDevice = new Map(
  Object.entries(DEVICES).flatMap(([kind, names]) => names.map((name) => [name, kind] as const)),
);

export type Chosen = Required<Pick<StatisticsConfig, 'selectionFrom' | 'selectionTo' | 'grouped'>>;

export interface ColumnOptions extends Pick<BucketOptions, 'splitBy' | 'filterFn' | 'groupByUserCode'> {
  /** The parts of a column, in their order; without them, those that there are. */
  parts?: readonly string[];
  /** What a part is called. */
  nameOf?: (part: string) => string;
  /** The last month or year gets on top what it will probably still bring. */
  hasPrognosis?: boolean;
  /** Months of every other year are paler. */
  marksYears?: boolean;
}

export function getColor(index: number): string {
  return COLORS[Math.min(index, COLORS.length - 1)]!;
}

export function writeBucket({ date }: Bucket, grouped: Grouping): string {
  return formatDate(date, LABELS[grouped]).trim();
}

/** One column for each day, month or year, made up of its parts. */
export function createColumns(
  rows: readonly StatisticsRow[],
  chosen: Chosen,
  { parts, nameOf = String, hasPrognosis, marksYears, ...options }: ColumnOptions,
): Omit<Chart, 'title'> & { series: ChartSeries[] } {
  const { grouped } = chosen;
  const { cats, stats } = completeDateArray2(rows, chosen, { ...options, groupBy: grouped, cats: parts });
  const opacity = marksYears && grouped === 'Y-m' ? stats.map((bucket) => opacityOf(bucket, chosen)) : 1;
  const series: ChartSeries[] = (parts ?? cats).map((part, index) => ({
    name: nameOf(part),
    color: getColor(index),
    values: stats.map(({ split }) => split[part] ?? 0),
    opacity,
  }));
  if (hasPrognosis && grouped !== 'Y-m-d') {
    const expected = getPrognosisValue(stats.at(-1)!, grouped, chosen.selectionTo, today());
    const values = stats.map((_, index) => (index === stats.length - 1 ? Math.round(expected ?? 0) : null));
    series.push({ name: text('superUser.prognosis'), color: PROGNOSIS_COLOR, values });
  }
  const labels = stats.map((bucket) => writeBucket(bucket, grouped));
  return { kind: 'column', labels, series, hasLegend: true, reactsToTouch: true, axis: { min: 0 } };
}

/** The selection's last year is always the strong one. */
function opacityOf({ date }: Bucket, { selectionTo }: Chosen): number {
  return (selectionTo.getFullYear() - date.getFullYear()) % 2 === 0 ? 1 : 0.5;
}

/** The same, by the kind of client. */
export function createDeviceColumns(
  rows: readonly StatisticsRow[],
  chosen: Chosen,
  options: Pick<ColumnOptions, 'hasPrognosis' | 'marksYears' | 'groupByUserCode'> = {},
): Omit<Chart, 'title'> {
  return createColumns(rows, chosen, {
    ...options,
    splitBy: 'device',
    parts: kinds,
    nameOf: (kind) => text(`superUser.device.${kind}`),
    filterFn: (device) => kindsByDevice.get(device) ?? 'Others',
  });
}
