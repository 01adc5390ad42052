import './time-picker.css';
import type { ComponentEvents } from '../../base/component.ts';
import { Container } from '../../base/container.ts';
import { App } from '../../core/app.ts';
import { AppRes } from '../../core/texts.ts';
import { Slot, type SlotData, type SlotEvents } from '../../toolkit/picker-slot.ts';
import { Pickerslot } from '../../toolkit/wheel-slot.ts';

/** What the wheels show. Where a day has two halves, the hour is 1 to 12. */
export interface TimeOfDay {
  hour: number;
  minute: number;
  amPM?: 'AM' | 'PM';
}

export interface TimePickerEvents extends ComponentEvents {
  slotpick: SlotEvents['slotpick'];
  /** A wheel has come to rest. The time is that of all wheels. */
  timeChanged: [time: TimeOfDay];
}

/** Wheels for the hour and the minute, and for AM and PM where the user's clock has them. */
export class TimePicker extends Container {
  declare readonly Events: TimePickerEvents;
  override baseCls = 'x-time-picker';
  override cls = 'x-picker x-portrait';
  override role = 'group';
  override layout: Container['layout'] = { type: 'horizontal', align: 'stretch' };
  override height: number | string = 107;
  /** A text is hours and minutes, "7:30". */
  value?: Date | TimeOfDay | string;
  hourFrom = 0;
  hourTo = 23;
  /** Minutes between two entries. */
  minuteScale = 1;

  private slots: Slot[] = [];
  private readonly hasHalves = App.config.hourTime12;

  protected override initComponent(): void {
    this.slots = this.createSlots();
    this.items = [...this.items, ...this.slots];
    super.initComponent();
    const band = document.createElement('div');
    band.className = 'x-picker-global-mask';
    this.el.prepend(band);
    if (this.value !== undefined) this.setValue(this.value);
    this.addListener('slotpick', () => void this.fireEvent('timeChanged', this.getValue()));
  }

  private createSlots(): Slot[] {
    const names = new Intl.DisplayNames(AppRes.getLang() ?? 'en', { type: 'dateTimeField' });
    const slot = { slotHeight: 40, flex: 5 };
    const [from, to] = this.hasHalves ? [1, 12] : [this.hourFrom, this.hourTo].sort((first, second) => first - second);
    const hours = createNumbers(from, to, 1, this.hasHalves ? 1 : 2);
    const minutes = createNumbers(0, 59, this.minuteScale, 2);
    const slots = [
      Pickerslot.create({ ...slot, name: 'hour', align: 'right', data: hours, ariaLabel: names.of('hour') }),
      Pickerslot.create({ ...slot, name: 'minute', align: 'left', data: minutes, ariaLabel: names.of('minute') }),
    ];
    if (!this.hasHalves) return slots;
    return [...slots, Slot.create({ ...slot, name: 'amPM', data: ['AM', 'PM'], ariaLabel: names.of('dayPeriod') })];
  }

  /** Whether a wheel still turns, so that the time is about to change. */
  get isTurning(): boolean {
    return this.slots.some(({ scroller }) => scroller.isScrolling);
  }

  /** Stops wheels that still turn. */
  rest(): void {
    for (const slot of this.slots) slot.rest();
  }

  getValue(): TimeOfDay {
    return Object.fromEntries(this.slots.map((slot) => [slot.name, slot.getValue()])) as unknown as TimeOfDay;
  }

  /** A wheel that has no such entry stays as it is. */
  setValue(value: Date | TimeOfDay | string, animate = false): void {
    const time: Partial<Record<string, unknown>> = { ...this.toTimeOfDay(value) };
    for (const slot of this.slots) if (slot.name in time) slot.setValue(time[slot.name], animate);
  }

  private toTimeOfDay(value: Date | TimeOfDay | string): TimeOfDay {
    if (typeof value === 'object' && !(value instanceof Date)) return value;
    const [hour = 0, minute = 0] =
      value instanceof Date ? [value.getHours(), value.getMinutes()] : value.split(':').map(Number);
    return this.hasHalves ? { hour: hour % 12 || 12, minute, amPM: hour < 12 ? 'AM' : 'PM' } : { hour, minute };
  }
}

function createNumbers(from = 0, to = 0, step = 1, digits = 1): SlotData {
  const count = Math.floor((to - from) / step) + 1;
  return Array.from({ length: count }, (_, index) => {
    const value = from + index * step;
    return [value, String(value).padStart(digits, '0')] as const;
  });
}
