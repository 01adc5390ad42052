import { DAY, MINUTE } from '../base/clock.ts';
import { deviceZone, zoneOffset } from '../core/time-zones.ts';

/**
 * The clock on the wall in one time zone. What it shows is counted like a time in UTC: the same time on the next day
 * is always 24 hours on.
 */
export class WallClock {
  constructor(
    /** Minutes east of UTC at an instant. */
    private readonly offsetAt: (instant: number) => number,
    private readonly name?: string,
  ) {}

  get zone(): string {
    return this.name ?? deviceZone();
  }

  read(instant: number): number {
    return Number.isFinite(instant) ? instant + this.offsetAt(instant) * MINUTE : instant;
  }

  /** When the clock shows a time. Of a time shown twice it's the first; a skipped one counts on from before the skip. */
  instantOf(shown: number): number {
    const before = this.offsetAt(shown - DAY) * MINUTE;
    const after = this.offsetAt(shown + DAY) * MINUTE;
    if (before === after || this.read(shown - before) === shown || this.read(shown - after) !== shown) {
      return shown - before;
    }
    return shown - after;
  }

  /** What it shows, but a day always begins at midnight: also where the clock skips that. */
  readDay(instant: number): number {
    if (!Number.isFinite(instant)) return instant;
    const shown = this.read(instant);
    const midnight = Math.floor(shown / DAY) * DAY;
    return this.instantOf(midnight) === instant ? midnight : shown;
  }

  /** The same for the two ends of something, unless it isn't in whole days. */
  readSpan(from: number, to: number): { from: number; to: number } {
    const days = { from: this.readDay(from), to: this.readDay(to) };
    return isInDays(days) ? days : { from: this.read(from), to: this.read(to) };
  }

  /** How long something lasts, in milliseconds: a whole day 24 hours, also when the clock changes on it. */
  measure(from: number, to: number): number {
    const elapsed = to - from;
    // Hardly anything needs a look at the clock.
    if (elapsed % DAY === 0 || !(elapsed > DAY / 2)) return elapsed;
    const shown = this.readSpan(from, to);
    return isInDays(shown) ? shown.to - shown.from : elapsed;
  }
}

/** Whether a clock shows midnight at both ends. */
export function isInDays({ from, to }: { from: number; to: number }): boolean {
  return from % DAY === 0 && to % DAY === 0;
}

/** The time at which one clock shows what another one shows at a given time. Its days begin with those of the other. */
export function carryOver(time: number, from: WallClock, to: WallClock): number {
  return from === to || !Number.isFinite(time) ? time : to.instantOf(from.readDay(time));
}

/** Shows what it is given: for comparing what other clocks show. */
export const plainClock = new WallClock(() => 0, 'UTC');

const deviceClock = new WallClock((instant) => -new Date(instant).getTimezoneOffset());

/** By its name in small letters, so that there is one clock for a zone however clients write it. */
const zoneClocks = new Map<string, WallClock>();

/** The clock of a zone; the device's own when none is given or the device doesn't know it. */
export function clockOf(zone?: string): WallClock {
  return (zone && findClock(zone)) || deviceClock;
}

/** Nothing is kept of a zone that doesn't exist: anybody can make up names. */
export function findClock(zone: string): WallClock | undefined {
  const key = zone.toLowerCase();
  const known = zoneClocks.get(key);
  if (known) return known;
  const name = findName(zone);
  if (name === undefined) return undefined;
  const clock = new WallClock((instant) => zoneOffset(name, instant), name);
  zoneClocks.set(key, clock);
  return clock;
}

/** What the device calls a zone, which may have several names. */
function findName(zone: string): string | undefined {
  try {
    return new Intl.DateTimeFormat('en', { timeZone: zone }).resolvedOptions().timeZone;
  } catch {
    return undefined;
  }
}
