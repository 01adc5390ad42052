/*
 * Builds up an item's past by calling the service's own functions while the clock is set back.
 * Constructing a story adds the item and keeps its code, which the later calls pass on. What needs
 * a membership goes through `as`, which looks it up and hands over to `at`; invitations and chat
 * messages use `at` directly. `at` replaces `Date.now` for the whole process during one
 * synchronous call, so nothing passed to it may wait for a promise.
 */
import { EVERYBODY } from '../../src/core/protocol.ts';
import type { User } from '../accounts.ts';
import { postMessage } from '../chat/post.ts';
import { type Database, seconds } from '../database.ts';
import { noteAdded } from '../events.ts';
import { addBooking } from '../items/bookings.ts';
import type { CostForm } from '../items/cost-forms.ts';
import { addCost } from '../items/costs.ts';
import { catchUp } from '../items/due.ts';
import { type Membership, memberItem } from '../items/item.ts';
import { setItemPicture } from '../items/item-pictures.ts';
import { inviteMember, linkMember } from '../items/members.ts';
import { addMovement } from '../items/movements.ts';
import { addComment, addNote } from '../items/notes.ts';
import { moveItem } from '../items/places.ts';
import { addItem } from '../items/save-item.ts';
import { hourOfLocalDay, readTimezone } from '../local-times.ts';
import { serverTime } from '../times.ts';

/**
 * Hours of a moment, the written dates and the time zone of costs all refer to this zone, wherever
 * the process runs.
 */
const ZONE = 'Europe/Berlin';
const clock = readTimezone({ name: ZONE });

/** Days from today, and the hour. */
export type Moment = [days: number, hour: number];

export interface Beginning {
  name: string;
  info: string;
  settings: Record<string, unknown>;
  picture: string;
}

/**
 * What has happened with an item so far. Everything is entered as its members would do it, at the time at which they
 * have: so the balances are right, and the conversation tells of it.
 */
export class Story {
  readonly itemCode: number;
  private readonly db: Database;

  constructor(db: Database, moment: Moment, owner: User, { name, info, settings, picture }: Beginning) {
    this.db = db;
    this.itemCode = at(db, moment, () => addItem(db, owner, { name, info, config: settings }));
    // Comes last, because `as` reads both fields set above.
    this.as(owner, moment, (membership) => setItemPicture(db, membership, 1, picture));
  }

  invite(moment: Moment, ...people: User[]): void {
    at(this.db, moment, () => {
      for (const { userCode } of people) inviteMember(this.db, this.itemCode, userCode);
    });
  }

  join(moment: Moment, ...people: User[]): void {
    this.invite(moment, ...people);
    // Runs after the whole group has been invited, at the same moment.
    at(this.db, moment, () => {
      for (const { userCode } of people) linkMember(this.db, this.itemCode, userCode, { invitation_accepted: true });
    });
  }

  say(moment: Moment, { userCode }: User, text: string): void {
    const message = { itemCode: this.itemCode, fromUserCode: userCode, toUserCode: EVERYBODY, text };
    at(this.db, moment, () => {
      // No request is under way here, so the event gets no device, only this user code.
      noteAdded(this.db, 'chat', userCode);
      postMessage(this.db, message);
    });
  }

  book(moment: Moment, user: User, from: Moment, to: Moment, info = '', form = {}): void {
    // `form` is spread last: what it holds replaces the dates and the text given before.
    const booking = { fromDate: write(from), toDate: write(to), info, ...form };
    this.as(user, moment, (membership) => addBooking(this.db, membership, booking, clock));
  }

  /** Paid at that moment, or from then on again and again. */
  pay(moment: Moment, user: User, value: number, info: string, form: CostForm = {}, receipt?: string): void {
    const pics = receipt ? [{ reference: receipt, status: 'new' }] : [];
    // Here too `form` has the last word, also over `costType`, `valuta` and `pics`.
    const cost = { costType: 1, value, info, valuta: write(moment), timezone: { name: ZONE }, pics, ...form };
    // The set holds the receipt's name, or nothing: without a receipt it is `new Set(undefined)`,
    // which is empty.
    this.as(user, moment, (membership) => addCost(this.db, membership, cost, new Set(receipt && [receipt])));
  }

  drive(moment: Moment, user: User, distance: number, info: string, split: User[] = [user]): void {
    // Without a `split` the driver stands alone in it.
    const form = { distance, info, split: split.map(({ userCode }) => userCode), counterChange: true };
    this.as(user, moment, (membership) => addMovement(this.db, membership, form));
  }

  park(moment: Moment, user: User, lat: number, lng: number): void {
    this.as(user, moment, (membership) => moveItem(this.db, membership, { lat, lng }));
  }

  /** Answers the note's code, for comments. */
  note(moment: Moment, user: User, title: string, info: string, sticky = false): number {
    return this.as(user, moment, (membership) => addNote(this.db, membership, { title, info, sticky }));
  }

  comment(moment: Moment, user: User, noteCode: number, text: string): void {
    this.as(user, moment, (membership) => addComment(this.db, membership, noteCode, { text, chatObject: null }));
  }

  /** Everybody has read so far. */
  read(): void {
    // Copies `newest` as it is now. When `newest` moves on after this call, `readUpTo` stays
    // behind, so it belongs where reading is meant to end. No clock is needed, as no time is
    // written.
    this.db.run('UPDATE conversations SET readUpTo = newest WHERE itemCode = ?', this.itemCode);
  }

  private as<Result>(user: User, moment: Moment, write: (membership: Membership) => Result): Result {
    // The membership is looked up inside `at`, under the changed clock and after `catchUp`, not
    // before it.
    return at(this.db, moment, () => write(memberItem(this.db, this.itemCode, user)));
  }
}

/** Does something as if it were another time, though never a coming one. Nothing else runs meanwhile. */
export function at<Result>(db: Database, moment: Moment, write: () => Result): Result {
  const { now } = Date;
  // Asked at 14:00 for [0, 18], this gives 14:00; [-3, 18] stays 18:00 three days ago.
  const time = Math.min(toTime(moment) * 1000, now());
  // The time stands still: everything that `write` does gets the same millisecond.
  Date.now = () => time;
  try {
    // Each step is run as soon as it is handed over, and all of this comes before `write`.
    catchUp(db, (step) => step());
    return write();
  } finally {
    // Also after an error, as otherwise the whole process would stay in the past. A call within
    // another one puts back the outer one's time.
    Date.now = now;
  }
}

function toTime([days, hour]: Moment): number {
  return hourOfLocalDay(seconds(), ZONE, days, hour);
}

/** As a form writes it. */
function write(moment: Moment): string {
  // `toTime` counts seconds and the clock takes milliseconds, hence the factor there and back.
  // Sixteen characters of 2026-01-01 10:00:00 are 2026-01-01 10:00, without the seconds.
  return serverTime(Math.floor(clock.clock.read(toTime(moment) * 1000) / 1000)).slice(0, 16);
}
