import { APPROVE, DECLINE, type ItemToApprove, MAKE_PRIVATE } from '../../src/core/protocol.ts';
import { type Database, seconds } from '../database.ts';
import { getItem, type ItemRow, noteChange, settingsOf } from './item.ts';
import { picturesOf } from './item-fields.ts';
import { isReleased, renewRequests } from './preview.ts';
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

/** What can be decided of an item, by the code of the decision. */
export const decisions: ReadonlyMap<number, Partial<ItemSettings>> = new Map([
  [APPROVE, { isApproved: APPROVED }],
  [DECLINE, { isApproved: DECLINED }],
  [MAKE_PRIVATE, { isPublic: 0 }],
]);

/**
 * Changes settings that aren't the members' own business, for all of these items or none. `declines` is what a super
 * user has decided: once declined, also by making it private, an item is never released by its owner.
 */
export function changeSettings(
  db: Database,
  items: readonly ItemRow[],
  changes: Partial<ItemSettings>,
  declines?: boolean,
): void {
  db.change((rev) => {
    for (const item of items) {
      const before = settingsOf(item);
      const settings = { ...before, ...changes };
      // What is private waits for nobody. Its owner may have made it so since the list was read.
      if (settings.isPublic === 0) settings.isApproved = APPROVED;
      const isStillDeclined = settings.isApproved === DECLINED || (item.isDeclined === 1 && !isReleased(settings));
      const sql = 'UPDATE items SET config = ?, isDeclined = ?, modifyTime = ? WHERE itemCode = ?';
      db.run(sql, JSON.stringify(settings), (declines ?? isStillDeclined) ? 1 : 0, seconds(), item.itemCode);
      noteChange(db, item.itemCode, rev);
      renewRequests(db, item.itemCode, before, settings);
    }
  });
}

/** Those that a super user has chosen. Some may have been deleted meanwhile. */
export function readChosenItems(db: Database, chosen: unknown): ItemRow[] {
  const codes = (Array.isArray(chosen) ? chosen : []).map((item) => Number(item?.code));
  return codes.flatMap((code) => (Number.isSafeInteger(code) && getItem(db, code)) || []);
}
