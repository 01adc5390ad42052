import type { TestAnswer } from '../../src/core/protocol.ts';
import { findPlace } from '../address-places.ts';
import type { UserCall } from '../calls.ts';
import { listItemCodes, mendPositions, settleAgain } from '../maintenance.ts';
import { superUserOnly, userPath } from '../path.ts';
import { removeOldRows } from '../tidy.ts';

/** What those check and repair by hand who look after the service. The answers are for their eyes: no secret is in them. */
export default userPath(
  'test',
  superUserOnly({ welcome, stats, itemList, split, bin, pushTest, fixLocation, serverInfo, ip }),
);

function welcome({ user }: UserCall): TestAnswer {
  return { success: true, welcome: user.name };
}

/** Figures are always counted anew; what is renewed is what the database knows of its tables, to count them fast. */
function stats({ service: { db } }: UserCall): TestAnswer {
  db.run('PRAGMA optimize');
  return { success: true };
}

function itemList({ service: { db } }: UserCall): TestAnswer {
  return { success: true, itemList: listItemCodes(db) };
}

function split({ params, service: { db } }: UserCall): TestAnswer {
  return { success: true, ...settleAgain(db, params.number('itemCode') ?? 0) };
}

function bin({ service: { db } }: UserCall): TestAnswer {
  return { success: true, removed: removeOldRows(db) };
}

/** Nothing is sent from here: it tells whom it would reach. */
function pushTest({ user, service: { db, switches } }: UserCall): TestAnswer {
  const sql =
    'SELECT os, count(*) AS count FROM pushDevices JOIN logins USING (loginCode) WHERE userCode = ? GROUP BY os';
  const devices = db.all<{ os: string; count: number }>(sql, user.userCode);
  return {
    success: true,
    pushTest: switches.PUSH_TEST ? 'on' : 'off',
    devices: devices.map(({ os, count }) => `${count} ${os}`).join(', ') || 'none',
  };
}

function fixLocation({ service: { db } }: UserCall): TestAnswer {
  return { success: true, fixed: mendPositions(db) };
}

function serverInfo({ service: { db } }: UserCall): TestAnswer {
  const count = (table: string): number => db.get<{ count: number }>(`SELECT count(*) AS count FROM ${table}`)!.count;
  const size = 'SELECT page_count * page_size AS size FROM pragma_page_count(), pragma_page_size()';
  const megabytes = (bytes: number): string => `${(bytes / 2 ** 20).toFixed(1)} MB`;
  return {
    success: true,
    runsSince: new Date(Date.now() - process.uptime() * 1000).toISOString(),
    node: process.version,
    system: `${process.platform} ${process.arch}`,
    memory: megabytes(process.memoryUsage.rss()),
    database: megabytes(db.get<{ size: number }>(size)!.size),
    users: count('users'),
    items: count('items'),
    events: count('events'),
  };
}

function ip({ http }: UserCall): TestAnswer {
  const place = findPlace(http.request.ip);
  return { success: place !== undefined, ip: http.request.ip, ...place };
}
