import { HOUR } from '../base/clock.ts';
import { writeDate } from '../core/date-format.ts';
import { getTomorrow, startOfDay } from '../core/days.ts';
import type { StatisticsRow } from '../core/protocol.ts';

/** What is chosen to be shown: both days count whole. */
export interface Selection {
  selectionFrom: Date;
  selectionTo: Date;
}

export type Grouping = 'Y-m-d' | 'Y-m' | 'Y ';

export interface BucketOptions {
  /** One bucket for each text that this pattern gives: each day, month, year, hour or minute. */
  groupBy?: Grouping | 'Y-m-d H' | 'Y-m-d H:i';
  /** How finely the rows are dated. */
  processInterval?: keyof typeof INTERVALS;
  /** The field that tells the rows' categories, those that every bucket has, and another name for what stands there. */
  splitBy?: string;
  cats?: readonly string[];
  /** false leaves the row out. */
  filterFn?: (category: string) => string | false;
  /** Each user counts once in a bucket. */
  groupByUserCode?: boolean;
  /** The average of the rows in place of their sum. */
  avg?: boolean;
}

export interface Bucket {
  /** Where it begins within the selection. */
  date: Date;
  /** null: the average of nothing. */
  value: number | null;
  /** The same by category. */
  split: Record<string, number>;
}

export interface Buckets {
  /** The categories in the order in which they are met, those asked for first. */
  cats: string[];
  stats: Bucket[];
}

/** How the rows write their time, where it starts, and the next one. */
const INTERVALS = {
  day: { write: (date: Date) => writeDate(date, 'Y-m-d'), start: startOfDay, next: getTomorrow },
  hour: {
    write: (date: Date) => date.toISOString().slice(0, 13).replace('T', ' '),
    // The service's hours: where clocks differ from it by half an hour, they begin at half past.
    start: (date: Date) => new Date(Math.floor(date.getTime() / HOUR) * HOUR),
    next: (date: Date) => new Date(date.getTime() + HOUR),
  },
  minute: {
    write: (date: Date) => date.toISOString().slice(0, 16).replace('T', ' '),
    start: (date: Date) => new Date(new Date(date).setSeconds(0, 0)),
    next: (date: Date) => new Date(date.getTime() + HOUR / 60),
  },
};

/** Rows as a complete series: also for the days, months or years of the selection on which nothing happened. */
export function completeDateArray2(
  rows: readonly StatisticsRow[],
  { selectionFrom, selectionTo }: Selection,
  options: BucketOptions = {},
): Buckets {
  const { groupBy = 'Y-m-d', processInterval = 'day', cats = [], avg } = options;
  const { write, start, next } = INTERVALS[processInterval];
  const buckets = new Map<string, Filling>();
  const places = new Map<string, Filling>();
  for (let time = start(selectionFrom); time <= selectionTo; time = next(time)) {
    const key = writeDate(time, groupBy);
    const bucket = buckets.get(key) ?? new Filling(time, cats);
    buckets.set(key, bucket);
    places.set(write(time), bucket);
  }
  const met = new Set(cats);
  for (const row of rows) {
    const category = places.get(row.date)?.add(row, options);
    if (category) met.add(category);
  }
  return { cats: [...met], stats: [...buckets.values()].map((bucket) => bucket.finish(avg)) };
}

class Filling {
  private count = 0;
  private sum = 0;
  private readonly split: Record<string, number>;
  private readonly users = new Set<string>();

  constructor(
    private readonly date: Date,
    cats: readonly string[],
  ) {
    this.split = Object.fromEntries(cats.map((name) => [name, 0]));
  }

  /** Answers the category that the row counts for. */
  add(row: StatisticsRow, { splitBy, filterFn, groupByUserCode }: BucketOptions): string | false {
    const value = Number(row.value);
    if (Number.isNaN(value)) return false;
    if (groupByUserCode) {
      const user = String(row.userCode);
      if (this.users.has(user)) return false;
      this.users.add(user);
    }
    const named = splitBy === undefined ? '' : String(row[splitBy]);
    const category = filterFn && splitBy !== undefined ? filterFn(named) : named;
    if (category === false) return false;
    this.count++;
    this.sum += value;
    if (category) this.split[category] = (this.split[category] ?? 0) + value;
    return category;
  }

  finish(avg = false): Bucket {
    const { date, split, sum, count } = this;
    if (!avg) return { date, split, value: sum };
    return { date, split, value: count === 0 ? null : sum / count };
  }
}

export interface GroupedText {
  text: string;
  type: unknown;
  count: number;
}

/** How often each text came within the selection, in the order in which they first came. */
export function completeGroupArray2(
  rows: readonly (Omit<GroupedText, 'count'> & { date: string; count: number | string })[],
  { selectionFrom, selectionTo }: Selection,
): GroupedText[] {
  const [first, last] = [selectionFrom, selectionTo].map(INTERVALS.day.write) as [string, string];
  const texts = new Map<string, GroupedText>();
  for (const { date, text, type, count } of rows) {
    if (date.slice(0, first.length) < first || date.slice(0, last.length) > last) continue;
    texts.set(text, { text, type, count: (texts.get(text)?.count ?? 0) + Number(count) });
  }
  return [...texts.values()];
}

/**
 * What is still to be expected until the end of the last month or year, going by what has come of it so far; nothing
 * for days.
 */
export function getPrognosisValue(
  { date, value }: Bucket,
  groupBy: Grouping,
  selectionTo: Date,
  now: Date,
): number | undefined {
  if (groupBy === 'Y-m-d') return undefined;
  const reached = new Date(selectionTo).setHours(now.getHours(), now.getMinutes());
  const end =
    groupBy === 'Y '
      ? new Date(date.getFullYear() + 1, 0, date.getDate())
      : new Date(date.getFullYear(), date.getMonth() + 1, date.getDate());
  const elapsed = reached - date.getTime();
  return elapsed > 0 ? ((value ?? 0) / elapsed) * (end.getTime() - reached) : 0;
}
