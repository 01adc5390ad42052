import type { Component } from '../base/component.ts';
import type { Scroller } from '../base/scroller.ts';
import { device } from '../core/device/device.ts';
import { findScroller } from './find-scroller.ts';

/**
 * Keeps a focused field where it can be seen: above the keyboard, and below a heading that stays at the top. The
 * answer ends this.
 */
export function keepAboveKeyboard(field: Component): () => void {
  const floating = field.el.closest('.ux-floating-overlay');
  const scroller = floating ? undefined : findScroller(field.el);
  const update = (): void => {
    if (floating) floating.classList.toggle('keyboardShift', device.deviceReady || getVisibleBottom() < innerHeight);
    else if (scroller) reveal(scroller, field.el);
  };
  update();
  // The keyboard comes after the focus.
  visualViewport?.addEventListener('resize', update);
  return () => {
    visualViewport?.removeEventListener('resize', update);
    floating?.classList.remove('keyboardShift');
    if (!scroller?.el.style.paddingBottom) return;
    scroller.el.style.paddingBottom = '';
    scroller.updateBoundary();
  };
}

/** Where the keyboard begins, or the page ends. */
function getVisibleBottom(): number {
  return visualViewport ? Math.round(visualViewport.offsetTop + visualViewport.height) : innerHeight;
}

function reveal(scroller: Scroller, field: HTMLElement): void {
  const { container, el } = scroller;
  const area = container.getBoundingClientRect();
  const top = area.top + (container.querySelector<HTMLElement>('.x-list-header')?.offsetHeight ?? 0);
  const bottom = Math.min(area.bottom, getVisibleBottom());
  const box = field.getBoundingClientRect();
  if (box.top >= top && box.bottom <= bottom) return;
  // Without more room below, the last fields of a form could not get above the keyboard.
  if (bottom < area.bottom) el.style.paddingBottom = `${area.bottom - bottom}px`;
  scroller.scrollTo({ y: scroller.getOffset().y + box.top - top });
}
