/*
 * Reads an item's bookings, costs, movements and notes and turns the rows into what the protocol
 * sends. Each list function runs its query for the whole item and then maps row by row, asking the
 * People it was given whom the reader may know. Hidden persons are masked in bookings, movements
 * and notes, whereas costs that don't concern the reader are left out altogether. Pictures and
 * comments are fetched with one query for all records and then grouped by code, so the number of
 * queries doesn't grow with the list.
 */
import type {
  ArrivedCost,
  Booking,
  Cost,
  CostInterval,
  Movement,
  Note,
  NoteComment,
  NotesNode,
} from '../../src/core/protocol.ts';
import { writeCostSorter } from '../../src/model/cost.ts';
import type { Database } from '../database.ts';
import { serverTime, utcTime, zonedTime } from '../times.ts';
import type { People } from './viewer.ts';

/** An item's lists as one of its members gets them. Each is in the order in which its records were saved. */

export interface BookingRow {
  shareCode: number;
  itemCode: number;
  userCode: number;
  bookingType: 0 | 1 | 99;
  /**
   * In seconds, like the other times here; toBooking turns it into a time in the booking's own
   * zone.
   */
  fromDate: number;
  toDate: number;
  interval: 0 | 11 | 12;
  interval_end: number | null;
  timezone: string;
  /**
   * A JSON array of user codes, such as [7,9]. It has to be parsed before use, here and in the
   * other rows.
   */
  split: string;
  splitReceiver: string;
  costsPer: number;
  info: string;
  /** Of a later part of a series that was cut: the booking as which it began. */
  seriesCode: number | null;
  closeTime: number | null;
  /**
   * Stays on the server: toBooking doesn't pass it on.
   */
  closesAt: number | null;
  createTime: number;
  modifyTime: number;
}

/**
 * The LEFT JOIN keeps a booking whose user has no row any more; its driver is then an empty name.
 */
export function listBookings(db: Database, itemCode: number, people: People): Booking[] {
  const sql = `SELECT bookings.*, users.name AS driver FROM bookings LEFT JOIN users USING (userCode)
    WHERE itemCode = ? ORDER BY shareCode`;
  return db.all<BookingRow & { driver: string | null }>(sql, itemCode).map((row) => toBooking(row, people));
}

/**
 * A hidden person's booking still shows when the item is taken, but with user 0, no driver and no
 * info. The seriesCode is always filled: booking 12 without one is sent with 12, and a part 15
 * that was cut from it also with 12.
 */
function toBooking(row: BookingRow & { driver: string | null }, people: People): Booking {
  const isKnown = people.knows(row.userCode);
  return {
    shareCode: row.shareCode,
    seriesCode: row.seriesCode ?? row.shareCode,
    userCode: isKnown ? row.userCode : 0,
    driver: isKnown ? (row.driver ?? '') : '',
    fromDate: zonedTime(row.fromDate, row.timezone),
    toDate: zonedTime(row.toDate, row.timezone),
    interval: row.interval,
    interval_end: row.interval_end === null ? null : zonedTime(row.interval_end, row.timezone),
    bookingType: row.bookingType,
    split: people.countable(JSON.parse(row.split)),
    splitReceiver: people.countable(JSON.parse(row.splitReceiver)),
    costsPer: row.costsPer,
    info: isKnown ? row.info : '',
    timezone: row.timezone,
    status: 0,
    closeTime: row.closeTime === null ? null : utcTime(row.closeTime),
    createTime: utcTime(row.createTime),
    modifyTime: utcTime(row.modifyTime),
  };
}

/** What a single cost and a recurring one have in common. */
export interface CostRow {
  itemCode: number;
  userCode: number;
  costType: 1 | 2 | 3 | 99;
  split: string;
  value: number;
  /**
   * When the cost is due, in seconds; it can lie in the future.
   */
  valuta: number;
  info: string;
  savings: 0 | 1;
  movements: 0 | 1;
  bookings: 0 | 1;
  createTime: number;
  modifyTime: number;
  /**
   * The lists of costs are sorted by this, so a cost saved again moves to the end.
   */
  rev: number;
}

export interface SingleCostRow extends CostRow {
  costsCode: number;
}

/**
 * The client gets interval and lastProcessDate; firstValuta, timezone and steps are not sent.
 */
export interface RecurringCostRow extends CostRow {
  costsIntervalCode: number;
  interval: 1 | 2 | 3 | 4;
  firstValuta: number;
  timezone: string;
  steps: number;
  lastProcessDate: number | null;
}

interface PictureRow {
  picCode: number;
  /**
   * Holds a costsCode or a costsIntervalCode, depending on the table that picturesOf was asked
   * for.
   */
  code: number;
  reference: string;
}

/**
 * Rows are filtered before they are mapped, while takesPart can still see the real user codes. The
 * last argument of the sorter tells a single cost from a recurring one.
 */
export function listCosts(db: Database, itemCode: number, people: People): Cost[] {
  const rows = db.all<SingleCostRow>('SELECT * FROM costs WHERE itemCode = ? ORDER BY rev, costsCode', itemCode);
  const pictures = picturesOf(db, itemCode, 'costs', 'costsCode');
  return rows
    .filter((row) => takesPart(row, people))
    .map((row) => ({
      costsCode: row.costsCode,
      ...toCost(row, people),
      pictures: pictures(row.costsCode),
      sorter: writeCostSorter(itemCode, serverTime(row.valuta), row.costType, false),
    }));
}

export function listRecurringCosts(db: Database, itemCode: number, people: People): CostInterval[] {
  const sql = 'SELECT * FROM costIntervals WHERE itemCode = ? ORDER BY rev, costsIntervalCode';
  const pictures = picturesOf(db, itemCode, 'costIntervals', 'costsIntervalCode');
  return db
    .all<RecurringCostRow>(sql, itemCode)
    .filter((row) => takesPart(row, people))
    .map((row) => ({
      costsIntervalCode: row.costsIntervalCode,
      ...toCost(row, people),
      pictures: pictures(row.costsIntervalCode),
      interval: row.interval,
      lastProcessDate: row.lastProcessDate === null ? null : utcTime(row.lastProcessDate),
      sorter: writeCostSorter(itemCode, serverTime(row.valuta), row.costType, true),
    }));
}

/**
 * The column codes is a JSON array with the code of the single cost first and that of the
 * recurring one second; a missing element is read as null. Only additions by this user are listed.
 */
export function listArrivedCosts(db: Database, itemCode: number, userCode: number): ArrivedCost[] {
  const sql = `SELECT insertId, codes ->> 0 AS costsCode, codes ->> 1 AS costsIntervalCode FROM additions
    WHERE userCode = ? AND itemCode = ?`;
  return db.all<ArrivedCost>(sql, userCode, itemCode);
}

/** Members who are hidden from each other see their own entries only, and that everybody is quits. */
function takesPart({ userCode, split, costType }: CostRow, people: People): boolean {
  // The user of the cost is checked along with those in split, so he sees his entry even if he has
  // no share in it.
  return costType === 99 || people.concerns([userCode, ...JSON.parse(split)]);
}

/**
 * For costType 2 the receiver is the first in split: [9] gives toUserCode 9, and an empty split
 * gives 0. It is taken after countable, so it is the same code that the client finds in split.
 */
function toCost(row: CostRow, people: People): Omit<Cost, 'costsCode' | 'pictures' | 'sorter'> {
  const split = people.countable(JSON.parse(row.split));
  return {
    userCode: people.nameable(row.userCode),
    parentCostsCode: 0,
    toUserCode: row.costType === 2 ? (split[0] ?? 0) : 0,
    costType: row.costType,
    split,
    value: row.value,
    valuta: utcTime(row.valuta),
    info: row.info,
    savings: row.savings,
    movements: row.movements,
    bookings: row.bookings,
    createTime: utcTime(row.createTime),
    modifyTime: utcTime(row.modifyTime),
  };
}

/**
 * Answers a function that looks up the pictures of one cost, with an empty list if it has none.
 * Names of tables and columns can't be bound as parameters, so they are written into the query and
 * must stay constants, as in both calls.
 */
function picturesOf(db: Database, itemCode: number, table: string, code: string): (code: number) => Cost['pictures'] {
  const sql = `SELECT picCode, ${code} AS code, reference FROM costPictures JOIN ${table} USING (${code})
    WHERE itemCode = ? ORDER BY picCode`;
  const pictures = groupRows(db.all<PictureRow>(sql, itemCode), (picture) => picture.code);
  return (cost) =>
    (pictures.get(cost) ?? []).map(({ picCode, reference }) => ({ picCode, reference, status: 'saved' }));
}

export interface MovementRow {
  movementCode: number;
  itemCode: number;
  userCode: number;
  movementType: 0 | 99;
  /** 1: a trip that is being recorded. 2: one that has ended, and becomes an entry when its way is known. */
  tracking: 0 | 1 | 2;
  /** While it is being recorded: where, and when the last points came. */
  loginCode: number | null;
  /**
   * Not sent by listMovements, nor are loginCode, recordedDistance and the two counters.
   */
  pointTime: number;
  /** What its recording has said when it had ended, whatever its driver has corrected since. */
  recordedDistance: number | null;
  /** From where to where it has moved the item's meter, if it has. */
  counterBefore: number | null;
  counterAfter: number | null;
  split: string;
  splitReceiver: string;
  distance: number;
  costsPer: number;
  info: string;
  createTime: number;
  modifyTime: number;
}

/**
 * Takes only finished entries, with tracking 0. Trips that are being recorded, or have ended
 * without becoming an entry yet, are missing here.
 */
export function listMovements(db: Database, itemCode: number, people: People): Movement[] {
  const sql = `SELECT *, EXISTS (SELECT 1 FROM trackPoints WHERE movementCode = movements.movementCode) AS hasTrack
    FROM movements WHERE itemCode = ? AND tracking = 0 ORDER BY movementCode`;
  return db.all<MovementRow & { hasTrack: 0 | 1 }>(sql, itemCode).map((row) => {
    // The distance and the costs stay visible for a hidden driver, as they are needed for the
    // sums, but his code, his info and the hint at a track don't.
    const isKnown = people.knows(row.userCode);
    return {
      itemCode,
      movementCode: row.movementCode,
      movementType: row.movementType,
      userCode: isKnown ? row.userCode : 0,
      split: people.countable(JSON.parse(row.split)),
      splitReceiver: people.countable(JSON.parse(row.splitReceiver)),
      distance: row.distance,
      costsPer: row.costsPer,
      hasTrack: isKnown ? row.hasTrack : 0,
      info: isKnown ? row.info : '',
      createTime: utcTime(row.createTime),
      modifyTime: utcTime(row.modifyTime),
    };
  });
}

export interface NoteRow {
  noteCode: number;
  itemCode: number;
  userCode: number;
  title: string;
  info: string;
  sticky: 0 | 1;
  createTime: number;
  modifyTime: number;
  rev: number;
  /**
   * Kept apart from rev, so that a new comment doesn't mark the note itself as changed.
   */
  commentsRev: number;
}

export interface CommentRow {
  itemNoteChatCode: number;
  noteCode: number;
  fromUserCode: number;
  text: string;
  chatObject: string | null;
  tempKey: string | null;
  createTime: number;
}

/** Each note tells whether it, or what was said about it, has changed since a tick. */
export function listNotes(db: Database, itemCode: number, people: People, since: number): NotesNode['objectNotes'] {
  // Comments have no itemCode of their own to search by, so the item is found through their notes.
  const sql = `SELECT noteComments.* FROM noteComments JOIN notes USING (noteCode)
    WHERE itemCode = ? ORDER BY itemNoteChatCode`;
  const comments = groupRows(db.all<CommentRow>(sql, itemCode), ({ noteCode }) => noteCode);
  const notes = db.all<NoteRow>('SELECT * FROM notes WHERE itemCode = ? ORDER BY noteCode', itemCode);
  // All notes are sent whole, and since only sets the flags. With since 50, rev 40 and commentsRev
  // 55, objectDirty is false and noteChatDirty true.
  return notes.map(
    (note): Note => ({
      noteCode: note.noteCode,
      userCode: people.nameable(note.userCode),
      title: note.title,
      info: note.info,
      sticky: note.sticky,
      createTime: serverTime(note.createTime),
      modifyTime: serverTime(note.modifyTime),
      objectDirty: note.rev > since,
      noteChatDirty: note.commentsRev > since,
      noteChat: { objectNotes: (comments.get(note.noteCode) ?? []).map((comment) => toComment(comment, people)) },
    }),
  );
}

/**
 * The noteCode is dropped because the comment is sent inside its note. All other columns pass
 * through as they are, so a column added to noteComments would reach the clients too.
 */
function toComment({ noteCode: _, fromUserCode, createTime, ...comment }: CommentRow, people: People): NoteComment {
  return { ...comment, fromUserCode: people.nameable(fromUserCode), createTime: serverTime(createTime) };
}

/**
 * Rows keep their order within a group, so the ORDER BY of the query also holds for the pictures
 * of a cost and the comments on a note.
 */
function groupRows<Row>(rows: Row[], codeOf: (row: Row) => number): Map<number, Row[]> {
  const groups = new Map<number, Row[]>();
  for (const row of rows) {
    const group = groups.get(codeOf(row));
    if (group) group.push(row);
    else groups.set(codeOf(row), [row]);
  }
  return groups;
}
