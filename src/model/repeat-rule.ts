import type { Code } from '../base/code.ts';
import { clockOf, plainClock, type WallClock } from './wall-clock.ts';

const MINUTE = 60_000;
const DAY = 24 * 60 * MINUTE;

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

export interface Repeated {
  fromDate?: Date;
  toDate?: Date;
  interval: Code;
  /** From here on no occurrence starts. */
  interval_end?: Date;
  timezone?: string;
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
  ) {
    this.shown = { from: toMinute(clock.read(first.from)), to: toMinute(clock.read(first.to)) };
  }

  static of({ fromDate, toDate, interval, interval_end, timezone }: Repeated): RepeatRule {
    return new RepeatRule(
      { from: Number(fromDate), to: Number(toDate) },
      Number(interval) === WEEKLY ? 7 * DAY : DAY,
      interval_end ? interval_end.getTime() : Number.POSITIVE_INFINITY,
      clockOf(timezone),
    );
  }

  private at(index: number): Occurrence {
    if (index === 0) return { index, ...this.first };
    const from = this.clock.instantOf(this.shown.from + index * this.step);
    const to = this.clock.instantOf(this.shown.to + index * this.step);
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

  touches(span: Span): boolean {
    const next = this.since(span.from).next().value;
    return next !== undefined && next.from < span.to;
  }

  /** Whether any occurrence of this series ever meets one of the other. */
  meets(other: RepeatRule): boolean {
    // Series by one clock meet each week in the same way. Two clocks drift apart and back again within a year.
    if (this.clock.zone === other.clock.zone) return this.byTheClock().meetsWithin(other.byTheClock(), 1);
    return this.meetsWithin(other, 54);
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
