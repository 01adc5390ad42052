import type { GestureEvent } from '../base/gestures.ts';
import type { PanelLifecycle } from '../base/panel-lifecycle.ts';
import { isDesktopMode } from '../core/platform.ts';
import type { AppContainer } from './app-container.ts';

/** The part of the width, from the left edge, in which the gesture begins. */
const STRIP = 0.1;
/** A finger that is lifted beyond this place has taken the screen away. */
const CLOSING_POSITION = 100;
const SNAP_TIME = 150;
/** The longest way, and the space that a narrow page keeps beside it. */
const LONGEST_WAY = 300;
const FREE_SPACE = 50;

/** Draws a detail screen away: with a finger that comes from the left edge of its body. */
export class DragBack {
  enabled = false;
  /** Where on the page the drag began. */
  private start?: number;

  constructor(
    private readonly details: AppContainer,
    /** Is told how far the details have been moved already. */
    private readonly close: (from: number) => void,
  ) {
    // Before anything inside the screen that can be dragged, too.
    const listen = (name: 'dragstart' | 'drag' | 'dragend' | 'swipe', fn: (event: GestureEvent) => void): void =>
      details.listen(details.el, name, fn, { capture: true });
    listen('dragstart', (event) => this.onStart(event));
    listen('drag', (event) => this.onDrag(event));
    listen('dragend', (event) => this.onEnd(event));
    listen('swipe', (event) => this.isOnStrip(event) && event.stopPropagation());
  }

  private isOnStrip({ startX, target }: GestureEvent): boolean {
    const { details } = this;
    const screen = details.getActiveItem() as PanelLifecycle | undefined;
    const isInBody = target instanceof Node && screen?.getBody().contains(target);
    return this.enabled && !isDesktopMode() && Boolean(isInBody) && startX <= details.el.offsetWidth * STRIP;
  }

  private onStart(event: GestureEvent): void {
    if (event.deltaX <= Math.abs(event.deltaY) || this.details.isMoving || !this.isOnStrip(event)) return;
    event.preventDefault();
    event.stopPropagation();
    this.start = event.pageX;
    this.details.addCls('isDragged');
  }

  private onDrag(event: GestureEvent): void {
    if (this.start === undefined) return;
    event.stopPropagation();
    const way = event.pageX - this.start;
    const longest = Math.min(LONGEST_WAY, document.body.offsetWidth - FREE_SPACE);
    if (way > longest) {
      this.release(longest, true);
      return;
    }
    const offset = Math.max(0, way);
    this.details.moveTo(offset);
    this.details.el.style.setProperty('--drag-shade', String(1 - 0.8 * (offset / longest)));
  }

  private onEnd(event: GestureEvent): void {
    if (this.start === undefined) return;
    event.stopPropagation();
    this.release(Math.max(0, event.pageX - this.start), !event.cancelled && event.pageX > CLOSING_POSITION);
  }

  private release(offset: number, closes: boolean): void {
    this.stop();
    if (closes) this.close(offset);
    else this.details.slide(offset, 0, SNAP_TIME);
  }

  /** The details go by other means. */
  stop(): void {
    this.start = undefined;
    this.details.removeCls('isDragged');
  }
}
