import { Turnable } from './turnable.ts';

/** Turns a drum: it has no ends, so nothing holds it back and nothing bounces. */
export class WheelScroller extends Turnable {
  protected override measure(): void {
    this.setBoundary({ left: 0, right: 0, top: Number.NEGATIVE_INFINITY, bottom: Number.POSITIVE_INFINITY });
  }
}
