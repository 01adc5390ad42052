import { type AnimRun, defineTransition, slideOffsets, translate } from './animation.ts';
import { getXY } from './dom.ts';

/** The transitions that screens, panels and pictures have besides the common ones. Import it for its effect. */

const ownSize = (el: HTMLElement): [number, number] => [el.offsetWidth, el.offsetHeight];
const pageSize = (): [number, number] => [document.body.offsetWidth, document.body.offsetHeight];

/** Screens. */
defineSlide('ux-slide', 'left', ownSize, { overflow: 'hidden' });
/** What has been dragged goes on from where it is. */
defineSlide('slideFrom', 'down', ownSize, {}, getXY);
/** Panels come in from beyond the edge of the page, however small they are. */
defineSlide('slideInOut', 'left', pageSize);

function defineSlide(
  name: string,
  direction: AnimRun['direction'],
  measure: (el: HTMLElement) => [width: number, height: number],
  held: Record<string, string> = {},
  getStart?: (el: HTMLElement) => [x: number, y: number],
): void {
  defineTransition(name, {
    defaults: { direction },
    prepare(el, run) {
      const { from, to } = slideOffsets(run, ...measure(el), getStart?.(el));
      const staysPut = run.out ? run.cover : run.reveal;
      return {
        from: { transform: translate(from), opacity: 0.99 },
        to: { transform: translate(to), opacity: 1 },
        held: { ...held, zIndex: levelOf(el) + (staysPut ? 0 : 1) },
      };
    },
  });
}

/** A picture appears from its right edge to its left one; the one below stays until it is covered. */
defineTransition('wipe', {
  defaults: { duration: 500 },
  prepare(el, { out }) {
    if (out) return { from: { opacity: 1 }, to: { opacity: 0.99 } };
    const width = el.offsetWidth;
    return {
      from: { maskPosition: '0px 0px' },
      to: { maskPosition: `${-2 * width}px 0px` },
      held: {
        zIndex: levelOf(el) + 1,
        maskImage: 'linear-gradient(to right, transparent 33%, #000 66%)',
        maskSize: `${3 * width}px ${el.offsetHeight}px`,
      },
    };
  },
});

function levelOf(el: HTMLElement): number {
  return Number.parseInt(getComputedStyle(el).zIndex, 10) || 0;
}
