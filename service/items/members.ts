import { joinConversation, leaveConversation, postArrivals } from '../chat/post.ts';
import type { Database } from '../database.ts';
import { leaveLaterBookings } from './booking-people.ts';
import { followAdmins } from './booking-terms.ts';
import { endUses } from './departures.ts';
import { introduceMembers } from './introductions.ts';
import {
  getItem,
  getMember,
  isFull,
  type MemberRow,
  noteChange,
  renewReceivers,
  settingsOf,
  tellMembers,
} from './item.ts';
import { endRecurringCosts } from './recurring-costs.ts';

/** What brings somebody to an item. Invited and accepted from both sides, he shares it. */
export interface Link {
  /** He wants to. */
  invitation_accepted?: boolean;
  /** An administrator wants it. */
  request_accepted?: boolean;
  admin?: boolean;
  throughGroup?: boolean;
}

/** Adds to what somebody has to do with an item; who left begins anew. */
export function linkMember(db: Database, itemCode: number, userCode: number, link: Link): void {
  linkMembers(db, itemCode, [userCode], link);
}

/** The same for several people at once. */
export function linkMembers(db: Database, itemCode: number, userCodes: readonly number[], link: Link): void {
  if (userCodes.length === 0) return;
  db.change((rev) => {
    const joined = userCodes.filter((userCode) => writeLink(db, itemCode, userCode, link, rev));
    tellMembers(db, itemCode, rev);
    introduceMembers(db, itemCode, userCodes);
    const owner = getItem(db, itemCode)!.userCode;
    postArrivals(
      db,
      itemCode,
      joined.filter((userCode) => userCode !== owner),
    );
    for (const userCode of joined) joinConversation(db, itemCode, userCode, rev);
  });
}

/** Answers whether he shares the item from now on. */
function writeLink(db: Database, itemCode: number, userCode: number, link: Link, rev: number): boolean {
  const former = getMember(db, itemCode, userCode);
  const merge = (name: keyof Link): number => (link[name] || former?.[name] === 1 ? 1 : 0);
  const flags = [merge('invitation_accepted'), merge('request_accepted'), merge('admin'), merge('throughGroup')];
  db.run(
    `INSERT INTO members (itemCode, userCode, invitation_accepted, request_accepted, admin, throughGroup,
      settingsRev, rev, viewRev, newsRev) VALUES (?, ?, ?, ?, ?, ?, ?, ?, ?, ?)
    ON CONFLICT DO UPDATE SET invitation_accepted = excluded.invitation_accepted,
      request_accepted = excluded.request_accepted, admin = excluded.admin, throughGroup = excluded.throughGroup,
      removed = 0, banned = 0, rev = excluded.rev, viewRev = excluded.viewRev`,
    itemCode,
    userCode,
    ...flags,
    rev,
    rev,
    rev,
    rev,
  );
  return isFull(getMember(db, itemCode, userCode)!) && !(former && isFull(former));
}

/** An administrator wants somebody in his item. Who wanted that himself is in it, everybody else is invited. */
export function inviteMember(db: Database, itemCode: number, userCode: number): void {
  inviteMembers(db, itemCode, [userCode]);
}

/** The same for several people. Answers for whom that is new. */
export function inviteMembers(db: Database, itemCode: number, userCodes: readonly number[]): number[] {
  const invited = userCodes.filter((userCode) => !getMember(db, itemCode, userCode)?.request_accepted);
  linkMembers(db, itemCode, invited, { request_accepted: true });
  return invited;
}

/** Who comes with a group of people is nobody whom the item's administrators have banned. */
export function withoutBanned(db: Database, itemCode: number, userCodes: readonly number[]): number[] {
  const sql = 'SELECT userCode FROM members WHERE itemCode = ? AND banned = 1';
  const banned = new Set(db.all<MemberRow>(sql, itemCode).map(({ userCode }) => userCode));
  return userCodes.filter((userCode) => !banned.has(userCode));
}

/** Somebody has another name or picture: his items show it, also in the lists and sums that clients have made. */
export function showPerson(db: Database, userCode: number): void {
  db.change((rev) => {
    db.run('UPDATE members SET rev = ? WHERE userCode = ?', rev, userCode);
    for (const { itemCode } of db.all<MemberRow>('SELECT itemCode FROM members WHERE userCode = ?', userCode)) {
      for (const list of ['shares', 'costs', 'movement'] as const) noteChange(db, itemCode, rev, list);
    }
  });
}

export interface AdminChanges {
  added?: readonly number[];
  removed?: readonly number[];
  /** Because of a group of people that has the item. */
  throughGroup?: boolean;
}

/** Makes administrators of some members, and ordinary members of others. */
export function changeAdmins(db: Database, itemCode: number, changes: AdminChanges): void {
  const { added = [], removed = [], throughGroup = false } = changes;
  db.change((rev) => {
    const sql = `UPDATE members SET admin = ?, adminThroughGroup = ?, rev = ?
      WHERE itemCode = ? AND userCode = ? AND removed = 0 AND request_accepted = 1 AND admin <> ?`;
    const write = (userCode: number, admin: number): boolean =>
      db.run(sql, admin, admin && throughGroup ? 1 : 0, rev, itemCode, userCode, admin) > 0;
    const changed = [...added.filter((code) => write(code, 1)), ...removed.filter((code) => write(code, 0))];
    if (changed.length === 0) return;
    noteChange(db, itemCode, rev);
    introduceMembers(db, itemCode, changed);
    followAdmins(db, itemCode, changed);
  });
}

/** Takes somebody out of an item. What he has entered so far stays, what would have come from him doesn't come. */
export function unlinkMember(db: Database, itemCode: number, userCode: number, banned = false): void {
  db.change((rev) => {
    endUses(db, itemCode, userCode);
    const sql = `UPDATE members SET removed = 1, banned = ?, invitation_accepted = 0, request_accepted = 0,
      throughGroup = 0, rev = ?, newsRev = ? WHERE itemCode = ? AND userCode = ? AND removed = 0`;
    if (db.run(sql, banned ? 1 : 0, rev, rev, itemCode, userCode) === 0) return;
    // The end of a trip has moved the item's meter.
    const settings = settingsOf(getItem(db, itemCode)!);
    const receivers = settings.valuePricePerReceiver.filter((receiver) => Number(receiver) !== userCode);
    const config = JSON.stringify({ ...settings, valuePricePerReceiver: receivers });
    db.run('UPDATE items SET config = ? WHERE itemCode = ?', config, itemCode);
    if (receivers.length < settings.valuePricePerReceiver.length) renewReceivers(db, itemCode, rev);
    leaveConversation(db, itemCode, userCode);
    leaveLaterBookings(db, itemCode, userCode);
    endRecurringCosts(db, itemCode, userCode);
    noteChange(db, itemCode, rev);
  });
}
