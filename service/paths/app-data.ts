/*
 * Serves the actions of the 'appData' path. Texts by key are there for every user, while the
 * figures, approval list, places and switches sit behind superUserOnly. A handler reads its
 * parameters from the call, lets an imported function do the counting or searching and wraps the
 * outcome in an answer. Both chart actions go through readQuestion, so they read days and timezone
 * alike. An unknown period or switch ends in Refused, and setServerConfig changes the switches
 * object that belongs to the running service.
 */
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
import { readLocalTime, readTimezone } from '../local-times.ts';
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
  // Anything but a list counts as no keys. Of 25 keys the first 20 are answered, in the order
  // asked, so the client can match values to keys by position.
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

async function errorStatistics(call: UserCall): Promise<AppDataAnswer<ErrorStatistics>> {
  // The question is read before the counting starts, so its upper limit is fixed by then.
  return { success: true, statistics: await countErrors(call.service.db, readQuestion(call)) };
}

async function statistics(call: UserCall): Promise<AppDataAnswer<ServiceStatistics>> {
  return { success: true, statistics: await countUse(call.service.db, readQuestion(call)) };
}

/** `firstDay` is the first one that the client shows, `fromDate` how far it knows the figures. */
function readQuestion({ params, service: { db } }: UserCall): Question {
  const clock = readTimezone(params.json('timezone'));
  // A day such as "2024-03-15" becomes midnight of that day in the client's timezone. One that
  // can't be read gives 0, the earliest start.
  const from = readLocalTime(`${params.text('firstDay')} 00:00`, clock) ?? 0;
  // An aggregate without GROUP BY yields one row even for an empty table, hence the "!". Its max
  // is null then, which ifnull turns into 0.
  const { upTo } = db.get<{ upTo: number }>('SELECT ifnull(max(eventCode), 0) AS upTo FROM events')!;
  return { zone: clock.zone, from, after: params.number('fromDate') ?? 0, upTo };
}

/** All at once: the client shows them page by page. */
function getItemsToApprove({ service: { db } }: UserCall): AppDataAnswer {
  return { success: true, hasMore: false, itemsToApprove: listItemsToApprove(db) };
}

async function locations({ service: { db } }: UserCall): Promise<AppDataAnswer> {
  return { success: true, locations: await listPlaces(db) };
}

function iplocation({ params }: UserCall): AppDataAnswer {
  const ipData = findPlace(params.text('ip'));
  return { success: ipData !== undefined, ipData };
}

function setServerConfig({ params, service: { switches } }: UserCall): AppDataAnswer {
  const name = params.text('config');
  // Own names only: "toString" is inherited by ordinary objects and must not pass for a switch.
  if (!Object.hasOwn(switches, name)) throw new Refused();
  switches[name] = params.flag('value');
  return { success: true };
}
