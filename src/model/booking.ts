import { HOUR, now } from '../base/clock.ts';
import type { Code } from '../base/code.ts';
import {
  type DataOf,
  DataRecord,
  dateField,
  numberField,
  ownField,
  textField,
  valueField,
  wholeField,
} from '../base/record.ts';
import { writeDate } from '../core/date-format.ts';
import { parseDate, SERVER_FORMAT } from '../core/dates.ts';
import type { Booking } from '../core/protocol.ts';
import { deviceZone } from '../core/time-zones.ts';
import { sameCodes } from './people.ts';
import { isRepeated, type Occurrence, overlaps, RepeatRule, type Span } from './repeat-rule.ts';
import { balanceChangeOf } from './split-explanation.ts';
import { splitUsage, type UsageExplanation } from './usage-split.ts';
import { carryOver, clockOf } from './wall-clock.ts';

/** Kinds of bookings. */
export const BOOKED = 0;
/** The item can't be used. */
export const BLOCKED = 1;
/** Not a booking: here a balance period ends and the next begins. */
export const BALANCE_RECORD = 99;

const minuteField = () => dateField((value) => parseDate(value as Date | string | undefined, 'Y-m-d H:i'));
const secondField = () => dateField((value) => parseDate(value as Date | string | undefined));
/** It matters whether there is a list at all. */
const codesField = () => ownField((value) => (Array.isArray(value) ? (value as Code[]) : undefined));

const bookingFields = {
  id: minuteField(),
  shareCode: wholeField(),
  /** Of all parts of a series the same. */
  seriesCode: wholeField(),
  userCode: textField(),
  fromDate: minuteField(),
  toDate: minuteField(),
  /** The name of the member who booked. */
  driver: textField(),
  /** Price of an hour. */
  costsPer: numberField(),
  prio: textField(),
  /** 0, or how it repeats: 11 daily, 12 weekly. */
  interval: wholeField(),
  /** From here on no occurrence starts. */
  interval_end: minuteField(),
  status: wholeField(),
  bookingType: wholeField(),
  /** The zone that it was booked in, such as "Europe/Malta". */
  timezone: textField(),
  /** The zone of whole days that are shown as the same days here: they begin and end at its midnights. */
  dayZone: valueField<string | undefined>({ persist: false }),
  /** The zone of this device when they were shown so. */
  shownZone: valueField<string | undefined>({ persist: false }),
  info: textField(),
  sorter: textField(),
  /** Who shares hours and cost. */
  split: codesField(),
  /** Who gets the money. Without a list the cost isn't split. */
  splitReceiver: codesField(),
  /** When the use was ended; none while it wasn't. */
  closeTime: secondField(),
  modifyTime: secondField(),
  createTime: secondField(),
  /** One occurrence of a repeating booking, with the code of the whole series. It is never sent. */
  isGhost: valueField<true | undefined>({ persist: false }),
  /** What several times of a series that stand here as one last together. */
  length: valueField<number | undefined>({ persist: false }),
  splitExplaination: valueField<UsageExplanation | undefined>({ persist: false }),
};

export type BookingData = DataOf<typeof bookingFields> & {
  /** How much of a series a change or a removal takes. */
  changeMode?: number;
  deleteMode?: number;
  /** When the time of the series that is changed has begun until now. */
  formerDate?: Date;
  /** What the form has changed: the service keeps the rest as it is now. */
  changedFields?: readonly string[];
};

/** When a booking is and how it repeats. */
export const PERIOD_FIELDS = ['fromDate', 'toDate', 'interval', 'interval_end'] as const;

/** What else a form says of a booking. All parts of a series take over what is changed of it. */
export const USE_FIELDS = ['info', 'split'] as const satisfies (keyof typeof bookingFields & keyof Booking)[];

/** What a form can change, by the names that it tells the service. */
export const BOOKING_FIELDS = [...PERIOD_FIELDS, ...USE_FIELDS];
const SPLIT_FIELDS = ['fromDate', 'toDate', 'split', 'splitReceiver', 'costsPer'];

/** One booking of an item: somebody uses it, or nobody can, or a balance period ends. */
export class ModelShares extends DataRecord<BookingData> {
  static override readonly fields = bookingFields;
  static override readonly required = ['fromDate', 'toDate'];

  protected override initRecord(): void {
    const { data } = this;
    if (Number(data.userCode) > 0 && !data.split?.length) data.split = [data.userCode];
    this.setSplitExplaination();
  }

  protected override afterFieldSet(name: string): void {
    if (SPLIT_FIELDS.includes(name)) this.setSplitExplaination();
  }

  isNew(): boolean {
    return !this.data.shareCode;
  }

  isInterval(): boolean {
    return isRepeated(this.data.interval);
  }

  /** Started, not over and not closed. */
  isRunning(): boolean {
    const { fromDate, toDate } = this.data;
    return Number(fromDate) <= now() && Number(toDate) >= now() && !this.isClosed();
  }

  isClosed(): boolean {
    return Boolean(this.data.closeTime);
  }

  /** Milliseconds, by the clock where it was booked: each whole day counts 24 hours. */
  getLength(): number {
    const { fromDate, toDate, timezone, dayZone, length } = this.data;
    return length ?? clockOf(dayZone || timezone).measure(this.getRealTime(fromDate), this.getRealTime(toDate));
  }

  getDurationInHours(): number {
    return this.getLength() / HOUR;
  }

  /**
   * A day is that day for everybody, wherever he is: from now on its midnights are those of the zone that this device has
   * now. Answers whether they were others.
   */
  showWholeDays(zone = deviceZone()): boolean {
    const { data } = this;
    const formerZone = data.shownZone || data.timezone;
    if (data.bookingType === BALANCE_RECORD || !formerZone) return false;
    const former = clockOf(formerZone);
    if (former.zone === zone) return false;
    for (const name of ['fromDate', 'toDate', 'interval_end'] as const) {
      const date = data[name];
      if (date) data[name] = new Date(carryOver(date.getTime(), former, clockOf()));
    }
    data.dayZone ||= data.timezone;
    data.timezone = '';
    data.shownZone = zone;
    return true;
  }

  /** When something that this record shows really is: for sums, which have to be the same for everybody. */
  getRealTime(date: Date | undefined): number {
    const { dayZone } = this.data;
    return dayZone ? carryOver(Number(date), clockOf(), clockOf(dayZone)) : Number(date);
  }

  /**
   * What lies between two dates: the entries that start there, with `overlap` also those that run on into it, else
   * whether something lies later. Without a first date it's the entry that runs at the second.
   */
  getEntryBetween(from: Date | undefined, to: Date, overlap = false): ModelShares[] | ModelShares | boolean {
    const span = { from: Number(from), to: to.getTime() };
    if (!this.isInterval()) return this.isBetween(from && span, span.to, overlap);
    const rule = RepeatRule.of(this.data);
    if (!from) {
      const running = rule.during({ from: span.to - 1, to: span.to }).find((occurrence) => occurrence.to >= span.to);
      return running ? this.getOccurrence(running) : true;
    }
    const found = rule.during(span).filter((occurrence) => overlap || occurrence.from >= span.from);
    if (found.length > 0) return found.map((occurrence) => this.getOccurrence(occurrence));
    return !(this.data.interval_end && this.data.interval_end < from);
  }

  private isBetween(span: Span | undefined, until: number, overlap: boolean): ModelShares[] | boolean {
    const own = { from: Number(this.data.fromDate), to: Number(this.data.toDate) };
    if (!span) return own.from < until && own.to >= until && [this.copy()];
    if (own.from >= span.to) return true;
    return (overlap ? overlaps(own, span) : own.from >= span.from) && [this.copy()];
  }

  /** The occurrence that runs at a date or is the first to start after it; false when the series is over. */
  getNextInterval(date = new Date(now()), sameWeekday = false): ModelShares | false {
    if (!this.isInterval()) return false;
    let steps = 0;
    for (const occurrence of RepeatRule.of(this.data).since(date.getTime())) {
      if (!sameWeekday || new Date(occurrence.from).getDay() === date.getDay()) return this.getOccurrence(occurrence);
      if (++steps === 8) break;
    }
    return false;
  }

  /** The booking itself, or the next occurrence; with `skipRunning` the one after an occurrence that runs now. */
  getNextBooking(date: Date, skipRunning?: boolean, asRecord?: false): BookingData | undefined;
  getNextBooking(date: Date, skipRunning: boolean, asRecord: true): ModelShares | undefined;
  getNextBooking(date: Date, skipRunning = false, asRecord = false): ModelShares | BookingData | undefined {
    const next = this.findNextBooking(date, skipRunning);
    return next && !asRecord ? { ...next.data } : next;
  }

  private findNextBooking(date: Date, skipRunning: boolean): ModelShares | undefined {
    if (!this.isInterval()) return Number(this.data.toDate) > date.getTime() ? this : undefined;
    const next = this.getNextInterval(date);
    if (next && skipRunning && next.isRunning()) return this.getNextInterval(next.data.toDate) || undefined;
    return next || undefined;
  }

  /** A record of its own for one occurrence of this series. */
  getOccurrence({ index, from, to, length }: Occurrence & { length?: number }): ModelShares {
    const fromDate = new Date(from);
    const toDate = new Date(to);
    const own = { fromDate, toDate, length, sorter: writeDate(fromDate, SERVER_FORMAT), isGhost: true };
    if (index === 0) return this.copy(own);
    // The series was closed once. An occurrence is closed when it's over.
    const closeTime = to > now() ? undefined : this.data.closeTime;
    return this.copy({ ...own, createTime: this.getEntryTime(toDate), closeTime });
  }

  /** A series was made once: each of its times belongs to when it's over, unless it was entered later. */
  getEntryTime(toDate = this.data.toDate): Date | undefined {
    const { createTime } = this.data;
    return this.isInterval() && Number(createTime) <= this.getRealTime(toDate) ? toDate : createTime;
  }

  /** Nobody can end the past times of a series: what hasn't closed by itself, as while the item was locked, was free. */
  hasStayedFree(): boolean {
    const { toDate, closeTime } = this.data;
    return this.isInterval() && !closeTime && this.getRealTime(toDate) <= now();
  }

  /** Whether both count as the same booking in a form. */
  equal(other: ModelShares): boolean {
    return this.getDifferences(other).length === 0;
  }

  isAtSameTimes(other: ModelShares): boolean {
    const changed = this.getDifferences(other);
    return !PERIOD_FIELDS.some((name) => changed.includes(name));
  }

  /** What a form changes. */
  getDifferences({ data: other }: ModelShares): string[] {
    const { data } = this;
    const isSameTime = (name: (typeof PERIOD_FIELDS)[number]): boolean =>
      Number(data[name] ?? 0) === Number(other[name] ?? 0);
    return [
      ...PERIOD_FIELDS.filter((name) => !isSameTime(name)),
      ...USE_FIELDS.filter((name) =>
        name === 'split' ? !sameCodes(data.split, other.split) : data[name] !== other[name],
      ),
    ];
  }

  /** Splits what the booking costs; nothing changes while something for that is missing. */
  setSplitExplaination(): UsageExplanation | undefined {
    const { data } = this;
    const { fromDate, toDate, costsPer, split, splitReceiver } = data;
    if (!fromDate || !toDate || Number.isNaN(costsPer) || !split || !splitReceiver) return undefined;
    data.splitExplaination = splitUsage(costsPer * this.getDurationInHours(), split, splitReceiver, 'own');
    return data.splitExplaination;
  }

  getBalanceChange(userCode: Code): number {
    return balanceChangeOf(this.data.splitExplaination, userCode);
  }
}
