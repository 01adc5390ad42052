import { now } from '../../base/clock.ts';
import type { Carousel } from '../../toolkit/carousel.ts';

/** A trackpad reports a single push many times. */
const PAUSE = 200;

/** The mouse wheel goes on by a card, or back. */
export function turnByWheel(carousel: Carousel): void {
  let latest = 0;
  carousel.listen(carousel.body, 'wheel', ({ deltaX, deltaY }) => {
    const isNewPush = now() - latest > PAUSE;
    latest = now();
    if (!isNewPush) return;
    if ((deltaY || deltaX) > 0) carousel.next();
    else carousel.prev();
  });
}
