import type { LanguageCode, UserProfileAnswer, UserStatistics } from '../../src/core/protocol.ts';
import { getUser } from '../accounts.ts';
import { isKnown, isReserved, rememberFound } from '../acquaintances.ts';
import { Refused, type UserCall } from '../calls.ts';
import type { Database } from '../database.ts';
import { type ItemRow, isBanned, settingsOf } from '../items/item.ts';
import { isReleased, previewItem } from '../items/preview.ts';
import { userPath } from '../path.ts';
import { text } from '../texts.ts';

/** A person with the items that he offers to everybody. Others see him when they have met him, or when he offers some. */
export default userPath('userProfile', ({ params, user, langCode, service: { db } }: UserCall): UserProfileAnswer => {
  const userCode = params.number('userCode') ?? 0;
  const person = getUser(db, userCode);
  if (person?.deleted !== 0) throw new Refused();
  const released = listReleased(db, userCode);
  const isVisible =
    userCode === user.userCode || user.superUser === 1 || isReserved(userCode) || isKnown(db, user.userCode, userCode);
  if (!isVisible) {
    if (released.length === 0) throw new Refused();
    // Whoever offers something to everybody can be asked about it.
    rememberFound(db, user.userCode, [person]);
  }
  const items = released
    .filter(({ itemCode }) => !isBanned(db, itemCode, user))
    .map(({ itemCode }) => previewItem(db, itemCode, user));
  const { name, picture } = person;
  // Who shares other people's items is nobody else's business.
  const object = { userCode, name, picture, online: 0 as const, items, foreignItems: [] };
  return {
    success: true,
    object: { ...object, ...(user.superUser === 1 && { statistics: countEntries(db, userCode, langCode) }) },
  };
});

/** What can be counted, by the key of its name. */
const tables = {
  items: 'items',
  bookings: 'bookings',
  'item.costs.title': 'costs',
  'item.movement': 'movements',
  'item.button.notes': 'notes',
};

/** The items that somebody has made, and how much he has entered into all that he shares. */
function countEntries(db: Database, userCode: number, langCode: LanguageCode): UserStatistics {
  const count = (table: string): number =>
    db.get<{ count: number }>(`SELECT count(*) AS count FROM ${table} WHERE userCode = ?`, userCode)!.count;
  return Object.fromEntries(Object.entries(tables).map(([name, table]) => [text(langCode, name), count(table)]));
}

function listReleased(db: Database, userCode: number): ItemRow[] {
  const items = db.all<ItemRow>('SELECT * FROM items WHERE userCode = ? ORDER BY itemCode', userCode);
  return items.filter((item) => isReleased(settingsOf(item)));
}
