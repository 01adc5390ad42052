import './sheet.css';
import type { Anim } from './animation.ts';
import { PanelLifecycle } from './panel-lifecycle.ts';
import { lookup } from './registry.ts';

export type Side = 'bottom' | 'top' | 'left' | 'right';

/** Where something moves that comes in from a side. */
const INWARD = { bottom: 'up', top: 'down', left: 'right', right: 'left' } as const;
const OUTWARD = { bottom: 'down', top: 'up', left: 'left', right: 'right' } as const;

/**
 * A panel that slides over the page from one of its sides. The base of option sheets, pickers and the sheets that
 * are screens.
 */
export class BaseSheet extends PanelLifecycle {
  override baseCls = 'x-sheet';
  override bodyCls = 'x-sheet-body';
  override floating = true;
  override modal = true;
  override isSheet = true;
  enter: Side = 'bottom';
  exit?: Side;
  enterAnimation?: Anim;
  exitAnimation?: Anim;
  /** Takes the whole width of the page. */
  stretchX = false;
  stretchY = false;

  protected override initComponent(): void {
    super.initComponent();
    this.addCls(`x-sheet-from-${this.enter}`);
    this.orient();
  }

  /** Styles place the sheet at its side; this tells them how much room it takes. */
  orient(): void {
    this.el.classList.toggle('x-sheet-stretch-x', this.stretchX);
    this.el.classList.toggle('x-sheet-stretch-y', this.stretchY);
  }

  /** The keyboard goes first, so that the sheet rises over a page that stands still. */
  override show(anim?: Anim | string | boolean): this {
    if (!this.hidden && this.rendered) return this;
    lookup('screenServices').removeFocus();
    return super.show(this.getEnterAnimation(anim) ?? false);
  }

  /** The animation asked for, by default the slide from the sheet's side; none after `false`. */
  protected getEnterAnimation(anim?: Anim | string | boolean): Anim | undefined {
    if (anim === false) return undefined;
    if (typeof anim === 'string') return { type: anim };
    if (typeof anim === 'object') return anim;
    return this.enterAnimation ?? { type: 'slide', direction: INWARD[this.enter] };
  }

  override doBackAction(): void {
    this.hide();
  }

  override hide(anim?: Anim | string | boolean): this {
    const exit = this.exitAnimation ?? { type: 'slide', direction: OUTWARD[this.exit ?? this.enter] };
    return super.hide(anim === undefined || anim === true ? exit : anim);
  }
}
