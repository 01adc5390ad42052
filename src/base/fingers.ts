import { keepClickAway, letClickCome } from './browser-clicks.ts';
import { type Finger, GestureEvent, type GestureName } from './gesture-event.ts';
import { Taps } from './taps.ts';

const DRAG_THRESHOLD = 5;
const SWIPE_THRESHOLD = 20;
const SWIPE_TIME = 1000;

type Detail = ConstructorParameters<typeof GestureEvent>[1];

/** The fingers on the page, by the browser's number for them. The first one drags. */
const touches = new Map<number, Touch>();
let leader: Touch | undefined;
let pinch: Pinch | undefined;

/** One finger from its beginning to its end. */
class Touch {
  finger: Finger;
  /** Nothing more comes of it, though the finger may still lie on the page. */
  isOver = false;
  private startX: number;
  private startY: number;
  private stepX = 0;
  private stepY = 0;
  private readonly startTime: number;
  private readonly path: EventTarget[];
  private taps?: Taps;
  private canSwipe = true;
  private canDrag: boolean;
  private isDragging = false;
  private isTaken = false;

  constructor(private event: PointerEvent) {
    this.finger = readFinger(event, event.target as Element);
    this.startX = event.pageX;
    this.startY = event.pageY;
    this.startTime = event.timeStamp;
    this.path = event.composedPath();
    // With the mouse, this selects text.
    this.canDrag = event.pointerType !== 'mouse' || !this.finger.target.closest('input, textarea');
  }

  begin(): void {
    this.send('fingerdown');
    if (!this.isOver) this.tapOn(this.finger.target);
  }

  /** Begins the taps on an element, wherever the finger came down. */
  tapOn(target: Element): void {
    this.taps?.cancel();
    const { pageX, pageY } = this.finger;
    this.taps = new Taps(target, pageX, pageY, (name) => this.send(name, {}, target));
  }

  move(event: PointerEvent): void {
    const { pageX, pageY, target } = this.finger;
    if (this.isOver || (event.pageX === pageX && event.pageY === pageY)) return;
    this.event = event;
    this.finger = readFinger(event, target);
    this.stepX = event.pageX - pageX;
    this.stepY = event.pageY - pageY;
    this.send('fingermove');
    this.taps?.move(event.pageX, event.pageY);
    if (pinch) pinch.move();
    else if (this === leader) this.drag();
  }

  private drag(): void {
    const x = Math.abs(this.finger.pageX - this.startX);
    const y = Math.abs(this.finger.pageY - this.startY);
    if (this.canSwipe) this.swipe(x, y);
    if (this.isOver || !this.canDrag || (!this.isDragging && Math.max(x, y) < DRAG_THRESHOLD)) return;
    const name = this.isDragging ? 'drag' : 'dragstart';
    this.isDragging = true;
    if (this.send(name, { taken: this.isTaken }).defaultPrevented && !this.isTaken) this.take();
  }

  private take(): void {
    this.isTaken = true;
    keepClickAway();
    this.taps?.cancel();
    // Otherwise the browser drops the rest of the touch when the row under the finger is drawn anew.
    if (this.event.isTrusted && this.event.pointerType !== 'mouse')
      document.documentElement.setPointerCapture(this.finger.identifier);
  }

  private swipe(x: number, y: number): void {
    if (y > x + 3 || this.event.timeStamp - this.startTime > SWIPE_TIME) {
      this.canSwipe = false;
    } else if (x >= SWIPE_THRESHOLD) {
      this.canSwipe = false;
      this.send('swipe', { direction: this.finger.pageX < this.startX ? 'left' : 'right' });
    }
  }

  /** The finger is lifted. */
  end(event: PointerEvent): void {
    this.event = event;
    this.stepX = 0;
    this.stepY = 0;
    if (!this.isOver) this.send('fingerup');
    // Whoever heard that may have ended all gestures.
    if (this.isOver) return;
    this.isOver = true;
    if (this.taps?.end(event.timeStamp)) keepClickAway();
    this.endDrag();
  }

  cancel(): void {
    if (this.isOver) return;
    this.isOver = true;
    keepClickAway();
    this.send('fingerup', { cancelled: true });
    this.taps?.cancel();
    this.endDrag(true);
  }

  endDrag(cancelled = false): void {
    if (this.isDragging) this.send('dragend', { cancelled });
    this.isDragging = false;
  }

  /** Both fingers of a pinch do nothing else. */
  joinPinch(): void {
    this.endDrag(true);
    this.take();
  }

  /** The other finger of a pinch is gone: this one drags from here. */
  leavePinch(): void {
    this.startX = this.finger.pageX;
    this.startY = this.finger.pageY;
    this.canSwipe = false;
    this.isTaken = false;
    leader = this;
  }

  send(name: GestureName, detail: Detail = {}, target = this.finger.target): GestureEvent {
    const { event, startX, startY, stepX, stepY, finger } = this;
    const gesture = new GestureEvent(name, {
      event,
      pageX: finger.pageX,
      pageY: finger.pageY,
      startX,
      startY,
      stepX,
      stepY,
      touches: [...touches.values()].map((touch) => touch.finger),
      changedTouches: [finger],
      ...detail,
    });
    this.findReceiver(target).dispatchEvent(gesture);
    return gesture;
  }

  /** Rows may be drawn anew under a finger; what holds them still has to hear how its touch ends. */
  private findReceiver(target: Element): EventTarget {
    if (target.isConnected) return target;
    return this.path.find((node) => node instanceof Element && node.isConnected) ?? document.body;
  }
}

/** Two fingers that somebody follows. */
class Pinch {
  constructor(private readonly fingers: [Touch, Touch]) {}

  /** Answers whether anybody wants it. */
  begin(): boolean {
    if (!this.send('pinchstart').defaultPrevented) return false;
    for (const touch of this.fingers) touch.joinPinch();
    return true;
  }

  move(): void {
    this.send('pinch');
  }

  has(touch: Touch): boolean {
    return this.fingers.includes(touch);
  }

  /** One of the two is gone. */
  end(gone: Touch, cancelled = false): void {
    this.send('pinchend', { cancelled });
    const [first, second] = this.fingers;
    (gone === first ? second : first).leavePinch();
  }

  private send(name: 'pinchstart' | 'pinch' | 'pinchend', detail?: Detail): GestureEvent {
    const [first, second] = this.fingers;
    const x = first.finger.pageX - second.finger.pageX;
    const y = first.finger.pageY - second.finger.pageY;
    return first.send(name, { distance: Math.hypot(x, y), changedTouches: [first.finger, second.finger], ...detail });
  }
}

/** Goes on with a touch as if it had begun on this element. */
export function restart(el: Element, event: GestureEvent): void {
  const touch = touches.get(event.changedTouches[0]?.identifier ?? Number.NaN);
  if (touch && !touch.isOver) touch.tapOn(el);
}

/**
 * Ends every touch on the page: taps are cancelled, drags broken off, and what the fingers do until they are lifted
 * counts for nothing.
 */
export function cancelGestures(): void {
  pinch = undefined;
  for (const touch of touches.values()) touch.cancel();
}

function readFinger({ pointerId, pageX, pageY }: PointerEvent, target: Element): Finger {
  return { identifier: pointerId, target, pageX, pageY };
}

function onDown(event: PointerEvent): void {
  if (event.pointerType === 'mouse' && event.button !== 0) return;
  if (event.isPrimary) forgetLostTouches();
  const touch = new Touch(event);
  touches.set(event.pointerId, touch);
  leader ??= touch;
  touch.begin();
  if (leader === touch || touches.size !== 2 || leader.isOver || touch.isOver) return;
  const both = new Pinch([leader, touch]);
  if (both.begin()) pinch = both;
}

/** The end of a touch gets lost when the page stops to ask something. */
function forgetLostTouches(): void {
  cancelGestures();
  touches.clear();
  leader = undefined;
  letClickCome();
}

function onMove(event: PointerEvent): void {
  const touch = touches.get(event.pointerId);
  if (!touch) return;
  if (event.pointerType === 'mouse' && event.buttons === 0) release(event, true);
  else touch.move(event);
}

function release(event: PointerEvent, cancelled: boolean): void {
  const touch = touches.get(event.pointerId);
  if (!touch) return;
  touches.delete(event.pointerId);
  if (leader === touch) leader = undefined;
  const ended = pinch?.has(touch) ? pinch : undefined;
  if (ended) pinch = undefined;
  if (cancelled) touch.cancel();
  else touch.end(event);
  ended?.end(touch, cancelled);
}

/** Components load in tests without a page, too. */
if (typeof document !== 'undefined') {
  // Who stops a `pointerdown` keeps all gestures away from it; what has begun is followed to its end.
  document.addEventListener('pointerdown', onDown);
  document.addEventListener('pointermove', onMove, { capture: true, passive: true });
  document.addEventListener('pointerup', (event) => release(event, false), { capture: true });
  document.addEventListener('pointercancel', (event) => release(event, true), { capture: true });
  // What the finger lay on has gone.
  document.addEventListener('lostpointercapture', (event) => event.target === document && release(event, true));
}
