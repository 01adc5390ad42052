import type { SharingPerformance } from '../src/core/protocol.ts';
import { DAY, type Database, seconds } from './database.ts';
import { serverTime } from './times.ts';

/** What is longer ago doesn't count any more. */
const WINDOW = 30;

interface Entries {
  userCode: number;
  day: number;
  count: number;
}

/** What people do with their items is told in the items' conversations. */
const ENTRIES = `SELECT fromUserCode AS userCode, createTime / ${DAY} AS day, count(*) AS count FROM messages
  WHERE object IS NOT NULL AND channel NOT LIKE '%|%' GROUP BY day, userCode ORDER BY day`;

/**
 * How actively somebody shares: what he has entered within some weeks, against whoever has entered most. Besides today
 * his best day counts, the first one if there are several.
 */
export function rankSharing(db: Database, userCode: number): SharingPerformance {
  const entries = db.all<Entries>(ENTRIES);
  const today = Math.floor(seconds() / DAY);
  const counts = new Map<number, number>();
  let best = { level: 0, position: 0, day: 0 };
  let [added, dropped] = [0, 0];
  const count = ({ userCode: user, count: change }: Entries, sign: 1 | -1): void => {
    counts.set(user, (counts.get(user) ?? 0) + sign * change);
  };
  // Between two days on which he has entered something, he can only fall behind or gain by what others lose.
  const days = [...new Set(entries.filter((entry) => entry.userCode === userCode).map(({ day }) => day)), today];
  let now = { level: 0, position: 1 };
  for (const day of days) {
    for (; added < entries.length && entries[added]!.day <= day; added++) count(entries[added]!, 1);
    for (; dropped < added && entries[dropped]!.day <= day - WINDOW; dropped++) count(entries[dropped]!, -1);
    now = rank(counts, userCode);
    if (now.level > best.level || (now.level === best.level && now.position < best.position)) best = { ...now, day };
  }
  return {
    levelToday: now.level,
    positionToday: now.position,
    level: best.level,
    position: best.position,
    date: best.level > 0 ? serverTime(best.day * DAY).slice(0, 10) : undefined,
  };
}

function rank(counts: ReadonlyMap<number, number>, userCode: number): { level: number; position: number } {
  const own = counts.get(userCode) ?? 0;
  let [most, ahead] = [0, 0];
  for (const count of counts.values()) {
    most = Math.max(most, count);
    if (count > own) ahead++;
  }
  return { level: most === 0 ? 0 : Math.round((own / most) * 100), position: ahead + 1 };
}
