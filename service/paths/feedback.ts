import { ANSWER_ERROR, WAITING_ERROR } from '../../src/core/protocol.ts';
import { Refused } from '../calls.ts';
import { type Database, seconds } from '../database.ts';
import { CLIENT_ERROR, LONGEST_TEXT, noteEvent, REQUEST_ERROR } from '../events.ts';
import { identify } from '../identity.ts';
import { openPath } from '../path.ts';

const LONGEST = 200_000;
/** So many bytes are kept of error reports, and as many of what people have written themselves; of strangers' apart. */
const MOST = 20_000_000;
/** So many errors of one report count, and so many of each type are kept. */
const MOST_ERRORS = 50;
const MOST_KEPT = 10_000;
/** Seconds in which the same error is the same report come twice. */
const REPEATED = 5;

/** Users' feedback and questions, and the error reports of clients. */
export default openPath(
  'bin/feedback',
  (call) => {
    const { params, service } = call;
    const [feedback, additionalParams] = [params.text('feedback'), params.value('additionalParams')];
    if (feedback.length > LONGEST || (additionalParams?.length ?? 0) > LONGEST) throw new Refused();
    const type = params.text('type').slice(0, 40);
    const feedbackCode = service.db.insert('feedback', {
      userCode: identify(call)?.user.userCode ?? null,
      type,
      feedback,
      additionalParams: additionalParams ?? null,
      createTime: seconds(),
    });
    if (type === 'Error') {
      // The disk is waited for once, not for each line.
      service.db.transaction(() => noteErrors(service.db, params.json('feedback')));
    }
    // Adding up takes a while when there are many.
    if (feedbackCode % 20 === 0) dropOldest(service.db);
    return { success: true };
  },
  // The log of a client is long, also when nobody has logged in.
  { perMinute: 20, longestOfStrangers: 500_000 },
);

/** The client's log up to an error: a report that was lost is in the next one, and two may carry the same line. */
function noteErrors(db: Database, lines: unknown): void {
  const errors = (Array.isArray(lines) ? lines.slice(-MOST_ERRORS) : [])
    .filter((line) => String(line?.type ?? '').trim() === 'ERROR')
    .map((line) => String(line.message ?? ''));
  const known = `SELECT 1 FROM events WHERE createTime > ? AND type IN (${CLIENT_ERROR}, ${REQUEST_ERROR}) AND text = ?`;
  for (const text of new Set(errors)) {
    const type = [ANSWER_ERROR, WAITING_ERROR].some((word) => text.startsWith(word)) ? REQUEST_ERROR : CLIENT_ERROR;
    if (!db.get(known, seconds() - REPEATED, text.slice(0, LONGEST_TEXT))) noteEvent(db, { type, text });
  }
}

function dropOldest(db: Database): void {
  const size = 'octet_length(feedback) + ifnull(octet_length(additionalParams), 0)';
  const sums = `SELECT feedbackCode, sum(${size}) OVER (PARTITION BY type = 'Error', userCode IS NULL ORDER BY feedbackCode DESC) AS newer
    FROM feedback`;
  db.run(`DELETE FROM feedback WHERE feedbackCode IN (SELECT feedbackCode FROM (${sums}) WHERE newer > ?)`, MOST);
  const limit = 'SELECT createTime FROM events WHERE type = ? ORDER BY createTime DESC LIMIT 1 OFFSET ?';
  for (const type of [CLIENT_ERROR, REQUEST_ERROR]) {
    db.run(`DELETE FROM events WHERE type = ? AND createTime < (${limit})`, type, type, MOST_KEPT);
  }
}
