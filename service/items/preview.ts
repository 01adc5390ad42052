import type { ItemPreview } from '../../src/core/protocol.ts';
import type { User } from '../accounts.ts';
import { Refused } from '../calls.ts';
import type { Database } from '../database.ts';
import { getItem, type ItemRow, isFull, type MemberRow, settingsOf } from './item.ts';
import {
  listMembers,
  type NamedMember,
  picturesOf,
  toConfig,
  toMemberEntry,
  toPosition,
  toTags,
} from './item-fields.ts';
import { APPROVED, type ItemSettings } from './settings.ts';
import { Viewer } from './viewer.ts';

/**
 * An item as somebody sees it who may want to join: of strangers' items those that everybody can find. Whoever looks
 * after the service sees all items, with all their members.
 */
export function previewItem(db: Database, itemCode: number, user: User): ItemPreview {
  const stored = getItem(db, itemCode);
  if (!stored) throw new Refused();
  const settings = settingsOf(stored);
  const members = listMembers(db, itemCode, user.userCode);
  const self = members.find(({ userCode, removed }) => userCode === user.userCode && removed === 0);
  if (!self && user.superUser !== 1 && !isReleased(settings)) throw new Refused();

  const reader = self ?? stranger(user);
  const item = user.superUser === 1 ? stored : showItem(stored, reader);
  const viewer = new Viewer(reader, members, settings.isAnonymized === 1);
  const isShown = ({ userCode }: NamedMember): boolean => {
    if (user.superUser === 1 || userCode === item.userCode) return true;
    return self !== undefined && viewer.knows(userCode);
  };
  const toEntry = toMemberEntry(settings, item);
  return {
    itemCode,
    itemCodePublic: item.itemCodePublic,
    name: item.name,
    info: item.info,
    isPublic: settings.isPublic,
    picture: picturesOf(db, itemCode),
    config: toConfig(item, settings, members.filter(isShown), viewer),
    ...toTags(settings.itemTags),
    users: sortOwnerFirst(members, item).map((member) => {
      // The others only count.
      return isShown(member) ? toEntry(member) : { ...toEntry(member), userCode: 0, name: '', picture: null };
    }),
    location: { object: toPosition(item), objectHist: [] },
  };
}

/** Strangers can find it. */
export function isReleased({ isPublic, isApproved }: ItemSettings): boolean {
  return isPublic !== 0 && isApproved === APPROVED;
}

/**
 * Who has only asked to join learns what an item is like as long as strangers do. Where exactly it is, is the business
 * of its members.
 */
export function showItem(item: ItemRow, member: MemberRow): ItemRow {
  if (isFull(member)) return item;
  const isVisible = member.request_accepted === 1 || isReleased(settingsOf(item));
  if (!isVisible) return { ...item, info: '', lat: null, lng: null };
  return { ...item, lat: item.lat && toRough(item.lat), lng: item.lng && toRough(item.lng) };
}

/** A place to about a kilometre, for those who mustn't know it better. */
export const toRough = (degrees: number): number => Math.round(degrees * 100) / 100;

/** After a change of an item's settings: when strangers can no longer find it, who has asked to join loses sight of it. */
export function renewRequests(db: Database, itemCode: number, before: ItemSettings, after: ItemSettings): void {
  if (isReleased(before) === isReleased(after)) return;
  db.change((rev) => {
    const sql =
      'UPDATE members SET viewRev = ?, newsRev = ? WHERE itemCode = ? AND removed = 0 AND request_accepted = 0';
    db.run(sql, rev, rev, itemCode);
  });
}

function stranger({ userCode }: User): MemberRow {
  return { userCode, admin: 0, removed: 1 } as MemberRow;
}

function sortOwnerFirst(members: NamedMember[], { userCode }: ItemRow): NamedMember[] {
  const present = members.filter(({ removed }) => removed === 0);
  const rank = (member: NamedMember): number => (member.userCode === userCode ? 0 : 1);
  return present.sort((first, second) => rank(first) - rank(second));
}
