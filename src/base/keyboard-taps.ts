import { pageBox } from './dom.ts';
import { GestureEvent } from './gesture-event.ts';
import { isControl, tapAtOnce } from './taps.ts';

const NATIVE_CONTROLS = 'button, a[href], input, select, textarea, label';

/** Enter and Space press our controls, as the browser does with its own. */
function onKeyDown(event: KeyboardEvent): void {
  if ((event.key !== 'Enter' && event.key !== ' ') || event.repeat || event.defaultPrevented) return;
  const { target } = event;
  if (!(target instanceof HTMLElement) || !isControl(target) || target.matches(NATIVE_CONTROLS)) return;
  event.preventDefault();
  target.click();
}

/** A click without a pointer comes from the keyboard, from a screen reader or from a script: it is a tap, too. */
function onClick(event: MouseEvent): void {
  if (event.detail !== 0) return;
  const target = event.target as Element;
  const { left, top, width, height } = pageBox(target);
  const pageX = left + width / 2;
  const pageY = top + height / 2;
  const isHandled = tapAtOnce((name) => {
    const gesture = new GestureEvent(name, { event, keyboard: true, pageX, pageY, startX: pageX, startY: pageY });
    target.dispatchEvent(gesture);
    return gesture;
  });
  if (isHandled) event.preventDefault();
}

/** With these keys, arrows and signs belong to the browser: they lead back or zoom. */
export function isShortcut({ altKey, ctrlKey, metaKey }: KeyboardEvent): boolean {
  return altKey || ctrlKey || metaKey;
}

let isKeyLast = false;

/**
 * Whether the user last pressed a key. A control that gets the focus is marked then; to a finger the mark says nothing.
 * The browser can't tell: once something was typed, it takes the focus that a touch leads to for the keyboard's.
 */
export function isKeyboardInUse(): boolean {
  return isKeyLast;
}

if (typeof document !== 'undefined') {
  for (const name of ['keydown', 'pointerdown']) {
    const onInput = (): void => {
      isKeyLast = name === 'keydown';
      document.documentElement.classList.toggle('byPointer', !isKeyLast);
    };
    document.addEventListener(name, onInput, { capture: true, passive: true });
  }
  document.addEventListener('keydown', onKeyDown);
  document.addEventListener('click', onClick, { capture: true });
}
