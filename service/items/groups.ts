import type { UserGroup } from '../../src/core/protocol.ts';
import { introduceGroups } from '../acquaintances.ts';
import { Refused } from '../calls.ts';
import { type Database, seconds } from '../database.ts';
import type { SyncRequest } from '../sync-subject.ts';
import { utcTime } from '../times.ts';
import { readFlag, readText, readTitle } from './input.ts';
import { getItem, getMember, haveMembershipsChanged, isFull, type MemberRow } from './item.ts';
import { linkMember, setAdmins, unlinkMember } from './members.ts';

/** People who share several items together: whoever belongs to a group is a member of each of its items. */
interface GroupRow {
  userGroupCode: number;
  owner: number;
  name: string;
  description: string;
  /** 1: its people administer its items. */
  admin: 0 | 1;
  /** 1: everybody may choose it. */
  isPublic: 0 | 1;
  createTime: number;
  modifyTime: number;
}

export type GroupForm = Record<'name' | 'description' | 'admin' | 'isPublic', unknown>;

/** What is added to a group or taken out of it. */
export interface GroupParts {
  users?: readonly number[];
  items?: readonly number[];
}

export function addGroup(db: Database, owner: number, form: GroupForm): number {
  const times = { createTime: seconds(), modifyTime: seconds() };
  return db.change((rev) => {
    db.run('UPDATE clock SET groupsRev = ?', rev);
    return db.insert('userGroups', { owner, ...readGroup(form), ...times });
  });
}

export function changeGroup(db: Database, userGroupCode: number, form: GroupForm): void {
  const { name, description, admin, isPublic } = readGroup(form);
  changeMemberships(db, userGroupCode, listParts(db, userGroupCode), () => {
    const sql = `UPDATE userGroups SET name = ?, description = ?, admin = ?, isPublic = ?, modifyTime = ?
      WHERE userGroupCode = ?`;
    db.run(sql, name, description, admin, isPublic, seconds(), userGroupCode);
  });
}

/** Deletes a group. One that is gone already stays gone. */
export function removeGroup(db: Database, userGroupCode: number): void {
  if (!db.get('SELECT 1 FROM userGroups WHERE userGroupCode = ?', userGroupCode)) return;
  changeMemberships(db, userGroupCode, listParts(db, userGroupCode), () => {
    db.run('DELETE FROM userGroups WHERE userGroupCode = ?', userGroupCode);
  });
}

export function addToGroup(db: Database, userGroupCode: number, { users = [], items = [] }: GroupParts): void {
  changeMemberships(db, userGroupCode, { users, items }, () => {
    for (const code of users) db.run('INSERT OR IGNORE INTO groupUsers VALUES (?, ?)', userGroupCode, code);
    for (const code of items) db.run('INSERT OR IGNORE INTO groupItems VALUES (?, ?)', userGroupCode, code);
    introduceGroups(db);
  });
}

export function removeFromGroup(db: Database, userGroupCode: number, { users = [], items = [] }: GroupParts): void {
  changeMemberships(db, userGroupCode, { users, items }, () => {
    const [user, item] = ['groupUsers', 'groupItems'].map((table) => `DELETE FROM ${table} WHERE userGroupCode = ?`);
    for (const code of users) db.run(`${user} AND userCode = ?`, userGroupCode, code);
    for (const code of items) db.run(`${item} AND itemCode = ?`, userGroupCode, code);
  });
}

/** The people of a group that somebody may choose for his items. */
export function listGroupUsers(db: Database, userGroupCode: number, isTenantAdmin: boolean): number[] {
  const { isPublic } = getGroup(db, userGroupCode);
  if (!isPublic && !isTenantAdmin) throw new Refused();
  return listParts(db, userGroupCode).users;
}

/** Whether a user may have to hear of other groups, or of other items in them, than at a tick. */
export function haveGroupsChanged(db: Database, { userCode, since }: SyncRequest): boolean {
  const { groupsRev } = db.get<{ groupsRev: number }>('SELECT groupsRev FROM clock')!;
  return groupsRev > since || (groupsRev > 0 && haveMembershipsChanged(db, userCode, since));
}

/** All groups that a user has to know of: those that he may choose and those that have his items. */
export function listGroups(db: Database, userCode: number, isTenantAdmin: boolean): Record<string, UserGroup> {
  const own = 'SELECT itemCode FROM members WHERE userCode = ? AND removed = 0';
  const sql = `SELECT * FROM userGroups WHERE isPublic = 1 OR ? = 1
    OR userGroupCode IN (SELECT userGroupCode FROM groupItems WHERE itemCode IN (${own})) ORDER BY userGroupCode`;
  const groups = db.all<GroupRow>(sql, isTenantAdmin ? 1 : 0, userCode);
  // The client can't show people and items that it doesn't know.
  const known = 'SELECT otherCode FROM acquaintances WHERE userCode = ?';
  const people = new Set(db.all<{ otherCode: number }>(known, userCode).map(({ otherCode }) => otherCode));
  const items = new Set(db.all<MemberRow>(own, userCode).map(({ itemCode }) => itemCode));
  return Object.fromEntries(
    groups.map(({ userGroupCode, createTime, modifyTime, ...group }) => {
      const parts = listParts(db, userGroupCode);
      const entry: UserGroup = {
        ...group,
        users: toMap(parts.users.filter((code) => code === userCode || people.has(code))),
        items: toMap(parts.items.filter((code) => items.has(code))),
        createTime: utcTime(createTime),
        modifyTime: utcTime(modifyTime),
      };
      return [userGroupCode, entry];
    }),
  );
}

export function getGroup(db: Database, userGroupCode: number): GroupRow {
  const group = db.get<GroupRow>('SELECT * FROM userGroups WHERE userGroupCode = ?', userGroupCode);
  if (!group) throw new Refused();
  return group;
}

function listParts(db: Database, userGroupCode: number): { users: number[]; items: number[] } {
  const users = 'SELECT userCode FROM groupUsers WHERE userGroupCode = ? ORDER BY userCode';
  const items = 'SELECT itemCode FROM groupItems WHERE userGroupCode = ? ORDER BY itemCode';
  return {
    users: db.all<MemberRow>(users, userGroupCode).map(({ userCode }) => userCode),
    items: db.all<MemberRow>(items, userGroupCode).map(({ itemCode }) => itemCode),
  };
}

/** Changes a group, and with it who shares which items: `changed` are the people and items that it's about. */
function changeMemberships(db: Database, userGroupCode: number, changed: GroupParts, write: () => void): void {
  getGroup(db, userGroupCode);
  db.change((rev) => {
    const before = listParts(db, userGroupCode);
    write();
    db.run('UPDATE clock SET groupsRev = ?', rev);
    const after = listParts(db, userGroupCode);
    const users = new Set([...before.users, ...after.users]);
    const items = new Set([...before.items, ...after.items]);
    for (const userCode of users) {
      for (const itemCode of items) {
        const isConcerned = changed.users?.includes(userCode) || changed.items?.includes(itemCode);
        if (isConcerned) applyGroups(db, itemCode, userCode);
      }
    }
  });
}

/** What all groups together make of somebody in an item. Whoever is there on his own account stays. */
function applyGroups(db: Database, itemCode: number, userCode: number): void {
  const sql = `SELECT count(*) AS count, ifnull(max(admin), 0) AS admin FROM userGroups
    JOIN groupUsers USING (userGroupCode) JOIN groupItems USING (userGroupCode) WHERE itemCode = ? AND userCode = ?`;
  const given = db.get<{ count: number; admin: number }>(sql, itemCode, userCode)!;
  const member = getMember(db, itemCode, userCode);
  if (given.count === 0 && member?.throughGroup) {
    unlinkMember(db, getItem(db, itemCode)!, userCode);
    return;
  }
  if (given.count > 0 && !(member && isFull(member))) {
    linkMember(db, itemCode, userCode, { invitation_accepted: true, request_accepted: true, throughGroup: true });
  }
  if (given.admin === 1 && member?.admin !== 1) setAdminThroughGroup(db, itemCode, userCode, true);
  if (given.admin === 0 && member?.adminThroughGroup) setAdminThroughGroup(db, itemCode, userCode, false);
}

function setAdminThroughGroup(db: Database, itemCode: number, userCode: number, isAdmin: boolean): void {
  const sql = 'SELECT userCode FROM members WHERE itemCode = ? AND removed = 0 AND admin = 1 AND userCode <> ?';
  const others = db.all<MemberRow>(sql, itemCode, userCode).map((member) => member.userCode);
  setAdmins(db, itemCode, isAdmin ? [...others, userCode] : others);
  const mark = 'UPDATE members SET adminThroughGroup = ? WHERE itemCode = ? AND userCode = ?';
  db.run(mark, isAdmin ? 1 : 0, itemCode, userCode);
}

function readGroup({ name, description, admin, isPublic }: GroupForm) {
  return {
    name: readTitle(name, 45),
    description: readText(description, 256),
    admin: readFlag(admin),
    isPublic: readFlag(isPublic),
  };
}

function toMap(codes: readonly number[]): Record<string, true> {
  return Object.fromEntries(codes.map((code) => [code, true]));
}
