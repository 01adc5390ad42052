/*
 * Makes links out of the spans in a piece of markup. `setHTML` prepares the spans each time the
 * content is set, while the tap listeners sit on the component's own element and look up the
 * touched span from the event, so they outlast a change of content. A tap then picks its entry of
 * `functions` by the span's id.
 */
import './clickable-text.css';
import { Component } from '../base/component.ts';
import { type GestureEvent, makeTappable } from '../base/gestures.ts';
import type { MarkupValue } from '../base/markup.ts';
import { logError } from '../core/log.ts';

/** A text whose `span`s are links that run functions: the first one, or the one whose index is the span's id. */
export class ClickableText extends Component {
  override baseCls = 'ux-clickable-text';
  functions: (() => void)[] = [];

  protected override initComponent(): void {
    super.initComponent();
    this.listen(this.el, 'tapstart', (event) => findLink(event)?.classList.add('clicked'));
    this.listen(this.el, 'tapcancel', (event) => findLink(event)?.classList.remove('clicked'));
    this.listen(this.el, 'tap', (event) => this.onTap(event));
  }

  override setHTML(html: MarkupValue): this {
    super.setHTML(html);
    const links = [...this.el.querySelectorAll<HTMLElement>('span')];
    for (const link of links) makeTappable(link, 'link');
    // True when the first span holds the whole text; without a span there is nothing to compare
    // and the class goes.
    this.el.classList.toggle('x-single-link', links[0]?.textContent === this.el.textContent);
    return this;
  }

  private onTap(event: GestureEvent): void {
    const link = findLink(event);
    if (!link) return;
    event.preventDefault();
    try {
      // A span without an id gives index 0. An error thrown by the function itself is caught here
      // too, so the class below is still removed.
      if (!this.disabled) this.run(Number(link.id || 0));
    } catch (error) {
      logError(`ClickableText: unable to find function to execute ${error}`);
    }
    link.classList.remove('clicked');
  }

  private run(index: number): void {
    const action = this.functions[index];
    if (!action) throw new Error(`There are ${this.functions.length} functions, and none is number ${index}`);
    action();
  }
}

function findLink(event: Event): HTMLElement | null {
  return (event.target as Element).closest('span');
}
