/*
 * Builds the answer to a client that asks what has changed in its user's items since a tick.
 * itemsEntry picks the memberships whose newsRev is later, and buildEntry then compares the rev of
 * each list to decide whether that list is sent or only marked as unchanged. A change must
 * therefore raise newsRev along with the list's own rev, as noteChange does, or the item isn't
 * even looked at. A Viewer made for each membership decides which people and entries the user may
 * see.
 */
import {
  type ActiveTracking,
  HIDDEN_TRIP,
  type ItemEntry,
  type LocationNode,
  type MovementNode,
  SHOWN_TRIP,
  type SyncEntry,
} from '../../src/core/protocol.ts';
import type { Database } from '../database.ts';
import { sampleChanges } from '../sample/sample-item.ts';
import type { SyncRequest } from '../sync-subject.ts';
import { serverTime, utcTime } from '../times.ts';
import { getItem, type ItemRow, isFull, type MemberRow, settingsOf } from './item.ts';
import { listMembers, picturesOf, toConfig, toFlag, toMemberEntry, toPosition, toTags } from './item-fields.ts';
import {
  listArrivedCosts,
  listBookings,
  listCosts,
  listMovements,
  listNotes,
  listRecurringCosts,
  type MovementRow,
} from './lists.ts';
import { showItem } from './preview.ts';
import { type ListSharing, shareList } from './shared-lists.ts';
import { getShownTrip, listTrack } from './trips.ts';
import { Viewer } from './viewer.ts';

/** How many places an item's history has. */
const PLACES = 50;

/** The user's items: those in which something has changed, with the lists that have, and those that are gone. */
export function itemsEntry(db: Database, request: SyncRequest): SyncEntry[] {
  const { userCode, loginCode, since } = request;
  const sql = 'SELECT * FROM members WHERE userCode = ? AND newsRev > ? ORDER BY memberCode';
  // Removed memberships are read too, as they tell the client which items to drop.
  const memberships = db.all<MemberRow>(sql, userCode, since);
  const modifiedObjects = memberships
    .filter(({ removed }) => removed === 0)
    .map((member) => buildEntry(db, member, since, loginCode));
  // A client that starts from 0 has no items yet, so there is nothing for it to delete.
  const deletedObjects = memberships
    .filter(({ removed }) => removed === 1 && since > 0)
    .map(({ itemCode }) => ({ itemCode }));
  const sample = sampleChanges(db, request);
  modifiedObjects.push(...sample.modified);
  deletedObjects.push(...sample.deleted);
  // Without news the whole entry is left out, rather than sent with empty lists.
  if (modifiedObjects.length === 0 && deletedObjects.length === 0) return [];
  return [{ code: 1, object: { modifiedObjects, deletedObjects } }];
}

/**
 * Everything is measured against known, not since. If since is 120 and viewRev 130, known is 0,
 * and every list that was ever changed goes out in full. A list is shared between requests only if
 * the viewer knows everybody, because otherwise it has been cut down for him alone.
 */
function buildEntry(db: Database, self: MemberRow, since: number, loginCode?: number): ItemEntry {
  const { itemCode } = self;
  const item = showItem(getItem(db, itemCode)!, self);
  const members = listMembers(db, itemCode, self.userCode);
  const settings = settingsOf(item);
  const viewer = new Viewer(self, members, settings.isAnonymized === 1);
  // Who sees more than before, or less, gets everything anew.
  const known = since < self.viewRev ? 0 : since;
  // Somebody who isn't a member gets the item itself, but none of its bookings, costs or notes.
  const hasNews = (rev: number): boolean => viewer.isMember && rev > known;
  // After a change everybody asks for the same list. Who starts anew asks for all of them, alone.
  const share: ListSharing = (name, read) => (viewer.knowsAll && known > 0 ? shareList(db, item, name, read) : read());
  return {
    itemCode,
    itemCodePublic: item.itemCodePublic,
    userCode: item.userCode,
    status: 0,
    name: item.name,
    info: item.info,
    isPublic: settings.isPublic,
    admin: toFlag(self.admin),
    ...toTags(settings.itemTags),
    invitation_accepted: self.invitation_accepted === 1,
    request_accepted: self.request_accepted === 1,
    activeUsers: members.filter(isFull).length,
    modifyTime: utcTime(item.modifyTime),
    objectDirty: item.rev > known || self.rev > known,
    settings: { emailNotification: self.emailNotification, pushNotification: self.pushNotification },
    picture: picturesOf(db, itemCode),
    config: toConfig(item, settings, members, viewer),
    users: {
      modifiedObjects: members
        .filter((member) => member.rev > known && isShown(member, viewer))
        .map(toMemberEntry(settings, item)),
      deletedObjects: members
        .filter((member) => member.rev > known && member.isKnown && !isShown(member, viewer))
        .map(({ userCode }) => ({ userCode })),
    },
    shares: hasNews(item.sharesRev)
      ? { objectDirty: true, object: share('shares', () => listBookings(db, itemCode, viewer)) }
      : { objectDirty: false },
    costs: hasNews(item.costsRev)
      ? {
          objectDirty: true,
          objectCosts: share('costs', () => listCosts(db, itemCode, viewer)),
          objectInterval: listRecurringCosts(db, itemCode, viewer),
          arrived: listArrivedCosts(db, itemCode, self.userCode),
        }
      : { objectDirty: false },
    notes: hasNews(item.notesRev)
      ? { objectDirty: true, objectNotes: listNotes(db, itemCode, viewer, known) }
      : { objectDirty: false },
    location: {
      ...(item.locationRev > known ? toLocation(db, item, viewer) : { objectDirty: false }),
      objectMovement: toMovements(db, item, viewer, known, share, loginCode),
    },
    messages: null,
  };
}

/**
 * Somebody who isn't a member learns the present position, but not the history or who has been
 * there. The history starts with the latest place and ends after PLACES of them.
 */
function toLocation(db: Database, item: ItemRow, viewer: Viewer): Omit<LocationNode, 'objectMovement'> {
  const sql = 'SELECT * FROM places WHERE itemCode = ? ORDER BY placeCode DESC LIMIT ?';
  const places = viewer.isMember ? db.all<PlaceRow>(sql, item.itemCode, PLACES) : [];
  return {
    objectDirty: true,
    object: toPosition(item),
    objectHist: places.map(({ userCode, createTime, ...place }) => ({
      userCode: viewer.nameable(userCode),
      createTime: serverTime(createTime),
      latLng: toPosition(place)!,
    })),
  };
}

/**
 * Unlike an item's position, that of a place is never null, so toPosition is taken to answer one.
 */
interface PlaceRow {
  userCode: number;
  lat: number;
  lng: number;
  createTime: number;
}

/** Without a running trip in it, a changed node ends the one that the client shows. */
function toMovements(
  db: Database,
  item: ItemRow,
  viewer: Viewer,
  known: number,
  share: ListSharing,
  loginCode?: number,
): MovementNode {
  // Stays undefined for somebody who isn't a member, and both flags below are then false.
  const trip = viewer.isMember ? getShownTrip(db, item.itemCode, viewer.userCode) : undefined;
  // The device that records a trip knows best how far it is.
  const isRecordedThere = trip !== undefined && trip.loginCode === loginCode;
  // With trackingRev 40, trackRev 55 and known 50, the recording device hears nothing, while the
  // others get the new distance. A request without a loginCode never counts as the recording
  // device, since the trip's is a number or null.
  const tripRev = isRecordedThere ? item.trackingRev : Math.max(item.trackingRev, item.trackRev);
  const objectDirty = viewer.isMember && item.movementRev > known;
  const objectTrackingDirty = viewer.isMember && tripRev > known;
  // If just one of the two has changed, the running trip is still sent below, because a node
  // without it would end the trip on the client.
  if (!objectDirty && !objectTrackingDirty) return { objectDirty, objectTrackingDirty };
  return {
    objectDirty,
    objectTrackingDirty,
    ...(objectDirty && { object: share('movement', () => listMovements(db, item.itemCode, viewer)) }),
    activeTracking: trip ? toActiveTracking(db, trip, viewer, known === 0 && trip.userCode === viewer.userCode) : null,
  };
}

/**
 * The track goes only to the driver himself when his client starts anew. Others get the distance,
 * and HIDDEN_TRIP as the status if they must not know the driver.
 */
function toActiveTracking(db: Database, trip: MovementRow, viewer: Viewer, withTrack: boolean): ActiveTracking {
  return {
    userCode: viewer.nameable(trip.userCode),
    movementCode: trip.movementCode,
    status: viewer.knows(trip.userCode) ? SHOWN_TRIP : HIDDEN_TRIP,
    distance: trip.distance,
    ...(withTrack && { tracks: listTrack(db, trip.movementCode) }),
  };
}

/**
 * Asked twice about each changed member: whoever is shown is sent as modified, and whoever isn't
 * is sent as deleted, provided that isKnown is set.
 */
function isShown(member: MemberRow, viewer: Viewer): boolean {
  return member.removed === 0 && viewer.knows(member.userCode);
}
