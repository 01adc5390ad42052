import './floating-panel.css';
import type { Anim } from '../base/animation.ts';
import { Animation } from '../base/animator.ts';
import { Button } from '../base/button.ts';
import { Container } from '../base/container.ts';
import { addDiv, isMasked, isShown, mask, pageBox, unmask } from '../base/dom.ts';
import { slideBetween } from '../base/gestures.ts';
import { type MarkupValue, setContent } from '../base/markup.ts';
import type { Scroller } from '../base/scroller.ts';
import type { MessageButton, MessageStyle } from '../core/instruction-message.ts';
import { findScroller } from './find-scroller.ts';
import { placeByTarget } from './floating-placement.ts';
import { TextAreaField } from './text-area.ts';

export interface PanelTarget {
  el: HTMLElement;
  /** "mask" for a round spotlight, any other text for a rectangular one. */
  highlight?: string;
  /** By how much the spotlight is larger than the target. */
  offsets?: { top?: number; right?: number; bottom?: number; left?: number };
}

const GAP = 20;
/** What stays free above a target that was scrolled into view. */
const ROOM_ABOVE = 8;
const LAYER_ID = 'instructionsMask';
/** Space around a round spotlight. */
const GLOW = 15;

/** Stands over everything, lets touches through, and holds the panels with their mask. */
export function getInstructionLayer(): HTMLElement {
  let layer = document.getElementById(LAYER_ID);
  if (!layer) {
    layer = document.createElement('div');
    layer.id = LAYER_ID;
    document.body.append(layer);
  }
  return layer;
}

/**
 * A hint, an alert or a question, beside what it is about or in the middle. It shows itself when it is made and is
 * gone when it has hidden.
 */
export class FloatingPanel extends Container {
  override floating = true;
  override role = 'alertdialog';
  override keepsFocus = true;
  override hideOnMaskTap = true;
  title: MarkupValue = '';
  titleUi: MessageStyle = 'confirm';
  text: MarkupValue = '';
  textbox?: boolean | { maxLength?: number; placeHolder?: string };
  buttonConfig: MessageButton[] = [];
  hasOKButton = true;
  /** A button closes the panel before it does anything. */
  autoHide = true;
  useMask = true;
  /** The mask goes with the panel. Panels that follow one another share one. */
  takesMaskAway = true;
  showByEl?: PanelTarget;
  /** The spotlight that glides from one panel's target to the next one's. */
  externalAnimation?: Animation;
  afterFn?: () => void;
  messageId?: string | number;

  textarea?: TextAreaField;
  private textEl!: HTMLElement;
  private buttons!: Container;
  private content!: HTMLElement;

  protected override initComponent(): void {
    this.content = document.createElement('div');
    this.content.className = 'ux-floating-overlay-body';
    this.renderTo ??= getInstructionLayer();
    this.centered = !this.showByEl;
    // Who can go on using the screen keeps the keyboard there.
    this.keepsFocus = this.useMask;
    this.addCls('x-select-overlay', 'ux-floating-overlay', 'noTabletPadding');
    this.buildText();
    this.el.append(this.content);
    super.initComponent();
    this.buildButtons();
    this.addListener('hide', () => this.end());
    this.listen(window, 'resize', () => this.followTarget());
    this.present();
  }

  override getTargetEl(): HTMLElement {
    return this.content;
  }

  private buildText(): void {
    panelCount++;
    if (this.title) {
      const title = addDiv(this.el, `ux-floating-overlay-title ${this.titleUi}`);
      title.id = `panelTitle${panelCount}`;
      this.el.setAttribute('aria-labelledby', title.id);
      setContent(title, this.title);
    }
    this.textEl = addDiv(this.el, 'ux-floating-overlay-text');
    this.textEl.id = `panelText${panelCount}`;
    this.el.setAttribute('aria-describedby', this.textEl.id);
    this.setText(this.text);
    if (!this.textbox) return;
    const options = this.textbox === true ? { maxLength: 256 } : this.textbox;
    this.textarea = TextAreaField.create(options);
    this.textarea.owner = this;
    this.el.append(this.textarea.el);
  }

  setText(text: MarkupValue): void {
    this.text = text;
    setContent(this.textEl, text);
    this.textEl.classList.toggle('x-hidden-display', !text);
  }

  private buildButtons(): void {
    const configs = this.buttonConfig.length > 0 || !this.hasOKButton ? this.buttonConfig : [{ text: 'OK' }];
    const items = configs.map((config) =>
      Button.create({
        name: config.name,
        cls: `kv-button-big ${config.cls ?? ''}`,
        ui: config.ui ?? '',
        text: config.text,
        disabled: config.disabled,
        handler: () => {
          if (this.autoHide || configs !== this.buttonConfig) this.hide(true);
          config.callback?.(this);
        },
      }),
    );
    this.buttons = Container.create({ cls: 'floatingPanelButtons', items });
    this.buttons.owner = this;
    this.el.append(this.buttons.el);
    slideBetween(this.buttons.el, '.kv-button', this.signal);
  }

  getButton(name: string): Button | undefined {
    return this.buttons.items.find((button) => button instanceof Button && button.name === name) as Button | undefined;
  }

  // ------------------------------------------------------------------------------------------------- showing

  private present(): void {
    const target = this.showByEl?.el;
    if (!target) {
      this.show('pop');
      this.highlightEl();
      return;
    }
    const scroller = findScroller(target);
    const node = scroller?.getNodeInfo(target);
    if (scroller) this.goAlongWith(scroller);
    if (!scroller || !node || node.isFullyOnScreenVisible) {
      this.later(0, () => this.showAt(target));
      return;
    }
    scroller.scrollTo({ y: Math.max(0, node.offsetStart - ROOM_ABOVE) }, 200);
    this.later(250, () => this.showAt(target));
  }

  /** What the target stands in scrolls, or something above the target has grown there. */
  private goAlongWith(scroller: Scroller): void {
    this.listenTo(scroller, 'scroll', () => this.followTarget());
    const observer = new ResizeObserver(() => this.followTarget());
    // A short list fills its screen whatever is in it.
    for (const part of [scroller.el, ...scroller.el.children]) observer.observe(part);
    this.own(() => observer.disconnect());
  }

  private showAt(target: HTMLElement): void {
    this.showBy(target, 'slideInOut');
    this.highlightEl();
  }

  override show(anim?: Anim | string | boolean): this {
    const layer = this.renderTo as HTMLElement;
    if (this.useMask && !isMasked(layer)) mask(layer, { cls: 'hintMask' });
    return super.show(anim);
  }

  /** Above a target in the lower half of the page, below one in the upper half; the arrow points at its middle. */
  override alignTo(target: Element): void {
    const { el } = this;
    const { offsetWidth: width, offsetHeight: height } = el;
    const wished = el.style.height;
    el.style.height = '0';
    const leastHeight = el.scrollHeight;
    el.style.height = wished;
    const place = placeByTarget(
      pageBox(target),
      { width, height, leastHeight },
      { width: innerWidth, height: innerHeight },
      GAP,
    );
    el.style.left = `${place.x}px`;
    el.style.top = `${place.y}px`;
    if (place.height !== undefined) el.style.height = `${place.height}px`;
    el.dataset.side = place.side;
    el.style.setProperty('--x-anchor', `${place.anchor}px`);
  }

  /** The target has another place, or is gone. */
  private followTarget(): void {
    const target = this.showByEl?.el;
    if (!target || !this.rendered) return;
    const isThere = isShown(target);
    this.el.classList.toggle('x-floating-centered', !isThere);
    for (const property of ['left', 'top', 'height'] as const) this.el.style[property] = '';
    if (isThere) this.alignTo(target);
    this.highlightEl();
  }

  private highlightEl(): void {
    const layer = this.renderTo?.querySelector<HTMLElement>(':scope > .x-mask');
    const { el, highlight, offsets = {} } = this.showByEl ?? {};
    if (!layer) return;
    const animation = this.externalAnimation ?? new Animation();
    if (!el || !highlight || !isShown(el)) {
      animation.closeSpotlight(layer);
      return;
    }
    const { left, top, width, height } = pageBox(el);
    if (highlight === 'mask') {
      animation.moveGradient({
        mask: layer,
        toX: left + width / 2,
        toY: top + height / 2,
        toSize: Math.max(width, height) / 2 + GLOW,
        circles: [
          { color: 'rgba(0, 0, 0, 0)', distanceToNextCircle: 5 },
          { color: 'rgba(0, 0, 0, 0.3)', distanceToNextCircle: 0 },
        ],
        timeingFn: 'easeOutBounce',
      });
      return;
    }
    const { top: above = 0, right = 0, bottom = 0, left: before = 0 } = offsets;
    animation.moveRectangle({
      mask: layer,
      toLeft: left - before,
      toTop: top - above,
      toWidth: width + before + right,
      toHeight: height + above + bottom,
      timeingFn: 'easeOutBounce',
    });
  }

  private end(): void {
    if (this.takesMaskAway) unmask(this.renderTo as HTMLElement);
    this.destroy();
    this.afterFn?.();
  }

  override markRendered(): void {
    this.textarea?.markRendered();
    this.buttons.markRendered();
    super.markRendered();
  }

  protected override onDestroy(): void {
    this.textarea?.destroy();
    this.buttons.destroy();
    super.onDestroy();
  }
}

/** Names for what screen readers read out. */
let panelCount = 0;
