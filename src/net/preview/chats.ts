/*
 * Turns short tuples into the conversations of the demonstration. Each tell function lists the
 * lines of one item, createConversation adds the item's name and picture, and createMessage looks
 * up the sender and works out the time. Days given in hours are counted back from the present on
 * each call, while days given as dates stay fixed. Many of the cards repeat codes, times or places
 * that records.ts holds for the same item, so the two have to be changed together.
 */
import { HOUR, now } from '../../base/clock.ts';
import { parseDate } from '../../core/dates.ts';
import type { ChatMessage, Conversation, MessagesEntry } from '../../core/protocol.ts';
import { text } from '../../core/texts.ts';
import { getDate } from './dates.ts';
import { itemPictures } from './items.ts';
import { getPerson, ME, type PersonCode } from './people.ts';
import { FLIGHTS, SAILING, SAILING_GERMAN } from './records.ts';

/** What has been said in the items, the newest first. */

const NEWEST_CHAT_CODE = 136_941;
/**
 * Serves both as toUserCode and as the second half of a conversation's key. chatDataResponse in
 * answers.ts writes the same key out by hand as '194||1', so a new value has to go there too.
 */
const ITEM_CHAT = 1;

/**
 * Both parts are optional: createMessage sends an empty string for a missing text and null for a
 * missing object.
 */
interface Said {
  text?: string;
  /** What happened, where that is what the message tells. */
  object?: string;
}

/** `day` is a date, or how many hours ago the day was. */
type Line = [chatCode: number, userCode: PersonCode, day: number | string, time: string, said: Said];

const NEW_PICTURE: Said = { object: 'itemPictures' };
const JOINED: Said = { object: 'itemUserJoined', text: '###chat.message.userJoined,userName###' };

/**
 * The closing separator leaves an empty last field: the boat's newest place becomes
 * 'itemLocation||54.3233||10.1394||'.
 */
function moved(lat: number, lng: number): Said {
  return { object: `itemLocation||${lat}||${lng}||`, text: 'Neuer Standort' };
}

/**
 * The newer form of a card, a JSON string. changes is spread last and adds its keys beside no, so
 * a key named v, t, s or no in it would replace the one set here.
 */
function event(t: 'ib' | 'ic' | 'im', status: number | string, record: object, changes: object = {}): Said {
  return { object: JSON.stringify({ v: 1, t, s: status, no: record, ...changes }) };
}

/** The older form of a booking's card. */
function booked(...fields: (number | string)[]): Said {
  // Joins without escaping, as in 'itemShare||519||-1||2013-03-23 09:00' and so on; a field that
  // held '||' itself could not be told from two fields.
  return { object: ['itemShare', ...fields].join('||') };
}

export function createMessagesEntry(): MessagesEntry {
  const conversations = [
    createConversation(199, text('app.demo.tent'), tellTent()),
    createConversation(194, text('app.demo.boat'), tellBoat(), { hasMore: true }),
    createConversation(196, text('app.demo.musicstudio.name'), tellStudio()),
    createConversation(197, text('app.demo.plane'), tellPlane()),
    createConversation(127, text('app.demo.car'), tellCar(), { hasMore: true, badges: 2 }),
    createConversation(200, text('app.demo.holidayflat'), tellHolidayFlat()),
    createConversation(198, text('app.demo.sport'), tellSport()),
    createConversation(195, text('app.demo.flatexpense'), tellFlat()),
  ];
  // The tent's conversation gets the key '199||1'. A second conversation for the same item would
  // silently replace the first.
  const newMessages = Object.fromEntries(conversations.map((chat) => [`${chat.itemCode}||${ITEM_CHAT}`, chat]));
  return { newMessages, key: NEWEST_CHAT_CODE };
}

/**
 * Keeps the lines in the order given. The item code has to be a key of itemPictures, so an item
 * without a picture does not compile; it goes out as a string.
 */
export function createConversation(
  itemCode: keyof typeof itemPictures,
  itemName: string,
  lines: Line[],
  { hasMore = false, badges = 0 } = {},
): Conversation {
  return {
    itemCode: String(itemCode),
    itemName,
    itemPicture: itemPictures[itemCode],
    toUserCode: ITEM_CHAT,
    toUserName: '',
    toUserPicture: null,
    messages: lines.map(createMessage),
    badges,
    hasMore,
  };
}

/**
 * Chat codes differ within a conversation but not across them: 1714 occurs for the plane, the
 * holiday flat and the sport.
 */
function createMessage([chatCode, fromUserCode, day, time, said]: Line): ChatMessage {
  const { name, picture } = getPerson(fromUserCode);
  return {
    chatCode,
    fromUserCode,
    fromUserName: name,
    fromUserPicture: picture,
    online: 0,
    text: said.text ?? '',
    messageRead: 0,
    object: said.object ?? null,
    createTime: typeof day === 'number' ? getPastTime(day, time) : `${day} ${time}`,
  };
}

/** What would only be said later today was said yesterday. Days are universal: so all keeps its order everywhere. */
function getPastTime(hours: number, time: string): string {
  const written = `${new Date(now() - hours * HOUR).toISOString().slice(0, 10)} ${time}`;
  // At noon universal time, 0 hours and '21:30:25' give a moment still ahead, so the second call
  // with 24 hours returns yesterday at 21:30:25. From 24 hours on the day is already over, so one
  // repetition is enough. The result carries no zone, like the fixed dates.
  return Number(parseDate(`${written} UTC`)) > now() ? getPastTime(hours + 24, time) : written;
}

function tellTent(): Line[] {
  // Negative hours lie ahead: the trip starts in 136 hours, between five and six days from now,
  // and ends in 240, ten days from now. c is the share code of the tent's booking in records.ts.
  const trip = { c: 51_643, bt: 0, s: [ME], f: `${getDate(-136, 'Ymd')}0700`, t: `${getDate(-240, 'Ymd')}0800`, it: 0 };
  return [
    [136_941, ME, 48, '14:01:27', event('ib', -1, trip)],
    [1712, ME, 48, '13:13:15', NEW_PICTURE],
  ];
}

function tellBoat(): Line[] {
  // The same trip as in createBoatLocation: movement 2719, distance 230, 0.3 for each unit of it.
  const trip = { c: 2719, d: 230, i: '', s: [ME], cp: 0.3, mt: 0 };
  // The booked cards show local time where records.ts has universal time. Booking 524 starts at
  // 09:00 there and at 10:00 here, but ends at 14:00 there and at 16:00 here, because summer time
  // began in Berlin on that last day.
  return [
    [136_940, ME, 24, '08:00:36', event('im', -1, trip)],
    [136_932, ME, 24, '07:35:58', { text: 'Did anybody see the life jackets?' }],
    [1742, ME, 48, '14:26:14', { text: 'Klingt gut, ich bin dabei!' }],
    [1741, '47', 48, '14:24:08', booked(524, -1, '2013-03-30 10:00', '2013-03-31 16:00', SAILING_GERMAN)],
    [1740, ME, 48, '14:23:01', moved(54.3233, 10.1394)],
    [1739, '47', 48, '14:19:50', { text: 'Wo liegt das Boot jetzt?' }],
    [1723, ME, 72, '22:28:24', { text: 'I will bring something to eat.' }],
    [1719, '47', 72, '21:52:08', booked(519, -1, '2013-03-23 09:00', '2013-03-24 19:00', SAILING)],
    [1720, ME, 72, '21:52:11', moved(37.8087, -122.4098)],
    [1718, '47', 72, '21:51:50', { text: 'Where did you leave it?' }],
    [1717, ME, 72, '21:49:40', { text: 'The new sail is here. It looks great!' }],
    [1707, ME, 72, '21:07:54', NEW_PICTURE],
    [1716, '47', 72, '21:33:07', JOINED],
  ];
}

function tellStudio(): Line[] {
  // Matches the cost that createStudio makes: code 11644, entered at 05:52 universal time. sa is
  // the share of each of the two people in s, 250 / 2 = 125.
  const rent = {
    c: 11_644,
    ct: '1',
    v: 250,
    sa: 125,
    mo: 0,
    bo: 0,
    va: '201907090552',
    i: 'Monthly rent',
    s: [ME, '347'],
  };
  const [day, note] = ['2019-07-09', text('app.demo.musicStudio.booking.info1')];
  // The period before the change, sent as the last field of the card for 1054: its end moves from
  // 18 to 22 October, while the start stays.
  const before = { fromDate: '2013-10-14 09:00:00', toDate: '2013-10-18 18:00:00', interval: 0, intervalEnd: '' };
  const [from, to] = ['2013-10-14 09:00', '2013-10-22 18:00'];
  return [
    [136_938, ME, day, '07:52:22', event('ic', -1, rent)],
    [136_937, ME, day, '07:51:48', { text: 'I have paid the rent.' }],
    [136_936, ME, day, '07:48:48', { text: 'The microphones are back.' }],
    [136_935, ME, day, '07:44:09', { text: 'Please lock the door at night.' }],
    [136_934, ME, day, '07:39:08', { text: 'When do we meet again?' }],
    [3523, '347', '2013-08-26', '16:22:48', { text: text('app.demo.musicStudio.chatMsg2') }],
    [3522, ME, '2013-08-26', '16:10:36', { text: text('app.demo.musicStudio.chatMsg1') }],
    [3521, ME, '2013-08-26', '16:10:21', booked(1054, 0, from, to, note, 0, '', JSON.stringify(before))],
    [3520, ME, '2013-08-26', '16:09:55', booked(1053, -1, from, '2013-10-18 18:00', note, 0, '')],
  ];
}

function tellPlane(): Line[] {
  // Repeats booking 51642 of createPlaneBookings. Unlike the booked cards, f and t keep the
  // universal clock times of the record, 06:00 and 07:00.
  const flight = { c: 51_642, bt: 0, s: [ME], f: '201907160600', t: '201907180700', it: 0 };
  return [
    [136_933, ME, '2019-07-09', '07:37:53', event('ib', -1, flight)],
    [1729, '47', '2013-03-18', '22:56:43', { text: 'And the weather looks good, too.' }],
    [1728, '47', '2013-03-18', '22:56:24', { text: 'The check is done, we can fly again.' }],
    [1722, ME, '2013-03-18', '22:24:33', NEW_PICTURE],
    [1715, '47', '2013-03-18', '21:25:52', booked(518, -1, '2013-03-18 06:00', '2013-03-20 11:00', FLIGHTS)],
    [1714, '47', '2013-03-18', '21:24:35', JOINED],
    [1710, ME, '2013-03-18', '21:10:54', NEW_PICTURE],
  ];
}

function tellCar(): Line[] {
  // va takes yesterday's date with 16:20, so that it agrees with the message about it, sent at
  // 16:20:22 on that day.
  const fuel = {
    c: 11_645,
    ct: '1',
    v: 82,
    sa: 0,
    mo: 1,
    bo: 0,
    va: `${getDate(24, 'Ymd')}1620`,
    i: text('app.demo.car.msg3'),
    s: 3,
  };
  // The figures have to fit each other: the three b values cancel out but for rounding (581.3333 +
  // 519.3333 - 1100.6667), and the tm values 43, 120 and 66 add up to dcTM, 229.
  const balances = {
    bc: {
      [ME]: { b: 581.3333, d: -15.4 },
      48: { b: -1100.6667, d: -42.97 },
      47: { b: 519.3333, d: -23.69 },
    },
    dc: { [ME]: { tm: 43 }, 48: { tm: 120 }, 47: { tm: 66 } },
    dcTB: 0,
    dcTM: 229,
  };
  const day = getDate(24, 'Ymd');
  const weekly = { c: null, bt: '0', s: [ME], f: `${day}1400`, t: `${day}2000`, it: '12' };
  // 76 hours ahead, so the outing lies three or four days in the future whenever the preview is
  // opened.
  const lake = getDate(-76);
  return [
    [1345, ME, 24, '14:26:14', { text: text('app.demo.car.msg4') }],
    [1723, ME, 24, '17:28:24', { text: text('app.demo.car.msg2') }],
    [1719, '47', 24, '15:53:08', booked(519, -1, `${lake} 17:00`, `${lake} 20:00`, text('app.demo.car.msg1'))],
    [1720, ME, 24, '16:20:22', event('ic', '-1', fuel, balances)],
    [1721, ME, 24, '16:52:11', moved(35.8989, 14.5146)],
    [123_046, ME, 0, '21:30:25', event('ib', 2, weekly, { dc: { [ME]: { t: 386.65, d: 47.9833 } } })],
  ];
}

function tellHolidayFlat(): Line[] {
  return [
    [1713, ME, 48, '21:13:59', NEW_PICTURE],
    [1714, ME, 0, '20:49:40', { text: text('app.demo.holidayflat.msg1') }],
  ];
}

function tellSport(): Line[] {
  return [
    [1711, ME, '2013-03-18', '21:12:41', NEW_PICTURE],
    [1714, '48', 120, '20:49:40', { text: text('app.demo.sport.msg1') }],
  ];
}

function tellFlat(): Line[] {
  const sharers = ['347', '47', '48'];
  // sa is again an equal share, here among the three sharers: 83.7 / 3 = 27.9.
  const internet = {
    c: 11_644,
    ct: '1',
    v: 83.7,
    sa: 27.9,
    mo: 0,
    bo: 0,
    va: '201907090552',
    i: 'Internet',
    s: sharers,
  };
  return [
    [1708, ME, 450, '21:08:17', NEW_PICTURE],
    [1_369_382, '48', 48, '07:52:22', event('ic', -1, internet)],
  ];
}
