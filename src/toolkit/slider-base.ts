/*
 * Gives sliders a track with thumbs on it and turns drags, keys and layout changes into calls that
 * a subclass answers. The subclass adds its thumbs through `addThumb` once `initComponent` here
 * has run, and supplies the conversion between values and pixels. Values lead and pixels follow:
 * `placeThumbs` works the offsets out of `thumb.value` again whenever the track is laid out or
 * changes its size. Dragging alone changes no value here; that is left to the subclass's handlers.
 */
import './slider.css';
import { Component } from '../base/component.ts';
import { Draggable, type DragShift } from '../base/draggable.ts';
import type { GestureEvent } from '../base/gestures.ts';
import { isShortcut } from '../base/keyboard-taps.ts';
import { type MarkupValue, setContent } from '../base/markup.ts';
import { Field } from './field.ts';
import { roundToStep } from './step.ts';

/** What a slider is moved by. */
export class Thumb extends Component {
  override baseCls = 'x-thumb';
  override role = 'slider';
  value = 0;
  /** Which of the slider's thumbs it is. */
  sliderIndex = 0;
  dragShift?: DragShift;
  draggable!: Draggable;

  protected override initComponent(): void {
    super.initComponent();
    this.el.tabIndex = 0;
  }

  /** Pixels from the start of the track. */
  get offset(): number {
    return this.draggable.offset.x;
  }

  get size(): number {
    return this.el.offsetWidth;
  }
}

/** Steps that a key moves a thumb by. */
const KEYS: Record<string, number> = {
  ArrowLeft: -1,
  ArrowDown: -1,
  ArrowRight: 1,
  ArrowUp: 1,
  PageDown: -10,
  PageUp: 10,
  Home: Number.NEGATIVE_INFINITY,
  End: Number.POSITIVE_INFINITY,
};

/** What all sliders have in common: thumbs that finger, mouse and keys move along a track. */
export abstract class SliderBase extends Field {
  minValue = 0;
  maxValue = 100;
  increment = 1;
  readonly track = document.createElement('div');
  protected thumbs: Thumb[] = [];
  private labelEl?: HTMLElement;

  /** Where a thumb stands for a value, and what value it stands for there. */
  protected abstract toOffset(thumb: Thumb, value: number): number;
  protected abstract toValue(thumb: Thumb): number;
  protected abstract onThumbDrag(thumb: Thumb, event: GestureEvent): void;
  protected abstract onThumbDragEnd(thumb: Thumb): void;
  /** A key asks for another value. */
  protected abstract onThumbKey(thumb: Thumb, value: number): void;

  protected override initComponent(): void {
    super.initComponent();
    this.addCls('x-field-slider');
    // `roundToStep` divides by the increment, so 0 becomes 1, and -5 becomes 5 to keep the arrow
    // keys going their way.
    this.increment = Math.abs(this.increment) || 1;
    this.track.className = 'x-slider';
    this.el.append(this.track);
    // An observer also reports once after it starts to observe, which places the thumbs as soon as
    // the track has a width.
    const observer = new ResizeObserver(() => this.placeThumbs());
    observer.observe(this.track);
    this.own(() => observer.disconnect());
  }

  protected addThumb(value: number, dragShift?: DragShift): void {
    const thumb = Thumb.create({ value, dragShift, sliderIndex: this.thumbs.length, data: this });
    thumb.draggable = Draggable.create(thumb.el, {
      direction: 'horizontal',
      constrain: this.track,
      dragShift,
      disabled: this.disabled,
    });
    thumb.own(() => thumb.draggable.destroy());
    thumb.draggable.addListener({
      drag: (_draggable, event) => this.onThumbDrag(thumb, event),
      dragend: () => this.onThumbDragEnd(thumb),
    });
    this.listen(thumb.el, 'keydown', (event) => this.onKey(thumb, event));
    this.thumbs.push(thumb);
    thumb.render(this.track);
    this.describe(thumb);
  }

  /**
   * Home and End ask for an infinite value, which `constrain` turns into a limit; with an
   * increment of 5, ArrowRight takes 10 to 15. Other keys and shortcuts keep their usual effect
   * because the method returns before `preventDefault`.
   */
  private onKey(thumb: Thumb, event: KeyboardEvent): void {
    const steps = KEYS[event.key];
    if (steps === undefined || isShortcut(event) || !this.isUsable()) return;
    event.preventDefault();
    this.onThumbKey(thumb, this.constrain(thumb.value + steps * this.increment));
  }

  /** The closest value that the slider can have. */
  constrain(value: number): number {
    // Steps count from 0, not from `minValue`, and the limits have the last word: with a step of 5
    // and limits of 0 and 12, 14 is rounded to 15 and then cut to 12.
    const rounded = Number.isFinite(value) ? roundToStep(value, this.increment) : value;
    return Math.min(this.maxValue, Math.max(this.minValue, rounded));
  }

  getThumb(index = 0): Thumb | undefined {
    return this.thumbs[index];
  }

  protected override afterLayout(): void {
    super.afterLayout();
    this.placeThumbs();
  }

  /** Puts the thumbs where their values are. */
  protected placeThumbs(): void {
    // A track without a width offers no pixels to work with; the observer calls again when it gets
    // one.
    if (this.track.clientWidth === 0) return;
    // The limits may have come after the value.
    for (const thumb of this.thumbs) if (!thumb.draggable.dragging) this.moveThumb(thumb, this.constrain(thumb.value));
  }

  /**
   * Moves the thumb only; its `value` stays as it is.
   */
  protected moveThumb(thumb: Thumb, value: number, animation: boolean | number = false): void {
    thumb.draggable.setOffset({ x: this.toOffset(thumb, value), y: 0 }, animation);
  }

  protected describe(thumb: Thumb, text = ''): void {
    const { el, value } = thumb;
    el.ariaValueMin = String(this.minValue);
    el.ariaValueMax = String(this.maxValue);
    el.ariaValueNow = String(value);
    // Null takes the attribute away, which leaves the plain number to be read out.
    el.ariaValueText = text || null;
    this.nameThumb(thumb);
  }

  private nameThumb({ el }: Thumb): void {
    el.ariaLabel = this.labelEl?.textContent || this.ariaLabel || null;
  }

  setLabel(label: MarkupValue): this {
    this.label = label;
    if (!this.labelEl) {
      this.labelEl = document.createElement('div');
      this.labelEl.className = 'x-form-label';
      this.el.prepend(this.labelEl);
    }
    setContent(this.labelEl, label);
    // Thumbs that are added later get their name from `describe`.
    for (const thumb of this.thumbs) this.nameThumb(thumb);
    return this;
  }

  override setDisabled(disabled: boolean): void {
    super.setDisabled(disabled);
    // The fallback covers a call that comes before `thumbs` has its array.
    for (const { draggable } of this.thumbs ?? []) draggable.disabled = disabled;
  }

  override markRendered(): void {
    for (const thumb of this.thumbs) thumb.markRendered();
    super.markRendered();
  }

  protected override onDestroy(): void {
    for (const thumb of this.thumbs) thumb.destroy();
    super.onDestroy();
  }
}
