import type { ErrorStatistics, GroupedErrorRow, ServiceStatistics, StatisticsRow } from '../../src/core/protocol.ts';
import type { Database } from '../database.ts';
import { ADDED, type AddedKind, ANSWER_TIME, PAGE, PROMOTION } from '../events.ts';
import { writeLocalTime } from '../local-times.ts';
import { countByDay, firstTime, type Question } from './by-day.ts';
import { IS_ACTIVITY, IS_CLIENT_ERROR, IS_SERVER_ERROR, IS_SHARING } from './kinds.ts';

const DEVICE = { device: 'device' };
const USER = { userCode: 'userCode', ...DEVICE };
/** "UserPath||page||what it is about" */
const PAGE_NAME = "substr(text, 11, ifnull(nullif(instr(substr(text, 11), '||'), 0) - 1, 100))";

/** The rest of a long text tells of a single case. */
const ERROR_TEXT = 'substr(text, 1, min(110, instr(text || char(10), char(10)) - 1))';

const addedKinds: Record<AddedKind, true> = {
  users: true,
  items: true,
  chat: true,
  bookings: true,
  costs: true,
  costsInterval: true,
  location: true,
  movements: true,
  notes: true,
  notesChat: true,
};

/** How the service is used over time. */
export async function countUse(db: Database, question: Question): Promise<ServiceStatistics> {
  const added = await countByDay<StatisticsRow & { kind: string }>(db, question, `type = ${ADDED}`, {
    kind: 'text',
    ...DEVICE,
  });
  const kinds = Object.keys(addedKinds).map((name) => {
    const rows = added.filter(({ kind }) => kind === name);
    return [name, rows.map(({ date, value, device }) => ({ date, value, device }))];
  });
  return {
    ...describeTime(db, question),
    charts: {
      ...Object.fromEntries(kinds),
      appActivity: await countByDay(db, question, IS_ACTIVITY, DEVICE),
      sharingActivity: await countByDay(db, question, IS_SHARING, DEVICE),
      uniqueUsers: await countByDay(db, question, `${IS_ACTIVITY} AND userCode IS NOT NULL`, USER, '1'),
      appActivityDetails: await countByDay(db, question, `type = ${PAGE}`, { page: PAGE_NAME }),
      ads: await countByDay(db, question, `type = ${PROMOTION}`, { cat: 'text' }),
      performance: await countByDay(db, question, `type = ${ANSWER_TIME}`, {}, 'round(avg(words), 1)'),
    },
  };
}

export async function countErrors(db: Database, question: Question): Promise<ErrorStatistics> {
  const texts = await countByDay<GroupedErrorRow & { value: number }>(
    db,
    question,
    `(${IS_CLIENT_ERROR} OR ${IS_SERVER_ERROR})`,
    { text: ERROR_TEXT, type: 'type' },
  );
  return {
    ...describeTime(db, question),
    charts: {
      dailyClientErrors: await countByDay(db, question, IS_CLIENT_ERROR, DEVICE),
      dailyServerErrors: await countByDay(db, question, IS_SERVER_ERROR, DEVICE),
    },
    groupedErrors: texts.map(({ value, ...row }) => ({ ...row, count: value })),
  };
}

/** Who sends `maxDate` back hears of what has happened since. */
function describeTime(db: Database, { zone, upTo }: Question): { minDate: string; maxDate: string } {
  return { minDate: `${writeLocalTime(firstTime(db), zone)}:00`, maxDate: String(upTo) };
}
