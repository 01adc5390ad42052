import type { AppDataAnswer, TextsAnswer } from '../../src/core/protocol.ts';
import { Refused, type UserCall } from '../calls.ts';
import { listItemsToApprove } from '../items/approval.ts';
import { readTimezone } from '../local-times.ts';
import { superUserOnly, userPath } from '../path.ts';
import { countDaily, isPeriod } from '../service-statistics.ts';
import { text } from '../texts.ts';

/** What those see who look after the service; and texts, for everybody. */
export default userPath('appData', { appRes, ...superUserOnly({ daylyStats, getItemsToApprove }) });

const MOST_KEYS = 20;

/** Texts by their keys, in the user's language. */
function appRes({ params, langCode }: UserCall): TextsAnswer {
  const keys = params.json('keys');
  const known = Array.isArray(keys) ? keys.slice(0, MOST_KEYS) : [];
  return { success: true, values: known.map((key) => text(langCode, String(key))) };
}

function daylyStats({ params, service: { db } }: UserCall): AppDataAnswer {
  const period = params.text('period');
  if (!isPeriod(period)) throw new Refused();
  return { success: true, statistics: countDaily(db, period, readTimezone(params.json('timezone')).zone) };
}

/** All at once: the client shows them page by page. */
function getItemsToApprove({ service: { db } }: UserCall): AppDataAnswer {
  return { success: true, hasMore: false, itemsToApprove: listItemsToApprove(db) };
}
