/** What a caller asks of a transition. */
export interface Anim {
  /** The name of a transition: "slide", "fade", "pop", ... */
  type: string;
  direction?: 'left' | 'right' | 'up' | 'down';
  duration?: number;
  delay?: number;
  easing?: string;
  /** The leaving element stays in place and is covered by the entering one. */
  cover?: boolean;
  /** The entering element is in place already and is revealed by the leaving one. */
  reveal?: boolean;
  /** Runs once, when the transition has ended. */
  after?: () => void;
  /** Settings for the entering and for the leaving side of a card switch alone. */
  incoming?: Partial<Anim>;
  outgoing?: Partial<Anim>;
  zIndex?: number;
  /** Where a "shift" starts and ends, in pixels from the element's place. */
  shift?: [from: number, to: number];
}

/** How a screen comes over the one that it was opened from. */
export const slideLeft: Anim = { type: 'slide', direction: 'left' };
/** How it goes again. */
export const slideRight: Anim = { type: 'slide', direction: 'right' };

export interface AnimRun extends Anim {
  /** The element leaves. */
  out: boolean;
}

export type Styles = Partial<Record<keyof CSSStyleDeclaration, string | number>>;

export interface Transition {
  defaults?: Partial<Anim>;
  /** Reads the run's options and the element, and answers where it starts and ends. */
  prepare(el: HTMLElement, run: AnimRun): { from: Styles; to: Styles; held?: Styles } | undefined;
}

export interface RunningAnimation {
  readonly done: Promise<void>;
  /** Jumps to the end, with everything that belongs to it. */
  finish(): void;
}

const DEFAULT_DURATION = 250;
const EASE = 'cubic-bezier(0.2, 0, 0, 1)';
const transitions = new Map<string, Transition>();
const running = new Map<HTMLElement, RunningAnimation>();

export function defineTransition(name: string, transition: Transition): void {
  transitions.set(name, transition);
}

export function runningAnimation(el: HTMLElement): RunningAnimation | undefined {
  return running.get(el);
}

export function isMotionReduced(): boolean {
  return matchMedia('(prefers-reduced-motion: reduce)').matches;
}

/**
 * Moves an element in or out. An element runs one transition at a time: a running one is finished first. An element
 * that has moved out without an `after` that hides it stays out until `finish` is called.
 */
export function animate(el: HTMLElement, anim: Anim | string, out = false): RunningAnimation {
  running.get(el)?.finish();
  const asked = typeof anim === 'string' ? { type: anim } : anim;
  const transition = transitions.get(asked.type);
  const run: AnimRun = { ...transition?.defaults, ...asked, ...(out ? asked.outgoing : asked.incoming), out };
  const duration = isMotionReduced() ? 1 : (run.duration ?? DEFAULT_DURATION);
  const delay = isMotionReduced() ? 0 : (run.delay ?? 0);

  let resolve = (): void => {};
  const done = new Promise<void>((fn) => {
    resolve = fn;
  });
  const steps = transition?.prepare(el, run);
  const held = { ...steps?.held, ...(run.zIndex === undefined ? {} : { zIndex: run.zIndex }) };
  const before = holdStyles(el, held);
  const player = steps
    ? el.animate([steps.from as Keyframe, steps.to as Keyframe], {
        duration,
        delay,
        easing: run.easing ?? EASE,
        fill: 'both',
      })
    : undefined;
  let ended = false;
  const finish = (): void => {
    if (ended) return;
    ended = true;
    clearTimeout(timer);
    running.delete(el);
    player?.cancel();
    holdStyles(el, before);
    run.after?.();
    resolve();
  };
  // What has left stays away while the other side of a card switch still moves: whoever started that finishes both.
  const end = out && !run.after ? resolve : finish;
  // A hidden tab and a removed element report no end, so a timer does it as well.
  const timer = setTimeout(
    () => {
      player?.finish();
      end();
    },
    duration + delay + 50,
  );
  if (player) player.onfinish = end;
  const animation = { done, finish };
  running.set(el, animation);
  return animation;
}

function holdStyles(el: HTMLElement, styles: Styles): Styles {
  const style = el.style as unknown as Record<string, string>;
  const before: Record<string, string> = {};
  for (const [name, value] of Object.entries(styles)) {
    before[name] = style[name] ?? '';
    style[name] = String(value);
  }
  return before as Styles;
}

/** Offsets of a slide: from where to where an element moves by this distance, beginning where it stands. */
export function slideOffsets(
  run: AnimRun,
  width: number,
  height: number,
  [x, y]: [x: number, y: number] = [0, 0],
): { from: [number, number]; to: [number, number] } {
  const sign = run.direction === 'right' || run.direction === 'down' ? -1 : 1;
  const isVertical = run.direction === 'up' || run.direction === 'down';
  if (run.out) {
    const to: [number, number] = isVertical ? [0, -sign * height] : [-sign * width, 0];
    return { from: [sign * x, sign * y], to: run.cover ? [0, 0] : to };
  }
  const from: [number, number] = isVertical ? [sign * x, sign * height] : [sign * width, sign * y];
  return { from: run.reveal ? [0, 0] : from, to: [0, 0] };
}

export function translate([x, y]: [number, number]): string {
  return `translate3d(${x}px, ${y}px, 0)`;
}

defineTransition('slide', {
  defaults: { direction: 'left' },
  prepare(el, run) {
    const { from, to } = slideOffsets(run, el.offsetWidth, el.offsetHeight);
    return { from: { transform: translate(from) }, to: { transform: translate(to) } };
  },
});

/** Moves an element sideways and leaves it there. */
defineTransition('shift', {
  prepare(el, { shift = [0, 0] }) {
    const [from, to] = shift;
    el.style.transform = to ? translate([to, 0]) : '';
    return { from: { transform: translate([from, 0]) }, to: { transform: translate([to, 0]) } };
  },
});

defineTransition('fade', {
  prepare: (_el, { out }) => ({ from: { opacity: out ? 1 : 0 }, to: { opacity: out ? 0 : 1 } }),
});

defineTransition('pop', {
  prepare(_el, { out }) {
    const small = { transform: 'scale(0.8)', opacity: 0 };
    const full = { transform: 'scale(1)', opacity: 1 };
    return out ? { from: full, to: small } : { from: small, to: full };
  },
});

/** Two faces of a cube that turns about its upright axis. */
defineTransition('cube', {
  defaults: { direction: 'left' },
  prepare(el, run) {
    const half = el.offsetWidth / 2;
    const face = (degrees: number) => ({
      transform: `perspective(1200px) translateZ(${-half}px) rotateY(${degrees}deg) translateZ(${half}px)`,
    });
    const turn = run.direction === 'right' ? -90 : 90;
    const held = { backfaceVisibility: 'hidden' };
    return run.out ? { from: face(0), to: face(-turn), held } : { from: face(turn), to: face(0), held };
  },
});
