/*
 * Pages through the recorded events for super users. `begin` notes the highest event code, and
 * `find` stays at or below `newest`, so events that arrive between two pages don't shift the
 * offsets.
 */
import type { ActivityEntryRow } from '../../src/core/protocol.ts';
import type { UserCall } from '../calls.ts';
import { ANSWER_TIME, type EventRow } from '../events.ts';
import type { Search } from '../search.ts';
import { utcTime } from '../times.ts';

type Entry = EventRow & { name: string | null; picture: string | null };

/** What one user has done, or everybody, the newest first. */
export default {
  mode: 'userActivityDetails',
  isForSuperUsers: true,
  pageSize: ({ params }) => (params.has('userCode') ? 25 : 100),
  // max() gives a row even for an empty table, with null as its value.
  begin: ({ service: { db } }) => db.get<{ newest: number }>('SELECT max(eventCode) AS newest FROM events')!,
  find: ({ params, service: { db } }: UserCall, skip, limit) => {
    const userCode = params.number('userCode') ?? 0;
    // Both forms hold one placeholder, so the bound values stay the same: without a user, `0 = ?`
    // receives 0 and lets every event through.
    const isMeant = params.has('userCode') ? 'events.userCode = ?' : '0 = ?';
    // The LEFT JOIN keeps events without a matching user. eventCode settles the order of equal
    // times, which keeps the pages stable.
    const sql = `SELECT events.*, name, picture FROM events LEFT JOIN users ON users.userCode = events.userCode
      WHERE ${isMeant} AND eventCode <= ? AND type <> ${ANSWER_TIME}
      ORDER BY events.createTime DESC, eventCode DESC LIMIT ? OFFSET ?`;
    return db.all<Entry>(sql, userCode, params.number('newest') ?? 0, limit, skip).map(toRow);
  },
} satisfies Search;

function toRow(entry: Entry): ActivityEntryRow {
  return {
    ID: entry.eventCode,
    TYPE: String(entry.type),
    TEXT: entry.text,
    IP: entry.ip ?? '',
    CLIENT_VERSION: entry.clientVersion,
    DEVICE: entry.device,
    CREATE_TIME: utcTime(entry.createTime),
    USER_CD: entry.userCode ?? '',
    USER_NAME: entry.name ?? '',
    PICTURE_REFERENCE: entry.picture ?? '',
  };
}
