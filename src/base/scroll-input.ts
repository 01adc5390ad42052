import { endSignal } from './end-signal.ts';
import type { GestureEvent } from './gestures.ts';
import { isShortcut } from './keyboard-taps.ts';
import { scrollsNatively } from './native-scroll.ts';
import type { Scroller } from './scroller.ts';

/** The movement that one step of the wheel or of a key takes. */
const STEP_TIME = 200;
/** What a line is to a wheel that counts in lines, and what an arrow key scrolls. */
const LINE = 33;
const ARROW = 40;
/** Trackpads report many small distances: the content follows them directly. */
const SMALLEST_NOTCH = 50;

const TAB_STOPS = 'a[href], button, input, select, textarea, [tabindex]:not([tabindex="-1"])';

type Point = { x: number; y: number };

/** Everything that a person scrolls with. The listeners end with the scroller. */
export function listenToInput(scroller: Scroller): void {
  const signal = signalOf(scroller);
  listenToFinger(scroller);
  keepPanning(scroller, signal);
  listenToWheel(scroller, signal);
  listenToKeys(scroller, signal);
  listenToBrowser(scroller, signal);
}

function signalOf(scroller: Scroller): AbortSignal {
  const controller = new AbortController();
  scroller.own(() => endSignal(controller));
  return controller.signal;
}

/** A finger holds the content, drags it and lets it go. */
export function listenToFinger(scroller: Scroller): void {
  const { container } = scroller;
  const signal = signalOf(scroller);
  let isStopping = false;
  container.addEventListener(
    'fingerdown',
    (event) => {
      isStopping = !isMouse(event) && scroller.hold();
    },
    { signal },
  );
  // The touch that stops a gliding list means no row of it.
  for (const name of ['tapstart', 'tap', 'singletap', 'doubletap', 'taphold'] as const) {
    container.addEventListener(name, (event) => isStopping && event.stopEvent(), { signal, capture: true });
  }
  const onDrag = (event: GestureEvent): void => {
    if (!scroller.isDragging) {
      if (event.taken || !wantsDrag(scroller, event)) return;
      event.preventDefault();
      scroller.startDrag();
    }
    scroller.drag(event.stepX, event.stepY);
  };
  container.addEventListener('dragstart', onDrag, { signal });
  container.addEventListener('drag', onDrag, { signal });
  container.addEventListener('dragend', (event) => scroller.endDrag(event.cancelled), { signal });
}

function wantsDrag(scroller: Scroller, event: GestureEvent): boolean {
  if (scroller.disabled || !(event.target instanceof Element)) return false;
  const { deltaX, deltaY, target } = event;
  const isSideways = Math.abs(deltaX) > Math.abs(deltaY);
  if (isSideways ? !scroller.horizontal : !scroller.vertical) return false;
  // With the mouse, text is selected where that is possible.
  if (isMouse(event) && isSelectable(target)) return false;
  if (scrollsNatively(target, scroller.container, -deltaX, -deltaY)) return false;
  // What has no room to move leaves the finger to the area around it.
  const { left, top } = scroller.offsetBoundary;
  return (isSideways ? left : top) < 0 || !scroller.container.parentElement?.closest('.x-scroller-parent');
}

/** "auto" means what the elements around it say; some browsers have resolved that already, others haven't. */
function isSelectable(target: Element): boolean {
  for (let el: Element | null = target; el; el = el.parentElement) {
    const style = getComputedStyle(el);
    const value = style.userSelect || style.webkitUserSelect;
    if (value && value !== 'auto') return value !== 'none';
  }
  return true;
}

function isMouse({ event }: GestureEvent): boolean {
  return event instanceof PointerEvent && event.pointerType === 'mouse';
}

/** A text field lets the browser scroll it by finger. Where it has nothing to scroll, the finger stays ours. */
function keepPanning(scroller: Scroller, signal: AbortSignal): void {
  const { container } = scroller;
  let start: Touch | undefined;
  container.addEventListener(
    'touchstart',
    ({ touches }) => {
      start = touches[0];
    },
    { signal, passive: true },
  );
  container.addEventListener(
    'touchmove',
    (event) => {
      const [touch] = event.touches;
      if (!start || !touch || !event.cancelable) return;
      const x = start.clientX - touch.clientX;
      const y = start.clientY - touch.clientY;
      if (scroller.isDragging || !scrollsNatively(event.target as Element, container, x, y)) event.preventDefault();
    },
    { signal, passive: false },
  );
}

function listenToWheel(scroller: Scroller, signal: AbortSignal): void {
  const { container } = scroller;
  container.addEventListener(
    'wheel',
    (event) => {
      // With the control key, the wheel makes the page larger.
      if (event.defaultPrevented || event.ctrlKey) return;
      const way = wheelDistance(event, scroller);
      if (scrollsNatively(event.target as Element, container, way.x, way.y) || !scroller.canStep(way)) return;
      event.preventDefault();
      const isSmall =
        event.deltaMode === WheelEvent.DOM_DELTA_PIXEL && Math.abs(way.x) + Math.abs(way.y) < SMALLEST_NOTCH;
      scroller.scrollStep(way, isSmall ? 0 : STEP_TIME);
    },
    { signal, passive: false },
  );
}

/** A row that moves sideways only is moved by the ordinary wheel too. */
function wheelDistance(
  { deltaX, deltaY, deltaMode }: WheelEvent,
  { container, horizontal, vertical }: Scroller,
): Point {
  const units = [1, LINE, container.clientHeight];
  const unit = units[deltaMode] ?? 1;
  return vertical ? { x: horizontal ? deltaX * unit : 0, y: deltaY * unit } : { x: (deltaX || deltaY) * unit, y: 0 };
}

function listenToKeys(scroller: Scroller, signal: AbortSignal): void {
  const { container } = scroller;
  // A click into the content brings the keys here. Tab does too where there is nothing else for it to stop at.
  container.tabIndex = -1;
  scroller.addListener('offsetboundaryupdate', (_scroller, { left, top }) => {
    container.tabIndex = (left < 0 || top < 0) && !container.querySelector(TAB_STOPS) ? 0 : -1;
  });
  container.addEventListener('keydown', (event) => scrollByKey(scroller, event), { signal });
}

/** What the arrows and the keys for pages do, unless they mean something else where the focus is. */
export function scrollByKey(scroller: Scroller, event: KeyboardEvent): void {
  if (event.defaultPrevented || isShortcut(event) || event.shiftKey) return;
  if (isKeyOfField(event)) return;
  const way = keyDistance(event.key, scroller);
  if (!way || !scroller.canStep(way)) return;
  event.preventDefault();
  scroller.scrollStep(way, STEP_TIME);
}

function keyDistance(key: string, { container, el, horizontal, vertical }: Scroller): Point | undefined {
  const sideways: Record<string, number> = { ArrowLeft: -ARROW, ArrowRight: ARROW };
  const x = horizontal ? sideways[key] : undefined;
  if (x) return { x, y: 0 };
  const whole = vertical ? el.scrollHeight : el.scrollWidth;
  const page = vertical ? container.clientHeight : container.clientWidth;
  const lengths: Record<string, number> = { PageUp: -page, PageDown: page, Home: -whole, End: whole };
  const distance = lengths[key] ?? (vertical ? { ArrowUp: -ARROW, ArrowDown: ARROW }[key] : undefined);
  if (!distance) return undefined;
  return vertical ? { x: 0, y: distance } : { x: distance, y: 0 };
}

/** Fields move their cursor or their value by these keys. A line of text has no use for a page. */
function isKeyOfField({ target, key }: KeyboardEvent): boolean {
  const field = (target as Element).closest('input, textarea, select, [contenteditable], [role="slider"]');
  if (!field) return false;
  return !(field instanceof HTMLInputElement && key.startsWith('Page') && field.type !== 'range');
}

/** The browser scrolls too: to what gets the focus, or to what it has found in the page. */
function listenToBrowser(scroller: Scroller, signal: AbortSignal): void {
  const { container } = scroller;
  container.addEventListener(
    'scroll',
    () => {
      const { scrollLeft: x, scrollTop: y } = container;
      if (x === 0 && y === 0) return;
      container.scrollTo(0, 0);
      scroller.scrollBy({ x, y });
    },
    { signal },
  );
  // It can't reach what stands above or to the left.
  container.addEventListener(
    'focusin',
    ({ target }) => {
      if (!(target instanceof Element) || !target.matches(':focus-visible')) return;
      const node = target.getBoundingClientRect();
      const view = container.getBoundingClientRect();
      const x = Math.min(0, node.left - view.left);
      const y = Math.min(0, node.top - view.top);
      if (target !== container && (x < 0 || y < 0)) scroller.scrollBy({ x, y });
    },
    { signal },
  );
}
