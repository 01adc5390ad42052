import { Refused } from '../calls.ts';
import { type Database, seconds } from '../database.ts';
import { identify } from '../identity.ts';
import { openPath } from '../path.ts';

const LONGEST = 200_000;
const PER_MINUTE = 20;
/** So many bytes are kept of error reports, and as many of what users have written themselves. */
const MOST = 20_000_000;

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
    // Adding up takes a while when there are many.
    if (feedbackCode % 20 === 0) dropOldest(service.db);
    return { success: true };
  },
  PER_MINUTE,
);

function dropOldest(db: Database): void {
  const size = 'octet_length(feedback) + ifnull(octet_length(additionalParams), 0)';
  const sums = `SELECT feedbackCode, sum(${size}) OVER (PARTITION BY type = 'Error' ORDER BY feedbackCode DESC) AS newer
    FROM feedback`;
  db.run(`DELETE FROM feedback WHERE feedbackCode IN (SELECT feedbackCode FROM (${sums}) WHERE newer > ?)`, MOST);
}
