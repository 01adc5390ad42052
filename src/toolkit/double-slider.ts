import type { ComponentEvents } from '../base/component.ts';
import type { GestureEvent } from '../base/gestures.ts';
import { getSimpleTime } from '../core/date-texts.ts';
import { addDays, sameDay } from '../core/days.ts';
import { text, writeLabel } from '../core/texts.ts';
import { FloatingSelection } from './floating-selection.ts';
import { SliderBase, type Thumb } from './slider-base.ts';

type Range = [from: number, to: number];

export interface DoubleSliderEvents extends ComponentEvents {
  /** Asked for each thumb; a veto keeps its value. */
  beforechange: [slider: DoubleSlider, thumb: Thumb, value: number, oldValue: number];
  drag: [slider: DoubleSlider, thumb: Thumb, value: number];
  dragend: [slider: DoubleSlider, thumb: Thumb, values: Range];
  change: [slider: DoubleSlider, rightThumb: Thumb, values: Range, oldValue: number];
}

/** Gives the steps of a slider a meaning: step 3 is `data[3]`. */
export interface ValueMapper<T = unknown> {
  data: readonly T[];
  getDisplayValue(index: number): string | false;
}

export interface DateMapper extends ValueMapper<Date> {
  /** A copy of the date. */
  getValue(index: number): Date | false;
  getValueByDate(date: Date): number | undefined;
}

/** The further the finger is away from the slider, the finer a thumb can be moved. */
const DRAG_SHIFT = { start: 40, end: 200, minValue: 0.05, maxValue: 1 };

/** Chooses a range with one thumb for its start and one for its end, which never pass each other. */
export class DoubleSlider extends SliderBase {
  declare readonly Events: DoubleSliderEvents;
  override value: Range = [0, 100];
  valueMapper?: ValueMapper;

  private bubble?: FloatingSelection;

  protected override initComponent(): void {
    super.initComponent();
    this.setValueMapper(this.valueMapper);
    if (this.label) this.setLabel(this.label);
    const ends = [this.minValue, this.maxValue] as const;
    for (const [index, end] of ends.entries())
      this.addThumb(this.constrain(orElse(this.value[index], end)), DRAG_SHIFT);
    for (const thumb of this.thumbs) this.prepare(thumb);
    this.value = this.getValue();
    this.originalValue = this.value;
  }

  private prepare(thumb: Thumb): void {
    this.describeValue(thumb, thumb.value);
    this.listenTo(thumb.draggable, 'dragstart', () => this.keepApart(thumb));
    this.listen(thumb.el, 'fingerdown', () => this.isUsable() && this.showValue(thumb, this.toValue(thumb)));
    this.listen(thumb.el, 'fingerup', () => this.hideValue());
    this.listen(thumb.el, 'blur', () => this.hideValue());
  }

  private getDisplayValue(value: number): string {
    return this.valueMapper ? this.valueMapper.getDisplayValue(value) || '' : String(value);
  }

  /** Both thumbs have the slider's name, so each says which end it is. */
  private describeValue(thumb: Thumb, value: number): void {
    const end = text(thumb.sliderIndex === 0 ? 'from' : 'to');
    this.describe(thumb, writeLabel(end, this.getDisplayValue(value)));
  }

  /** The value stands above the thumb, where the finger doesn't hide it. */
  private showValue(thumb: Thumb, value: number): void {
    this.bubble ??= FloatingSelection.create();
    this.bubble.setValue(this.getDisplayValue(value));
    if (this.bubble.hidden) this.bubble.showBy(thumb, false, false, true);
    else this.bubble.alignTo(thumb.el);
  }

  private hideValue(): void {
    this.bubble?.hide('fade');
  }

  private getOther(thumb: Thumb): Thumb {
    return this.thumbs[1 - thumb.sliderIndex] as Thumb;
  }

  private getTrack(thumb: Thumb): ThumbTrack {
    const { minValue, maxValue } = this;
    return { length: this.track.clientWidth - thumb.size, thumb: thumb.size, minValue, maxValue };
  }

  protected override toOffset(thumb: Thumb, value: number): number {
    return placeThumb(this.getTrack(thumb), thumb.sliderIndex, value);
  }

  protected override toValue(thumb: Thumb): number {
    return this.constrain(readThumb(this.getTrack(thumb), thumb.sliderIndex, thumb.offset));
  }

  /** A dragged thumb ends at the other one. */
  private keepApart({ draggable, sliderIndex, size }: Thumb): void {
    const limits = draggable.offsetBoundary;
    if (!limits) return;
    const [left, right] = this.thumbs as [Thumb, Thumb];
    draggable.offsetBoundary =
      sliderIndex === 0 ? { ...limits, right: right.offset - size } : { ...limits, left: left.offset + size };
  }

  protected override onThumbDrag(thumb: Thumb, event: GestureEvent): void {
    if ((event.event as PointerEvent | undefined)?.ctrlKey) this.moveAlong(thumb, event.deltaX);
    const value = this.toValue(thumb);
    this.showValue(thumb, value);
    this.fireEvent('drag', this, thumb, value);
  }

  /** With the control key, the whole range moves. */
  private moveAlong(thumb: Thumb, distance: number): void {
    const other = this.getOther(thumb);
    const end = (value: number): number => this.toOffset(other, value);
    const x = end(other.value) + distance;
    other.draggable.setOffset({ x: Math.min(end(this.maxValue), Math.max(end(this.minValue), x)), y: 0 });
    this.keepApart(thumb);
  }

  protected override onThumbDragEnd(thumb: Thumb): void {
    const [from, to] = this.thumbs.map((each) => this.toValue(each)) as Range;
    const isLeft = thumb.sliderIndex === 0;
    this.finish(thumb, isLeft ? [Math.min(from, to), to] : [from, Math.max(from, to)], false);
  }

  protected override onThumbKey(thumb: Thumb, value: number): void {
    const [from, to] = this.getValue();
    const isLeft = thumb.sliderIndex === 0;
    const values: Range = isLeft ? [Math.min(value, to), to] : [from, Math.max(value, from)];
    this.fireEvent('drag', this, thumb, values[thumb.sliderIndex]);
    this.finish(thumb, values, true);
    this.showValue(thumb, thumb.value);
  }

  private finish(thumb: Thumb, values: Range, moveThumbs: boolean): void {
    this.setValue(values, false, moveThumbs);
    this.fireEvent('dragend', this, thumb, this.getValue());
  }

  override getValue(): Range {
    return this.thumbs.map(({ value }) => value) as Range;
  }

  override setValue(
    values: readonly [from?: number, to?: number],
    animation: boolean | number = false,
    moveThumbs = true,
    silent = false,
  ): this {
    const oldValue = this.thumbs[1]?.value;
    for (const thumb of this.thumbs) {
      const value = this.constrain(orElse(values[thumb.sliderIndex], thumb.value));
      if (!this.fireEvent('beforechange', this, thumb, value, thumb.value)) continue;
      thumb.value = value;
      if (moveThumbs) this.moveThumb(thumb, value, animation);
      this.describeValue(thumb, value);
    }
    this.value = this.getValue();
    if (!silent) this.fireEvent('change', this, this.thumbs[1], this.value, oldValue);
    return this;
  }

  protected override onDestroy(): void {
    this.bubble?.destroy();
    super.onDestroy();
  }

  /** One step for each entry of the mapper. The thumbs stay where they are. */
  setValueMapper(mapper: ValueMapper | undefined): boolean {
    if (!mapper) return false;
    this.maxValue = mapper.data.length - 1;
    this.valueMapper = mapper;
    return true;
  }

  /** All days from one date to another. */
  static getSliderValues(start: Date, end: Date): Date[] {
    const days: Date[] = [];
    for (let day = new Date(start); day <= end; day = addDays(start, days.length)) days.push(day);
    return days;
  }

  static getSliderDateMapper(dates: readonly Date[]): DateMapper {
    const getValue = (index: number): Date | false => {
      const date = dates[index];
      return date ? new Date(date) : false;
    };
    return {
      data: dates,
      getValue,
      getValueByDate(date) {
        const index = dates.findIndex((day) => sameDay(day, date));
        return index < 0 ? undefined : index;
      },
      getDisplayValue(index) {
        const date = getValue(index);
        return date && getSimpleTime(date, { time: false, showDate: true, week: false, writtenMonth: true });
      },
    };
  }
}

/** A mapper has no step for a day that isn't among its own. */
function orElse(value: number | undefined, otherwise: number): number {
  return value === undefined || Number.isNaN(value) ? otherwise : value;
}

export interface ThumbTrack {
  /** The largest offset of the right thumb. */
  length: number;
  /** The width of a thumb. */
  thumb: number;
  minValue: number;
  maxValue: number;
}

/** At equal values the right thumb (index 1) stands directly beside the left one. */
export function placeThumb({ length, thumb, minValue, maxValue }: ThumbTrack, index: number, value: number): number {
  const share = maxValue > minValue ? (value - minValue) / (maxValue - minValue) : 0;
  return (length - thumb) * share + index * thumb;
}

/** The step that a thumb has reached. */
export function readThumb({ length, thumb, minValue, maxValue }: ThumbTrack, index: number, offset: number): number {
  const share = length > thumb ? (offset - index * thumb) / (length - thumb) : 0;
  // A placed value reads back as itself, although fractions are not exact.
  return Math.floor(minValue + (maxValue - minValue) * share + 1e-6);
}
