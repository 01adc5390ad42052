import type { Carousel } from '../../toolkit/carousel.ts';
import { WheelTurns } from '../../toolkit/wheel-turns.ts';

/** The mouse wheel goes on by a card, or back. */
export function turnByWheel(carousel: Carousel): void {
  const turns = new WheelTurns();
  carousel.listen(carousel.body, 'wheel', (event) => {
    const way = turns.read(event);
    if (way > 0) carousel.next();
    else if (way < 0) carousel.prev();
  });
}
