import type { Component } from '../base/component.ts';
import { isShown } from '../base/dom.ts';

let titleCount = 0;

/**
 * Takes the keyboard and the screen reader along to a screen that has arrived: its title is read out, and the next
 * Tab leads to its first control. Who has been sent to a field or to a message already stays there.
 */
export function focusScreen({ el }: Component): void {
  const title = el.querySelector<HTMLElement>('[role="heading"]') ?? el;
  if (title !== el && el.getAttribute('role') === 'dialog') {
    title.id ||= `title${++titleCount}`;
    el.setAttribute('aria-labelledby', title.id);
  }
  const focused = document.activeElement;
  const isLost = !focused || focused === document.body || focused === el || !isShown(focused) || isCovered(focused);
  if (!isLost) return;
  title.tabIndex = -1;
  title.focus({ preventScroll: true });
}

function isCovered(el: Element): boolean {
  return el.closest('[inert]') !== null;
}
