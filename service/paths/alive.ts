import { type Database, seconds } from '../database.ts';
import { LIFE_CYCLE, noteEvent, PAGE } from '../events.ts';
import { openPath } from '../path.ts';

/** So many are kept of one address: nobody can fill the disk. */
const PER_MINUTE = 10;

/** Which page is used, while that is reported. Anybody may ask this, so it can't tell of any other kind of event. */
export default openPath('alive', ({ params, service: { db, settings }, http }) => {
  const type = params.number('type') === LIFE_CYCLE ? LIFE_CYCLE : PAGE;
  if (settings.tracking && countLatest(db, http.request.ip) < PER_MINUTE) {
    noteEvent(db, { type, text: params.text('text').slice(0, 500) });
  }
  return { success: true };
});

function countLatest(db: Database, ip: string): number {
  const sql = `SELECT count(*) AS count FROM events
    WHERE createTime > ? AND ip = ? AND type IN (${PAGE}, ${LIFE_CYCLE})`;
  return db.get<{ count: number }>(sql, seconds() - 60, ip)!.count;
}
