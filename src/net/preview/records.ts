/*
 * Supplies the bookings, costs and places that items.ts puts into its items. Each kind has a
 * compact form and a function that completes it with defaults: createBooking, createCost and
 * createLocation. Apart from the car's bookings, which move with the present, the records have
 * fixed dates, written in universal time. Codes, amounts and coordinates come up again on the
 * cards in chats.ts and must stay equal there.
 */
import type {
  Booking,
  BookingsNode,
  Cost,
  CostInterval,
  CostsNode,
  ItemPosition,
  LocationNode,
  Movement,
  UtcTime,
} from '../../core/protocol.ts';
import { BALANCE_RECORD } from '../../model/booking.ts';
import { COST_BALANCE_RECORD, writeCostSorter } from '../../model/cost.ts';
import { GROUP_EXPENSE } from '../../model/cost-split.ts';
import { getDate } from './dates.ts';
import { getPerson, ME, type PersonCode } from './people.ts';

/** What has been entered in the items. */

const CAR_MEMBERS = ['47', '48', ME];
/**
 * Has to be the item code used in createCar, since it goes into the sorter of each of the car's
 * costs.
 */
const CAR = '127';

// -------------------------------------------------------------------------------------------------- bookings

interface BookingFacts extends Partial<Pick<Booking, 'bookingType' | 'split' | 'info' | 'costsPer'>> {
  /**
   * Used as seriesCode too, so every booking is a series of its own.
   */
  shareCode: string;
  userCode: PersonCode;
  /** "2013-03-23 08:00", universal time, and the other too. */
  from: string;
  to: string;
  /**
   * Europe/Berlin when left out. It does not shift from and to, which are universal time in any
   * case; it is only named beside them.
   */
  zone?: string;
  /**
   * Stands for both the creation and the last change.
   */
  entered: UtcTime;
}

/**
 * A start of '2013-03-23 08:00' goes out as '2013-03-23 08:00 UTC TZEurope/Berlin'. The remaining
 * facts are spread last, so a given bookingType, split, info or costsPer replaces its default.
 */
function createBooking({ from, to, zone = 'Europe/Berlin', entered, ...facts }: BookingFacts): Booking {
  return {
    seriesCode: facts.shareCode,
    driver: getPerson(facts.userCode).name,
    fromDate: `${from} UTC TZ${zone}`,
    toDate: `${to} UTC TZ${zone}`,
    interval: 0,
    interval_end: null,
    bookingType: 0,
    split: [],
    splitReceiver: [],
    costsPer: 0,
    info: '',
    timezone: zone,
    status: 0,
    closeTime: null,
    createTime: entered,
    modifyTime: entered,
    ...facts,
  };
}

function toNode(...bookings: BookingFacts[]): BookingsNode {
  return { objectDirty: true, object: bookings.map(createBooking) };
}

/** The first period ends before now, the others after it, in every time zone. */
export function createCarBookings(): BookingsNode {
  // The end of the later periods has an earlier time of day than the start, 15:21 against 20:21,
  // so it must fall on a later date. The hours see to that: 350 and 380 lie 30 hours apart, more
  // than a day, whatever the time is now.
  const periods: [shareCode: string, from: string, to: string][] = [
    ['23131', `${getDate(48)} 00:21`, `${getDate(24)} 00:21`],
    ['23132', `${getDate(-128)} 20:21`, `${getDate(-194)} 15:21`],
    ['23133', `${getDate(-350)} 20:21`, `${getDate(-380)} 15:21`],
  ];
  return toNode(
    ...periods.map(
      ([shareCode, from, to]): BookingFacts => ({
        shareCode,
        userCode: '47',
        from,
        to,
        zone: 'Europe/Malta',
        bookingType: BALANCE_RECORD,
        split: CAR_MEMBERS,
        entered: '2017-10-15 00:21:55 UTC',
      }),
    ),
  );
}

/**
 * Used for the booking and for its card in the chat, so that both show the same words.
 */
export const SAILING = 'Who wants to come sailing with me?';
export const SAILING_GERMAN = 'Wer möchte mit mir segeln gehen?';
export const FLIGHTS = 'Two flights, weather permitting';

/**
 * The hours are one or two behind those on the chat cards, which show local time: 519 starts at
 * 08:00 here and at 09:00 there.
 */
export function createBoatBookings(): BookingsNode {
  return toNode(
    {
      shareCode: '519',
      userCode: '47',
      from: '2013-03-23 08:00',
      to: '2013-03-24 18:00',
      info: SAILING,
      entered: '2013-03-18 20:53:08 UTC',
    },
    {
      shareCode: '524',
      userCode: '47',
      from: '2013-03-30 09:00',
      to: '2013-03-31 14:00',
      info: SAILING_GERMAN,
      entered: '2013-03-19 13:24:08 UTC',
    },
  );
}

/**
 * 07:00 and 16:00 are 09:00 and 18:00 in Vienna, where summer time still holds in October on these
 * days; the card for 1054 shows the latter. The info is a text key between ### marks, whereas the
 * chat looks the text up.
 */
export function createStudioBookings(): BookingsNode {
  return toNode({
    shareCode: '1054',
    userCode: ME,
    from: '2013-10-14 07:00',
    to: '2013-10-22 16:00',
    zone: 'Europe/Vienna',
    info: '###app.demo.musicStudio.booking.info1###',
    entered: '2013-08-26 14:10:21 UTC',
  });
}

/**
 * The second booking is the one on the newest card in the plane's conversation, which names it by
 * the same code 51642.
 */
export function createPlaneBookings(): BookingsNode {
  return toNode(
    {
      shareCode: '518',
      userCode: '47',
      from: '2013-03-18 05:00',
      to: '2013-03-20 10:00',
      zone: 'Europe/Vienna',
      info: FLIGHTS,
      entered: '2013-03-18 20:25:52 UTC',
    },
    {
      shareCode: '51642',
      userCode: ME,
      from: '2019-07-16 06:00',
      to: '2019-07-18 07:00',
      split: [ME],
      entered: '2019-07-09 05:37:53 UTC',
    },
  );
}

/**
 * The chat refers to this booking by its code, 51643, and uses the same times of day, 07:00 and
 * 08:00.
 */
export function createTentBookings(): BookingsNode {
  return toNode({
    shareCode: '51643',
    userCode: ME,
    from: '2019-07-28 07:00',
    to: '2019-08-03 08:00',
    split: [ME],
    entered: '2019-07-09 06:01:27 UTC',
  });
}

// ----------------------------------------------------------------------------------------------------- costs

const INSURANCE = 'Insurance';
const CAR_INSURANCE = 'Car insurance';
const BALANCE_CORRECTION = 'Saldokorrektur';

/** The newest first. The members are named where the car had others before. */
const CAR_COSTS: [
  costsCode: string,
  userCode: PersonCode,
  value: number,
  valuta: string,
  info: string,
  split?: true,
][] = [
  ['10382', ME, 800, '2019-03-18 23:00', INSURANCE],
  ['9531', '47', 810, '2018-12-02 23:00', `${CAR_INSURANCE}\nPaid for the whole year`],
  ['7105', ME, 800, '2018-03-18 23:00', INSURANCE],
  ['6503', '47', 810, '2017-12-02 23:00', CAR_INSURANCE],
  ['6254', '47', 0, '2017-10-15 00:21', ''],
  ['5076', ME, 800, '2017-03-19 00:00', INSURANCE],
  ['4697', '47', 810, '2016-12-03 00:00', CAR_INSURANCE],
  ['3758', ME, 800, '2016-03-19 00:00', INSURANCE],
  ['3427', '47', 810, '2015-12-03 00:00', CAR_INSURANCE],
  ['2694', ME, 800, '2015-03-19 00:00', INSURANCE],
  ['2422', '47', 810, '2014-12-03 23:00', CAR_INSURANCE, true],
  ['1385', ME, 800, '2014-03-19 23:00', INSURANCE, true],
  ['992', '47', 810, '2013-12-03 23:00', CAR_INSURANCE, true],
  ['787', ME, 800, '2013-09-03 22:00', INSURANCE, true],
  ['785', '47', 810, '2013-09-03 22:00', CAR_INSURANCE, true],
  ['277', ME, 800, '2013-03-18 23:00', INSURANCE, true],
  ['276', ME, 2000, '2013-03-14 23:00', 'Repair of the motor', true],
  ['275', ME, 300, '2013-03-18 23:00', 'Wheels', true],
  ['274', '47', 3400, '2012-02-05 23:00', 'The car itself', true],
  ['214', '47', -405, '2012-12-03 04:24', BALANCE_CORRECTION, true],
  ['215', '48', 405, '2012-12-03 04:24', BALANCE_CORRECTION, true],
  ['213', '47', 810, '2012-12-02 23:00', CAR_INSURANCE, true],
];
/**
 * The entry with value 0 and no info in CAR_COSTS. createCarCosts gives it another cost type, so
 * the code must be changed in both places.
 */
const CAR_BALANCE_CODE = '6254';

/**
 * costType, split and savings may be left out; createCost then takes a group expense, nobody named
 * and 0.
 */
interface CostFacts extends Partial<Pick<Cost, 'costType' | 'split' | 'savings'>> {
  userCode: PersonCode;
  value: number;
  /** "2019-03-18 23:00", universal time. */
  valuta: string;
  info: string;
}

/**
 * Serves single and recurring costs alike, and therefore leaves the code to the caller, who adds
 * costsCode or costsIntervalCode.
 */
function createCost(
  itemCode: string,
  { valuta, costType = GROUP_EXPENSE, ...facts }: CostFacts,
  isRepeated = false,
): Omit<Cost, 'costsCode'> {
  // '2019-03-18 23:00' becomes '2019-03-18 23:00:00 UTC', while the sorter gets the seconds but no
  // zone. valuta was taken out of facts beforehand; otherwise the spread at the end would put the
  // short form back.
  const time = `${valuta}:00 UTC`;
  return {
    parentCostsCode: 0,
    toUserCode: 0,
    costType,
    split: [],
    savings: 0,
    movements: 0,
    bookings: 0,
    pictures: [],
    sorter: writeCostSorter(itemCode, `${valuta}:00`, costType, isRepeated),
    valuta: time,
    createTime: time,
    modifyTime: time,
    ...facts,
  };
}

export function createCarCosts(): CostsNode {
  // The last date is the valuta of an entry in CAR_COSTS, 9531 for the car insurance and 10382 for
  // the other, and the first date lies one year after it. Whoever changes those entries has to
  // change these dates too.
  const recurring: [costsIntervalCode: string, valuta: string, last: string, facts: Omit<CostFacts, 'valuta'>][] = [
    ['16', '2019-12-02 23:00', '2018-12-02 23:00', { userCode: '47', value: 810, info: CAR_INSURANCE }],
    ['22', '2020-03-18 23:00', '2019-03-18 23:00', { userCode: ME, value: 800, info: INSURANCE }],
  ];
  return {
    objectDirty: true,
    objectCosts: CAR_COSTS.map(([costsCode, userCode, value, valuta, info, isSplit]) => {
      // The type is settled before createCost runs because it goes into the sorter as well as into
      // the cost itself.
      const costType = costsCode === CAR_BALANCE_CODE ? COST_BALANCE_RECORD : GROUP_EXPENSE;
      const facts = { userCode, value, valuta, info, costType, split: isSplit ? CAR_MEMBERS : [] } as const;
      return { costsCode, ...createCost(CAR, facts) };
    }),
    objectInterval: recurring.map(
      ([costsIntervalCode, valuta, last, facts]): CostInterval => ({
        costsIntervalCode,
        interval: 4,
        lastProcessDate: `${last}:00 UTC`,
        ...createCost(CAR, { ...facts, valuta }, true),
      }),
    ),
  };
}

/** The flat and the studio have one each, under the same code. */
export function createSingleCost(itemCode: string, value: number, info: string, split: string[]): CostsNode {
  // The cards in chats.ts show the same moment as 201907090552 and the same code 11644. savings is
  // given here and so replaces the default of 0.
  const facts: CostFacts = { userCode: ME, value, valuta: '2019-07-09 05:52', info, split, savings: 1 };
  return {
    objectDirty: true,
    objectCosts: [{ costsCode: '11644', ...createCost(itemCode, facts) }],
    objectInterval: [],
  };
}

// ---------------------------------------------------------------------------------------------------- places

/** Where an item is, and where it was before. Nobody is named for it. */
function createLocation(
  places: [lat: number, lng: number, createTime: string][],
  trips: Movement[] = [],
): LocationNode {
  const toPosition = ([itemLocationLat, itemLocationLng]: (typeof places)[number]): ItemPosition => ({
    itemLocationLat,
    itemLocationLng,
  });
  // The first place counts as the present one, so callers must put the newest first; it is
  // repeated at the head of the history. With an empty list object is undefined and the history
  // empty.
  return {
    objectDirty: true,
    object: places[0] && toPosition(places[0]),
    objectHist: places.map((place) => ({ userCode: '', createTime: place[2], latLng: toPosition(place) })),
    objectMovement: { objectDirty: true, objectTrackingDirty: true, object: trips, activeTracking: null },
  };
}

/**
 * The first place is the one that the car's chat reports through moved, with the same coordinates.
 */
export function createCarLocation(): LocationNode {
  return createLocation([
    [35.8989, 14.5146, '2017-10-14 18:02:11'],
    [48.2082, 16.3738, '2013-03-19 14:23:01'],
  ]);
}

export function createBoatLocation(): LocationNode {
  const time = '2019-07-09 06:00:36 UTC';
  // The trip on the newest card of the boat's chat, which repeats its code, distance and price:
  // 230 at 0.3 comes to 69.
  const trip: Movement = {
    itemCode: '194',
    movementCode: '2719',
    userCode: ME,
    movementType: 0,
    split: [ME],
    splitReceiver: [ME],
    hasTrack: 0,
    distance: 230,
    costsPer: 0.3,
    info: '',
    createTime: time,
    modifyTime: time,
  };
  // The first two places are also reported in the boat's chat; the older two appear in the history
  // alone.
  return createLocation(
    [
      [54.3233, 10.1394, '2013-03-19 14:23:01'],
      [37.8087, -122.4098, '2013-03-18 21:52:11'],
      [36.9628, -122.0024, '2013-03-18 21:31:40'],
      [32.7157, -117.1706, '2013-03-18 21:09:02'],
    ],
    [trip],
  );
}

/**
 * Both entries have the same coordinates and differ only in time. Nothing merges them, so the
 * history shows two.
 */
export function createPlaneLocation(): LocationNode {
  return createLocation([
    [48.0689, 11.6233, '2013-03-18 21:12:20'],
    [48.0689, 11.6233, '2013-03-18 21:11:37'],
  ]);
}
