/*
 * Turns the stored rows of an item, its members and its pictures into the shapes that the client
 * reads. Two functions query the database; the others only convert what they are handed, so a
 * caller loads the item and its settings first.
 */
import type { Flag, ItemEntry, ItemPictures, ItemPosition, ItemSetting, MemberEntry } from '../../src/core/protocol.ts';
import type { Database } from '../database.ts';
import { type ItemRow, type MemberRow, receiversOf } from './item.ts';
import type { ItemSettings } from './settings.ts';
import type { People } from './viewer.ts';

/** What an item shows of itself, whoever looks at it. */

export interface NamedMember extends MemberRow {
  name: string;
  picture: string | null;
  /** The reader's client has heard of this person. */
  isKnown: 0 | 1;
}

/** Everybody who ever had to do with an item. */
export function listMembers(db: Database, itemCode: number, readerCode: number): NamedMember[] {
  // The left join keeps people whom the reader doesn't know, with isKnown 0. Its placeholder comes
  // before that of the item, hence the order of the arguments.
  const sql = `SELECT members.*, name, picture, acquaintances.userCode IS NOT NULL AS isKnown
    FROM members JOIN users USING (userCode)
    LEFT JOIN acquaintances ON acquaintances.userCode = ? AND otherCode = members.userCode
    WHERE itemCode = ? ORDER BY memberCode`;
  return db.all<NamedMember>(sql, readerCode, itemCode);
}

/**
 * Works out the receivers once for the item, so that the function it returns can be mapped over
 * many members.
 */
export function toMemberEntry(settings: ItemSettings, item: ItemRow): (member: NamedMember) => MemberEntry {
  const receivers = receiversOf(item, settings);
  return (member) => ({
    userCode: member.userCode,
    name: member.name,
    admin: toFlag(member.admin),
    invitation_accepted: member.invitation_accepted === 1,
    request_accepted: member.request_accepted === 1,
    costsReceiver: receivers.includes(member.userCode) ? 1 : 0,
    picture: member.picture,
    online: 0,
    objectDirty: true,
    messages: null,
  });
}

export function toConfig(item: ItemRow, settings: ItemSettings, members: MemberRow[], people: People): ItemSetting[] {
  // The row of somebody who has left stays, so the admin flag counts only together with removed.
  const admins = members.filter((member) => member.admin === 1 && member.removed === 0);
  // What is computed here comes after the spread and so replaces a setting of the same name.
  const values = {
    ...settings,
    itemAdmins: admins.map(({ userCode }) => userCode),
    valuePricePerReceiver: people.countable(receiversOf(item, settings)),
    itemLocation: item.lat === null ? [] : [item.lat, item.lng],
  };
  return Object.entries(values).map(([name, value]) => ({ name, value }) as ItemSetting);
}

export function picturesOf(db: Database, itemCode: number): ItemPictures | null {
  const sql = 'SELECT pictureId, reference, displayPic FROM itemPictures WHERE itemCode = ? ORDER BY pictureId';
  const rows = db.all<{ pictureId: number; reference: string; displayPic: Flag }>(sql, itemCode);
  if (rows.length === 0) return null;
  // Without a chosen picture displayPic is an empty string, while an item without pictures gives
  // null above.
  return {
    displayPic: rows.find(({ displayPic }) => displayPic === 1)?.reference ?? '',
    object: rows.map((row) => ({ ...row, pictureId: String(row.pictureId) })),
  };
}

export function toPosition({ lat, lng }: Pick<ItemRow, 'lat' | 'lng'>): ItemPosition | null {
  // Compared with null because 0 is a valid coordinate.
  return lat === null || lng === null ? null : { itemLocationLat: lat, itemLocationLng: lng };
}

export function toTags(tags: ItemSettings['itemTags']): Pick<ItemEntry, 'tag1' | 'tag2' | 'tag3' | 'tag4' | 'tag5'> {
  // Two tags fill tag1 and tag2 and leave the other three empty; a sixth would be dropped.
  const [tag1 = '', tag2 = '', tag3 = '', tag4 = '', tag5 = ''] = tags;
  return { tag1, tag2, tag3, tag4, tag5 };
}

export function toFlag(value: number): Flag {
  return value === 1 ? 1 : 0;
}
