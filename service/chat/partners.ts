/*
 * Decides from the database whom a user may write to. Oneself, reserved codes and deleted or
 * unknown users are refused first, and an existing conversation is then enough. Otherwise an item
 * requires that both are members and the writer may know the other; without an item the two must
 * be acquainted.
 */
import { isKnown, isReserved } from '../acquaintances.ts';
import type { Database } from '../database.ts';
import { getItem, type MemberRow, settingsOf } from '../items/item.ts';
import { Viewer } from '../items/viewer.ts';

/** Whether somebody may write to a person, about an item or without one: he knows who that is. */
export function mayWriteTo(db: Database, userCode: number, itemCode: number, otherCode: number): boolean {
  const sql = 'SELECT 1 FROM users WHERE userCode = ? AND deleted = 0';
  if (userCode === otherCode || isReserved(otherCode) || !db.get(sql, otherCode)) return false;
  // Comes before the membership check: `leaveConversation` removes only the row for `EVERYBODY`,
  // so two people can go on talking after one has left.
  const talked = 'SELECT 1 FROM conversations WHERE userCode = ? AND itemCode = ? AND otherCode = ?';
  if (db.get(talked, userCode, itemCode, otherCode)) return true;
  if (itemCode > 0) return knowsMember(db, userCode, itemCode, otherCode);
  return isKnown(db, userCode, otherCode);
}

function knowsMember(db: Database, userCode: number, itemCode: number, otherCode: number): boolean {
  const item = getItem(db, itemCode);
  const members = db.all<MemberRow>('SELECT * FROM members WHERE itemCode = ? AND removed = 0', itemCode);
  const self = members.find((member) => member.userCode === userCode);
  const isThere = members.some((member) => member.userCode === otherCode);
  if (!item || !self || !isThere) return false;
  return new Viewer(self, members, settingsOf(item).isAnonymized === 1).knows(otherCode);
}
