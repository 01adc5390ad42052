import './calendar.css';
import { today } from '../../base/clock.ts';
import type { Code } from '../../base/code.ts';
import { Component, type ComponentEvents } from '../../base/component.ts';
import { type GestureEvent, listenToTaps } from '../../base/gestures.ts';
import { isShortcut } from '../../base/keyboard-taps.ts';
import { type Markup, markup, setContent } from '../../base/markup.ts';
import { App } from '../../core/app.ts';
import {
  addDays,
  addMonths,
  beginLine,
  getTomorrow,
  getWrittenDay,
  getWrittenMonth,
  startOfDay,
} from '../../core/dates.ts';
import { getImageUrl } from '../../core/urls.ts';
import type { ItemStoreBooking } from '../../model/booking-store.ts';
import { WheelTurns } from '../../toolkit/wheel-turns.ts';
import { drawWeeks } from './day-cells.ts';
import { describeDays } from './day-descriptions.ts';
import { MonthGrid, type Neighbour } from './month-grid.ts';
import { DAY_HEIGHT, MonthSlide } from './month-slide.ts';
import { drawTimeBars, type TimeBar } from './time-bars.ts';

export interface CalendarEvents extends ComponentEvents {
  /** The user has chosen a day, given by its midnight. */
  datepick: [day: Date];
  /** The months are drawn anew. */
  refresh: [];
}

/** Whose bookings the calendar shows. */
export interface CalendarData {
  store: ItemStoreBooking;
  /** The booking that is being changed isn't in its own way. */
  activeShareCode?: Code;
  /** What is in the way may be that booking all the same, so it isn't said whether the chosen period is free. */
  isUnsure?: boolean;
}

/** Where the keys lead to from a day, and from its place in the week. */
const KEYS: Record<string, (day: Date, place: number) => Date> = {
  ArrowLeft: (day) => addDays(day, -1),
  ArrowRight: (day) => addDays(day, 1),
  ArrowUp: (day) => addDays(day, -7),
  ArrowDown: (day) => addDays(day, 7),
  Home: (day, place) => addDays(day, -place),
  End: (day, place) => addDays(day, 6 - place),
  PageUp: (day) => addMonths(day, -1),
  PageDown: (day) => addMonths(day, 1),
};

/** The last frame of a slide is seen before the months are drawn anew. */
const REDRAW_DELAY = 10;

/**
 * The days of a month, with the item's bookings as bars over them and the period that is being chosen. Fingers drag
 * it from month to month, the wheel, the arrows and the keys turn it.
 */
export class Calendar extends Component {
  declare readonly Events: CalendarEvents;
  override baseCls = 'ux-calendar-picker';
  override cls = 'background_nomask';
  override data: CalendarData | undefined = undefined;
  /** Its month is shown. */
  value: Date | undefined = today();
  /** The day that a week begins with, 0 Sunday to 6 Saturday. */
  weekstart = App.config.locale.toLowerCase() === 'en-us' ? 0 : 1;
  /** Earlier days can't be chosen. */
  minDate?: Date;
  /** The last day of a period; the day after it can still be chosen, as its end. */
  maxDate?: Date;

  private grid?: MonthGrid;
  private slide!: MonthSlide;
  private weeks!: HTMLElement;
  private cells: HTMLElement[] = [];
  private titleEl!: HTMLElement;
  private arrows!: Record<-1 | 1, HTMLElement>;
  private activeDay?: Date;
  private selectedDays: [first: Date, last: Date] = [startOfDay(today()), startOfDay(today())];
  private period?: TimeBar;
  private isBusy = false;
  private cancelRedraw?: () => void;

  protected override initComponent(): void {
    super.initComponent();
    this.el.style.setProperty('--day-height', `${DAY_HEIGHT}px`);
    setContent(this.el, this.drawFrame());
    const find = (cls: string): HTMLElement => this.el.querySelector(`.${cls}`) as HTMLElement;
    this.titleEl = find('title');
    this.weeks = find('month-scroller');
    this.arrows = { [-1]: find('goto-prevmonth'), 1: find('goto-nextmonth') };
    this.slide = new MonthSlide(find('month-mask'), this.weeks);
    if (this.value) this.showTitle(this.value);
    this.listenToUser();
    if (this.data) this.refresh();
  }

  private drawFrame(): Markup {
    const weekdays = Array.from({ length: 7 }, (_, index) => {
      const day = (index + this.weekstart) % 7;
      return markup`<div class="th ${day % 6 === 0 && 'weekend'}">${getWrittenDay(day, true)}</div>`;
    });
    return markup`<div class="table" id="calBody">
      ${drawArrow('goto-prevmonth', 'arrow_calendar_left.png')}
      <div class="title" aria-live="polite"></div>
      ${drawArrow('goto-nextmonth', 'arrow_calendar_right.png')}
      <div class="thead" aria-hidden="true"><div class="tr">${weekdays}</div></div>
      <div class="fixed-month-mask"><div class="month-mask"><div class="month-scroller tbody" role="grid"></div></div></div>
    </div>`;
  }

  private listenToUser(): void {
    const { slide, weeks, arrows, signal } = this;
    this.own(() => slide.destroy());
    slide.addListener('pull', (towards) => this.turn(towards));
    slide.addListener('rest', () => this.onRest());
    for (const towards of [-1, 1] as const) {
      const turn = (): void => this.turnByArrow(towards);
      const handlers = {
        tapstart: (event: GestureEvent) => isByFinger(event) && turn(),
        tap: (event: GestureEvent) => isByFinger(event) || turn(),
      };
      listenToTaps(arrows[towards], 'move', handlers, signal);
    }
    this.listen(weeks, 'tap', ({ target }) => this.pick(this.getDay(target)));
    this.listen(weeks, 'keydown', (event) => this.onKeyDown(event));
    const turns = new WheelTurns();
    this.listen(this.el, 'wheel', (event) => this.onWheel(event, turns.read(event)), { passive: false });
  }

  // ------------------------------------------------------------------------------------------------ for its owner

  /** The month of this date is shown from the next `refresh` on. */
  setValue(value: Date | undefined): void {
    this.value = value instanceof Date ? value : undefined;
  }

  getValue(): Date | undefined {
    return this.value;
  }

  setMinDate(minDate: Date | undefined): void {
    this.minDate = minDate;
  }

  setMaxDate(maxDate: Date | undefined): void {
    this.maxDate = maxDate;
  }

  setStoreConfig(data: CalendarData): void {
    this.data = data;
    this.refresh();
  }

  /** Marks one day, such as the beginning of the period. */
  setActiveCell(day: Date): void {
    this.activeDay = startOfDay(day);
    this.markDays();
  }

  /** Chooses a period. Without `draw` it is seen from the next `refresh` on. */
  setSelection(from: Date, to: Date, draw = false): void {
    this.removeTimeSelection();
    if (!(from < to)) return;
    this.period = { fromDate: from, toDate: to };
    this.selectedDays = [startOfDay(from), startOfDay(to)];
    if (draw) this.drawSelection();
  }

  removeTimeSelection(): void {
    this.period = undefined;
    for (const bar of this.weeks.querySelectorAll('.timeSelection')) bar.remove();
  }

  /** Draws the months around the value, with the bookings as they are now. */
  refresh(): void {
    if (this.value) this.draw(this.value);
    this.fireEvent('refresh');
  }

  // -------------------------------------------------------------------------------------------------- the drawing

  private draw(date: Date): void {
    this.cancelRedraw?.();
    const hadFocus = this.weeks.contains(document.activeElement);
    const grid = new MonthGrid(date, this.weekstart);
    const bookings = this.findBookings(grid);
    const cells = {
      today: today(),
      isSelectable: (day: Date) => this.isSelectable(day),
      describe: describeDays(bookings),
    };
    this.grid = grid;
    setContent(this.weeks, drawWeeks(grid, cells));
    this.cells = [...this.weeks.querySelectorAll<HTMLElement>('.day')];
    this.weeks.append(drawTimeBars(bookings, grid, 'timeline busy'));
    this.drawSelection();
    this.showTitle(grid.month);
    this.slide.place(grid);
    this.setBusy(false);
    if (hadFocus) this.focusOn(date);
  }

  /** Everything that takes up time on the days that are drawn, however long ago it began. */
  private findBookings(grid: MonthGrid): TimeBar[] {
    const [from] = grid.days;
    const to = getTomorrow(grid.days.at(-1) as Date);
    const { store, activeShareCode } = this.data ?? {};
    if (!store || !from) return [];
    const { blocked } = store.checkAvailability(0, from, to, undefined, activeShareCode, true);
    return blocked.map(({ data: { driver, fromDate, toDate } }) => ({ name: driver, fromDate, toDate }) as TimeBar);
  }

  private drawSelection(): void {
    const { grid, period } = this;
    if (!grid) return;
    this.markDays();
    if (!period) return;
    const bars = drawTimeBars([period], grid, `timeSelection ${this.getAvailability(period)}`);
    this.weeks.insertBefore(bars, this.weeks.querySelector('.busy'));
  }

  private getAvailability({ fromDate, toDate }: TimeBar): string {
    const { store, activeShareCode, isUnsure } = this.data ?? {};
    if (!store || isUnsure) return '';
    const { blocked } = store.checkAvailability(0, fromDate, toDate, undefined, activeShareCode);
    return blocked.length > 0 ? 'unavailable' : 'available';
  }

  private markDays(): void {
    const { grid, activeDay } = this;
    if (!grid) return;
    const [first, last] = this.selectedDays.map((day) => grid.indexOf(day)) as [number, number];
    const active = activeDay ? grid.indexOf(activeDay) : -1;
    for (const [index, cell] of this.cells.entries()) {
      const isSelected = index >= first && index <= last && !cell.classList.contains('unselectable');
      cell.classList.toggle('selected', isSelected);
      cell.classList.toggle('active', index === active);
      cell.ariaSelected = String(isSelected);
    }
    this.letTabStopAt(activeDay && grid.monthsFromShown(activeDay) === 0 ? activeDay : (this.value ?? grid.month));
  }

  private showTitle(date: Date): void {
    const name = (month: Date): string => `${beginLine(getWrittenMonth(month.getMonth()))} ${month.getFullYear()}`;
    // Said aloud only when it changes.
    if (this.titleEl.textContent !== name(date)) this.titleEl.textContent = name(date);
    this.weeks.ariaLabel = name(date);
    this.arrows[-1].ariaLabel = name(addMonths(date, -1));
    this.arrows[1].ariaLabel = name(addMonths(date, 1));
  }

  // ------------------------------------------------------------------------------------------------------ the days

  private getDay(target: EventTarget | null): Date | undefined {
    const cell = (target as Element).closest<HTMLElement>('.day');
    return cell ? this.grid?.days[this.cells.indexOf(cell)] : undefined;
  }

  private isSelectable(day: Date): boolean {
    const { minDate, maxDate } = this;
    return !(minDate && day < startOfDay(minDate)) && !(maxDate && day > getTomorrow(maxDate));
  }

  private pick(day: Date | undefined): void {
    if (!day || this.isBusy || !this.isSelectable(day)) return;
    this.setActiveCell(day);
    this.value = day;
    this.fireEvent('datepick', new Date(day));
    if (!this.isDestroyed && this.grid?.monthsFromShown(day)) this.slideTo(day);
  }

  // ---------------------------------------------------------------------------------------------------- the months

  private turnByArrow(towards: -1 | 1): void {
    if (this.isBusy) return;
    this.arrows[towards].classList.add('x-button-pressed');
    this.turn(towards);
  }

  /** Turns to a neighbour, as far as days can be chosen there. */
  private turn(towards: Neighbour): void {
    const { grid, minDate, maxDate } = this;
    if (!grid || this.isBusy) return;
    const first = grid.getMonth(towards);
    if (minDate && first < minDate) this.slideTo(minDate);
    else if (maxDate && first > maxDate) this.slideTo(maxDate);
    else this.slideTo(first);
  }

  /** Slides to the month of a day. The value stays when its month does. */
  private slideTo(day: Date): void {
    const months = this.grid?.monthsFromShown(day) ?? 0;
    if (months !== 0) this.value = day;
    if (Math.abs(months) > 1) {
      this.refresh();
      return;
    }
    this.setBusy(true);
    this.showTitle(day);
    this.weeks.dataset.towards = String(months);
    this.slide.slideTo(months as Neighbour);
  }

  private onRest(): void {
    if (this.value && this.grid?.monthsFromShown(this.value)) {
      this.cancelRedraw = this.later(REDRAW_DELAY, () => this.refresh());
    } else {
      this.setBusy(false);
    }
  }

  private setBusy(busy: boolean): void {
    this.isBusy = busy;
    this.slide.setBusy(busy);
    if (busy) return;
    delete this.weeks.dataset.towards;
    for (const arrow of Object.values(this.arrows)) arrow.classList.remove('x-button-pressed');
  }

  private onWheel(event: WheelEvent, towards: Neighbour): void {
    // With the control key, the wheel makes the page larger.
    if (event.ctrlKey) return;
    event.preventDefault();
    event.stopPropagation();
    if (towards !== 0) this.turn(towards);
  }

  // -------------------------------------------------------------------------------------------------- the keyboard

  private onKeyDown(event: KeyboardEvent): void {
    const { grid } = this;
    const day = this.getDay(event.target);
    if (!grid || !day || isShortcut(event)) return;
    if (event.key === 'Enter' || event.key === ' ') this.pick(day);
    else if (event.key in KEYS) this.goTo(KEYS[event.key]?.(day, grid.indexOf(day) % 7) ?? day);
    else return;
    event.preventDefault();
    event.stopPropagation();
  }

  /** Keys that are held turn the months without a slide. */
  private goTo(day: Date): void {
    const { minDate, maxDate } = this;
    const earliest = minDate ? startOfDay(minDate) : day;
    const latest = maxDate ? getTomorrow(maxDate) : day;
    this.value = day < earliest ? earliest : day > latest ? latest : day;
    if (this.grid?.monthsFromShown(this.value)) this.refresh();
    else this.focusOn(this.value);
  }

  private focusOn(day: Date): void {
    this.letTabStopAt(day)?.focus({ preventScroll: true });
  }

  /** Of all days, Tab reaches one. */
  private letTabStopAt(day: Date): HTMLElement | undefined {
    const stop = this.cells[this.grid?.indexOf(day) ?? -1];
    for (const cell of this.cells) cell.tabIndex = cell === stop ? 0 : -1;
    return stop;
  }
}

function drawArrow(cls: string, image: string): Markup {
  const address = getImageUrl(image);
  return markup`<button type="button" class="${cls}"><span data-mask="${address}"></span></button>`;
}

function isByFinger({ event }: GestureEvent): boolean {
  return event instanceof PointerEvent && event.pointerType === 'touch';
}
