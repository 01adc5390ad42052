import './scroll-indicator.css';
import { cssTranslate } from './dom.ts';
import type { GestureEvent } from './gestures.ts';
import { Observable } from './observable.ts';
import type { ScrolledAxis } from './scroll-area.ts';

/** Where nothing can be scrolled, a mouse finds no scroll bar. Content that never outgrows its room reports no sizes. */
const NEEDLESS = 'x-scrollbar-needless';

export interface IndicatorConfig {
  /** The look: "dark", or "light" for dark ground. */
  ui?: string;
  /** Whether a mouse finds a track beside the content. */
  useRegionHelper?: boolean;
}

interface IndicatorEvents {
  /** The track was tapped before or behind the thumb. */
  pageUp: [indicator: Indicator];
  pageDown: [indicator: Indicator];
  dragstart: [indicator: Indicator];
  drag: [indicator: Indicator];
}

/** Where the thumb stands. Content that is pulled beyond its range squeezes it. */
export function thumbExtent(
  { container, content, position, range }: ScrolledAxis,
  start: number,
  margin: number,
): { offset: number; size: number } {
  const length = container - start;
  const inside = Math.min(range, Math.max(0, position));
  const natural = content < length ? content : (length * length) / content;
  const size = Math.max(4 * margin, natural - Math.abs(position - inside));
  const part = range === 0 ? Number(position > 0) : inside / range;
  return { offset: start + part * (length - size) + margin, size: size - 2 * margin };
}

/** Shows where the content stands. With a mouse it is a scroll bar. */
export class Indicator extends Observable<IndicatorEvents> {
  readonly el = document.createElement('div');
  dragRegionHelper?: HTMLElement;
  isDragging = false;
  /** The thumb keeps between these two. */
  private track = { start: 0, end: 0 };
  private offset = 0;
  private size = 0;
  /** Between the finger and the start of the thumb. */
  private grip = 0;

  constructor(
    readonly container: HTMLElement,
    readonly type: 'vertical' | 'horizontal',
    { ui = 'dark', useRegionHelper = true }: IndicatorConfig = {},
  ) {
    super();
    this.el.className = `x-scrollbar x-scrollbar-${type} x-scrollbar-${ui} ${NEEDLESS}`;
    this.el.ariaHidden = 'true';
    if (useRegionHelper) this.createTrack();
    container.append(this.el);
    this.listenToDrag();
  }

  private createTrack(): void {
    const track = document.createElement('div');
    track.className = `x-desktop-scrollbar x-desktop-scrollbar-${this.type} ${NEEDLESS}`;
    track.ariaHidden = 'true';
    track.addEventListener('tap', (event) => {
      event.stopEvent();
      this.fireEvent(this.place(event) < this.offset ? 'pageUp' : 'pageDown', this);
    });
    this.container.append(track);
    this.dragRegionHelper = track;
  }

  private listenToDrag(): void {
    const { el } = this;
    el.addEventListener('fingerdown', (event) => {
      this.grip = this.place(event) - this.offset;
    });
    el.addEventListener('dragstart', (event) => {
      event.preventDefault();
      this.isDragging = true;
      el.classList.add('x-dragging');
      this.fireEvent('dragstart', this);
    });
    el.addEventListener('drag', (event) => {
      if (!this.isDragging) return;
      this.follow(this.place(event) - this.grip);
      this.fireEvent('drag', this);
    });
    el.addEventListener('dragend', () => this.release());
  }

  /** Where a finger is, along the track. */
  private place({ pageX, pageY }: GestureEvent): number {
    const { left, top } = this.container.getBoundingClientRect();
    return this.type === 'vertical' ? pageY - scrollY - top : pageX - scrollX - left;
  }

  /** Tells how long the track is now. */
  updateIndicatorSizes({ container, range }: ScrolledAxis, start: number, margin: number): void {
    this.track = { start: start + margin, end: container - margin };
    this.el.classList.toggle(NEEDLESS, range === 0);
    const { dragRegionHelper } = this;
    if (!dragRegionHelper) return;
    dragRegionHelper.classList.toggle(NEEDLESS, range === 0);
    dragRegionHelper.style[this.type === 'vertical' ? 'top' : 'left'] = `${start}px`;
  }

  private follow(offset: number): void {
    const { start, end } = this.track;
    this.setOffset(Math.max(start, Math.min(end - this.size, offset)));
  }

  /** How far the thumb is on its way: 0 at the start, 1 at the end. */
  getOffsetInPercent(): number {
    const { start, end } = this.track;
    const way = end - start - this.size;
    return way > 0 ? (this.offset - start) / way : 0;
  }

  setOffset(offset: number): void {
    if (offset === this.offset) return;
    this.offset = offset;
    cssTranslate(this.el, this.type === 'vertical' ? { x: 0, y: offset } : { x: offset, y: 0 });
  }

  setSize(size: number): void {
    if (size === this.size) return;
    this.size = size;
    this.el.style[this.type === 'vertical' ? 'height' : 'width'] = `${size}px`;
  }

  show(): void {
    this.el.classList.add('x-scrollbar-shown');
  }

  /** It fades a moment later, unless it is shown again by then. */
  hide(): void {
    this.el.classList.remove('x-scrollbar-shown');
  }

  /** Ends a drag of the thumb. */
  release(): void {
    this.isDragging = false;
    this.el.classList.remove('x-dragging');
  }

  override destroy(): void {
    super.destroy();
    this.dragRegionHelper?.remove();
    this.el.remove();
  }
}
