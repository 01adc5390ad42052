import { FOR_ADMINISTRATORS, LOCKED } from '../../src/core/protocol.ts';
import type { User } from '../accounts.ts';
import { Refused } from '../calls.ts';
import type { Database } from '../database.ts';
import { type ItemSettings, readSettings } from './settings.ts';

/** Something that people share, as the database keeps it. */
export interface ItemRow {
  itemCode: number;
  itemCodePublic: string;
  userCode: number;
  name: string;
  info: string;
  config: string;
  lat: number | null;
  lng: number | null;
  /** 1: only a super user lets strangers find it. */
  isDeclined: number;
  createTime: number;
  modifyTime: number;
  rev: number;
  sharesRev: number;
  costsRev: number;
  notesRev: number;
  locationRev: number;
  movementRev: number;
  trackingRev: number;
  trackRev: number;
}

/** What one person has to do with an item. */
export interface MemberRow {
  memberCode: number;
  itemCode: number;
  userCode: number;
  admin: number;
  invitation_accepted: number;
  request_accepted: number;
  throughGroup: number;
  adminThroughGroup: number;
  removed: number;
  banned: number;
  emailNotification: number;
  pushNotification: number;
  settingsRev: number;
  rev: number;
  viewRev: number;
  newsRev: number;
}

/** An item as a member of it meets it. */
export interface Membership {
  item: ItemRow;
  settings: ItemSettings;
  member: MemberRow;
  isOwner: boolean;
  isAdmin: boolean;
  /** He must not know who the other members are. */
  isAnonymized: boolean;
}

/** What an item's clients have as separate lists. */
export type ItemList = 'shares' | 'costs' | 'notes' | 'location' | 'movement' | 'tracking' | 'track';

export function getItem(db: Database, itemCode: number): ItemRow | undefined {
  return db.get<ItemRow>('SELECT * FROM items WHERE itemCode = ?', itemCode);
}

const defaults = readSettings({});

/** An item that was stored before there was a setting has its default. */
export function settingsOf(item: Pick<ItemRow, 'config'>): ItemSettings {
  return { ...defaults, ...JSON.parse(item.config) };
}

/** Who gets what the use of an item costs: the owner, unless others were chosen. */
export function receiversOf({ userCode }: Pick<ItemRow, 'userCode'>, settings: ItemSettings): number[] {
  const chosen = settings.valuePricePerReceiver.map(Number);
  return chosen.length > 0 ? chosen : [userCode];
}

export function getMember(db: Database, itemCode: number, userCode: number): MemberRow | undefined {
  const sql = 'SELECT * FROM members WHERE itemCode = ? AND userCode = ? AND removed = 0';
  return db.get<MemberRow>(sql, itemCode, userCode);
}

/** Its administrators want no request from him any more, so it isn't offered to him either. */
export function isBanned(db: Database, itemCode: number, { userCode }: Pick<User, 'userCode'>): boolean {
  const sql = 'SELECT 1 FROM members WHERE itemCode = ? AND userCode = ? AND banned = 1';
  return db.get(sql, itemCode, userCode) !== undefined;
}

/** Invited and accepted on both sides: only then somebody shares the item. */
export function isFull(member: Pick<MemberRow, 'invitation_accepted' | 'request_accepted' | 'removed'>): boolean {
  return member.removed === 0 && member.invitation_accepted === 1 && member.request_accepted === 1;
}

/** The same as a condition of a query. */
export const IS_FULL = 'removed = 0 AND invitation_accepted = 1 AND request_accepted = 1';

export function activeMembers(db: Database, itemCode: number): number[] {
  const sql = `SELECT userCode FROM members WHERE itemCode = ? AND ${IS_FULL} ORDER BY memberCode`;
  return db.all<MemberRow>(sql, itemCode).map(({ userCode }) => userCode);
}

/** Who wants to join and waits for an administrator. */
export function listRequests(db: Database, itemCode: number): number[] {
  const sql = `SELECT userCode FROM members WHERE itemCode = ? AND removed = 0 AND invitation_accepted = 1
    AND request_accepted = 0`;
  return db.all<MemberRow>(sql, itemCode).map(({ userCode }) => userCode);
}

/** Of those who share what is still to come, who hasn't left the item; without them, those whom `others` answers. */
export function presentOf(db: Database, itemCode: number, codes: number[], others: () => number[]): number[] {
  const sql = 'SELECT userCode FROM members WHERE itemCode = ? AND removed = 1';
  const former = new Set(db.all<MemberRow>(sql, itemCode).map(({ userCode }) => userCode));
  const present = codes.filter((code) => !former.has(code));
  return present.length > 0 || codes.length === 0 ? present : others();
}

/** Only who shares an item gets any further. */
export function memberItem(
  db: Database,
  itemCode: number | undefined,
  { userCode }: Pick<User, 'userCode'>,
): Membership {
  const item = itemCode === undefined ? undefined : getItem(db, itemCode);
  const member = item && getMember(db, item.itemCode, userCode);
  if (!member || !isFull(member)) throw new Refused();
  const settings = settingsOf(item);
  const isAdmin = member.admin === 1;
  const isAnonymized = settings.isAnonymized === 1 && !isAdmin;
  return { item, settings, member, isOwner: item.userCode === userCode, isAdmin, isAnonymized };
}

/** The same for a change: a locked item is changed by its administrators only. */
export function changeableItem(db: Database, itemCode: number | undefined, user: Pick<User, 'userCode'>): Membership {
  const membership = memberItem(db, itemCode, user);
  refuseLocked(membership);
  return membership;
}

export function refuseLocked({ settings, isAdmin }: Membership): void {
  if (settings.isLocked && !isAdmin) throw new Refused({ error: { errorCode: LOCKED } });
}

export function administeredItem(db: Database, itemCode: number | undefined, user: User): Membership {
  const membership = memberItem(db, itemCode, user);
  if (!membership.isAdmin) throw new Refused({ error: { errorCode: FOR_ADMINISTRATORS } });
  return membership;
}

export function ownItem(db: Database, itemCode: number | undefined, user: User): Membership {
  const membership = memberItem(db, itemCode, user);
  if (!membership.isOwner) throw new Refused();
  return membership;
}

/** The lists that balances, hours and distances are worked out from. */
const SUMMED_UP: readonly (ItemList | undefined)[] = ['shares', 'costs', 'movement'];

/** Lets the members' clients hear of a change: in one of the item's lists, or else in the item itself. */
export function noteChange(db: Database, itemCode: number, rev: number, list?: ItemList): void {
  db.run(`UPDATE items SET ${list ? `${list}Rev` : 'rev'} = ? WHERE itemCode = ?`, rev, itemCode);
  if (SUMMED_UP.includes(list)) db.results.delete(itemCode);
  tellMembers(db, itemCode, rev);
}

export function tellMembers(db: Database, itemCode: number, rev: number): void {
  // Whoever has been told in the same change is left alone: a whole group may come.
  const sql = 'UPDATE members SET newsRev = ? WHERE itemCode = ? AND removed = 0 AND newsRev <> ?';
  db.run(sql, rev, itemCode, rev);
}

/** Who gets what the use of an item costs is told with its members, so clients need them anew. */
export function renewReceivers(db: Database, itemCode: number, rev: number): void {
  db.run('UPDATE members SET rev = ? WHERE itemCode = ?', rev, itemCode);
}

/** Whether the user has come to an item since a tick, or left one. */
export function haveMembershipsChanged(db: Database, userCode: number, since: number): boolean {
  const sql = 'SELECT 1 FROM members WHERE userCode = ? AND newsRev > ? AND rev > ? LIMIT 1';
  return db.get(sql, userCode, since, since) !== undefined;
}
