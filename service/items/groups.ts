import type { UserGroup } from '../../src/core/protocol.ts';
import { MOST_LETTERS } from '../../src/core/text-lengths.ts';
import { introduceGroups } from '../acquaintances.ts';
import { Refused } from '../calls.ts';
import { type Database, seconds } from '../database.ts';
import type { SyncRequest } from '../sync-subject.ts';
import { utcTime } from '../times.ts';
import { readFlag, readText, readTitle } from './input.ts';
import { haveMembershipsChanged, IS_FULL, type MemberRow } from './item.ts';
import { changeAdmins, linkMembers, unlinkMember, withoutBanned } from './members.ts';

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

/** Who shares which items stays as it is. */
export function changeGroup(db: Database, userGroupCode: number, form: GroupForm): void {
  const before = getGroup(db, userGroupCode);
  const group = readGroup(form);
  db.change((rev) => {
    db.update('userGroups', { userGroupCode }, { ...group, modifyTime: seconds() });
    db.run('UPDATE clock SET groupsRev = ?', rev);
    if (group.admin === before.admin) return;
    const { users, items } = listParts(db, userGroupCode);
    for (const itemCode of items) {
      if (group.admin) changeAdmins(db, itemCode, { added: listFull(db, itemCode, users), throughGroup: true });
      else endGroupRights(db, itemCode);
    }
  });
}

/** Deletes a group. One that is gone already stays gone. */
export function removeGroup(db: Database, userGroupCode: number): void {
  if (!db.get('SELECT 1 FROM userGroups WHERE userGroupCode = ?', userGroupCode)) return;
  takeFromGroup(db, userGroupCode, () => db.run('DELETE FROM userGroups WHERE userGroupCode = ?', userGroupCode));
}

/** Whoever is new to the group, or to whom it brings an item, shares what the group has. */
export function addToGroup(db: Database, userGroupCode: number, { users = [], items = [] }: GroupParts): void {
  const { admin } = getGroup(db, userGroupCode);
  db.change((rev) => {
    const add = (table: string, code: number): boolean =>
      db.run(`INSERT OR IGNORE INTO ${table} VALUES (?, ?)`, userGroupCode, code) > 0;
    const newUsers = users.filter((code) => add('groupUsers', code));
    const newItems = items.filter((code) => add('groupItems', code));
    db.run('UPDATE clock SET groupsRev = ?', rev);
    introduceGroups(db);
    const all = listParts(db, userGroupCode);
    for (const itemCode of all.items) {
      bringIn(db, itemCode, newItems.includes(itemCode) ? all.users : newUsers, admin === 1);
    }
  });
}

export function removeFromGroup(db: Database, userGroupCode: number, { users = [], items = [] }: GroupParts): void {
  getGroup(db, userGroupCode);
  takeFromGroup(db, userGroupCode, () => {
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
        ...(isTenantAdmin && { userCount: parts.users.length, itemCount: parts.items.length }),
        createTime: utcTime(createTime),
        modifyTime: utcTime(modifyTime),
      };
      return [userGroupCode, entry];
    }),
  );
}

export function findGroup(db: Database, userGroupCode: number): GroupRow | undefined {
  return db.get<GroupRow>('SELECT * FROM userGroups WHERE userGroupCode = ?', userGroupCode);
}

export function getGroup(db: Database, userGroupCode: number): GroupRow {
  const group = findGroup(db, userGroupCode);
  if (!group) throw new Refused();
  return group;
}

export function listParts(db: Database, userGroupCode: number): { users: number[]; items: number[] } {
  const users = 'SELECT userCode FROM groupUsers WHERE userGroupCode = ? ORDER BY userCode';
  const items = 'SELECT itemCode FROM groupItems WHERE userGroupCode = ? ORDER BY itemCode';
  return {
    users: db.all<MemberRow>(users, userGroupCode).map(({ userCode }) => userCode),
    items: db.all<MemberRow>(items, userGroupCode).map(({ itemCode }) => itemCode),
  };
}

/** Makes a group smaller: what its people had only through it ends. */
function takeFromGroup(db: Database, userGroupCode: number, write: () => void): void {
  db.change((rev) => {
    const { items } = listParts(db, userGroupCode);
    write();
    db.run('UPDATE clock SET groupsRev = ?', rev);
    for (const itemCode of items) {
      endGroupRights(db, itemCode);
      const sql = `SELECT userCode FROM members WHERE itemCode = ? AND removed = 0 AND throughGroup = 1
        AND userCode NOT IN (${GIVEN})`;
      for (const { userCode } of db.all<MemberRow>(sql, itemCode, itemCode)) {
        unlinkMember(db, itemCode, userCode);
      }
    }
  });
}

/** To whom groups give an item. */
const GIVEN = `SELECT groupUsers.userCode FROM userGroups JOIN groupUsers USING (userGroupCode)
  JOIN groupItems USING (userGroupCode) WHERE groupItems.itemCode = ?`;

/** Whoever administers an item because of groups, and is in none any more that says so, is an ordinary member. */
function endGroupRights(db: Database, itemCode: number): void {
  const sql = `SELECT userCode FROM members WHERE itemCode = ? AND removed = 0 AND adminThroughGroup = 1
    AND userCode NOT IN (${GIVEN} AND userGroups.admin = 1)`;
  const removed = db.all<MemberRow>(sql, itemCode, itemCode).map(({ userCode }) => userCode);
  changeAdmins(db, itemCode, { removed });
}

/** Lets people share an item because of their group. */
function bringIn(db: Database, itemCode: number, userCodes: readonly number[], isAdmin: boolean): void {
  const people = withoutBanned(db, itemCode, userCodes);
  const present = new Set(listFull(db, itemCode, people));
  const missing = people.filter((userCode) => !present.has(userCode));
  const link = { invitation_accepted: true, request_accepted: true, throughGroup: true };
  linkMembers(db, itemCode, missing, link);
  if (isAdmin) changeAdmins(db, itemCode, { added: people, throughGroup: true });
}

/** Those of some people who share an item. */
function listFull(db: Database, itemCode: number, userCodes: readonly number[]): number[] {
  const sql = `SELECT userCode FROM members WHERE itemCode = ? AND ${IS_FULL}
    AND userCode IN (SELECT value FROM json_each(?))`;
  return db.all<MemberRow>(sql, itemCode, JSON.stringify(userCodes)).map(({ userCode }) => userCode);
}

function readGroup({ name, description, admin, isPublic }: GroupForm) {
  return {
    name: readTitle(name, MOST_LETTERS.groupName),
    description: readText(description, MOST_LETTERS.groupDescription),
    admin: readFlag(admin),
    isPublic: readFlag(isPublic),
  };
}

function toMap(codes: readonly number[]): Record<string, true> {
  return Object.fromEntries(codes.map((code) => [code, true]));
}
