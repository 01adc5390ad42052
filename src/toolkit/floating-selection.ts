/*
 * Shows a small bubble at a target element, with either a row of tappable labels or one plain
 * value. showBy() remembers and marks the target; the placement, the button callbacks and the
 * unmarking on hide all work from that one reference. A tap on a label runs its callback first and
 * then bubbles to the bubble itself, which hides. The bubble isn't destroyed by this, so it can be
 * shown again at another target.
 */
import './floating-selection.css';
import type { Anim } from '../base/animation.ts';
import { Component } from '../base/component.ts';
import { pageBox } from '../base/dom.ts';
import { makeTappable } from '../base/gestures.ts';
import { type MarkupValue, setContent } from '../base/markup.ts';

export interface SelectionButton {
  label: MarkupValue;
  /** Is given the element that the bubble points at. */
  tapFunction: (target: HTMLElement) => void;
}

const GAP = 10;

/** A small bubble with labels to tap, or with a value. Any tap closes it; its owner shows it again and again. */
export class FloatingSelection extends Component {
  override floating = true;
  override hidden = true;
  override hideOnMaskTap = true;
  buttons: SelectionButton[] = [];
  value: MarkupValue = '';
  alignToEl?: HTMLElement;
  private labels: HTMLElement[] = [];
  /**
   * Set anew by each showBy() and read by alignTo().
   */
  private isAlwaysAbove = false;

  protected override initComponent(): void {
    super.initComponent();
    this.addCls('x-ux-floatingSelection');
    // Without buttons, the single undefined entry yields one item that shows the value and has no
    // tap listener of its own.
    this.labels = (this.buttons.length > 0 ? this.buttons : [undefined]).map((button) => this.createItem(button));
    this.listen(this.el, 'tap', () => this.hide(false));
    this.addListener('hide', () => this.alignToEl?.classList.remove('selected'));
  }

  private createItem(button?: SelectionButton): HTMLElement {
    const item = document.createElement('div');
    const label = document.createElement('span');
    label.className = 'x-list-label';
    setContent(label, button?.label ?? this.value);
    item.append(label);
    this.el.append(item);
    if (button) {
      makeTappable(item);
      this.listen(item, 'tap', () => this.alignToEl && button.tapFunction(this.alignToEl));
    }
    return label;
  }

  setValue(value: MarkupValue): void {
    this.value = value;
    // Rewrites the first label, which is the value's own when there are no buttons.
    if (this.labels[0]) setContent(this.labels[0], value);
  }

  override showBy(target: Element | Component, anim?: Anim | string | boolean, _sideways = false, above = false): this {
    this.alignToEl = (target instanceof Component ? target.el : target) as HTMLElement;
    this.alignToEl.classList.add('selected');
    // Must be set before the inherited method runs, because placement reads it.
    this.isAlwaysAbove = above;
    return super.showBy(target, anim ?? false);
  }

  override alignTo(target: Element): void {
    const box = pageBox(target);
    // Targets whose middle lies in the lowest third get the bubble above: in a window 900 high,
    // from 600 on.
    const isAbove = this.isAlwaysAbove || (box.top + box.bottom) / 2 >= (innerHeight * 2) / 3;
    const { offsetWidth, offsetHeight, style, dataset } = this.el;
    const middle = (box.left + box.right) / 2;
    // Keeps the bubble inside the window. At a width of 400, a bubble of 120 for a target centred
    // at 390 would start at 330 and is moved to 280; the arrow then stands at 110, still at the
    // target's middle. A bubble wider than the window starts at 0.
    const left = Math.max(0, Math.min(middle - offsetWidth / 2, innerWidth - offsetWidth));
    style.left = `${left}px`;
    style.top = `${isAbove ? box.top - GAP - offsetHeight : box.bottom + GAP}px`;
    style.setProperty('--x-anchor', `${middle - left}px`);
    dataset.side = isAbove ? 'above' : 'below';
  }
}
