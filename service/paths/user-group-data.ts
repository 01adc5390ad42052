/*
 * Lets those who administer the organisation create, change, fill and empty groups of people. Each
 * of the four actions first passes refuseOthers, then reads its input and hands the work to
 * items/groups.ts. insert and update meet in change, which puts the form together with the stored
 * values. Adding people goes through reach, because some of them may have to be invited first.
 */
import type { PeopleAnswer } from '../../src/core/protocol.ts';
import { saveOnce } from '../additions.ts';
import { Refused, type UserCall } from '../calls.ts';
import type { Database } from '../database.ts';
import {
  addGroup,
  addToGroup,
  changeGroup,
  findGroup,
  type GroupForm,
  getGroup,
  listParts,
  removeFromGroup,
  removeGroup,
} from '../items/groups.ts';
import { readCodes, readNumber, withStored } from '../items/input.ts';
import { reach, readPeople, refuseTooManyInvitations } from '../items/invitations.ts';
import { administeredItem } from '../items/item.ts';
import { userPath } from '../path.ts';
import { explained } from '../refusals.ts';

/** Groups of people who share several items. Who administers the organisation looks after them. */
export default userPath('userGroupData', { insert, update, add: explained(add), delete: explained(remove) });

function insert(call: UserCall): PeopleAnswer {
  refuseOthers(call);
  const { params, user, service } = call;
  const { db } = service;
  const find = (code: number) => findGroup(db, code);
  // The callback decides by known: undefined makes a new group, a code changes the group that is
  // there and answers the same code.
  const userGroupCode = saveOnce(call, params.value('insertId'), readForm(call), find, (form, known) => {
    if (known === undefined) return addGroup(db, user.userCode, form);
    change(db, known, form);
    return known;
  });
  return { success: true, userGroupCode };
}

function update(call: UserCall): PeopleAnswer {
  refuseOthers(call);
  const userGroupCode = codeOf(call);
  change(call.service.db, userGroupCode, readForm(call));
  return { success: true, userGroupCode };
}

function change(db: Database, userGroupCode: number, form: ReturnType<typeof readForm>): void {
  const { name, description, admin, isPublic } = getGroup(db, userGroupCode);
  changeGroup(db, userGroupCode, withStored(form, { name, description, admin, isPublic }));
}

/** Adds people, also new ones by their address, or items that the user administers. */
function add(call: UserCall): PeopleAnswer {
  refuseOthers(call);
  const { params, user, service } = call;
  const { db } = service;
  const userGroupCode = codeOf(call);
  // Read before anything is added, because the filter below needs the former members. With 4 and 7
  // in the group and 7 and 9 coming, only 9 is returned to reach; read afterwards, the list would
  // leave nobody.
  const group = listParts(db, userGroupCode);
  if (params.text('object') === 'item') {
    // All codes are looked up before the first item is added, so one that throws leaves the group
    // unchanged.
    const items = readCodes(params.json('items')).map((code) => administeredItem(db, code, user).item.itemCode);
    // Counts people first, then items: here the members there are and the new items, below the new
    // people and the items there are.
    refuseTooManyInvitations(call, group.users.length, items.length);
    addToGroup(db, userGroupCode, { items });
    return { success: true };
  }
  const people = readPeople(params.json('users'));
  refuseTooManyInvitations(call, people.length, group.items.length);
  const errors = reach(call, ['groupInvitation', getGroup(db, userGroupCode).name], people, (userCodes) => {
    addToGroup(db, userGroupCode, { users: userCodes });
    return userCodes.filter((userCode) => !group.users.includes(userCode));
  });
  // Some may fail while others get in: one error among three people is still a success, with the
  // error listed; three errors among three are none.
  return errors.length > 0 ? { success: errors.length < people.length, errors } : { success: true };
}

/** Takes people or items out of a group or, without any, deletes it. */
function remove(call: UserCall): PeopleAnswer {
  refuseOthers(call);
  const { params, service } = call;
  const userGroupCode = codeOf(call);
  const users = readCodes(params.json('users'));
  const items = readCodes(params.json('items'));
  // The presence of "object" decides, not the lists: with it, two empty lists don't lead to
  // removeGroup.
  if (params.has('object')) removeFromGroup(service.db, userGroupCode, { users, items });
  else removeGroup(service.db, userGroupCode);
  return { success: true };
}

function refuseOthers({ user }: UserCall): void {
  if (user.tenantAdmin !== 1) throw new Refused();
}

function codeOf({ params }: UserCall): number {
  return readNumber(params.value('userGroupCode'));
}

function readForm({ params }: UserCall): GroupForm & { changedFields?: unknown } {
  return {
    name: params.text('name'),
    description: params.text('description'),
    admin: params.value('admin'),
    isPublic: params.value('isPublic'),
    changedFields: params.value('changedFields'),
  };
}
