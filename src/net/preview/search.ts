/*
 * Builds the fixed list of five items that answers a public search. One function per item states
 * its facts in a short form, and createResult turns them into a FoundItem, with the helpers for
 * pictures, settings and people doing the conversions. Nothing is kept between calls: texts,
 * currency and the camera's place are looked up anew whenever createSearchResults runs.
 */
import type { PreviewItemPicture } from '../../core/preview-pictures.ts';
import type { ItemPictures, ItemPosition, ItemSetting, MemberEntry } from '../../core/protocol.ts';
import { AppRes, text } from '../../core/texts.ts';
import { createPictures, toSettingList } from './items.ts';
import { getCurrency } from './language.ts';
import { createMember, getPerson, ME, type PersonCode } from './people.ts';

/** What a public search finds. */
export interface FoundItem {
  itemCode: string;
  name: string;
  info: string;
  picture: ItemPictures;
  isPublic: string;
  config: ItemSetting[];
  /** The owner first. */
  users: MemberEntry[];
  location: { object: ItemPosition };
  /** The price that is shown, where there is one. */
  valuePricePer?: true;
  valueCurrency?: string;
  valuePricePerHour?: string;
  valueMovementUnit?: string;
  valuePricePerDistance?: string;
}

type Place = [lat: number, lng: number];

/**
 * The short form of an item. createResult derives config, users and location from it, so these are
 * not written out here.
 */
interface Facts extends Pick<FoundItem, 'itemCode' | 'name' | 'info' | 'isPublic'> {
  pictures: PreviewItemPicture[];
  /**
   * Goes to createPictures beside the list; only the studio gives it.
   */
  shown?: number;
  /** Codes of their own, with the faces of people whom the account knows. */
  members: [userCode: string, face: PersonCode][];
  /**
   * Spread last when the config is built, so an entry named isPublic or isApproved would win over
   * the value that createResult puts there.
   */
  settings: Record<string, string>;
  place: Place;
  /**
   * Without it the result has none of the price fields, even where the settings hold an hourly
   * price, such as the 5 of the games.
   */
  hasPrice?: boolean;
}

export function createSearchResults(): FoundItem[] {
  return [createPowerTool(), createGames(), createInstrument(), createStudio(), createCamera()].map(createResult);
}

/**
 * What isn't taken out by name here stays in `facts` and lands in the result unchanged. A new
 * field in Facts that is only a means to build something has to be added to this list.
 */
function createResult({ pictures, shown, members, settings, place, hasPrice, ...facts }: Facts): FoundItem {
  const { valueCurrency, valuePricePerHour } = settings;
  // Currency and hourly price come from the settings, so the shown price agrees with the config:
  // the studio has 80 in both.
  const price = { valueCurrency, valuePricePerHour, valueMovementUnit: '0', valuePricePerDistance: '0' };
  return {
    ...facts,
    picture: createPictures(pictures, shown),
    config: toSettingList({ isPublic: facts.isPublic, isApproved: '1', ...settings }),
    users: members.map(([userCode, face], index) => createMember(userCode, getPerson(face), { admin: index === 0 })),
    location: { object: { itemLocationLat: place[0], itemLocationLng: place[1] } },
    ...(hasPrice && { valuePricePer: true, ...price }),
  };
}

/**
 * The order of the members counts: 498 stands first and becomes the admin. He has the face of
 * person 178, which the guitar shows again under the code 7.
 */
function createPowerTool(): Facts {
  return {
    itemCode: '350',
    name: 'Akkuschrauber',
    info: 'Mit zwei Akkus und einem Satz Bits.',
    pictures: ['itemPicture_350_1_20130902181522.jpg', 'itemPicture_350_2_20130902181540.jpg'],
    isPublic: '2.5',
    members: [
      ['498', '178'],
      ['96', '48'],
      ['4990', '47'],
    ],
    settings: { category: '4', valuePricePerHour: '0', valueCurrency: '-1' },
    place: [48.1486, 11.5686],
  };
}

function createGames(): Facts {
  return {
    itemCode: '1441',
    name: 'Spielesammlung',
    info: '',
    pictures: ['itemPicture_1441_1_20140611093005.jpg'],
    isPublic: '100',
    members: [['2033', '347']],
    settings: { category: '6', valuePricePerHour: '5', isPublicFixed: '1' },
    place: [47.8095, 13.055],
  };
}

function createInstrument(): Facts {
  return {
    itemCode: '1574',
    name: 'Gitarre zum Mieten',
    info: 'Für Konzerte, Proben und laue Abende am See.',
    pictures: ['itemPicture_1574_1_20140820120117.png'],
    isPublic: '100',
    members: [
      ['3928', '48'],
      ['110', '195'],
      ['7', '178'],
    ],
    settings: {
      category: '6',
      valuePricePerHour: '0.083',
      isPublicFixed: '1',
      isPublicPromote: '1',
      valueCurrency: getCurrency(),
    },
    place: [48.2082, 16.3738],
  };
}

function createStudio(): Facts {
  return {
    itemCode: '103',
    name: 'Tonstudio',
    info: 'Zwei Räume, ein Mischpult und viele Mikrofone.',
    pictures: [
      'itemPicture_103_1_20130225101833.jpg',
      'itemPicture_103_2_20130225101850.jpg',
      'itemPicture_103_3_20130225101912.jpg',
    ],
    shown: 1,
    isPublic: '100',
    members: [['4', '47']],
    settings: {
      category: '9',
      valuePricePerHour: '80',
      isAnonymized: '1',
      hasPricePer: '1',
      isWish: '0',
      wishPersons: '2',
      wishPrice: '100',
      valueCurrency: getCurrency(),
    },
    place: [48.1351, 11.582],
    hasPrice: true,
  };
}

/** New York, Munich, Paris, Buenos Aires */
const CAMERA_PLACES: Record<number, Place> = { 1: [40.758, -73.9855], 2: [48.1374, 11.5755], 3: [48.8606, 2.3376] };
/**
 * Taken for a language code without an entry above, and when no code is set, since 0 has no entry
 * either.
 */
const OTHER_CAMERA_PLACE: Place = [-34.6037, -58.3816];

/**
 * Its place depends on the language: code 2 puts it at 48.1374, 11.5755.
 */
function createCamera(): Facts {
  return {
    itemCode: '139',
    name: 'Kamera',
    info: text('app.demo.camera.msg1'),
    pictures: [
      'itemPicture_139_1_20130307164401.no-filename',
      'itemPicture_139_2_20130307164423.no-filename',
      'itemPicture_139_3_20130307164447.no-filename',
    ],
    isPublic: '2.5',
    members: [['4', ME]],
    settings: {
      category: '6',
      valuePricePerHour: '25',
      isAnonymized: '1',
      hasPricePer: '1',
      isPublicPromote: '1',
      valueCurrency: getCurrency(),
    },
    place: CAMERA_PLACES[AppRes.langCode ?? 0] ?? OTHER_CAMERA_PLACE,
    hasPrice: true,
  };
}
