import { isMotionReduced } from './animation.ts';
import { DelayedTask } from './delayed-task.ts';
import { type Direction, type OffsetBoundary, ScrollArea } from './scroll-area.ts';
import { Momentum, type Movement, ScrollAnimation } from './scroll-movement.ts';
import { type Axis, DragMeter, type Motion, type Offset, type Physics, restrict } from './scroll-physics.ts';

export interface ScrollerConfig extends Partial<Physics> {
  direction?: Direction;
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

const PHYSICS: Physics = { acceleration: 20, friction: 0.5, springTension: 0.3, minVelocityForAnimation: 1 };
const ANIMATION_TIME = 250;
/** The wheel and the keys move in steps: a pause as long as this ends the movement. */
const STEP_PAUSE = 1200;

/**
 * Moves an element within its parent, with momentum and bounce. The content is drawn once a frame; its offset can be
 * read at any time. What a person moves it with stands in `scroll-input.ts`.
 */
export class Scroller extends ScrollArea {
  declare readonly Events: ScrollerEvents;
  isScrolling = false;
  isDragging = false;
  /** While it is set, no drag moves the content. */
  disabled = false;

  readonly physics: Physics;
  readonly bounces: { x: boolean; y: boolean };
  private readonly momentum: boolean;
  private readonly restrictFactor: number;
  private readonly meter = new DragMeter();
  /** Where the finger would have the content, before the edges hold it back. */
  private pulled: Offset = this.offset;
  /** What moves the content by itself, frame by frame. */
  private movement?: Movement;
  private frame = 0;
  private readonly stepsEnd = new DelayedTask(() => this.fireScrollEndEvent());

  constructor(el: HTMLElement, config: ScrollerConfig = {}) {
    const { direction = 'vertical', momentum = true, bounces = true, outOfBoundRestrictFactor = 0.5 } = config;
    super(el, direction);
    this.momentum = momentum;
    this.bounces = typeof bounces === 'boolean' ? { x: bounces, y: bounces } : bounces;
    this.restrictFactor = outOfBoundRestrictFactor;
    this.physics = { ...PHYSICS, ...config };
  }

  get isMomentumAnimating(): boolean {
    return this.movement instanceof Momentum;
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
    this.stopMomentumAnimation();
    const from = this.movement?.target ?? this.offset;
    this.startScroll();
    this.stepsEnd.delay(STEP_PAUSE);
    this.moveTo(this.nearestOffset({ x: from.x - x, y: from.y - y }), duration);
  }

  /** Whether a step would move anything; while steps follow one another, those beyond the end belong here too. */
  canStep({ x, y }: Offset): boolean {
    const from = this.movement?.target ?? this.offset;
    const to = this.nearestOffset({ x: from.x - x, y: from.y - y });
    return this.stepsEnd.pending || to.x !== from.x || to.y !== from.y;
  }

  private moveTo(to: Offset, animate: boolean | number): void {
    const duration = animationTime(animate);
    if (duration === 0 || this.isDragging) {
      this.movement = undefined;
      this.put(to);
    } else {
      this.startScroll();
      this.run(new ScrollAnimation(this.offset, to, duration));
    }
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

  protected override put(offset: Offset): void {
    super.put(offset);
    this.pulled = this.getPulled();
  }

  /** Also brings content that has become too short back into view. */
  override updateBoundary(animate: boolean | number = false): void {
    super.updateBoundary();
    if (!this.isDragging && !this.movement) this.snapToBoundary(animate);
  }

  protected override setBoundary(boundary: OffsetBoundary): void {
    super.setBoundary(boundary);
    this.pulled = this.getPulled();
  }

  snapToBoundary(animate: boolean | number = false): void {
    const to = this.nearestOffset(this.offset);
    if (to.x !== this.offset.x || to.y !== this.offset.y) this.settle(to, animate);
  }

  /** The last bit of a movement that has ended for everybody else. */
  protected settle(to: Offset, animate: boolean | number): void {
    const duration = animationTime(animate);
    if (duration > 0) this.run(new ScrollAnimation(this.offset, to, duration));
    else this.put(to);
  }

  // --------------------------------------------------------------------------------------------------- the finger

  /** A finger on content that scrolls holds it where it is. Answers whether it did. */
  hold(): boolean {
    if (!this.isScrolling || !this.movement) return false;
    this.onDragStart();
    return true;
  }

  /** Stops the content, as a drag does. */
  onDragStart(): void {
    if (!this.movement && !this.stepsEnd.pending) return;
    this.stepsEnd.cancel();
    this.endMovement();
  }

  startDrag(): void {
    this.onDragStart();
    this.isDragging = true;
    this.meter.begin(this.offset, performance.now());
    this.pulled = this.getPulled();
    this.startScroll();
  }

  /** Content beyond its range lags behind the finger, so the finger is further away. */
  private getPulled(): Offset {
    return this.mapOffset(this.offset, (value, axis) =>
      this.bounces[axis] ? restrict(value, this.getRange(axis), 1 / this.restrictFactor) : value,
    );
  }

  private mapOffset({ x, y }: Offset, map: (value: number, axis: Axis) => number): Offset {
    return { x: map(x, 'x'), y: map(y, 'y') };
  }

  drag(stepX: number, stepY: number): void {
    if (!this.isDragging) return;
    const { x, y } = this.pulled;
    this.pulled = { x: this.horizontal ? x + stepX : x, y: this.vertical ? y + stepY : y };
    this.offset = this.mapOffset(this.pulled, (value, axis) =>
      restrict(value, this.getRange(axis), this.bounces[axis] ? this.restrictFactor : 0),
    );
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

  enable(): void {
    this.disabled = false;
  }

  disable(): void {
    this.disabled = true;
    this.endDrag(true);
  }

  // --------------------------------------------------------------------------------------------------- movements

  /** Lets go of the content. Answers whether it moves on by itself. */
  private startMomentumAnimation(glides: boolean): boolean {
    this.fireEvent('beforemomentumanimationstart');
    const velocity = this.momentum && glides ? this.meter.getVelocity(performance.now(), this.physics) : { x: 0, y: 0 };
    const momentum = new Momentum(this, this.offset, velocity);
    if (momentum.isOver) return false;
    this.fireEvent('momentumanimationstart');
    this.run(momentum);
    return true;
  }

  /** Ends a glide or a bounce at once, and with it the scrolling. */
  stopMomentumAnimation(): void {
    if (this.isMomentumAnimating) this.endMovement();
  }

  onBounce(axis: Axis, bounce?: Motion): void {
    if (!bounce) {
      this.fireEvent('bounceend', this, { axis });
      return;
    }
    const { startOffset: offset, startTime: time, startVelocity: velocity } = bounce;
    this.fireEvent('bouncestart', this, { axis, offset, time, velocity });
  }

  private run(movement: Movement): void {
    this.movement = movement;
    this.requestFrame();
  }

  private requestFrame(): void {
    this.frame ||= requestAnimationFrame(this.onFrame);
  }

  private onFrame = (time: number): void => {
    this.frame = 0;
    const { movement } = this;
    const offset = movement?.step(time, this.offset);
    // Whoever hears of a bounce or of the new position may stop the movement, or begin another one.
    if (offset && this.movement === movement) this.offset = offset;
    this.draw();
    if (movement?.isOver && this.movement === movement) this.endMovement();
    if (this.movement) this.requestFrame();
  };

  private endMovement(): void {
    const wasMomentum = this.isMomentumAnimating;
    this.movement = undefined;
    this.draw();
    if (wasMomentum) this.fireEvent('momentumanimationend');
    if (!this.stepsEnd.pending) this.fireScrollEndEvent();
  }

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

  override destroy(): void {
    cancelAnimationFrame(this.frame);
    this.stepsEnd.cancel();
    this.movement = undefined;
    super.destroy();
  }
}

function animationTime(animate: boolean | number): number {
  if (!animate || isMotionReduced()) return 0;
  return animate === true ? ANIMATION_TIME : animate;
}
