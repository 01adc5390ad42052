import { introduce } from '../acquaintances.ts';
import { renewConversations } from '../chat/post.ts';
import type { Database } from '../database.ts';
import { getItem, isFull, type MemberRow, settingsOf } from './item.ts';
import { Viewer } from './viewer.ts';

/** Lets those who may know each other know each other, after something has changed for some of them. */
export function introduceMembers(db: Database, itemCode: number, changed: readonly number[]): void {
  db.change((rev) => {
    const isAnonymized = settingsOf(getItem(db, itemCode)!).isAnonymized === 1;
    if (isAnonymized) {
      db.run('UPDATE members SET viewRev = ? WHERE itemCode = ?', rev, itemCode);
      renewConversations(db, itemCode, changed, rev);
    }
    const members = db.all<MemberRow>('SELECT * FROM members WHERE itemCode = ? AND removed = 0', itemCode);
    const people = members.map(({ userCode }) => userCode);
    const everybody = isAnonymized ? people : [...people, ...listFormer(db, itemCode)];
    const news = new Set(changed);
    for (const member of members) {
      const viewer = new Viewer(member, members, isAnonymized);
      const others = news.has(member.userCode) ? everybody : changed;
      const known = others.filter((other) => viewer.knows(other));
      introduce(db, member.userCode, known, rev);
    }
  });
}

/** An entry names people who have left: those who came later don't know them yet. */
export function introduceFormer(db: Database, members: readonly MemberRow[], named: readonly number[]): void {
  const former = members.filter(({ removed, userCode }) => removed === 1 && named.includes(userCode));
  if (former.length === 0 || settingsOf(getItem(db, former[0]!.itemCode)!).isAnonymized === 1) return;
  const codes = former.map(({ userCode }) => userCode);
  db.change((rev) => {
    for (const { userCode } of members.filter(isFull)) introduce(db, userCode, codes, rev);
  });
}

/** Those who have left, but stand in what was entered: somebody may still owe them something. */
function listFormer(db: Database, itemCode: number): number[] {
  const sql = `SELECT userCode FROM members WHERE itemCode = ? AND removed = 1
    AND userCode IN (SELECT userCode FROM entryPeople WHERE itemCode = ?)`;
  return db.all<MemberRow>(sql, itemCode, itemCode).map(({ userCode }) => userCode);
}
