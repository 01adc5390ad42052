import type { ComponentEvents } from '../../base/component.ts';
import { App } from '../../core/app.ts';
import { formatDate, getLastDay } from '../../core/dates.ts';
import { TextFieldOption } from '../../toolkit/option-row.ts';

export interface CalendarPickerFieldEvents extends ComponentEvents {
  /** A date is set, be it the same as before. */
  change: [field: CalendarPickerField, date: Date | null];
}

/** The row of a form that shows when a booking starts or ends. Its handler opens the picker of the period. */
export class CalendarPickerField extends TextFieldOption {
  declare readonly Events: CalendarPickerFieldEvents;
  override hasNarrow = true;
  override autoRemoveClick = true;
  /** How the date is written; by default as the user writes days. */
  format = App.config.formatDate;
  /** Stands before the date. */
  text = '';
  /** False: whole days are booked. They end at the midnight after the last day, and that day is shown. */
  hasTimePicker = true;

  private date: Date | null = null;

  protected override initComponent(): void {
    super.initComponent();
    this.addCls('calendarpickerfield');
  }

  override getValue(): Date | null {
    return this.date;
  }

  override setValue(date: unknown): this {
    this.date = date instanceof Date ? date : null;
    super.setValue([this.text, this.getWrittenDate()].filter(Boolean).join(' '), this.date);
    this.fireEvent('change', this, this.date);
    return this;
  }

  /** The date as the field shows it. */
  getWrittenDate(): string {
    if (!this.date) return '';
    return formatDate(this.hasTimePicker ? this.date : getLastDay(this.date), this.format);
  }
}
