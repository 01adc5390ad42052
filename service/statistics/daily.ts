/*
 * Counts what the `events` table holds for one period, as rows for a chart and as totals. A name
 * goes through `isPeriod` first; `countDaily` then looks up in `periods` where the period starts
 * and how finely its times are grouped. Both queries take that same start, so chart and totals
 * cover the same stretch.
 */
import type { DailyStatistics, StatisticsPeriod } from '../../src/core/protocol.ts';
import { DAY, type Database, seconds } from '../database.ts';
import { ADDED } from '../events.ts';
import { startOfLocalDay, writeLocalTime } from '../local-times.ts';
import { serverTime } from '../times.ts';
import { IS_ACTIVITY, IS_CLIENT_ERROR, IS_SERVER_ERROR, IS_SHARING } from './kinds.ts';

/** Since when, and how many letters of a time tell a row of the chart. */
const periods: Record<StatisticsPeriod, { since: (now: number, zone: string) => number; letters: number }> = {
  today: { since: (now, zone) => startOfLocalDay(now, zone), letters: 16 },
  '24hours': { since: (now) => now - DAY, letters: 16 },
  thismonth: {
    // The day of the month gives the way back to the first: on the 17th the third argument is 1 -
    // 17 = -16, on the 1st it is 0.
    since: (now, zone) => startOfLocalDay(now, zone, 1 - Number(writeLocalTime(now, zone).slice(8, 10))),
    letters: 13,
  },
  '30days': { since: (now) => now - 30 * DAY, letters: 13 },
};

export function isPeriod(name: string): name is StatisticsPeriod {
  // Looks at own keys only: with `in`, an inherited name such as "constructor" would pass as a
  // period.
  return Object.hasOwn(periods, name);
}

/** How busy the service has been lately. */
export function countDaily(db: Database, period: StatisticsPeriod, zone: string): DailyStatistics {
  const now = seconds();
  const { since, letters } = periods[period];
  const from = since(now, zone);
  // SQLite writes "2024-05-17 09:41:05" in UTC, whatever the zone: 16 letters keep the minute, 13
  // keep the hour. A minute or hour without activity has no row.
  const rows = `SELECT substr(datetime(createTime, 'unixepoch'), 1, ${letters}) AS date, count(*) AS value
    FROM events WHERE createTime >= ? AND ${IS_ACTIVITY} GROUP BY date ORDER BY date`;
  const countAdded = (kind: string): string => `count(*) FILTER (WHERE type = ${ADDED} AND text = '${kind}')`;
  // Aggregates without GROUP BY give one row even when no event matches, which is why the result
  // can be asserted below.
  const sums = `SELECT
      count(DISTINCT userCode) FILTER (WHERE ${IS_ACTIVITY}) AS UNIQUE_USERS,
      ${countAdded('users')} AS JOINED_USERS,
      ${countAdded('items')} AS NEW_ITEMS,
      count(*) FILTER (WHERE ${IS_ACTIVITY}) AS TOTAL_ACTIVITY,
      count(*) FILTER (WHERE ${IS_SHARING}) AS TOTAL_SHARING_ACTIVITY,
      count(*) FILTER (WHERE ${IS_SERVER_ERROR}) AS SERVER_ERRORS,
      count(*) FILTER (WHERE ${IS_CLIENT_ERROR}) AS CLIENT_ERRORS
    FROM events WHERE createTime >= ?`;
  return {
    period,
    minDate: serverTime(from),
    maxDate: serverTime(now),
    charts: { appActivity: db.all(rows, from), dailyStats: db.get(sums, from)! },
  };
}
