import { EVERYBODY } from '../../src/core/protocol.ts';
import { Refused } from '../calls.ts';
import { readChatPicture } from '../chat/chat-picture.ts';
import type { Database } from '../database.ts';
import { updateClosing } from './booking-terms.ts';
import { endUses } from './departures.ts';
import {
  getItem,
  getMember,
  IS_FULL,
  type ItemRow,
  isFull,
  type MemberRow,
  type Membership,
  noteChange,
  renewReceivers,
} from './item.ts';
import { changeAdmins, unlinkMember } from './members.ts';

/** Hands an item to another member. The former owner goes on administering it. */
export function switchOwner(db: Database, itemCode: number, userCode: number): void {
  const member = getMember(db, itemCode, userCode);
  if (!member || !isFull(member)) throw new Refused();
  const former = getItem(db, itemCode)!;
  db.change((rev) => {
    db.run('UPDATE items SET userCode = ? WHERE itemCode = ?', userCode, itemCode);
    changeAdmins(db, itemCode, { added: [userCode] });
    const own = 'UPDATE members SET throughGroup = 0, adminThroughGroup = 0 WHERE itemCode = ? AND userCode = ?';
    db.run(own, itemCode, userCode);
    updateClosing(db, former);
    renewReceivers(db, itemCode, rev);
    noteChange(db, itemCode, rev);
  });
}

/** A wish has come true: from now on it's an item like the others. */
export function transferWish(db: Database, { item: { itemCode }, settings }: Membership): void {
  if (!settings.isWish) return;
  db.change((rev) => {
    db.run("UPDATE items SET config = json_set(config, '$.isWish', 0) WHERE itemCode = ?", itemCode);
    noteChange(db, itemCode, rev);
  });
}

/** Deletes an item for everybody, with all that was entered and said in it. */
export function deleteItem(db: Database, { itemCode }: ItemRow): void {
  db.change((rev) => {
    discardChatPictures(db, itemCode);
    db.run('DELETE FROM messages WHERE channel = ?', String(itemCode));
    db.run('DELETE FROM conversations WHERE itemCode = ? AND otherCode = ?', itemCode, EVERYBODY);
    const sql = 'UPDATE members SET removed = 1, rev = ?, newsRev = ? WHERE itemCode = ? AND removed = 0';
    db.run(sql, rev, rev, itemCode);
    const groups = 'UPDATE clock SET groupsRev = ? WHERE EXISTS (SELECT 1 FROM groupItems WHERE itemCode = ?)';
    db.run(groups, rev, itemCode);
    db.run('DELETE FROM items WHERE itemCode = ?', itemCode);
  });
}

/** Somebody gives up his account: what he owns goes to who is most likely to go on with it. */
export function leaveItems(db: Database, userCode: number): void {
  const sql = 'SELECT * FROM members WHERE userCode = ? AND removed = 0';
  db.change((rev) => {
    for (const { itemCode } of db.all<MemberRow>(sql, userCode)) {
      const item = getItem(db, itemCode)!;
      const heir = item.userCode === userCode ? findHeir(db, item) : undefined;
      if (item.userCode === userCode && heir === undefined) {
        deleteItem(db, item);
        continue;
      }
      if (heir !== undefined) {
        // Until now the owner was paid for what he used himself.
        endUses(db, itemCode, userCode);
        switchOwner(db, itemCode, heir);
      }
      unlinkMember(db, itemCode, userCode);
    }
    const left = db.run('DELETE FROM groupUsers WHERE userCode = ?', userCode);
    if (left > 0) db.run('UPDATE clock SET groupsRev = ?', rev);
  });
}

/** Another administrator, else the member who has been there for longest. */
function findHeir(db: Database, { itemCode, userCode }: ItemRow): number | undefined {
  const sql = `SELECT userCode FROM members WHERE itemCode = ? AND userCode <> ? AND ${IS_FULL}
    ORDER BY admin DESC, memberCode LIMIT 1`;
  return db.get<MemberRow>(sql, itemCode, userCode)?.userCode;
}

/** Pictures that were sent there, also as comments on notes. Others may be named in what somebody has written. */
function discardChatPictures(db: Database, itemCode: number): void {
  const sql = `SELECT iif(json_valid(object), object ->> '$.newNoteChat.chatObject', object) AS picture
    FROM messages WHERE channel = ? AND object LIKE '%chatPicture||%'`;
  for (const { picture } of db.all<{ picture: string | null }>(sql, String(itemCode))) {
    const { fileName } = readChatPicture(picture);
    if (fileName) db.insert('discardedPictures', { kind: 'chatImages', reference: fileName });
  }
}
