import { type Markup, markup } from '../../base/markup.ts';
import { sameDay } from '../../core/dates.ts';
import type { MonthGrid } from './month-grid.ts';

const MONTH_CLASSES: Record<number, string> = { [-1]: 'prevmonth', 0: 'activemonth', 1: 'nextmonth' };

export interface DayCellOptions {
  today: Date;
  isSelectable(day: Date): boolean;
  /** What a screen reader says of a day. */
  describe(day: Date): string;
}

/** The days of a calendar, a row for each week. */
export function drawWeeks(grid: MonthGrid, options: DayCellOptions): Markup[] {
  const first = grid.firstWeek(0);
  const last = first + grid.countWeeks(0) - 1;
  return Array.from({ length: grid.days.length / 7 }, (_, week) => {
    const isShown = week >= first && week <= last;
    const days = grid.days.slice(week * 7, week * 7 + 7).map((day) => drawDay(day, grid, options, isShown));
    return markup`<div class="tr" role="row" aria-hidden="${String(!isShown)}">${days}</div>`;
  });
}

function drawDay(day: Date, grid: MonthGrid, options: DayCellOptions, isShown: boolean): Markup {
  const isSelectable = options.isSelectable(day);
  const isToday = sameDay(day, options.today);
  const classes = [
    'td day',
    // Weeks are whole, so days of two further months stand at the very beginning and at the very end.
    MONTH_CLASSES[grid.monthsFromShown(day)] ?? (day < grid.month ? 'afternextmonth' : 'preprevmonth'),
    day.getDay() % 6 === 0 && 'weekend',
    day.getDate() === 1 && day.getDay() !== 1 && 'firstOfMonth',
    !isSelectable && 'unselectable',
    isToday && 'today',
  ];
  return markup`<div class="${classes.filter(Boolean).join(' ')}" role="gridcell" tabindex="-1" datetime="${keyOf(day)}"
    aria-label="${isShown ? options.describe(day) : ''}" aria-disabled="${String(!isSelectable)}"
    aria-current="${isToday ? 'date' : 'false'}"><span>${day.getDate()}</span><span class="markContainer"></span></div>`;
}

function keyOf(day: Date): string {
  return `${day.getFullYear()}-${day.getMonth() + 1}-${day.getDate()}`;
}
