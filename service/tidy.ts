import { DAY, type Database, seconds } from './database.ts';
import { DEVICE_AGE } from './identity.ts';
import type { Service } from './service.ts';
import { LOGIN_ENDS, SESSION_ENDS } from './sessions.ts';

/** How long rows stay that clients never see, from the time in the column. */
const ages: [table: string, column: string, age: number][] = [
  // No client asks again that late whether its first request had come.
  ['additions', 'createTime', 60 * DAY],
  ['feedback', 'createTime', 90 * DAY],
  ['sessions', 'useTime', SESSION_ENDS],
  ['logins', 'useTime', LOGIN_ENDS],
  // What the log-in form knows of a browser is worth as much as that browser's cookie.
  ['devices', 'useTime', DEVICE_AGE],
  // Statistics look back a year.
  ['events', 'createTime', 400 * DAY],
];

/** Where somebody was is nobody's business for long. */
const ADDRESS_AGE = 28 * DAY;

const lastTimes = new WeakMap<Database, number>();

/** Once a day, what nobody needs any more goes. */
export function tidyUp({ db, pictures }: Pick<Service, 'db' | 'pictures'>): void {
  const time = seconds();
  if (time - (lastTimes.get(db) ?? 0) < DAY) return;
  lastTimes.set(db, time);
  removeOldRows(db);
  for (const [kind, table] of [
    ['cost', 'costPictures'],
    ['ad', 'promotions'],
  ] as const) {
    const isUsed = (name: string) => db.get(`SELECT 1 FROM ${table} WHERE reference = ?`, name) !== undefined;
    // Others are answered meanwhile.
    pictures.forgetUnused(kind, isUsed).catch((error) => console.error(`Unused pictures of ${table}:`, error));
  }
}

/** Answers how many rows have gone. */
export function removeOldRows(db: Database): number {
  const time = seconds();
  db.run('UPDATE events SET ip = NULL WHERE ip IS NOT NULL AND createTime < ?', time - ADDRESS_AGE);
  return ages.reduce(
    (count, [table, column, age]) => count + db.run(`DELETE FROM ${table} WHERE ${column} < ?`, time - age),
    0,
  );
}
