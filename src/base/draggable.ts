import './gestures.ts';
import { isMotionReduced } from './animation.ts';
import { cssTranslate, getXY, pageBox } from './dom.ts';
import { endSignal } from './end-signal.ts';
import type { GestureEvent } from './gestures.ts';
import { Observable } from './observable.ts';

export interface Point {
  x: number;
  y: number;
}

/** The smallest and the largest offset that are allowed, for each axis. */
export interface Limits {
  top: number;
  right: number;
  bottom: number;
  left: number;
}

/**
 * The further the finger is across the way, the slower the element follows: from `start` pixels on, and with the
 * smallest speed from `end` on.
 */
export interface DragShift {
  start: number;
  end: number;
  minValue: number;
  maxValue: number;
}

export interface DraggableEvents {
  dragstart: [draggable: Draggable, event: GestureEvent];
  drag: [draggable: Draggable, event: GestureEvent];
  beforedragend: [draggable: Draggable, event: GestureEvent];
  dragend: [draggable: Draggable, event: GestureEvent];
  offsetchange: [draggable: Draggable, offset: Point];
  offsetboundaryupdate: [draggable: Draggable, limits: Limits];
  /** An animated move has reached its end. */
  animationEnd: [draggable: Draggable];
}

type DraggableConfig<T extends Draggable> = Partial<Omit<T, 'Events' | 'el' | 'isObservable' | 'isDestroyed'>>;

const MOVE_DURATION = 300;

/** Lets a finger or the mouse move an element. Make one with `create`, which keeps to the limits of a container. */
export class Draggable extends Observable<DraggableEvents> {
  direction: 'horizontal' | 'vertical' | 'both' = 'both';
  /** What the element stays in; by default the window. */
  constrain: HTMLElement | Window = window;
  /** Pixels that the finger moves before the element follows. */
  threshold = 0;
  /** Where the finger may begin; by default on the element itself. */
  handle?: HTMLElement;
  /** Goes back to where it was when it is let go. */
  revert = false;
  cancelRevert = false;
  dragShift?: DragShift;
  /** Pixels that narrow the limits; a top alone counts at both ends. */
  restrict?: Partial<Limits>;
  /** Shifts the limits by the top of an absolutely placed container. */
  adjustTop = false;
  draggingCls = 'x-dragging';
  /** How much of the way beyond the limits the element still follows. */
  outOfBoundRestrictFactor = 0;
  updateBoundaryOnTouchStart = true;
  disabled = false;

  offset: Point = { x: 0, y: 0 };
  offsetBoundary?: Limits;
  dragging = false;
  startOffset: Point = { x: 0, y: 0 };
  private startTouchPoint: Point = { x: 0, y: 0 };
  private lastTouchPoint?: Point;
  private frame = 0;

  constructor(readonly el: HTMLElement) {
    super();
  }

  static create<T extends Draggable>(
    this: new (
      el: HTMLElement,
    ) => T,
    el: HTMLElement,
    config: DraggableConfig<T> = {},
  ): T {
    const draggable = new this(el);
    Object.assign(draggable, config);
    draggable.listen();
    return draggable;
  }

  private listen(): void {
    const controller = new AbortController();
    const { signal } = controller;
    this.own(() => endSignal(controller));
    this.own(() => this.stopAnimation());
    const handle = this.handle ?? this.el;
    handle.addEventListener('fingerdown', () => this.onTouchStart(), { signal });
    for (const name of ['dragstart', 'drag'] as const) {
      handle.addEventListener(name, (event) => void (this.onStart(event) && this.onDrag(event)), { signal });
    }
    handle.addEventListener('dragend', (event) => this.onDragEnd(event), { signal });
  }

  protected onTouchStart(): void {
    if (!this.disabled && this.updateBoundaryOnTouchStart) this.updateBoundary();
  }

  /** Takes the finger over when it goes this element's way. Answers whether the element is being dragged. */
  protected onStart(event: GestureEvent): boolean {
    if (this.dragging) return true;
    if (this.disabled || event.taken || !this.isOwnWay(event)) return false;
    event.preventDefault();
    if (this.frame) this.endAnimation();
    this.dragging = true;
    this.startOffset = this.offset;
    this.startTouchPoint = { x: event.startX, y: event.startY };
    if (!this.offsetBoundary) this.updateBoundary();
    if (this.draggingCls) this.el.classList.add(this.draggingCls);
    this.fireEvent('dragstart', this, event);
    return true;
  }

  private isOwnWay({ deltaX, deltaY }: GestureEvent): boolean {
    const [x, y] = [Math.abs(deltaX), Math.abs(deltaY)];
    if (this.direction === 'both') return Math.max(x, y) >= this.threshold;
    return this.direction === 'horizontal' ? x > y && x >= this.threshold : y > x && y >= this.threshold;
  }

  protected onDrag(event: GestureEvent): boolean {
    if (!this.dragging) return false;
    const point = { x: event.pageX, y: event.pageY };
    const offset = this.dragShift
      ? this.getNewOffsetFromTouchPointShifted(point)
      : {
          x: this.startOffset.x + point.x - this.startTouchPoint.x,
          y: this.startOffset.y + point.y - this.startTouchPoint.y,
        };
    this.lastTouchPoint = point;
    this.setOffset(this.restrictOffset(offset));
    this.fireEvent('drag', this, event);
    return true;
  }

  /** The element follows the finger's last step, slowed down by how far the finger is across the way. */
  getNewOffsetFromTouchPointShifted(point: Point): Point {
    const { startTouchPoint: start, lastTouchPoint: last = start, offset } = this;
    return {
      x: offset.x + (point.x - last.x) * this.getSpeed(point.y - start.y),
      y: offset.y + (point.y - last.y) * this.getSpeed(point.x - start.x),
    };
  }

  private getSpeed(across: number): number {
    if (!this.dragShift) return 1;
    const { start, end, minValue, maxValue } = this.dragShift;
    const beyond = clamp(Math.abs(across), start, end) - start;
    return Math.max(minValue, ((end - start - beyond) / (end - start)) * maxValue);
  }

  private restrictOffset({ x, y }: Point): Point {
    const { offsetBoundary: limits, outOfBoundRestrictFactor: factor } = this;
    if (!limits) return { x, y };
    const hold = (value: number, smallest: number, largest: number): number => {
      const nearest = clamp(value, smallest, largest);
      return nearest + (value - nearest) * factor;
    };
    return { x: hold(x, limits.left, limits.right), y: hold(y, limits.top, limits.bottom) };
  }

  protected onDragEnd(event: GestureEvent): boolean {
    if (!this.dragging) return false;
    this.fireEvent('beforedragend', this, event);
    this.dragging = false;
    if (this.draggingCls) this.el.classList.remove(this.draggingCls);
    if (this.revert && !this.cancelRevert) this.setOffset(this.startOffset, true);
    this.lastTouchPoint = undefined;
    this.fireEvent('dragend', this, event);
    return true;
  }

  /** Moves the element, at once or within some milliseconds. */
  setOffset({ x, y }: Point, animation: boolean | number = false): this {
    this.stopAnimation();
    const offset = { x: this.direction === 'vertical' ? 0 : x, y: this.direction === 'horizontal' ? 0 : y };
    if (isSame(offset, this.offset)) return this;
    if (animation === false) this.moveTo(offset);
    else this.animateTo(offset, animation === true ? MOVE_DURATION : animation);
    return this;
  }

  private moveTo(offset: Point): void {
    this.offset = offset;
    cssTranslate(this.el, offset);
    this.fireEvent('offsetchange', this, offset);
  }

  private animateTo(end: Point, duration: number): void {
    const { offset: from } = this;
    const start = performance.now();
    const isStill = document.hidden || isMotionReduced();
    const step = (): void => {
      const share = isStill || duration <= 0 ? 1 : Math.min(1, (performance.now() - start) / duration);
      const way = 1 - (1 - share) ** 3;
      this.frame = requestAnimationFrame(step);
      this.moveTo(share < 1 ? { x: from.x + (end.x - from.x) * way, y: from.y + (end.y - from.y) * way } : end);
      if (share === 1) this.endAnimation();
    };
    this.frame = requestAnimationFrame(step);
  }

  private endAnimation(): void {
    this.stopAnimation();
    this.fireEvent('animationEnd', this);
  }

  /** The element stays where it has come to. */
  stopAnimation(): void {
    cancelAnimationFrame(this.frame);
    this.frame = 0;
  }

  /** Measures how far the element may go, and where it stands in case somebody else has moved it. */
  updateBoundary(): void {
    const limits = this.measureLimits();
    const { offsetBoundary: old } = this;
    if (old && (['top', 'right', 'bottom', 'left'] as const).every((side) => old[side] === limits[side])) return;
    this.offsetBoundary = limits;
    this.fireEvent('offsetboundaryupdate', this, limits);
    const { m41: x, m42: y } = new DOMMatrix(getComputedStyle(this.el).transform);
    // Read back from the page, a fraction of a pixel is no longer exact.
    if (Math.hypot(x - this.offset.x, y - this.offset.y) > 0.5) this.setOffset({ x, y });
  }

  private measureLimits(): Limits {
    const { el, offset, constrain, restrict = {} } = this;
    const container =
      constrain instanceof HTMLElement
        ? pageBox(constrain)
        : { left: 0, top: 0, right: innerWidth, bottom: innerHeight };
    const [pageX, pageY] = getXY(el);
    const left = pageX - offset.x;
    const top = pageY - offset.y;
    const [smallestX, largestX] = findRange(
      left,
      Math.max(el.offsetWidth, el.scrollWidth),
      container.left,
      container.right,
    );
    const [smallestY, largestY] = findRange(
      top,
      Math.max(el.offsetHeight, el.scrollHeight),
      container.top,
      container.bottom,
    );
    const shift = this.getContainerTop();
    return {
      left: Math.round(smallestX) + (restrict.left ?? 0),
      right: Math.round(largestX) + (restrict.right ?? 0),
      top: Math.round(smallestY) + shift + (restrict.top ?? 0),
      bottom: Math.round(largestY) - shift + (restrict.bottom ?? 0) - (restrict.top ?? 0),
    };
  }

  private getContainerTop(): number {
    const { constrain, adjustTop } = this;
    if (!adjustTop || !(constrain instanceof HTMLElement)) return 0;
    return getComputedStyle(constrain).position === 'absolute' ? getXY(constrain)[1] : 0;
  }
}

/** What is smaller than its container stays in it; what is larger keeps covering it. */
function findRange(start: number, length: number, from: number, to: number): [smallest: number, largest: number] {
  const before = from - start;
  const after = to - (start + length);
  return [Math.min(before, 0) + Math.min(after, 0), Math.max(before, 0) + Math.max(after, 0)];
}

function clamp(value: number, smallest: number, largest: number): number {
  return Math.min(largest, Math.max(smallest, value));
}

function isSame(first: Point, second: Point): boolean {
  return first.x === second.x && first.y === second.y;
}
