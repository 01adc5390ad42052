import { DAY } from '../../base/clock.ts';

const WEEK = 7;

/** A month by its distance from the one that is shown. */
export type Neighbour = -1 | 0 | 1;

/** A period, or its part in one week. Both ends are days since the week began, the time of day being a fraction. */
export interface WeekPart {
  week: number;
  from: number;
  to: number;
}

/** The whole weeks that a month fills together with the month before it and the month after it. */
export class MonthGrid {
  readonly month: Date;
  readonly days: readonly Date[];
  private readonly start: number;

  /** `weekStart` is the first day of a week, 0 Sunday to 6 Saturday. */
  constructor(
    date: Date,
    private readonly weekStart: number,
  ) {
    this.month = firstOfMonth(date, 0);
    this.start = toDayNumber(firstOfMonth(date, -1)) - this.daysBefore(-1);
    const end = toDayNumber(firstOfMonth(date, 2));
    const length = Math.ceil((end - this.start) / WEEK) * WEEK;
    this.days = Array.from({ length }, (_, index) => fromDayNumber(this.start + index));
  }

  /** How many days of the month before stand in the first week of a month. */
  private daysBefore(neighbour: Neighbour): number {
    return (firstOfMonth(this.month, neighbour).getDay() - this.weekStart + WEEK) % WEEK;
  }

  /** The place of a day among the days, also of one that lies before or after them. */
  indexOf(date: Date): number {
    return toDayNumber(date) - this.start;
  }

  /** The months that the days belong to; more than 1 away are the days that fill the first and the last week. */
  monthsFromShown(date: Date): number {
    return countMonths(date) - countMonths(this.month);
  }

  /** The week that the first of a month stands in. */
  firstWeek(neighbour: Neighbour): number {
    return Math.floor(this.indexOf(firstOfMonth(this.month, neighbour)) / WEEK);
  }

  /** The number of weeks that a month takes up: 4, 5 or 6. */
  countWeeks(neighbour: Neighbour): number {
    const length = toDayNumber(firstOfMonth(this.month, neighbour + 1)) - toDayNumber(this.getMonth(neighbour));
    return Math.ceil((this.daysBefore(neighbour) + length) / WEEK);
  }

  getMonth(neighbour: Neighbour): Date {
    return firstOfMonth(this.month, neighbour);
  }

  /** Cuts a period into its weeks, as far as they are here. */
  cutIntoWeeks(from: Date, to: Date): WeekPart[] {
    const start = Math.max(0, this.indexOf(from) + shareOfDay(from));
    const end = Math.min(this.days.length, this.indexOf(to) + shareOfDay(to));
    const parts: WeekPart[] = [];
    for (let week = Math.floor(start / WEEK); week * WEEK < end; week++) {
      parts.push({ week, from: Math.max(0, start - week * WEEK), to: Math.min(WEEK, end - week * WEEK) });
    }
    return parts;
  }
}

/** Days are counted on the calendar, where the change of the clocks makes none of them shorter. */
function toDayNumber(date: Date): number {
  return Date.UTC(date.getFullYear(), date.getMonth(), date.getDate()) / DAY;
}

function fromDayNumber(number: number): Date {
  const date = new Date(number * DAY);
  return new Date(date.getUTCFullYear(), date.getUTCMonth(), date.getUTCDate());
}

function countMonths(date: Date): number {
  return date.getFullYear() * 12 + date.getMonth();
}

function firstOfMonth(date: Date, months: number): Date {
  return new Date(date.getFullYear(), date.getMonth() + months, 1);
}

/** What the clock shows, as a part of the day. */
function shareOfDay(date: Date): number {
  return (date.getHours() * 60 + date.getMinutes()) / (24 * 60);
}
