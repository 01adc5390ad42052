import type { ItemToApprove } from '../../src/core/protocol.ts';
import { type Database, seconds } from '../database.ts';
import { getItem, type ItemRow, noteChange, settingsOf } from './item.ts';
import { picturesOf } from './item-fields.ts';
import { APPROVED, DECLINED, type ItemSettings, USED_WHILE_WAITING, WAITING } from './settings.ts';

/** Items that strangers shall find as soon as somebody has looked at them, by their owners. */
export function listItemsToApprove(db: Database): ItemToApprove[] {
  const sql = `SELECT items.*, users.name AS owner FROM items JOIN users USING (userCode)
    WHERE json_extract(config, '$.isPublic') <> 0
      AND json_extract(config, '$.isApproved') IN (${WAITING}, ${USED_WHILE_WAITING})
    ORDER BY owner, itemCode`;
  return db.all<ItemRow & { owner: string }>(sql).map((item) => {
    const picture = picturesOf(db, item.itemCode)?.displayPic;
    return {
      code: item.itemCode,
      name: item.name,
      info: item.info,
      group: item.owner,
      sortAndGroupBy: `${item.owner} ${item.userCode}`,
      picture: picture ? `kvi/item/small/${picture}` : '',
      category: Number(settingsOf(item).category),
    };
  });
}

/** What can be decided of an item, by the code of the decision. One that is private from now on waits for nobody. */
export const decisions: ReadonlyMap<number, Partial<ItemSettings>> = new Map([
  [1, { isApproved: APPROVED }],
  [2, { isApproved: DECLINED }],
  [3, { isApproved: APPROVED, isPublic: 0 }],
]);

/** Changes settings that aren't the members' own business, for all of these items or none. */
export function changeSettings(db: Database, items: readonly ItemRow[], changes: Partial<ItemSettings>): void {
  db.change((rev) => {
    for (const item of items) {
      const config = JSON.stringify({ ...settingsOf(item), ...changes });
      db.run('UPDATE items SET config = ?, modifyTime = ? WHERE itemCode = ?', config, seconds(), item.itemCode);
      noteChange(db, item.itemCode, rev);
    }
  });
}

/** Those that a super user has chosen. Some may have been deleted meanwhile. */
export function readChosenItems(db: Database, chosen: unknown): ItemRow[] {
  const codes = (Array.isArray(chosen) ? chosen : []).map((item) => Number(item?.code));
  return codes.flatMap((code) => (Number.isSafeInteger(code) && getItem(db, code)) || []);
}
