import { EVERYBODY } from '../../src/core/protocol.ts';
import { channelOf, postEvent } from '../chat/post.ts';
import type { Database } from '../database.ts';
import { type Membership, noteChange } from './item.ts';

/** The places that an item has for pictures. */
export const pictureIds = [1, 2, 3, 4, 5];

/** Puts a picture in one of the item's places, or empties it. */
export function setItemPicture(
  db: Database,
  { item: { itemCode }, member }: Membership,
  pictureId: number,
  reference: string | undefined,
): void {
  db.change((rev) => {
    const sql = 'SELECT displayPic FROM itemPictures WHERE itemCode = ? AND pictureId = ?';
    const { displayPic = 0 } = db.get<{ displayPic: number }>(sql, itemCode, pictureId) ?? {};
    db.run('DELETE FROM itemPictures WHERE itemCode = ? AND pictureId = ?', itemCode, pictureId);
    if (reference) db.insert('itemPictures', { itemCode, pictureId, reference, displayPic });
    chooseDisplayPicture(db, itemCode);
    noteChange(db, itemCode, rev);
    tellOnce(db, itemCode, member.userCode);
  });
}

/** The picture that stands for the item; without a choice it stays the one that it is. */
export function setDisplayPicture(db: Database, { item: { itemCode } }: Membership, pictureId?: number): void {
  db.change((rev) => {
    chooseDisplayPicture(db, itemCode, pictureId);
    noteChange(db, itemCode, rev);
  });
}

/** There is one as long as there are pictures. */
function chooseDisplayPicture(db: Database, itemCode: number, wanted = 0): void {
  const sql = `SELECT pictureId FROM itemPictures WHERE itemCode = ?
    ORDER BY pictureId = ? DESC, displayPic DESC, pictureId LIMIT 1`;
  const { pictureId = 0 } = db.get<{ pictureId: number }>(sql, itemCode, wanted) ?? {};
  db.run('UPDATE itemPictures SET displayPic = pictureId = ? WHERE itemCode = ?', pictureId, itemCode);
}

/** Several pictures that are changed one after the other are one event. */
function tellOnce(db: Database, itemCode: number, userCode: number): void {
  const sql = 'SELECT fromUserCode, object FROM messages WHERE channel = ? ORDER BY chatCode DESC LIMIT 1';
  const newest = db.get<{ fromUserCode: number; object: string }>(sql, channelOf(itemCode, userCode, EVERYBODY));
  // Of a new item nobody has heard yet.
  if (!newest || (newest.object === 'itemPictures' && newest.fromUserCode === userCode)) return;
  postEvent(db, itemCode, userCode, 'itemPictures');
}
