import { introduce } from '../acquaintances.ts';
import { joinConversation, leaveConversation, postEvent } from '../chat/post.ts';
import type { Database } from '../database.ts';
import { releaseBookings } from './bookings.ts';
import {
  getItem,
  getMember,
  type ItemRow,
  isFull,
  type MemberRow,
  noteChange,
  settingsOf,
  tellMembers,
} from './item.ts';
import { endRecurringCosts } from './recurring-costs.ts';
import { discardTrip } from './trips.ts';
import { Viewer } from './viewer.ts';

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
  db.change((rev) => {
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
    tellMembers(db, itemCode, rev);
    introduceMembers(db, itemCode, [userCode]);
    if (isFull(getMember(db, itemCode, userCode)!) && !(former && isFull(former))) {
      joinConversation(db, itemCode, userCode, rev);
      if (getItem(db, itemCode)!.userCode !== userCode) postEvent(db, itemCode, userCode, 'itemUserJoined');
    }
  });
}

/** An administrator wants somebody in his item. Who wanted that himself is in it, everybody else is invited. */
export function inviteMember(db: Database, itemCode: number, userCode: number): void {
  if (getMember(db, itemCode, userCode)?.request_accepted) return;
  linkMember(db, itemCode, userCode, { request_accepted: true });
}

/** Lets those who may know each other know each other, after something has changed for some of them. */
export function introduceMembers(db: Database, itemCode: number, changed: readonly number[]): void {
  db.change((rev) => {
    const isAnonymized = settingsOf(getItem(db, itemCode)!).isAnonymized === 1;
    if (isAnonymized) db.run('UPDATE members SET viewRev = ? WHERE itemCode = ?', rev, itemCode);
    const members = db.all<MemberRow>('SELECT * FROM members WHERE itemCode = ? AND removed = 0', itemCode);
    for (const member of members) {
      const viewer = new Viewer(member, members, isAnonymized);
      const others = changed.includes(member.userCode) ? members.map(({ userCode }) => userCode) : changed;
      for (const other of others) if (viewer.knows(other)) introduce(db, member.userCode, other, rev);
    }
  });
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

/** Makes administrators of exactly these members. */
export function setAdmins(db: Database, itemCode: number, userCodes: readonly number[]): void {
  db.change((rev) => {
    const sql = 'SELECT * FROM members WHERE itemCode = ? AND removed = 0 AND request_accepted = 1';
    const members = db.all<MemberRow>(sql, itemCode);
    const changed = members.filter(({ admin, userCode }) => (admin === 1) !== userCodes.includes(userCode));
    for (const { admin, memberCode } of changed) {
      const update = 'UPDATE members SET admin = ?, adminThroughGroup = 0, rev = ? WHERE memberCode = ?';
      db.run(update, 1 - admin, rev, memberCode);
    }
    if (changed.length === 0) return;
    noteChange(db, itemCode, rev);
    introduceMembers(
      db,
      itemCode,
      changed.map(({ userCode }) => userCode),
    );
  });
}

/** Takes somebody out of an item. What he has entered so far stays, what would have come from him doesn't come. */
export function unlinkMember(db: Database, item: ItemRow, userCode: number, banned = false): void {
  const { itemCode } = item;
  db.change((rev) => {
    const sql = `UPDATE members SET removed = 1, banned = ?, invitation_accepted = 0, request_accepted = 0,
      throughGroup = 0, rev = ?, newsRev = ? WHERE itemCode = ? AND userCode = ? AND removed = 0`;
    if (db.run(sql, banned ? 1 : 0, rev, rev, itemCode, userCode) === 0) return;
    const settings = settingsOf(item);
    const receivers = settings.valuePricePerReceiver.filter((receiver) => Number(receiver) !== userCode);
    const config = JSON.stringify({ ...settings, valuePricePerReceiver: receivers });
    db.run('UPDATE items SET config = ? WHERE itemCode = ?', config, itemCode);
    leaveConversation(db, itemCode, userCode);
    releaseBookings(db, itemCode, userCode);
    endRecurringCosts(db, itemCode, userCode);
    discardTrip(db, itemCode, userCode);
    noteChange(db, itemCode, rev);
  });
}
