import { Component } from '../base/component.ts';
import { makeTappable } from '../base/gestures.ts';
import { markup } from '../base/markup.ts';
import { App } from '../core/app.ts';
import { beginLine, formatDate, getLastDay, getSimpleTime, getWrittenDay, sameDay } from '../core/dates.ts';
import { text } from '../core/texts.ts';

/** The start or the end of a period, large enough to be chosen by a thumb. */
export class PeriodFace extends Component {
  override cls = 'periodFace';
  declare id: 'from' | 'to';
  /** false: whole days are booked. */
  hasTime = true;
  date?: Date;

  protected override initComponent(): void {
    super.initComponent();
    makeTappable(this.el);
  }

  setActive(isActive: boolean): void {
    this.el.classList.toggle('ux-flat-active', isActive);
    this.el.ariaPressed = String(isActive);
  }

  /** The day isn't said twice: an end on the day of the start has only a time. */
  setDate(date: Date | undefined, start?: Date): void {
    this.date = date;
    const day = date && this.getDay(date);
    const isSame = this.hasTime && date && start && sameDay(date, start);
    this.setHTML(markup`<span class="label">${text(this.id)}</span>
      <span class="day">${day && !isSame && getSimpleTime(day, { time: false })}</span>
      <span class="weekday">${day && !isSame && beginLine(getWrittenDay(day))}</span>
      ${this.hasTime && markup`<span class="time">${date && formatDate(date, App.config.formatTime)}</span>`}`);
  }

  /** The day that it stands for. */
  getDay(date: Date): Date {
    return this.id === 'to' && !this.hasTime ? getLastDay(date) : date;
  }
}
