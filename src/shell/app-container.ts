import { animate, runningAnimation } from '../base/animation.ts';
import { CardPanel } from '../base/cards.ts';
import type { Component } from '../base/component.ts';
import { cssTranslate } from '../base/dom.ts';

/**
 * Lies over the top-level screen and takes the detail screens of a logged-in user. The screen below stands half aside
 * while it is covered, and follows when the details are moved away.
 */
export class AppContainer extends CardPanel {
  override id = 'appContainer';
  override hidden = true;
  override animatesFirst = true;
  /** The top-level screen of the moment. */
  getBelow: () => HTMLElement | undefined = () => undefined;
  private covered?: HTMLElement;
  /** Where the keyboard was before the details came. */
  private focused: Element | null = null;

  get isMoving(): boolean {
    return runningAnimation(this.el) !== undefined;
  }

  protected override initComponent(): void {
    super.initComponent();
    this.addListener('cardswitch', () => this.cover());
  }

  /** Lays out a detail that is shown in a moment, so that its first frame only has to move it. */
  prepare(detail: Component): void {
    if (!this.hidden) return;
    this.el.classList.replace('x-hidden-display', 'x-unseen');
    this.place(detail);
    detail.addListener('destroy', () => this.el.classList.replace('x-unseen', 'x-hidden-display'));
  }

  open(): void {
    if (!this.hidden) return;
    this.focused = document.activeElement;
    this.el.classList.remove('x-unseen');
    this.show(false);
  }

  /** Once a detail has arrived, nothing below can be reached. Before that, it would cost the transition time. */
  private cover(): void {
    if (this.hidden || this.covered) return;
    this.covered = this.getBelow();
    if (this.covered) this.covered.inert = true;
  }

  close(): void {
    if (this.hidden) return;
    const detail = this.getActiveItem();
    const active = document.activeElement;
    const isFocusFree = active === document.body || this.el.contains(active);
    this.hide(false);
    this.el.style.transform = '';
    for (const screen of [this.covered, this.getBelow()]) {
      if (!screen) continue;
      screen.style.transform = '';
      screen.inert = false;
    }
    this.covered = undefined;
    this.activeItem = undefined;
    if (isFocusFree && this.focused instanceof HTMLElement) this.focused.focus({ preventScroll: true });
    this.focused = null;
    detail?.fireEvent('deactivate', detail);
  }

  /** The screen below makes way for the detail that slides in over it. */
  moveBelowAside(duration: number): void {
    const below = this.getBelow();
    if (below) animate(below, { type: 'shift', shift: [0, -below.offsetWidth / 2], duration });
  }

  /** Puts the details so far to the right, under a finger. */
  moveTo(x: number): void {
    cssTranslate(this.el, { x, y: 0 });
    const below = this.getBelow();
    if (below) cssTranslate(below, { x: (x - this.el.offsetWidth) / 2, y: 0 });
  }

  /** Slides the details from one place to another; at 0 they cover everything. */
  slide(from: number, to: number, duration: number, after?: () => void): void {
    const { el } = this;
    const below = this.getBelow();
    const width = el.offsetWidth;
    animate(el, { type: 'shift', shift: [from, to], duration, after });
    if (below) animate(below, { type: 'shift', shift: [(from - width) / 2, (to - width) / 2], duration });
  }

  /** What slides arrives at once. */
  endMove(): void {
    runningAnimation(this.el)?.finish();
  }
}
