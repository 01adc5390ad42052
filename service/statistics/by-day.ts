import { setImmediate } from 'node:timers/promises';
import { type Database, seconds } from '../database.ts';
import { startOfLocalDay, writeLocalTime } from '../local-times.ts';

/** What somebody wants to know: events by the days of his calendar, only those that he hasn't heard of yet. */
export interface Question {
  zone: string;
  /** Since when, in seconds; 0: since there are any. */
  from: number;
  /** The code of the last event that he has heard of; 0: none. */
  after: number;
  /** That of the last one that he is going to hear of. */
  upTo: number;
}

/**
 * A row for each day and each combination of the columns; none where nothing happened. A year of many users takes
 * seconds: others are answered after each day.
 */
export async function countByDay<Row>(
  db: Database,
  { zone, from, after, upTo }: Question,
  condition: string,
  columns: Record<string, string> = {},
  value = 'count(*)',
): Promise<Row[]> {
  const names = Object.keys(columns).map((name) => `, ${name}`);
  const selected = Object.entries(columns).map(([name, expression]) => `, ${expression} AS ${name}`);
  const sql = `WITH counted AS (SELECT ? AS date ${selected.join('')}, text AS words FROM events
      WHERE createTime >= ? AND createTime < ? AND eventCode > ? AND eventCode <= ? AND ${condition})
    SELECT date ${names.join('')}, ${value} AS value FROM counted GROUP BY date ${names.join('')}`;
  const rows: Row[][] = [];
  for (const [date, start, end] of listDays(Math.max(from, firstTime(db, after)), zone)) {
    rows.push(db.all<Row>(sql, date, start, end, after, upTo));
    await setImmediate();
  }
  return rows.flat();
}

/** When the first event happened after another one. */
export function firstTime(db: Database, after = 0): number {
  // Without the plus, those of the whole time would be searched for the few that have come since.
  const sql = `SELECT min(${after > 0 ? '+' : ''}createTime) AS time FROM events WHERE eventCode > ?`;
  return db.get<{ time: number | null }>(sql, after)!.time ?? seconds();
}

/** The dates up to today, and the seconds at which each begins and ends. */
function listDays(from: number, zone: string): [date: string, start: number, end: number][] {
  const days: [string, number, number][] = [];
  for (let start = startOfLocalDay(from, zone); start <= seconds(); ) {
    const end = startOfLocalDay(start, zone, 1);
    days.push([writeLocalTime(start, zone).slice(0, 10), start, end]);
    start = end;
  }
  return days;
}
