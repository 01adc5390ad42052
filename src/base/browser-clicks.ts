import { GestureEvent } from './gesture-event.ts';
import { controlOf, isControl } from './taps.ts';

/**
 * What the browser does by itself with a touch. Once the finger is lifted, it sends the events of a mouse and a
 * click: to links and fields they are welcome, after a drag or a tap that has changed the page they are not.
 */
let isUnwanted = false;
/** The page knows of a pressed mouse button, so it has to hear that it is let go: whoever follows it would go on. */
let isPressed = false;

/** Of the touch that is going on or has just ended. */
export function keepClickAway(): void {
  isUnwanted = true;
}

export function letClickCome(): void {
  isUnwanted = false;
}

function onPointerDown({ isPrimary }: PointerEvent): void {
  if (isPrimary) letClickCome();
}

function stopUnwanted(event: MouseEvent): void {
  const isRelease = event.type === 'mouseup' && isPressed;
  if (event.type !== 'click') isPressed = event.type === 'mousedown' && !isUnwanted;
  if (isRelease) return;
  // Clicks of the keyboard and of scripts have no touch before them.
  if (!isUnwanted || (event.type === 'click' && event.detail === 0)) return;
  event.stopPropagation();
  event.preventDefault();
}

function onTouchEnd(event: TouchEvent): void {
  if (isUnwanted && event.cancelable) event.preventDefault();
}

/** Holding a picture or a link is a gesture of ours. */
function onContextMenu(event: MouseEvent): void {
  const isTouch = event instanceof PointerEvent && event.pointerType === 'touch';
  if (isTouch && isControl(controlOf(event.target as Element))) event.preventDefault();
}

/** Pictures and links would be dragged as files. */
function onDragStart(event: Event): void {
  if (event instanceof GestureEvent) return;
  event.preventDefault();
  event.stopImmediatePropagation();
}

if (typeof document !== 'undefined') {
  document.addEventListener('pointerdown', onPointerDown, { capture: true });
  for (const name of ['mousedown', 'mouseup', 'click'] as const) {
    document.addEventListener(name, stopUnwanted, { capture: true });
  }
  document.addEventListener('touchend', onTouchEnd, { passive: false });
  document.addEventListener('contextmenu', onContextMenu);
  window.addEventListener('dragstart', onDragStart, { capture: true });
}
