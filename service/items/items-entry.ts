import type {
  ActiveTracking,
  ItemEntry,
  ItemPictures,
  ItemPosition,
  ItemSetting,
  LocationNode,
  MemberEntry,
  MovementNode,
  SyncEntry,
} from '../../src/core/protocol.ts';
import type { Database } from '../database.ts';
import type { SyncRequest } from '../sync-subject.ts';
import { serverTime, utcTime } from '../times.ts';
import { getItem, type ItemRow, type MemberRow, settingsOf } from './item.ts';
import { listBookings, listCosts, listMovements, listNotes, listRecurringCosts, type MovementRow } from './lists.ts';
import { Viewer } from './viewer.ts';

/** How many places an item's history has. */
const PLACES = 50;

/** The user's items: those in which something has changed, with the lists that have, and those that are gone. */
export function itemsEntry(db: Database, { userCode, since }: SyncRequest): SyncEntry[] {
  const sql = 'SELECT * FROM members WHERE userCode = ? AND newsRev > ? ORDER BY memberCode';
  const memberships = db.all<MemberRow>(sql, userCode, since);
  const modifiedObjects = memberships
    .filter(({ removed }) => removed === 0)
    .map((member) => buildEntry(db, getItem(db, member.itemCode)!, member, since));
  const deletedObjects = memberships
    .filter(({ removed }) => removed === 1 && since > 0)
    .map(({ itemCode }) => ({ itemCode }));
  if (modifiedObjects.length === 0 && deletedObjects.length === 0) return [];
  return [{ code: 1, object: { modifiedObjects, deletedObjects } }];
}

function buildEntry(db: Database, item: ItemRow, self: MemberRow, since: number): ItemEntry {
  const { itemCode } = item;
  const sql = 'SELECT members.*, name, picture FROM members JOIN users USING (userCode) WHERE itemCode = ?';
  const members = db.all<NamedMember>(`${sql} ORDER BY memberCode`, itemCode);
  const settings = settingsOf(item);
  const viewer = new Viewer(self, members, settings.isAnonymized === 1);
  // Who sees more than before, or less, gets everything anew.
  const known = since < self.viewRev ? 0 : since;
  const hasNews = (rev: number): boolean => viewer.isMember && rev > known;

  return {
    itemCode,
    itemCodePublic: item.itemCodePublic,
    userCode: item.userCode,
    status: 0,
    name: item.name,
    info: item.info,
    isPublic: settings.isPublic,
    admin: self.admin === 1 ? 1 : 0,
    ...tagsOf(settings.itemTags),
    invitation_accepted: self.invitation_accepted === 1,
    request_accepted: self.request_accepted === 1,
    modifyTime: utcTime(item.modifyTime),
    objectDirty: item.rev > known || self.rev > known,
    settings: { emailNotification: self.emailNotification, pushNotification: self.pushNotification },
    picture: picturesOf(db, itemCode),
    config: toConfig(item, members, viewer),
    users: membersNode(members, viewer, known, since),
    shares: hasNews(item.sharesRev)
      ? { objectDirty: true, object: listBookings(db, itemCode, viewer) }
      : { objectDirty: false },
    costs: hasNews(item.costsRev)
      ? {
          objectDirty: true,
          objectCosts: listCosts(db, itemCode, viewer),
          objectInterval: listRecurringCosts(db, itemCode, viewer),
        }
      : { objectDirty: false },
    notes: hasNews(item.notesRev)
      ? { objectDirty: true, objectNotes: listNotes(db, itemCode, viewer, known) }
      : { objectDirty: false },
    location: locationNode(db, item, viewer, known),
    messages: null,
  };
}

type NamedMember = MemberRow & { name: string; picture: string | null };

function membersNode(
  members: readonly NamedMember[],
  viewer: Viewer,
  known: number,
  since: number,
): ItemEntry['users'] {
  const isShown = (member: NamedMember): boolean => member.removed === 0 && viewer.knows(member.userCode);
  const changed = members.filter(({ rev }) => rev > known);
  return {
    modifiedObjects: changed.filter(isShown).map(toMember),
    deletedObjects: since === 0 ? [] : changed.filter((m) => !isShown(m)).map(({ userCode }) => ({ userCode })),
  };
}

function toMember(member: NamedMember): MemberEntry {
  return {
    userCode: member.userCode,
    name: member.name,
    admin: member.admin === 1 ? 1 : 0,
    invitation_accepted: member.invitation_accepted === 1,
    request_accepted: member.request_accepted === 1,
    costsReceiver: 0,
    picture: member.picture,
    online: 0,
    objectDirty: true,
    messages: null,
  };
}
