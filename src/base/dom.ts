import { endSignal } from './end-signal.ts';
import { type MarkupValue, setContent } from './markup.ts';

export { cssUrl } from './css-url.ts';

export interface MaskOptions {
  message?: MarkupValue;
  messageCls?: string;
  /** Exactly false makes the mask grey. */
  transparent?: boolean;
  cls?: string;
  zIndex?: string | number;
}

const masks = new WeakMap<Element, HTMLElement>();

/** Covers an element with its one mask; an earlier mask of the element goes. */
export function mask(el: HTMLElement, options: MaskOptions = {}): HTMLElement {
  const earlier = masks.get(el);
  const cover = document.createElement('div');
  cover.className = `x-mask${options.transparent === false ? ' x-mask-gray' : ''} ${options.cls ?? ''}`.trim();
  if (options.message) {
    const message = document.createElement('div');
    message.className = options.messageCls ?? 'x-mask-message';
    setContent(message, options.message);
    cover.append(message);
  }
  if (options.zIndex !== undefined) cover.style.zIndex = String(options.zIndex);
  el.classList.add('x-masked');
  if (getComputedStyle(el).position === 'static') el.classList.add('x-masked-relative');
  // One mask takes the place of another without a flash of what lies below.
  if (earlier?.isConnected) cover.style.opacity = getComputedStyle(earlier).opacity;
  earlier?.remove();
  el.append(cover);
  masks.set(el, cover);
  setTimeout(() => {
    if (masks.get(el) !== cover || !isMasked(el)) return;
    cover.classList.add('fadeInLoading');
    cover.style.opacity = '';
  }, 1);
  return cover;
}

export function isMasked(el: HTMLElement): boolean {
  return el.classList.contains('x-masked');
}

/** Takes the mask away: at once when it hasn't begun to show, else when it has faded out. */
export function unmask(el: HTMLElement): void {
  el.classList.remove('x-masked', 'x-masked-relative');
  const cover = masks.get(el);
  if (!cover) return;
  const remove = (): void => {
    cover.remove();
    if (masks.get(el) === cover) masks.delete(el);
  };
  if (!cover.classList.contains('fadeInLoading')) {
    remove();
    return;
  }
  cover.classList.remove('fadeInLoading');
  cover.style.pointerEvents = 'none';
  cover.addEventListener('transitionend', (event) => event.target === cover && remove());
  setTimeout(remove, 600);
}

export interface Box {
  left: number;
  top: number;
  right: number;
  bottom: number;
  width: number;
  height: number;
}

/** Where an element stands on the page. */
export function pageBox(el: Element): Box {
  const { left, top, right, bottom, width, height } = el.getBoundingClientRect();
  return {
    left: left + scrollX,
    top: top + scrollY,
    right: right + scrollX,
    bottom: bottom + scrollY,
    width,
    height,
  };
}

export function getXY(el: Element): [x: number, y: number] {
  const { left, top } = pageBox(el);
  return [left, top];
}

export function cssTranslate(el: HTMLElement, { x, y }: { x: number; y: number }): void {
  el.style.transform = `translate3d(${x}px, ${y}px, 0px)`;
}

/** What a keyboard leaves free; a page that is made larger with two fingers keeps its size. */
export function getVisibleHeight(): number {
  if (!visualViewport || visualViewport.scale > 1) return innerHeight;
  return Math.round(visualViewport.height);
}

/** Whether an element takes room on the page. */
export function isShown(el: Element): boolean {
  return el.getClientRects().length > 0;
}

/**
 * Swallows the click that the browser sends after a tap that has already changed the screen. The next tap ends this, or
 * the answer, 50 ms after it was called.
 */
export function swallowClick(): () => void {
  const controller = new AbortController();
  const swallow = (event: Event): void => {
    // Enter and Space arrive as clicks without a pointer; nobody means them by accident.
    if ((event as MouseEvent).detail === 0) return;
    event.stopPropagation();
    event.preventDefault();
    endSignal(controller);
  };
  const options = { capture: true, signal: controller.signal };
  document.addEventListener('click', swallow, options);
  document.addEventListener('pointerdown', () => endSignal(controller), options);
  return () => setTimeout(() => endSignal(controller), 50);
}

export function createDiv(cls: string): HTMLElement {
  const el = document.createElement('div');
  el.className = cls;
  return el;
}

/** Puts a new one at the end of its parent. */
export function addDiv(parent: HTMLElement, cls: string): HTMLElement {
  const el = createDiv(cls);
  parent.append(el);
  return el;
}

export function cssSize(size: number | string): string {
  return typeof size === 'number' ? `${size}px` : size;
}
