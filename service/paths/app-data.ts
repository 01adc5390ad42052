import type { AppDataAnswer } from '../../src/core/protocol.ts';
import { Refused, type UserCall } from '../calls.ts';
import { listItemsToApprove } from '../items/approval.ts';
import { readTimezone } from '../local-times.ts';
import { superUserOnly, userPath } from '../path.ts';
import { countDaily, isPeriod } from '../service-statistics.ts';

/** What those see who look after the service. */
export default userPath('appData', superUserOnly({ daylyStats, getItemsToApprove }));

function daylyStats({ params, service: { db } }: UserCall): AppDataAnswer {
  const period = params.text('period');
  if (!isPeriod(period)) throw new Refused();
  return { success: true, statistics: countDaily(db, period, readTimezone(params.json('timezone')).zone) };
}

/** All at once: the client shows them page by page. */
function getItemsToApprove({ service: { db } }: UserCall): AppDataAnswer {
  return { success: true, hasMore: false, itemsToApprove: listItemsToApprove(db) };
}
