import { pageBox } from './dom.ts';
import type { GestureEvent, GestureName, TapName } from './gesture-event.ts';

/** The three kinds of tap differ in how far the finger may go, and in how soon a second single tap counts. */
interface TapFamily {
  suffix: '' | 'region' | 'move';
  singleTapThreshold: number;
  /** A finger that comes back goes on with its tap. */
  returns: boolean;
  isAway(moved: number, outside: number): boolean;
}

const STRAY_THRESHOLD = 10;
const FAMILIES: TapFamily[] = [
  { suffix: '', singleTapThreshold: 200, returns: false, isAway: (moved) => moved >= STRAY_THRESHOLD },
  { suffix: 'region', singleTapThreshold: 400, returns: true, isAway: (_moved, outside) => outside >= 100 },
  { suffix: 'move', singleTapThreshold: 400, returns: false, isAway: (_moved, outside) => outside > 0 },
];
const DOUBLE_TAP_THRESHOLD = 800;
const HOLD_THRESHOLD = 1000;

const CONTROLS =
  'button, a[href], input, select, textarea, label, ' +
  ['button', 'checkbox', 'link', 'menuitem', 'menuitemradio', 'option', 'radio', 'row', 'switch', 'tab']
    .map((role) => `[role="${role}"][tabindex]`)
    .join(', ');

/** The control that an element belongs to: the finger may wander over all of it. */
export function controlOf(element: Element): Element {
  return element.closest(CONTROLS) ?? element;
}

export function isControl(element: Element): boolean {
  return element.matches(CONTROLS);
}

/** Makes an element a control that Tab reaches, and that Enter and Space press like a tap. */
export function makeTappable(el: HTMLElement, role = 'button'): void {
  if (!el.hasAttribute('role')) el.setAttribute('role', role);
  if (!el.hasAttribute('tabindex')) el.tabIndex = 0;
}

/**
 * Listens to the taps on a control. Where something scrolls, a tap ends when the finger moves on; elsewhere the
 * finger may stray as far as the given kind of tap allows.
 */
export function listenToTaps(
  el: HTMLElement,
  family: 'region' | 'move',
  handlers: Partial<Record<TapName, (event: GestureEvent) => void>>,
  signal: AbortSignal,
): void {
  const isScrolled = (): boolean => el.parentElement?.closest('.x-scroller, .x-carousel') != null;
  for (const [name, handler] of Object.entries(handlers)) {
    const listen = (event: string, scrolled: boolean): void =>
      el.addEventListener(event, (tap) => isScrolled() === scrolled && handler(tap as GestureEvent), { signal });
    listen(name, true);
    listen(name + family, false);
  }
}

type Send = (name: GestureName) => GestureEvent;

/** The taps that one touch may become. */
export class Taps {
  private running = new Map<TapFamily, 'near' | 'away'>(FAMILIES.map((family) => [family, 'near']));
  private held = new Set<TapFamily>(FAMILIES);
  private readonly control: Element;
  /** How far outside the control the touch began: what is drawn small can be touched in a larger area. */
  private readonly margin: number;
  private readonly holdTimer: ReturnType<typeof setTimeout>;
  /** Somebody has answered the hold, so that the finger's end means nothing more. */
  private isSpent = false;

  constructor(
    private readonly target: Element,
    private readonly startX: number,
    private readonly startY: number,
    private readonly send: Send,
  ) {
    this.control = controlOf(target);
    this.margin = distanceOutside(this.control, startX, startY);
    for (const { suffix } of FAMILIES) send(`tapstart${suffix}`);
    this.holdTimer = setTimeout(() => {
      const events = [...this.held].map(({ suffix }) => send(`taphold${suffix}`));
      if (!events.some((event) => event.defaultPrevented)) return;
      this.isSpent = true;
      this.cancel();
    }, HOLD_THRESHOLD);
  }

  move(pageX: number, pageY: number): void {
    if (this.running.size === 0) return;
    const moved = Math.max(Math.abs(pageX - this.startX), Math.abs(pageY - this.startY));
    const distance = distanceOutside(this.control, pageX, pageY);
    const outside = this.margin > 0 ? distance - this.margin - STRAY_THRESHOLD : distance;
    for (const [family, place] of [...this.running]) {
      if (family.isAway(moved, outside)) {
        this.held.delete(family);
        if (family.returns) this.running.set(family, 'away');
        else this.running.delete(family);
        this.send(`tapcancel${family.suffix}`);
      } else if (place === 'away') {
        this.running.set(family, 'near');
        this.send(`tapstart${family.suffix}`);
      }
    }
  }

  /** The finger is lifted. Answers whether a listener wants to keep the browser's click away. */
  end(time: number): boolean {
    clearTimeout(this.holdTimer);
    const ended = [...this.running].filter(([, place]) => place === 'near');
    this.running.clear();
    return this.isSpent || ended.map(([family]) => this.tap(family, time)).includes(true);
  }

  private tap(family: TapFamily, time: number): boolean {
    const { suffix } = family;
    const target = suffix ? this.control : this.target;
    const before = lastTaps.get(family);
    const last = before?.target === target ? before : { target, time: Number.NEGATIVE_INFINITY, singleFrom: 0 };
    lastTaps.set(family, last);

    const events = [this.send(`tap${suffix}`)];
    const isDouble = time - last.time <= DOUBLE_TAP_THRESHOLD;
    last.time = isDouble ? Number.NEGATIVE_INFINITY : time;
    if (isDouble) events.push(this.send(`doubletap${suffix}`));
    if (time >= last.singleFrom && !events.some((event) => event.stopped)) {
      last.singleFrom = time + family.singleTapThreshold;
      events.push(this.send(`singletap${suffix}`));
    }
    return events.some((event) => event.defaultPrevented);
  }

  cancel(): void {
    clearTimeout(this.holdTimer);
    const running = [...this.running];
    this.running.clear();
    for (const [{ suffix }, place] of running) if (place === 'near') this.send(`tapcancel${suffix}`);
  }
}

/** What the next tap is compared with: only two taps on the same thing make a double tap. */
const lastTaps = new Map<TapFamily, { target: Element; time: number; singleFrom: number }>();

/** A tap without a finger: it can't stray, be held or be doubled. Answers like `end`. */
export function tapAtOnce(send: Send): boolean {
  return FAMILIES.map(({ suffix }) => {
    const events = [send(`tap${suffix}`)];
    if (!events[0]?.stopped) events.push(send(`singletap${suffix}`));
    return events.some((event) => event.defaultPrevented);
  }).includes(true);
}

function distanceOutside(element: Element, pageX: number, pageY: number): number {
  const { left, top, right, bottom } = pageBox(element);
  return Math.max(left - pageX, pageX - right, top - pageY, pageY - bottom, 0);
}
