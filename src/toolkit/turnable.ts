import { Scroller, type ScrollerConfig } from '../base/scroller.ts';

/**
 * A scroller that rests on whole steps, like the wheel of a picker. Its content stands still: whoever owns it draws
 * what is seen, at every "scroll".
 */
export class Turnable extends Scroller {
  /** Pixels of a step; 0 lets it rest anywhere. */
  private snap = 0;
  private steps = 0;
  private readonly snapDuration: number;

  constructor(el: HTMLElement, { snapDuration = 200, ...config }: ScrollerConfig & { snapDuration?: number } = {}) {
    super(el, config);
    this.snapDuration = snapDuration;
  }

  /** Tells how many steps there are, and how long each one is. */
  setSnap(snap: number, steps = this.steps): void {
    this.snap = snap;
    this.steps = steps;
    this.updateBoundary();
  }

  protected override measure(): void {
    this.setBoundary({ left: 0, right: 0, top: -this.snap * Math.max(0, this.steps - 1), bottom: 0 });
  }

  protected override place(): void {}

  /** Turns to an offset, which is no movement of the user's: it has neither start nor end. */
  turnTo(y: number, animate: boolean): void {
    this.onDragStart();
    this.settle({ x: 0, y }, animate);
  }

  /** Listeners hear the end before the last bit of the way to the nearest step. */
  override fireScrollEndEvent(): void {
    const wasScrolling = this.isScrolling;
    super.fireScrollEndEvent();
    if (wasScrolling) this.snapToSlot();
  }

  snapToSlot(): void {
    const y = this.snap ? Math.round(this.offset.y / this.snap) * this.snap : this.offset.y;
    if (y !== this.offset.y) this.settle({ x: 0, y }, this.snapDuration);
  }
}
