export type Axis = 'x' | 'y';

export interface Offset {
  x: number;
  y: number;
}

/** The offsets that an axis may rest at. */
export interface Range {
  min: number;
  max: number;
}

/** How content moves by itself. Speeds are in pixels per `acceleration` milliseconds. */
export interface Physics {
  acceleration: number;
  friction: number;
  springTension: number;
  /** An axis that is released no faster than this stays where it is. */
  minVelocityForAnimation: number;
}

/**
 * A movement of one axis, as a function of the time alone: a late frame shows the content where it would have been
 * anyway. A glide runs out; a bounce leaves `startOffset`, the edge of the range, and comes back to it.
 */
export interface Motion {
  kind: 'glide' | 'bounce';
  startOffset: number;
  startVelocity: number;
  startTime: number;
}

/** Shorter flicks count as this long, so that a hasty finger doesn't hurl the content away. */
const SHORTEST_DRAG = 40;

export function nearest(offset: number, { min, max }: Range): number {
  return Math.min(max, Math.max(min, offset));
}

/** Where the content stands that a finger pulls beyond the range: it follows by a part of the way only. */
export function restrict(offset: number, range: Range, factor: number): number {
  const edge = nearest(offset, range);
  return edge + (offset - edge) * factor;
}

/** The last part of a drag, in milliseconds, tells how fast the finger was. */
const MEASURED = 100;

/** Measures how fast a finger lets go of the content; one that has rested before gives it no speed. */
export class DragMeter {
  private samples: { offset: Offset; time: number }[] = [];

  begin(offset: Offset, time: number): void {
    this.samples = [{ offset, time }];
  }

  move(offset: Offset, time: number): void {
    this.samples.push({ offset, time });
    while (this.samples[1] && time - this.samples[1].time >= MEASURED) this.samples.shift();
  }

  /** The content was put elsewhere, which is no speed. */
  shift(by: Offset): void {
    this.samples = this.samples.map(({ offset, time }) => ({
      offset: { x: offset.x + by.x, y: offset.y + by.y },
      time,
    }));
  }

  getVelocity(time: number, { acceleration }: Physics): Offset {
    const first = this.samples[0];
    const last = this.samples.at(-1);
    if (!first || !last || time - last.time > MEASURED) return { x: 0, y: 0 };
    const units = Math.max(SHORTEST_DRAG, time - first.time) / acceleration;
    return { x: (last.offset.x - first.offset.x) / units, y: (last.offset.y - first.offset.y) / units };
  }
}

/** What an axis does when it is let go, if anything. Beyond its range it springs back, however fast it was. */
export function release(
  offset: number,
  velocity: number,
  time: number,
  range: Range,
  bounces: boolean,
  physics: Physics,
): Motion | undefined {
  const edge = nearest(offset, range);
  if (bounces && offset !== edge) return springBack(offset, edge, time, physics);
  if (Math.abs(velocity) <= physics.minVelocityForAnimation) return undefined;
  return { kind: 'glide', startOffset: offset, startVelocity: velocity, startTime: time };
}

/** The bounce that is at its furthest point at this moment, and that point is `offset`. */
function springBack(offset: number, edge: number, time: number, { acceleration, springTension }: Physics): Motion {
  return {
    kind: 'bounce',
    startOffset: edge,
    startVelocity: (offset - edge) * springTension * Math.E,
    startTime: time - acceleration / springTension,
  };
}

/**
 * Where the axis is at a moment, and the movement that goes on from there, if one does. Without an offset it stays
 * where it was.
 */
export function advance(
  motion: Motion,
  time: number,
  range: Range,
  bounces: boolean,
  physics: Physics,
): { offset?: number; motion?: Motion } {
  if (motion.kind === 'bounce') {
    const offset = bounceOffset(motion, time, physics);
    const isReturning = time - motion.startTime > physics.acceleration / physics.springTension;
    const isBack = isReturning && Math.abs(offset - motion.startOffset) <= 1;
    return isBack ? { offset: motion.startOffset } : { offset, motion };
  }
  const { offset, velocity } = glide(motion, time, physics);
  const edge = nearest(offset, range);
  if (offset !== edge) {
    if (!bounces) return { offset: edge };
    const bounce = bounceFrom(edge, motion, physics);
    return { offset: bounceOffset(bounce, time, physics), motion: bounce };
  }
  return Math.abs(velocity) > 1 ? { offset, motion } : {};
}

/** Friction takes the same part of the speed in every unit of time. */
function deceleration({ friction }: Physics): number {
  return Math.log(1 - friction / 10);
}

function glide(motion: Motion, time: number, physics: Physics): { offset: number; velocity: number } {
  const theta = deceleration(physics);
  // The first frame may carry an earlier time than the release that it shows.
  const left = Math.exp((theta * Math.max(0, time - motion.startTime)) / physics.acceleration);
  return {
    offset: motion.startOffset - (motion.startVelocity * (1 - left)) / theta,
    velocity: motion.startVelocity * left,
  };
}

/** The bounce that a glide turns into at the edge, from the moment and with the speed that it got there with. */
function bounceFrom(edge: number, motion: Motion, physics: Physics): Motion {
  const theta = deceleration(physics);
  const left = Math.min(1, 1 + (theta * (edge - motion.startOffset)) / motion.startVelocity);
  return {
    kind: 'bounce',
    startOffset: edge,
    startVelocity: motion.startVelocity * left,
    startTime: motion.startTime + (Math.log(left) / theta) * physics.acceleration,
  };
}

function bounceOffset(motion: Motion, time: number, { acceleration, springTension }: Physics): number {
  const units = (time - motion.startTime) / acceleration;
  return motion.startOffset + motion.startVelocity * units * Math.exp(-springTension * units);
}
