import { now } from './clock.ts';

/** A finger, a pen or the pressed mouse button. */
export interface Finger {
  readonly identifier: number;
  /** What it came down on. */
  readonly target: Element;
  readonly pageX: number;
  readonly pageY: number;
}

interface GestureDetail {
  /** The event of the browser behind it. */
  event?: Event;
  pageX: number;
  pageY: number;
  /** Where the finger came down. */
  startX: number;
  startY: number;
  /** The way since the last event of the same finger. */
  stepX: number;
  stepY: number;
  /** The fingers on the page, and those that this event is about. */
  touches: readonly Finger[];
  changedTouches: readonly Finger[];
  /** A tap by Enter, Space or a screen reader. */
  keyboard: boolean;
  /** Of a swipe. */
  direction?: 'left' | 'right';
  /** Of a pinch: pixels between the two fingers. */
  distance: number;
  /** Of `dragstart` and `drag`: somebody else follows this finger. */
  taken: boolean;
  /** Of `dragend`, `pinchend` and `fingerup`: broken off, so nothing glides on from here. */
  cancelled: boolean;
}

/**
 * What a finger, a pen, the mouse or the keyboard does to an element. It bubbles like any event of the page.
 *
 * - `fingerdown`, `fingermove`, `fingerup`: every touch from its beginning to its end, wherever it goes.
 * - `tap`, `tapstart`, `tapcancel`, `singletap`, `doubletap`, `taphold`: a tap ends as soon as the finger moves on.
 * - The same with `region` and with `move` at the end, for controls that nothing scrolls: a region tap survives a
 *   finger that strays up to 100 px, a move tap ends when it leaves the control. So `tapmove` is a tap.
 * - `dragstart`, `drag`, `dragend`: from 5 px on. Whoever wants to follow the finger calls `preventDefault()` on
 *   one of the first two, unless the event is `taken`: then no tap comes of this touch, and others keep still.
 * - `swipe`: sideways, once a touch, while the finger is still down.
 * - `pinchstart`, `pinch`, `pinchend`: `preventDefault()` on `pinchstart` takes both fingers over.
 *
 * `preventDefault()` on a tap keeps the browser's own click away.
 */
export class GestureEvent extends Event implements GestureDetail {
  readonly time = now();
  readonly event?: Event;
  readonly pageX: number = 0;
  readonly pageY: number = 0;
  readonly startX: number = 0;
  readonly startY: number = 0;
  readonly stepX: number = 0;
  readonly stepY: number = 0;
  readonly touches: readonly Finger[] = [];
  readonly changedTouches: readonly Finger[] = [];
  readonly keyboard: boolean = false;
  readonly direction?: 'left' | 'right';
  readonly distance: number = 0;
  readonly cancelled: boolean = false;
  /** A listener has stopped it. */
  stopped = false;

  private readonly takenBefore: boolean;

  constructor(name: GestureName, { taken = false, ...detail }: Partial<GestureDetail> = {}) {
    super(name, { bubbles: true, cancelable: true, composed: true });
    Object.assign(this, detail);
    this.takenBefore = taken;
  }

  get taken(): boolean {
    return this.takenBefore || this.defaultPrevented;
  }

  /** The way since the finger came down. */
  get deltaX(): number {
    return this.pageX - this.startX;
  }

  get deltaY(): number {
    return this.pageY - this.startY;
  }

  override stopPropagation(): void {
    this.stopped = true;
    super.stopPropagation();
  }

  /** Nobody else hears of it, and the browser does nothing of its own. */
  stopEvent(): void {
    this.stopPropagation();
    this.preventDefault();
  }
}

export type TapName = 'tap' | 'tapstart' | 'tapcancel' | 'singletap' | 'doubletap' | 'taphold';
type Drag = 'dragstart' | 'drag' | 'dragend';
type Pinch = 'pinchstart' | 'pinch' | 'pinchend';

export type GestureName =
  TapName | `${TapName}region` | `${TapName}move` | Drag | Pinch | 'swipe' | 'fingerdown' | 'fingermove' | 'fingerup';

type GestureEvents = Record<GestureName, GestureEvent>;

declare global {
  interface HTMLElementEventMap extends GestureEvents {
    // The browser's own drag and drop is switched off, so these are always ours.
    drag: GestureEvent;
    dragstart: GestureEvent;
    dragend: GestureEvent;
  }
}
