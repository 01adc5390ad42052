import './scroller.css';
import { DelayedTask } from './delayed-task.ts';
import { Observable } from './observable.ts';
import {
  type Axis,
  advance,
  DragMeter,
  type Motion,
  nearest,
  type Offset,
  type Physics,
  type Range,
  release,
  restrict,
} from './scroll-physics.ts';

export interface ScrollerConfig extends Partial<Physics> {
  direction?: 'vertical' | 'horizontal' | 'both';
  /** Whether content that is let go glides on. */
  momentum?: boolean;
  /** Whether content can be pulled beyond its range and springs back. */
  bounces?: boolean | { x: boolean; y: boolean };
  /** How far content beyond its range follows the finger: 0.5 is half of the way. */
  outOfBoundRestrictFactor?: number;
}

export interface BouncingData {
  axis: Axis;
  /** The edge that the content comes back to. */
  offset: number;
  time: number;
  velocity: number;
}

/** The smallest and the largest offsets that content rests at. */
export interface OffsetBoundary {
  left: number;
  right: number;
  top: number;
  bottom: number;
}

/** One axis, in pixels. */
export interface ScrolledAxis {
  container: number;
  content: number;
  /** The scroll position; below 0 or above the range while the content is pulled. */
  position: number;
  /** The largest scroll position at rest. */
  range: number;
}

/** Positions are scroll positions: 0 at the start of the content, growing towards its end. */
export interface ScrollerEvents {
  /** One start and one end for each movement, whoever caused it. */
  scrollstart: [scroller: Scroller, position: Offset];
  scroll: [scroller: Scroller, position: Offset];
  scrollend: [scroller: Scroller, position: Offset];
  beforemomentumanimationstart: [];
  momentumanimationstart: [];
  momentumanimationend: [];
  bouncestart: [scroller: Scroller, data: BouncingData];
  bounceend: [scroller: Scroller, data: { axis: Axis }];
  /** The content or its container has another size. */
  offsetboundaryupdate: [scroller: Scroller, boundary: OffsetBoundary];
}

export interface NodeInfo {
  /** Some part of the node can be seen. */
  isOnScreenVisible: boolean;
  isFullyOnScreenVisible: boolean;
  /** Top and bottom of the node, in pixels from the top of the content. */
  offsetStart: number;
  offsetEnd: number;
}

interface Movement {
  /** Where it ends, if that is known. */
  target?: Offset;
  step(time: number): void;
  /** The content is put elsewhere, and the movement with it. */
  shift(by: Offset): void;
}

type Motions = Partial<Record<Axis, Motion>>;

const AXES = ['x', 'y'] as const;
const EDGES = ['left', 'right', 'top', 'bottom'] as const;
const ANIMATION_TIME = 250;
/** The wheel and the keys move in steps: a pause as long as this ends the movement. */
const STEP_PAUSE = 1200;

/**
 * Moves an element within its parent, with momentum and bounce. It follows the sizes of both by itself. The content
 * is drawn once a frame; its offset can be read at any time. What moves it stands in `scroll-input.ts`.
 */
export class Scroller extends Observable<ScrollerEvents> {
  readonly container: HTMLElement;
  readonly horizontal: boolean;
  readonly vertical: boolean;
  /** By how much the content is moved: y is the scroll position with its sign turned. */
  offset: Offset = { x: 0, y: 0 };
  offsetBoundary: OffsetBoundary = { left: 0, right: 0, top: 0, bottom: 0 };
  /** Room above the content that stays open when it is pulled down; `updateBoundary` applies a new value. */
  pulledHeight = 0;
  isScrolling = false;
  isDragging = false;
  isMomentumAnimating = false;
  /** While it is set, no drag moves the content. */
  disabled = false;

  protected readonly physics: Physics;
  private readonly momentum: boolean;
  private readonly bounces: { x: boolean; y: boolean };
  private readonly restrictFactor: number;
  private readonly meter = new DragMeter();
  /** Where the finger would have the content, before the edges hold it back. */
  private pulled: Offset = this.offset;
  private drawn: Offset = this.offset;
  private containerSize: Offset = { x: 0, y: 0 };
  private contentSize: Offset = { x: 0, y: 0 };
  /** What moves the content by itself, frame by frame. */
  private movement?: Movement;
  private frame = 0;
  private readonly stepsEnd = new DelayedTask(() => this.fireScrollEndEvent());

  constructor(
    readonly el: HTMLElement,
    config: ScrollerConfig = {},
  ) {
    super();
    const { direction = 'vertical', bounces = true } = config;
    this.container = el.parentElement as HTMLElement;
    this.horizontal = direction !== 'vertical';
    this.vertical = direction !== 'horizontal';
    this.momentum = config.momentum ?? true;
    this.bounces = typeof bounces === 'boolean' ? { x: bounces, y: bounces } : bounces;
    this.restrictFactor = config.outOfBoundRestrictFactor ?? 0.5;
    this.physics = {
      acceleration: config.acceleration ?? 20,
      friction: config.friction ?? 0.5,
      springTension: config.springTension ?? 0.3,
      minVelocityForAnimation: config.minVelocityForAnimation ?? 1,
    };
    el.classList.add('x-scroller');
    el.classList.toggle('x-scroller-horizontal', this.horizontal);
    this.container.classList.add('x-scroller-parent');
    this.followSizes();
  }

  private followSizes(): void {
    const observer = new ResizeObserver(() => this.updateBoundary());
    observer.observe(this.container);
    observer.observe(this.el);
    this.own(() => observer.disconnect());
  }

  /** The scroll position. */
  getOffset(): Offset {
    return { x: 0 - this.offset.x, y: 0 - this.offset.y };
  }

  /** The content is at least this high, in pixels; 0 means as high as its container. */
  get minHeight(): number {
    return Number.parseFloat(this.el.style.minHeight) || 0;
  }

  set minHeight(height: number) {
    this.el.style.minHeight = height ? `${height}px` : '';
    this.updateBoundary();
  }

  /** Scrolls to a position, as far as there is content, at once or within a time in milliseconds. */
  scrollTo(position: Partial<Offset>, animate: boolean | number = false): this {
    this.onDragStart();
    this.measure();
    const { x = -this.offset.x, y = -this.offset.y } = position;
    this.moveTo(this.nearestOffset({ x: 0 - x, y: 0 - y }), animate);
    return this;
  }

  scrollBy({ x = 0, y = 0 }: Partial<Offset>, animate: boolean | number = false): this {
    const from = this.getOffset();
    return this.scrollTo({ x: from.x + x, y: from.y + y }, animate);
  }

  /** A step of the wheel or of a key. Quick steps add up: each one goes on from where the last one ends. */
  scrollStep({ x, y }: Offset, duration: number): void {
    if (this.isMomentumAnimating) this.stopMomentumAnimation();
    const from = this.movement?.target ?? this.offset;
    this.startScroll();
    this.stepsEnd.delay(STEP_PAUSE);
    this.moveTo(this.nearestOffset({ x: from.x - x, y: from.y - y }), duration);
  }

  /** Whether there is content left in a direction; during a row of steps the scroller keeps those beyond the end too. */
  canStep({ x, y }: Offset): boolean {
    const from = this.movement?.target ?? this.offset;
    const to = this.nearestOffset({ x: from.x - x, y: from.y - y });
    return this.stepsEnd.pending || to.x !== from.x || to.y !== from.y;
  }

  /**
   * Puts the content at another offset, for example when something was added above what is seen. A finger and a
   * movement that is under way go on from there.
   */
  setOffset(offset: Offset): void {
    this.measure();
    const by = { x: offset.x - this.offset.x, y: offset.y - this.offset.y };
    this.movement?.shift(by);
    this.meter.shift(by);
    this.put(offset);
  }

  private put(offset: Offset): void {
    this.offset = offset;
    this.pulled = this.getPulled();
    this.draw();
  }

  /** Reads the sizes again and brings content that has become too short back into view. */
  updateBoundary(animate: boolean | number = false): void {
    this.measure();
    if (!this.isDragging && !this.movement) this.snapToBoundary(animate);
  }

  protected measure(): void {
    const { clientWidth, clientHeight } = this.container;
    // A hidden screen has no size; it keeps its place.
    if (clientWidth === 0 && clientHeight === 0) return;
    const { scrollWidth, scrollHeight } = this.el;
    this.containerSize = { x: clientWidth, y: clientHeight };
    this.contentSize = { x: scrollWidth, y: scrollHeight };
    this.setBoundary({
      left: this.horizontal ? Math.min(0, clientWidth - scrollWidth) : 0,
      right: 0,
      top: this.vertical ? Math.min(0, clientHeight - scrollHeight) : 0,
      bottom: this.pulledHeight,
    });
  }

  protected setBoundary(boundary: OffsetBoundary): void {
    const before = this.offsetBoundary;
    if (EDGES.every((edge) => boundary[edge] === before[edge])) return;
    this.offsetBoundary = boundary;
    this.pulled = this.getPulled();
    this.fireEvent('offsetboundaryupdate', this, boundary);
  }

  getAxis(type: 'vertical' | 'horizontal'): ScrolledAxis {
    const axis = type === 'vertical' ? 'y' : 'x';
    return {
      container: this.containerSize[axis],
      content: this.contentSize[axis],
      position: 0 - this.offset[axis],
      range: 0 - this.range(axis).min,
    };
  }

  private range(axis: Axis): Range {
    const { left, right, top, bottom } = this.offsetBoundary;
    return axis === 'x' ? { min: left, max: right } : { min: top, max: bottom };
  }

  /** The offset within the range that is closest to another one. */
  nearestOffset({ x, y }: Offset): Offset {
    return { x: nearest(x, this.range('x')), y: nearest(y, this.range('y')) };
  }

  snapToBoundary(animate: boolean | number = false): void {
    const to = this.nearestOffset(this.offset);
    if (to.x !== this.offset.x || to.y !== this.offset.y) this.settle(to, animate);
  }

  /** The end of a movement that has been told already: it goes on without a start and an end of its own. */
  protected settle(to: Offset, animate: boolean | number): void {
    const duration = animationTime(animate);
    if (duration > 0) this.animate(to, duration, () => {});
    else this.put(to);
  }

  private moveTo(to: Offset, animate: boolean | number): void {
    const duration = animationTime(animate);
    if (duration === 0 || this.isDragging) {
      this.halt();
      this.put(to);
      return;
    }
    this.startScroll();
    this.animate(to, duration, () => {
      if (!this.stepsEnd.pending) this.fireScrollEndEvent();
    });
  }

  private animate(target: Offset, duration: number, done: () => void): void {
    const movement = {
      target,
      from: this.offset,
      start: performance.now(),
      step: (time: number): void => {
        const { target: to, from, start } = movement;
        const left = (1 - Math.min(1, Math.max(0, (time - start) / duration))) ** 3;
        this.offset = { x: to.x - (to.x - from.x) * left, y: to.y - (to.y - from.y) * left };
        if (left > 0) return;
        this.halt();
        this.draw();
        done();
      },
      shift(by: Offset): void {
        movement.target = add(movement.target, by);
        movement.from = add(movement.from, by);
      },
    };
    this.run(movement);
  }

  // ------------------------------------------------------------------------------------------------- the finger

  /** A finger on content that scrolls holds it where it is. Answers whether it did. */
  hold(): boolean {
    if (!this.isScrolling || !this.movement) return false;
    this.onDragStart();
    return true;
  }

  /** Stops the content, as a drag does. */
  onDragStart(): void {
    if (this.isMomentumAnimating) {
      this.stopMomentumAnimation();
    } else if (this.movement) {
      this.halt();
      this.fireScrollEndEvent();
    }
  }

  startDrag(): void {
    this.onDragStart();
    this.stepsEnd.cancel();
    this.isDragging = true;
    this.meter.begin(this.offset, performance.now());
    this.pulled = this.getPulled();
    this.startScroll();
  }

  /** Content beyond its range lags behind the finger, so the finger is further away. */
  private getPulled(): Offset {
    const pull = (axis: Axis): number =>
      this.bounces[axis] ? restrict(this.offset[axis], this.range(axis), 1 / this.restrictFactor) : this.offset[axis];
    return { x: pull('x'), y: pull('y') };
  }

  drag(stepX: number, stepY: number): void {
    if (!this.isDragging) return;
    const { pulled } = this;
    this.pulled = {
      x: this.horizontal ? pulled.x + stepX : pulled.x,
      y: this.vertical ? pulled.y + stepY : pulled.y,
    };
    const held = (axis: Axis): number =>
      restrict(this.pulled[axis], this.range(axis), this.bounces[axis] ? this.restrictFactor : 0);
    this.offset = { x: held('x'), y: held('y') };
    this.meter.move(this.offset, performance.now());
    this.requestFrame();
  }

  /** The finger lets go; a drag that was broken off glides nowhere. */
  endDrag(cancelled = false): void {
    if (!this.isDragging) return;
    this.isDragging = false;
    this.draw();
    if (!this.startMomentumAnimation(!cancelled)) this.fireScrollEndEvent();
  }

  // ------------------------------------------------------------------------------------------------- momentum

  /** Lets go of the content. Answers whether it moves on by itself. */
  private startMomentumAnimation(glides: boolean): boolean {
    this.fireEvent('beforemomentumanimationstart');
    const time = performance.now();
    const velocity = this.momentum && glides ? this.meter.getVelocity(time, this.physics) : { x: 0, y: 0 };
    const motions: Motions = {};
    for (const axis of AXES) {
      const range = this.range(axis);
      motions[axis] = release(this.offset[axis], velocity[axis], time, range, this.bounces[axis], this.physics);
      this.tellBounce(axis, undefined, motions[axis]);
    }
    if (!motions.x && !motions.y) return false;
    this.isMomentumAnimating = true;
    this.fireEvent('momentumanimationstart');
    this.run({
      step: (now) => this.momentumStep(motions, now),
      shift(by) {
        for (const axis of AXES) if (motions[axis]) motions[axis].startOffset += by[axis];
      },
    });
    return true;
  }

  private momentumStep(motions: Motions, time: number): void {
    const before = { ...motions };
    const offset = { ...this.offset };
    for (const axis of AXES) {
      const motion = motions[axis];
      if (!motion) continue;
      const step = advance(motion, time, this.range(axis), this.bounces[axis], this.physics);
      offset[axis] = step.offset ?? offset[axis];
      motions[axis] = step.motion;
    }
    this.offset = offset;
    for (const axis of AXES) this.tellBounce(axis, before[axis], motions[axis]);
    if (!motions.x && !motions.y) this.stopMomentumAnimation();
  }

  private tellBounce(axis: Axis, before?: Motion, after?: Motion): void {
    if (before?.kind === 'bounce' && !after) this.fireEvent('bounceend', this, { axis });
    if (before?.kind !== 'bounce' && after?.kind === 'bounce')
      this.fireEvent('bouncestart', this, bouncingData(axis, after));
  }

  /** Ends a glide or a bounce at once, and with it the scrolling. */
  stopMomentumAnimation(): void {
    if (!this.isMomentumAnimating) return;
    this.halt();
    this.draw();
    this.fireEvent('momentumanimationend');
    this.fireScrollEndEvent();
  }

  // --------------------------------------------------------------------------------------------- start and end

  private startScroll(): void {
    if (this.isScrolling) return;
    this.isScrolling = true;
    this.fireEvent('scrollstart', this, this.getOffset());
  }

  fireScrollEndEvent(): void {
    if (!this.isScrolling) return;
    this.stepsEnd.cancel();
    this.isScrolling = false;
    this.snapToBoundary(true);
    this.fireEvent('scrollend', this, this.getOffset());
  }

  enable(): void {
    this.disabled = false;
  }

  disable(): void {
    this.disabled = true;
    this.endDrag(true);
  }

  // --------------------------------------------------------------------------------------------------- drawing

  private run(movement: Movement): void {
    this.movement = movement;
    this.requestFrame();
  }

  private halt(): void {
    this.movement = undefined;
    this.isMomentumAnimating = false;
  }

  private requestFrame(): void {
    this.frame ||= requestAnimationFrame(this.onFrame);
  }

  private onFrame = (time: number): void => {
    this.frame = 0;
    this.movement?.step(time);
    this.draw();
    if (this.movement) this.requestFrame();
  };

  private draw(): void {
    const { offset, drawn } = this;
    if (offset.x === drawn.x && offset.y === drawn.y) return;
    this.drawn = offset;
    this.place(offset);
    this.fireEvent('scroll', this, this.getOffset());
  }

  /** Shows the content at an offset, on whole pixels of the screen so that text stays sharp. */
  protected place({ x, y }: Offset): void {
    const round = (value: number): number => Math.round(value * devicePixelRatio) / devicePixelRatio;
    this.el.style.transform = `translate3d(${round(x)}px, ${round(y)}px, 0)`;
  }

  /** Where a node stands in the content, and whether it can be seen at a scroll position: the present one, or `y`. */
  getNodeInfo(node: Element, y = 0): NodeInfo {
    this.updateBoundary();
    const top = y || -this.offset.y;
    const bottom = top + this.container.clientHeight;
    const box = node.getBoundingClientRect();
    const offsetStart = box.top - this.el.getBoundingClientRect().top;
    const offsetEnd = offsetStart + box.height;
    const isOnScreenVisible = offsetEnd > top && offsetStart < bottom;
    return {
      isOnScreenVisible,
      isFullyOnScreenVisible: isOnScreenVisible && offsetStart >= top && offsetEnd <= bottom,
      offsetStart,
      offsetEnd,
    };
  }

  override destroy(): void {
    cancelAnimationFrame(this.frame);
    this.stepsEnd.cancel();
    this.halt();
    super.destroy();
  }
}

function animationTime(animate: boolean | number): number {
  if (!animate || matchMedia('(prefers-reduced-motion: reduce)').matches) return 0;
  return animate === true ? ANIMATION_TIME : animate;
}

function add(first: Offset, second: Offset): Offset {
  return { x: first.x + second.x, y: first.y + second.y };
}

function bouncingData(axis: Axis, { startOffset, startTime, startVelocity }: Motion): BouncingData {
  return { axis, offset: startOffset, time: startTime, velocity: startVelocity };
}
