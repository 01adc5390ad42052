/*
 * Holds one number that a single thumb shows. A drag only reports where the thumb would stand;
 * letting go, a tap or a key ends in `setValue`, which asks `beforechange`, stores the value,
 * moves the thumb and fires `change`. `toOffset` and `fromOffset` convert between values and
 * pixels, each the reverse of the other apart from rounding and limits.
 */
import type { ComponentEvents } from '../base/component.ts';
import { SliderBase, type Thumb } from './slider-base.ts';

export interface SliderEvents extends ComponentEvents {
  /** A veto keeps the value. */
  beforechange: [slider: Slider, thumb: Thumb, value: number, oldValue: number];
  /** The thumb moves, and would stand for this value if it were let go. */
  drag: [slider: Slider, thumb: Thumb, value: number];
  dragend: [slider: Slider, thumb: Thumb, value: number];
  change: [slider: Slider, thumb: Thumb, value: number, oldValue: number];
}

const TAP_DURATION = 200;

/** Chooses a number between two others. */
export class Slider extends SliderBase {
  declare readonly Events: SliderEvents;
  override value = 0;

  protected override initComponent(): void {
    super.initComponent();
    if (this.label) this.setLabel(this.label);
    // Set directly rather than through `setValue`, so the first value fires no `change`.
    this.value = this.constrain(this.value);
    this.addThumb(this.value);
    this.originalValue = this.value;
    this.listen(this.track, 'tap', (event) => this.onTap(event.pageX, event.target as Node));
  }

  private get thumb(): Thumb {
    return this.thumbs[0] as Thumb;
  }

  /**
   * The furthest that the thumb's left edge can go: 300 pixels for a track of 340 and a thumb of
   * 40.
   */
  private get way(): number {
    return this.track.clientWidth - this.thumb.size;
  }

  protected override toOffset(_thumb: Thumb, value: number): number {
    const range = this.maxValue - this.minValue;
    return range > 0 ? (this.way * (value - this.minValue)) / range : 0;
  }

  protected override toValue({ offset }: Thumb): number {
    return this.fromOffset(offset);
  }

  /**
   * With 300 pixels for 0 to 30 and a step of 5, an offset of 194 gives 19.4 and so 20.
   */
  private fromOffset(offset: number): number {
    return this.constrain(this.minValue + (offset / this.way) * (this.maxValue - this.minValue));
  }

  override getValue(): number {
    return this.value;
  }

  /** Answers false after a veto. */
  override setValue(value: number, animationDuration = 0, moveThumb = true): boolean {
    const { thumb } = this;
    const oldValue = thumb.value;
    const newValue = this.constrain(value);
    if (!this.fireEvent('beforechange', this, thumb, newValue, oldValue)) return false;
    // Both copies change together: keys and `placeThumbs` go by the thumb's, `getValue` by the
    // slider's.
    thumb.value = newValue;
    this.value = newValue;
    if (moveThumb) this.moveThumb(thumb, newValue, animationDuration || false);
    this.describe(thumb);
    this.fireEvent('change', this, thumb, newValue, oldValue);
    return true;
  }

  /** A tap beside the thumb brings it there. */
  private onTap(pageX: number, target: Node): void {
    if (!this.isUsable() || this.thumb.el.contains(target)) return;
    // The rectangle counts from the window but `pageX` from the page, hence the scroll distance.
    const start = this.track.getBoundingClientRect().left + scrollX;
    this.setValue(this.fromOffset(pageX - start - this.thumb.size / 2), TAP_DURATION);
  }

  protected override onThumbDrag(thumb: Thumb): void {
    this.fireEvent('drag', this, thumb, this.toValue(thumb));
  }

  protected override onThumbDragEnd(thumb: Thumb): void {
    this.setValue(this.toValue(thumb));
    // After a veto this is still the old value.
    this.fireEvent('dragend', this, thumb, this.value);
  }

  /**
   * A key press counts as a whole drag, so listeners get the same events in the same order.
   */
  protected override onThumbKey(thumb: Thumb, value: number): void {
    this.fireEvent('drag', this, thumb, value);
    this.setValue(value);
    this.fireEvent('dragend', this, thumb, this.value);
  }
}
