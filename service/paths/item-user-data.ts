import { type Answer, type PeopleAnswer, SAMPLE_ITEM_CODE } from '../../src/core/protocol.ts';
import type { User } from '../accounts.ts';
import { Refused, type UserCall } from '../calls.ts';
import { DAY, type Database } from '../database.ts';
import { addToGroup, listGroupUsers, removeFromGroup } from '../items/groups.ts';
import { readCodes, readNumber } from '../items/input.ts';
import { invite, readPeople, refuseTooManyInvitations } from '../items/invitations.ts';
import {
  administeredItem,
  getItem,
  getMember,
  type ItemRow,
  isBanned,
  listRequests,
  settingsOf,
} from '../items/item.ts';
import { inviteMember, inviteMembers, linkMember, unlinkMember, withoutBanned } from '../items/members.ts';
import { isReleased } from '../items/preview.ts';
import { countFollower } from '../links.ts';
import { mailAccepted, mailRequest } from '../news-mails.ts';
import type { Params } from '../params.ts';
import { userPath } from '../path.ts';
import { keepPreview } from '../preview-account.ts';
import { explained, toMessage } from '../refusals.ts';
import { countWithin } from '../throttle.ts';

/** Who shares an item: invitations, requests to join, and the end of both. */
export default userPath('itemUserData', {
  add: explained(add),
  addItems: explained(addItems),
  accept: explained(accept),
  request: explained(request),
  delete: explained(remove),
  ban: explained(ban),
});

/** Invites people and groups of people to one item or to several. */
function add(call: UserCall): PeopleAnswer {
  const { params, user, service } = call;
  const { db } = service;
  const codes = params.has('items') ? readCodes(params.json('items')) : [params.number('itemCode')];
  const items = codes.map((itemCode) => administeredItem(db, itemCode, user).item);
  const groups = readCodes(params.json('groups'));
  const people = readPeople(params.json('users'));
  const inGroups = groups.flatMap((group) => listGroupUsers(db, group, user.tenantAdmin === 1));
  refuseTooManyInvitations(call, people.length + inGroups.length, items.length);
  const errors = letIn(call, items, () => {
    for (const group of groups) addGroup(call, items, group);
    return invite(call, items, people);
  });
  const isDone = errors.length === 0 || errors.length < people.length + groups.length;
  return { success: isDone, ...(errors.length > 0 && { errors }) };
}

/** Whoever had asked to join one of the items, and is in it afterwards, hears of it. */
function letIn<Result>({ service: { db }, http }: UserCall, items: readonly ItemRow[], add: () => Result): Result {
  const requests = items.flatMap((item) => listRequests(db, item.itemCode).map((userCode) => ({ item, userCode })));
  const result = db.change(add);
  for (const { item, userCode } of requests) {
    if (getMember(db, item.itemCode, userCode)?.request_accepted) mailAccepted(http.request.server, item, userCode);
  }
  return result;
}

/** The people who are in a group now or, when it gets the items itself, everybody who will ever be. */
function addGroup({ params, user, service: { db } }: UserCall, items: readonly ItemRow[], group: number): void {
  const isTenantAdmin = user.tenantAdmin === 1;
  const userCodes = listGroupUsers(db, group, isTenantAdmin);
  if (params.flag('addItemToGroup')) {
    if (!isTenantAdmin) throw new Refused();
    addToGroup(db, group, { items: items.map(({ itemCode }) => itemCode) });
    return;
  }
  for (const { itemCode } of items) inviteMembers(db, itemCode, withoutBanned(db, itemCode, userCodes));
}

/** Invites one person to several items. */
function addItems(call: UserCall): PeopleAnswer {
  const { params, user, service } = call;
  const codes = readCodes(params.json('items'));
  const items = codes.map((itemCode) => administeredItem(service.db, itemCode, user).item);
  const errors = letIn(call, items, () => invite(call, items, [{ userCode: params.value('userCode') }]));
  return errors.length > 0 ? { success: false, errors } : { success: true };
}

/** The user accepts an invitation, that of a link included, or an administrator somebody who wants to join. */
function accept(call: UserCall): Answer {
  const { params, user, service } = call;
  const { db } = service;
  if (params.has('itemCodeExternal')) return followLink(call);
  const itemCode = params.number('itemCode');
  const userCode = params.number('userCode');
  if (itemCode === SAMPLE_ITEM_CODE) acceptSample(db, user);
  else if (userCode === undefined) {
    if (!getMember(db, itemCode ?? 0, user.userCode)) throw new Refused();
    linkMember(db, itemCode!, user.userCode, { invitation_accepted: true });
  } else {
    const { item } = administeredItem(db, itemCode, user);
    if (!getMember(db, item.itemCode, userCode)) throw answered(call);
    letIn(call, [item], () => inviteMember(db, item.itemCode, userCode));
  }
  return { success: true };
}

function acceptSample(db: Database, { userCode }: User): void {
  db.change((rev) => {
    const sql = 'UPDATE users SET sampleAcceptedRev = ? WHERE userCode = ? AND sampleAcceptedRev IS NULL';
    db.run(sql, rev, userCode);
  });
}

/** Whoever has an item's link may ask to join it. */
function followLink(call: UserCall): Answer {
  const { params, user, langCode, service } = call;
  const sql = 'SELECT * FROM items WHERE itemCodePublic = ?';
  const item = service.db.get<ItemRow>(sql, params.text('itemCodeExternal'));
  if (!item) throw new Refused({ serverMessages: [toMessage(langCode, 'invite.link', 'invite.link.invalid.text')] });
  countFollower(service.db, params.text('tid'), user);
  return askToJoin(call, item);
}

/** Asks to join an item that everybody can find. */
function request(call: UserCall): Answer {
  const { params, service } = call;
  const item = getItem(service.db, readNumber(params.value('itemCode')));
  if (!item || !isReleased(settingsOf(item))) throw new Refused();
  return askToJoin(call, item);
}

function askToJoin({ user, langCode, service: { db }, http }: UserCall, item: ItemRow): Answer {
  const { itemCode } = item;
  const { userCode } = user;
  keepPreview(user);
  if (isBanned(db, itemCode, user)) {
    throw new Refused({ serverMessages: [toMessage(langCode, 'general.server.error.title', 'request.banned.text')] });
  }
  const member = getMember(db, itemCode, userCode);
  if (!member?.invitation_accepted) {
    linkMember(db, itemCode, userCode, { invitation_accepted: true });
    // Who withdraws it and asks again has been heard of.
    const isNews = !member?.request_accepted && countWithin(db, `request of ${userCode} for ${itemCode}`, 1, DAY) === 0;
    if (isNews) mailRequest(http.request.server, item, user.name);
  }
  return { success: true };
}

/** Members leave by themselves, others are removed by an administrator. An item is never without its owner. */
function remove(call: UserCall): Answer {
  const { params, user, service } = call;
  const { db } = service;
  const itemCode = params.number('itemCode') ?? 0;
  db.change(() => {
    if (params.has('group')) {
      administeredItem(db, itemCode, user);
      removeFromGroup(db, readNumber(params.value('group')), { items: [itemCode] });
      return;
    }
    for (const userCode of readRemoved(params, user)) end(call, userCode);
  });
  return { success: true };
}

/** Who names nobody means himself; an empty code is nobody's. */
function readRemoved(params: Params, { userCode }: User): number[] {
  if (params.has('users')) return readCodes(params.json('users'));
  return [params.has('userCode') ? readNumber(params.value('userCode')) : userCode];
}

/** The same for somebody who can't ask to join again. */
function ban(call: UserCall): Answer {
  end(call, readNumber(call.params.value('userCode')), true);
  return { success: true };
}

/**
 * Who has left already is gone. Who declines a request or an invitation, or withdraws his own request, doesn't mean
 * somebody who has become a member meanwhile.
 */
function end(call: UserCall, userCode: number, banned = false): void {
  const { params, user, service } = call;
  const { db } = service;
  const itemCode = params.number('itemCode') ?? 0;
  keepPreview(user);
  if (userCode !== user.userCode) administeredItem(db, itemCode, user);
  const item = getItem(db, itemCode);
  const member = getMember(db, itemCode, userCode);
  if (!item || !member) return;
  if (item.userCode === userCode) throw new Refused();
  const isAnswered =
    (params.flag('onlyRequest') && member.request_accepted) ||
    (params.flag('onlyInvitation') && member.invitation_accepted);
  if (isAnswered) throw answered(call, userCode === user.userCode);
  unlinkMember(db, itemCode, userCode, banned);
}

/** Another administrator was faster than whoever answers the request, or he himself on another device. */
function answered({ langCode }: UserCall, isOwn = false): Refused {
  const message = `request.${isOwn ? 'accepted' : 'answered'}.text`;
  return new Refused({ serverMessages: [toMessage(langCode, 'request.answered.title', message)] });
}
