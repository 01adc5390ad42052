import { type Axis, advance, type Motion, type Offset, type Physics, type Range, release } from './scroll-physics.ts';

/** What moves content by itself, frame by frame. */
export interface Movement {
  /** Where it ends, if that is known. */
  readonly target?: Offset;
  readonly isOver: boolean;
  /** The offset that the content has at a time. */
  step(time: number, offset: Offset): Offset;
  /** The content was put elsewhere, and the movement goes on from there. */
  shift(by: Offset): void;
}

const AXES = ['x', 'y'] as const;

function addOffsets(first: Offset, second: Offset): Offset {
  return { x: first.x + second.x, y: first.y + second.y };
}

/** Goes to a known offset within a given time, ever more slowly. */
export class ScrollAnimation implements Movement {
  isOver = false;
  private readonly start = performance.now();

  constructor(
    private from: Offset,
    public target: Offset,
    private readonly duration: number,
  ) {}

  step(time: number): Offset {
    const { from, target } = this;
    const left = (1 - Math.min(1, Math.max(0, (time - this.start) / this.duration))) ** 3;
    this.isOver = left === 0;
    return { x: target.x - (target.x - from.x) * left, y: target.y - (target.y - from.y) * left };
  }

  shift(by: Offset): void {
    this.from = addOffsets(this.from, by);
    this.target = addOffsets(this.target, by);
  }
}

/** What a glide or a bounce goes by. */
export interface Surroundings {
  readonly physics: Physics;
  readonly bounces: Readonly<Record<Axis, boolean>>;
  getRange(axis: Axis): Range;
  /** An axis begins to bounce, or has stopped it. */
  onBounce(axis: Axis, bounce?: Motion): void;
}

/** Content that was let go: each axis glides on, springs back, or stands still. */
export class Momentum implements Movement {
  private motions: Partial<Record<Axis, Motion>> = {};

  constructor(
    private readonly surroundings: Surroundings,
    offset: Offset,
    velocity: Offset,
  ) {
    const { bounces, physics } = surroundings;
    const time = performance.now();
    for (const axis of AXES) {
      const range = surroundings.getRange(axis);
      this.setMotion(axis, release(offset[axis], velocity[axis], time, range, bounces[axis], physics));
    }
  }

  get isOver(): boolean {
    return !this.motions.x && !this.motions.y;
  }

  step(time: number, offset: Offset): Offset {
    const { bounces, physics } = this.surroundings;
    const moved = { ...offset };
    for (const axis of AXES) {
      const motion = this.motions[axis];
      if (!motion) continue;
      const step = advance(motion, time, this.surroundings.getRange(axis), bounces[axis], physics);
      moved[axis] = step.offset ?? offset[axis];
      this.setMotion(axis, step.motion);
    }
    return moved;
  }

  private setMotion(axis: Axis, motion: Motion | undefined): void {
    const wasBouncing = this.motions[axis]?.kind === 'bounce';
    this.motions[axis] = motion;
    if (wasBouncing !== (motion?.kind === 'bounce')) this.surroundings.onBounce(axis, motion);
  }

  shift(by: Offset): void {
    for (const axis of AXES) if (this.motions[axis]) this.motions[axis].startOffset += by[axis];
  }
}
