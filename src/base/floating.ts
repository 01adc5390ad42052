import { type Box, mask, pageBox, unmask } from './dom.ts';
import { endSignal } from './end-signal.ts';
import { cancelGestures } from './gestures.ts';
import { Observable } from './observable.ts';

export interface FloatingOptions {
  readonly el: HTMLElement;
  centered: boolean;
  modal: boolean;
  fullscreen: boolean;
  hideOnMaskTap: boolean;
  /** The tap that hides the component does nothing else. */
  stopMaskTapEvent: boolean;
  /** The keyboard stays inside, and goes back to where it was. A modal component does so anyway. */
  keepsFocus: boolean;
  x?: number;
  y?: number;
  renderTo?: HTMLElement;
  hide(): unknown;
}

/** What lies over the page now, lowest first. */
const open: Overlay[] = [];
export const overlayChanges = new Observable<{ change: [] }>();

export function openOverlays(): readonly Overlay[] {
  return open;
}

/** The floating side of a component: its level, its mask, the tap outside, the focus. */
export class Overlay {
  private arrow?: HTMLElement;
  private closing = new AbortController();
  private focused: Element | null = null;
  private parent: HTMLElement = document.body;

  constructor(readonly component: FloatingOptions) {}

  /** Puts the component into the page, out of sight, and lets the browser lay it out. */
  prepare(): void {
    if (open.includes(this)) return;
    const { el } = this.component;
    el.classList.add('x-unseen');
    this.putOnTop();
    // Whoever asks for a size has the layout done at once.
    el.getBoundingClientRect();
  }

  open(): void {
    const { component } = this;
    const { el } = component;
    this.close();
    this.closing = new AbortController();
    this.putOnTop();
    el.classList.remove('x-unseen');
    open.push(this);
    el.style.setProperty('--x-floating-level', String(2 * open.length));
    this.place(component.x, component.y);
    if (component.modal || component.keepsFocus) this.takeFocus();
    updateMask(this.parent);
    if (component.hideOnMaskTap) this.hideOnOutsideTap();
    overlayChanges.fireEvent('change');
  }

  /** What is shown last lies on top, also within its layer. What is there already keeps its layout. */
  private putOnTop(): void {
    const { el, renderTo } = this.component;
    this.parent = renderTo ?? el.parentElement ?? document.body;
    this.dress();
    if (this.parent.lastChild !== el) this.parent.append(el);
  }

  /** The component covers the page now, or no longer. */
  update(): void {
    this.dress();
    if (open.includes(this)) updateMask(this.parent);
  }

  private dress(): void {
    const { el, centered, fullscreen } = this.component;
    el.classList.add('x-floating');
    el.classList.toggle('x-floating-centered', centered && !fullscreen);
    el.classList.toggle('x-floating-fullscreen', fullscreen);
  }

  close(): void {
    const index = open.indexOf(this);
    if (index < 0) return;
    open.splice(index, 1);
    endSignal(this.closing);
    updateMask(this.parent);
    if (this.focused) returnFocus(this.focused);
    this.focused = null;
    overlayChanges.fireEvent('change');
  }

  get isModal(): boolean {
    return this.component.modal;
  }

  isIn(parent: HTMLElement): boolean {
    return this.parent === parent;
  }

  private place(x?: number, y?: number): void {
    const { style } = this.component.el;
    style.left = x === undefined ? '' : `${x}px`;
    style.top = y === undefined ? '' : `${y}px`;
  }

  showArrow(): void {
    if (!this.arrow) {
      this.arrow = document.createElement('div');
      this.arrow.className = 'anchorwrapper';
      const tip = document.createElement('div');
      tip.className = 'anchor';
      this.arrow.append(tip);
    }
    this.component.el.append(this.arrow);
  }

  /** Below the target or above it, wherever there is more room; beside it when that is allowed and fits better. */
  alignTo(target: Element, sideways: boolean, distance: number): void {
    const { el } = this.component;
    const place = placeBeside(
      pageBox(target),
      { width: el.offsetWidth, height: el.offsetHeight },
      { width: innerWidth, height: innerHeight },
      sideways,
      distance,
    );
    this.place(place.x, place.y);
    el.dataset.side = place.side;
    el.style.setProperty('--x-anchor', `${place.anchor}px`);
  }

  private takeFocus(): void {
    const { el } = this.component;
    this.focused = getFocused();
    el.setAttribute('aria-modal', 'true');
    if (!el.hasAttribute('role')) el.setAttribute('role', 'dialog');
    el.tabIndex = -1;
    el.focus({ preventScroll: true });
    document.addEventListener('keydown', (event) => keepFocusInside(el, event), { signal: this.closing.signal });
  }

  private hideOnOutsideTap(): void {
    const { component } = this;
    document.addEventListener(
      'fingerdown',
      (event) => {
        if (open.at(-1) !== this || component.el.contains(event.target as Node)) return;
        if (component.modal || component.stopMaskTapEvent) {
          event.stopPropagation();
          cancelGestures();
        }
        component.hide();
      },
      { capture: true, signal: this.closing.signal },
    );
  }
}

/** A field that has just been left, so that the keyboard of the phone goes: the user still is there. */
let leftField: EventTarget | null = null;
const FIELD_TIME = 50;
let isTouched = false;

if (typeof document !== 'undefined') {
  document.addEventListener('focusout', ({ target, relatedTarget }) => {
    leftField = relatedTarget ? null : target;
    setTimeout(() => {
      if (leftField === target) leftField = null;
    }, FIELD_TIME);
  });
  const onDown = ({ pointerType }: PointerEvent): void => {
    isTouched = pointerType === 'touch';
  };
  document.addEventListener('pointerdown', onDown, { capture: true });
}

function getFocused(): Element | null {
  const { activeElement, body } = document;
  return activeElement === body && leftField instanceof Element ? leftField : activeElement;
}

/** On a touch screen a field would call the keyboard back, so what it stands in gets the focus. */
function returnFocus(el: Element): void {
  const target = isTouched && el.matches('input, textarea') ? el.parentElement?.closest('[tabindex]') : el;
  if (target instanceof HTMLElement && target.isConnected) target.focus({ preventScroll: true });
}

function isOnTop(dialog: HTMLElement): boolean {
  return open.findLast(({ component }) => component.modal || component.keepsFocus)?.component.el === dialog;
}

const masked = new WeakSet<HTMLElement>();

/** An element has one mask: it lies below the topmost modal component in it. */
function updateMask(parent: HTMLElement): void {
  const top = open.findLast((overlay) => overlay.isModal && overlay.isIn(parent));
  if (!top) {
    if (masked.delete(parent)) unmask(parent);
    return;
  }
  const { zIndex } = getComputedStyle(top.component.el);
  mask(parent, {
    transparent: false,
    cls: 'x-floating-mask',
    zIndex: zIndex === 'auto' ? undefined : Number(zIndex) - 1,
  });
  masked.add(parent);
}

const FOCUSABLE = 'a[href], button, input, select, textarea, [tabindex]';

function isTabStop(el: HTMLElement): boolean {
  return el.tabIndex >= 0 && !el.matches(':disabled') && !el.closest('[inert]') && el.getClientRects().length > 0;
}

/** What had the focus may have gone, as a picture that was deleted by its button: then it is nowhere. */
function keepFocusInside(dialog: HTMLElement, event: KeyboardEvent): void {
  const isLost = document.activeElement === document.body && isOnTop(dialog);
  const focused = isLost ? dialog : document.activeElement;
  if (event.key !== 'Tab' || event.defaultPrevented || !focused || !dialog.contains(focused)) return;
  const stops = [...dialog.querySelectorAll<HTMLElement>(FOCUSABLE)].filter(isTabStop);
  const side = event.shiftKey ? Node.DOCUMENT_POSITION_PRECEDING : Node.DOCUMENT_POSITION_FOLLOWING;
  if (focused !== dialog && stops.some((stop) => focused.compareDocumentPosition(stop) & side)) return;
  event.preventDefault();
  (event.shiftKey ? stops.at(-1) : stops[0])?.focus();
}

interface Size {
  width: number;
  height: number;
}

export interface Placement {
  x: number;
  y: number;
  side: 'above' | 'below' | 'left' | 'right';
  /** Where the arrow stands, along the edge that faces the target. */
  anchor: number;
}

const EDGE = 8;

function placeBeside(target: Box, size: Size, page: Size, sideways: boolean, distance: number): Placement {
  const clamp = (value: number, room: number, length: number): number =>
    Math.max(EDGE, Math.min(value, room - length - EDGE));
  const middle = { x: (target.left + target.right) / 2, y: (target.top + target.bottom) / 2 };
  const right = page.width - target.right;
  if (sideways && Math.max(right, target.left) >= size.width + distance + EDGE) {
    const y = clamp(middle.y - size.height / 2, page.height, size.height);
    return right >= target.left
      ? { x: target.right + distance, y, side: 'right', anchor: middle.y - y }
      : { x: target.left - distance - size.width, y, side: 'left', anchor: middle.y - y };
  }
  const x = clamp(middle.x - size.width / 2, page.width, size.width);
  const anchor = middle.x - x;
  return page.height - target.bottom >= target.top
    ? { x, y: clamp(target.bottom + distance, page.height, size.height), side: 'below', anchor }
    : { x, y: clamp(target.top - distance - size.height, page.height, size.height), side: 'above', anchor };
}
