import type { Component } from '../base/component.ts';

let titleCount = 0;

/**
 * Takes the keyboard and the screen reader along to a screen that has arrived: its title is read out, and the next
 * Tab leads to its first control. Who is in a field of it, in a message or in the menu stays there.
 */
export function focusScreen({ el }: Component): void {
  const title = el.querySelector<HTMLElement>('[role="heading"]') ?? el;
  if (title !== el && el.getAttribute('role') === 'dialog') {
    title.id ||= `title${++titleCount}`;
    el.setAttribute('aria-labelledby', title.id);
  }
  const focused = document.activeElement;
  const isElsewhere = focused !== el && (el.contains(focused) || focused?.closest('.x-floating, .menuPanel'));
  if (isElsewhere) return;
  title.tabIndex = -1;
  title.focus({ preventScroll: true });
}
