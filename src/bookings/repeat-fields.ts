/*
 * Two form rows that set how a booking repeats and when that ends. The booking itself holds the
 * values: a choice goes through `change`, which writes it there, draws the rows again with `show`
 * and then reports it. The end is stored as a midnight by the clock of the booking's time zone,
 * but shown and picked as a day on the device, so reading and writing it have to stay exact
 * opposites.
 */
import { today } from '../base/clock.ts';
import { alert } from '../core/alert.ts';
import { App } from '../core/app.ts';
import { addDays, formatDate, getLastDay, getTomorrow, startOfDay } from '../core/dates.ts';
import { text } from '../core/texts.ts';
import type { ModelShares } from '../model/booking.ts';
import { carryOver, clockOf, type WallClock } from '../model/wall-clock.ts';
import { DatePicker } from '../toolkit/date-picker.ts';
import { TextFieldOption } from '../toolkit/option-row.ts';
import { SelectField } from '../toolkit/select-field.ts';
import { getRepeatOptions } from './repeat-options.ts';

/**
 * The picker offers the current year and this many after it.
 */
const YEARS_AHEAD = 10;
/**
 * Id of the picker's extra button. It comes back as `row` when that button was used instead of a
 * day.
 */
const WITHOUT_END = 'withoutEnd';

interface RepeatConfig {
  /**
   * Asked anew at each use, so the rows don't hold on to a booking.
   */
  getBooking: () => ModelShares;
  isBooking24h: () => boolean;
  disabled: boolean;
  /** The user has chosen something else. */
  onChange: () => void;
}

/** How often a booked time comes again, and until when. */
export class RepeatFields {
  readonly interval: SelectField;
  private readonly end: TextFieldOption;

  constructor(private readonly config: RepeatConfig) {
    const { disabled } = config;
    this.interval = SelectField.create({ name: 'interval', label: text('repeat'), disabled });
    this.interval.addListener('change', (_field, value) => this.change({ interval: Number(value) }));
    this.end = TextFieldOption.create({
      name: 'interval_end',
      label: text('repeat.end'),
      hasNarrow: true,
      autoRemoveClick: true,
      disabled,
      handler: () => this.chooseEnd(),
    });
  }

  get components() {
    return [this.interval, this.end];
  }

  /** The rows of a booking that can't repeat are hidden. */
  show(canRepeat: boolean): void {
    const booking = this.config.getBooking();
    const { data } = booking;
    const options = getRepeatOptions(data.fromDate as Date, data.toDate as Date);
    // A booking that has become too long loses its repetition: a daily one stretched to two days
    // goes back to 0. This writes to the booking without a call of `onChange`.
    if (!options.some(({ value }) => value === data.interval)) booking.set('interval', 0);
    this.interval.setOptions(options).setValue(data.interval);
    this.interval.setVisible(canRepeat, false);
    this.end.setVisible(canRepeat && booking.isInterval(), false);
    const end = this.lastRepeat;
    this.end.setValue(end ? formatDate(end, App.config.formatDate) : text('repeat.end.without'));
  }

  /** What is stored is the midnight after it, where the series was booked. */
  private get lastRepeat(): Date | undefined {
    const { interval_end } = this.config.getBooking().data;
    // A stored 16 June 0:00 is first carried over to the device's clock, then shown as 15 June.
    // Without an end it stays undefined.
    return interval_end && addDays(new Date(carryOver(Number(interval_end), this.clock, clockOf())), -1);
  }

  private setLastRepeat(day: Date | undefined): void {
    // The way back: 15 June becomes 16 June 0:00 on the device, then the same reading on the
    // booking's clock.
    const end = day && new Date(carryOver(Number(getTomorrow(day)), clockOf(), this.clock));
    this.change({ interval_end: end });
  }

  /** A series repeats by the clock by which it was booked. */
  private get clock(): WallClock {
    return clockOf(this.config.getBooking().data.timezone);
  }

  private change(values: { interval: number } | { interval_end: Date | undefined }): void {
    this.config.getBooking().set(values);
    // The rows are drawn again because another interval can show or hide the end.
    this.show(true);
    this.config.onChange();
  }

  private chooseEnd(): void {
    const year = today().getFullYear();
    const picker = DatePicker.create({
      value: this.lastRepeat ?? getTomorrow(this.lastDay),
      yearFrom: year,
      yearTo: year + YEARS_AHEAD,
      destroyOnHide: true,
      doneButtonText: text('use.date'),
      viewConfig: { buttons: [{ id: WITHOUT_END, text: text('repeat.end.without') }] },
      beforePick: (_picker, day, row) => row === WITHOUT_END || this.checkEnd(day),
    });
    picker.addListener('change', (_picker, day, row) => {
      // The picker can outlast the form, whose rows are gone by then.
      if (!this.end.isDestroyed) this.setLastRepeat(row === WITHOUT_END ? undefined : day);
    });
    picker.show();
  }

  /** Of the booking itself. Whole days end at the midnight after it. */
  private get lastDay(): Date {
    const end = this.config.getBooking().data.toDate as Date;
    return startOfDay(this.config.isBooking24h() ? getLastDay(end) : end);
  }

  private checkEnd(day: Date): boolean {
    const { lastDay } = this;
    // The day of the booking itself is refused too, since the series would end before its first
    // repetition.
    if (day > lastDay) return true;
    const written = formatDate(lastDay, App.config.formatDate);
    alert({ ui: 'decline', title: text('repeat.end'), msg: text('item.shares.repeat.end.dateToSmall', [written]) });
    return false;
  }
}
