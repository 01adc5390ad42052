/*
 * Draws the sample item and its conversation from the account's own row and fixed entries, without
 * a row in items or messages. Two ticks on the user steer it, one for accepting and one for
 * dropping, and both exported functions compare them with the request's since to tell whether the
 * client needs anything. When it does, it gets the whole item, not single changes. Bookings, costs
 * and movements are filled in only after the acceptance.
 */
import {
  type Conversation,
  EVERYBODY,
  type ItemEntry,
  type ItemSetting,
  type MemberEntry,
  SAMPLE_ITEM_CODE,
  type SyncEntry,
} from '../../src/core/protocol.ts';
import { getUser, type User } from '../accounts.ts';
import { newestChatCode } from '../chat/post.ts';
import type { Database } from '../database.ts';
import { readSettings } from '../items/settings.ts';
import type { SyncRequest } from '../sync-subject.ts';
import { utcTime } from '../times.ts';
import { drawBookings, drawCosts, drawMessages, drawMovements } from './sample-lists.ts';
import { owner, samplePeople, samplePicture } from './sample-people.ts';

const NAME = '###app.demo.sample###';
/**
 * Used for the item's location and again in its settings, so that the two agree.
 */
const PLACE = { itemLocationLat: 52.5096, itemLocationLng: 13.3759 };
const CAR = 1;
const EURO = 43;

/**
 * The sample item, when the user's client doesn't have it yet, or that it's gone. New accounts are invited to it, to try
 * everything out. Nobody can change it, and nobody meets others there: each account has its own, with dates around today.
 */
export function sampleChanges(db: Database, { userCode, since }: SyncRequest) {
  const user = getUser(db, userCode)!;
  const { sampleDroppedRev, sampleAcceptedRev } = user;
  if (sampleDroppedRev !== null) {
    // With a drop at tick 50, a client at 40 is told to delete the item. One at 60 has heard of
    // it, and one at 0 has nothing to delete.
    return { modified: [], deleted: since > 0 && sampleDroppedRev > since ? [{ itemCode: SAMPLE_ITEM_CODE }] : [] };
  }
  // The user is a member of the item, so a change of his name or picture has to send it again.
  // With rev 30 and acceptance at 45, a client at 40 gets the item and one at 45 doesn't.
  const isNews = since === 0 || Math.max(user.rev, sampleAcceptedRev ?? 0) > since;
  return { modified: isNews ? [drawItem(user)] : [], deleted: [] };
}

/** What the others have said there, once the user has accepted the invitation. */
export function sampleMessagesEntry(db: Database, { userCode, since }: SyncRequest): SyncEntry[] {
  const user = getUser(db, userCode)!;
  // Before the acceptance the tick counts as 0, which is never above since. Afterwards the
  // messages go to clients that were last here before it, including new ones at 0.
  if (user.sampleDroppedRev !== null || (user.sampleAcceptedRev ?? 0) <= since) return [];
  const conversation: Conversation = {
    itemCode: SAMPLE_ITEM_CODE,
    itemName: NAME,
    itemPicture: samplePicture,
    toUserCode: EVERYBODY,
    toUserName: '',
    toUserPicture: null,
    badges: 0,
    hasMore: false,
    messages: drawMessages(user),
  };
  const newMessages = { [`${SAMPLE_ITEM_CODE}||${EVERYBODY}`]: conversation };
  // The key is asked of the database: the drawn messages have the fixed codes 2 and 1, which say
  // nothing about the real ones.
  return [{ code: 3, object: { newMessages, key: newestChatCode(db), oldMessages: true } }];
}

/** Before he accepts, the user only sees what it is and who shares it. */
function drawItem(user: User): ItemEntry {
  const isAccepted = user.sampleAcceptedRev !== null;
  // Stands for a list of which nothing is sent: the flag alone, without a key for its data.
  const unchanged = { objectDirty: false };
  // The place is sent even before the acceptance. Spreading false adds nothing, so until then the
  // movements have no object key at all, rather than an empty one.
  return {
    itemCode: SAMPLE_ITEM_CODE,
    itemCodePublic: `${SAMPLE_ITEM_CODE}`,
    userCode: owner.userCode,
    status: 0,
    name: NAME,
    info: '',
    isPublic: 0,
    admin: 0,
    tag1: '',
    tag2: '',
    tag3: '',
    tag4: '',
    tag5: '',
    invitation_accepted: isAccepted,
    request_accepted: true,
    modifyTime: utcTime(user.joinTime),
    objectDirty: true,
    settings: { emailNotification: 0, pushNotification: 0 },
    picture: { displayPic: samplePicture, object: [{ pictureId: '1', reference: samplePicture, displayPic: 1 }] },
    config: drawConfig(),
    users: {
      modifiedObjects: [...samplePeople, user].map((person) => toMember(person, isAccepted)),
      deletedObjects: [],
    },
    shares: isAccepted ? { objectDirty: true, object: drawBookings(user) } : unchanged,
    costs: isAccepted
      ? { objectDirty: true, objectCosts: drawCosts(SAMPLE_ITEM_CODE, user), objectInterval: [] }
      : unchanged,
    notes: isAccepted ? { objectDirty: true, objectNotes: [] } : unchanged,
    location: {
      objectDirty: true,
      object: PLACE,
      objectHist: [],
      objectMovement: {
        objectDirty: isAccepted,
        objectTrackingDirty: false,
        ...(isAccepted && { object: drawMovements(SAMPLE_ITEM_CODE, user) }),
      },
    },
    messages: null,
  };
}

/**
 * Takes only the fields that the fixed people and a row of users have in common, so both go
 * through here. The fixed people have always accepted; for the user it depends on his own answer.
 */
function toMember({ userCode, name, picture }: Pick<User, 'userCode' | 'name' | 'picture'>, isAccepted: boolean) {
  // The owner alone administers the item and receives its costs, matching itemAdmins and
  // valuePricePerReceiver in drawConfig.
  const isOwner = userCode === owner.userCode;
  const member: MemberEntry = {
    userCode,
    name,
    admin: isOwner ? 1 : 0,
    invitation_accepted: isAccepted || samplePeople.some((person) => person.userCode === userCode),
    request_accepted: true,
    costsReceiver: isOwner ? 1 : 0,
    picture,
    online: 0,
    objectDirty: true,
    messages: null,
  };
  return member;
}

function drawConfig(): ItemSetting[] {
  const settings = readSettings({
    isApproved: 1,
    category: CAR,
    valueCurrency: EURO,
    hasBookings: 1,
    hasBookingsRepeat: 1,
    hasLocation: 1,
    hasMovement: 1,
    hasCosts: 1,
    hasMovementCosts: 1,
    hasPricePer: 0,
    itemAdmins: [owner.userCode],
    valuePricePerReceiver: [owner.userCode],
    itemLocation: [PLACE.itemLocationLat, PLACE.itemLocationLng],
  });
  // The cast is needed because Object.entries loses which value type belongs to which name.
  return Object.entries(settings).map(([name, value]) => ({ name, value }) as ItemSetting);
}
