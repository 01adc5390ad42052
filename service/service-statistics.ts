/*
 * Counts the events of a chosen period for a chart and for a set of totals. countDaily looks up
 * where the period starts and how finely to group it, then runs two queries from that same start.
 * isPeriod checks that a name is one of the known periods.
 */
import type { DailyStatistics, StatisticsPeriod } from '../src/core/protocol.ts';
import { type Database, seconds } from './database.ts';
import { ADDED, CLIENT_ERROR, REQUEST_ERROR, SERVER_ERROR } from './events.ts';
import { startOfLocalDay, writeLocalTime } from './local-times.ts';
import { serverTime } from './times.ts';

/** What happens in the whole service, in figures for those who look after it. */

const DAY = 24 * 60 * 60;
const CLIENT_ERRORS = `type IN (${CLIENT_ERROR}, ${REQUEST_ERROR})`;
const IS_ACTIVITY = `type NOT IN (${CLIENT_ERROR}, ${REQUEST_ERROR}, ${SERVER_ERROR})`;
/**
 * Ends open: the queries append the quoted text to compare with.
 */
const IS_NEW = `type = ${ADDED} AND text =`;
const IS_SHARING = `type = ${ADDED} AND text NOT IN ('users', 'items')`;

/** Since when, and how many letters of a time tell a row of the chart. */
const periods: Record<StatisticsPeriod, { since: (now: number, zone: string) => number; letters: number }> = {
  today: { since: (now, zone) => startOfLocalDay(now, zone), letters: 16 },
  '24hours': { since: (now) => now - DAY, letters: 16 },
  thismonth: {
    // The two letters are the day of the month. On the 17th the shift is 1 - 17 = -16 days, back
    // to the 1st.
    since: (now, zone) => startOfLocalDay(now, zone, 1 - Number(writeLocalTime(now, zone).slice(8, 10))),
    letters: 13,
  },
  '30days': { since: (now) => now - 30 * DAY, letters: 13 },
};

export function isPeriod(name: string): name is StatisticsPeriod {
  // `in` would also accept inherited names such as 'toString'.
  return Object.hasOwn(periods, name);
}

/** How busy the service has been lately. */
export function countDaily(db: Database, period: StatisticsPeriod, zone: string): DailyStatistics {
  const now = seconds();
  const { since, letters } = periods[period];
  const from = since(now, zone);
  // datetime() writes UTC as '2024-05-17 14:35:08', of which 16 letters keep the minute and 13 the
  // hour. Minutes or hours without activity get no row.
  const rows = `SELECT substr(datetime(createTime, 'unixepoch'), 1, ${letters}) AS date, count(*) AS value
    FROM events WHERE createTime >= ? AND ${IS_ACTIVITY} GROUP BY date ORDER BY date`;
  // total() adds up the 1 or 0 of each condition and gives 0, not null, when there are no events.
  // Unlike the chart, this reads errors too, so UNIQUE_USERS includes people with nothing but
  // errors.
  const sums = `SELECT
      count(DISTINCT userCode) AS UNIQUE_USERS,
      total(${IS_NEW} 'users') AS JOINED_USERS,
      total(${IS_NEW} 'items') AS NEW_ITEMS,
      total(${IS_ACTIVITY}) AS TOTAL_ACTIVITY,
      total(${IS_SHARING}) AS TOTAL_SHARING_ACTIVITY,
      total(type = ${SERVER_ERROR}) AS SERVER_ERRORS,
      total(${CLIENT_ERRORS}) AS CLIENT_ERRORS
    FROM events WHERE createTime >= ?`;
  return {
    period,
    minDate: serverTime(from),
    maxDate: serverTime(now),
    charts: { appActivity: db.all(rows, from), dailyStats: db.get(sums, from)! },
  };
}
