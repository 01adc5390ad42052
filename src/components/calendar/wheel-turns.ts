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
  read({ deltaY, deltaMode, timeStamp }: WheelEvent): -1 | 0 | 1 {
    const isNotch = deltaMode !== WheelEvent.DOM_DELTA_PIXEL || Math.abs(deltaY) >= SMALLEST_NOTCH;
    const pause = timeStamp - this.last;
    this.last = timeStamp;
    if (deltaY === 0 || pause < (isNotch ? NOTCH_PAUSE : GLIDE_PAUSE)) return 0;
    return deltaY > 0 ? 1 : -1;
  }
}
