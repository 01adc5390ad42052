import type {
  AppDataAnswer,
  DailyStatistics,
  ErrorStatistics,
  ServiceStatistics,
  ServiceSummary,
  TextsAnswer,
} from '../../src/core/protocol.ts';
import { findPlace } from '../address-places.ts';
import { Refused, type UserCall } from '../calls.ts';
import { listItemsToApprove } from '../items/approval.ts';
import { readTimezone } from '../local-times.ts';
import { superUserOnly, userPath } from '../path.ts';
import { listPlaces } from '../statistics/app-places.ts';
import type { Question } from '../statistics/by-day.ts';
import { countErrors, countUse } from '../statistics/charts.ts';
import { countDaily, isPeriod } from '../statistics/daily.ts';
import { summarise } from '../statistics/summary.ts';
import { text } from '../texts.ts';

/** What those see who look after the service; and texts, for everybody. */
export default userPath('appData', {
  appRes,
  ...superUserOnly({
    daylyStats,
    getAppSummary,
    errorStatistics,
    statistics,
    getItemsToApprove,
    locations,
    iplocation,
    setServerConfig,
  }),
});

const MOST_KEYS = 20;

/** Texts by their keys, in the user's language. */
function appRes({ params, langCode }: UserCall): TextsAnswer {
  const keys = params.json('keys');
  const known = Array.isArray(keys) ? keys.slice(0, MOST_KEYS) : [];
  return { success: true, values: known.map((key) => text(langCode, String(key))) };
}

function daylyStats({ params, service: { db } }: UserCall): AppDataAnswer<DailyStatistics> {
  const period = params.text('period');
  if (!isPeriod(period)) throw new Refused();
  return { success: true, statistics: countDaily(db, period, readTimezone(params.json('timezone')).zone) };
}

function getAppSummary({ langCode, service: { db } }: UserCall): AppDataAnswer<ServiceSummary> {
  return { success: true, statistics: summarise(db, langCode) };
}

function errorStatistics(call: UserCall): AppDataAnswer<ErrorStatistics> {
  return { success: true, statistics: countErrors(call.service.db, readQuestion(call)) };
}

function statistics(call: UserCall): AppDataAnswer<ServiceStatistics> {
  return { success: true, statistics: countUse(call.service.db, readQuestion(call)) };
}

function readQuestion({ params }: UserCall): Question {
  return { zone: readTimezone(params.json('timezone')).zone, after: params.number('fromDate') ?? 0 };
}

/** All at once: the client shows them page by page. */
function getItemsToApprove({ service: { db } }: UserCall): AppDataAnswer {
  return { success: true, hasMore: false, itemsToApprove: listItemsToApprove(db) };
}

function locations({ service: { db } }: UserCall): AppDataAnswer {
  return { success: true, locations: listPlaces(db) };
}

function iplocation({ params }: UserCall): AppDataAnswer {
  const ipData = findPlace(params.text('ip'));
  return { success: ipData !== undefined, ipData };
}

function setServerConfig({ params, service: { switches } }: UserCall): AppDataAnswer {
  const name = params.text('config');
  if (!Object.hasOwn(switches, name)) throw new Refused();
  switches[name] = params.flag('value');
  return { success: true };
}
