import { type Database, seconds } from '../database.ts';
import { startOfLocalDay, writeLocalTime } from '../local-times.ts';

/** What somebody wants to know: events by the days of his calendar, only those that he hasn't heard of yet. */
export interface Question {
  zone: string;
  /** The code of the last event that he has heard of; 0: none. */
  after: number;
}

/** A row for each day and each combination of the columns; none where nothing happened. */
export function countByDay<Row>(
  db: Database,
  { zone, after }: Question,
  condition: string,
  columns: Record<string, string> = {},
  value = 'count(*)',
): Row[] {
  const names = Object.keys(columns).map((name) => `, ${name}`);
  const selected = Object.entries(columns).map(([name, expression]) => `, ${expression} AS ${name}`);
  const sql = `WITH days AS MATERIALIZED
      (SELECT value ->> 0 AS date, value ->> 1 AS start, value ->> 2 AS end FROM json_each(?)),
    counted AS (SELECT date ${selected.join('')}, text AS words FROM days CROSS JOIN events
      ON createTime >= start AND createTime < end WHERE eventCode > ? AND ${condition})
    SELECT date ${names.join('')}, ${value} AS value FROM counted GROUP BY date ${names.join('')} ORDER BY date`;
  return db.all<Row>(sql, JSON.stringify(listDays(firstTime(db, after), zone)), after);
}

/** When the first event happened after another one. */
export function firstTime(db: Database, after = 0): number {
  const sql = 'SELECT min(createTime) AS time FROM events WHERE eventCode > ?';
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
