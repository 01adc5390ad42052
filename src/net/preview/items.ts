/*
 * Builds the item list of the preview account, the bookings, costs and places of each item
 * included. Every create function for an item gives compact ItemFacts, and createItem widens them
 * into the full entry, filling in what is the same for all. The records come from records.ts and
 * the members' names from people.ts. Item codes tie the parts together: the same code picks the
 * picture here and the conversation in chats.ts. Everything is built on request, so texts,
 * currency and units follow the language set at that moment.
 */
import type { PreviewItemPicture } from '../../core/preview-pictures.ts';
import type { ItemEntry, ItemPictures, ItemSetting, ItemsEntry, WireCode } from '../../core/protocol.ts';
import { text } from '../../core/texts.ts';
import { getCurrency, getDistanceUnit } from './language.ts';
import { createMember, getPerson, ME, type Membership, type PersonCode } from './people.ts';
import {
  createBoatBookings,
  createBoatLocation,
  createCarBookings,
  createCarCosts,
  createCarLocation,
  createPlaneBookings,
  createPlaneLocation,
  createSingleCost,
  createStudioBookings,
  createTentBookings,
} from './records.ts';

/** What the preview account shares with others. */

type Settings = Record<string, string | string[] | null>;
/**
 * An item leaves out what it does not have, and createItem then sends null for it.
 */
type Records = Partial<Pick<ItemEntry, 'shares' | 'costs' | 'location'>>;

/**
 * What differs from item to item. Beware of two names: settings here ends up as config in the
 * entry, while the entry's own settings field is filled from notices.
 */
interface ItemFacts extends Records {
  itemCode: string;
  name: string;
  picture: PreviewItemPicture;
  modifyTime: string;
  /**
   * The preview account itself when left out; only the car belongs to somebody else.
   */
  owner?: PersonCode;
  /**
   * Keyed by person code, so somebody who is not in people.ts does not compile.
   */
  members: Partial<Record<PersonCode, Membership>>;
  settings: Settings;
  /**
   * When left out, both kinds of notification are off.
   */
  notices?: ItemEntry['settings'];
}

/** The pictures of items, by item code, for their conversations as well. */
export const itemPictures = {
  127: 'itemPicture_demo_camper.jpg',
  194: 'itemPicture_194_1_20130318210754.jpg',
  195: 'itemPicture_195_1_20130318210817.jpg',
  196: 'itemPicture_196_1_20130318210837.jpg',
  197: 'itemPicture_197_1_20130318211054.jpg',
  198: 'itemPicture_198_1_20130318211241.jpg',
  199: 'itemPicture_199_1_20130318211315.jpg',
  200: 'itemPicture_200_1_20130318211359.jpg',
} satisfies Record<string, PreviewItemPicture>;

/** Taken out of the account; a client may still have them. */
const REMOVED: WireCode[] = ['202', '205', '216'];

export function createItemsEntry(): ItemsEntry {
  // Each of these items, and the holiday flat added below, has its conversation in
  // createMessagesEntry; an item added here needs a picture in itemPictures and, to have a chat,
  // an entry there.
  const items = [createCar(), createBoat(), createFlat(), createStudio(), createPlane(), createSport(), createTent()];
  return {
    modifiedObjects: [...items, createHolidayFlat()].map(createItem),
    deletedObjects: REMOVED.map((itemCode) => ({ itemCode })),
  };
}

/**
 * Takes out the parts that need translating and leaves the rest in facts, which is spread last so
 * that shares, costs and location replace the nulls above. An item must omit a part it lacks: an
 * explicit undefined would overwrite the null. Members come out by ascending code, since
 * integer-like keys are listed that way: the car's as 47, 48, 9093.
 */
function createItem({ owner = ME, members, settings, notices, picture, ...facts }: ItemFacts): ItemEntry {
  return {
    itemCodePublic: facts.itemCode,
    userCode: owner,
    status: 0,
    info: '',
    isPublic: 0,
    admin: 1,
    tag1: '',
    tag2: '',
    tag3: '',
    tag4: '',
    tag5: '',
    invitation_accepted: true,
    request_accepted: true,
    objectDirty: true,
    settings: notices ?? { emailNotification: 0, pushNotification: 0 },
    picture: createPictures([picture]),
    config: toSettingList(settings),
    users: {
      modifiedObjects: Object.entries(members).map(([userCode, membership]) =>
        createMember(userCode, getPerson(userCode as PersonCode), membership),
      ),
      deletedObjects: [],
    },
    shares: null,
    costs: null,
    notes: { objectDirty: true, objectNotes: [] },
    location: null,
    messages: null,
    ...facts,
  };
}

/** The picture at a place is the one that is shown for the item. */
export function createPictures(references: readonly PreviewItemPicture[], shown = 0): ItemPictures {
  // Ids count from 1 while shown counts from 0: two references with shown = 1 give the ids '1' and
  // '2', and the second carries the mark. An empty list or a place beyond its end gives an empty
  // displayPic and marks nothing.
  return {
    displayPic: references[shown] ?? '',
    object: references.map((reference, index) => ({
      pictureId: String(index + 1),
      reference,
      displayPic: index === shown ? 1 : 0,
    })),
  };
}

export function toSettingList(settings: Settings): ItemSetting[] {
  // { hasNotes: '1' } becomes { name: 'hasNotes', value: '1' }, and a null value stays an entry of
  // its own. Names are plain strings up to the cast, so the compiler does not catch a misspelt
  // one.
  return Object.entries(settings).map(([name, value]) => ({ name, value }) as ItemSetting);
}

/**
 * Spread first in an item's settings, so that a later key of the same name wins.
 */
const PRIVATE = { isPublic: '0', isPublicFixed: '0', isApproved: '1', isLocked: '0', isAnonymized: '0' };

/**
 * The only item with another owner and several admins. Who is admin and who receives the costs is
 * told twice, in members and in itemAdmins and valuePricePerReceiver, and both have to agree.
 */
function createCar(): ItemFacts {
  return {
    itemCode: '127',
    name: text('app.demo.car'),
    picture: itemPictures[127],
    modifyTime: '2017-10-15 00:21:55 UTC',
    owner: '47',
    members: { [ME]: { admin: true }, 47: { admin: true, costsReceiver: true }, 48: {} },
    notices: { emailNotification: 1, pushNotification: 1 },
    shares: createCarBookings(),
    costs: createCarCosts(),
    location: createCarLocation(),
    settings: {
      ...PRIVATE,
      hasBookings: '1',
      hasBookingsRepeat: '1',
      hasNotes: '1',
      hasNotesAll: '0',
      hasLocation: '1',
      hasLocationUserChange: '1',
      hasMovement: '1',
      valuePricePerDistance: '0',
      valuePricePerHour: '0',
      hasCosts: '1',
      hasMovementCosts: '1',
      hasBookingCosts: '1',
      hasBookingApproval: '0',
      valueMovementUnit: getDistanceUnit(),
      valueCurrency: getCurrency(),
      category: '1',
      valuePricePerReceiver: ['47'],
      itemAdmins: ['47', ME],
    },
  };
}

/**
 * The price of 0.3 for each unit of distance is the one in the boat's trip in records.ts and on
 * its card in chats.ts. Costs are switched off, and none are given.
 */
function createBoat(): ItemFacts {
  return {
    itemCode: '194',
    name: text('app.demo.boat'),
    picture: itemPictures[194],
    modifyTime: '2019-07-09 06:00:27 UTC',
    members: { [ME]: { admin: true, costsReceiver: true } },
    shares: createBoatBookings(),
    location: createBoatLocation(),
    settings: {
      ...PRIVATE,
      hasBookings: '1',
      hasBookingsRepeat: '0',
      hasNotes: '0',
      hasNotesAll: '0',
      hasLocation: '1',
      hasLocationUserChange: '1',
      hasMovement: '1',
      valuePricePerDistance: '0.3',
      valuePricePerHour: '0',
      hasCosts: '0',
      hasMovementCosts: '0',
      hasBookingCosts: '0',
      hasBookingApproval: '0',
      valueMovementUnit: getDistanceUnit(),
      ...WITHOUT_WISH,
      hasPricePer: '1',
      category: '10',
      ...MINE,
    },
  };
}

/**
 * Shared by the boat and the tent. It stands below createBoat, which works because the function
 * reads it only when called, after the module has been loaded.
 */
const WITHOUT_WISH = {
  isPublicPromote: '0',
  hasCostsAll: '1',
  valueCurrency: '-1',
  isWish: '0',
  wishPersons: '2',
  wishPrice: '100',
};
/**
 * For the items that the preview account runs alone. It comes last in their settings and so
 * overrides earlier keys of the same name.
 */
const MINE = { valuePricePerReceiver: [ME], itemAdmins: [ME] };

/**
 * Has no location, in line with hasLocation '0', so the entry carries null there.
 */
function createTent(): ItemFacts {
  return {
    itemCode: '199',
    name: text('app.demo.tent'),
    picture: itemPictures[199],
    modifyTime: '2019-07-09 06:01:13 UTC',
    members: { [ME]: { admin: true, costsReceiver: true } },
    notices: { emailNotification: 1, pushNotification: 0 },
    shares: createTentBookings(),
    settings: {
      ...PRIVATE,
      hasBookings: '1',
      hasBookingsRepeat: '0',
      hasNotes: '1',
      hasNotesAll: '1',
      hasLocation: '0',
      hasLocationUserChange: '1',
      hasMovement: '0',
      valuePricePerDistance: '0',
      valuePricePerHour: '0',
      hasCosts: '0',
      hasMovementCosts: '0',
      hasBookingCosts: '0',
      hasBookingApproval: '0',
      valueMovementUnit: '0',
      ...WITHOUT_WISH,
      hasPricePer: '0',
      category: '10',
      ...MINE,
    },
  };
}

/**
 * The name goes out as a text key between ### marks, not as looked-up text; chats.ts looks up the
 * same key for the conversation. The rent of 250 is split between two people, which gives the 125
 * on the card there.
 */
function createStudio(): ItemFacts {
  return {
    itemCode: '196',
    name: '###app.demo.musicstudio.name###',
    picture: itemPictures[196],
    modifyTime: '2013-03-18 20:08:37 UTC',
    members: { [ME]: { admin: true, costsReceiver: true }, 347: {} },
    shares: createStudioBookings(),
    costs: createSingleCost('196', 250, 'Monthly rent', [ME, '347']),
    settings: {
      ...PRIVATE,
      hasBookings: '1',
      hasBookingsRepeat: null,
      hasNotes: '0',
      hasNotesAll: '0',
      hasLocation: '0',
      hasLocationUserChange: '0',
      hasCosts: '1',
      category: '7',
      ...MINE,
    },
  };
}

/**
 * Costs are switched on but none exist, so an empty node is sent here where other items without
 * costs have null.
 */
function createPlane(): ItemFacts {
  return {
    itemCode: '197',
    name: text('app.demo.plane'),
    picture: itemPictures[197],
    modifyTime: '2019-03-25 19:49:14 UTC',
    members: { [ME]: { admin: true, costsReceiver: true }, 47: {} },
    shares: createPlaneBookings(),
    costs: { objectDirty: true, objectCosts: [], objectInterval: [] },
    location: createPlaneLocation(),
    settings: {
      ...PRIVATE,
      hasBookings: '1',
      hasBookingsRepeat: null,
      hasNotes: '1',
      hasNotesAll: '0',
      hasLocation: '1',
      hasLocationUserChange: '1',
      hasMovement: '1',
      hasCosts: '1',
      category: '10',
      ...MINE,
    },
  };
}

/**
 * Has costs but neither bookings nor places, so shares and location go out as null. The short
 * settings list leaves out the has... switches altogether instead of setting them to '0'.
 */
function createFlat(): ItemFacts {
  return {
    itemCode: '195',
    name: text('app.demo.flatexpense'),
    picture: itemPictures[195],
    modifyTime: '2019-03-25 19:49:11 UTC',
    members: { [ME]: { admin: true } },
    costs: createSingleCost('195', 83.7, 'Internet', [ME, '347', '47', '48']),
    settings: { isPublic: '0', isApproved: '1', category: '10', valueCurrency: getCurrency(), ...MINE },
  };
}

/**
 * Carries no records at all: shares, costs and location stay null, and what there is to see is its
 * conversation.
 */
function createSport(): ItemFacts {
  return {
    itemCode: '198',
    name: text('app.demo.sport'),
    picture: itemPictures[198],
    modifyTime: '2013-03-18 20:21:30 UTC',
    members: { [ME]: { admin: true } },
    settings: { isPublic: '0', isApproved: '1', category: '1', ...MINE },
  };
}

/**
 * Like the sport, an item with a conversation but without records; createItemsEntry puts it last
 * in the list.
 */
function createHolidayFlat(): ItemFacts {
  return {
    itemCode: '200',
    name: text('app.demo.holidayflat'),
    picture: itemPictures[200],
    modifyTime: '2019-03-25 19:49:23 UTC',
    members: { [ME]: { admin: true } },
    settings: { isPublic: '0', isApproved: '1', category: '10', ...MINE },
  };
}
