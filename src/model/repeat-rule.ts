import { DAY, MINUTE } from '../base/clock.ts';
import type { Code } from '../base/code.ts';
import { clockOf, isInDays, plainClock, type WallClock } from './wall-clock.ts';

const YEAR = 366 * DAY;
/** No clock changes and changes back within so short a time. */
const STRETCH = 14 * DAY;

/** How a booking repeats; any other value doesn't. */
export const DAILY = 11;
export const WEEKLY = 12;

export interface Span {
  /** Milliseconds since 1970, like every time here. */
  from: number;
  to: number;
}

/** One of the times that a series stands for; the first one, 0, is the booking itself. */
export interface Occurrence extends Span {
  index: number;
}

/** Occurrences in a row, told by the first of them. */
export interface Run extends Occurrence {
  count: number;
  /** What they last together. */
  length: number;
}

export interface Repeated {
  fromDate?: Date;
  toDate?: Date;
  interval: Code;
  /** From here on no occurrence starts. */
  interval_end?: Date;
  timezone?: string;
  /** The zone by whose clock it lasts, when that is another one. */
  dayZone?: string;
}

export function isRepeated(interval: Code): boolean {
  return Number(interval) === DAILY || Number(interval) === WEEKLY;
}

/** Whether something that lasts from one time to another takes up any of a span. */
export function overlaps({ from, to }: Span, span: Span): boolean {
  return from < span.to && (from >= span.from || to > span.from);
}

/**
 * The occurrences of a daily or weekly booking. Each starts and ends when the clock in the booking's time zone shows
 * the times of the first one, whatever the clocks do in between and wherever this device is.
 */
export class RepeatRule {
  /** What the clock shows at the first start and end; seconds don't repeat. */
  private readonly shown: Span;

  constructor(
    private readonly first: Span,
    private readonly step: number,
    private readonly until: number,
    private readonly clock: WallClock,
    /** Tells how long it lasts. */
    private readonly measure = clock,
  ) {
    const { from, to } = clock.readSpan(first.from, first.to);
    this.shown = { from: toMinute(from), to: toMinute(to) };
  }

  static of({ fromDate, toDate, interval, interval_end, timezone, dayZone }: Repeated): RepeatRule {
    return new RepeatRule(
      { from: Number(fromDate), to: Number(toDate) },
      Number(interval) === WEEKLY ? 7 * DAY : DAY,
      interval_end ? interval_end.getTime() : Number.POSITIVE_INFINITY,
      clockOf(timezone),
      clockOf(dayZone || timezone),
    );
  }

  at(index: number, clock = this.clock): Occurrence {
    if (index === 0) return { index, ...this.first };
    const from = clock.instantOf(this.shown.from + index * this.step);
    const to = clock.instantOf(this.shown.to + index * this.step);
    // The end may be among the hours that a clock change skips for the start.
    return { index, from, to: Math.max(from, to) };
  }

  /** The occurrences that run at a time or start later, in order. A series without an end goes on for ever. */
  *since(time: number): Generator<Occurrence, void> {
    const passed = Math.floor((this.clock.read(time) - this.shown.to) / this.step) - 1;
    for (let index = Math.max(0, passed || 0); ; index++) {
      const occurrence = this.at(index);
      if (index > 0 && !(occurrence.from < this.until)) return;
      if (!(occurrence.from < time && occurrence.to <= time)) yield occurrence;
    }
  }

  /** Those that take up any of a span. */
  during(span: Span): Occurrence[] {
    const found: Occurrence[] = [];
    for (const occurrence of this.since(span.from)) {
      if (!(occurrence.from < span.to)) break;
      found.push(occurrence);
    }
    return found;
  }

  /**
   * The occurrences after the first one that end before a time, parted at some earlier ones. They are counted and not
   * gone through: there may be any number of them.
   */
  countUntil(time: number, parts: readonly number[]): Run[] {
    const runs: Run[] = [];
    const count = this.countAll();
    let first = 1;
    for (const until of [...parts.filter((part) => part < time), time]) {
      const end = Math.min(
        count,
        this.skipTo(first, until, this.shown.to, (index) => this.at(index).to),
      );
      if (end > first) runs.push({ ...this.at(first), count: end - first, length: this.lengthOf(first, end) });
      first = Math.max(first, end);
    }
    return runs;
  }

  private countAll(): number {
    if (this.until === Number.POSITIVE_INFINITY) return this.until;
    return this.skipTo(1, this.until, this.shown.from, (index) => this.at(index).from);
  }

  /** The place, from `first` on, at which something that the clock first shows at `shown` isn't before a time. */
  private skipTo(first: number, time: number, shown: number, timeAt: (index: number) => number): number {
    let index = Math.max(first, Math.floor((this.clock.read(time) - shown) / this.step) - 1 || 0);
    while (timeAt(index) < time) index++;
    return index;
  }

  /** What the occurrences from one place up to another last: all the same, unless the clock changes meanwhile. */
  private lengthOf(first: number, end: number): number {
    const { measure, shown } = this;
    if (isInDays(shown)) return (end - first) * (shown.to - shown.from);
    const offsetAt = (time: number): number => measure.read(time) - time;
    const stretch = STRETCH / this.step;
    let length = 0;
    for (let start = first; start < end; start += stretch) {
      const next = Math.min(end, start + stretch);
      if (offsetAt(this.at(start, measure).from - DAY) === offsetAt(this.at(next - 1, measure).to + DAY)) {
        length += (next - start) * (shown.to - shown.from);
        continue;
      }
      for (let index = start; index < next; index++) {
        const { from, to } = this.at(index, measure);
        length += to - from;
      }
    }
    return length;
  }

  touches(span: Span): boolean {
    return this.findFirst(span) !== undefined;
  }

  /** The first occurrence that takes up any of a span. */
  findFirst(span: Span): Occurrence | undefined {
    const next = this.since(span.from).next().value;
    return next && next.from < span.to ? next : undefined;
  }

  /** Whether any occurrence of this series ever meets one of the other. */
  meets(other: RepeatRule): boolean {
    // Series by one clock meet each week in the same way. Two clocks drift apart and back again within a year.
    if (this.clock.zone === other.clock.zone) return this.byTheClock().meetsWithin(other.byTheClock(), 1);
    return this.meetsWithin(other, 54);
  }

  /** The first occurrence of another series that meets one of this. */
  findMeeting(other: RepeatRule): Occurrence | undefined {
    const until = this.first.from + YEAR;
    for (const occurrence of other.since(this.first.from)) {
      if (occurrence.from > until) break;
      if (this.touches(occurrence)) return occurrence;
    }
    return undefined;
  }

  private byTheClock(): RepeatRule {
    return new RepeatRule(this.shown, this.step, this.clock.read(this.until), plainClock);
  }

  private meetsWithin(other: RepeatRule, weeks: number): boolean {
    const start = Math.max(this.first.from, other.first.from);
    const longest = Math.max(this.first.to - this.first.from, other.first.to - other.first.from);
    const span = { from: start, to: start + weeks * 7 * DAY + longest };
    return this.during(span).some((occurrence) => other.touches(occurrence));
  }
}

function toMinute(time: number): number {
  return Math.floor(time / MINUTE) * MINUTE;
}
