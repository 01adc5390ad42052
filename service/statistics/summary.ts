import type { LanguageCode, ServiceSummary } from '../../src/core/protocol.ts';
import { type Database, seconds } from '../database.ts';
import { IS_FULL } from '../items/item.ts';
import { text } from '../texts.ts';
import { serverTime } from '../times.ts';

/** What is counted, by the key of its name. Every row belongs to an item. */
const subjects: [name: string, rows: string][] = [
  ['items', 'shared WHERE isWish = 0'],
  ['app.menu.wishlist', 'shared WHERE isWish <> 0'],
  ['users', `members JOIN shared USING (itemCode) WHERE ${IS_FULL}`],
  ['bookings', 'bookings JOIN shared USING (itemCode)'],
  ['item.costs.title', 'costs JOIN shared USING (itemCode)'],
  ['item.movement', 'movements JOIN shared USING (itemCode)'],
  ['item.button.notes', 'notes JOIN shared USING (itemCode)'],
];

/** The service's own items don't count. */
const SHARED = `SELECT itemCode, json_extract(config, '$.isPublic') <> 0 AS isPublic,
  json_extract(config, '$.isWish') AS isWish FROM items WHERE itemCode > 1000`;

/** How much there is in the service, with items that strangers can find and with others. */
export function summarise(db: Database, langCode: LanguageCode): ServiceSummary {
  const counts = subjects.map(([name, rows]) => {
    const sql = `WITH shared AS MATERIALIZED (${SHARED})
      SELECT count(*) FILTER (WHERE isPublic) AS public, count(*) FILTER (WHERE NOT isPublic) AS private FROM ${rows}`;
    return [text(langCode, name), db.get(sql)];
  });
  const { first } = db.get<{ first: number | null }>('SELECT min(createTime) AS first FROM items')!;
  const charts = { counts: Object.fromEntries(counts) };
  return { minDate: serverTime(first ?? seconds()), maxDate: serverTime(), charts };
}
