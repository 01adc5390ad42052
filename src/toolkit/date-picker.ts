import { today } from '../base/clock.ts';
import { App } from '../core/app.ts';
import { daysInMonth } from '../core/date-format.ts';
import { getWrittenMonth } from '../core/date-texts.ts';
import { AppRes } from '../core/texts.ts';
import { PickerSheet } from './picker.ts';
import { Slot, type SlotData } from './picker-slot.ts';

type Part = 'day' | 'month' | 'year';

/** The letters of date formats that stand for each part. */
const LETTERS: Record<Part, RegExp> = { day: /[dj]/, month: /[mnMF]/, year: /[Yy]/ };

/** Chooses a day. The wheels stand in the order that the user writes dates in. */
export class DatePicker extends PickerSheet<Date> {
  yearFrom = today().getFullYear();
  yearTo = today().getFullYear();

  protected override initComponent(): void {
    const start = this.value ?? today();
    // A date outside the range is shown as it is, not as another one.
    this.yearFrom = Math.min(this.yearFrom, start.getFullYear());
    this.yearTo = Math.max(this.yearTo, start.getFullYear());
    const data: Record<Part, SlotData> = {
      day: range(1, 31),
      month: Array.from({ length: 12 }, (_, month) => [month, getWrittenMonth(month)]),
      year: range(this.yearFrom, this.yearTo),
    };
    const names = new Intl.DisplayNames(AppRes.getLang() ?? 'en', { type: 'dateTimeField' });
    this.slots = getOrder(App.config.formatDate).map((name) =>
      Slot.create({ name, data: data[name], flex: name === 'month' ? 3 : 2, ariaLabel: names.of(name) ?? '' }),
    );
    this.value = start;
    super.initComponent();
  }

  /** The chosen day, at its beginning. */
  getValue(): Date {
    const [year = 0, month = 0, day = 1] = (['year', 'month', 'day'] as const).map((part) => this.getPart(part));
    return new Date(year, month, day);
  }

  private getPart(part: Part): number {
    return Number(this.getSlot(part)?.getValue());
  }

  setValue(date: Date, animate = false): void {
    this.getSlot('year')?.setValue(date.getFullYear(), animate);
    this.getSlot('month')?.setValue(date.getMonth(), animate);
    this.fitDays();
    this.getSlot('day')?.setValue(date.getDate(), animate);
  }

  protected override onPick(slot: Slot): void {
    if (slot.name !== 'day') this.fitDays();
    super.onPick(slot);
  }

  /** Months differ in length: 31 becomes the last day of a shorter one. */
  private fitDays(): void {
    const count = daysInMonth(this.getPart('year'), this.getPart('month'));
    const slot = this.getSlot('day');
    if (slot && slot.data.length !== count) slot.setData(range(1, count));
  }
}

function range(from: number, to: number): [number, string][] {
  return Array.from({ length: to - from + 1 }, (_, index) => [from + index, String(from + index)]);
}

function getOrder(pattern: string): Part[] {
  const parts: Part[] = ['day', 'month', 'year'];
  return parts.sort((first, second) => pattern.search(LETTERS[first]) - pattern.search(LETTERS[second]));
}
