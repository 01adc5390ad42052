import { isMotionReduced } from './animation.ts';
import { pageBox } from './dom.ts';

export interface Count {
  from: number;
  to: number;
  /** Milliseconds for the whole way. */
  duration: number;
  /** Milliseconds between two values. */
  frame?: number;
  onFrame(value: number): void;
}

/** Circles around one centre, from the inside out. The colour goes over into the next one's within the distance. */
export interface Circle {
  color: string;
  distanceToNextCircle: number;
}

export type TimingFunction = 'linear' | 'easeOut' | 'easeOutBounce';

interface Move {
  /** What the spotlight is cut out of; by default the element of the last call. */
  mask?: HTMLElement;
  duration?: number;
  timeingFn?: TimingFunction;
}

/** Places are those of the page. */
export interface GradientMove extends Move {
  toX: number;
  toY: number;
  toSize: number;
  circles: Circle[];
}

export interface RectangleMove extends Move {
  toLeft: number;
  toTop: number;
  toWidth: number;
  toHeight: number;
}

const FRAME = 50;
const MOVE_DURATION = 500;

const TIMING: Record<TimingFunction, (share: number) => number> = {
  linear: (share) => share,
  easeOut: (share) => 1 - (1 - share) ** 3,
  easeOutBounce(share) {
    const hop = (middle: number, height: number): number => 7.5625 * (share - middle / 2.75) ** 2 + height;
    if (share < 1 / 2.75) return hop(0, 0);
    if (share < 2 / 2.75) return hop(1.5, 0.75);
    return share < 2.5 / 2.75 ? hop(2.25, 0.9375) : hop(2.625, 0.984375);
  },
};

/** Moves what styles can't: a number that is counted up, and a spotlight that wanders from place to place. */
export class Animation {
  mask?: HTMLElement;
  private counting?: Count & { start: number };
  private timer?: ReturnType<typeof setTimeout>;
  private frame = 0;
  /** Where the spotlights stand: the next move begins there. */
  private circle?: number[];
  private rectangle?: number[];

  constructor(mask?: HTMLElement) {
    this.mask = mask;
  }

  /** Reports values from one number to another, the last one exactly. */
  count(options: Count): void {
    this.counting = { ...options, start: performance.now() };
    this.countOn();
  }

  /** Goes on to another number from the one that is reached now. */
  retarget({ to, duration }: { to: number; duration: number }): void {
    const { counting } = this;
    if (counting) this.count({ ...counting, from: reachedBy(counting), to, duration });
  }

  private countOn(): void {
    clearTimeout(this.timer);
    const { counting } = this;
    if (!counting) return;
    const { frame = FRAME, duration, start, to } = counting;
    const left = start + duration - performance.now();
    if (left > 0) this.timer = setTimeout(() => this.countOn(), Math.min(frame, left));
    counting.onFrame(left > 0 ? reachedBy(counting) : to);
  }

  /** Ends counting and moving where they are. */
  stop(): void {
    clearTimeout(this.timer);
    this.counting = undefined;
    cancelAnimationFrame(this.frame);
  }

  /** Moves a round spotlight. The first one closes in from beyond the edges of the mask. */
  moveGradient({ toX, toY, toSize, circles, ...move }: GradientMove): void {
    const mask = this.takeMask(move);
    if (!mask) return;
    findHole(mask)?.remove();
    const { left, top, width, height } = pageBox(mask);
    const target = [toX, toY, toSize];
    this.move(this.circle ?? [toX, toY, Math.hypot(width, height)], target, move, (place) => {
      this.circle = place;
      const [x = 0, y = 0, size = 0] = place;
      mask.style.background = paintCircles(circles, x - left, y - top, size);
    });
  }

  /** Moves a rectangular spotlight. */
  moveRectangle({ toLeft, toTop, toWidth, toHeight, ...move }: RectangleMove): void {
    const mask = this.takeMask(move);
    if (!mask) return;
    const box = pageBox(mask);
    const { style } = findHole(mask) ?? addHole(mask);
    // The shadow of the hole covers the rest.
    mask.style.background = 'none';
    const start = this.rectangle ?? [box.left, box.top, box.width, box.height];
    this.move(start, [toLeft, toTop, toWidth, toHeight], move, (place) => {
      this.rectangle = place;
      const [left = 0, top = 0, width = 0, height = 0] = place;
      style.left = `${left - box.left}px`;
      style.top = `${top - box.top}px`;
      style.width = `${width}px`;
      style.height = `${height}px`;
    });
  }

  /** Nothing is lit up any more. */
  closeSpotlight(mask: HTMLElement): void {
    cancelAnimationFrame(this.frame);
    findHole(mask)?.remove();
    mask.style.background = '';
    this.circle = undefined;
    this.rectangle = undefined;
  }

  private takeMask({ mask }: Move): HTMLElement | undefined {
    this.mask = mask ?? this.mask;
    return this.mask;
  }

  private move(from: number[], to: number[], move: Move, paint: (place: number[]) => void): void {
    cancelAnimationFrame(this.frame);
    const { duration = MOVE_DURATION, timeingFn = 'easeOut' } = move;
    const isStill = isMotionReduced();
    const start = performance.now();
    const step = (): void => {
      const share = isStill ? 1 : Math.min(1, (performance.now() - start) / duration);
      const way = TIMING[timeingFn](share);
      paint(share < 1 ? from.map((value, index) => value + ((to[index] ?? value) - value) * way) : to);
      if (share < 1) this.frame = requestAnimationFrame(step);
    };
    step();
  }
}

function findHole(mask: HTMLElement): HTMLElement | null {
  return mask.querySelector<HTMLElement>(':scope > .spotlight');
}

function addHole(mask: HTMLElement): HTMLElement {
  const hole = document.createElement('div');
  hole.className = 'spotlight';
  mask.append(hole);
  return hole;
}

function reachedBy({ from, to, duration, start }: Count & { start: number }): number {
  const share = duration > 0 ? Math.min(1, (performance.now() - start) / duration) : 1;
  return from + (to - from) * share;
}

/** A circle that has closed leaves nothing open, however soft its edge is. */
function paintCircles(circles: Circle[], x: number, y: number, size: number): string {
  let radius = size;
  const stops = circles.map(({ color, distanceToNextCircle }) => {
    const stop = `${color} ${radius}px`;
    radius += Math.min(distanceToNextCircle, size);
    return stop;
  });
  return `radial-gradient(circle at ${x}px ${y}px, ${stops.join(', ')})`;
}
