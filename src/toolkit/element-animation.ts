import { Draggable } from '../base/draggable.ts';
import type { GestureEvent } from '../base/gestures.ts';

/** An element that is dragged or moved from place to place, and that its owner can hold still. */
export class ElementAnimation extends Draggable {
  override direction: Draggable['direction'] = 'vertical';
  override threshold = 10;
  /** While it is set, no drag moves the element. */
  parentBusy = false;

  protected override onStart(event: GestureEvent): boolean {
    return !this.parentBusy && super.onStart(event);
  }

  protected override onDragEnd(event: GestureEvent): boolean {
    if (!this.parentBusy) return super.onDragEnd(event);
    this.dragging = false;
    return false;
  }
}
