import { Refused } from '../calls.ts';
import { locationCard } from '../chat/cards.ts';
import { postEvent } from '../chat/post.ts';
import { type Database, seconds } from '../database.ts';
import { noteAdded } from '../events.ts';
import type { Position } from './input.ts';
import { type ItemRow, type Membership, noteChange } from './item.ts';

/** A member tells where he has left the item. */
export function moveItem(db: Database, { item, settings, member, isAdmin }: Membership, position: Position): void {
  if (!settings.hasLocation || !(isAdmin || settings.hasLocationUserChange)) throw new Refused();
  setPlace(db, item, member.userCode, position);
}

/** Where the item's place is only for strangers who search, its members aren't told who was there. */
export function setPlace(
  db: Database,
  { itemCode, ...item }: ItemRow,
  userCode: number,
  { lat, lng }: Position,
  isTold = true,
): void {
  if (item.lat === lat && item.lng === lng) return;
  db.change((rev) => {
    db.run('UPDATE items SET lat = ?, lng = ? WHERE itemCode = ?', lat, lng, itemCode);
    noteChange(db, itemCode, rev, 'location');
    if (!isTold) return;
    noteAdded(db, 'location', userCode);
    const placeCode = db.insert('places', { itemCode, userCode, lat, lng, createTime: seconds() });
    postEvent(db, itemCode, userCode, locationCard(placeCode, lat, lng));
  });
}
