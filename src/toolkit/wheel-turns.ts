import type { Carousel } from './carousel.ts';

/** Trackpads report many small distances, a mouse wheel few large ones. */
const SMALLEST_NOTCH = 50;
const NOTCH_PAUSE = 40;
const GLIDE_PAUSE = 150;

/**
 * Tells which events of a wheel mean a further step. A mouse wheel makes one at every notch. A trackpad glides on for
 * a while: what comes without a pause still belongs to the same movement.
 */
export class WheelTurns {
  private last = Number.NEGATIVE_INFINITY;

  /** 1 is on, -1 is back. */
  read({ deltaX, deltaY, deltaMode, timeStamp }: WheelEvent): -1 | 0 | 1 {
    const distance = Math.abs(deltaX) > Math.abs(deltaY) ? deltaX : deltaY;
    const isNotch = deltaMode !== WheelEvent.DOM_DELTA_PIXEL || Math.abs(distance) >= SMALLEST_NOTCH;
    const pause = timeStamp - this.last;
    this.last = timeStamp;
    if (distance === 0 || pause < (isNotch ? NOTCH_PAUSE : GLIDE_PAUSE)) return 0;
    return distance > 0 ? 1 : -1;
  }
}

/** The mouse wheel goes on by a card, or back. */
export function turnByWheel(carousel: Carousel): void {
  const turns = new WheelTurns();
  carousel.listen(carousel.body, 'wheel', (event) => {
    const way = turns.read(event);
    if (way > 0) carousel.next();
    else if (way < 0) carousel.prev();
  });
}
