import type { ItemToApprove } from '../../src/core/protocol.ts';
import type { Database } from '../database.ts';
import { type ItemRow, settingsOf } from './item.ts';
import { picturesOf } from './item-fields.ts';
import { USED_WHILE_WAITING, WAITING } from './save-item.ts';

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
