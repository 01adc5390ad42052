/*
 * A sheet in which the user sets the start and end of a booking. Two faces hold the dates, and
 * taps on days, turned wheels and step buttons change the one that is active. They meet in
 * `updatePeriod`, which stores the date and has faces, calendar and Done button shown anew. A time
 * from the wheels waits a moment first, so whatever reads or switches the active end has to call
 * `applyTime` before. Done asks the store for conflicts, then either hands the period over and
 * hides the sheet, or has a list shown in which free times can be taken instead.
 */
import './period-picker.css';
import { Button } from '../base/button.ts';
import { HOUR, MINUTE, today } from '../base/clock.ts';
import type { ComponentEvents } from '../base/component.ts';
import { Container } from '../base/container.ts';
import { dispatch, lookup } from '../base/registry.ts';
import { registerView } from '../base/views.ts';
import { Calendar, type CalendarData } from '../components/calendar/calendar.ts';
import { type TimeOfDay, TimePicker } from '../components/calendar/time-picker.ts';
import { App } from '../core/app.ts';
import { getLastDay, getTomorrow, isToday, startOfDay } from '../core/dates.ts';
import { getDemoConfig } from '../core/hints.ts';
import type { InstructionMessage, MessageTarget } from '../core/instruction-message.ts';
import { text, textMarkup } from '../core/texts.ts';
import { readAnew, ShownZone } from '../core/time-zones.ts';
import { sendEventTracking } from '../core/usage.ts';
import type { ModelShares } from '../model/booking.ts';
import { carryOver, clockOf } from '../model/wall-clock.ts';
import { createCloseButton } from '../toolkit/bar-button.ts';
import type { FloatingList } from '../toolkit/floating-list.ts';
import { Sheet, type SheetEvents } from '../toolkit/sheet.ts';
import { Toolbar } from '../toolkit/title-toolbar.ts';
import { isFreeTime } from './free-time.ts';
import { PeriodFace } from './period-face.ts';

/**
 * Ties the name used in `registerView` at the end to this class, so both have to change together.
 */
declare module '../base/views.ts' {
  interface Views {
    panelCalendar: CalendarTimePicker;
  }
}

/**
 * For whole days `toDate` is the midnight after the last day: 15 June alone runs from 15 June 0:00
 * to 16 June 0:00.
 */
export interface Period {
  fromDate: Date;
  toDate: Date;
}

/** What the picker is opened with. */
export interface PeriodPickerConfig {
  /** The start alone, or the whole period. */
  dateTime: Date | { from: Date; to: Date };
  /** Earlier days can't be chosen. */
  minDate?: Date;
  /** Whose bookings are shown and may be in the way. */
  data?: CalendarData;
  /** Gets the period, or the free times that the user has taken instead. */
  onDoneCallback?: (chosen: Period | Period[]) => void;
  /**
   * Done then hands the period over without asking the store. The same happens when there is no
   * `data`.
   */
  ignoreConflicts?: boolean;
  /** false: whole days are chosen. */
  hasTimePicker?: boolean;
  title?: { top?: string; bottom?: string };
  /** The period can only be looked at. */
  disabled?: boolean;
}

export interface PeriodPickerEvents extends SheetEvents, ComponentEvents {
  dateTimeSelected: [chosen: Period | Period[]];
}

/**
 * Minutes by which a step button moves the active end. The labels are made from it too.
 */
const STEP = 10;
/** So many free times can be booked at once. */
const MOST_GAPS = 10;
/**
 * The wait between a report of the wheels and the attempt to take it over.
 */
const WHEEL_DELAY = 300;

/**
 * The hints share this id, so `hide` can take them away with one message.
 */
const HINT = 'periodPicker';

/** Chooses when something begins and ends, next to what is booked already. */
export class CalendarTimePicker extends Sheet {
  declare readonly Events: PeriodPickerEvents;
  static override showRendered = true;
  override cls = 'kv-kind-booking periodSheet';
  override bodyCls = 'x-sheet-body periodPicker';
  /** Only on the smallest pages: otherwise everything fits. */
  override scroll = 'vertical' as const;
  override tabletWidth = 500;
  override tabletHeight = 600;
  declare viewConfig: PeriodPickerConfig;

  private doneButton!: Button;
  private from!: PeriodFace;
  private to!: PeriodFace;
  /**
   * The end that days, wheels and step buttons change. It has to be one of the two faces above.
   */
  private active!: PeriodFace;
  private timePicker?: TimePicker;
  private calendar!: Calendar;
  /** What the wheels show and the period doesn't have yet. */
  private waitingTime?: TimeOfDay;
  /** The day that is called today. */
  private today = today();
  /** The one that the times are shown in. */
  private readonly zone = new ShownZone();

  /**
   * A missing setting counts as true: whole days need an explicit false.
   */
  private get hasTime(): boolean {
    return this.viewConfig.hasTimePicker !== false;
  }

  protected override initComponent(): void {
    super.initComponent();
    const { title, disabled } = this.viewConfig;
    // Disabled until `showPeriod` has found a start that lies before the end.
    this.doneButton = Button.create({
      text: text('finish'),
      ui: 'confirm',
      disabled: true,
      hidden: disabled,
      handler: () => this.onDone(),
    });
    this.addDocked(
      Toolbar.create({
        left: [createCloseButton(() => this.hide())],
        right: [this.doneButton],
        titleTop: title?.top,
        titleBottom: title?.bottom || text('add.booking'),
      }),
    );
    // A sheet serves for one choice. Nothing may count on its parts once it has been hidden.
    this.addListener('hide', () => this.destroy());
    sendEventTracking({ page: 'calendar' });
  }

  /**
   * The order matters: `updatePeriod` writes to the faces and the calendar, so these have to
   * exist, and it looks at the given end, so `to` gets its date before.
   */
  override initComponentContent(): void {
    const { dateTime, minDate, data } = this.viewConfig;
    // With a single date `to` stays undefined, and `updatePeriod` finds an end for it.
    const { from, to } = dateTime instanceof Date ? { from: dateTime, to: undefined } : dateTime;
    const { hasTime } = this;
    this.from = this.createFace('from');
    this.to = this.createFace('to');
    this.active = this.from;
    this.calendar = Calendar.create({ value: from, minDate, data });
    this.calendar.addListener('datepick', (day) => this.onDayChosen(day));
    const faces = Container.create({ cls: 'periodFaces', items: [this.from, this.to] });
    const top = Container.create({ cls: 'periodTop', items: hasTime ? [faces, this.createTimePanel(from)] : [faces] });
    top.el.classList.toggle('wholeDays', !hasTime);
    this.add(top, this.calendar);
    this.to.setDate(to);
    this.updatePeriod(from, true);
    this.from.setActive(true);
    this.to.setActive(false);
    this.calendar.setActiveCell(this.from.date as Date);
    if (!data) this.calendar.refresh();
    this.listenTo(lookup('TreeStore'), 'AppStoreItemSharesChanged', () => this.calendar.refresh());
    this.listenTo(App, 'AppMinutesTicker', () => this.followClock());
    super.initComponentContent();
  }

  private createFace(id: 'from' | 'to'): PeriodFace {
    const face = PeriodFace.create({ id, hasTime: this.hasTime });
    face.listen(face.el, 'tap', (event) => {
      event.stopEvent();
      this.activate(face);
    });
    return face;
  }

  /**
   * The wheels don't change the period directly. Their time is put into `waitingTime`, and
   * `applyTime` takes it from there.
   */
  private createTimePanel(value: Date): Container {
    this.timePicker = TimePicker.create({ value, height: 'auto' });
    this.timePicker.addListener('timeChanged', (time) => {
      // Stored at once, not after the delay, so that a tap on Done or on the other face can
      // already use it.
      this.waitingTime = time;
      this.later(WHEEL_DELAY, () => {
        // The wheel that still turns reports again.
        if (!this.timePicker?.isTurning) this.applyTime();
      });
    });
    const step = (minutes: number, label: string): Button =>
      Button.create({ text: label, handler: () => this.moveBy(minutes) });
    const steps = Container.create({
      cls: 'periodSteps',
      items: [step(-STEP, `\u2212${STEP}'`), step(STEP, `+${STEP}'`)],
    });
    return Container.create({ cls: 'periodTime', items: [this.timePicker, steps] });
  }

  override onViewActivated(): void {
    super.onViewActivated();
    if (getDemoConfig('viewSheetCalendar')) return;
    // A function, so the element is looked up when it is called and not while the messages are put
    // together.
    const band = (): HTMLElement | null => this.el.querySelector<HTMLElement>('.x-time-picker > .x-picker-global-mask');
    const hint = (number: number, showByEl?: MessageTarget): InstructionMessage => ({
      messageId: HINT,
      title: { text: textMarkup(`app.demo.viewItemCalendar${number}.title`) },
      text: textMarkup(`app.demo.viewItemCalendar${number}.msg`),
      showByEl,
    });
    dispatch({
      controller: 'controllerInstructions',
      action: 'showMessages',
      defaults: { highlight: 'box', ui: 'confirm' },
      messages: [hint(1), hint(2, { fn: band }), hint(3, this.to)],
    });
  }

  /** What explains the sheet goes with it. */
  override hide(...details: Parameters<Sheet['hide']>): this {
    dispatch({ controller: 'controllerInstructions', action: 'hideMessage', id: HINT });
    return super.hide(...details);
  }

  // ------------------------------------------------------------------------------------------------- the period

  /** Another date for the active end. Only at the beginning the other end follows. */
  private updatePeriod(date: Date, isFirst = false): void {
    const { from, to, active } = this;
    // A chosen day becomes its own midnight as a start, but the next midnight as an end: 15 June
    // is stored as 16 June 0:00.
    active.setDate(this.hasTime ? date : active === from ? startOfDay(date) : getTomorrow(date));
    const start = from.date as Date;
    // A given end is kept if it lies after the start. Otherwise a start at 10:00 gets 11:00, or
    // the next midnight for whole days. Later changes don't come here: a start moved behind the
    // end leaves a period that can't be confirmed.
    if (isFirst && !(to.date && start < to.date)) {
      to.setDate(this.hasTime ? new Date(start.getTime() + HOUR) : getTomorrow(start));
    } else if (isFirst && !this.hasTime) {
      // What was booked by the hour takes up its days.
      to.setDate(getTomorrow(getLastDay(to.date as Date)));
    }
    this.showPeriod();
  }

  /**
   * Both faces are written even if one date or none has changed, since their words can depend on
   * the current day and the end is shown in relation to the start.
   */
  private showPeriod(): void {
    const { from, to } = this;
    const [start, end] = [from.date as Date, to.date as Date];
    from.setDate(start);
    to.setDate(end, start);
    // An end equal to the start is too early as well: 10:00 to 10:00 can't be confirmed.
    const isValid = start < end;
    to.el.classList.toggle('isTooEarly', !isValid);
    this.doneButton.setDisabled(!isValid);
    this.calendar.setSelection(start, end, true);
  }

  /** "Tomorrow" has become "today", or the device has come to another time zone. */
  private followClock(): void {
    const formerZone = this.zone.takeFormer();
    // A tick within the same day and zone ends here, so nothing is redrawn under the user's hands.
    if (!formerZone && isToday(this.today)) return;
    this.today = today();
    // Has to come before `showPeriod`, which reads the dates from the faces.
    if (formerZone) this.comeFrom(formerZone);
    this.showPeriod();
    // A new day alone doesn't alter the time on the wheels, so they are set again just for another
    // zone.
    if (formerZone) this.showActive();
    this.calendar.refresh();
  }

  /** An hour is the same moment everywhere, but a day is that day. */
  private comeFrom(formerZone: string): void {
    for (const face of [this.from, this.to]) {
      const date = face.date as Date;
      // Whole days are moved so that the clock reads the same: midnight of 16 June in the former
      // zone becomes midnight of 16 June in the new one. The date is set directly because
      // `showPeriod` draws it afterwards.
      face.date = this.hasTime ? readAnew(date) : new Date(carryOver(Number(date), clockOf(formerZone), clockOf()));
    }
  }

  private activate(face: PeriodFace): void {
    // Comes before the switch: a time that still waits belongs to the end that was active until
    // now.
    this.applyTime();
    this.active = face;
    for (const other of [this.from, this.to]) other.setActive(other === face);
    this.showActive();
  }

  /** Wheels and calendar mark the active end. Months are turned by the user alone, but none stays that is over. */
  private showActive(): void {
    const { active, calendar } = this;
    const { minDate } = this.viewConfig;
    if (!active.date) return;
    this.timePicker?.setValue(active.date);
    if (minDate && (calendar.getValue() as Date) < minDate) this.showMonth(minDate);
    calendar.setActiveCell(active.getDay(active.date));
  }

  private showMonth(day: Date): void {
    this.calendar.setValue(day);
    this.calendar.refresh();
  }

  /**
   * The calendar gives the day and the active end its time: with 14:30 set, a tap on 20 June gives
   * 20 June 14:30. Waiting wheels are applied first, otherwise their time would be lost to the old
   * one.
   */
  private onDayChosen(day: Date): void {
    this.applyTime();
    const time = this.active.date ?? (this.from.date as Date);
    // A copy, because `setHours` would change the calendar's own date.
    const date = new Date(day);
    if (this.hasTime) date.setHours(time.getHours(), time.getMinutes());
    this.updatePeriod(date);
  }

  private moveBy(minutes: number): void {
    this.applyTime();
    // Counted in elapsed time, so the day can change too: ten minutes after 23:55 is 0:05 of the
    // next day. That is why wheels and calendar are set again afterwards.
    this.updatePeriod(new Date((this.active.date as Date).getTime() + minutes * MINUTE));
    this.showActive();
  }

  /** Gives the active end the time of the wheels. One that still turns stops where it is. */
  private applyTime(): void {
    // Has to precede the reading of `waitingTime`, so that a time reported while the wheels come
    // to rest is still taken.
    this.timePicker?.rest();
    const time = this.waitingTime;
    // Emptied before it is used, so that the same time can't be applied again, perhaps to the
    // other end.
    this.waitingTime = undefined;
    if (!time) return;
    const date = new Date((this.active.date ?? this.from.date) as Date);
    date.setHours(toHour(time), time.minute, 0, 0);
    this.updatePeriod(date);
  }

  // ------------------------------------------------------------------------------------------------------- done

  private onDone(): void {
    // A further tap while the sheet is going away must not hand over the period twice.
    if (this.hidden) return;
    this.applyTime();
    const [fromDate, toDate] = [this.from.date as Date, this.to.date as Date];
    // The button's state isn't enough: `applyTime` may just have moved an end and made the period
    // invalid.
    if (!(fromDate < toDate) || this.showConflicts(fromDate, toDate)) return;
    this.handOver({ fromDate, toDate });
  }

  /**
   * Gets one period from Done, or a list from the free times. Listeners hear of it while the sheet
   * is still there; the callback runs after it has been hidden, so it is read from the config
   * before.
   */
  private handOver(chosen: Period | Period[]): void {
    const { onDoneCallback } = this.viewConfig;
    this.fireEvent('dateTimeSelected', chosen);
    this.hide();
    onDoneCallback?.(chosen);
  }

  /** Answers whether something is in the way, and then tells what. */
  private showConflicts(fromDate: Date, toDate: Date): boolean {
    const { data, ignoreConflicts } = this.viewConfig;
    if (!data || ignoreConflicts) return false;
    const { store, activeShareCode } = data;
    const { blocked, free: gaps } = store.checkAvailability(0, fromDate, toDate, undefined, activeShareCode, true);
    if (blocked.length === 0) return false;
    // Free hours are of no use for whole days, so gaps are cut down, and some may vanish.
    const free = this.hasTime ? gaps : gaps.flatMap(cutToDays);
    // Bookings and gaps form one list in the order of their beginning.
    const rows = [...blocked, ...free].sort(
      (first, second) => Number(first.data.fromDate) - Number(second.data.fromDate),
    );
    // The text invites to go on just where several gaps can be booked, which a booking that is
    // being changed can't do.
    const next = activeShareCode || free.length === 0 ? 'stop' : 'continue';
    const key = 'booking.validation.collisons.text';
    dispatch({
      controller: 'controllerCalendarForm',
      action: 'showConflicts',
      data: rows,
      config: {
        text: `${text(`${key}.general`)} ${text(`${key}.${next}`)}`,
        ...(activeShareCode ? this.offerOneGap() : free.length > 0 && this.offerGaps(free)),
      },
    });
    // The period isn't handed over. The sheet stays open behind the list for another choice.
    return true;
  }

  /** The booking that is changed can move into a gap. */
  private offerOneGap() {
    return {
      onListTap: (panel: FloatingList, { data }: { data: Partial<Period> }): void => {
        // Rows of existing bookings are in the list too, and a tap on them does nothing.
        if (!isFreeTime(data) || !data.fromDate || !data.toDate) return;
        // `updatePeriod` writes to the active end, so that has to be the start. The end is set
        // before it, so that the period is checked with both new dates.
        this.activate(this.from);
        this.to.setDate(data.toDate);
        this.updatePeriod(data.fromDate);
        this.showMonth(data.fromDate);
        this.showActive();
        panel.hide(true);
      },
    };
  }

  /** Each gap can become a booking of its own. */
  private offerGaps(free: readonly ModelShares[]) {
    const write = (count: number): string => text('booking.validation.collisons.bookAll', [count]);
    const getSelection = (panel: FloatingList) => panel.list.getSelectionModel();
    return {
      multiSelect: true,
      simpleSelect: true,
      // A selected row may always be tapped, or nothing could be deselected once the limit is
      // reached. An eleventh gap is refused.
      onBeforeSelect: (panel: FloatingList, record: object): boolean =>
        getSelection(panel).isSelected(record as ModelShares) || panel.getSelectedRecords().length < MOST_GAPS,
      onListReady: (panel: FloatingList): void => {
        const update = (): void => {
          const count = panel.getSelectedRecords().length;
          panel
            .getButton('selectionCount')
            ?.setText(write(count))
            .setDisabled(count === 0);
        };
        panel.list.addListener('selectionchange', update);
        // Up to ten gaps are selected from the start. With eleven, none is, and the user picks.
        if (free.length <= MOST_GAPS) {
          getSelection(panel).select(panel.list.store.records.filter(({ data }) => isFreeTime(data)));
        }
        // Also needed when nothing was selected above: the button then shows 0 and is disabled.
        update();
      },
      buttonConfig: [
        {
          name: 'selectionCount',
          ui: 'confirm' as const,
          text: free.length === 1 ? text('booking.validation.collisons.bookOne') : write(free.length),
          callback: (panel: unknown): void => {
            const gaps = (panel as FloatingList).getSelectedRecords().map(({ data }) => data as Period);
            // The selection may follow the order of taps, but the receiver gets the periods by
            // time.
            this.handOver(gaps.sort((first, second) => Number(first.fromDate) - Number(second.fromDate)));
          },
        },
        { name: 'cancel', text: text('cancel') },
      ],
    };
  }
}

/** What was booked by the hour takes up its days. */
function cutToDays(gap: ModelShares): ModelShares[] {
  // The start is rounded up to a midnight and the end down. A gap from 15 June 14:00 to 18 June
  // 9:00 leaves 16 June 0:00 to 18 June 0:00; one that ends on 16 June at 9:00 leaves nothing.
  const fromDate = getTomorrow(getLastDay(gap.data.fromDate as Date));
  const toDate = startOfDay(gap.data.toDate as Date);
  return fromDate < toDate ? [gap.copy({ fromDate, toDate })] : [];
}

/**
 * On a twelve-hour clock 12 AM is 0, 12 PM is 12 and 3 PM is 15. Without `amPM` the hour is taken
 * as it is.
 */
function toHour({ hour, amPM }: TimeOfDay): number {
  return amPM ? (hour % 12) + (amPM === 'PM' ? 12 : 0) : hour;
}

registerView('panelCalendar', CalendarTimePicker);
